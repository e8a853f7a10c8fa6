/*
 * Checks how videos are read from old layouts, how their files are found, and how tracks play,
 * clone and take over videos. A CVideoTrack subtracts its StartTime from the time it is given and
 * evaluates the one video that PlayIndex chooses, which CClockControl makes visible. Old levels
 * that link straight to a video are loaded as a track with that video in it. Only the search for
 * files needs a folder on disk; the other tests make their objects and records in memory.
 */
#include "engine/scene/video/video.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/files.h"
#include "engine/core/animation/data_control.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/materials/textures.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/scene/linked_level.h"

namespace QV {
namespace {

using namespace Testing;

// Writes the number of UTF-16 units, not of bytes, and then the units without a terminator.
void WriteText(ByteWriter& level, std::u16string_view text) {
  level << static_cast<uint32_t>(text.size());
  for (const char16_t unit : text) level << unit;
}

TEST(Video, LoadsOldLayouts) {
  RegisterSceneObjectClasses();
  // Version 1.4 is missing here because it is refused, as the end of the test checks.
  for (const int minor : {0, 1, 2, 3, 5, 6}) {
    SCOPED_TRACE(minor);
    ByteWriter level;
    level << 1 << minor;
    // Only version 1.5 has another number in front of the path. Its value must not end up in any
    // field.
    if (minor == 5) level << 99;
    WriteText(level, u"no/a.avi");
    level << 1;
    // Volume is a percentage up to version 1.2 and a fraction from 1.3 on, so 50 and 0.5 have to
    // give the same result.
    if (minor >= 3) level << 0.5f;
    else level << 50;
    level << true << false << true;
    if (minor >= 1) WriteText(level, u"no/b.avi");
    if (minor >= 2) WriteText(level, u"no/c.avi");
    const auto video = LoadLevel<CVideo>(31, level);
    ASSERT_TRUE(video);
    EXPECT_EQ(video->VideoPath, u"no/a.avi");
    EXPECT_EQ(video->PlayState, EPlayState::PS_Paused);
    EXPECT_EQ(video->Volume, 0.5f);
    EXPECT_TRUE(video->Mute && !video->Still && video->Loop && video->LostVideo);
    // A path that the version does not store yet is filled from VideoPath. LostVideo is set above
    // because none of these files exists.
    EXPECT_EQ(video->VideoSearchPath, minor >= 1 ? u"no/b.avi" : u"no/a.avi");
    EXPECT_EQ(video->ApRelativePath, minor >= 2 ? u"no/c.avi" : u"no/a.avi");
  }
  CStream stream;
  EXPECT_EQ(Load(stream, FileWithLevel<CVideo>(31, ByteWriter() << 1 << 4)), QV_E_UNSUPPORTED);
}

TEST(Video, FindsItsFile) {
  const std::u16string folder = GetTemporaryPath() + u"engine_video_test";
  const std::u16string file = folder + u"/Clips/a.avi";
  std::filesystem::create_directories(NativePath(folder + u"/Clips"));
  // An empty file will do, as only its existence counts.
  ASSERT_EQ(WriteWholeFile(file, {}), QV_S_OK);
  // The first three cases find the file through one of the stored paths; the third spells the
  // folder in another case and gets the path back in lower case. Then the directory is joined with
  // the bare file name, so C:\x\a.avi is found in Clips, or with the whole relative path. Empty
  // paths must not find the directory itself, although it exists.
  const struct {
    std::u16string path, searchPath, relativePath, directory, found;
  } cases[] = {
      {file, u"no", u"no", u"", file},
      {u"no", file, u"no", u"", file},
      {u"no", u"no", folder + u"/CLIPS/a.avi", u"", folder + u"/clips/a.avi"},
      {u"C:\\x\\a.avi", u"no", u"no", folder + u"/Clips", file},
      {u"Clips/a.avi", u"no", u"no", folder, file},
      {u"Clips/b.avi", u"no", u"no", folder, u""},
      {u"", u"", u"", folder, u""},
  };
  for (const auto& [path, searchPath, relativePath, directory, found] : cases) {
    CVideo video;
    video.VideoPath = path;
    video.VideoSearchPath = searchPath;
    video.ApRelativePath = relativePath;
    video.ResolveVideoPath(directory);
    EXPECT_EQ(video.LostVideo, found.empty());
    // A search without success leaves the search path as it was.
    EXPECT_EQ(video.VideoSearchPath, found.empty() ? searchPath : found);
  }

  const auto video = MakeObject<CVideo>(), target = MakeObject<CVideo>();
  video->VideoPath = file;
  // The target looks for the file itself and does not take over this flag.
  video->LostVideo = true;
  ReleaseList released;
  ASSERT_EQ(video->AssignTo(target, released), QV_S_OK);
  EXPECT_FALSE(target->LostVideo);
  EXPECT_EQ(target->VideoSearchPath, file);
  // This has to come last, since AssignTo above still looks for the file.
  std::filesystem::remove_all(NativePath(folder));
}

// Notes when it is evaluated.
class CClockControl : public Stored<CClockControl, CDataControl, "CClockControl", 1, 0> {
 public:
  // A time of -1 means that the control has not been evaluated yet.
  Time now = -1;

  Result ApplyControls(Time time) override {
    now = time;
    return QV_S_OK;
  }
  Result ApplyData() override { return QV_S_OK; }
  Time GetEndTime() const override { return 0; }
};

TEST(VideoTrack, PlaysOneVideoInItsOwnTime) {
  const auto track = MakeObject<CVideoTrack>();
  const auto first = MakeObject<CVideo>(), second = MakeObject<CVideo>();
  const auto clock = MakeObject<CClockControl>();
  ASSERT_EQ(second->AddControl(clock), QV_S_OK);
  EXPECT_EQ(track->AddVideo(first), QV_S_OK);
  EXPECT_EQ(track->AddVideo(second), QV_S_OK);
  // A video can be added only once, and a null video is told apart by another error.
  EXPECT_EQ(track->AddVideo(first), QV_E_FAIL);
  EXPECT_EQ(track->AddVideo(nullptr), QV_E_INVALIDARG);
  track->StartTime = 1000;
  const std::tuple<int, Result, Time> cases[] = {
      {-1, QV_S_FALSE, -1}, {2, QV_S_FALSE, -1}, {0, QV_S_OK, -1}, {1, QV_S_OK, 500}};
  // The clock belongs to the second video. It stays at -1 for an index out of range and while the
  // first video plays, and then gets 1500 - 1000 = 500. It keeps its last time, so the case that
  // sets it has to be the last one.
  for (const auto& [index, result, time] : cases) {
    track->PlayIndex = index;
    EXPECT_EQ(track->ApplyControls(1500), result) << index;
    EXPECT_EQ(clock->now, time) << index;
  }

  first->Length = second->Length = 3000;
  second->LostVideo = true;
  Time length = 7;
  EXPECT_EQ(track->GetVideoLength(0, length), QV_S_OK);
  EXPECT_EQ(length, 3000);
  for (const int index : {1, -1, 2}) {
    // Starts from a value other than 0, so a length that is not written shows. A lost video counts
    // as having none, like an index out of range.
    length = 7;
    EXPECT_EQ(track->GetVideoLength(index, length), QV_S_FALSE) << index;
    EXPECT_EQ(length, 0) << index;
  }
}

TEST(VideoTrack, IsClonedWithAVideoThatItHoldsTwice) {
  const auto track = MakeObject<CVideoTrack>();
  const auto video = MakeObject<CVideo>();
  // Set directly, because AddVideo refuses a video that is already there. The map has to lead both
  // entries to one and the same clone.
  track->Videos = {video, video};
  CPointer<CBase> copy, clone;
  PointerMap map;
  ASSERT_EQ(track->CloneWithMap(clone, map), QV_S_OK);
  auto* cloned = dynamic_cast<CVideo*>(map.at(video));
  EXPECT_EQ(dynamic_cast<CVideoTrack&>(*clone).Videos, (std::vector<CPointer<CVideo>>{cloned, cloned}));
  ASSERT_EQ(track->CreateCopy(copy), QV_S_OK);
  // Unlike the clone, a plain copy comes without content.
  EXPECT_FALSE(copy->HasContent());
}

// Before there were tracks, a single video stood in their place.
TEST(VideoTrack, TakesTheVideoOfAnOldLayout) {
  RegisterSceneObjectClasses();
  ByteWriter levels;
  levels << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0} << 1 << 6 << 0 << 0 << 1.f << false << false
         << false << 0 << 0;
  const Bytes records = (ByteWriter() << MakeRecord("CVideo", 90, levels.bytes) << CubeMapRecord(91)).bytes;
  const auto hasFilm = [](const CVideoTrack* track) { return track && track->Videos.size() == 1; };
  // These are the video, an object of another class, no link, and an identifier without a record.
  // Only the first may give a track, but loading has to succeed with each of them.
  for (const uint64_t identifier : {90, 91, 0, 7}) {
    SCOPED_TRACE(identifier);
    const auto map = LoadLinkedLevel<CVideoMap>(20, ByteWriter() << 1 << 0 << 2 << identifier, records);
    ASSERT_TRUE(map);
    EXPECT_EQ(map->UvwChannel, 2);
    EXPECT_EQ(hasFilm(map->VideoTrack), identifier == 90);

    const auto light = LoadLinkedLevel<CImageLight>(
        28, ByteWriter() << 2 << 1 << uint64_t{91} << 0.5f << identifier, records);
    ASSERT_TRUE(light);
    EXPECT_EQ(light->Strength, 0.5f);
    EXPECT_TRUE(light->AttachedObject);
    EXPECT_EQ(hasFilm(light->VideoTrack), identifier == 90);
    // The new track has to survive being saved, which no longer uses the old layout.
    const auto saved = SaveAndLoad(light.Get());
    ASSERT_TRUE(saved);
    EXPECT_EQ(hasFilm(saved->VideoTrack), identifier == 90);
  }
  // Version 2.0 ends after the strength. Its only link is for AttachedObject, so no track is made
  // even though the link leads to a video.
  const auto oldest =
      LoadLinkedLevel<CImageLight>(28, ByteWriter() << 2 << 0 << uint64_t{90} << 0.5f, records);
  ASSERT_TRUE(oldest);
  EXPECT_FALSE(oldest->VideoTrack);
}

// CreateCopy passes on the parts themselves, so light and copy point to the same objects.
TEST(ImageLight, SharesItsPartsWithACopy) {
  const auto light = MakeObject<CImageLight>();
  light->AttachedObject = MakeObject<CVideo>();
  light->VideoTrack = MakeObject<CVideoTrack>();
  CPointer<CBase> copy;
  ASSERT_EQ(light->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CImageLight&>(*copy).AttachedObject, light->AttachedObject);
  EXPECT_EQ(dynamic_cast<CImageLight&>(*copy).VideoTrack, light->VideoTrack);
}

}  // namespace
}  // namespace QV
