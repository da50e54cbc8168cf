#pragma once
#include "app/lab/core/ILabPart.h"
#include "engine/scene/Node.h"

namespace Quelt::Interactables {

// Shows one of several children, as a parameter says: the shape of a glass block, the size of a beaker.
class LabVariant final : public Component, public ILabPart {
 public:
  std::string param = "shape";
  std::vector<std::string> map;  // "rect=_Rect": a value, and how the name of its child ends
  bool fitsBody = false;         // one can press just what is shown
  Node* Shown() const;           // or none

  void OnCreate() override;
  void OnLab(LabObject& lab, const LabChange& change) override;

 private:
  Live<std::vector<std::pair<std::string, Ref<Node>>>> parts_;
};

}  // namespace Quelt::Interactables
