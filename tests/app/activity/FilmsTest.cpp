// Films made of the space itself.
#include "app/activity/present/CutsceneBlock.h"

using namespace Quelt::Creator;

namespace {

CutsceneBlock Read(std::string_view json) {
  Reading<CutsceneBlock> block = Record::Read<CutsceneBlock>(json, Record::Blocks);
  EXPECT_TRUE(block) << block.why;
  return std::move(block).OrDefault();
}

TEST(FilmData, KeepsDefaultsForWhatIsMissing) {
  const CutsceneBlock block = Read(
      R"({"shots":[{"id":"s1","kind":null,"from":{"p":[1,2],"r":[]}},{"id":"s2","at":4,"len":2}],"music":[{"cue":{"action":"stop"}}]})");
  EXPECT_EQ(block.length, 12);
  EXPECT_TRUE(block.skippable && block.letterbox && !block.forceSubtitles);
  ASSERT_EQ(block.shots.size(), 2u);
  EXPECT_EQ(block.shots[0].kind, ShotClip::Still);
  EXPECT_EQ(block.shots[0].from.Position(), Vector3());
  EXPECT_EQ(block.shots[0].from.Rotation(), Quaternion());
  EXPECT_EQ(block.shots[1].End(), 6);
  EXPECT_EQ(block.music[0].cue.fade, 2);
  EXPECT_EQ(Read(Record::Write(block, Record::Blocks)), block);
}

TEST(FilmData, KeepsPosesToAThousandth) {
  for (const auto& [value, rounded] : {std::pair{0.0625f, 0.062f}, {0.1875f, 0.188f}, {-0.0625f, -0.062f}})
    EXPECT_EQ(CameraPose::R(value), rounded);
  const CameraPose left = CameraPose::Of({0, 1.7f, 0.001f}, Quaternion::Around(Up, -10));
  EXPECT_FLOAT_EQ(left.r[1], 350);
  EXPECT_TRUE(left.Set());
  EXPECT_FALSE(CameraPose::Of({0, 1.7f, 0}, Quaternion::Around(Up, 90)).Set());
}

TEST(FilmData, FindsItsClips) {
  CutsceneBlock block;
  const auto shot = [&](const char* id, float at) {
    ShotClip clip;
    clip.id = id;
    clip.at = at;
    block.shots.push_back(clip);
  };
  EXPECT_EQ(block.ShotAt(1), nullptr);
  shot("s1", 0);
  shot("s3", 2.00005f);
  shot("x", 2.00005f);
  shot("y", 5);
  EXPECT_EQ(block.ShotAt(2), &block.shots[2]) << "of two that begin together the later one counts";
  EXPECT_EQ(block.FreeId("s"), "s2");
  block.acts.emplace_back().id = "s2";
  EXPECT_EQ(block.FreeId("s"), "s4");
  EXPECT_EQ(block.All().back(), &block.acts[0]);
  EXPECT_EQ(block.Find("S1"), nullptr);

  const ActClip stranger = block.acts[0];
  EXPECT_FALSE(block.Remove(stranger));
  EXPECT_TRUE(block.Remove(*block.Find("s3")));
  EXPECT_TRUE(block.Remove(block.acts[0]));
  EXPECT_EQ(block.All().size(), 3u);
}

}  // namespace
