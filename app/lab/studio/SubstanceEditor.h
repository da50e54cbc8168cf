#pragma once
#include "app/lab/chemistry/SubstanceDef.h"
#include "app/lab/studio/GlassPicture.h"
#include "base/Event.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

namespace Quelt::Interactables {

// The controls with which one sets what a substance is. They fill the node that it sits on.
class SubstanceEditor final : public Component {
 public:
  static constexpr std::array<const char*, 6> Hazards{"corrosive", "flammable", "harmful",
                                                      "toxic",     "oxidising", "environment"};
  SubstanceDef draft;
  Event<> Saved;
  void Fill(Node& footer);
  bool IsChanged() const;
  Task<bool> Save();  // false, and says why, if something is missing or it couldn't be kept

 private:
  void AddMeasures();
  void AddHazards();
  void FillHazards();
  void ShowLiquid();
  Ref<Node> hazards_;
  Ref<GlassPicture> glass_;
  std::string before_;  // as it was when the window opened
  bool saving_ = false;
};

}  // namespace Quelt::Interactables
