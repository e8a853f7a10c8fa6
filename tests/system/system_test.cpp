/*
 * Tests the finished products mostly from outside. Programs are run through a shell and judged by
 * their output and exit status, while plug-ins of both revisions are loaded into a Host and given
 * files to install. What the older revision saves and shows comes from its own host program and
 * its stored sample. One test stays within the process and counts the allocations of a frame.
 */
#include <gmock/gmock.h>

#include <cstdio>
#include <iterator>
#include <optional>

#include "engine/geometry/height_map.h"
#include "plugins/repacker/engine_classes.h"
#include "samples/scene/sample_scene.h"
#include "tests/base/process_end.h"
#include "tests/libs/blockstore/temporary_folder.h"
#include "tests/system/allocations.h"
#include "tests/system/animated_character.h"
#include "tests/system/host.h"
#include "tests/system/playing.h"

namespace QV::Testing {
namespace {

// What a program prints; it has to succeed.
std::string RunProgram(std::initializer_list<std::string> words) {
  std::string command, output;
  // Single quotes bring spaces, dollars and double quotes through the shell unchanged, but a word
  // must not have a single quote in it.
  for (const std::string& word : words) command += '\'' + word + "' ";
  FILE* program = popen(command.c_str(), "r");
  char block[4096];
  while (const size_t size = std::fread(block, 1, sizeof block, program)) output.append(block, size);
  EXPECT_EQ(pclose(program), 0) << command;
  return output;
}

std::string ReadText(const std::string& path) {
  const Bytes bytes = ReadFile(path);
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

TEST(Revisions, TheNewerPlaysWhatTheOlderSavesAlike) {
  const ScratchFile saved("older_scene");
  std::istringstream lines(RunProgram({OLDER_HOST_PATH, saved.path}));
  std::vector<Shown> older;
  // The older host prints two lines for each shown member: its name, then the object's number
  // followed by the values. The line "3 0.5 1" gives object 3 with the numbers 0.5 and 1.
  for (std::string name, line; std::getline(lines, name) && std::getline(lines, line);) {
    std::istringstream numbers(line);
    older.push_back({0, name});
    numbers >> older.back().object;
    older.back().numbers.assign(std::istream_iterator<double>(numbers), {});
  }

  RegisterEngineClasses();
  const Bytes file = ReadFile(saved.path);
  CStream content;
  ASSERT_EQ(Load(content, file, PARSE_ALL, 0), QV_S_OK);
  auto& scene = dynamic_cast<CNode&>(*content.GetRoot(0));
  std::vector<Shown> newer = Play(scene);
  std::erase_if(newer, [](const Shown& member) { return member.name == "ParentObject"; });  // not shown there
  EXPECT_EQ(Differences(scene, newer, older, 1e-3), "");
  EXPECT_EQ(Host(PLUGIN_PATH).Install(InOldFrame(file)), 0);
}

TEST(Revisions, TheOlderRefusesWhatOnlyTheNewerCanRead) {
  RegisterEngineClasses();
  Host older(OLDER_PLUGIN_PATH);
  EXPECT_EQ(older.Install(InOldFrame(ReadFile("samples/scene.qvc"))), 98);

  CStream content;
  content.AddRecord(Sample::MakePicture(CColor::WHITE));
  EXPECT_EQ(older.Install(Save(content)), 98);
  EXPECT_THAT(older.Installed(), testing::IsEmpty());
  EXPECT_EQ(Host(PLUGIN_PATH).Install(Save(content)), 0);
}

TEST(Revisions, LiveInOneProcessEachWithItsOwnHeightMap) {
  RegisterEngineClasses();
  const auto map = MakeObject<CHeightMap>();
  Sample::Fill(map->HeightData, {1.0f, 2.0f});
  const Bytes newerMap = InOldFrame(SaveRoot(map));
  const Bytes olderScene = InOldFrame(ReadFile("samples/older_scene.qvc"));
  const auto stored = SplitRecords(Sections(ReadFile("samples/older_scene.qvc")).objects);
  const Bytes& data = std::ranges::find(stored, "CHeightMap", &StoredRecord::className)->data;
  ByteWriter root;
  root.Name("_Root").Name("CHeightMap") << static_cast<uint32_t>(data.size()) << data;
  const Bytes olderMap = InOldFrame(MakeFile({}, {}, {}, root.bytes));

  for (const bool olderFirst : {false, true}) {
    // RTLD_NOLOAD finds a library just when it is in the process already. Neither may be left from
    // the round before, or the order of loading would not really change.
    ASSERT_FALSE(dlopen(PLUGIN_PATH, RTLD_NOW | RTLD_NOLOAD) ||
                 dlopen(OLDER_PLUGIN_PATH, RTLD_NOW | RTLD_NOLOAD));
    Host first(olderFirst ? OLDER_PLUGIN_PATH : PLUGIN_PATH),
        second(olderFirst ? PLUGIN_PATH : OLDER_PLUGIN_PATH);
    Host &older = olderFirst ? first : second, &newer = olderFirst ? second : first;
    EXPECT_EQ(newer.Install(newerMap), 0);
    EXPECT_EQ(older.Install(olderMap), 0);
    EXPECT_EQ(newer.Install(olderMap), 0);
    EXPECT_EQ(older.Install(olderScene), 0);
    EXPECT_EQ(newer.Install(InOldFrame(ReadFile("samples/scene.qvc"))), 0);
  }
}

TEST(Revisions, ExportNothingButTheirEntryPoints) {
  for (const char* plugin : {PLUGIN_PATH, OLDER_PLUGIN_PATH}) {
    EXPECT_EQ(RunProgram({NM_PATH, "--dynamic", "--defined-only", "--just-symbols", plugin}),
              "QVRepackerLinkPlug\nQVRepackerSetPlugParam\nQVRepackerUnlinkPlug\n");
  }
}

TEST(Revisions, FindTheirLibrariesBesideThem) {
  for (const char* plugin : {PLUGIN_PATH, OLDER_PLUGIN_PATH}) {
    EXPECT_THAT(RunProgram({READELF_PATH, "--dynamic", plugin}), testing::HasSubstr("[$ORIGIN]\n"));
  }
}

TEST(PlugIn, MayInstallWhileItsHostEnds) {
  const TemporaryFolder folder;
  const Bytes content = ReadFile("samples/scene.qvc");
  std::filesystem::create_directory(folder.Store());
  ExpectToEndDuring([&] {
    // TMPDIR is set before the Host is made. The Host is never deleted, so its destructor can't
    // get in the way while the process ends during the install.
    setenv("TMPDIR", folder.Store().c_str(), 1);
    return [&content, host = new Host(PLUGIN_PATH)] { host->Install(content); };
  });
}

TEST(Frame, OfACharacterAllocatesNothingWhereTheOrderIsKept) {
  const AnimatedCharacter character;
  SceneOrder order;
  ASSERT_EQ(order.Find(*character.Root, 0), QV_S_OK);
  ASSERT_EQ(order.Evaluate(0), QV_S_OK);
  const CBuffer<CVector3<float>> firstNormals = character.Mesh.WorldNormal;

  // Zeroed just before the call and read right after it, since the assertions may allocate too.
  // The first Evaluate has already made what is kept between frames.
  allocations = 0;
  const Result result = order.Evaluate(517);
  EXPECT_EQ(+allocations, 0u);
  ASSERT_EQ(result, QV_S_OK);
  EXPECT_FALSE(character.Mesh.WorldNormal == firstNormals);

  // The same frame without a kept order: it allocates, which shows that the counter works, and has
  // to give the same mesh.
  const AnimatedCharacter other;
  allocations = 0;
  ASSERT_EQ(EvaluateScene(*other.Root, 517), QV_S_OK);
  EXPECT_GT(+allocations, 0u);
  EXPECT_TRUE(character.Mesh.WorldXYZ == other.Mesh.WorldXYZ);
  EXPECT_TRUE(character.Mesh.WorldNormal == other.Mesh.WorldNormal);
}

TEST(Repack, RefusesANameThatIsNotUtf8) {
  // In UTF-8 the byte E9 opens a sequence of three, and no continuation follows it. The
  // exclamation mark below turns the expected failure into the success that RunProgram demands,
  // and 2>&1 brings the message into the output.
  const ScratchFile output("caf\xE9");
  EXPECT_THAT(RunProgram({"sh", "-c", "! \"$0\" \"$@\" 2>&1", REPACK_PATH, PLUGIN_PATH, "samples/scene.qvc",
                          output.path}),
              testing::HasSubstr("isn't UTF-8"));
}

TEST(Repack, BuildsOneAtATime) {
  // The exported cmake function makes a directory, which fails while another build has it. If the
  // two builds overlapped, one would fail before it got to the echo that is linked as the program,
  // and fewer than two lines would match.
  EXPECT_EQ(RunProgram({"bash", "-ec", R"(
    folder=$(mktemp -d)
    trap "rm -r $folder" EXIT
    cp repack "$folder"
    cd "$folder"
    mkdir -p cmake build/bin
    ln -s /bin/true cmake/install-packages
    ln -s /bin/echo build/bin/repack
    cmake() { mkdir busy && sleep 0.1 && rmdir busy; }
    export -f cmake
    (./repack in out & ./repack in out & wait) | grep -c "in out")"}),
            "2\n");
}

TEST(Example, RunsAndStandsInTheReadme) {
  const ScratchFile saved("example");
  EXPECT_EQ(RunProgram({EXAMPLE_PATH, saved.path}), "x = 20.0\n");

  const std::string source = ReadText("samples/example.cpp");
  // Cuts the function from its name to the first closing brace alone on a line; that brace is put
  // back below.
  const size_t begin = source.find("bool MakeAndPlay"), end = source.find("\n}\n", begin);
  EXPECT_THAT(ReadText("README.md"),
              testing::HasSubstr("```cpp\n" + source.substr(begin, end - begin) + "\n}\n```"));
}

}  // namespace
}  // namespace QV::Testing
