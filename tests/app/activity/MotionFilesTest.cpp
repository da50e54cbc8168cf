// Motions from files of other programs: whatever they call their bones, and however they lay the body.
#include "app/activity/motions/MotionPicker.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/motions/files/MotionFile.h"
#include "app/activity/motions/files/MotionUpload.h"
#include "app/interface/panels/Picker.h"
#include "app/people/avatars/QueltSkeletons.h"
#include "base/data/Files.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/SignedIn.h"
#include "tests/support/engine/Dummy.h"

using namespace Quelt::Creator;

namespace {

TEST(BoneNames, AreKnownWhoeverGaveThem) {
  // Near twins pin the matching down: "spine.001" is the spine behind "DEF-" but nothing on its
  // own, and "RightHandPinky3" counts bare but not behind "Armature|". A name that is not known,
  // or is empty, gives nullopt.
  const std::pair<const char*, std::optional<HumanBone>> cases[]{{"mixamorig:LeftUpLeg", HumanBone::LeftUpperLeg},
                                                                 {"mixamorig12_LeftForeArm", HumanBone::LeftLowerArm},
                                                                 {"DEF-spine.001", HumanBone::Spine},
                                                                 {"spine.001", std::nullopt},
                                                                 {"thigh_r", HumanBone::RightUpperLeg},
                                                                 {"Armature|RightHandPinky3", std::nullopt},
                                                                 {"RightHandPinky3", HumanBone::RightLittleDistal},
                                                                 {"index_02_l", HumanBone::LeftIndexIntermediate},
                                                                 {"Hips", HumanBone::Hips},
                                                                 {"", std::nullopt}};
  for (const auto& [name, bone] : cases) EXPECT_EQ(QueltSkeletons::BoneOf(name), bone) << name;
}

TEST(BoneNames, SayWhetherItIsAPerson) {
  // The root takes index 0, so pelvis is 1, spine_01 is 2 and head is 3. The checks below rely on
  // these places, so a name put in earlier would shift them.
  std::vector<std::string> joints{"root"};
  for (const char* name : {"pelvis", "spine_01", "head", "upperarm_l", "lowerarm_l", "hand_l", "upperarm_r",
                           "lowerarm_r", "hand_r", "thigh_l", "calf_l", "foot_l", "thigh_r", "calf_r", "foot_r"})
    joints.emplace_back(name);
  joints.emplace_back("Spine");  // the first one is it
  const QueltSkeletons::Found found = QueltSkeletons::Recognise(joints);
  EXPECT_TRUE(found.human);
  EXPECT_EQ(found.family, "unreal");
  EXPECT_EQ(found.joints[static_cast<size_t>(HumanBone::Spine)], 2);
  // Losing the head alone is enough: the other joints still match, yet the whole no longer counts
  // as a person.
  joints[3] = "skull";
  EXPECT_FALSE(QueltSkeletons::Recognise(joints).human);
}

// Somebody who lifts an arm while they go ahead. `lies` is how their file has them.
struct Lifting {
  // Joint 0 has no name, Turn hangs on it, and Armature hangs on Turn at index 2. The body is
  // added below Armature, which alone carries the tilt and the size.
  MotionFile file{{{}, {"Turn", 0}, {"Armature", 1}}, {}};
  QueltSkeletons::Found found;
  // Builds the file, finds its bones, then records one take of 31 frames. The poses are worked out
  // on a body that knows nothing of `lies` or `large`, so they stay local to Armature, and the
  // file's tilt and size have to be undone by StandUp.
  Lifting(Quaternion lies, float large) {
    const Dummy dummy{.oddAxes = true};
    file.joints[2].rotation = lies;
    file.joints[2].scale = One * large;
    const std::vector<Joint> joints = dummy.Skeleton();
    // The dummy's joint 0 is left out because Armature stands in for it. Joint i lands at i + 2,
    // so parents move by two as well: a parent of 4 becomes 6, and a child of joint 0 hangs on
    // Armature at 2.
    for (size_t i = 1; i < joints.size(); ++i) {
      Joint joint = joints[i];
      // The first character goes before Recognise sees the names, as it must find the bones by
      // what is left.
      joint.name.erase(0, 1);
      joint.parent = joint.parent == 0 ? 2 : joint.parent + 2;
      file.joints.push_back(joint);
    }
    found = QueltSkeletons::Recognise(file.Names());
    // This comes from the same dummy as the joints above, so the rotations it gives fit their
    // axes.
    const Own<Humanoid> plain = dummy.Describe();
    MotionFile::Take take{"Lift", 1, MotionFile::FramesOf(1)};
    // Hips go first and the arm second, as the frame loop fills moves[0] and moves[1] by that
    // order. Both bones must have been found, since the index is used without a check.
    for (const HumanBone bone : {HumanBone::Hips, HumanBone::LeftUpperArm})
      take.moves.push_back({static_cast<size_t>(found.joints[static_cast<size_t>(bone)]), {}});
    for (int frame = 0; frame < take.frames; ++frame) {
      HumanPose pose;
      // By frame 30 the arm muscle reaches 30 * 0.02 = 0.6 and the body has gone 30 * 0.01 = 0.3
      // ahead. The test expects these numbers back.
      pose.muscles[Arm] = 0.02f * static_cast<float>(frame);
      pose.position.z = 0.01f * static_cast<float>(frame);
      Humanoid::Skeleton skeleton;
      plain->ToSkeleton(pose, skeleton);
      take.moves[0].poses.push_back({"", 0, skeleton.hips, skeleton.rotations[0]});
      const auto arm = static_cast<size_t>(HumanBone::LeftUpperArm);
      // The arm only turns: it keeps its joint's rest position in every frame, while the hips
      // carry the way ahead.
      take.moves[1].poses.push_back({"", 0, file.joints[take.moves[1].joint].position, skeleton.rotations[arm]});
    }
    file.takes.push_back(take);
  }
  static constexpr auto Arm = static_cast<size_t>(MuscleAt::LeftArm + ArmMuscle::ArmUp);
};

TEST(MotionImport, StandsUpWhoeverLiesOrLooksBack) {
  // Each case changes only how Armature is turned and scaled, so one set of expected numbers holds
  // for all five.
  const struct {
    const char* what;
    Quaternion lies;
    float large;
  } cases[]{{"as ours", {}, 1},
            {"looking back", Quaternion::Around(Up, 180), 1},
            {"on its back, for programs where Z is up", Quaternion::Around(Right, -90), 1},
            {"in centimetres", {}, 100},
            {"head down and sideways", Quaternion::Euler({180, 40, 0}), 0.01f}};
  for (const auto& [what, lies, large] : cases) {
    Lifting lifting(lies, large);
    ASSERT_TRUE(lifting.found.human);
    // StandUp must come before Build and Bake, which both read the straightened joints. The
    // indices in `found` are used again afterwards, so it has to leave the joints in their order.
    lifting.file.StandUp(lifting.found.joints);
    std::vector<NamedBone> bones;
    for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
      // A bone the file lacks has a negative index. It is passed over here, before the cast to
      // size_t would turn it into a huge one.
      if (lifting.found.joints[bone] >= 0)
        bones.push_back({lifting.file.joints[static_cast<size_t>(lifting.found.joints[bone])].name,
                         NameOf(static_cast<HumanBone>(bone))});
    }
    const Own<Humanoid> body = Humanoid::Build(lifting.file.joints, bones);
    ASSERT_TRUE(body) << what;
    const MotionData motion = lifting.file.Bake(lifting.file.takes[0], *body, lifting.found.joints);
    ASSERT_EQ(motion.frames.size(), 31u);
    EXPECT_NEAR(motion.frames[30].muscles[Lifting::Arm], 0.6f, 0.02f) << what;
    // Going ahead is measured against frame 0, so where the motion starts doesn't matter. Height
    // is checked as it is, and must be about 1 even where the file was 100 times as large.
    EXPECT_NEAR(motion.frames[30].position.z - motion.frames[0].position.z, 0.3f, 0.01f) << what;
    EXPECT_NEAR(motion.frames[30].position.y, 1, 0.03f) << what;
    EXPECT_TRUE(motion.Travel() > 0.25f) << what;
  }
}

TEST(MotionImport, NamesWhatItBrings) {
  // A run of separators becomes one space, a first letter beyond ASCII is raised too, and a name
  // with nothing left falls back to "Animation".
  const std::pair<const char*, const char*> names[]{
      {"walk_cycle--final", "Walk cycle final"}, {"élan", "Élan"}, {"__", "Animation"}};
  for (const auto& [file, name] : names) EXPECT_EQ(MotionUpload::Pretty(file), name);
  // Case doesn't matter, and walking wins over sitting when both are named. The same word can go
  // two ways: "idle" is standing if it loops, and a gesture if it doesn't.
  const struct {
    const char* words;
    bool loops;
    const char* category;
  } sorts[]{{"Sit and WALK", false, "walking"}, {"idle", true, "standing"}, {"idle", false, "gestures"}};
  for (const auto& [words, loops, category] : sorts) EXPECT_EQ(MotionUpload::Guess(words, loops), category);
}

struct MotionImports : SignedIn {};

TEST_F(MotionImports, SaysWhatIsWrongWithAFile) {
  const std::string folder = Files::Data() + "/brought";
  // `why` is the end of the expected failKey. The last two begin like their formats and still
  // fail, but at reading rather than at the format.
  const struct {
    const char *name, *bytes, *why;
  } cases[]{{"empty.fbx", "", "size"},
            {"words.txt", "hello", "format"},
            {"broken.fbx", "Kaydara FBX Binary  \0and nothing else", "read"},
            {"broken.glb", "glTF and nothing else", "read"}};
  for (const auto& [name, bytes, why] : cases) {
    Files::Write(folder + name, bytes);
    EXPECT_EQ(Wait(QueltMotionImport::Read(folder + name)).failKey, std::string("anim.upload.fail.") + why) << name;
  }
}

// The same jump, as two programs wrote it: one gives its length in centimetres, and where it stands at rest differs.
TEST_F(MotionImports, TheSameMotionComesOutOfBothFormats) {
  const ImportResult fbx = Wait(QueltMotionImport::Read(Fixture("../assets/catalogue/motions/star_jump.fbx")));
  const ImportResult glb = Wait(QueltMotionImport::Read(Fixture("app/activity/files/star_jump.glb")));
  for (const ImportResult* one : {&fbx, &glb}) {
    ASSERT_TRUE(one->Ok()) << one->format << " " << one->failKey;
    EXPECT_EQ(one->skeleton, "mixamo");
    ASSERT_EQ(one->takes.size(), 1u);
    EXPECT_TRUE(one->takes[0].loops) << one->format;
    EXPECT_FALSE(one->takes[0].travels);
    EXPECT_NEAR(one->takes[0].motion->Length(), 1.6, 0.04);
  }
  for (const float time : {0.0f, 0.2f, 0.4f, 0.8f}) {
    const HumanPose a = fbx.takes[0].motion->At(time), b = glb.takes[0].motion->At(time);
    EXPECT_NEAR(a.position.y, b.position.y, 0.03) << time;
    for (const size_t part : {Lifting::Arm, static_cast<size_t>(MuscleAt::LeftLeg)})
      EXPECT_NEAR(a.muscles[part], b.muscles[part], 0.06) << time << " " << part;
  }
  // Two motions that both stood still would agree as well, so this makes sure that something
  // moves: the arm muscle must rise by more than 0.5 within 0.4 seconds.
  const auto arm = [&](float time) { return fbx.takes[0].motion->At(time).muscles[Lifting::Arm]; };
  EXPECT_GT(arm(0.4f), arm(0) + 0.5f) << "the arms go up";
}

// The second of two can't be stored: the page stays with it, and trying again makes no second one of the first.
TEST_F(MotionImports, WhatFailsStaysAndIsTriedAgain) {
  QueltLibrary::Open("animations");
  Until([] { return QueltAnimations::Library().MineRead(); });
  // The cast isn't checked at run time, so whatever is found under "animations" must be a
  // MotionsSection.
  auto& section = *static_cast<MotionsSection*>(QueltLibrary::Find("animations"));
  section.StartUpload();
  Wait(section.upload()->Read("nothing.fbx"));
  EXPECT_TRUE(stage->Has("anim.upload.pick")) << "after a broken file, another can be chosen";
  Wait(section.upload()->Read(Fixture("../assets/catalogue/motions/star_jump.fbx")));
  ASSERT_EQ(section.upload()->drafts().size(), 1u);
  service.When("/libraries", MoodyService::Full);
  Wait(section.upload()->Send());
  ASSERT_TRUE(section.upload()) << "the page stays";
  ASSERT_EQ(section.upload()->drafts().size(), 1u);
  service.When("/libraries", MoodyService::Well);
  service.When("/Library/create", MoodyService::Dropped, 1);  // it is made, but nobody hears of it
  // The page closes once its draft is stored, which ends the loop early. The limit of three lets a
  // page that never closes fail the check below instead of hanging the test.
  for (int tries = 0; tries < 3 && section.upload(); ++tries) Wait(section.upload()->Send());
  EXPECT_FALSE(section.upload());
  Wait(QueltAnimations::Library().LoadMine(true));
  ASSERT_EQ(std::ranges::distance(QueltAnimations::Library().Mine()), 1);
  const MotionDef& motion = QueltAnimations::Library().Mine().front();
  EXPECT_EQ(motion.name.Get(), "Star jump");
  // Reading the motion back shows that its data was stored, and not just its entry in the list.
  const auto data = Wait(QueltAnimations::LoadMotion(QueltAnimations::Read(motion)));
  ASSERT_TRUE(data);
  EXPECT_NEAR(data->Length(), 1.6, 0.04);
}

// A motion is missing while one chooses: it comes from a file, and the list goes on with it.
TEST_F(MotionImports, OneBringsAMotionWhileChoosingOne) {
  std::string chosen;
  Box& row = CreatorUI::Row(CreatorUI::Canvas("Panel").node(), "Row", 0, 40);
  Box& field = MotionPicker::Field(
      row, {.category = "gestures", .pick = Action<const std::string&>([&](const std::string& id) { chosen = id; })});
  // Up and then Enter opens the upload from the list. This has to work both when the picker has
  // just opened and after an upload was given up.
  const auto askForOne = [&] {
    stage->Press(Key::Up);
    stage->Press(Key::Enter);
  };
  stage->Click(field.node());
  askForOne();
  ASSERT_TRUE(MotionPicker::Upload());
  stage->Press(Key::Escape);
  EXPECT_FALSE(MotionPicker::Upload());
  EXPECT_TRUE(Picker::IsOpen()) << "one thinks better of it, and chooses another";
  askForOne();
  ASSERT_TRUE(MotionPicker::Upload());
  Wait(MotionPicker::Upload()->Read(Fixture("../assets/catalogue/motions/star_jump.fbx")));
  Wait(MotionPicker::Upload()->Send());
  ASSERT_TRUE(Picker::IsOpen());
  // No arrow key comes first, so the picker must already stand on the motion that was just
  // brought.
  stage->Press(Key::Enter);
  EXPECT_EQ(chosen, "lib:" + QueltAnimations::Library().Mine().front().id);
}

// The same take once more.
std::string Twice(const std::string& glb) {
  constexpr size_t Head = 20;  // bytes, before the description
  // Gives the four bytes in the machine's own order, which has to be little-endian, as GLB asks
  // for.
  const auto number = [](size_t value) {
    const auto small = static_cast<uint32_t>(value);
    return std::string(reinterpret_cast<const char*>(&small), sizeof small);
  };
  uint32_t size = 0;
  std::memcpy(&size, glb.data() + 12, sizeof size);
  Json model = Json::parse(glb.substr(Head, size));
  // A copy, because push_back may move the array's elements while it grows.
  const Json take = model["animations"][0];
  model["animations"].push_back(take);
  std::string text = model.dump();
  // Chunks must end on a multiple of four, and JSON is filled up with spaces: 101 bytes become
  // 104, while 100 stay 100. Both lengths below are taken after this.
  text.resize((text.size() + 3) / 4 * 4, ' ');
  const std::string rest = glb.substr(Head + size);
  return glb.substr(0, 8) + number(Head + text.size() + rest.size()) + number(text.size()) + glb.substr(16, 4) + text +
         rest;
}

// One may look at any of them, and trim it, until the last is stored.
TEST_F(MotionImports, AllTakesStayWhileTheyAreSent) {
  QueltLibrary::Open("animations");
  Until([] { return QueltAnimations::Library().MineRead(); });
  auto& section = *static_cast<MotionsSection*>(QueltLibrary::Find("animations"));
  section.StartUpload();
  const std::string path = Files::Data() + "/twice.glb";
  Files::Write(path, Twice(*Files::Read(Fixture("app/activity/files/star_jump.glb"))));
  Wait(section.upload()->Read(path));
  ASSERT_EQ(section.upload()->drafts().size(), 2u);
  // Not waited for, so that the loop below can watch the drafts while they are being sent.
  section.upload()->Send().Forget();
  size_t fewest = 2;
  EXPECT_TRUE(Until([&] {
    // Keeps the smallest number of drafts seen. Were a draft dropped as soon as it was stored,
    // this would fall to 1. The page is gone at the end, hence the check before asking it.
    if (section.upload()) fewest = std::min(fewest, section.upload()->drafts().size());
    return !section.upload();
  }));
  EXPECT_EQ(fewest, 2u);
  EXPECT_EQ(std::ranges::distance(QueltAnimations::Library().Mine()), 2);
}

}  // namespace
