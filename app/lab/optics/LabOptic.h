#pragma once
#include "app/lab/core/LabObject.h"
#include "app/lab/optics/BeamPaths.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

// A piece of a lab object that light can meet. It stands on the node that turns, so that it notices each move, and is
// measured anew only after one.
class LabOptic : public Listed<LabOptic>, public ILabPart {
 public:
  static uint64_t Generation() { return generation_; }  // another one whenever some came or went

  LabObject* Lab() const { return lab_.Get(); }
  virtual OpticKind Kind() const = 0;
  const Optic& figures() const { return figures_; }
  bool Measure();        // true: it is measured anew
  void CheckReadings();  // others may be shown now

  void OnCreate() override;
  void OnShown() override;
  void OnHidden() override;
  void OnMoved() override { stale_ = true; }
  void OnLab(LabObject&, const LabChange&) override { stale_ = true; }

 protected:
  virtual bool Fill(Optic& figures) const = 0;  // false: light can't meet it
  std::string Text(std::string_view key, std::string_view fallback) const;

 private:
  bool ShowsAngles() const;
  static inline PerRun<uint64_t> generation_{0};
  Ref<LabObject> lab_;
  Optic figures_;
  bool stale_ = true;
};

// Throws light back from its front, or half of it from both sides.
class LabMirrorOptic final : public LabOptic {
 public:
  Ref<Node> surface, behind;  // the piece "_Surface", and "_Plate": away from that one it mirrors
  OpticKind Kind() const override { return OpticKind::Mirror; }
  void OnCreate() override;

 protected:
  bool Fill(Optic& figures) const override;
};

// Lets one colour through.
class LabFilterOptic final : public LabOptic {
 public:
  Ref<Node> gel;  // "_Gel"
  OpticKind Kind() const override { return OpticKind::Filter; }
  void OnCreate() override;

 protected:
  bool Fill(Optic& figures) const override;
};

// Stops light: one of its pieces "_S", "_M" and "_L", as its "size" says.
class LabBlockerOptic final : public LabOptic {
 public:
  OpticKind Kind() const override { return OpticKind::Blocker; }

 protected:
  bool Fill(Optic& figures) const override;
};

// The round sensor of a target: light counts on its front.
class LabTargetOptic final : public LabOptic {
 public:
  Ref<Node> head, sensor;  // "_Head" and "SensorCentre": the front looks from the one to the other
  float radius = 0.0275f;
  OpticKind Kind() const override { return OpticKind::Target; }
  void OnCreate() override;

 protected:
  bool Fill(Optic& figures) const override;
};

// A block of glass, water or diamond, in one of three shapes.
class LabRefractorOptic final : public LabOptic {
 public:
  struct Shape {
    const char *value, *piece;  // "half", "_HalfCircle"
    std::shared_ptr<const BlockForm> form;
  };
  static const std::array<Shape, 3>& Shapes();
  OpticKind Kind() const override { return OpticKind::Refractor; }

 protected:
  bool Fill(Optic& figures) const override;
};

}  // namespace Quelt::Interactables
