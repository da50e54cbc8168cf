#pragma once
#include "app/lab/core/LabObject.h"
#include "app/lab/optics/LabBeamView.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

// A laser: shows its switch and its lamp, and says when it shines and from where. Where its light goes is traced for
// all lasers together, see LabBeamTrace.
class LabLaser final : public Listed<LabLaser>, public ILabPart, public ILabReadout {
 public:
  static constexpr double Flash = 0.2;  // seconds that one pulse lasts

  // The nodes for the beam's start, the body behind it, the lamp and the switch; by default "BeamOrigin", "_Housing",
  // "_LED" and "_Switch".
  Ref<Node> origin, housing, toggle;
  Ref<Renderer> led;

  LabObject* Lab() const { return lab_.Get(); }
  bool On() const { return set_->on; }
  bool Lit() const;  // at this moment
  // As it shines now. False: it has no opening.
  bool Emit(BeamPaths::Beam& into) const;
  float Width() const { return set_->width; }  // of its beam, in metres
  bool Draw(bool shown, bool changed);         // its light as it was traced. True: it looks different now
  bool Shown() const { return drawn_; }
  static void FirePulse(LabObject& lab);  // by who plays here
  static void FireByScript(LabObject& lab);

  // ---- for the tracer
  Live<BeamPaths> paths;
  Live<bool> traced;  // `paths` is how it is
  void CheckReadings();

  static void Boot();
  void OnCreate() override;
  void OnShown() override;
  void OnHidden() override;
  void OnLab(LabObject& lab, const LabChange& change) override;
  void Readouts(std::vector<Reading>& into) override;

 private:
  // As the object's values say, so that no frame has to read them.
  struct Set {
    bool on = false, pulses = false;
    double rate = 2, pulse = -1;  // a second; when the last single one came
    float width = 0.0025f;
    BeamPaths::Beam beam;
  };
  bool ShowsAngles() const;
  Ref<LabObject> lab_;
  Ref<LabBeamView> view_;
  Live<Set> set_;
  Live<Own<Material>> lamp_;
  Quaternion switchRest_;
  Live<bool> drawn_;
};

}  // namespace Quelt::Interactables
