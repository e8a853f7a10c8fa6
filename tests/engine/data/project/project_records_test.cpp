/*
 * Checks how project records of many stored versions load, copy, clone and save. A record is built
 * with Pack: a major and a minor number, then the fields in stored order. History tables give the
 * range of versions that stores a field and count a version as major times 100 plus minor, so 222
 * is 2.22. ExpectHistory sets such a table against one outline, while RecordFile loads a single
 * record for finer checks.
 */
#include "engine/data/project/clip_link_data.h"
#include "engine/data/project/environment_data.h"
#include "engine/data/project/project_classes.h"
#include "engine/data/project/project_data.h"
#include "tests/engine/data/golden_records.h"

namespace QV {
namespace {

using namespace Testing;

class ProjectRecords : public testing::Test {
 protected:
  // GoogleTest calls this once, before the first test of the suite, so registration isn't repeated
  // for each test.
  static void SetUpTestSuite() { RegisterProjectClasses(); }
};

// Flags of the old export settings, with whatever stood behind them.
constexpr uint32_t PADDED_YES = 0xCDCDCD02, PADDED_NO = 0xCDCDCD00;

// Expected stereo flag, ScreenDepth and StereoType of records older than 211, the first version to
// store them.
const Bytes NO_STEREO = Pack(false, 500, 0);

// A row holds its first and last version, the stored bytes, the bytes expected from older records,
// and the version from which an earlier row already supplies the value. So the 1.5 seconds of 200
// become the 1500 ms of 213, and the fractions .125 and 1 of 202 become 188 and 1500, as .125 *
// 1500 = 187.5 rounds up. Rows stand in stored order, so a new one goes where its field lies, not
// at the end. A padded flag counts by its low byte: 0xCDCDCD00 is no.
const History PROJECT{
    200,
    222,
    {
        {200, 212, Pack(1.5f)},
        {213, NOW, Pack(1500), {}, 200},
        {200, NOW, Pack(1, Floats(2, 3), 4, 5, Floats(6, 8))},
        {201, NOW, Pack("film"), Pack("")},
        {202, 214, Pack(.125f, 1.f)},
        {215, NOW, Pack(188, 1500), Pack(0, 0), 202},
        {203, NOW, Pack(true), Pack(false)},
        {204, NOW, Pack(9.f), Pack(10.f)},
        {205, NOW, Floats(10, 11), Pack(1.f, 1.f)},
        {206, NOW, Pack(12), Pack(2)},
        {207, NOW, Pack(13), Pack(0)},

        {207, 210, Pack(14, 15, PADDED_YES, 16, 17, 18)},
        {207, 210, Pack(20, 21, 22, 23, 24, 25, PADDED_YES, 26, 27, 28, PADDED_NO, 29)},
        {207, 210, Pack(33, 34, PADDED_NO, 35, 36, 37, PADDED_YES, 38)},
        {207, 210, Pack(40, 41, PADDED_NO, 42, 43, 44, PADDED_YES, 45)},
        {211, NOW, Pack(2, 0, 14, 15, true, 16, 17, 18), Pack(2, 0, 0, 100, false, 24, 800, 600), 207},
        {211, NOW, Pack(true, 19, 1), NO_STEREO},
        {211, NOW, Pack(2, 1, 20, 21, 22, 23, 24, 25, true, 26, 27, 28, false, 29),
         Pack(2, 1, 0, 0, 524288, 65536, 4, 4, false, 320, 240, 100, false, 15), 207},
        {211, NOW, Pack(false, 30, 2, 31, 32, true), Pack(NO_STEREO, 4, 4, false)},
        {211, NOW, Pack(2, 0, 33, 34, false, 35, 36, 37, true, 38),
         Pack(2, 0, 0, 100, false, 24, 100, 100, false, 15), 207},
        {211, NOW, Pack(true, 39, 3), NO_STEREO},
        {211, NOW, Pack(2, 1, 40, 41, false, 42, 43, 44, true, 45, 1),
         Pack(2, 1, 5, 5, false, 320, 240, 100, false, 15, 0), 207},

        {208, NOW, Pack(2, Wide('A'), "walk", true, NOWHERE, "", false, Floats(46, 47)), Pack(0, -1.f, -1.f)},
        {209, NOW, Pack(48.f), Pack(1.f)},
        {210, NOW, Pack(49.f), Pack(0.f)},
        {212, NOW, Pack(Floats(50, 52), false, 53), Pack(0.f, 0.f, -9.8f, true, 0)},
        {214, NOW, Pack(54.f, false), Pack(.01f, true)},
        {216, NOW, Pack(55.f), Pack(-.6f)},
        {217, NOW, Pack(true), Pack(false)},
        {218, NOW, Pack(1, 1, 1, 4, 0, Floats(56, 57), 58, true, false, Floats(59, 67)),
         Pack(1, 1, 0, 1, 1, .5f, .5f, 1, false, false, Bytes(36))},
        {219, NOW, Pack(true), Pack(false)},
        {220, NOW, Pack(68), Pack(100)},
        {221, NOW, Pack(true), Pack(false)},
        {222, NOW, Floats(69, 72), Pack(1.f, 1.f, 1.f, 1.f)},
    }};

// The numbers in the rows run from 1 to 72, so a value read into the wrong field shows in the
// outline.
TEST_F(ProjectRecords, ProjectOfEveryVersion) {
  ExpectHistory<CProjectData>(
      PROJECT,
      "CProjectData Member{Project Setting{Time=1500ms Description=film} Render Setting{ShadowEffect=1 "
      "WallShadowOffset=2,3 ShadowMapSize=4,5 ShadowMapRatio=48 ShadowOpacity=6 ShadowThreshold=49 "
      "ShadowBlur=7 ShadowBias=8 StabilizedShadowMap=yes} Output Setting{Time.Start=188ms Time.End=1500ms "
      "1stCamMoveSpeed=9 ImageLDirModeOnly=yes} Volumn Setting{Voice=10 Music=11} Tree Wind Strength=12 "
      "Export Setting{TActive=13 Img{FormatID=14 JpgQuality=15 GifTransparency=yes TgaBits=16 "
      "ExportWidth=17 ExportHeight=18 Stereo3D=yes ScreenDepth=19 StereoType=ST_LEFT_RIGHT} "
      "Video{FormatID=20 ProfileID=21 Mp4VideoBitrate=22 Mp4AudioBitrate=23 FlvVideoID=24 FlvAudioID=25 "
      "FlvProduceHtml=yes ExportWidth=26 ExportHeight=27 PixelAspect=28 ExportAllRange=no FrameRate=29 "
      "Stereo3D=no ScreenDepth=30 StereoType=ST_TOP_DOWN WmvVideoID=31 WmvAudioID=32 AlphaOnly=yes} "
      "ImgSeq{FormatID=33 JpgQuality=34 GifTransparency=no TgaBits=35 ExportWidth=36 ExportHeight=37 "
      "ExportAllRange=yes FrameRate=38 Stereo3D=yes ScreenDepth=39 StereoType=ST_TWO_FILE} "
      "Widget{FlvVideoID=40 FlvAudioID=41 FlvProduceHtml=no ExportWidth=42 ExportHeight=43 PixelAspect=44 "
      "ExportAllRange=yes FrameRate=45 WidgetFormat=WF_Brisnel}} "
      "TimeLine{Time Line Track Data{Track Name=walk {Object=&A GroupVisible=yes} Track Name= {Object=& "
      "GroupVisible=no}} ScrollRatio.Start=46 ScrollRatio.End=47} Physics{WorldGravity=50..52 "
      "WorldScale.Start=54 RigidSimulation=no SoftSimulation=no UpdateRate=53 ConstraintIteration=68} "
      "ShadowMapThreshold=55 FixedFpsSyncMode=yes Prop Puppet Setting{PropPuppet{=PM_RelativeMove "
      "=PPT_SCALE =PCMT_HORIZONTAL CamViewRotSentivity=56 CamViewScaleSentivity=57 RelViewTransform=58 "
      "RelLocal=yes RelScaleAll=no RelMoveWeight.X=59 RelMoveWeight.Y=60 RelMoveWeight.Z=61 "
      "RelRotWeight.X=62 RelRotWeight.Y=63 RelRotWeight.Z=64 RelScaleWeight.X=65 RelScaleWeight.Y=66 "
      "RelScaleWeight.Z=67} ScriptHotKeyMode=yes BoneOpacity=69 kBoneColor=rgb 70..72}}");
}

TEST_F(ProjectRecords, OldLengthsAreRoundedAndBounded) {
  // Half a millisecond rounds away from zero, 1e30 stops at the largest int32 and NaN becomes 0.
  // Bytes(32) fills the eight shadow fields that end a 2.0 record.
  for (const auto& [seconds, time] : {std::pair{.0005f, 1}, {-.0005f, -1}, {1e30f, INT32_MAX}, {NAN, 0}})
    EXPECT_EQ(RecordFile<CProjectData>(Pack(2, 0, seconds, Bytes(32)))->Time, time) << seconds;
}

TEST_F(ProjectRecords, ExportSettingsHaveVersionsOfTheirOwn) {
  // Builds a 2.11 project around the given video and widget settings. The byte counts must match
  // the stored fields exactly, or the rest is read out of step: Bytes(36) is the float length plus
  // 32 bytes of shadow fields, Bytes(29) the fields of 202 to 207.
  const auto level = [](const Bytes& video, const Bytes& widget) {
    return Pack(2, 11, Bytes(36), "", Bytes(29), 2, 0, Bytes(30), video, 2, 0, Bytes(35), widget, 0,
                Floats(1, 4));
  };
  // Level 2.1 adds two Wmv ids and AlphaOnly to the video, 51 + 9 = 60 bytes, and WidgetFormat to
  // the widget, 26 + 4 = 30.
  const Bytes video = Pack(2, 1, Bytes(60)), widget = Pack(2, 1, Bytes(30));
  const RecordFile<CProjectData> old(level(Pack(2, 0, Bytes(51)), Pack(2, 0, Bytes(26))));
  EXPECT_EQ(old->Video.WmvAudioID, 4);
  // A 2.0 widget has no format and reads as WF_Brisnel, whereas the zero bytes of a 2.1 widget
  // mean WF_pellucor.
  EXPECT_EQ(old->Widget.WidgetFormat, EWidgetFormat::WF_Brisnel);
  // This is the last float of the record, so a 4 proves that the shorter settings were read to
  // their exact length.
  EXPECT_EQ(old->ShadowThreshold, 4);
  EXPECT_EQ(RecordFile<CProjectData>(level(video, widget))->Widget.WidgetFormat, EWidgetFormat::WF_pellucor);
  // A nested level newer than 2.1 fails the whole load.
  EXPECT_EQ(RecordFile<CProjectData>(level(Pack(2, 2, Bytes(60)), widget)).result, QV_E_VERSION);
  EXPECT_EQ(RecordFile<CProjectData>(level(video, Pack(2, 2, Bytes(30)))).result, QV_E_VERSION);
}

TEST_F(ProjectRecords, TheTimeLineIsCopiedButNotAssigned) {
  const RecordFile<CProjectData> file(PROJECT.StoredAt(222));
  EXPECT_FALSE(file->HasContent());
  EXPECT_EQ(Outline::Of(*CopyOf(*file)), Outline::Of(*file));
  // Tracks refer to objects, and a clone swaps the references through the given map, here A for B.
  EXPECT_EQ(CloneOf(*file, {{file.Object('A'), file.Object('B')}})->TimeLineTracks[0].Object.Get(),
            file.Object('B'));

  const CPointer<CProjectData> target = MakeObject<CProjectData>();
  ReleaseList released;
  ASSERT_EQ(file->AssignTo(target, released), QV_S_OK);
  // Puts the source's time line back to its defaults, so the outlines agree only if AssignTo
  // didn't carry tracks and ratios over.
  file->TimeLineTracks.clear();
  file->ScrollRatioStart = -1;
  file->ScrollRatioEnd = -1;
  EXPECT_EQ(Outline::Of(*target), Outline::Of(*file));
}

TEST_F(ProjectRecords, ClipLinksOfEveryVersionAndOfUnequalLengths) {
  // The 101 row names no earlier version as its source, so links of 100 are dropped and two empty
  // lists expected. In 101, objects and types are paired by index: three objects take 0, 8 and 10,
  // and the fourth type has no partner.
  const History history{100,
                        101,
                        {
                            {100, 100, Pack(2, Wide('A'), Wide('B'), 1, 7, 3, 7, 8, 9)},
                            {101, NOW, Pack(3, Wide('A'), NOWHERE, Wide('B'), 4, 0, 8, 10, 1), Pack(0, 0)},
                        }};
  ExpectHistory<CClipLinkData>(history,
                               "CClipLinkData Member{A=LCT_ANIMATION =LCT_VISEME B=LCT_SPRING_STATE}");

  // Here the types run short: A gets 99, which has no name, B gets 1, and C has no pair.
  const RecordFile<CClipLinkData> file(Pack(1, 1, 3, Wide('A'), Wide('B'), Wide('C'), 2, 99, 1));
  EXPECT_TRUE(file->HasContent());
  EXPECT_EQ(Outline::Of(*CloneOf(*file, {{file.Object('A'), file.Object('D')}})),
            "CClipLinkData Member{D=99 B=LCT_LINK}");
}

TEST_F(ProjectRecords, WaterSkyAndPostEffects) {
  ExpectHistory<CWaterData>({200, 200, {{200, NOW, Pack(2, Floats(1, 8))}}},
                            "CWaterData Member{DefaultUvwData=1..6 WaveSize=7 Speed=8}");
  ExpectHistory<CSkyData>({200, 200, {{200, NOW, Pack(2, Floats(1, 6))}}},
                          "CSkyData Member{DefaultUvwData=1..6}");
  // A variable stores its type, its text and a counted list of parameters. Type 7 has no name but
  // is kept as a number.
  ExpectHistory<CPostEffectData>(
      {100, 100, {{100, NOW, Pack(2, 0, "glow", 2, .5f, 1.f, 7, "", 0)}}},
      "CPostEffectData Member{Variables{#0{VariableType=VT_Slider Display=(glow) Params=0.5,1} "
      "#1{VariableType=7 Display=() Params=}}}");
}

TEST_F(ProjectRecords, LightOwnsItsObject) {
  ExpectHistory<CLightData>({100, 100, {{100, NOW, Pack(Wide('C'))}}}, "");
  const RecordFile<CLightData> file(Pack(1, 0, Wide('C')));
  // A copy leaves the held object out, while a clone gets one of its own.
  EXPECT_FALSE(CopyOf(*file)->HasContent());
  const CPointer<CLightData> clone = CloneOf(*file);
  EXPECT_NE(clone->HeldObject.Get(), file.Object('C'));
  EXPECT_EQ(SaveAndLoad(clone.Get())->HeldObject->Name, u"C");
  EXPECT_EQ(RecordFile<CLightData>(Pack(1, 0, uint64_t{1})).result, QV_E_BADFORMAT);  // holds itself
}

}  // namespace
}  // namespace QV
