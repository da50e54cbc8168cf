#pragma once
#include "app/lab/core/ILabPart.h"
#include "engine/scene/Node.h"

namespace Quelt::Interactables {

// Turns a piece of a lab object about the upright axis, to the object's "angle" in degrees.
class LabTurn final : public Component, public ILabPart {
 public:
  Ref<Node> part;  // none: all of it

  static float Step(const LabObject& lab);     // degrees; 0: it turns freely
  static float Snap(float step, float angle);  // the angle that it really takes
  static float Snap(const LabObject& lab, float angle) { return Snap(Step(lab), angle); }
  static void To(LabObject& lab, float angle);  // for who stands before it
  // For its maker, who is still choosing: shows it only here, until its values change.
  static void Try(const LabObject& lab, float angle);

  void OnCreate() override;
  void OnFrame() override;
  void OnLab(LabObject& lab, const LabChange& change) override;
  static void Boot();

 private:
  void Apply();
  Live<Quaternion> rest_;
  Live<float> shown_, wanted_;
};

}  // namespace Quelt::Interactables
