// Bodies of characters: what moves them, and how one motion follows another.
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/paths/PathTab.h"
#include "engine/animation/Animator.h"
#include "tests/support/app/SignedIn.h"
#include "tests/support/engine/Dummy.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

using enum HumanBone;

// Steps a dummy character through frames of a sixtieth of a second and measures how far its joints
// get, so that a jump between two motions shows as a number. The fixture stands an animator on the
// body and lets CharacterMotion drive it; tests set a base motion or play a gesture, then run time
// and read bones. Other tests go below that: they feed a MotionMix by hand, save and read
// MotionData as bytes, or work the library and the picker as a user would. Motions made here hold
// 30 frames a second, so 61 of them last two seconds.
struct MotionsTest : testing::Test {
  Stage stage;
  Node& body = stage.Add("Character");
  Node& model = Dummy{}.Stand(body.AddChild("Avatar"));
  Animator& animator =
      model.Add<Animator>([&](Animator& made) { made.SetBody(Humanoid::Build(model, Dummy::Names())); });
  CharacterMotion& motion = CharacterMotion::Of(body);

  // In the room, unlike Local: feet that slide over the ground show here even if the body slides
  // with them.
  Vector3 Bone(HumanBone bone) { return animator.Bone(bone)->position(); }
  // Carries it ahead, and watches every joint; answers how far any of them got in one frame, as seen from the body.
  float Go(double seconds, float speed = 0) {
    // The largest step of a single joint in a single frame, not the way it went in all. A slow
    // rise of the arm stays small however long it lasts, while one skipped frame of blending shows
    // at once.
    float most = 0;
    // The half rounds to whole frames: 1.5 seconds give 90, and 0.1 gives 6 even if the product
    // falls just short of it.
    for (int frame = 0; frame < static_cast<int>(seconds * 60 + 0.5); ++frame) {
      std::array<Vector3, HumanBoneCount> before;
      for (size_t i = 0; i < HumanBoneCount; ++i) before[i] = Local(static_cast<HumanBone>(i));
      // The speed that the motion is told and the way that the body really goes have to agree, or
      // the legs would walk at another pace than the ground. At 1.35 the body goes 0.0225 ahead in
      // each frame.
      motion.speed = speed;
      body.SetLocalPosition(body.localPosition() + Forward * (speed / 60));
      stage.Frame();
      for (size_t i = 0; i < HumanBoneCount; ++i)
        most = std::max(most, Distance(before[i], Local(static_cast<HumanBone>(i))));
    }
    return most;
  }
  Vector3 Local(HumanBone bone) {
    const Node* joint = animator.Bone(bone);
    // A bone that the body doesn't have stands at zero before and after the frame, so it adds
    // nothing to the largest step.
    return joint ? body.world().Inverse().Point(joint->position()) : Vector3();
  }
};

// A recorded motion that lifts the left arm, and goes ahead by so many sizes.
std::shared_ptr<const MotionData> Recorded(int frames, float travel = 0) {
  auto data = std::make_shared<MotionData>();
  for (int i = 0; i < frames; ++i) {
    HumanPose& pose = data->frames.emplace_back();
    pose.muscles[static_cast<size_t>(MuscleAt::LeftArm + ArmMuscle::ArmUp)] = 0.5f;
    // Goes evenly from 0 in the first frame to the whole travel in the last. With a single frame
    // the divisor would be 0, hence the 1.
    pose.position.z = travel * static_cast<float>(i) / static_cast<float>(std::max(frames - 1, 1));
  }
  return data;
}

QueltAnimations::Entry EntryOf(std::shared_ptr<const MotionData> data, AnimEntry entry = {}) {
  entry.id = "test";
  // Has to come before the move below, which leaves data empty.
  entry.length = data->Length();
  entry.motion = std::move(data);
  return std::make_shared<const AnimEntry>(std::move(entry));
}

// Whatever it is told, nothing of it jumps, and while it stands its feet stay where they are.
TEST_F(MotionsTest, GoesFromEverythingToEverything) {
  // A second to settle into standing, so that the places of the feet are those of the base motion
  // and not of the pose it began with.
  Go(1);
  const Vector3 left = Bone(LeftFoot), right = Bone(RightFoot);
  motion.SetBase(CharacterMotion::Standing, "anim:arms_crossed");
  EXPECT_LT(Go(1), 0.1f) << "crosses its arms";
  motion.talking = true;
  motion.SetBase(CharacterMotion::Talking, "anim:talk_hands");
  EXPECT_LT(Go(1), 0.1f) << "talks";
  motion.Play("anim:wave", {});
  // A gesture may move joints a little faster than a change of base does, so its bound is 0.12 and
  // not 0.1.
  EXPECT_LT(Go(1), 0.12f) << "waves while it talks";
  motion.Play("anim:thank_you", {});
  EXPECT_LT(Go(1.5), 0.12f) << "leaves one gesture for another";
  motion.talking = false;
  EXPECT_LT(Go(3), 0.12f) << "is silent again";
  // Measured in the room after all of the above: neither arms, talk nor gestures may have shifted
  // the feet by more than a centimetre in total.
  EXPECT_LT(Distance(left, Bone(LeftFoot)), 0.01f);
  EXPECT_LT(Distance(right, Bone(RightFoot)), 0.01f);

  // Height of the hips as seen from the body, kept as the measure for sitting (below 60 percent of
  // it) and for standing up again.
  const float standing = Local(Hips).y;
  motion.SetBase(CharacterMotion::Standing, "anim:sit_listen");
  EXPECT_LT(Go(3), 0.1f) << "sits down";
  EXPECT_LT(Local(Hips).y, standing * 0.6f);
  motion.Play("anim:wave", {});
  EXPECT_LT(Go(1), 0.12f) << "waves from its seat";
  EXPECT_LT(Local(Hips).y, standing * 0.6f) << "a gesture doesn't lift it from its seat";
  motion.SetBase(CharacterMotion::Standing, "anim:idle_relaxed");
  EXPECT_LT(Go(3), 0.1f) << "stands up";
  EXPECT_NEAR(Local(Hips).y, standing, 0.03f);
  motion.Play("anim:wave", {});
  EXPECT_LT(Go(2, 1.35f), 0.15f) << "waves and walks off";
}

TEST_F(MotionsTest, PlaysAMotionAsItsSettingsSay) {
  Go(0.1);
  struct Row {
    const char* what;
    AnimEntry entry;
    CharacterMotion::Options options;
    float seconds;  // until it ends; below 0: it never does
    float ago = 0;  // when it began
  };
  // The time is length times repeats divided by speed, less the quarter of a second by which a
  // motion finishes early. Recorded(61) lasts 2 seconds: three times make 6 - 0.25 = 5.75. A speed
  // of 5 counts as 2, so 1 second is left, and 0.1 counts as 0.25, which makes 8. Under way for 3
  // of its 6 seconds, it has 3 - 0.25 to go.
  const Row rows[] = {{"once", {}, {}, 2 - 0.25f},
                      {"three times", {.repeat = 3}, {}, 6 - 0.25f},
                      {"a part of it", {.trimStart = 0.5f, .trimEnd = 1.5f}, {}, 1 - 0.25f},
                      {"too little of it", {.trimStart = 1, .trimEnd = 0.5f}, {}, 0},
                      {"faster than it may", {}, {.speed = 5}, 1 - 0.25f},
                      {"slower than it may", {.speed = 0.1f}, {}, 8 - 0.25f},
                      {"again and again", {.loop = true}, {}, -1},
                      {"over before it came", {}, {}, 0, 10},
                      {"under way", {.repeat = 3}, {}, 3 - 0.25f, 3}};
  for (const Row& row : rows) {
    CharacterMotion::Options options = row.options;
    // Left alone for rows that begin now; a start in the past makes the motion come in at the
    // place it would have reached by then.
    if (row.ago > 0) options.start = CharacterMotion::Now() - row.ago;
    const Own<MotionHandle> handle = motion.Play(EntryOf(Recorded(61), row.entry), options);
    float passed = 0;
    // Ten seconds are the limit, longer than the longest row that ends (7.75). Without it, the row
    // that loops would keep the test here.
    for (; !handle->Finished().Done() && passed < 10; passed += 1 / 60.0f) stage.Frame();
    if (row.seconds < 0)
      EXPECT_TRUE(handle->Playing()) << row.what;
    else
      EXPECT_NEAR(passed, row.seconds, 0.05f) << row.what;
  }
  // The two are played in the order in which they stand, so the clap takes the place of the wave
  // before a frame has passed.
  const Own<MotionHandle> first = motion.Play("anim:wave", {}), second = motion.Play("anim:clap", {});
  EXPECT_FALSE(first->Finished().Result()) << "the later one takes its place";
  EXPECT_TRUE(motion.IsPlaying("clap"));
  // The handle is dropped at once, and the motion plays on all the same.
  motion.Play("talk3", {});
  EXPECT_TRUE(motion.IsPlaying("talk3")) << "one that is in no list";
  // The result is there without a single frame: a motion that can't be found counts as finished,
  // and as not played to its end.
  EXPECT_FALSE(motion.Play("anim:unheard_of", {})->Finished().Result());
}

// As one that somebody adjusted, or chose for a gesture.
TEST_F(MotionsTest, AWalkOnTheSpotMovesTheLegs) {
  Go(0.5);
  const Vector3 stood = Local(LeftFoot);
  // A copy, since the entry that Get hands out is shared and can't be changed. Under another id it
  // is no longer the walk that the program knows by name.
  AnimEntry copy = *QueltAnimations::Get("anim:walk_casual");
  copy.id = "lib:mine";
  copy.speed = 0.5f;
  motion.Play(std::make_shared<const AnimEntry>(copy), {});
  // The foot comes past the place where it stood with every stride, so one look could find it
  // there by chance. The farthest of ten looks, over two seconds, tells whether it moves.
  float most = 0;
  for (int i = 0; i < 10; ++i) {
    Go(0.2);
    most = std::max(most, Distance(Local(LeftFoot), stood));
  }
  EXPECT_GT(most, 0.15f);
}

TEST_F(MotionsTest, MirrorsAndLeavesTheRestOfTheBodyAlone) {
  Go(0.1);
  const float hanging = Local(LeftHand).y;
  // 300 frames last almost ten seconds, so the arm is still up when it is measured a second later.
  motion.Play(EntryOf(Recorded(300)), {});
  Go(1);
  EXPECT_GT(Local(LeftHand).y, hanging + 0.3f);
  EXPECT_NEAR(Local(RightHand).y, hanging, 0.1f);
  // Takes the place of the first motion while that still runs: the left arm has to sink again
  // within the second in which the right one rises.
  motion.Play(EntryOf(Recorded(300), {.mirror = true}), {.upperBody = true});
  Go(1);
  EXPECT_GT(Local(RightHand).y, hanging + 0.3f);
  EXPECT_NEAR(Local(LeftHand).y, hanging, 0.1f);
}

// A recorded walk is as fast as the ground, whatever that is.
TEST_F(MotionsTest, ARecordedWalkKeepsStep) {
  // Built by hand instead of with Recorded, because it has to swing: the arm passes zero on its
  // way up once in each round, and that is what gets counted.
  auto data = std::make_shared<MotionData>();
  constexpr int Frames = 31;  // one second, in which it goes 1.4 sizes and swings its arm once
  for (int i = 0; i < Frames; ++i) {
    HumanPose& pose = data->frames.emplace_back();
    const float share = static_cast<float>(i) / (Frames - 1);
    pose.position.z = 1.4f * share;
    pose.muscles[static_cast<size_t>(MuscleAt::LeftArm + ArmMuscle::ArmForward)] = 0.4f * Sine(share);
  }
  MotionMix mix;
  const Own<Humanoid> person = Dummy{}.Describe();
  auto piece = std::make_shared<MotionPiece>(MotionPiece{.entry = EntryOf(data, {.loop = true}), .data = data});
  // Set here because the piece goes straight into the mix, without a CharacterMotion that would
  // fill it in.
  piece->length = piece->end = data->Length();
  // One piece for both, so that the count doesn't depend on where the mix passes from walking to
  // running.
  mix.bases[MotionMix::Walking] = mix.bases[MotionMix::Running] = piece;
  for (const float speed : {1.3f, 2.6f, 5.2f}) {
    mix.speed = speed;
    Footing object;
    int swings = 0;
    float before = 0;
    for (int frame = 0; frame < 600; ++frame) {
      // The object goes first and the mix learns of it afterwards, as with a body that something
      // else moves.
      object.place.z += speed / 60;
      const HumanPose pose = mix.Next(*person, object, 1 / 60.0f);
      const float arm = pose.muscles[static_cast<size_t>(MuscleAt::LeftArm + ArmMuscle::ArmForward)];
      // The first second is left out, as the mix is still getting into step. A swing is counted
      // where the arm goes from below zero to zero or above.
      if (frame > 60 && before < 0 && arm >= 0) ++swings;
      before = arm;
      ASSERT_NEAR(pose.position.z, 0, 0.1f) << "it stays with its object";
    }
    // Nine of the ten seconds count. For a person of size 1 at speed 2.6 that makes 9 * 2.6 / 1.4,
    // or about 16.7 swings; the margin of 1.1 is for the round that is cut off at either end.
    EXPECT_NEAR(static_cast<float>(swings), 9 * speed / (1.4f * person->size), 1.1f) << speed;
  }
}

// At a point, a path's stop, a character: a field that says which, and a list to type into.
TEST(MotionPickers, OneTypesAndTakesIt) {
  Stage stage(StartQuelt);
  Box& page = CreatorUI::Column(CreatorUI::Canvas("Panel").node(), "Page", 0);
  page.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({200, -100}).SetSize({400, 60});
  std::optional<std::string> picked;
  PathTab::AddMotion(page, "paths.point.motion", "anim:sit_think",
                     [&](const std::optional<std::string>& motion) { picked = motion; });
  stage.Run(0.2);
  auto& field = *page.node().Below<QueltButton>();
  EXPECT_EQ(field.label->text(), "Think, seated");
  stage.Click(field.node());
  stage.Type("listen, sea");
  stage.Press(Key::Enter);
  EXPECT_EQ(picked, "anim:sit_listen");
  EXPECT_EQ(field.label->text(), "Listen, seated");
  // Two clicks close together would count as one double click, and the field wouldn't open for
  // typing as it did before.
  stage.Run(0.6);  // no double click
  stage.Click(field.node());
  stage.Type("stand");
  stage.Press(Key::Enter);
  // An empty choice is passed on as no motion at all, not as the id of a standing one. It held a
  // motion just before, so the call must have come.
  EXPECT_EQ(picked, std::nullopt) << "as everybody does";
}

// One that comes with the program becomes somebody's own, and what is changed last is kept though they leave at once.
struct MotionLibrary : SignedIn {};
TEST_F(MotionLibrary, OnesOwnIsAdjustedAndKept) {
  QueltLibrary::Open("animations");
  stage->Run(0.3);
  static_cast<MotionsSection*>(QueltLibrary::Find("animations"))->Open("anim:wave");
  stage->Run(0.3);
  stage->Click("motions.adjust");
  QueltAnimations::Store& library = QueltAnimations::Library();
  // The copy is made by a request, so both it and the timeline that edits it take a while to
  // appear.
  ASSERT_TRUE(Until([&] { return !library.Mine().empty() && stage->Has("Timeline"); }));
  const std::string id = library.Mine().front().id;
  EXPECT_EQ(library.FindMine(id)->name.Get("fr"), "Saluer (copie)");
  // Pulls the end of the motion to the middle of the strip, which cuts it to about 1.6 seconds.
  stage->Drag("Timeline/End", "Timeline/Poses");
  stage->Click("motions.mirror/Switch");
  // Directly after the switch, with no frame in between: the change has to be saved by closing,
  // not by a delay that runs out later.
  QueltLibrary::Close();
  ASSERT_TRUE(Until([&] { return library.FindMine(id)->settings.mirror.value_or(false); }));
  const QueltAnimations::Entry entry = QueltAnimations::Get("lib:" + id);
  ASSERT_TRUE(entry);
  EXPECT_NEAR(entry->End(), 1.6f, 0.2f);
  EXPECT_TRUE(entry->mirror && entry->IsOfLibrary() && !entry->loop);
  // The first version stays within reach under its number, though the trimmed and mirrored one has
  // taken its place.
  EXPECT_TRUE(Wait(QueltAnimations::Resolve("anim:lib:" + id + "@v1"))) << "as it was first";
  EXPECT_FALSE(Wait(QueltAnimations::Resolve("lib:nothing")));
}

// Two takes come from one file.
TEST_F(MotionLibrary, AnUploadsFilesGoWithTheLastThatHasThem) {
  QueltLibrary::Open("animations");
  std::vector<std::string> takes;
  for (const int file : {501, 502}) {
    MotionDef take;
    take.name = LocText("Take " + std::to_string(file));
    take.category = "gestures";
    // Each take has a file of its own, 501 or 502, and both name 500 as the one they were cut
    // from.
    take.source = {.kind = MotionSource::Upload, .motion = "x", .length = 1, .motionId = file, .originalId = 500};
    takes.push_back(Wait(QueltAnimations::Library().Create(take)).document->id);
  }
  const auto erase = [&](const std::string& id) {
    MotionsSection::Current().Open(id);
    stage->Run(0.3);
    // Deleting waits for an answer in a dialog, so it is left to run by itself while the test goes
    // on to press the button.
    MotionsSection::Current().DeleteOpen().Forget();
    stage->Run(0.3);
    stage->Click("ConfirmButton");
    return Until([&] { return !QueltAnimations::Library().FindMine(id); });
  };
  ASSERT_TRUE(erase(takes[0]));
  EXPECT_TRUE(Until([&] { return service.Asked("/libraries/501") == 1; }, 5));
  // Looked at only after 501 was asked for; before that, a zero would prove nothing. The second
  // take still needs 500.
  EXPECT_EQ(service.Asked("/libraries/500"), 0);
  ASSERT_TRUE(erase(takes[1]));
  EXPECT_TRUE(Until([&] { return service.Asked("/libraries/500") == 1 && service.Asked("/libraries/502") == 1; }, 5));
}

TEST(MotionFiles, KeepAMotion) {
  MotionData data = *Recorded(40, 2);
  data.frames[7].rotation = Quaternion::Around(Up, 90);
  std::string file = data.Save();
  // 13 bytes of header, then 204 for each frame: 102 values of two bytes.
  ASSERT_EQ(file.size(), 13u + 40 * 204);
  EXPECT_TRUE(file.starts_with("VMOT\2\x1E"));
  // What follows the last frame is ignored, while a file that ends too early is refused below.
  const std::optional<MotionData> read = MotionData::Read(file + "more");
  ASSERT_TRUE(read);
  EXPECT_NEAR(read->Travel(), 2, 0.002f);
  EXPECT_NEAR(read->frames[7].rotation.y, data.frames[7].rotation.y, 0.001f);
  // A sixtieth of a second lies halfway between the first two frames, so the result is their mean.
  EXPECT_NEAR(data.At(1 / 60.0f).position.z, (data.frames[0].position.z + data.frames[1].position.z) / 2, 1e-5f);
  // Far past the end, which is at 1.3 seconds; asked in this way it gives 0 and not the 2 of the
  // last frame.
  EXPECT_NEAR(data.At(99, true).position.z, 0, 1e-5f);

  struct Row {
    const char* what;
    size_t at;
    char value;
  };
  // Each row spoils one byte of the header. Byte 9 holds the low part of the number of frames, 40;
  // a 1 in byte 10 adds 256, which makes 296 frames in a file that has 40.
  for (const Row& row : {Row{"another sort", 0, 'X'},
                         {"60 frames a second", 5, 60},
                         {"one value less", 7, 101},
                         {"no frames", 9, 0},
                         {"more frames than there are", 10, 1}}) {
    std::string damaged = file;
    damaged[row.at] = row.value;
    EXPECT_FALSE(MotionData::Read(damaged)) << row.what;
  }
  EXPECT_FALSE(MotionData::Read(file.substr(0, 8)));
  // Bytes 40 and 41 of the first frame become 0x7EFF, low byte first: as a half-precision number
  // that is NaN, which would spread through every pose blended with it.
  file[13 + 40] = static_cast<char>(0xFF), file[13 + 41] = 0x7E;
  EXPECT_FALSE(MotionData::Read(file)) << "a value that is no number";
}

TEST(MotionFiles, KnowWhetherTheyGoRound) {
  EXPECT_FALSE(Recorded(7)->Loops()) << "too short";
  MotionData data = *Recorded(20);
  EXPECT_TRUE(data.Loops());
  // A turn about the vertical is no break, since somebody may walk in a curve and go on from
  // there. A lean of 20 degrees would snap back with each round.
  data.frames.back().rotation = Quaternion::Around(Up, 180);
  EXPECT_TRUE(data.Loops()) << "facing elsewhere";
  data.frames.back().rotation = Quaternion::Around(Right, 20);
  EXPECT_FALSE(data.Loops()) << "leaning";
}

}  // namespace
