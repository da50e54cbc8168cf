/*
 * Builds a pen or an eraser in its slot and lets it write where its tip meets the board. While it
 * is held, each late frame measures the tip against the board and feeds the writer; once dropped,
 * the frame watches for the moment to bring it home. The body is kinematic in the slot and in the
 * hand, and falls freely just in between. Letting go, going home and leaving the board all pass
 * through `Lift`, which ends the stroke.
 */
#include "app/classroom/boards/WhiteboardPen.h"

#include "app/classroom/boards/WhiteboardShapes.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

namespace Quelt::Whiteboard {

WhiteboardPen& WhiteboardPen::Make(Node& slot, QueltWhiteboard& board, Ink ink, bool erase) {
  Node& node = slot.AddHiddenChild(erase ? "WhiteboardEraser" : "WhiteboardPen");
  // `Build` reads the ink and the kind, so they are set first; the node stays hidden until all its
  // parts are there.
  WhiteboardPen& pen = node.Add<WhiteboardPen>([&](WhiteboardPen& made) {
    made.board_ = board;
    made.slot_ = slot;
    made.ink_ = ink;
    made.erase_ = erase;
  });
  pen.Build();
  node.SetActive(true);
  return pen;
}

// Along z, from the grip to the tip.
void WhiteboardPen::Build() {
  // Apart from the node, because `Draw` shifts the picture alone while the tip goes on being
  // measured from the node.
  Node& visual = node().AddChild("Visual");
  visual_ = visual;
  Node& grip = node().AddChild("Grip");
  grip_ = grip;
  if (erase_) {
    WhiteboardShapes::Box(visual, "Handle", {}, {0.11f, 0.035f, 0.045f}, {92, 124, 170, 255});
    WhiteboardShapes::Box(visual, "Felt", {0, 0, 0.0265f}, {0.11f, 0.035f, 0.008f}, {60, 60, 64, 255});
    // The front of the felt: its middle at 0.0265 and half its depth of 0.008.
    tip_ = {0, 0, 0.0305f};
    grip.SetLocalPosition({0, 0, -0.02f});
    node().Add<Collider>([](Collider& made) { made.SetBox({0, 0, 0.0045f}, {0.11f, 0.035f, 0.061f}); });
  } else {
    WhiteboardShapes::Rod(visual, "Barrel", -0.005f, 0.018f, 0.11f, {236, 236, 232, 255});
    WhiteboardShapes::Rod(visual, "Band", 0.03f, 0.0186f, 0.016f, ink_);
    WhiteboardShapes::Rod(visual, "Cap", -0.066f, 0.0195f, 0.024f, ink_);
    WhiteboardShapes::Rod(visual, "Nose", 0.06f, 0.012f, 0.02f, {70, 70, 74, 255});
    WhiteboardShapes::Rod(visual, "Nib", 0.074f, 0.005f, 0.012f, ink_);
    // The end of the nib: 0.074 and half its length of 0.012.
    tip_ = {0, 0, 0.08f};
    grip.SetLocalPosition({0, 0, -0.03f});
    node().Add<Collider>([](Collider& made) { made.SetCapsule({}, 0.011f, 0.16f, 2); });
  }
  body_ = node().Add<Body>([](Body& made) {
    made.SetKinematic(true);
    made.SetGravity(false);
    made.SetDetection(Body::Detection::Speculative);
    made.smooth = true;
  });
}

// ---- in the hand

void WhiteboardPen::OnTaken(Hand) {
  held_ = true;
  // It may be picked up from the floor, where the wait for its return must end.
  away_ = touching_ = false;
  body_->SetKinematic(true);
  body_->SetGravity(false);
}

// Near its slot it goes back; elsewhere it falls, and lies there for a while.
void WhiteboardPen::OnLetGo() {
  held_ = false;
  Lift();
  if (!slot_) return;
  if (Distance(node().position(), slot_->position()) <= HomeRadius) return GoHome();
  node().SetParent(slot_->parent());
  body_->SetKinematic(false);
  body_->SetGravity(true);
  away_ = true;
  droppedAt_ = Clock::RealTime();
}

// Also callable while it is falling: speed and spin are cleared so that it comes to rest in the
// slot.
void WhiteboardPen::GoHome() {
  Lift();
  away_ = false;
  body_->SetVelocity({});
  body_->SetSpin({});
  body_->SetKinematic(true);
  body_->SetGravity(false);
  if (!slot_) return;
  node().SetParent(slot_.Get());
  // Relative to the slot, hence after the change of parent.
  node().SetLocalPose({}, {}, One);
}

void WhiteboardPen::OnLateFrame() {
  if (held_) {
    Draw();
    writer_.Tick();
  } else if (away_ && slot_ &&
             (Clock::RealTime() - droppedAt_ > ReturnAfter ||
              Distance(node().position(), slot_->position()) > LostDistance)) {
    // After ten seconds, or at once when it is more than four metres from its slot, as when it
    // falls without end.
    GoHome();
  }
}

// ---- drawing

void WhiteboardPen::Lift() {
  writer_.Lift();
  touching_ = false;
  // `Draw` may have left it shifted out of the hand.
  visual_->SetLocalPosition({});
}

void WhiteboardPen::Draw() {
  if (!board_ || !board_->IsSeen()) return Lift();
  const Vector3 tip = node().world().Point(tip_);
  const float away = board_->Distance(tip);
  const Vector2 place = board_->ToBoard(tip);
  // Landing takes less distance than lifting, so a trembling hand doesn't break the line: at 10 mm
  // a pen that writes goes on, while one that approaches doesn't start yet. Up to 8 cm behind the
  // face still counts as touching.
  const bool contact = QueltWhiteboard::Inside(place) && away > -Through && away < (touching_ ? LiftsAt : LandsAt);
  if (!contact) {
    if (touching_) Lift();
    return;
  }
  // Also where the board refuses it: one is told why once for each touch.
  if (!std::exchange(touching_, true))
    writer_.Begin(*board_, ink_, board_->WidthFor(erase_ ? EraserWidth : PenWidth), erase_);
  writer_.Add(place);
  // It doesn't sink into the board.
  const Vector3 out = away < 0 ? board_->Frame().facing * -away : Vector3{};
  visual_->SetLocalPosition(node().rotation().Inverse() * out);
}

}  // namespace Quelt::Whiteboard
