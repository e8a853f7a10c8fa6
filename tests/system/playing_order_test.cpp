#include <gmock/gmock.h>

#include "plugins/repacker/engine_classes.h"
#include "tests/system/playing.h"
#include "tests/system/random/random_scenes.h"
#include "tests/system/stored_records.h"

// A scene shows the same at a time, whatever was evaluated before.
namespace QV::Testing {
namespace {

std::string Compare(const Bytes& file, const std::vector<Time>& times) {
  const auto played = LoadStill(file);
  Inspector inspector(*played);
  std::string past;
  for (const Time time : times) {
    const auto fresh = LoadStill(file);
    std::vector<Shown> expected, shown;
    EXPECT_EQ(EvaluateScene(*fresh, time), EvaluateScene(*played, time));
    Inspector(*fresh).Inspect(expected);
    inspector.Inspect(shown);
    const std::vector<bool> visible = FindVisible(*fresh);
    for (std::vector<Shown>* list : {&expected, &shown})
      std::erase_if(*list,
                    [&](const Shown& member) { return !visible[member.object] || IsInternal(member); });
    const std::string differences = Differences(*fresh, expected, shown, 1e-4);
    if (!differences.empty()) return "At " + std::to_string(time) + " after" + past + ":\n" + differences;
    past += ' ' + std::to_string(time);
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
    EXPECT_THAT(Compare(file, times), testing::IsEmpty()) << "seed " << seed;
  }
}

INSTANTIATE_TEST_SUITE_P(Of, RandomScenes, testing::ValuesIn(RANDOM_FAMILIES),
                         [](const auto& family) { return family.param.name; });

}  // namespace
}  // namespace QV::Testing
