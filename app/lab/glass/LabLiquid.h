#pragma once
#include "app/lab/core/ILabPart.h"
#include "app/lab/glass/LiquidCut.h"
#include "engine/render/ParticleRenderer.h"

namespace Quelt::Interactables {

class LabContainer;

// Shows a glass and what is in it: the liquid, which swings when it is moved, what lies on the ground, foam, bubbles
// and steam. It works only while something is to be seen happening.
class LabLiquid final : public Component, public ILabPart {
 public:
  void OnCreate() override;
  void OnLateFrame() override;
  void OnMoved() override { Wake(); }
  void OnEnable() override { Wake(); }
  void OnLab(LabObject& lab, const LabChange& change) override;

  Vector2 tilt() const { return swing_->tilt; }  // of the surface, along x and z of the world

 private:
  void Shape(const LabObject& lab);
  void Draw(double now);
  void Shade(bool still);
  void Bubble(bool on, float height);
  void Steam(bool on);
  MeshRenderer& Layer(Ref<MeshRenderer>& layer, const char* name, int order);
  ParticleRenderer& Particles(Ref<ParticleRenderer>& system, const char* name);

  Ref<LabContainer> glass_;
  Ref<MeshRenderer> glassware_, liquid_, solid_, foam_;
  Ref<ParticleRenderer> bubbles_, steam_;
  Ref<Node> bung_, shade_;
  Live<LiquidSwing> swing_;
};

}  // namespace Quelt::Interactables
