#include "engine/controls/transform/flexi_control.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

// A curtain: rows of nodes below each other, of which the first is fixed.
struct Curtain {
  static constexpr int width = 3, height = 4, lowest = width * height - 2;

  Curtain() {
    CFlexiControl::Play = true;
    network->Dimension = {width, width};
    network->Gravity = {};
    for (int i = 0; i < width * height; ++i) {
      const auto node = MakeObject<CNode>();
      node->Basis.Translate = {static_cast<float>(i % width), 0, -static_cast<float>(i / width)};
      EXPECT_EQ(root->AddChild(node), QV_S_OK);
      const auto control = MakeObject<CFlexiControl>();
      control->FlexiData = network;
      EXPECT_EQ(node->AddControl(control), QV_S_OK);
      network->AddMember(control);
      network->Nodes.emplace_back().Mass = i < width ? 0 : 1;
      if (i % width) Join(i - 1, i);
      if (i >= width) Join(i - width, i);
    }
  }
  ~Curtain() { CFlexiControl::Play = false; }

  void Join(int a, int b) {
    FlexiSpring& spring = network->Springs.emplace_back();
    spring.NodeIndex1 = a;
    spring.NodeIndex2 = b;
  }
  void Update(Time time) {
    for (const CPointer<CSpatial>& node : root->Children) ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
  }
  std::vector<CPointer<CSpatial>> HangBelowEachOther() {
    const std::vector<CPointer<CSpatial>> nodes = root->Children;
    for (size_t i = width; i < nodes.size(); ++i) {
      nodes[i]->Basis.Translate = {0, 0, -1};
      EXPECT_EQ(root->RemoveChild(nodes[i]), QV_S_OK);
      EXPECT_EQ(dynamic_cast<CNode&>(*nodes[i - width]).AddChild(nodes[i]), QV_S_OK);
    }
    return nodes;
  }
  Vector Place(int i) const { return root->GetChild(i)->WorldMatrix.Translation(); }
  Vector Rest(int i) const { return {static_cast<float>(i % width), 0, -static_cast<float>(i / width)}; }
  bool IsSomewhere() const {
    for (int i = 0; i < width * height; ++i) {
      if (!std::isfinite(Place(i).Length())) return false;
    }
    return true;
  }

  CPointer<CNode> root = MakeObject<CNode>();
  CPointer<CFlexiData> network = MakeObject<CFlexiData>();
};

struct FlexiCurtain : testing::Test, Curtain {};

TEST_F(FlexiCurtain, StaysAtRest) {
  for (Time time = 0; time <= 5000; time += 20) Update(time);
  for (int i = 0; i < width * height; ++i) EXPECT_THAT(Place(i), Near(Rest(i), 1e-4f));
}

TEST_F(FlexiCurtain, SettlesUnderItsWeight) {
  network->Gravity = {0, 0, -9.8f};
  for (const CPointer<CSpatial>& node : root->Children) {
    node->Basis.Rotate = CQuaternion::MakeRotationAxis(Vector::UNIT_Y, 0.5f);
  }
  for (Time time = 0; time <= 40000; time += 20) Update(time);
  const float stretch = 9.8f / (0.1f * 6500);  // of the lowest spring, which holds one node
  EXPECT_NEAR(Place(lowest - width).z - Place(lowest).z, 1 + stretch, 1e-3f);
  EXPECT_NEAR(Place(lowest % width).z - Place(lowest).z, 3 + (1 + 2 + 3) * stretch, 3e-3f);
  // The objects' X axes follow the columns.
  EXPECT_THAT(root->GetChild(lowest)->WorldRotate.Row(0), Near(Vector{0, 0, -1}, 1e-3f));
}

TEST_F(FlexiCurtain, TakesTheSameStepsWhateverTheUpdates) {
  network->WindForce = {5, 40, 0};
  Update(0);
  FlexiNetwork plain = *network;
  std::vector<FlexiAnchor> anchors;
  for (int i = 0; i < width * height; ++i) anchors.push_back({Rest(i), Rest(i)});
  for (const float time : {16.666666f, 33.333332f, 50.f, 66.666664f, 83.33333f, 99.99999f, 116.666656f})
    plain.Step(time, anchors, {});
  Update(100);
  EXPECT_NE(Place(lowest), Rest(lowest));
  EXPECT_EQ(Place(lowest), plain.Nodes[lowest].Position);
  for (Time time = 200; time <= 2000; time += 100) Update(time);
  for (const Time interval : {50, 20, 16, 1}) {
    Curtain other;
    other.network->WindForce = network->WindForce;
    for (Time time = 0; time <= 2000; time += interval) other.Update(time);
    EXPECT_EQ(other.Place(lowest), Place(lowest)) << interval;
  }

  // Too long a time is not made up for.
  Curtain other;
  other.network->WindForce = network->WindForce;
  for (const Time time : {0, 100, 1000}) other.Update(time);
  plain.Step(1000, anchors, {});
  EXPECT_EQ(other.Place(lowest), plain.Nodes[lowest].Position);
}

TEST_F(FlexiCurtain, HangsStiffWhenItDoesNotPlay) {
  network->WindForce = {0, 40, 0};
  const auto isStiff = [this](Time time) {
    root->WorldMatrix.SetTranslation({static_cast<float>(time), 0, 0});
    Update(time);
    return Place(width) == Rest(width) + Vector{static_cast<float>(time), 0, 0};
  };
  CFlexiControl::Play = false;
  EXPECT_TRUE(isStiff(0));
  EXPECT_TRUE(isStiff(50));
  EXPECT_FALSE(network->PositionReady);
  CFlexiControl::Play = true;
  EXPECT_TRUE(isStiff(60));  // takes its place
  EXPECT_FALSE(isStiff(110));
  Update(0);
  ASSERT_EQ(root->RemoveChild(root->GetChild(5)), QV_S_OK);  // a node less than there should be
  Update(50);
  EXPECT_FALSE(network->PositionReady);
}

TEST_F(FlexiCurtain, KeepsItsLengthsOverAPause) {
  network->WindForce = {0, 400, 0};
  std::vector<CPointer<CSpatial>> order = root->Children;
  const auto run = [&](Time from) {
    for (Time time = from; time < from + 500; time += 20) {
      for (const CPointer<CSpatial>& node : order) ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
    }
  };
  run(0);
  const auto setActive = [this](int first, int end, bool active) {
    for (int i = first; i < end; ++i) network->Members[i]->Active = active;
  };
  for (Time time = 1000; time <= 5000; time += 4000) {
    CFlexiControl::Play = false;
    run(time);
    CFlexiControl::Play = true;
    run(time + 500);
    for (const int first : {0, lowest}) {
      setActive(first, lowest + 1, false);
      run(time + 1000);
      setActive(first, lowest + 1, true);
      run(time + 1500);
    }
    for (const FlexiSpring& spring : network->Springs) EXPECT_NEAR(spring.LengthRest, 1, 1e-4f);
    EXPECT_GT(Place(lowest).y, 0.1f);  // it swings again
    std::ranges::reverse(order);
  }
}

TEST_F(FlexiCurtain, GoesAlongBetweenItsSteps) {
  Update(0);
  Vector place = Place(lowest), way;
  for (Time time = 5; time <= 505; time += 5) {
    root->WorldMatrix.SetTranslation({static_cast<float>(time) / 500, 0, 0});
    Update(time);
    const Vector last = std::exchange(place, Place(lowest));
    EXPECT_THAT(place - last, Near(std::exchange(way, place - last), 0.01f)) << time;
  }
  const Vector node = network->Nodes[lowest].Position, hanging = place - Place(0);
  root->WorldMatrix.SetTranslation({100, 0, 0});
  Update(510);
  EXPECT_EQ(network->Nodes[lowest].Position, node) << "without a step";
  EXPECT_THAT(Place(lowest) - Place(0), Near(hanging, 0.01f));
}

TEST_F(FlexiCurtain, IsThereAfterACutWhereItsObjectsHangBelowEachOther) {
  const std::vector<CPointer<CSpatial>> nodes = HangBelowEachOther();
  for (Time time = 0; time <= 400; time += 40) {
    root->WorldMatrix.SetTranslation({time < 200 ? 0.0f : 100.0f, 0, 0});
    for (const CPointer<CSpatial>& node : nodes) ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
    const Vector hanging = nodes[lowest]->WorldMatrix.Translation() - root->WorldMatrix.Translation();
    EXPECT_THAT(hanging, Near(Rest(lowest), 1)) << time;
  }
}

// The copy's network still lists all others.
TEST_F(FlexiCurtain, SwingsInACopyOfItsLowerPart) {
  network->WindForce = {0, 400, 0};
  std::vector<CPointer<CSpatial>> nodes = HangBelowEachOther();
  const CPointer<CNode> copy = CloneOf(dynamic_cast<CNode&>(*nodes[lowest - width]));
  ASSERT_EQ(dynamic_cast<CNode&>(*nodes[lowest - 2 * width]).AddChild(copy), QV_S_OK);
  nodes.insert(nodes.end(), {copy.Get(), copy->GetChild(0)});
  for (Time time = 0; time <= 3000; time += 20) {
    root->WorldMatrix.SetTranslation({static_cast<float>(time) / 100, 0, 0});
    for (const CPointer<CSpatial>& node : nodes) ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
  }
  const Vector original = nodes[lowest]->WorldMatrix.Translation();
  EXPECT_GT(original.y, 0.5f);
  EXPECT_THAT(nodes.back()->WorldMatrix.Translation(), Near(original, 0.5f));
}

TEST_F(FlexiCurtain, KeepsEachControlAtItsNodeWhenOneGoes) {
  RegisterCoreClasses();
  RegisterTransformClasses();
  Update(0);
  Update(20);
  ASSERT_EQ(root->RemoveChild(root->GetChild(width)), QV_S_OK);  // the driver
  Update(50);
  EXPECT_FALSE(network->PositionReady);
  const CPointer<CNode> loaded = SaveAndLoad(root.Get());
  auto& next = dynamic_cast<CFlexiControl&>(*loaded->GetChild(width)->Controls);
  EXPECT_FALSE(next.FlexiData->Members.at(width));
  EXPECT_EQ(next.FlexiData->Members.at(width + 1), &next);
}

TEST_F(FlexiCurtain, EndsSoonWhateverItIsGiven) {
  constexpr int32_t most = std::numeric_limits<int32_t>::max(), least = std::numeric_limits<int32_t>::min();
  network->WindForce = {0, 40, 0};
  Join(-1, 500);
  for (const int32_t number : {0, -1, -2, -9, 2, 1000, most, least}) {
    network->Dimension = {number, number};
    network->Amplitude = network->ForceStep = network->Consistency = number;
    network->ConsistencyOnRotate = network->StretchK = number;
    for (const float mass : {1e-40f, -1.f, 1e30f, 1.f}) {
      network->Nodes[4].Mass = mass;
      network->IsUniformForce = !network->IsUniformForce;
      for (const Time time : {0, 40, 80, 400, 1 << 29, (1 << 29) + 90, most, 90, least}) Update(time);
      EXPECT_TRUE(IsSomewhere()) << number << " and " << mass;
    }
  }
}

TEST_F(FlexiCurtain, UpdatesItsObjectsInOrder) {
  const auto depth = [this](int i) {
    DepthCounter raised = 0;
    EXPECT_EQ(root->GetChild(i)->GetFirstControl()->RaiseLinkedDataUpdateDepth(0, raised), QV_S_OK);
    return raised;
  };
  for (const CPointer<CSpatial>& node : root->Children) node->Dirty = true;
  EXPECT_EQ(depth(0), 0);                   // fixed
  EXPECT_EQ(depth(width), 2);               // after the fixed ones
  EXPECT_EQ(depth(width + 1), 3);           // after the one that drives them
  EXPECT_EQ(depth(width * height - 1), 4);  // after all
}

TEST_F(FlexiCurtain, IsStoredWithItsNetwork) {
  RegisterCoreClasses();
  RegisterTransformClasses();
  network->Angle = 3;
  const auto loaded = SaveAndLoad(root.Get());
  ASSERT_TRUE(loaded);
  const auto& control = dynamic_cast<CFlexiControl&>(*loaded->GetChild(width)->GetFirstControl());
  ASSERT_TRUE(control.FlexiData);
  const CFlexiData& other = *control.FlexiData;
  EXPECT_EQ(other.Nodes.size(), network->Nodes.size());
  EXPECT_EQ(other.Springs.back().NodeIndex2, network->Springs.back().NodeIndex2);
  EXPECT_EQ(other.Members[width], &control);
  EXPECT_TRUE(other.Members[0]->Fixed);
  EXPECT_FALSE(control.Fixed);
}

TEST(FlexiData, LoadsOldLayouts) {
  for (const int minor : {0, 1, 2}) {
    FlexiMassNode node;
    node.Mass = 5;
    node.InitFlexiMat.m[0] = 9;
    Bytes nodeBytes = (ByteWriter() << node).bytes;
    if (minor == 0) nodeBytes.resize(64);
    ByteWriter levels;
    levels << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0} << 2 << minor;
    levels << 1 << FlexiSpring() << 2 << nodeBytes << nodeBytes << 1;
    if (minor < 2) levels << 0;
    else levels << uint64_t{0};
    levels << 0.5f << 1 << 2 << 3 << 4 << 5 << false << 6 << 7.f << Vector{1, 2, 3} << Vector{4, 5, 6} << 7
           << 8;
    const auto network = LoadControl<CFlexiData>(levels.bytes);
    ASSERT_TRUE(network) << minor;
    ASSERT_EQ(network->Nodes.size(), 2u);
    EXPECT_EQ(network->Nodes[1].Mass, 5);
    EXPECT_EQ(network->Nodes[1].InitFlexiMat.m[0], minor == 0 ? 1 : 9);
    EXPECT_EQ(network->ConsistencyOnRotate, 5);
    EXPECT_EQ(network->Amplitude, 6);
    EXPECT_EQ(network->Dimension[1], 8);
  }
}

}  // namespace
}  // namespace QV
