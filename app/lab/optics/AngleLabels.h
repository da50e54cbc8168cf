#pragma once
#include "app/lab/optics/BeamPaths.h"
#include "app/space/nodes/ElementText.h"
#include "base/Only.h"
#include "engine/interface/graphics/Image.h"

class Camera;

namespace Quelt::Interactables {

// Says the angles where light meets a surface, for all lasers together: one sign for a surface, with a line for each
// angle, and dots in the colours of its rays. No sign lies over another or under a card, as seen by who looks.
class AngleLabels final : public Component {
 public:
  static void Show(const std::vector<const BeamPaths*>& light);
  void OnLateFrame() override;

 private:
  struct Row {
    std::string words;
    float angle = 0;              // by which they are ordered
    std::vector<size_t> colours;  // of the rays, by their places in LabLight::Colours
  };
  struct AngleLabel {
    Ref<ElementText> text;
    Ref<Image> plate, line;
    std::vector<Ref<Image>> dots;
    std::vector<Row> rows;
    Vector3 at, normal, beside;  // the point, its surface, and where there is room to tell of it
    Vector2 aside;               // from there, in widths and heights of the plate: it keeps off what else is seen
  };
  void Fill(const std::vector<const BeamPaths*>& light);
  AngleLabel& SignFor(const BeamPaths::Mark& mark, const std::vector<const BeamPaths*>& light);
  void Build();
  static void Write(AngleLabel& label);
  static void AddDots(AngleLabel& label, Vector2 size);
  bool Place(AngleLabel& label, const Camera& camera, bool mayMove);
  static void PointBack(const AngleLabel& label, const Node& eye);

  static inline Only<AngleLabels> Instance;
  std::vector<AngleLabel> labels_;  // those nearest to what somebody uses come first
  size_t count_ = 0;                // how many of them say something
  std::vector<Rect> taken_;         // by the points and the signs that have their place, as shares of the picture
  Matrix4 seenFrom_;
  double nextLook_ = 0;  // cards come and go
};

}  // namespace Quelt::Interactables
