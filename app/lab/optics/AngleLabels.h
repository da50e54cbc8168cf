#pragma once
#include "app/lab/optics/BeamPaths.h"
#include "app/space/nodes/ElementText.h"
#include "base/Only.h"
#include "engine/interface/graphics/Image.h"

class Camera;

namespace Quelt::Interactables {

// Says the angles where light meets a surface, for all lasers together: what several rays have in common is said once,
// and no label lies over another, as seen by who looks. Each has an edge in the colour of its ray.
class AngleLabels final : public Component {
 public:
  static void Show(const std::vector<const BeamPaths*>& light);
  void OnLateFrame() override;

 private:
  struct AngleLabel {
    Ref<ElementText> text;
    Ref<Image> plate, edge, line;
    Vector3 at, beside;  // the point, and where there is room to tell of it
    size_t colour = 0;   // of the ray, by its place in LabLight::Colours
  };
  void Fill(const std::vector<const BeamPaths*>& light);
  AngleLabel* Said(const BeamPaths::Mark& mark, const std::string& words);  // that says it already, or none
  AngleLabel& NeedLabel(size_t number);
  void Arrange(const Camera& camera);
  static void PointBack(const AngleLabel& label, Vector3 eye);

  static inline Only<AngleLabels> Instance;
  std::vector<AngleLabel> labels_;
  size_t count_ = 0;  // how many of them are shown
  Matrix4 seenFrom_;
};

}  // namespace Quelt::Interactables
