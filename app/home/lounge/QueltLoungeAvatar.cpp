/*
 * Builds the wearer's body below the hall and keeps it where the rig stands. Spawn takes over what
 * it needs from the hall, places the node at once and starts Load, which may finish many frames
 * later; Follow meanwhile runs in each late frame. Load leaves the finished body hidden and sets
 * ready_ last, and Reveal lets go of the hiding.
 */
#include "app/home/lounge/QueltLoungeAvatar.h"

#include "app/home/lounge/QueltLoungeContent.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/headset/QueltAvatarRig.h"
#include "app/people/headset/QueltFirstPersonHead.h"
#include "engine/animation/Animator.h"
#include "engine/render/ParticleRenderer.h"

QueltLoungeAvatar& QueltLoungeAvatar::Spawn(QueltXRRig& rig, QueltLoungeContent& hall, std::string_view link) {
  auto& made = hall.node().AddChild("LoungeAvatar").Add<QueltLoungeAvatar>();
  made.rig_ = rig;
  made.walk_ = hall.walk;
  made.sparkle_ = hall.appear;
  made.url_ = QueltAvatarDefaults::OrDefault(link);
  made.Follow();
  made.Load().Forget();
  return made;
}

void QueltLoungeAvatar::Follow() {
  if (!rig_) return;
  node().SetPosition(rig_->Stands());
  node().SetRotation(Quaternion::Euler({0, rig_->Yaw(), 0}));
}

Task<> QueltLoungeAvatar::Load() {
  Ref<Node> model = co_await QueltAvatarLoader::LoadAsync(url_, Ref<Node>(node()));
  if (!model && !Ended())  // one's own can't be had
    model = co_await QueltAvatarLoader::LoadAsync(std::string(QueltAvatarDefaults::AvatarUrl), Ref<Node>(node()));
  if (!model) co_return;
  // The component may end or the rig may go while a model is awaited. What arrives then is
  // destroyed here, before the rig is used.
  if (Ended() || !rig_) co_return Destroy(*model);
  model->SetLocalPose({}, {}, model->localScale());
  auto& legs = node().Add<Animator>([this](Animator& made) { made.SetPlan(walk_); });
  if (auto* worn = model->Get<Animator>()) {
    worn->SetEnabled(false);
    legs.SetBody(worn->body());
    legs.Rebind();
    legs.SetBool("IsGrounded", true);
  }
  QueltFirstPersonHead::Hide(model.Get(), legs.IsHuman() ? legs.Bone(HumanBone::Head) : nullptr);
  QueltBlobShadow::Attach(node());
  // Comes after the shadow is attached, so that renderers it adds below this node are hidden as
  // well. They stay so while hidden_ holds these entries.
  for (Renderer* part : node().AllBelow<Renderer>()) hidden_->emplace_back(*part);
  QueltAvatarRig::AttachLocal(node(), *model, *rig_);
  ready_ = true;
}

void QueltLoungeAvatar::Reveal() {
  hidden_->clear();
  if (!sparkle_) return;
  sparkle_->node().SetPosition(node().position() + Up);
  sparkle_->Emit(40);
}
