#pragma once
#include "engine/render/Renderer.h"

struct QueltElementProps;

// Paints an element, and says how its surfaces shine, without touching the materials that it shares with others. What
// hangs under it as an element of its own stays as it is.
class QueltPaint final : public Component {
 public:
  static void Apply(Node& element, const QueltElementProps& props);
  static Color ColourOf(const Renderer& part);  // that most of it has by itself
  struct Surface {
    float gloss = 0.5f, metal = 0;
  };
  static Surface OwnSurface(const Node& element);  // as it shines without paint
  void OnDestroy() override { Clear(); }

 private:
  // One material of one renderer.
  struct Slot {
    Ref<Renderer> renderer;
    int part;
    Own<Material> own;   // as it came
    Own<Material> worn;  // the same, or what stands in for it where it can't shine
  };
  struct Coat {
    bool painted = false, surfaced = false;
    Color colour;
    float gloss = 0, metal = 0, reflect = 0;
    Own<Material> clad;  // above what all parts have
    bool operator==(const Coat&) const = default;
  };
  void Wear(const Coat& coat);
  void Clear();
  bool Changed() const;
  void Collect();
  void Paint(Slot& slot) const;

  std::vector<Slot> slots_;
  Coat coat_;
  int treeSize_ = 0;
};
