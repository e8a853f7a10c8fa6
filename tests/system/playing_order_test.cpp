/*
 * Checks that evaluating a scene depends on the time alone. One scene is taken through several
 * times, and after each its visible members are compared with those of a freshly loaded scene that
 * was evaluated just once. Another set of tests plays scenes to their end and starts again, also
 * from a file that was saved at the end. Simulated controls are removed by LoadStill first,
 * because their state does depend on earlier frames.
 */
#include <gmock/gmock.h>

#include "plugins/repacker/engine_classes.h"
#include "tests/system/playing.h"
#include "tests/system/random/random_scenes.h"
#include "tests/system/stored_records.h"

// A scene shows the same at a time, whatever was evaluated before.
namespace QV::Testing {
namespace {

// Whether each evaluation searches the scene for its order again, or uses the one found before the
// first.
enum class Order { FoundAnew, Kept };

// Evaluates a scene at one time after the other, and compares each with a scene that has only been there.
std::string Compare(const Bytes& file, const std::vector<Time>& times, Order kind = Order::FoundAnew) {
  const auto played = LoadStill(file);
  // Made before anything is evaluated, so the places are those of the scene as loaded, like those
  // of each fresh scene.
  const Inspector inspector(*played);
  SceneOrder order;
  // Needs at least one time. The order is found in both cases, but evaluated only for Kept.
  EXPECT_EQ(order.Find(*played, times[0]), QV_S_OK);
  std::ostringstream past;
  for (const Time time : times) {
    const auto fresh = LoadStill(file);
    EXPECT_EQ(EvaluateScene(*fresh, time), QV_S_OK);
    EXPECT_EQ(kind == Order::Kept ? order.Evaluate(time) : EvaluateScene(*played, time), QV_S_OK);
    // What is visible is decided by the fresh scene. If the played scene shows another child, that
    // appears as a difference and is not filtered out.
    const std::vector<bool> visible = FindVisible(*fresh);
    const std::string differences =
        Differences(*fresh, ListSeen(Inspector(*fresh), visible), ListSeen(inspector, visible), 1e-4);
    past << ' ' << time;
    if (!differences.empty())
      return (kind == Order::Kept ? "With its order kept, at" : "At") +
             (" the last of" + past.str() + ", alone and after the others:\n" + differences);
  }
  return {};
}

TEST(PlayingOrder, DoesNotChangeWhatTheSampleShows) {
  RegisterEngineClasses();
  const Bytes file = ReadFile(std::string("samples/") + SAMPLE_NAME);
  ASSERT_TRUE(LoadRoot<CNode>(file)) << "build the target `samples`";
  // The pairs repeat a time, go back, go forward, and jump from the end to the start.
  for (const auto& times : std::vector<std::vector<Time>>{{250, 250}, {750, 250}, {250, 750}, {1000, 0}})
    EXPECT_THAT(Compare(file, times), testing::IsEmpty());
}

// Raise it to search for longer.
constexpr uint32_t SEEDS = 20;

class RandomScenes : public testing::TestWithParam<RandomFamily> {};

TEST_P(RandomScenes, ShowTheSameInAnyOrder) {
  RegisterEngineClasses();
  for (uint32_t seed = 0; seed < SEEDS; ++seed) {
    const Bytes file = SaveRoot(MakeRandomScene(GetParam(), seed));
    ASSERT_FALSE(file.empty()) << seed;
    Dice dice(seed);
    std::vector<Time> times(6);
    // Gives multiples of 50 from -100 to 1150, so times before 0 and after 1000 are tried as well.
    for (Time& time : times) time = static_cast<Time>(50 * dice.Below(26)) - 100;
    std::string differences = Compare(file, times);
    // A family that changes the order while it plays can't be evaluated with a kept one, and a
    // first failure is enough to report.
    if (differences.empty() && !GetParam().changesOrder) differences = Compare(file, times, Order::Kept);
    EXPECT_THAT(differences, testing::IsEmpty()) << "seed " << seed;
  }
}

INSTANTIATE_TEST_SUITE_P(Of, RandomScenes, testing::ValuesIn(RANDOM_FAMILIES),
                         [](const auto& family) { return family.param.name; });

// Plays a scene to its end and once more, next to one that was saved there and one that is loaded anew.
std::string CompareRepeated(const Bytes& file, Dice& dice) {
  const auto played = LoadStill(file);
  for (const Time time : {100, 450, 800, 1150}) EXPECT_EQ(EvaluateScene(*played, time), QV_S_OK);
  // The saved scene is written after the last evaluation, so its file must not carry over what the
  // controls had set by then.
  const auto saved = LoadStill(SaveRoot(played)), fresh = LoadStill(file);
  Time time = static_cast<Time>(50 * dice.Below(12)) - 100;
  // Starts between -100 and 450 and moves on by 0 to 350, so a time can also come twice in a row.
  for (int frame = 0; frame < 3; ++frame, time += static_cast<Time>(50 * dice.Below(8))) {
    for (CNode* scene : {fresh.Get(), played.Get(), saved.Get()})
      EXPECT_EQ(EvaluateScene(*scene, time), QV_S_OK);
    const std::vector<bool> visible = FindVisible(*fresh);
    const std::vector<Shown> expected = ListSeen(Inspector(*fresh), visible);
    // Both are held against the same expected list, so the report can tell which of them went
    // wrong.
    for (CNode* scene : {played.Get(), saved.Get()}) {
      const std::string differences =
          Differences(*fresh, expected, ListSeen(Inspector(*scene), visible), 1e-4);
      if (!differences.empty())
        return "At " + std::to_string(time) + ", the first time and " +
               (scene == saved ? "once saved at the end" : "the second time") + ":\n" + differences;
    }
  }
  return {};
}

class ScenesThatGoOn : public testing::TestWithParam<RandomFamily> {};

TEST_P(ScenesThatGoOn, BeginAgainWithTheirOwnValues) {
  RegisterEngineClasses();
  for (uint32_t seed = 0; seed < 3 * SEEDS; ++seed) {
    Dice dice(seed);
    EXPECT_THAT(CompareRepeated(SaveRoot(MakeRandomScene(GetParam(), seed, true)), dice), testing::IsEmpty())
        << "seed " << seed;
  }
}

INSTANTIATE_TEST_SUITE_P(Of, ScenesThatGoOn, testing::ValuesIn(GOING_ON_FAMILIES),
                         [](const auto& family) { return family.param.name; });

}  // namespace
}  // namespace QV::Testing
