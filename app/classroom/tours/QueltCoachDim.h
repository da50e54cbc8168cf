#pragma once
#include <vector>

#include "engine/interface/graphics/Graphic.h"

namespace Quelt::Tutorial {

// The dark over the screen, with a hole around what a card speaks of. While it blocks, clicks only reach what lies in
// the hole and a few more places.
class QueltCoachDim final : public Graphic {
 public:
  bool BlockOutside = true;
  std::vector<Ref<Box>> Allowed;

  // In units of its box, as all places here.
  void SetHole(const Rect& area, float radius, float feather);
  void ClearHole();
  bool HasHole() const { return hasHole_; }
  const Rect& Hole() const { return hole_; }
  bool Lets(Vector2 point) const;  // a click there may pass

  bool Hit(Vector2 point) const override;
  void OnFrame() override;

 protected:
  void Paint(Brush& brush) override;

 private:
  Rect hole_;
  float radius_ = 0, feather_ = 0;
  bool hasHole_ = false;
  bool carrying_ = false, wasDown_ = false;  // a press that began where it may is led anywhere until it ends
};

}  // namespace Quelt::Tutorial
