#pragma once
#include "app/classroom/boards/WhiteboardWriter.h"
#include "app/space/carrying/HandHeld.h"

class Body;

namespace Quelt::Whiteboard {

// A pen, or the eraser, that a headset's hand takes from a board's tray. It draws where its tip touches the board, and
// comes back to the tray by itself.
class WhiteboardPen final : public Component, public HandHeld {
 public:
  static constexpr float LandsAt = 0.006f, LiftsAt = 0.014f, Through = 0.08f;  // metres from the board, and behind it
  static constexpr float LostDistance = 4, HomeRadius = 0.25f;                 // metres
  static constexpr double ReturnAfter = 10;                                    // seconds
  static constexpr float PenWidth = 0.008f, EraserWidth = 0.06f;               // metres
  static constexpr int Order = 60;                                             // once the hand has moved it

  static WhiteboardPen& Make(Node& slot, QueltWhiteboard& board, Ink ink, bool erase);
  bool touching() const { return touching_; }
  bool away() const { return away_; }
  void GoHome();

  Node& HeldNode() override { return node(); }
  bool MayTake() override { return board_ && ActiveAndEnabled(); }
  const Node* Grip() override { return grip_.Get(); }
  void OnTaken(Hand hand) override;
  void OnLetGo() override;

  void OnLateFrame() override;
  void OnDestroy() override { writer_.Lift(); }

 private:
  void Build();
  void Draw();
  void Lift();

  Ref<QueltWhiteboard> board_;
  Ref<Node> slot_, visual_, grip_;
  Ref<Body> body_;
  WhiteboardWriter writer_;
  Vector3 tip_;
  Ink ink_;
  bool erase_ = false, held_ = false, touching_ = false, away_ = false;
  double droppedAt_ = 0;
};

}  // namespace Quelt::Whiteboard
