/*
 * Checks how the visitor's own avatar and feet are found, how a portrait is taken of a dressed
 * figure, and how a grab is judged. The first two need a room that has been entered, while the
 * grab rules are a plain function run over a table. The portrait test takes picture after picture
 * of one model, so every change it makes to the head or the eyes is undone before the next
 * comparison relies on it.
 */
#include "app/people/players/AvatarOf.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "app/space/carrying/GrabPolicy.h"
#include "base/Workers.h"
#include "engine/animation/Animator.h"
#include "engine/device/Device.h"
#include "engine/files/Pixels.h"
#include "engine/render/SkinnedRenderer.h"
#include "tests/support/app/RoomScreen.h"

namespace {

struct FindingPeopleTest : RoomScreen {};

TEST_F(FindingPeopleTest, OneFindsOneselfAndWhereOneStands) {
  // Before the room is entered there is nobody to find, and both must answer with nothing instead
  // of failing.
  EXPECT_FALSE(AvatarOf());
  EXPECT_FALSE(MyFeet());
  Enter(DeviceManager::PC);
  EXPECT_EQ(AvatarOf(), player->Get<PlayerNetworkSetup>());
  ASSERT_TRUE(MyFeet());
  EXPECT_NEAR(MyFeet()->y, 0, 0.05f);
}

TEST_F(FindingPeopleTest, APortraitShowsTheFaceAndLeavesEverythingWhereItWas) {
  constexpr Color Blue{0, 0, 1, 1};
  Enter(DeviceManager::PC);
  PlayerNetworkSetup& me = *player->Get<PlayerNetworkSetup>();
  EXPECT_FALSE(QueltAvatarPortrait::Take(&me, Blue, 64)) << "nobody is dressed yet";
  me.LoadAvatar("quelt:visitor");
  // Loading needs both the workers and the frames to move on. The count only keeps a failed load
  // from hanging the test; the ASSERT after the loop reports it.
  for (int i = 0; i < 600 && !me.model(); ++i) {
    Workers::Finish();
    stage.Frame();
  }
  ASSERT_TRUE(me.model());
  const auto layers = [&] {
    std::vector<int> all;
    for (const Renderer* one : me.model()->AllBelow<Renderer>()) all.push_back(one->node().layer);
    return all;
  };
  const std::vector<int> before = layers();
  const auto brightSkin = [&] {  // on the left and on the right half of the picture
    const Own<RenderTarget> near =
        QueltAvatarPortrait::Face(*me.model(), me.node().Below<Animator>(), Color{0, 0, 1, 1}, 64);
    const Pixels seen = Device::Read(*near);
    // x / 32 gives 0 for columns 0 to 31 and 1 for 32 to 63. The blue background has no red, so it
    // is never counted as skin.
    std::array<int, 2> skin{};
    for (int y = 0; y < 64; ++y) {
      for (int x = 0; x < 64; ++x) skin[static_cast<size_t>(x / 32)] += seen.At(x, y)[0] > 180;
    }
    return skin;
  };
  Node& neck = *me.node().Below<Animator>()->Bone(HumanBone::Head);
  const Quaternion ahead = neck.rotation();
  const std::array<int, 2> straight = brightSkin();
  neck.SetRotation(Quaternion::Around(Up, 50) * ahead);
  const std::array<int, 2> aside = brightSkin();
  neck.SetRotation(ahead);
  // Each half has 2048 pixels, and a head turned by 50 degrees may shift its count by at most 60.
  // A camera that stayed in front of the body would see the face from the side.
  for (size_t half : {0u, 1u}) EXPECT_NEAR(aside[half], straight[half], 60) << "it is taken from where they look";
  const std::vector<SkinnedRenderer*> parts = me.model()->AllBelow<SkinnedRenderer>();
  // Only some meshes may carry the blink shape; a negative index means this one doesn't.
  const auto face = std::ranges::find_if(
      parts, [](const SkinnedRenderer* part) { return part->mesh()->ShapeIndex("eyeBlink") >= 0; });
  ASSERT_NE(face, parts.end());
  SkinnedRenderer& skin = **face;
  skin.SetWeight("eyeBlink", 100);
  const Own<RenderTarget> blinking = QueltAvatarPortrait::Face(*me.model(), me.node().Below<Animator>(), Blue, 64);
  // The picture is taken with open eyes, yet the weight the figure had before must be back
  // afterwards.
  EXPECT_FLOAT_EQ(skin.Weight(skin.mesh()->ShapeIndex("eyeBlink")), 100);
  skin.SetWeight("eyeBlink", 0);
  const Own<RenderTarget> awake = QueltAvatarPortrait::Face(*me.model(), me.node().Below<Animator>(), Blue, 64);
  ASSERT_TRUE(blinking && awake);
  EXPECT_EQ(Device::Read(*blinking).rgba, Device::Read(*awake).rgba) << "on a picture that stays, eyes are open";
  // The counterpart to the equal pictures above: a mood does change the pixels, so they weren't
  // equal merely because the face never moves.
  const Own<RenderTarget> surprised = QueltAvatarPortrait::Face(*me.model(), me.node().Below<Animator>(), Blue, 64,
                                                                {.mood = FaceExpression::Surprised, .share = 1});
  EXPECT_NE(Device::Read(*surprised).rgba, Device::Read(*awake).rgba);
  const Own<RenderTarget> picture = QueltAvatarPortrait::Take(&me, Blue, 64);
  ASSERT_TRUE(picture);
  // The figure's layers must be as they were, and the camera and light made for the picture must
  // be gone.
  EXPECT_EQ(layers(), before);
  EXPECT_FALSE(stage.Has("QueltAvatarPortraitCamera") || stage.Has("QueltAvatarPortraitLight"));
  const Pixels seen = Device::Read(*picture);
  const auto isBlue = [&](int x, int y) { return seen.At(x, y)[2] > 200 && seen.At(x, y)[0] < 40; };
  EXPECT_TRUE(isBlue(2, 2) || isBlue(2, 61)) << "beside the head";
  EXPECT_FALSE(isBlue(32, 32)) << "the face";

  // The guards stay in this vector so that the renderers are still hidden when the picture is
  // asked for. The model exists, but there is nothing of it to see, and Take must answer with
  // nothing.
  std::vector<Renderer::Hide> unseen;  // who still chooses a role
  for (Renderer* one : me.model()->AllBelow<Renderer>()) unseen.emplace_back(*one);
  EXPECT_FALSE(QueltAvatarPortrait::Take(&me, Blue, 64)) << "an empty picture would stay on the map";
}

TEST(GrabPolicyTest, SaysWhyAThingStaysWhereItIs) {
  using Quelt::XR::GrabPolicy;
  using Verdict = GrabPolicy::Verdict;
  const GrabPolicy::Thing ball{.grabbable = true, .distanceGrabbable = true};
  struct Case {
    GrabPolicy::Thing thing;
    float distance;
    bool inSight;
    Verdict verdict;
  };
  const auto with = [&](auto change) {
    GrabPolicy::Thing thing = ball;
    change(thing);
    return thing;
  };
  // Near the hand, at 0.1, no sight is needed; at 0.5 it already counts as a distance grab. At 2
  // the thing must be in sight, and 4 is too far even then. When several reasons apply, being held
  // by another is named before being locked. A default Thing can't be grabbed at all.
  const Case cases[] = {
      {ball, 0.1f, false, Verdict::Allowed},
      {ball, 2, true, Verdict::Allowed},
      {ball, 2, false, Verdict::OutOfSight},
      {ball, 4, true, Verdict::TooFar},
      {with([](auto& thing) { thing.distanceGrabbable = false; }), 0.5f, true, Verdict::NoDistanceGrab},
      {with([](auto& thing) { thing.locked = true; }), 0, true, Verdict::Locked},
      {with([](auto& thing) { thing.locked = thing.heldByOther = true; }), 0, true, Verdict::HeldByOther},
      {{}, 0, true, Verdict::NotGrabbable},
  };
  for (const Case& each : cases) EXPECT_EQ(GrabPolicy::Decide(each.thing, each.distance, each.inSight), each.verdict);
}

}  // namespace
