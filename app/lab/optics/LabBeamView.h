#pragma once
#include "app/lab/optics/BeamLines.h"
#include "app/lab/optics/BeamPaths.h"

namespace Quelt::Interactables {

// Shows the light of one laser, and a short line upright on each surface whose angles are shown.
class LabBeamView final : public Component {
 public:
  static LabBeamView& Build(Node& laser);
  void Show(const BeamPaths& paths, const Color& tint, float width);
  void Hide();

 private:
  Ref<BeamLines> lines_;
  Live<std::vector<BeamLines::Line>> next_;
};

}  // namespace Quelt::Interactables
