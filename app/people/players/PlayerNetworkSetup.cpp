#include "app/people/players/PlayerNetworkSetup.h"

#include "engine/animation/Animator.h"

void PlayerNetworkSetup::OnCreate() {
  if (mine && !Instance.Get()) Instance = Ref<PlayerNetworkSetup>(this);
}

void PlayerNetworkSetup::OnEnable() {
  if (std::ranges::find(Live.Get(), this) == Live->end()) Live->push_back(Ref<PlayerNetworkSetup>(this));
}

void PlayerNetworkSetup::OnDisable() {
  std::erase_if(Live.Get(), [&](const auto& one) { return !one || one == this; });
}

void PlayerNetworkSetup::Wear(Node& model) {
  TakeOff();
  model_ = model;
  auto* animator = node().Get<Animator>();
  auto* worn = model.Below<Animator>();
  if (animator && worn) {
    animator->SetBody(worn->body());
    worn->SetEnabled(false);
    animator->Rebind();
  }
  Node* bone = animator ? animator->Bone(HumanBone::Head) : nullptr;
  Node* top = bone ? bone->Child("HeadTop_End") : nullptr;
  head_ = top ? *top : bone ? *bone : model;
  if (avatarUI) {
    avatarUI->SetParent(head_.Get(), Keep::World);
    avatarUI->SetPosition(head_->position() + Up * 0.35f);
  }
  avatarLoaded = true;
  onPlayerLoaded(*head_);
}

void PlayerNetworkSetup::TakeOff() {
  if (!model_) return;
  if (avatarUI) avatarUI->SetParent(&node(), Keep::Local);
  model_->SetActive(false);
  Destroy(*model_);
  model_ = head_ = nullptr;
}
