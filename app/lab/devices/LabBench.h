#pragma once
#include "app/lab/core/ILabPart.h"
#include "engine/render/Material.h"
#include "engine/scene/Node.h"

namespace Quelt::Interactables {

// A bench of the laboratory, built to the size that its maker has chosen, with or without a shelf below the top.
class LabBench final : public Component, public ILabPart {
 public:
  struct Measure {
    float width = 1.5f, depth = 0.75f, height = 0.9f;  // metres; the top's upper face is exactly at this height
    bool shelf = true;
    bool operator==(const Measure&) const = default;
  };
  const Measure& measure() const { return measure_; }
  float TopY() const;  // height of the top, in the world

  void OnCreate() override;
  void OnLab(LabObject& lab, const LabChange& change) override;

 private:
  void Build();
  Measure measure_;
  Ref<Node> built_;
};

}  // namespace Quelt::Interactables
