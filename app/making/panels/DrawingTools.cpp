/*
 * Helps tools that work by clicks in the space: it turns places into pixels and back, finds the
 * place under the pointer, and sets up the bar and the tip. Bar and StandBetween give their piece
 * a component that places it anew in every late frame, so that it follows panels that fold and
 * windows that change. ShowTip needs the label that Tip returned, as it shows, hides and moves
 * that label's parent.
 */
#include "app/making/panels/DrawingTools.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/ObjectPanel.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Centres its piece in the room between what stands at the left and right. If a canvas 1200 wide
// counts as narrow, 488 and 338 go off: 374 are left, and the middle moves 75 to the right. A
// `width` of 500 becomes 374; without one, a piece 748 wide is scaled to a half.
class BetweenPanels final : public Component {
 public:
  float width = 0;
  void OnLateFrame() override {
    constexpr float Foot = 28, Air = 12, Chosen = 476 + Air, Toolbox = 326 + Air;
    const ::Canvas* canvas = ::Canvas::Of(node());
    Box& box = *node().Get<Box>();
    const float all = canvas->Root().node().Get<Box>()->width();
    // Before the first layout there is no width to divide by.
    if (all < 1 || box.width() < 1) return;
    float left = 0, right = 0;
    if (UI::RoomForWork::HasTool()) {        // they have folded away
    } else if (DeviceManager::IsMobile()) {  // the one panel stands at the right
      left = UI::ScreenPlaces::BesideRail();
      right = ObjectPanel::TakenOnPhones() + Air;
    } else if (all < UI::QueltUiScale::Narrow) {
      left = Chosen;
      right = Toolbox;
    }
    const float room = all - left - right;
    // What stands at the foot of the screen comes down once the bar of tools has gone from there.
    const bool low = box.anchorMin().y == 0 && UI::RoomForWork::HasTool() && !DeviceManager::IsMobile();
    // Noted before the first move, as the next line overwrites it; it brings the piece back up
    // once no tool is in use.
    if (!foot_) foot_ = box.anchoredPosition().y;
    box.SetAnchoredPosition({(left - right) / 2, low ? Foot : *foot_});
    if (width > 0)
      box.SetSize(0, std::min(width, room));
    else
      node().SetLocalScale(One * std::min(room / box.width(), 1.0f));
  }

 private:
  std::optional<float> foot_;  // where it was put
};

}  // namespace

std::optional<Vector2> DrawingTools::OnScreen(const Camera& view, Vector3 place) {
  const Vector3 seen = view.ToScreen(place);
  // A place behind the camera can give pixels too, so the depth decides.
  return seen.z > 0 ? std::optional(Vector2{seen.x, seen.y}) : std::nullopt;
}

std::optional<Vector3> DrawingTools::FloorUnder(Vector2 pixel) {
  const auto seen = CreatorEdit::PointerOnWorld(pixel);
  return seen ? std::optional(CreatorEdit::Floor(*seen, 0.3f)) : std::nullopt;
}

// Each hit narrows `within`, so the nearest wins, and the first of equals: distances of 15, 9 and
// 9 give index 1. One of exactly `within` is no hit, and without a main camera there is none.
std::optional<size_t> DrawingTools::Under(Vector2 pixel, const std::vector<Vector3>& places, float within) {
  const Camera* view = Camera::Main();
  std::optional<size_t> found;
  for (size_t i = 0; view && i < places.size(); ++i) {
    const auto seen = OnScreen(*view, places[i]);
    if (!seen || (*seen - pixel).Length() >= within) continue;
    within = (*seen - pixel).Length();
    found = i;
  }
  return found;
}

Box& DrawingTools::Bar(::Canvas& canvas) {
  Box& bar = CreatorUI::Card(canvas, "Bar", ColorRole::SurfaceSunken, 14, 0, 0);
  Factory::Row(bar, 6, {8, 8, 6, 6});
  bar.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  bar.SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, -96});
  StandBetween(bar, 0, UI::OverRoom::Work);
  return bar;
}

void DrawingTools::StandBetween(Box& piece, float width, UI::OverRoom::Kind kind) {
  piece.node().Add<BetweenPanels>([&](BetweenPanels& made) { made.width = width; });
  UI::OverRoom::Add(piece, kind);
}

::Label& DrawingTools::Tip(::Canvas& canvas, ColorRole colour) {
  Box& tip = CreatorUI::Card(canvas, "CursorTip", ColorRole::SurfaceSunken, 12, 8, 0);
  tip.SetAnchors({0, 0}).SetPivot({0, 1});
  tip.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  ::Label& words = CreatorUI::Words(tip, "", TextRole::Caption, colour);
  words.SetWrap(false);
  // The tip lies next to the pointer and must not take clicks meant for the space.
  for (Visual* part : tip.node().AllBelow<Visual>()) part->pointerTarget = false;
  tip.node().SetActive(false);
  return words;
}

void DrawingTools::ShowTip(::Label& tip, const ::Canvas& canvas, Vector2 pointer, const std::string& words) {
  Node& card = *tip.node().parent();
  const Vector2 screen = Screen::Size();
  const bool points = Rect{0, 0, screen.x, screen.y}.Contains(pointer);  // else the mouse has left the window
  card.SetActive(points && !words.empty());
  if (!card.active()) return;
  tip.SetText(words);
  constexpr float Aside = 18, Down = 14;
  Box& box = *card.Get<Box>();
  // Where the tip would end at the right, in pixels: pointer 1000, box 200 and scale 1.5 give
  // 1327.
  const float end = pointer.x + (Aside + box.width()) * canvas.Scale();
  const bool room = Editing::EditPointerOverUi::ShowsWorld({end, pointer.y, 1});  // otherwise it would lie on a panel
  // The tip is anchored at the lower left, so pixels divided by the scale are its place. A box 200
  // wide starts 18 to the right of the pointer or 218 to the left.
  box.SetAnchoredPosition(pointer / canvas.Scale() + Vector2{room ? Aside : -Aside - box.width(), -Down});
}

}  // namespace Quelt::Creator
