#pragma once
#include "app/space/looks/SignBoard.h"

class ElementText;
struct QueltElementProps;

// A plate behind the words of an element: around them, or of a size of its own.
class QueltTextPlate final : public Component {
 public:
  static void Apply(Node& element, const QueltElementProps& props, ElementText* words);
  // Changes made by scripts. None and empty leave the element's own properties.
  bool ChangedByScript() const { return flowShow_ || flowColour_; }
  static void Flow(Node& element, std::optional<bool> shown, std::string_view colour);
  void OnLateFrame() override { Fit(); }

 private:
  struct Look {
    Color colour;
    float round = 0, pad = 0;
    bool fits = true;
    Vector2 size;  // metres; of the words while it fits them
    Vector3 scale;
    bool operator==(const Look&) const = default;
  };
  void Fit();
  void Build();
  bool HasBoard() const;
  Ref<ElementText> words_;  // none while there is no plate to show
  Ref<MeshRenderer> plate_;
  Ref<SignBoard> board_;
  Look look_, shown_;
  std::optional<bool> flowShow_;
  std::optional<Color> flowColour_;
};
