#pragma once
#include "base/Event.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"

class Button;

namespace Quelt::UI {

// Makes a card or row answer to the pointer: it rises a little, gives under a press, and shows what is only seen on
// hover. Touch screens show that always.
class QueltCardFeel final : public Component,
                            public EnterHandler,
                            public ExitHandler,
                            public DownHandler,
                            public UpHandler,
                            public ClickHandler {
 public:
  static constexpr float Lift = 1.018f, Give = 0.985f;
  Ref<Group> quiet;      // seen on hover only
  Ref<Image> plate;      // brighter on hover
  Action<Vector2> menu;  // asked for at a point of the screen
  float brighten = 0.05f;
  bool keepQuiet = false;  // the quiet parts are always seen
  Color rest;
  bool hasRest = false, over = false, held = false;

  static QueltCardFeel& On(Node& card, Image* plate, Group* quiet);
  static ::Button& Press(Node& card, Image& plate);  // the same for one that is a button as a whole
  static bool Touchscreen();
  void Settle();

  void OnDisable() override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  void Apply();
};

class QueltStagger {
 public:
  // Lets the first so many children of a list come in one after another.
  static void Play(Node* list, int most, float step);
};

}  // namespace Quelt::UI
