/*
 * Puts a shelf before a board, with four pens, an eraser and buttons to undo and clear, which hand
 * over to `WhiteboardDesk`. The tray stands in the scene by itself and not under the board, so it
 * has to follow: `OnCreate` builds the parts and calls `Place`, and `OnFrame` looks now and then
 * whether the board is gone, hidden or moved.
 */
#include "app/classroom/boards/WhiteboardPenTray.h"

#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/classroom/boards/WhiteboardPen.h"
#include "app/classroom/boards/WhiteboardShapes.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/HeadsetLetters.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using Quelt::Creator::CreatorUI, Quelt::Creator::ColorRole, Quelt::Creator::ControlSize, Quelt::UI::HeadsetLetters;

namespace Quelt::Whiteboard {

WhiteboardPenTray& WhiteboardPenTray::Build(QueltWhiteboard& board) {
  Node& node = board.node().scene().Add("QueltWhiteboardTray");
  // The board is set while the component is being made, since `OnCreate` already needs it.
  return node.Add<WhiteboardPenTray>([&](WhiteboardPenTray& made) { made.board_ = board; });
}

Node& WhiteboardPenTray::Slot(const char* name, Vector3 at) {
  Node& slot = parts_->AddChild(name);
  slot.SetLocalPosition(at);
  return slot;
}

// x runs along the board, z towards it.
void WhiteboardPenTray::OnCreate() {
  constexpr Ink Metal{176, 182, 190, 255}, Paper{255, 255, 255, 255};
  // The parts hang on a node of their own, so that hiding them leaves this component running to
  // show them again.
  parts_ = node().AddChild("Parts");
  Node& shelf = WhiteboardShapes::Box(*parts_, "Shelf", {}, {ShelfWidth, ShelfThickness, ShelfDepth}, Metal);
  shelf.Add<Collider>([](Collider& made) { made.SetBox({}, One); });
  WhiteboardShapes::Box(*parts_, "Lip", {0, 0.01f, -0.05f}, {ShelfWidth, 0.03f, 0.008f}, Metal);
  // The first four of the desk's inks, black to green, at -0.23, -0.175, -0.12 and -0.065; the
  // eraser follows at 0.045.
  for (int i = 0; i < 4; ++i) {
    Node& slot = Slot(("PenSlot" + std::to_string(i)).c_str(), {static_cast<float>(i) * 0.055f - 0.23f, 0.022f, 0});
    pens_.emplace_back(WhiteboardPen::Make(slot, *board_, WhiteboardDesk::Inks[static_cast<size_t>(i)].ink, false));
  }
  pens_.emplace_back(WhiteboardPen::Make(Slot("EraserSlot", {0.045f, 0.0285f, 0}), *board_, Paper, true));
  BuildButtons();
  Place();
}

void WhiteboardPenTray::BuildButtons() {
  // `Unit` is the size of one canvas unit, so the plate of 328 by 144 is 16.4 by 7.2 cm.
  constexpr float Unit = 0.0005f, Away = 1.05f;  // metres: the second, from the eyes of who stands before the board
  constexpr Vector2 Size{328, 144}, Cell{140, 124};
  // Dividing by `Unit` turns metres into canvas units: a centimetre is 20 of them.
  const float letters = HeadsetLetters::Least * HeadsetLetters::Unit(Away) / Unit;
  Node& plate = parts_->AddChild("TrayButtons");
  plate.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(1);
    canvas.textSharpness = 4;
  });
  plate.Add<PointerTester>();
  plate.Add<RayTester>();
  plate.Need<Box>().SetSize(Size).SetPivot({0.5f, 0});
  // The shelf is centred on its node, so half its thickness is its top; the plate stands there on
  // its lower edge, the pivot, and leans by 35 degrees.
  plate.SetLocalPose({0.197f, ShelfThickness / 2, 0.005f}, Quaternion::Around(Right, 35), One * Unit);
  Box& row = CreatorUI::Card(plate, "Plate", ColorRole::Surface, 24, 12, 12);
  Quelt::UI::QueltUIFactory::Stretch(row);
  Box& buttons = CreatorUI::Row(row, "Row", 12, Cell.y, Align::MiddleCenter);
  const auto add = [&](const char* name, const char* icon, const char* key, Action<> press) {
    Box& column = CreatorUI::Column(buttons, name, 2, {});
    Quelt::UI::QueltUIFactory::Size(column, Cell.x, Cell.y);
    CreatorUI::IconButton(column, "Button", icon, key, press, ControlSize::Large);
    ::Label& words = CreatorUI::Label(column, key);
    words.node().Get<Quelt::UI::QueltThemedText>()->keepAuthoredSize = true;
    words.SetSize(letters).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  };
  // A press can come after the board is gone and before `OnFrame` removes the tray, so the Ref is
  // tested before it is followed. `AskClear` takes the Ref itself.
  add("Undo", "undo", "whiteboard.tray.undo", {this, [this] {
                                                 if (board_) WhiteboardDesk::UndoOn(*board_);
                                               }});
  add("Clear", "delete", "whiteboard.tray.clear", {this, [this] { WhiteboardDesk::AskClear(board_); }});
}

void WhiteboardPenTray::Place() {
  const QueltWhiteboard::Edges edges = board_->Frame();
  // Along the ground, so that the tray stays level before a tilted board.
  const Vector3 outward = HeadingOf(edges.facing, edges.facing);
  Vector3 place = edges.corner + edges.across * board_->trayAt + outward * Out;
  Physics::Hit hits[8];
  // Looks down from a quarter of a metre before the tray and 0.3 above it, so that it meets what
  // lies in front of the board.
  const size_t count = Physics::CastAll({place + outward * 0.25f + Up * 0.3f, -Up}, hits, 4,
                                        {Physics::Filter::Usual, Physics::Filter::Pass});
  // The lowest hit is taken for the floor, so a table in between doesn't lift the tray: of hits at
  // 0.75 and 0 it takes 0.
  const auto floor = std::ranges::min_element(std::span(hits, count), {}, [](const auto& hit) { return hit.point.y; });
  // Without a hit the height stays as the board gives it, and `floor` points at nothing and must
  // not be read.
  if (count > 0) place.y = std::clamp(place.y, floor->point.y + Lowest, floor->point.y + Highest);
  node().SetPosition(place);
  // The tray's z points at the board, against the way the board faces.
  node().SetRotation(Quaternion::Looking(-outward));
  placedFor_ = board_->Face().world();
}

void WhiteboardPenTray::OnFrame() {
  // Four looks a second are enough for following a board.
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + 0.25;
  if (!board_) return Destroy(node());
  const bool seen = board_->IsSeen();
  parts_->SetActive(seen);
  // A board that moves while hidden isn't followed at once; `placedFor_` still differs when it is
  // seen again, and the tray is placed then.
  if (seen && board_->Face().world() != placedFor_) Place();
}

}  // namespace Quelt::Whiteboard
