/*
 * A board of content that can be dragged, zoomed and fitted into its view. The state is the zoom
 * and the place of the content, measured from the view's top left corner with y upwards. Wheel and
 * buttons set a wanted zoom that OnFrame glides to, while drags and pinches act at once. Fit
 * remembers that it was used until somebody moves the board, so that a new size can fit it again.
 * The chosen card is brought into sight after a short calm, and each change of place ends in
 * changed(), which the dots of the ground follow.
 */
#include "app/interface/panels/ZoomBoard.h"

#include <cmath>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltWorkLetters.h"
#include "app/interface/panels/DotGrid.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Rects.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;

namespace {

constexpr float CardsOnPhones = 0.9f;  // zoom: letters are larger for it
constexpr double Calm = 0.3;           // seconds: a second click still meets what the first one did

bool IsPressed() {
  const Mouse* mouse = Mouse::Current();
  return !Fingers::All().empty() || (mouse && mouse->Held());
}

Rect Both(const Rect& a, const Rect& b) {
  const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.right(), b.right()) - x, std::max(a.top(), b.top()) - y};
}

bool Fits(const Rect& part, const Rect& free) { return part.width <= free.width && part.height <= free.height; }

// By how much a part has to move to lie within. Of one that is too large, the beginning does.
Vector2 WayInto(const Rect& free, const Rect& part) {
  // With free from 0 to 100, a part from 90 to 120 moves by -20. One from 10 to 160 is too large
  // and moves by -10, so its left end shows; upright, the top wins in the same way.
  return {std::max(std::min(free.right() - part.right(), 0.0f), free.x - part.x),
          std::min(std::max(free.y - part.y, 0.0f), free.top() - part.top())};
}

// Whether the edge of the view runs through a card, once it has moved.
bool IsCut(const Rect& card, Vector2 way, const Rect& seen) {
  // A card wholly out of sight is not cut, and one unit is allowed for rounding.
  const Rect part = Common({card.x + way.x, card.y + way.y, card.width, card.height}, seen);
  return part.width > 0 && part.height > 0 && (part.width < card.width - 1 || part.height < card.height - 1);
}

bool AnyCut(const std::vector<Rect>& cards, Vector2 way, const Rect& seen) {
  return std::ranges::any_of(cards, [&](const Rect& card) { return IsCut(card, way, seen); });
}

}  // namespace

ZoomBoard& ZoomBoard::Build(Node& parent, std::string name) {
  Node& node = parent.AddChild(std::move(name));
  node.Add<Box>().Fill();
  node.Add<Canvas>();  // it is drawn anew without what is beside it
  node.Add<PointerTester>();
  // On phones windows keep free of the screen's rounded ends, but the ground goes on until there.
  const float beyond = Quelt::UI::QueltPhoneSize::IsPhone() ? 40 : 0;
  node.Add<ClipBox>().SetPadding({-beyond, 0, -beyond, 0});
  ZoomBoard& board = node.Add<ZoomBoard>([](ZoomBoard& made) {
    made.minZoom = 0.35f;
    made.maxZoom = 1.6f;
  });
  DotGrid& ground = node.AddChild("Ground").Add<DotGrid>([&](DotGrid& grid) {
    grid.board = board;
    grid.ground = CreatorUI::C(ColorRole::SurfaceSunken);
    grid.dots = CreatorUI::C(ColorRole::Border);
    grid.step = 32;
  });
  ground.box().Fill(-beyond, 0, -beyond, 0);
  board.changed.Listen(&ground, &DotGrid::Follow);
  // It has no size of its own: places on the board are offsets from its top left corner, so what
  // lies lower has a smaller y.
  board.content = node.AddChild("Content").Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1}).SetSizeDelta({0, 0});
  // At the zoom for phones, 0.9 times 1 / 0.9 gives letters of full size again.
  board.content->node().Add<Quelt::UI::QueltWorkLetters>(
      [](Quelt::UI::QueltWorkLetters& letters) { letters.larger = 1 / CardsOnPhones; });

  Box& buttons = CreatorUI::Card(node, "Zoom", ColorRole::Surface, 10, 8, 5);
  buttons.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  buttons.SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({-12, 12});
  const auto add = [&](const char* icon, const char* tip, void (*press)(ZoomBoard&)) {
    ToolButton(buttons, icon, icon, tip, {&board, [&board, press] { press(board); }});
  };
  if (!Quelt::UI::QueltPhoneSize::IsPhone()) {  // there, two fingers zoom, and there is no room
    add("zoom_in", "flow.zoomIn.tip", [](ZoomBoard& on) { on.ZoomBy(1.2f); });
    add("zoom_out", "flow.zoomOut.tip", [](ZoomBoard& on) { on.ZoomBy(1 / 1.2f); });
  }
  add("fit_screen", "flow.fit.tip", [](ZoomBoard& on) { on.Fit(); });
  return board;
}

Vector2 ZoomBoard::PlaceOf(Vector3 world) const {
  Vector3 point = content->node().world().Inverse().Point(world);
  return {point.x, point.y};
}

std::optional<Vector2> ZoomBoard::PlaceAt(Vector2 pixel) const {
  const Canvas* canvas = Canvas::Of(node());
  auto point = viewport().PointAt(pixel, canvas ? canvas->view() : nullptr);
  Rect area = viewport().rect();
  if (!point || !area.Contains(*point)) return std::nullopt;
  // With the content at (100, -50) and zoom 2, a point 300 right of and 200 below the corner is
  // the place (100, -75).
  return (*point - Vector2{area.x, area.top()} - content->anchoredPosition()) * (1 / zoom_);
}

Rect ZoomBoard::Seen() const {
  // The way back from view to board: with the content at (-100, 50), zoom 0.5 and a view of 400 by
  // 300, one sees 800 by 600 from (200, -100) downwards.
  Vector2 size = viewport().size() * (1 / zoom_), at = content->anchoredPosition() * (-1 / zoom_);
  return {at.x, at.y - size.y, size.x, size.y};
}

void ZoomBoard::ZoomTo(float zoom, Vector2 pixel) {
  zoom = std::clamp(zoom, minZoom, maxZoom);
  const Canvas* canvas = Canvas::Of(node());
  auto point = viewport().PointAt(pixel, canvas ? canvas->view() : nullptr);
  if (!point || zoom == zoom_) return;
  Rect area = viewport().rect();
  Vector2 from = *point - Vector2{area.x, area.top()};
  // The place under the pixel, taken with the old zoom, so it has to come before zoom_ changes.
  // Going from 1 to 1.5 with the pixel at (200, -100) and the content at (0, 0) moves the content
  // to (-100, 50), and the place stays under the pixel.
  Vector2 there = (from - content->anchoredPosition()) * (1 / zoom_);
  zoom_ = zoom;
  fitted_.reset();
  content->node().SetLocalScale(One * zoom);
  content->SetAnchoredPosition(from - there * zoom);
  // Moves by nothing, but brings the content back within its limits and tells the listeners.
  Pan({});
}

void ZoomBoard::ZoomBy(float factor) {
  auto corners = viewport().Corners();
  Vector3 middle = (corners[0] + corners[2]) * 0.5f;
  const Canvas* canvas = Canvas::Of(node());
  const View* view = canvas ? canvas->view() : nullptr;
  if (view) middle = view->ToScreen(middle);
  Glide(factor, {middle.x, middle.y});
}

void ZoomBoard::Pan(Vector2 units) { MoveTo(InSight(content->anchoredPosition() + units)); }

void ZoomBoard::MoveTo(Vector2 place) {
  content->SetAnchoredPosition(place);
  changed();
}

// Some of it always stays there.
Vector2 ZoomBoard::InSight(Vector2 at) const {
  Rect all = bounds ? bounds() : Rect{};
  Vector2 size = viewport().size();
  constexpr float Least = 120;
  if (all.width > 0) {
    // At least 120 units of the content stay in view. With a view 800 wide, zoom 1 and content
    // from 0 to 1000, x may go from -880 to 680. Without bounds there is no limit.
    at.x = std::clamp(at.x, Least - all.right() * zoom_, size.x - Least - all.x * zoom_);
    at.y = std::clamp(at.y, Least - size.y - all.top() * zoom_, -Least - all.y * zoom_);
  }
  return at;
}

void ZoomBoard::Fit(float least) {
  // Ends a zoom that is still gliding, or OnFrame would go on to change what is fitted here.
  wantedZoom_ = 0;
  Stay();
  // Keeps the value as it was asked for, before the device raises it below, so that OnResized can
  // pass it on again.
  fitted_ = least;
  Rect all = bounds ? bounds() : Rect{};
  Vector2 size = viewport().size();
  constexpr float Around = 28;
  // Smaller print than that can't be read. Cards have small print, and dots to drag: the board rather runs past the
  // edge.
  constexpr float OnTablets = 0.88f, CardsOnTablets = 0.82f;
  if (Quelt::UI::QueltPhoneSize::IsPhone())
    least = std::max(least, cards ? CardsOnPhones : 1);
  else if (DeviceManager::IsMobile())
    least = std::max(least, cards ? CardsOnTablets : OnTablets);
  // The margin is taken off later anyway, so just the rest counts: a side of 100 takes 72 more.
  size.x -= std::max(side - Around, 0.0f);
  const auto zoomFor = [&](const Width& width) {
    constexpr float Edge = 8;
    // Two limits: the clear width has to fit beside what covers the side, and the full width has
    // to fit into the whole view.
    return std::min((size.x - 2 * Around) / width.clear, (viewport().width() - Around - Edge) / width.all);
  };
  const Width simple{all.width, all.width};
  const Widths wide = widths && all.width > 0 ? widths() : Widths{simple, simple};
  const float whole =
      all.width <= 0 ? 1
                     : std::min({zoomFor(wide.whole), (size.y - Around - std::max(Around, foot)) / all.height, 1.0f});
  // Slightly smaller cards are better than an end that is cut off.
  constexpr float Slightly = 0.88f;
  // If the whole would be much too small, the first part alone sets the zoom. With least at 0.9
  // the border is 0.792: a whole of 0.8 is taken as it is, while 0.7 gives way to the first part.
  const float uncut = whole >= Slightly * least || !widths ? whole : zoomFor(wide.first);
  if (!DeviceManager::IsMobile() && uncut >= Slightly * least) least = std::min(least, uncut);
  const auto look = [&](float zoom) {
    // Set directly and not by ZoomTo, which would forget that the board is fitted.
    zoom_ = zoom;
    content->node().SetLocalScale(One * zoom);
    // A board larger than its view shows its beginning.
    const Vector2 room = size - Vector2{all.width, all.height} * zoom;
    // Centres the content within bounds: 100 to spare gives 50 at the left, 400 gives 86, and a
    // board that is too wide starts at 28.
    const Vector2 corner{std::min(std::max(room.x / 2, Around), 86.0f), -std::min(std::max(room.y / 2, Around), 72.0f)};
    content->SetAnchoredPosition(all.width <= 0 ? Vector2{} : corner - Vector2{all.x, all.top()} * zoom);
  };
  look(std::max(whole, least));
  if (cards && IsCut(all, {}, Seen())) {  // then it is as large as it can be with no card cut at the edge
    constexpr float Step = 0.02f;
    const std::vector<Rect> every = cards().all;
    float zoom = 1;
    // Goes down from 1 in steps of 0.02 and stops at the first zoom that cuts no card, or at
    // least. Each try has to be laid out first, because Seen reads the zoom and the place.
    for (look(zoom); zoom > least && AnyCut(every, {}, Seen()); look(zoom)) zoom = std::max(zoom - Step, least);
  }
  changed();
}

void ZoomBoard::OnResized() {
  const Vector2 before = std::exchange(size_, viewport().size());
  if (fitted_ && cards) Fit(*fitted_);
  // Has to follow Fit, which calls Stay and would cancel the wait that starts here.
  if (size_.x < before.x || size_.y < before.y) ShowChosen();
  changed();
}

// ---- the chosen card

void ZoomBoard::ShowChosen() {
  // Forgetting the place makes GlideToChosen look for it anew after the wait, when cards may have
  // moved.
  wantedPlace_.reset();
  showAt_ = Clock::RealTime() + Calm;
}

void ZoomBoard::Stay() {
  wantedPlace_.reset();
  showAt_ = 0;
}

void ZoomBoard::FindChosen() {
  constexpr float Around = 14;
  const Cards now = cards ? cards() : Cards();
  if (now.chosen.empty()) return Stay();
  const Rect seen = Seen();
  // Margins are meant in units of the view, so they are turned into those of the board: at zoom
  // 0.5, 14 become 28.
  const float around = Around / zoom_, below = std::max(Around, foot) / zoom_;
  const Rect free{seen.x + around, seen.y + below, seen.width - 2 * around, seen.height - around - below};
  Rect wanted = now.chosen[0];
  const auto take = [&](const Rect& card) {
    // Takes a card in only if the grown part still fits, so what comes first has precedence.
    if (const Rect both = Both(wanted, card); Fits(both, free)) wanted = both;
  };
  std::ranges::for_each(now.chosen, take);
  if (fitted_ && bounds) {  // nobody has moved it yet: its beginning stays in sight
    const Rect all = bounds(), chosen = wanted;
    take(all);
    // A strip without width stretches the part to the board's left edge, and the next one does so
    // to its top. They still count when the whole board doesn't fit.
    take({all.x, wanted.y, 0, wanted.height});
    take({wanted.x, all.top(), wanted.width, 0});
    // If that would leave a card cut at the edge, the chosen cards alone decide again.
    if (AnyCut(now.all, WayInto(free, wanted), seen)) wanted = chosen;
  }
  // Where there is room, the edge cuts none of the others either.
  const Vector2 way = WayInto(free, wanted);
  for (const Rect& card : now.all) {
    if (IsCut(card, way, seen)) take(card);
  }
  // The part may have grown in the loop, so its way is worked out again, turned into units of the
  // view and kept within the limits.
  wantedPlace_ = InSight(content->anchoredPosition() + WayInto(free, wanted) * zoom_);
}

void ZoomBoard::GlideToChosen(float step) {
  if (showAt_ <= 0) return;
  // While something is held down the wait starts over, so the board doesn't glide away under a
  // finger or the mouse.
  if (IsPressed()) return ShowChosen();
  if (Clock::RealTime() < showAt_) return;
  if (!wantedPlace_) FindChosen();
  if (!wantedPlace_) return;
  const Vector2 at = content->anchoredPosition(), way = *wantedPlace_ - at;
  const bool there = way.Length() < 0.5f || Quelt::UI::QueltMotion::Reduced();
  MoveTo(there ? *wantedPlace_ : at + way * step);
  if (there) Stay();
}

void ZoomBoard::OnFrame() {
  // The share of the remaining way for this frame, about 0.21 at 60 frames a second. The exponent
  // makes the glide take equally long at other rates.
  const float step = 1 - std::exp(-14 * Clock::RealDelta());
  GlideToChosen(step);
  if (wantedZoom_ <= 0) return;
  bool there = std::abs(wantedZoom_ / zoom_ - 1) < 0.004f;
  // Within 0.4 percent, the last step takes the exact zoom and clears the wish, which ends the
  // glide.
  float zoom = there ? std::exchange(wantedZoom_, 0) : Lerp(zoom_, wantedZoom_, step);
  ZoomTo(zoom, zoomPixel_);
}

void ZoomBoard::OnDragBegin(PointerEvent& event) {
  Stay();
  fitted_.reset();
  grabbed();
  // Just touches are listed, so a mouse drag finds no finger later and moves the board by its full
  // way.
  if (event.kind == PointerEvent::Touch) fingers_.push_back({event.id, event.position});
}

void ZoomBoard::OnDragEnd(PointerEvent& event) {
  std::erase_if(fingers_, [&](const Finger& finger) { return finger.id == event.id; });
}

void ZoomBoard::OnDrag(PointerEvent& event) {
  float share = 1;
  auto finger = std::ranges::find(fingers_, event.id, &Finger::id);
  if (finger != fingers_.end() && fingers_.size() == 2) {  // the other one holds it where it is
    const Finger& other = fingers_[finger == fingers_.begin() ? 1 : 0];
    float before = (finger->at - other.at).Length(), now = (event.position - other.at).Length();
    // Fingers that go from 100 to 110 apart zoom by 1.1 around their middle. Distances of 1 or
    // less are left out, as the quotient would jump.
    if (before > 1 && now > 1) ZoomTo(zoom_ * now / before, (event.position + other.at) * 0.5f);
    // Each finger sends its own drags: when both move by 10, two halves of 5 add up to 10.
    share = 0.5f;
  }
  if (finger != fingers_.end()) finger->at = event.position;
  auto now = event.PointOn(viewport());
  // Sets the event back by its delta for a moment to ask where the pointer was on the view, then
  // restores it for whoever reads it next.
  Vector2 at = std::exchange(event.position, event.position - event.delta);
  auto before = event.PointOn(viewport());
  event.position = at;
  if (now && before) Pan((*now - *before) * share);
}

void ZoomBoard::Glide(float factor, Vector2 pixel) {
  Stay();
  fitted_.reset();
  // Builds on the goal and not on the current zoom, so quick steps add up: two of 1.2 from zoom 1
  // lead to 1.44 even if the first is still gliding.
  wantedZoom_ = std::clamp((wantedZoom_ > 0 ? wantedZoom_ : zoom_) * factor, minZoom, maxZoom);
  zoomPixel_ = pixel;
}

void ZoomBoard::OnPointerScroll(PointerEvent& event) {
  // However large the scroll, one event changes the zoom by at most 15 percent: a factor from 0.85
  // to 1.15.
  if (event.scroll.y != 0) Glide(1 + 0.15f * std::clamp(event.scroll.y, -1.0f, 1.0f), event.position);
}
