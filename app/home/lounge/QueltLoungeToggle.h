#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Light.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/sound/SoundSource.h"

// A brass sign with a switch for some things of the hall. Lights and sounds fade, all else changes at once.
class QueltLoungeToggle final : public Component {
 public:
  static constexpr float FadeSeconds = 0.6f;
  std::string labelKey = "lounge.toggle.fire";
  bool startOn = true;
  std::vector<Ref<ParticleRenderer>> particles;
  std::vector<Ref<Light>> lights;
  std::vector<Ref<SoundSource>> sounds;
  std::vector<Ref<Node>> objects;

  bool on() const { return on_; }
  void Set(bool on, bool instant = false);

  void OnStart() override;
  void OnFrame() override;

 private:
  void BuildPlaque();
  void Relabel();
  void Apply();
  void Press() { Set(!on_); }
  std::vector<float> lightLevels_, soundLevels_;  // as they are when it is on
  Ref<Label> title_, state_;
  Ref<Image> dot_;
  float level_ = 0;
  bool on_ = false;
};
