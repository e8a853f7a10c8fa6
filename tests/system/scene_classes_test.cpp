/*
 * Fills one scene, saves it, and checks that it plays alike and keeps its records when it is
 * loaded, cloned, saved again or installed. The fixture builds the scene and its file anew for
 * each test, so a test may change them. Playing gives lists of shown values, which Differences
 * compares within SAVING_TOLERANCE; records are compared as bytes once their identifiers are
 * matched. OLDER_REVISION picks the tolerance, the sample's name and the plug-in, so the same
 * tests serve both revisions.
 */
#include <gmock/gmock.h>

#include <set>

#include "engine/core/class_factory.h"
#include "plugins/repacker/engine_classes.h"
#include "samples/scene/sample_scene.h"
#include "tests/engine/core/copies.h"
#include "tests/system/host.h"
#include "tests/system/playing.h"

// The scene with everything, in each revision.
namespace QV::Testing {
namespace {

using testing::IsEmpty;

// Old layouts keep rotations as matrices and angles.
constexpr double SAVING_TOLERANCE = OLDER_REVISION ? 1e-4 : 0;

class WholeScene : public testing::Test {
 protected:
  WholeScene() {
    RegisterEngineClasses();
    Sample::FillContent(content);
    scene = static_cast<CNode*>(content.GetRoot(0));
    file = Save(content);
  }

  CStream content;
  CPointer<CNode> scene;
  Bytes file;
};

// Second names stand for their class.
std::set<std::string> FindMissingClasses(const Bytes& file) {
  // Creates an object for each registered name to ask what it is stored as. Two names of one class
  // give the same answer, so the set holds it once, and one record in the file strikes it off.
  std::set<std::string> missing;
  for (const auto& [name, create] : GetClassFactoryMap().Creators())
    missing.emplace(CPointer<CBase>(create())->StoredName());
  for (const StoredRecord& record : AllRecords(file)) missing.erase(record.className);
  return missing;
}

TEST_F(WholeScene, HasEveryRegisteredClassAndSoHasTheStoredSample) {
  EXPECT_THAT(FindMissingClasses(file), IsEmpty());

  const Bytes sample = ReadFile(std::string("samples/") + SAMPLE_NAME);
  CStream stored;
  ASSERT_EQ(Load(stored, sample, PARSE_ALL, 0), QV_S_OK);
  EXPECT_THAT(FindMissingClasses(sample), IsEmpty()) << "build the target `samples`";
  EXPECT_THAT(Play(dynamic_cast<CNode&>(*stored.GetRoot(0))), testing::Not(IsEmpty()));
}

TEST_F(WholeScene, PlaysAlikeWhenLoaded) {
  const auto loaded = LoadRoot<CNode>(file);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(Differences(*scene, Play(*scene), Play(*loaded), SAVING_TOLERANCE), "");
}

TEST_F(WholeScene, TakesItsObjectsInAnOrderThatDoesNotDependOnTheirAddresses) {
  // Turns pointers into positions in the list of objects. The two scenes have their objects at
  // different addresses, so pointers can't be compared, and an order that came from sorting them
  // could differ between the two.
  const auto findOrder = [](CNode& root) {
    const std::vector<CBase*> objects = ListObjects(root);
    std::vector<CTamor*> controlled;
    EXPECT_EQ(root.CollectDataControlledObjects(controlled), QV_S_OK);
    std::vector<std::ptrdiff_t> order;
    for (CBase* object : controlled) order.push_back(std::ranges::find(objects, object) - objects.begin());
    return order;
  };
  EXPECT_EQ(findOrder(*scene), findOrder(*LoadRoot<CNode>(file)));
}

TEST_F(WholeScene, PlaysAlikeWhenClonedAndTheOriginalIsGone) {
  auto original = LoadRoot<CNode>(file);
  // The clone of an old particle clip goes on playing the original's particles.
  for (CNode* root : {scene.Get(), original.Get()})
    ASSERT_TRUE(root->RemoveChild(static_cast<CSpatial*>(root->FindByName({.Name = u"Smoke"}))).Ok());
  const auto clone = CloneOf(*original);
  // The clone has to play with the original gone, so nothing it needs may be held by the original
  // alone.
  original = nullptr;
  EXPECT_EQ(Differences(*scene, Play(*scene), Play(*clone), SAVING_TOLERANCE), "");
}

TEST_F(WholeScene, IsSavedAgainAsItWasLoaded) {
  CStream loaded;
  ASSERT_EQ(Load(loaded, file, PARSE_ALL, 0), QV_S_OK);
  const std::vector<StoredRecord> before = AllRecords(file);
  std::vector<StoredRecord> after = AllRecords(Save(loaded));
  // The sizes have to agree first, as the loop indexes both lists. Identifiers are new after each
  // load, so MatchIdentifiers puts the old ones back before the bytes are compared.
  ASSERT_EQ(after.size(), before.size());
  MatchIdentifiers(after, before);
  for (size_t i = 0; i < before.size(); ++i) {
    ASSERT_EQ(after[i].className, before[i].className);
    EXPECT_TRUE(after[i].data == before[i].data) << before[i].className;
  }
}

TEST_F(WholeScene, IsNotModifiedByItsLoad) {
  const auto loaded = LoadRoot<CNode>(file);
  for (CBase* object : ListObjects(*loaded)) {
    // A flexi control learns from the load whether it is fixed.
    EXPECT_EQ(object->Modified, object->StoredName() == "CFlexiControl") << object->StoredName();
  }
}

// The frequency of a control and the times of its keys.
class Timing final : public CMemberVisitor {
 public:
  // Hands itself to the control as a visitor, and TimeMember then collects the addresses of the
  // key times. They point into the control, so it has to outlive this object and keep its keys in
  // place.
  explicit Timing(CControl& control) : control(control) { control.DescribeMembers(*this); }

  void Crowd() {
    control.Frequency = 1.5f;
    // For keys at 0 and 500 ToTime gets 0.25 and 10.25: closer together and off the whole numbers,
    // but in the same order.
    for (Time* time : times) *time = ToTime(*time / 50.0 + 0.25);
  }
  std::vector<double> Values() const {
    // The frequency comes first; the test below relies on that when it replaces element 0.
    std::vector<double> values{control.Frequency};
    for (const Time* time : times) values.push_back(*time);
    return values;
  }

 private:
  void TimeMember(std::u16string_view name, Time& value) override {
    if (name == u"Time") times.push_back(&value);
  }
  void Open(std::u16string_view) override {}
  void OpenElement(uint32_t) override {}
  void Close() override {}
  void Member(std::u16string_view, MemberAddress) override {}
  void ColorMember(std::u16string_view, CVector3<float>&) override {}
  void EnumMember(std::u16string_view, int32_t&, std::span<const char16_t* const>) override {}
  void ObjectMember(std::u16string_view, CBase*) override {}
  void PixelMember(std::u16string_view, CPixelBuffer&) override {}
  void TextMember(std::u16string_view, std::u16string_view) override {}

  CControl& control;
  std::vector<Time*> times;
};

TEST_F(WholeScene, KeepsKeysThatLieBetweenFramesAndAnyFrequency) {
  const auto findTimings = [](CNode& root, bool crowd = false) {
    std::vector<std::pair<std::string_view, std::vector<double>>> timings;
    for (CBase* object : ListObjects(root)) {
      auto* control = dynamic_cast<CControl*>(object);
      if (!control || !control->GetClassInfo().hasRecords) continue;
      Timing timing(*control);
      if (crowd) timing.Crowd();
      timings.emplace_back(control->StoredName(), timing.Values());
    }
    return timings;
  };
  // This changes the scene itself before it is saved. The second look at the scene below shows
  // that saving leaves its timings alone.
  auto timings = findTimings(*scene, true);
  const auto loaded = findTimings(*SaveAndLoad(scene.Get()));
  EXPECT_EQ(findTimings(*scene), timings);
  ASSERT_EQ(loaded.size(), timings.size());
  for (size_t i = 0; i < timings.size(); ++i) {
    if (!OLDER_REVISION && timings[i].first == "CLookAtControl")
      timings[i].second[0] = 1;  // its layout has none
    EXPECT_EQ(loaded[i], timings[i]);
  }
}

TEST_F(WholeScene, ComesOutDifferentlyWithoutAnyOneClassOfControl) {
  const auto playWithout = [&](const std::string& className) {
    const auto loaded = LoadRoot<CNode>(file);
    // The objects are numbered before controls are removed, so that a number means the same object
    // in each run and the runs can be compared.
    const Inspector inspector(*loaded);
    const std::vector<CBase*> objects = ListObjects(*loaded);
    RemoveControls(*loaded, className);
    std::vector<Shown> shown = Play(*loaded, inspector);
    EXPECT_FALSE(shown.empty()) << className;
    // What controls keep for themselves doesn't count, but a body is a target.
    std::erase_if(shown, [&](const Shown& member) {
      return objects[member.object]->DynamicCast(CControl::Info) && member.name != "Rigid State";
    });
    return shown;
  };
  std::set<std::string> idle;
  for (CBase* object : ListObjects(*scene)) {
    if (object->DynamicCast(CControl::Info)) idle.emplace(object->GetClassInfo().name);
  }
  const std::vector<Shown> whole = playWithout("");
  // Leaves the classes whose absence changes nothing in what is played. Each call loads the file
  // anew, so one removal doesn't add to the next.
  std::erase_if(idle, [&](const std::string& className) { return playWithout(className) != whole; });
  // These can't be played, or leave their results for the host to read.
  EXPECT_THAT(idle, testing::IsSubsetOf({"CMaterialControl", "CParticleControl", "CMeshSelControl",
                                         "CDataDescriptionControl", "CNodeChannelKeyBaseControl",
                                         "CNodeMapBaseControl", "CNodePatchControl", "CNodePatchClipControl",
                                         "CNodePatchChannelKeyControl", "CNodePatchChannelClipControl",
                                         "CNodePatchObjMapControl"}));
}

TEST_F(WholeScene, IsInstalledAsItIsAndInTheOldFrame) {
  Host host(OLDER_REVISION ? OLDER_PLUGIN_PATH : PLUGIN_PATH);
  ASSERT_EQ(host.Install(file), 0);
  CStream installed;
  ASSERT_EQ(Load(installed, host.Installed(), PARSE_ALL, 0), QV_S_OK);
  // The plug-in adds one entry to the extend info and leaves the objects as they are, byte for
  // byte.
  EXPECT_EQ(installed.GetExtendInfoCount(), content.GetExtendInfoCount() + 1);
  EXPECT_TRUE(Sections(host.Installed()).objects == Sections(file).objects);

  Bytes old = InOldFrame(file);
  ASSERT_EQ(host.Install(old), 0);
  EXPECT_TRUE(host.Installed() == old);
  const auto loaded = LoadRoot<CNode>(old);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(Differences(*scene, Play(*scene), Play(*loaded), SAVING_TOLERANCE), "");
  // The objects come last in this frame, so with one byte less the last record is incomplete and
  // the install has to fail.
  old.pop_back();
  EXPECT_EQ(host.Install(old), 2);
}

}  // namespace
}  // namespace QV::Testing
