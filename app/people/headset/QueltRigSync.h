#pragma once
#include "app/network/NetView.h"
#include "app/people/headset/QueltXRRig.h"
#include "engine/render/Renderer.h"

class PlayerPose;

enum class QueltRigKind : uint8_t { Flat, Headset };

// Tells the others where the head and hands of a person with a headset are, and knows those of the others: at the same
// moment as their body is shown, or their hands would swim.
class QueltRigSync final : public Component, public SpawnHandler {
 public:
  static constexpr int Order = 110;  // once the body stands on the wearer's feet
  QueltRigKind Kind() const { return kind_; }
  bool IsHeadset() const { return kind_ == QueltRigKind::Headset; }
  bool HasPose() const { return hasPose_; }
  const Quelt::XR::RigPose& Pose() const { return pose_; }
  void SetSource(QueltXRRig& rig) { source_ = rig; }
  void Snap() { buffer_.Clear(); }  // the next pose is shown as it is

  void OnSpawned(NetView& view) override;
  void OnLateFrame() override;

 private:
  void HideWhileAway();
  void ShowArrived();
  Bytes Packed() const;
  void Write(RoomList& values);
  void Read(StreamReader& values, const SentBy& by);
  // Newcomers ask, since people who keep still send nothing.
  void RPC_AskRig(const SentBy& by);
  void RPC_Rig(const Bytes& bytes, const SentBy& by);
  Ref<NetView> view_;
  Ref<QueltXRRig> source_;
  QueltRigKind kind_ = QueltRigKind::Flat;
  bool mine_ = false, hasPose_ = false;
  bool away_ = false;
  Ref<Node> unseen_;  // the body that is hidden
  Live<std::vector<Renderer::Hide>> hidden_;
  Quelt::XR::RigPose pose_;
  Quelt::XR::RigPoseBuffer buffer_;
};
