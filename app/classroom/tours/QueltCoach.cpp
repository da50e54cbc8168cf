/*
 * Runs the card of a tour and the spotlight around what it speaks of. Show() stores the content
 * and the targets and sets everything up at once; from then on OnLateFrame() measures the targets,
 * lets the hole glide after them and moves the card, until Hide() clears current_. The hole comes
 * before the card in each frame, since the card's place is reckoned from holeGoal_ and padding_,
 * which UpdateHole() keeps up to date. Whether the dim layer blocks clicks is worked out in
 * ApplyInput() from guard_, the hole and the targets.
 */
#include "app/classroom/tours/QueltCoach.h"

#include <random>

#include "app/classroom/tours/QueltCoachDim.h"
#include "app/classroom/tours/TourTargets.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/WindowGaps.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/together/invites/QueltInviteCard.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Tutorial {

using namespace UI;
using Creator::CreatorUI;

namespace {

// Null entries are left out, so a list is empty exactly if nothing was given to point at. The
// boxes can go away later, which is why AreaOf() tests each one again.
std::vector<Ref<Box>> Kept(const std::vector<Box*>& boxes) {
  std::vector<Ref<Box>> kept;
  for (Box* box : boxes) {
    if (box) kept.emplace_back(box);
  }
  return kept;
}

// On small screens, what the tour speaks of may lie further down in its list.
void ScrollTo(const std::vector<Ref<Box>>& targets) {
  for (const Ref<Box>& target : targets) {
    auto* list = target->node().parent() ? target->node().parent()->Above<ScrollView>() : nullptr;
    if (!list) continue;
    Layout::Update();
    list->Show(*target, 12);
  }
}

void PlaceRect(Box& box, const Rect& area, float grow) {
  // This runs in each frame with a hole, so values are written only when they differ, and a
  // spotlight at rest changes nothing.
  const Rect wanted = Grown(area, grow);
  if (box.size() != wanted.size()) box.SetSize(wanted.size());
  if (box.anchoredPosition() != wanted.center()) box.SetAnchoredPosition(wanted.center());
}

void ShowPart(const Component& part, bool shown) {
  if (part.node().active() != shown) part.node().SetActive(shown);
}

// A frame later on the way there.
Vector2 Nearer(Vector2 at, Vector2 goal) {
  constexpr float Pace = 10, There = 0.1f;
  // The pace is the same at any frame rate: at 60 frames a second, 1 - exp(-10 / 60) is about 15
  // percent of the rest in each. The last tenth of a unit is jumped, as the curve alone would only
  // creep towards the goal.
  if ((goal - at).Length() < There) return goal;
  return Lerp(at, goal, Clamp01(1 - std::exp(-Pace * Clock::RealDelta())));
}

}  // namespace

// ---- what tours ask for

void QueltCoach::Show(const CoachCard& content, const std::vector<Box*>& spotlight, bool dimScreen, bool blockOutside,
                      CoachPlacement where, float dimAmount) {
  QueltTooltipLayer::Hide();
  // Asked before current_ changes, because IsShowing() reads it. After Hide() a card is fresh
  // again, even while the old one still fades.
  const bool fresh = !IsShowing();
  current_ = content;
  targets_ = Kept(spotlight);
  ScrollTo(targets_);
  dimOn_ = dimScreen;
  dimLevel_ = dimAmount < 0 ? DimOpacity : dimAmount;
  placement_ = where == CoachPlacement::Auto && targets_.empty() ? CoachPlacement::Center : where;
  guard_ = blockOutside;
  // Allow(), Avoid() and LeaveInSight() hold for one card: what they set is cleared here, so they
  // must be called after Show().
  dim_->Allowed.clear();
  avoid_.clear();
  light_.reset();
  aside_ = 0;
  ShowHero(placement_ == CoachPlacement::Center);
  Fill();
  if (EventSystem* events = EventSystem::Current()) events->Select(nullptr);
  Layout::Rebuild(*card_);

  group_->SetBlocksHits(true);
  group_->SetInteractable(true);
  // A fresh card jumps to its place, and so does its hole; otherwise both glide over from where
  // the last ones stood.
  if (fresh) {
    placed_ = false;
    hole_.reset();
    Tween::StopAll(*cardGroup_);
    cardGroup_->SetAlpha(1);
    QueltMotion::FadeIn(group_.Get(), QueltMotion::Slow());
  } else if (!QueltMotion::Reduced()) {
    Tween::StopAll(*cardGroup_);
    cardGroup_->SetAlpha(0.2f);
    Tween::FadeTo(*cardGroup_, 1, QueltMotion::Normal()).InRealTime();
    QueltMotion::Pop(&card_->node(), 0.025f);
  }
  // A step of 0 takes over a new hole but does not move an existing one. It must run before
  // PlaceCard(), which needs the goal.
  UpdateHole(0);
  PlaceCard(!placed_);
  placed_ = true;
  Pulse(!targets_.empty());
}

void QueltCoach::Hide() {
  if (!current_) return;
  current_.reset();
  targets_.clear();
  dim_->Allowed.clear();
  guard_ = false;
  // Must follow the change of guard_, else the dim layer would go on blocking: hole_ is still set,
  // and OnLateFrame() no longer gets this far once current_ is empty.
  ApplyInput();
  group_->SetBlocksHits(false);
  group_->SetInteractable(false);
  QueltMotion::FadeOut(group_.Get(), false, QueltMotion::Normal());
  Pulse(false);
  ShowPart(*arrow_, false);
}

bool QueltCoach::IsShowing() const { return current_ && group_->alpha() > 0.01f; }

void QueltCoach::Retarget(const std::vector<Box*>& spotlight) {
  const bool had = !targets_.empty();
  const Ref<Box> before = had ? targets_[0] : nullptr;
  targets_ = Kept(spotlight);
  // Only another first target scrolls the list and looks for neighbours at once. The same one is
  // left alone, so that repeated calls do not fight with someone's own scrolling.
  if (!targets_.empty() && targets_[0] != before) {
    ScrollTo(targets_);
    nextLook_ = 0;
  }
  if (had != !targets_.empty()) Pulse(!had);
  ApplyInput();
}

void QueltCoach::Allow(const std::vector<Box*>& places) { dim_->Allowed = Kept(places); }
void QueltCoach::Avoid(const std::vector<Box*>& panels) { avoid_ = Kept(panels); }

void QueltCoach::LeaveInSight(Vector3 light) { light_ = light; }

void QueltCoach::Guard(bool on) {
  guard_ = on;
  ApplyInput();
}

void QueltCoach::Focus(bool on) {
  dimOn_ = on;
  Guard(on);
}

// Without anything to use, a card never stands in the way.
void QueltCoach::ApplyInput() {
  // Targets count even while they have no visible area, so a guard does not open for as long as
  // they cannot be measured. A waiting invite card or an open popup lifts it.
  const bool blocks = guard_ && (hole_ || !targets_.empty()) && !GivesWay();
  dim_->BlockOutside = dim_->pointerTarget = blocks;
}

bool QueltCoach::GivesWay() const { return Invites::QueltInviteCard::Waits() || QueltPopup::IsOpen(); }

// ---- each frame

void QueltCoach::OnFrame() {
  // Noted here for OnLateFrame(): a popup that the same Escape closes in between still counts as
  // open, so one press does not also skip the tour.
  escapeIsTaken_ = QueltHoldsFocus::Current() || ScreenBusy::Now() || QueltPopup::IsOpen() ||
                   (DeviceManager::IsDesktop() && !QueltPointerMode::IsCursorFree());
}

void QueltCoach::OnLateFrame() {
  if (!current_) return;
  const float step = Clock::RealDelta();
  UpdateHole(step);
  PlaceCard(false);
  Node* selected = EventSystem::Selected();
  if (selected && selected->IsBelow(node())) EventSystem::Current()->Select(nullptr);
  if (Keyboard::WentDown(Key::Escape) && !escapeIsTaken_ && current_->showSkip && current_->escSkips) SkipRequested();
}

std::optional<Rect> QueltCoach::AreaOf(const std::vector<Ref<Box>>& boxes) const {
  const View* view = QueltScreen::CameraFor(root_.Get());
  constexpr float Far = 1e9f;
  // Starting inside out lets the first corner set all four bounds. If no box is shown, the width
  // stays at -2e9 and the test below returns nothing, as it does for areas under 2 units.
  Vector2 low{Far, Far}, high{-Far, -Far};
  for (const Ref<Box>& box : boxes) {
    if (!box || !box->node().shown()) continue;
    for (const Vector3& corner : QueltScreen::ScreenCorners(*box)) {
      const auto point = root_->PointAt(Vector2{corner.x, corner.y}, view);
      if (!point) continue;
      low = {std::min(low.x, point->x), std::min(low.y, point->y)};
      high = {std::max(high.x, point->x), std::max(high.y, point->y)};
    }
  }
  if (high.x - low.x < 2 || high.y - low.y < 2) return std::nullopt;
  return Rect{low.x, low.y, high.x - low.x, high.y - low.y};
}

// The foot of the light, and what is just above it.
std::optional<Rect> QueltCoach::LightArea() const {
  constexpr float Wide = 0.9f, High = 3;  // metres: a door that stands in it is seen, too
  const Camera* eyes = Camera::Main();
  if (!light_ || !eyes || placement_ != CoachPlacement::Top) return std::nullopt;
  // Sideways as the camera sees it, so the area faces the viewer: 1.8 metres wide, and 3 high from
  // the foot. Points with z at or below 0 are not in front of the eye and give no usable place on
  // the screen.
  const Vector3 across = eyes->node().rotation() * Right * Wide;
  const Vector3 low = eyes->ToScreen(*light_ - across), high = eyes->ToScreen(*light_ + across + Up * High);
  if (low.z <= 0 || high.z <= 0) return std::nullopt;
  return Inside({low.x, low.y, high.x - low.x, high.y - low.y});
}

std::optional<Rect> QueltCoach::OwnBackArea() const {
  constexpr float Air = 16;
  const Camera* eyes = placement_ == CoachPlacement::Top && !EditMode::IsOn() ? Camera::Main() : nullptr;
  const std::optional<Rect> back = eyes ? HeadsInView::OwnBack(*eyes) : std::nullopt;
  const std::optional<Rect> area = back ? Inside(FromShare(*back, eyes->Area())) : std::nullopt;
  return area ? std::optional(Grown(*area, Air)) : std::nullopt;
}

std::optional<Rect> QueltCoach::Inside(const Rect& pixels) const {
  const View* view = QueltScreen::CameraFor(root_.Get());
  const auto from = root_->PointAt(Vector2{pixels.x, pixels.y}, view),
             to = root_->PointAt(Vector2{pixels.right(), pixels.top()}, view);
  if (!from || !to) return std::nullopt;
  return Rect{from->x, from->y, to->x - from->x, to->y - from->y};
}

void QueltCoach::UpdateHole(float step) {
  constexpr float HolePace = 14, DimPace = 3, Radius = 16, Feather = 14;
  const std::optional<Rect> area = AreaOf(targets_);
  if (!area) {
    hole_.reset();
  } else {
    // The goal is kept apart from hole_, which glides: the card is placed by the goal and so does
    // not chase a moving hole.
    holeGoal_ = *area;
    const float share = Clamp01(1 - std::exp(-HolePace * step));
    const auto near = [](float a, float b) { return std::abs(a - b) < 0.05f; };
    // At 60 frames a second the hole covers about 21 percent of the rest in each. A new hole, or
    // one within 0.05 on all four values, is set to the exact area, which ends the glide.
    if (hole_ && !(near(hole_->x, area->x) && near(hole_->y, area->y) && near(hole_->width, area->width) &&
                   near(hole_->height, area->height))) {
      hole_ = Rect{Lerp(hole_->x, area->x, share), Lerp(hole_->y, area->y, share),
                   Lerp(hole_->width, area->width, share), Lerp(hole_->height, area->height, share)};
    } else {
      hole_ = area;
    }
  }
  const bool dark = dimOn_ && (hole_ || placement_ == CoachPlacement::Center) && !GivesWay();
  const float wanted = dark ? dimLevel_ : 0, now = dim_->color().a;
  if (now != wanted) {
    // A straight fade of 3 per second, so a level of 0.6 takes 0.2 seconds. With reduced motion
    // the limit of 1 allows the whole change at once.
    const float most = QueltMotion::Reduced() ? 1 : DimPace * step;
    dim_->SetColor(dim_->color().WithAlpha(now + std::clamp(wanted - now, -most, most)));
  }
  for (const Image* part : {ring_.Get(), ripple_.Get(), glow_.Get()}) ShowPart(*part, hole_.has_value());
  if (hole_) {
    // First of these, because it sets padding_, by which the ring, the glow and the arrow are
    // placed.
    LookAround();
    const Rect padded = Grown(*hole_, padding_);
    dim_->SetHole(padded, Radius, Feather);
    PlaceRect(ring_->box(), padded, 4);
    PlaceRect(ripple_->box(), padded, 4);
    // 26 is the ring's 4 and the halo's falloff of 22, so the glow sets in where the ring runs.
    PlaceRect(glow_->box(), padded, 26);
    PlaceArrow();
  } else {
    dim_->ClearHole();
    ShowPart(*arrow_, false);
  }
  ApplyInput();
}

void QueltCoach::LookAround() {
  constexpr double Every = 0.4;  // seconds
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + Every;
  neighbours_.clear();
  // From the full padding it can only shrink, as it is itself the upper bound of the clamp.
  // Neighbours 9 and 7 away leave 7, if that lies between LeastPadding and HolePadding. Those that
  // overlap the target do not count.
  padding_ = HolePadding;
  const Canvas* canvas = !targets_.empty() && targets_[0] ? Canvas::Of(targets_[0]->node()) : nullptr;
  if (!canvas) return;
  const Matrix4 inside = root_->node().world().Inverse();
  const WindowGaps around(canvas->Root().node());
  for (const Rect& one : around.taken()) {
    const Vector3 low = inside.Point({one.x, one.y, 0}), high = inside.Point({one.right(), one.top(), 0});
    const Rect& near = neighbours_.emplace_back(low.x, low.y, high.x - low.x, high.y - low.y);
    const Vector2 gap = GapBetween(near, holeGoal_);
    if (const float apart = std::max(gap.x, gap.y); apart > 0)
      padding_ = std::clamp(apart, LeastPadding, padding_);  // the ring runs between them
  }
}

void QueltCoach::PlaceArrow() {
  constexpr float Pace = 7, Reach = 10;
  const CoachLayout layout{.screen = root_->rect()};
  const auto arrow =
      layout.PointAt(Grown(*hole_, padding_), CoachLayout::Around(cardGoal_, card_->size()), neighbours_);
  ShowPart(*arrow_, arrow.has_value());
  if (!arrow) return;
  // From 0 to 10 towards the hole and back in about 0.9 seconds. With ArrowGap at 12, at least 2
  // remain between them.
  const float bob =
      QueltMotion::Reduced() ? 0 : static_cast<float>(std::sin(Pace * Clock::RealTime()) * 0.5 + 0.5) * Reach;
  const float angle = arrow->angle * ToRadians;
  arrow_->SetAnchoredPosition(arrow->center + Vector2{std::cos(angle), std::sin(angle)} * bob);
  arrow_->node().SetLocalRotation(Quaternion::Around(Forward, arrow->angle));
}

// Phones have larger bars.
CoachLayout QueltCoach::LayoutHere() const {
  const Rect screen = root_->rect();
  if (!DeviceManager::IsMobile()) return {.screen = screen};
  const float larger = QueltPhoneSize::Of(*node().Get<Canvas>()), rim = QueltPhoneSize::IsPhone() ? 41 : 0;
  // Divided by the factor of the canvas, as the layout is in its units: on a phone with a factor
  // of 1.25, tools is 160 / 1.25 = 128. The rail below can only widen that.
  CoachLayout layout{.screen = screen, .top = 111 / larger, .tools = (119 + rim) / larger, .map = (251 + rim) / larger};
  constexpr float Gap = 12;
  Box* rail = TourTargets::FindUi("ToolRail");  // as wide as its words
  if (const auto area = rail ? AreaOf({Ref<Box>(*rail)}) : std::nullopt)
    layout.tools = std::max(layout.tools, area->right() - screen.x + Gap);
  return layout;
}

// It explains no part of the screen then: it gets its place as all do that lie there.
bool QueltCoach::StandsOverRoom() const {
  return placement_ == CoachPlacement::Top && targets_.empty() && avoid_.empty() && !EditMode::IsOn();
}

Vector2 QueltCoach::CardMiddle() const {
  // Reckoned from the local position, so it holds whatever anchors and pivot the card has at the
  // moment.
  const Vector2 middle = card_->rect().center();
  const Vector3 at = card_->node().localPosition();
  return Vector2{at.x, at.y} + middle;
}

void QueltCoach::AskForPlace(Vector2 fromTop, bool now) {
  if (fromTop_ && !now) fromTop = Nearer(*fromTop_, fromTop);
  if (fromTop_ == fromTop) return;
  fromTop_ = fromTop;
  ScreenPieces::Add(*card_, {.rank = ScreenRank::Task,
                             .spots = {{.corner = {0.5f, 1}, .inwards = fromTop, .aside = 600, .down = 300}}});
}

void QueltCoach::LeavePlace() {
  if (!fromTop_) return;
  fromTop_.reset();
  // Taken before the anchors and the pivot change, since those would shift it: the card then
  // glides on from where it stood.
  const Vector2 middle = CardMiddle();
  card_->SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition(middle);
  ScreenPieces::Add(*card_, {.rank = ScreenRank::Invitation});
}

void QueltCoach::PlaceCard(bool now) {
  const bool overRoom = StandsOverRoom();
  CoachLayout layout = LayoutHere();
  if (placement_ == CoachPlacement::Top && !overRoom)
    layout.top += QueltStandingNotice::Reach() / QueltPhoneSize::Of(*node().Get<Canvas>());
  std::optional<Rect> hole;
  if (hole_) hole = Grown(holeGoal_, padding_);
  // The width comes first, as it can change the height, and the places below depend on both.
  FitWidth(layout, hole);
  std::vector<Rect> avoid;
  for (const Ref<Box>& panel : avoid_) {
    if (const auto area = AreaOf({panel})) avoid.push_back(*area);
  }
  CoachLayout::Place place = layout.Card(card_->size(), hole, placement_, avoid);
  const auto covers = [card = CoachLayout::Around(place.center, card_->size())](const Rect& panel) {
    return Overlap(card, panel);
  };
  // Only a card that is not tied to a hole and is clear of the panels steps aside for the light
  // and for the learner's own back.
  if (place.caret == CoachLayout::Edge::None && std::ranges::none_of(avoid, covers)) {
    static std::vector<Rect> seen;  // its room serves the next frame
    seen = avoid;                   // the first of them counts most
    // Beside() drops areas from the end, so the own back yields first, then the light, then the
    // panels.
    for (const std::optional<Rect>& area : {LightArea(), OwnBackArea()}) {
      if (area) seen.push_back(*area);
    }
    if (!seen.empty())
      place.center.x = aside_ = layout.Beside(CoachLayout::Around(place.center, card_->size()), seen, aside_);
  }
  cardGoal_ = place.center;
  if (overRoom) {
    ShowPart(*caret_, false);
    return AskForPlace({place.center.x, layout.top}, now);
  }
  LeavePlace();
  const Vector2 at = card_->anchoredPosition();
  if (at != cardGoal_) card_->SetAnchoredPosition(now ? cardGoal_ : Nearer(at, cardGoal_));
  PlaceCaret(place.caret, hole.value_or(Rect{}));
}

// Beside a window that leaves little room, on tablets, it is narrower: people still use what stands there.
void QueltCoach::FitWidth(const CoachLayout& layout, const std::optional<Rect>& hole) {
  constexpr float Narrow = 300;
  if (hero_) return;
  const bool narrow = placement_ == CoachPlacement::Side && hole && layout.Covers(PlainWidth(), *hole);
  // With 354 free beside the hole the card becomes 354 wide; with 210 it stays at 300 and may lie
  // over the window.
  const float width = narrow ? std::max(Narrow, layout.RoomBeside(*hole)) : PlainWidth();
  if (card_->width() == width) return;
  card_->SetSize(0, width);
  ShowPart(*icon_, !narrow);
  ShowCounter(!narrow);
  Layout::Rebuild(*card_);
}

void QueltCoach::PlaceCaret(CoachLayout::Edge side, const Rect& hole) {
  using Edge = CoachLayout::Edge;
  constexpr float FromCorner = 28;
  // Arrow and caret point at the same thing, so the caret shows only while the arrow is hidden.
  const bool shown = side != Edge::None && !arrow_->node().active();
  ShowPart(*caret_, shown);
  if (!shown) return;
  const Vector2 half = card_->size() / 2, away = hole.center() - CardMiddle();
  // The caret stays 28 from the corners: on a card 400 wide, a hole 250 to the right puts it at
  // 172. For cards lower than 56 the zeros in the next line keep the bounds of the clamp in order,
  // and the caret sits halfway up.
  const float across = std::clamp(away.x, FromCorner - half.x, half.x - FromCorner);
  const float up = std::clamp(away.y, std::min(FromCorner - half.y, 0.0f), std::max(half.y - FromCorner, 0.0f));
  caret_->SetAnchoredPosition(side == Edge::Up     ? Vector2{across, half.y}
                              : side == Edge::Down ? Vector2{across, -half.y}
                              : side == Edge::Left ? Vector2{-half.x, up}
                                                   : Vector2{half.x, up});
}

// ---- what moves

void QueltCoach::Pulse(bool on) {
  // Both go back to rest first, whether the pulse is switched on or off: otherwise a ring stopped
  // halfway would stay enlarged.
  if (pulse_) pulse_->Stop();
  if (rippling_) rippling_->Stop();
  ring_->node().SetLocalScale(One);
  const Color accent = Accent(ColorRole::Accent);
  ripple_->SetColor(accent.WithAlpha(0));
  if (!on || QueltMotion::Reduced()) return;
  pulse_ = Tween::ScaleTo(*ring_, 1.035f, 0.6f).SetEase(Ease::InOutSine).Forever().InRealTime();
  constexpr float Grows = 1.1f, Rests = 0.35f;  // seconds
  rippling_ = Tween::Run(*ripple_, Grows + Rests,
                         [ripple = ripple_.Get(), accent] {
                           return [ripple, accent](float share) {
                             // A lap takes 1.45 seconds, and grown reaches 1 after 1.1 of them:
                             // the ripple is then 1.14 times as large and fully clear, and stays
                             // so until the lap ends.
                             const float grown = Eased(Ease::OutCubic, Clamp01(share * (Grows + Rests) / Grows));
                             ripple->node().SetLocalScale(One * (1 + 0.14f * grown));
                             ripple->SetColor(accent.WithAlpha(0.8f * (1 - grown)));
                           };
                         })
                  .SetEase(Ease::Linear)
                  .SetLaps(0, false)
                  .InRealTime();
}

void QueltCoach::Celebrate() {
  if (QueltMotion::Reduced()) return;
  Tween::PunchScale(progress_->fill(), {0, 0.6f, 0}, 0.35f, 6, 0.6f).InRealTime();
  if (!ring_->node().shown()) return;
  Tween::StopAll(*ring_);
  ring_->SetColor(Accent(ColorRole::Accent));
  Tween::ColorTo(*ring_, Accent(ColorRole::Success), 0.12f).SetLaps(2).InRealTime();
}

void QueltCoach::Confetti() {
  if (QueltMotion::Reduced()) return;
  constexpr int Pieces = 72;
  const Color colours[] = {Accent(ColorRole::Accent), Accent(ColorRole::Success), Accent(ColorRole::Warning),
                           {0.98f, 0.55f, 0.75f, 1},  {0.65f, 0.55f, 1, 1},       {1, 1, 1, 1}};
  // Static, so that the next burst goes on in the sequence and does not repeat the last one.
  static std::minstd_rand dice;
  const auto any = [](float from, float to) { return std::uniform_real_distribution(from, to)(dice); };
  const Vector2 start = CardMiddle() + Vector2{0, card_->height() / 2 - 40};
  for (int i = 0; i < Pieces; ++i) {
    Box& box = QueltUIFactory::Rect(*root_, "Confetti");
    Image& piece = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    const Color colour = colours[i % 6];
    piece.SetSprite(QueltSprites::Rounded(2)).SetMode(Image::Mode::Sliced).SetColor(colour);
    box.SetSize({any(14, 24), any(8, 13)}).SetAnchoredPosition(start);
    const float angle = any(20, 160) * ToRadians, away = 0.55f * any(380, 760), drop = any(380, 620),
                rise = any(0.45f, 0.65f), fall = any(1.4f, 2.1f), turn = any(0, 360), spin = any(-720, 720);
    const Vector2 way{std::cos(angle), std::sin(angle)};
    Tween::Run(box, rise + fall,
               [=, &box, &piece] {
                 return [=, &box, &piece](float share) {
                   // Rise and fall share one clock. With a rise of 0.5 and a fall of 1.5, a share
                   // of 0.25 is the turning point: the way out is complete and the fall begins,
                   // squared so that it gathers speed. From 55 percent of the fall on, the piece
                   // fades.
                   const float time = share * (rise + fall), falls = Clamp01((time - rise) / fall);
                   const float rises = Eased(Ease::OutQuad, Clamp01(time / rise)), down = falls * falls;
                   box.SetAnchoredPosition(start + way * (away * rises) + Vector2{80 * way.x, -drop} * down);
                   box.node().SetLocalRotation(Quaternion::Around(Forward, turn + spin * share));
                   piece.SetColor(colour.WithAlpha(1 - Clamp01((falls - 0.55f) / 0.45f)));
                 };
               })
        .SetEase(Ease::Linear)
        .InRealTime()
        .OnDone({&box, [&box] { Destroy(box.node()); }});
  }
}

}  // namespace Quelt::Tutorial
