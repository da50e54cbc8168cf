/*
 * Runs an Animator through whole frames and checks where the bones land. The fixture stands a
 * dummy model below a moving player and gives the animator a plan and a body. Tests set
 * parameters, let frames pass and measure bones in the player's own space, so that walking or
 * jumping doesn't shift the figures. The door test needs no body: there a clip moves the node
 * itself.
 */
#include <gtest/gtest.h>

#include "content/motions/BodyPlans.h"
#include "engine/animation/Animator.h"
#include "engine/animation/RotationVector.h"
#include "tests/support/engine/Dummy.h"
#include "tests/support/engine/Stage.h"

namespace {

using enum HumanBone;

// A player: an object that moves, with a model somewhere below it.
struct AnimatorTest : testing::Test {
  // Members are built in this order: the player needs the stage, the model hangs below the player,
  // and the animator's body is built from the model.
  Stage stage;
  Node& player = stage.Add("Player");
  Node& model = Dummy{}.Stand(player.AddChild("Avatar"));
  Animator& animator = player.Add<Animator>([&](Animator& made) {
    made.SetPlan(BodyPlans::Player());
    made.SetBody(Humanoid::Build(model, Dummy::Names()));
  });
  Vector3 speed;

  Vector3 Bone(HumanBone bone) { return animator.Bone(bone)->position(); }
  Vector3 Local(HumanBone bone) { return player.world().Inverse().Point(Bone(bone)); }
  // Moves the player before each frame, so that the frame sees the new place. Adding 0.5 rounds
  // the count: 1 / 60.0 times 60 could come out just below 1 and be cut to no frame at all.
  void Walk(double seconds) {
    animator.SetFloat("MoveSpeed", speed.Length());
    for (int i = 0; i < static_cast<int>(seconds * 60 + 0.5); ++i) {
      player.SetLocalPosition(player.localPosition() + speed / 60);
      stage.Frame();
    }
  }
};

TEST_F(AnimatorTest, ParametersAnswerByNameNumberAndKind) {
  EXPECT_TRUE(animator.Ready());
  EXPECT_TRUE(animator.IsHuman());
  EXPECT_NEAR(animator.HumanScale(), 0.93f, 0.01f);
  animator.SetInt("Status", 12);
  animator.SetFloat("Status", 3);  // another kind: nothing
  animator.SetBool("Missing", true);
  animator.SetFloat("MoveSpeed", NAN);
  EXPECT_EQ(animator.GetInt(ParameterId("Status")), 12);
  EXPECT_EQ(animator.GetFloat("Status"), 0);
  EXPECT_FALSE(animator.GetBool("Missing"));
  EXPECT_EQ(animator.GetFloat("MoveSpeed"), 0);
  EXPECT_TRUE(animator.GetBool("IsGrounded"));
  animator.Rebind();
  EXPECT_EQ(animator.GetInt("Status"), 0);
}

TEST_F(AnimatorTest, FeetOfAWalkingBodyStandStill) {
  speed = {0, 0, 1.4f};
  Walk(1);
  // At every moment a heel or a ball is where it was a frame ago.
  Vector3 before[4];
  // Points 0 and 1 are heel and ball of the left foot, 2 and 3 those of the right. The player
  // moves 1.4 / 60, about 0.023, in a frame, so a foot carried along with the body would be far
  // beyond the limit of 0.001.
  for (int i = 0; i < 120; ++i) {
    Walk(1 / 60.0);
    float least = 1;
    for (size_t point = 0; point < 4; ++point) {
      Node& foot = *animator.Bone(point < 2 ? LeftFoot : RightFoot);
      Vector3 now = foot.position() + foot.rotation() * Vector3{0, -0.095f, point % 2 ? 0.1f : -0.07f};
      // Only points near the ground count. If there is none, least stays 1 and the check fails, so
      // a floating body can't pass.
      if (now.y < 0.003f) least = std::min(least, Distance(now, before[point]));
      before[point] = now;
    }
    // The first round has no earlier frame to compare with.
    if (i > 0) EXPECT_LT(least, 0.001f) << i;
  }
  EXPECT_GT(Bone(Hips).z, 3.5f);
  speed = {};
  Walk(1);
  EXPECT_NEAR(Local(LeftFoot).z, Local(RightFoot).z, 0.06f);
}

TEST_F(AnimatorTest, LateChangesNeverAddUp) {
  struct Nods : Component {
    Animator* animator;
    // Turns the head on from where it finds it. Unless the animator writes the head anew before
    // this, 30 frames would add up to 600 degrees instead of 20.
    void OnLateFrame() override {
      Node& head = *animator->Bone(Head);
      head.SetLocalRotation(head.localRotation() * Quaternion::Around(Up, 20));
    }
  };
  stage.Run(0.1);
  animator.speed = 0;
  stage.Run(0.1);
  Quaternion rest = animator.Bone(Head)->localRotation();
  player.Add<Nods>([&](Nods& nods) { nods.animator = &animator; });
  stage.Run(0.5);
  EXPECT_NEAR(Angle(rest, animator.Bone(Head)->localRotation()), 20, 0.1f);
}

TEST_F(AnimatorTest, GoesOnAfterAPlaceThatIsNone) {
  speed = {0, 0, 1.4f};
  Walk(0.5);
  player.SetLocalPosition({NAN, 0, 0});
  stage.Run(0.1);
  player.SetLocalPosition({0, 0, 0});
  Walk(1);
  EXPECT_NEAR(Local(Hips).y, 0.9f, 0.05f);
  DestroyNow(model);
  Walk(0.2);
  EXPECT_EQ(animator.Bone(Hips), nullptr);
}

TEST_F(AnimatorTest, StatusSitsTheBodyDownAndUp) {
  stage.Run(0.5);
  float standing = Local(Hips).y;
  animator.SetInt("Status", BodyPlans::SitDown);
  stage.Run(2.3);
  animator.SetInt("Status", BodyPlans::SeatHeld);
  stage.Run(0.5);
  // The seat is given for a body of scale 1; at about 0.93 the hips come to 0.465 up and 0.307
  // back.
  float size = animator.HumanScale();
  EXPECT_NEAR(Local(Hips).y, 0.5f * size, 0.01f);
  EXPECT_NEAR(Local(Hips).z, -0.33f * size, 0.01f);
  animator.SetInt("Status", BodyPlans::StandUp);
  stage.Run(2.3);
  animator.SetInt("Status", BodyPlans::OnFeet);
  stage.Run(0.5);
  EXPECT_NEAR(Local(Hips).y, standing, 0.02f);
}

TEST_F(AnimatorTest, ReactionsPlayOnceAndHandsStayUp) {
  stage.Run(0.2);
  float hanging = Local(RightHand).y;
  animator.SetInt("Status", BodyPlans::Wave);
  stage.Run(1);
  EXPECT_GT(Local(RightHand).y, hanging + 0.3f);
  stage.Run(4);
  EXPECT_NEAR(Local(RightHand).y, hanging, 0.03f);  // Status is still the same
  animator.SetBool("isWaving", true);
  stage.Run(5);
  EXPECT_GT(Local(RightHand).y, Local(Head).y);
  EXPECT_NEAR(Local(LeftHand).y, hanging, 0.06f);
  animator.SetBool("isWaving", false);
  stage.Run(1);
  EXPECT_NEAR(Local(RightHand).y, hanging, 0.03f);
}

TEST_F(AnimatorTest, JumpsWhenTheObjectLeavesTheGround) {
  stage.Run(0.5);
  float arms = Local(RightHand).x;
  animator.SetBool("IsGrounded", false);
  animator.SetBool("JumpTrigger", true);
  float up = 4;
  // Starts upwards at 4 and loses 9.8 / 60 per frame. After 40 frames the player is falling but
  // still about 0.54 up.
  for (int i = 0; i < 40; ++i, up -= 9.8f / 60) {
    player.SetLocalPosition(player.localPosition() + Vector3{0, up / 60, 0});
    stage.Frame();
  }
  EXPECT_GT(Local(RightHand).x, arms + 0.15f);  // out for balance
  EXPECT_GT(Local(RightFoot).y, 0.12f);
  animator.SetBool("IsGrounded", true);
  stage.Run(1.5);
  EXPECT_NEAR(Local(RightHand).x, arms, 0.05f);
}

TEST_F(AnimatorTest, ATalkerNeedsOneFrameToBegin) {
  animator.SetPlan(BodyPlans::Talker());
  stage.Run(0.5);
  animator.SetInt("Status", 1);
  animator.SetFloat("Anim", 3);
  stage.Frame();
  // Both parameters are 0 again after a single frame, yet the talk it began has to run to its end.
  animator.SetInt("Status", 0);
  animator.SetFloat("Anim", 0);
  stage.Run(1);
  EXPECT_TRUE(animator.Playing("Talk"));
  EXPECT_GT(Local(LeftHand).y, 0.9f);  // the third one has both arms wide
  EXPECT_LT(Local(LeftHand).x, -0.35f);
  stage.Run(3);
  EXPECT_TRUE(animator.Playing("Idle"));
}

// Doors and other things have clips instead of bodies.
TEST(Animator, OpensADoorByParameter) {
  Stage stage;
  Node& door = stage.Add("Door");
  auto clip = [](const char* name, float from, float to) {
    auto made = Make<AnimationClip>();
    made->name = name;
    made->end = AnimationClip::End::Hold;
    made->Add("", AnimationClip::PositionX, {Curve::Linear, {{0, from}, {1, to}}});
    return made;
  };
  auto plan = Make<AnimatorPlan>();
  plan->Add("OpenDoor", AnimatorPlan::Kind::Trigger);
  AnimatorPlan::Layer& layer = plan->AddLayer("Door");
  layer.Add("Closed");
  layer.Add("Opening", clip("Open", 0, 2));
  layer.states[0].changes = {{"Opening", {{ParameterId("OpenDoor")}}, 0}};
  layer.states[1].changes = {{"Closed", {{ParameterId("OpenDoor")}}, 0, 1}};  // not before it is open
  Animator& animator = door.Add<Animator>([&](Animator& made) { made.SetPlan(plan); });
  EXPECT_EQ(plan->ClipNames(), std::vector<std::string>{"Open"});
  stage.Run(0.2);
  EXPECT_EQ(door.localPosition().x, 0);
  animator.SetTrigger("OpenDoor");
  stage.Run(0.5);
  EXPECT_NEAR(door.localPosition().x, 1, 0.1f);
  // Comes halfway through the clip and must be kept until its end: after 0.7 seconds the state is
  // still Opening, after 1.2 it is Closed.
  animator.SetTrigger("OpenDoor");
  stage.Run(0.2);
  EXPECT_TRUE(animator.Playing("Opening"));
  stage.Run(0.5);
  EXPECT_TRUE(animator.Playing("Closed"));
  // A quarter of the way from 0 to 2 is 0.5, and Evaluate writes it without a frame.
  EXPECT_TRUE(animator.Play("Opening", 0.25f));
  animator.speed = 0;
  animator.Evaluate();
  EXPECT_NEAR(door.localPosition().x, 0.5f, 1e-4f);
  EXPECT_FALSE(animator.Play("Missing"));
}

}  // namespace
