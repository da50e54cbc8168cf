/*
 * Draws a board of controller lessons and lights up the ones being carried out. A fixed table says
 * for each lesson where its row stands, which part of which drawing it belongs to and how to tell
 * that it is being done. OnStart turns the table into rows with empty labels, then Relabel fills
 * them and runs again whenever the language changes. OnFrame asks each row's test and moves its
 * level between 0 and 1, from which the colours, the size and the glow follow.
 */
#include "app/home/lounge/QueltLoungeBoard.h"

#include "app/home/lounge/QueltLoungeUI.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/QueltInput.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltLoc;
using UI = QueltLoungeUI;
using Part = QueltControllerButton;

namespace {

// Makes one plain function for each pair of hand and button, since the table holds function
// pointers and these cannot carry a hand or a button along.
template <QueltHand Hand, Part Button>
bool Held() {
  return QueltInput::ControllerHeld(Hand, Button);
}

Vector2 Stick(Hand hand) { return Controller::Of(hand).stick; }

// The part has to be a key in the parts of the drawing that right selects, because OnStart looks
// it up there. The place is measured on the board, not on the drawing.
struct Lesson {
  bool right;
  std::string_view part;
  Vector2 at;
  std::string_view key;
  bool (*active)();
};
const Lesson Lessons[] = {
    {false, "stick", {-900, 330}, "lounge.board.walk", [] { return Stick(Hand::Left).Length() > 0.3f; }},
    {false, "menu", {-900, 160}, "lounge.board.menu", &Held<QueltHand::Left, Part::Menu>},
    {false, "trigger", {-900, -10}, "lounge.board.press", &Held<QueltHand::Left, Part::Trigger>},
    {false, "grip", {-900, -180}, "lounge.board.grab", &Held<QueltHand::Left, Part::Grip>},
    {false, "a", {-900, -350}, "lounge.board.screen", &Held<QueltHand::Left, Part::Primary>},
    {true, "stick", {90, 340}, "lounge.board.teleport", [] { return Stick(Hand::Right).y > 0.5f; }},
    {true, "stick", {90, 185}, "lounge.board.turn", [] { return std::abs(Stick(Hand::Right).x) > 0.5f; }},
    {true, "a", {90, 30}, "lounge.board.sit", &Held<QueltHand::Right, Part::Primary>},
    {true, "trigger", {90, -125}, "lounge.board.press", &Held<QueltHand::Right, Part::Trigger>},
    {true, "grip", {90, -280}, "lounge.board.grab", &Held<QueltHand::Right, Part::Grip>},
};

}  // namespace

void QueltLoungeBoard::OnStart() {
  Node& board = UI::WorldCanvas(node(), "Lesson", size * UI::PixelsPerMetre, 100).node();
  // Texts made here are remembered with their key and start out empty; Relabel writes them. Rows
  // keep their own key and label instead.
  const auto write = [&](std::string name, const char* key, float letters, const Color& color, Vector2 box, Vector2 at,
                         bool bold) {
    texts_.emplace_back(
        key, UI::Text(board, std::move(name), "", letters, color, box, at, AlignX::Center, AlignY::Middle, bold));
  };
  write("Title", "lounge.board.title", 112, Chalk, {2400, 140}, {0, 650}, true);
  write("Subtitle", "lounge.board.subtitle", 52, ChalkDim, {2600, 80}, {0, 548}, false);
  write("Tip", "lounge.board.tip", 48, ChalkDim, {2900, 80}, {0, -690}, false);
  const ChalkController left = ChalkController::Draw(false), right = ChalkController::Draw(true);
  Node &leftDrawing = Drawing(board, "LeftController", left, -1225),
       &rightDrawing = Drawing(board, "RightController", right, 1225);
  write("LeftName", "lounge.board.left", 54, ChalkDim, {560, 70}, {-1225, -515}, false);
  write("RightName", "lounge.board.right", 54, ChalkDim, {560, 70}, {1225, -515}, false);
  for (const Lesson& one : Lessons) {
    AddRow(board, one.right ? rightDrawing : leftDrawing, (one.right ? right : left).parts.at(std::string(one.part)),
           one.at, std::string(one.key), one.active);
  }
  // Has to follow the last write and AddRow, as it reaches only the labels that are already in
  // texts_ and rows_.
  Relabel();
  QueltLoc::Changed().Listen(this, &QueltLoungeBoard::Relabel);
}

Node& QueltLoungeBoard::Drawing(Node& board, std::string name, const ChalkController& controller, float x) {
  const Vector2 large{ChalkController::Width * 1.15f, ChalkController::Height * 1.15f};
  auto& drawing = UI::Rect(board, std::move(name), large, {x, -40}).node().Add<TextureImage>();
  drawing.SetTexture(controller.picture);
  drawing.pointerTarget = false;
  return drawing;
}

void QueltLoungeBoard::AddRow(Node& board, Node& drawing, Vector2 part, Vector2 at, std::string key, bool (*active)()) {
  Row row{std::move(key), active};
  row.bullet = UI::Panel(board, "Bullet", {30, 30}, at, Chalk, UI::Ring());
  row.label = UI::Text(board, "Label", "", 64, Chalk, {780, 120}, {}, AlignX::Left);
  // With the pivot at the middle of its left edge, the label starts 30 to the right of the
  // bullet's centre however wide its box is.
  row.label->box().SetPivot({0, 0.5f}).SetAnchoredPosition({at.x + 30, at.y});
  row.label->SetAutoSize(40, 64).SetWrap(false);
  const Vector2 whole = drawing.Get<Box>()->rect().size();
  // The part is given in the picture's own measure from a corner, while the glow is placed from
  // the drawing's centre. So it is scaled by the drawing's enlargement of 1.15 and moved back by
  // half the drawing: a part at half of Width lands at x = 0.
  row.glow = UI::Panel(drawing, "Glow", {140, 140}, part * (whole.x / ChalkController::Width) - whole / 2,
                       {0.13f, 0.83f, 0.93f, 0}, UI::Disc());
  rows_.push_back(std::move(row));
}

void QueltLoungeBoard::Relabel() {
  for (const auto& [key, label] : texts_) label->SetText(QueltLoc::Get(key));
  for (const Row& row : rows_) row.label->SetText(QueltLoc::Get(row.key));
}

void QueltLoungeBoard::OnFrame() {
  const Color accent = UI::Of(Quelt::UI::ColorRole::Accent);
  const float pulse = std::sin(8 * static_cast<float>(Clock::Time()));
  for (Row& row : rows_) {
    const bool active = DeviceManager::IsHeadset() && row.active();
    // A row lights up within 0.08 seconds and fades over 0.5. With a frame of 0.02 seconds the
    // level rises by 0.25, so four frames fill it, and falls by 0.04, which takes 25.
    const float before = row.level, step = Clock::Delta() / (active ? 0.08f : 0.5f);
    row.level += std::clamp((active ? 1 : 0) - row.level, -step, step);
    // Skips only rows that were dark before and still are. The frame in which a level reaches 0 is
    // still painted, or a trace of the accent would remain.
    if (row.level == 0 && before == 0) continue;
    const Color color = Lerp(Chalk, accent, row.level);
    row.label->SetColor(color);
    row.bullet->SetColor(color);
    row.label->node().SetLocalScale(One * (1 + 0.05f * row.level));
    // The pulse swings the first factor between 0.5 and 1, so a fully lit glow has an alpha
    // between 0.275 and 0.55.
    row.glow->SetColor(accent.WithAlpha((0.75f + 0.25f * pulse) * 0.55f * row.level));
  }
}
