#pragma once
#include "app/people/headset/QueltXRRig.h"
#include "base/Task.h"
#include "engine/render/Renderer.h"

class AnimatorPlan;
class ParticleRenderer;
class QueltLoungeContent;

// The wearer's own body in the hall, which the mirror shows. Unseen until it is complete and somebody reveals it.
class QueltLoungeAvatar final : public Component {
 public:
  static constexpr int Order = 100;  // after what moves the rig
  static QueltLoungeAvatar& Spawn(QueltXRRig& rig, QueltLoungeContent& hall, std::string_view link);
  const std::string& Url() const { return url_; }
  bool Ready() const { return ready_; }
  void Reveal();

  void OnLateFrame() override { Follow(); }

 private:
  void Follow();
  Task<> Load();
  Ref<QueltXRRig> rig_;
  Own<AnimatorPlan> walk_;
  Ref<ParticleRenderer> sparkle_;
  std::string url_;
  Live<std::vector<Renderer::Hide>> hidden_;
  bool ready_ = false;
};
