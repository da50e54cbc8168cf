/*
 * Carries position, heading and animator values of a person from the owning device to the others.
 * The owner writes Now into the stream; elsewhere Read files each pose in trail_ under its sending
 * time, and OnFrame shows what the trail gives for the present. A device on which the body has
 * just appeared also asks its person with RPC_AskPose, and RPC_Pose brings a first pose before the
 * stream does.
 */
#include "app/people/players/PlayerPose.h"

#include "app/network/Multiplayer.h"
#include "engine/animation/Animator.h"

namespace {
const int32_t MoveSpeed = ParameterId("MoveSpeed"), IsGrounded = ParameterId("IsGrounded"),
              FreeFall = ParameterId("FreeFall"), JumpTrigger = ParameterId("JumpTrigger"),
              Status = ParameterId("Status"), HandUp = ParameterId("isWaving");
}

void PlayerPose::OnSpawned(NetView& net) {
  view_ = net;
  RoomView& view = net.view();
  view.calls.Add("RPC_AskPose", this, &PlayerPose::RPC_AskPose);
  view.calls.Add("RPC_Pose", this, &PlayerPose::RPC_Pose);
  if (view.IsMine()) return view.Writing.Listen(this, &PlayerPose::Write);
  view.Reading.Listen(this, &PlayerPose::Read);
  // A device that inherits the body of somebody gone doesn't know its pose.
  RoomPlayer* person = Multiplayer::InRoom() ? Multiplayer::Client().room()->Find(view.creator()) : nullptr;
  if (person) view.CallOne(*person, "RPC_AskPose");
}

WalkPose PlayerPose::Now() const {
  // Only the turn about the vertical axis counts. Without an animator the other fields keep their
  // defaults.
  WalkPose pose{.position = node().position(), .heading = node().rotation().ToEuler().y};
  if (auto* animator = node().Get<Animator>()) {
    pose.speed = animator->GetFloat(MoveSpeed);
    pose.grounded = animator->GetBool(IsGrounded);
    pose.falling = animator->GetBool(FreeFall);
    pose.status = animator->GetInt(Status);
    pose.handUp = animator->GetBool(HandUp);
  }
  return pose;
}

void PlayerPose::Write(RoomList& values) { Now().Write(values); }

void PlayerPose::Read(StreamReader& values, const SentBy& by) {
  trail_.Add(by.seconds(), WalkPose::Read(values), Multiplayer::Client().Seconds());
}

void PlayerPose::RPC_AskPose(const SentBy& by) {
  if (!view_ || !view_->IsMine() || !by.sender) return;
  RoomList values;
  Now().Write(values);
  view_->view().CallOne(*by.sender, "RPC_Pose", values);
}

void PlayerPose::RPC_Pose(const RoomList& values, const SentBy& by) {
  // The answer is only a beginning: once the trail holds a pose, it is dropped. So is one from
  // anybody but the present owner.
  if (!by.sender || by.sender->actor != view_->view().owner() || !trail_.empty()) return;
  StreamReader reader(values);
  trail_.Add(by.seconds(), WalkPose::Read(reader), Multiplayer::Client().Seconds());
}

void PlayerPose::OnFrame() {
  if (view_ && !view_->IsMine() && !trail_.empty()) Show(trail_.At(Multiplayer::Client().Seconds()));
}

void PlayerPose::Show(const WalkPose& pose) {
  node().SetPosition(pose.position);
  node().SetRotation(Quaternion::Euler({0, pose.heading, 0}));
  auto* animator = node().Get<Animator>();
  if (!animator) return;
  animator->SetFloat(MoveSpeed, pose.speed);
  animator->SetBool(IsGrounded, pose.grounded);
  // Derived from grounded, not read from a value of its own: it holds as long as the person is off
  // the ground.
  animator->SetBool(JumpTrigger, !pose.grounded);
  animator->SetBool(FreeFall, pose.falling);
  animator->SetInt(Status, pose.status);
  animator->SetBool(HandUp, pose.handUp);
}
