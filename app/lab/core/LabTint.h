#pragma once
#include "app/lab/core/ILabPart.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

// Gives something the colour of light that a parameter names.
class LabTint final : public Component, public ILabPart {
 public:
  Ref<Renderer> target;
  std::string param = "colour";
  float alpha = 0.55f;
  void OnLab(LabObject& lab, const LabChange& change) override;

 private:
  Live<Own<Material>> own_;
};

}  // namespace Quelt::Interactables
