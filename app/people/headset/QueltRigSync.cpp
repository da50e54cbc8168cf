/*
 * Carries the pose of a headset wearer's head and hands to the others. The owner's side takes it
 * from the rig in each late frame and writes it to the view's stream; the other sides buffer what
 * arrives under its sending time and read it back for the moment being shown. Until a first pose
 * is there, the person stays hidden and muted. Flat players register no calls and no stream.
 */
#include "app/people/headset/QueltRigSync.h"

#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/PlayerPose.h"

using Quelt::XR::RigPose;
using Quelt::XR::RigPoseCodec;

void QueltRigSync::OnSpawned(NetView& net) {
  RoomView& view = net.view();
  const RoomList& data = view.createdWith;
  // The third value given at creation tells the kind: 1 means a headset, while a shorter list or
  // another value means flat.
  kind_ = data.size() > 2 && data[2].Or<uint8_t>(0) == 1 ? QueltRigKind::Headset : QueltRigKind::Flat;
  if (!IsHeadset()) return;
  mine_ = view.IsMine();
  view_ = net;
  view.calls.Add("RPC_AskRig", this, &QueltRigSync::RPC_AskRig);
  view.calls.Add("RPC_Rig", this, &QueltRigSync::RPC_Rig);
  RoomPlayer* wearer = !mine_ && Multiplayer::InRoom() ? Multiplayer::Client().room()->Find(view.creator()) : nullptr;
  if (wearer) view.CallOne(*wearer, "RPC_AskRig");
  mine_ ? view.Writing.Listen(this, &QueltRigSync::Write) : view.Reading.Listen(this, &QueltRigSync::Read);
}

void QueltRigSync::OnLateFrame() {
  if (!IsHeadset()) return Rest();
  if (mine_) {
    RigPose now;
    // The pose is read into a local first, so a failed read leaves the last good one in place.
    if (!source_ || !source_->TryGetPose(node(), now)) return;
    pose_ = now;
  } else {
    if (!buffer_.HasPose()) return HideWhileAway();
    if (std::exchange(away_, false)) ShowArrived();
    const auto* body = node().Get<PlayerPose>();
    pose_ = body ? buffer_.At(body->shownMoment()) : buffer_.Sample(Multiplayer::Client().Seconds());
  }
  hasPose_ = true;
}

// They have joined, but still stand in the hall between rooms: nobody would answer.
void QueltRigSync::HideWhileAway() {
  const auto* person = node().Get<PlayerNetworkSetup>();
  if (!person) return;
  away_ = true;
  if (person->avatarAudioSource) person->avatarAudioSource->mute = true;
  // unseen_ remembers which model was hidden, so the work is done once for each model, and again
  // if another one is put on while they are away.
  if (!person->model() || unseen_ == person->model()) return;
  unseen_ = Ref<Node>(person->model());
  hidden_->clear();
  for (Renderer* part : node().AllBelow<Renderer>()) hidden_->emplace_back(*part);
  if (person->avatarUI) person->avatarUI->SetActive(false);
}

void QueltRigSync::ShowArrived() {
  const auto* person = node().Get<PlayerNetworkSetup>();
  if (person->avatarAudioSource) person->avatarAudioSource->mute = false;
  if (person->avatarUI && unseen_) person->avatarUI->SetActive(true);
  unseen_ = nullptr;
  hidden_->clear();
}

Bytes QueltRigSync::Packed() const {
  Bytes bytes(RigPoseCodec::Size);
  RigPoseCodec::Write(pose_, std::span<uint8_t, RigPoseCodec::Size>(bytes));
  return bytes;
}

// Before the first pose an empty value goes out in its place, because Read takes one value each
// time.
void QueltRigSync::Write(RoomList& values) { hasPose_ ? values.emplace_back(Packed()) : values.emplace_back(); }

void QueltRigSync::RPC_AskRig(const SentBy& by) {
  if (mine_ && hasPose_ && by.sender) view_->view().CallOne(*by.sender, "RPC_Rig", Packed());
}

void QueltRigSync::RPC_Rig(const Bytes& bytes, const SentBy& by) {
  RigPose pose;
  // Only the creator of the view may answer, and only while the buffer is empty, so that a late
  // answer does not mix with poses from the stream.
  if (!mine_ && by.sender && by.sender->actor == view_->view().creator() && !buffer_.HasPose() &&
      RigPoseCodec::Read(bytes, pose))
    buffer_.Add(by.seconds(), pose);
}

void QueltRigSync::Read(StreamReader& values, const SentBy& by) {
  const Bytes bytes = values.Next<Bytes>();
  RigPose pose;
  if (RigPoseCodec::Read(bytes, pose)) buffer_.Add(by.seconds(), pose);
}
