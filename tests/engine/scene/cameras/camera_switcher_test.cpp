#include "engine/scene/cameras/camera_switcher.h"

#include <gtest/gtest.h>

#include "engine/scene/cameras/camera_switcher_control.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/copies.h"

namespace QV {
namespace {

using namespace Testing;
using CameraKey = CCameraSwitcherControl::CCameraKey;

CameraKey MakeKey(Time time, CCamera* camera) {
  CameraKey key;
  key.Time = time;
  key.Camera = camera;
  return key;
}

class CameraSwitcher : public testing::Test {
 protected:
  const CPointer<CCamera> a = MakeObject<CCamera>(), b = MakeObject<CCamera>();
  const CPointer<CCameraSwitcher> switcher = MakeObject<CCameraSwitcher>();
  const CPointer<CCameraSwitcherControl> control = MakeObject<CCameraSwitcherControl>();
};

TEST_F(CameraSwitcher, ShowsTheCameraOfTheLastKey) {
  control->SetKey(MakeKey(1008, a), 60);
  control->SetKey(MakeKey(0, a), 60);
  control->SetKey(MakeKey(1001, b), 60);
  ASSERT_EQ(control->Keys.size(), 2u);
  EXPECT_EQ(control->GetEndTime(), 1000);
  EXPECT_EQ(control->SetKeyCamera(2, a), QV_E_OUTOFRANGE);

  ASSERT_EQ(switcher->AddControl(control), QV_S_OK);
  EXPECT_EQ(switcher->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(control->UpdateCamera, a);
  EXPECT_FALSE(switcher->UpdatedCamera);  // while browsing
  switcher->Mode = ECameraMode::CM_Switch;
  for (const auto& [time, camera] :
       {std::pair<Time, CCamera*>{5000, b}, {-5, nullptr}, {0, a}, {999, a}, {1000, b}, {500, a}}) {
    EXPECT_EQ(switcher->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(switcher->UpdatedCamera, camera) << time;
  }
  control->Keys = {MakeKey(0, b), MakeKey(0, a)};
  for (const Time time : {-5, 0}) EXPECT_EQ(switcher->ApplyControls(time), QV_S_OK);
  EXPECT_EQ(switcher->UpdatedCamera, a);
}

TEST_F(CameraSwitcher, HasTheCameraThatItBrowsesWithEvaluated) {
  const auto collect = [this] {
    std::set<CTamor*> objects;
    EXPECT_EQ(switcher->CollectDataControlledObjects(objects), QV_S_OK);
    return objects;
  };
  for (const auto& camera : {a, b}) {
    ASSERT_EQ(camera->AddControl(MakeObject<CCameraSwitcherControl>()), QV_S_OK);
  }
  switcher->OwnCamera = a;
  switcher->FollowCamera = b;
  EXPECT_EQ(collect(), (std::set<CTamor*>{switcher}));
  switcher->SelectedCamera = b;
  EXPECT_EQ(collect(), (std::set<CTamor*>{switcher, b}));
  switcher->PipviewCamera = CLink<CCamera>(a);
  EXPECT_EQ(collect(), (std::set<CTamor*>{switcher, a}));
  switcher->Mode = ECameraMode::CM_Switch;
  EXPECT_EQ(collect(), (std::set<CTamor*>{switcher}));
}

TEST_F(CameraSwitcher, KeepsOnlyItsKeysWhenClonedAlone) {
  switcher->SelectedCamera = switcher->FollowCamera = a;
  switcher->OwnCamera = b;
  control->SetKey(MakeKey(0, a), 60);
  control->SetKey(MakeKey(500, b), 60);
  ASSERT_EQ(switcher->AddControl(control), QV_S_OK);
  PointerMap map;
  const auto clone = CloneOf(*switcher, map);
  EXPECT_FALSE(clone->SelectedCamera || clone->FollowCamera);
  EXPECT_EQ(clone->OwnCamera, map.at(b));
  const auto& keys = dynamic_cast<CCameraSwitcherControl&>(*clone->GetFirstControl()).Keys;
  ASSERT_EQ(keys.size(), 2u);
  EXPECT_EQ(keys[0].Camera, a);
  EXPECT_EQ(keys[1].Camera, map.at(b));
}

// The object's record as it stands in a file, under an identifier of our own.
Bytes RecordOf(CBase* object, uint64_t identifier) {
  const Bytes file = SaveRoot(object);
  Bytes record(file.begin() + FIRST_RECORD, file.end());
  std::memcpy(record.data() + 4 + object->StoredName().size() + 12, &identifier, sizeof identifier);
  return record;
}

// Up to version 1.04 the keys are two lists in the switcher; the times need not be sorted.
TEST_F(CameraSwitcher, GivesOldKeysToAControl) {
  RegisterSceneObjectClasses();
  a->Name = u"a";
  b->Name = u"b";
  for (const int minor : {0, 1, 2, 3, 4}) {
    ByteWriter level;
    const auto link = [&](uint32_t identifier) {
      if (minor >= 3) level << uint64_t{identifier};
      else level << identifier;
    };
    level << 2 << 1 << uint64_t{13} << uint64_t{0} << uint64_t{0} << 1 << minor << 4;
    for (const uint32_t camera : {11, 11, 12, 99}) link(camera);
    level << 4;
    for (const int time : {1001, 0, 1002, 500}) {
      if (minor >= 4) level << time;
      else level << static_cast<float>(time) + 0.4f;
    }
    link(12);
    level << 1;
    if (minor >= 1) link(11);
    if (minor >= 2) link(12);
    if (minor >= 2) link(11);

    ByteWriter objects;
    objects.Name("_Root") << MakeRecord("CCameraSwitcher", 10, level.bytes) << RecordOf(a, 11)
                          << RecordOf(b, 12) << RecordOf(control, 13);
    CStream stream;
    ASSERT_EQ(Load(stream, MakeFile({}, {}, {}, objects.bytes)), QV_S_OK) << minor;
    const auto* loaded = dynamic_cast<CCameraSwitcher*>(stream.GetRoot(0));
    ASSERT_TRUE(loaded);
    const auto name = [](CBase* object) { return object ? object->Name : u""; };
    EXPECT_EQ(loaded->Mode, ECameraMode::CM_Switch);
    EXPECT_EQ(name(loaded->OwnCamera), u"b");
    EXPECT_EQ(name(loaded->SelectedCamera), minor >= 1 ? u"a" : u"");
    EXPECT_EQ(name(loaded->FollowCamera), minor >= 2 ? u"b" : u"");
    EXPECT_EQ(name(loaded->SubObject), minor >= 2 ? u"a" : u"");

    const auto* keyed = dynamic_cast<CCameraSwitcherControl*>(loaded->GetFirstControl());
    ASSERT_TRUE(keyed && keyed->NextControl);
    ASSERT_EQ(keyed->Keys.size(), 3u);
    EXPECT_EQ(keyed->Object, loaded);
    const std::pair<Time, std::u16string> expected[] = {{0, u"a"}, {500, u""}, {1000, u"b"}};
    for (size_t i = 0; i < 3; ++i) {
      EXPECT_EQ(keyed->Keys[i].Time, expected[i].first);
      EXPECT_EQ(name(keyed->Keys[i].Camera), expected[i].second);
    }
  }
}

// Each old switcher would go along the whole chain to put its own control in front.
TEST_F(CameraSwitcher, ManyOldOnesCannotShareALongChain) {
  RegisterSceneObjectClasses();
  constexpr uint64_t count = 20'000;
  ByteWriter objects;
  for (uint64_t i = 1; i <= count; ++i) {
    ByteWriter level;
    level << 2 << 1 << uint64_t{1} << uint64_t{0} << uint64_t{0} << 1 << 0 << 0 << 0 << 0 << 0;
    objects << MakeRecord("CCameraSwitcher", count + 1 + i, level.bytes);
    ByteWriter link;
    link << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0} << 2 << 4 << 0 << 0.f << 1.f << 1.f << true
         << uint64_t{0} << i + 1 << 0 << 2 << 0 << 1 << 0 << 0;
    objects << MakeRecord("CCameraSwitcherControl", i, link.bytes);
  }
  CStream stream;
  EXPECT_EQ(Load(stream, MakeFile({}, {}, {}, objects.bytes)), QV_E_BADFORMAT);
}

}  // namespace
}  // namespace QV
