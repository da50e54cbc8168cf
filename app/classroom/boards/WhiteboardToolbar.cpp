/*
 * Builds a pill of square buttons at the bottom of the screen and keeps their look in step with
 * the desk. Presses go to the desk, which holds ink, width and eraser state; Refresh reads these
 * back and marks the buttons, so a change on the desk shows here once Refresh is called. Create
 * builds the bar once and leaves it hidden, and Show(true) refreshes it in the same call. Phones
 * get a second canvas behind the bar that catches touches.
 */
#include "app/classroom/boards/WhiteboardToolbar.h"

#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/canvas/Quiet.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace Quelt::Whiteboard {

namespace {

constexpr float Side = 52, IconSize = 26, RingSize = 30, InkSize = 24, Corner = 36;
struct Width {
  const char* name;
  float dot;
};
constexpr Width Widths[] = {{"small", 8}, {"medium", 14}, {"large", 22}};

// Without a current theme this gives a mid grey, so the bar can still be built.
Color FromTheme(ColorRole role) {
  const QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->Resolve(role) : Color{0.5f, 0.5f, 0.5f, 1};
}

Color ColorOf(Ink ink) {
  return {static_cast<float>(ink.r) / 255, static_cast<float>(ink.g) / 255, static_cast<float>(ink.b) / 255, 1};
}

void Separate(Node& row) { Factory::Size(Factory::Divider(row, "Divider", true), 1, 30, 0, 0); }

}  // namespace

WhiteboardToolbar& WhiteboardToolbar::Create(WhiteboardDesk& desk) {
  auto& made = desk.node().AddChild("QueltWhiteboardToolbar").Add<WhiteboardToolbar>();
  // The desk must be set before Build, which binds the buttons to it.
  made.desk_ = desk;
  made.Build();
  made.Show(false);
  return made;
}

void WhiteboardToolbar::Show(bool show) {
  // The sheet is hidden together with the bar, or it would go on taking touches after drawing
  // ends.
  if (canvas_) canvas_->node().SetActive(show);
  if (sheet_) sheet_->node().SetActive(show);
  if (show) Refresh();
}

void WhiteboardToolbar::Refresh() {
  const bool erasing = desk_->erasing;
  // While erasing no ink is marked, though the desk's ink index is left as it is and is marked
  // again afterwards.
  for (size_t i = 0; i < inks_.size(); ++i) inks_[i]->SetSelected(!erasing && desk_->ink == static_cast<int>(i));
  // The width dots preview the stroke: they take the chosen ink, or a neutral text colour while
  // erasing, when the width still counts but the ink doesn't.
  const Color ink = erasing ? FromTheme(ColorRole::TextSecondary)
                            : ColorOf(WhiteboardDesk::Inks[static_cast<size_t>(desk_->ink)].ink);
  for (size_t i = 0; i < widths_.size(); ++i) {
    widths_[i]->SetSelected(desk_->width == static_cast<int>(i));
    dots_[i]->SetColor(ink);
  }
  eraser_->SetSelected(erasing);
}

QueltButton& WhiteboardToolbar::Square(Node& parent, const std::string& name, const std::string& tooltipKey,
                                       Action<> press) {
  QueltButton& button = Factory::IconButton(parent, name, 0, tooltipKey);
  Factory::Size(button, Side, Side, 0, 0);
  button.clicked.Listen(std::move(press));
  return button;
}

Image& WhiteboardToolbar::Dot(Node& parent, std::string name, float size, const Color& color) {
  Box& box = Factory::Rect(parent, std::move(name));
  box.SetAnchors({0.5f, 0.5f}).SetSize({size, size}).SetAnchoredPosition({0, 0});
  Image& dot = box.node().Add<Image>();
  dot.SetSprite(QueltSprites::Circle(64)).SetColor(color);
  // The dot lies on top of its button and must not take the pointer from it.
  dot.pointerTarget = false;
  return dot;
}

void WhiteboardToolbar::Build() {
  const bool phone = DeviceManager::IsMobile();
  Canvas& canvas = MakeOverlay("WhiteboardToolbarCanvas", SortingOrder);
  canvas_ = canvas;
  Image& pill = Factory::Panel(canvas.node(), "Pill", ColorRole::Surface, Corner);
  pill.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, phone ? 36.0f : 28.0f});
  // The row lies inside the scaled pill, so the distance is asked for at its grown size and
  // divided back. On a phone (52 + 4) * 1.2 is 67.2; if Apart returns just that, it becomes 56
  // again and the row's gap is 56 - 52 = 4.
  const float growth = phone ? 1.2f : 1.0f, apart = QueltFingerSize::Apart(pill.node(), (Side + 4) * growth) / growth;
  pill.node().SetLocalScale(One * growth);
  pill.pointerTarget = true;
  Factory::Row(pill, apart - Side, {14, 14, 10, 10}, Align::MiddleCenter).SetExpand(false, false);
  pill.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Image& edge = Factory::Outline(pill, "Edge", ColorRole::Border, Corner);
  // The outline is a child of the pill like the buttons. Unless the layout ignores it, it would
  // take a place in the row and widen the pill.
  edge.node().Need<LayoutSize>().SetIgnored(true);
  ScreenPieces::Add(pill.box(), {.covers = true});

  // The index serves both as the argument of PickInk and as the place in inks_, so buttons must be
  // added in the order of Inks for Refresh to mark the right one.
  for (size_t i = 0; i < WhiteboardDesk::Inks.size(); ++i) {
    const auto& [name, ink] = WhiteboardDesk::Inks[i];
    QueltButton& button = Square(pill, std::string("Ink_") + name, std::string("whiteboard.color.") + name,
                                 {desk_.Get(), [desk = desk_.Get(), i] { desk->PickInk(static_cast<int>(i)); }});
    Dot(button, "Ring", RingSize, FromTheme(ColorRole::Border));
    Dot(button, "Ink", InkSize, ColorOf(ink));
    inks_.emplace_back(button);
  }
  Separate(pill);
  for (size_t i = 0; i < std::size(Widths); ++i) {
    QueltButton& button =
        Square(pill, std::string("Width_") + Widths[i].name, std::string("whiteboard.size.") + Widths[i].name,
               {desk_.Get(), [desk = desk_.Get(), i] { desk->PickWidth(static_cast<int>(i)); }});
    // The colour is left blank here, since Refresh sets it whenever the bar is shown.
    dots_.emplace_back(Dot(button, "Dot", Widths[i].dot, {}));
    widths_.emplace_back(button);
  }
  Separate(pill);
  const auto tool = [&](const char* name, const char* key, const char* icon, void (WhiteboardDesk::*press)()) {
    QueltButton& button = Square(pill, name, key, {desk_.Get(), press});
    if (Image* picture = button.ShowPicture(icon)) picture->box().SetSize({IconSize, IconSize});
    return Ref<QueltButton>(button);
  };
  // The eraser's button is kept because Refresh marks it; the other tools have no state to show.
  eraser_ = tool("Eraser", "whiteboard.eraser", "ink_eraser", &WhiteboardDesk::ToggleEraser);
  tool("Undo", "whiteboard.undo", "undo", &WhiteboardDesk::Undo);
  tool("Clear", "whiteboard.clear", "delete", &WhiteboardDesk::Clear);
  Separate(pill);
  tool("Close", "whiteboard.close", "close", &WhiteboardDesk::Exit);

  // Elsewhere sheet_ and catcher_ stay empty, so Show skips the sheet and IsCatcher is false for
  // every node.
  if (!phone) return;
  sheet_ = MakeOverlay("WhiteboardTouchSheet", CatcherOrder);
  Quiet::Spare(*sheet_);  // nothing else lies beside the board then
  Box& sheet = Factory::Rect(sheet_->node(), "Sheet");
  Factory::Stretch(sheet);
  Image& clear = sheet.node().Add<Image>();
  // Fully transparent, yet still a pointer target. Its order of -100 puts it below the toolbar's
  // 28000, so the buttons get their touches first.
  clear.SetColor({0, 0, 0, 0});
  clear.pointerTarget = true;
  catcher_ = sheet.node();
}

}  // namespace Quelt::Whiteboard
