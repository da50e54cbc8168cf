#pragma once
#include "app/interface/widgets/QueltButton.h"

// The microphone while a window hides the bars of a room. It keeps its place at the upper right of the screen, on
// a plate that is light beside a light window. Where the window lies there, it stands in its head. Over a
// studio, which has none, it isn't there at all.
class MicInWindow final : public Component {
 public:
  static void AddTo(Node& head);                  // of a window's card
  static void Show(const Node& window, bool on);  // nobody needs it at the end of a lesson, say
  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void Follow();
  bool HasItsPlace() const;
  void Move(bool toItsPlace);
  void StandBesideCross();
  void TakeGround();
  Ref<Node> head_;
  Ref<Quelt::UI::QueltButton> live_, muted_;
  bool isInPlace_ = false;
};
