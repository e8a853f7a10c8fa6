#include <gmock/gmock.h>

#include "plugins/repacker/engine_classes.h"
#include "tests/system/playing.h"
#include "tests/system/random/random_scenes.h"
#include "tests/system/stored_records.h"

// A scene shows the same at a time, whatever was evaluated before.
namespace QV::Testing {
namespace {

enum class Order { FoundAnew, Kept };

// Evaluates a scene at one time after the other, and compares each with a scene that has only been there.
std::string Compare(const Bytes& file, const std::vector<Time>& times, Order kind = Order::FoundAnew) {
  const auto played = LoadStill(file);
  const Inspector inspector(*played);
  SceneOrder order;
  EXPECT_EQ(order.Find(*played, times[0]), QV_S_OK);
  std::ostringstream past;
  for (const Time time : times) {
    const auto fresh = LoadStill(file);
    EXPECT_EQ(EvaluateScene(*fresh, time), QV_S_OK);
    EXPECT_EQ(kind == Order::Kept ? order.Evaluate(time) : EvaluateScene(*played, time), QV_S_OK);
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
    for (Time& time : times) time = static_cast<Time>(50 * dice.Below(26)) - 100;
    std::string differences = Compare(file, times);
    if (differences.empty() && !GetParam().changesOrder) differences = Compare(file, times, Order::Kept);
    EXPECT_THAT(differences, testing::IsEmpty()) << "seed " << seed;
  }
}

INSTANTIATE_TEST_SUITE_P(Of, RandomScenes, testing::ValuesIn(RANDOM_FAMILIES),
                         [](const auto& family) { return family.param.name; });

}  // namespace
}  // namespace QV::Testing
