#include "app/people/headset/QueltRigSync.h"

#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerPose.h"

using Quelt::XR::RigPose;
using Quelt::XR::RigPoseCodec;

void QueltRigSync::OnSpawned(NetView& net) {
  RoomView& view = net.view();
  const RoomList& data = view.createdWith;
  kind_ = data.size() > 2 && data[2].Or<uint8_t>(0) == 1 ? QueltRigKind::Headset : QueltRigKind::Flat;
  if (!IsHeadset()) return;
  mine_ = view.IsMine();
  mine_ ? view.Writing.Listen(this, &QueltRigSync::Write) : view.Reading.Listen(this, &QueltRigSync::Read);
}

void QueltRigSync::OnLateFrame() {
  if (!IsHeadset()) return Rest();
  if (mine_) {
    RigPose now;
    if (!source_ || !source_->TryGetPose(node(), now)) return;
    pose_ = now;
  } else {
    if (!buffer_.HasPose()) return;
    const auto* body = node().Get<PlayerPose>();
    pose_ = body ? buffer_.At(body->shownMoment()) : buffer_.Sample(Multiplayer::Client().Seconds());
  }
  hasPose_ = true;
}

void QueltRigSync::Write(RoomList& values) {
  if (!hasPose_) return values.emplace_back(), void();
  Bytes bytes(RigPoseCodec::Size);
  RigPoseCodec::Write(pose_, std::span<uint8_t, RigPoseCodec::Size>(bytes));
  values.emplace_back(std::move(bytes));
}

void QueltRigSync::Read(StreamReader& values, const SentBy& by) {
  const Bytes bytes = values.Next<Bytes>();
  RigPose pose;
  if (RigPoseCodec::Read(bytes, pose)) buffer_.Add(by.seconds(), pose);
}
