#pragma once
#include "app/space/looks/SignBoard.h"

class ElementText;
struct QueltElementProps;

// A plate behind the words of an element: around them, or of a size of its own.
class QueltTextPlate final : public Component {
 public:
  static void Apply(Node& element, const QueltElementProps& props, ElementText* words);
  // Changes made by scripts, for the room or for the person here alone. None and empty leave what is there.
  bool ChangedByScript() const { return flow_.IsAny() || flowHere_.IsAny(); }
  static void Flow(Node& element, std::optional<bool> shown, std::string_view colour);
  static void FlowHere(Node& element, std::optional<bool> shown, std::string_view colour);
  void FlowAsRoom();  // no longer for the person here alone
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
  struct Change {
    std::optional<bool> shown;
    std::optional<Color> colour;
    bool IsAny() const { return shown || colour; }
    void Take(std::optional<bool> show, std::string_view hex);
  };
  void ApplyFlow();
  void Fit();
  void Build();
  bool HasBoard() const;
  Ref<ElementText> words_;  // none while there is no plate to show
  Ref<MeshRenderer> plate_;
  Ref<SignBoard> board_;
  Look look_, shown_;
  Change flow_, flowHere_;
};
