/*
 * Runs the close look on a screen: a second camera takes over from the player's and circles the
 * thing. Show makes the view, and Open sets up the camera, the first orbit, the holds on input and
 * the buttons. Drags, keys and the reset change only wanted_; OnLateFrame eases now_ towards it,
 * and Move blends between the player's pose and that orbit by there_. Close starts the flight
 * back, after which the node is destroyed, and OnDestroy gives back what Open took.
 */
#include "app/activity/inspect/QueltInspectView.h"

#include "app/activity/cards/InfoCard.h"
#include "app/activity/inspect/QueltInspect.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/pointing/IdPicture.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/places/CloseViewBack.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/nodes/DrawnSurface.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LeastRadius = 0.05f, LeastDistance = 0.12f;  // metres
constexpr float FrontYaw = 75, NotchShare = 0.87f;
constexpr float Nothing = 0.01f;  // seconds that a flight takes for who prefers less motion

Only<QueltInspectView> view;

// Scales pixels to a screen 1080 high: at 2160 each counts half, so a drag across the same part of
// the screen turns equally far.
float PerScreenPixel() { return 1080 / std::max(Screen::Size().y, 1.0f); }
// The same angle between -180 and 180: 350 becomes -10.
float Shortest(float degrees) { return degrees - 360 * std::round(degrees / 360); }

// All of the screen: one finger or the left button turns, two fingers or another button move the view aside.
class QueltInspectSurface final : public Component,
                                  public DownHandler,
                                  public UpHandler,
                                  public DragHandler,
                                  public ScrollHandler {
 public:
  Ref<QueltInspectView> view;
  void OnPointerDown(PointerEvent& event) override { down_[event.id] = event.position; }
  void OnPointerUp(PointerEvent& event) override { down_.erase(event.id); }
  void OnPointerScroll(PointerEvent& event) override { view->Closer(std::clamp(event.scroll.y, -1.0f, 1.0f)); }
  void OnDisable() override { down_.clear(); }

  void OnDrag(PointerEvent& event) override {
    const auto own = down_.find(event.id);
    // With one pointer the position is still stored, so that a second finger finds a fresh one to
    // measure from.
    if (own == down_.end() || down_.size() < 2) {
      down_[event.id] = event.position;
      return event.button == PointerEvent::Left ? view->Turn(event.delta) : view->Slide(event.delta);
    }
    constexpr float Least = 4;  // pixels
    const Vector2 before = std::exchange(own->second, event.position);
    const auto other = std::ranges::find_if(down_, [&](const auto& one) { return one.first != event.id; });
    const float was = Distance(before, other->second), is = Distance(event.position, other->second);
    // Closer multiplies the distance by NotchShare for each notch, so this logarithm makes it
    // change by was / is. Fingers going from 100 to 200 pixels apart give about 5 notches, which
    // halves the distance. Least keeps tiny gaps out of the division.
    if (was > Least && is > Least) view->Closer(std::log(is / was) / -std::log(NotchShare));
    // Each finger reports its own move, so each adds half: two fingers that both go 10 pixels
    // slide the view by 10.
    view->Slide((event.position - before) / 2);  // as their middle moves
  }

 private:
  static float Distance(Vector2 a, Vector2 b) { return (a - b).Length(); }
  std::map<int, Vector2> down_;
};

}  // namespace

bool QueltInspectView::IsOpen() { return static_cast<bool>(view); }
QueltInspect* QueltInspectView::Showing() { return view ? view->thing_.Get() : nullptr; }

bool QueltInspectView::Show(QueltInspect& thing, bool trying) {
  if (!QueltViewer::Camera()) return false;
  // The old view has to be gone at once: its OnDestroy switches the player's camera on again, and
  // Open then notes whether that camera is on.
  if (view) DestroyNow(view->node());
  view = Scenes::Kept().Add("QueltInspectView").Add<QueltInspectView>();
  return view->Open(thing, trying);
}

void QueltInspectView::Close(bool now) {
  if (!view) return;
  if (now) return DestroyNow(view->node());
  // A second call doesn't disturb the flight back, but one with now set still ends it above.
  if (std::exchange(view->leaving_, true)) return;
  if (view->canvas_) view->canvas_->SetEnabled(false);
}

bool QueltInspectView::Open(QueltInspect& thing, bool trying) {
  thing_ = thing;
  trying_ = trying;
  player_ = QueltViewer::Camera();
  openedAt_ = Clock::RealTime();
  eye_ = Scenes::Kept().Add("QueltInspectCamera").Add<Camera>([this](Camera& eye) {
    eye.CopyFrom(*player_);
    eye.ownProjection.reset();  // a quiz that has just closed may still hold the picture aside
  });
  // Frame and Slide reckon with the field of view, so the eye doesn't stay flat even if the
  // player's camera is.
  if (eye_->flat) {
    eye_->flat = false;
    eye_->clear = Camera::Clear::Sky;
    eye_->drawsShadows = true;
  }
  eye_->node().SetLocalPose(player_->node().position(), player_->node().rotation(), One);
  // Noted before it is switched off; OnDestroy switches on only a camera that was on.
  playerSaw_ = player_->enabled();
  player_->SetEnabled(false);
  // Needs eye_ and player_, as it reads the field of view and the player's place and sets the near
  // plane.
  Frame();
  body_->emplace();
  if (trying) noMarks_->emplace();
  QueltMoveLock::Hold(this, true);
  // Asked before Hold, which may change the answer.
  turned_ = !QueltPointerMode::IsCursorFree();
  QueltPointerMode::Hold(this);
  quiet_->emplace(UI::ScreenPlaces::AllOfPlay);
  Build();
  return true;
}

// Everything as before, however the view ends: by its button, by a script, because the thing was deleted, because
// somebody begins to edit, or because the room is left.
void QueltInspectView::OnDestroy() {
  if (eye_) Destroy(eye_->node());
  if (canvas_) Destroy(canvas_->node());
  if (player_ && playerSaw_) player_->SetEnabled(true);
  InTheWay::Leave();
  QueltMoveLock::Drop(this);
  QueltPointerMode::Drop(this);
  // Comes after Drop, or this view's own hold would still count. The mouse is captured again only
  // if it was before, nobody else holds it and nobody edits.
  if (turned_ && QueltPointerMode::Instance() && !QueltPointerMode::IsHeld() && !EditMode::IsOn())
    QueltPointerMode::Capture();
}

// ---- where it looks from

void QueltInspectView::Frame() {
  const Bounds seen = ElementReach::Seen(thing_->node());
  centre_ = seen.center();
  // Half the diagonal of the box, so the thing stays inside this ball however the camera circles
  // it. A cube with sides of 1 m gives 0.87.
  radius_ = std::max(seen.size().Length() / 2, LeastRadius);
  const float high = std::clamp(eye_->fieldOfView, 10.0f, 120.0f) / 2 * ToRadians;
  const Vector2 screen = Screen::Size();
  // Half the angle across, from half the angle upwards and the shape of the screen. On an upright
  // phone it is the smaller one and decides the distance.
  const float wide = std::atan(std::tan(high) * std::max(screen.x / std::max(screen.y, 1.0f), 0.2f));
  // At this distance the ball just touches the edge of the view, plus 8 percent of air. With a
  // radius of 0.5 m and half an angle of 30 degrees that is 0.5 / 0.5 * 1.08 = 1.08 m.
  const float fitted = radius_ / std::sin(std::min(high, wide)) * 1.08f;
  furthest_ = fitted * 2.4f;
  nearest_ = std::max(fitted * 0.3f, LeastDistance);
  // The inner max keeps the upper bound from falling below the lower one, which clamp doesn't
  // allow.
  usualNear_ = std::clamp(nearest_ * 0.05f, 0.005f, std::max(0.005f, player_->near));
  eye_->near = usualNear_;

  const Vector3 way = centre_ - player_->node().position();
  // The orbit starts on the side where the player stands. Within a centimetre of the centre there
  // is no usable direction, so their own view counts.
  const Vector3 angles = Quaternion::Looking(way.Length() < 0.01f ? player_->node().forward() : way).ToEuler();
  // From a little above, or one sees only the thing's edge.
  float pitch = std::clamp(Shortest(angles.x), -10.0f, 35.0f);
  // Flat views are lifted: 0 becomes 7.2 and -10 becomes 3.2.
  if (pitch < 8) pitch = pitch * 0.4f + 7.2f;
  first_ = now_ = wanted_ = {.yaw = angles.y, .pitch = pitch, .distance = fitted};
}

void QueltInspectView::Turn(Vector2 pixels) {
  if (!MayMove()) return;
  wanted_.yaw += pixels.x * TurnPerPixel * PerScreenPixel();
  wanted_.pitch -= pixels.y * TurnPerPixel * PerScreenPixel();
  const std::string& turn = thing_->block().turn;
  if (turn == InspectBlock::Around) {
    // Around turns only sideways, so the pitch stays that of the first view.
    wanted_.pitch = first_.pitch;
  } else if (turn == InspectBlock::Front) {
    // Measured from the first view: with a first yaw of 10, a wanted 100 is cut to 85.
    wanted_.yaw = first_.yaw + std::clamp(Shortest(wanted_.yaw - first_.yaw), -FrontYaw, FrontYaw);
    wanted_.pitch = std::clamp(wanted_.pitch, -30.0f, 60.0f);
  } else {
    // Stops short of straight up and down, where yaw would only spin the picture.
    wanted_.pitch = std::clamp(wanted_.pitch, -80.0f, 85.0f);
  }
}

void QueltInspectView::Closer(float notches) {
  if (!MayMove() || !thing_->block().zoom) return;
  // Positive notches come nearer: two of them at 1 m give 0.87 * 0.87, about 0.76 m. Negative ones
  // go away.
  wanted_.distance = std::clamp(wanted_.distance * std::pow(NotchShare, notches), nearest_, furthest_);
}

void QueltInspectView::Slide(Vector2 pixels) {
  if (!MayMove() || !thing_->block().zoom) return;
  // The height of the view at the orbit's distance, shared out over the pixels, so that the thing
  // keeps pace with the pointer. At 1.08 m and 60 degrees on 1080 pixels one is about 1.15 mm.
  const float metres =
      now_.distance * 2 * std::tan(eye_->fieldOfView / 2 * ToRadians) / std::max(Screen::Size().y, 1.0f);
  const float most = 0.9f * radius_;
  wanted_.slide = wanted_.slide - pixels * metres;
  // Shortens the slide but keeps its direction, so the middle of the view stays within the ball
  // around the thing.
  if (const float length = wanted_.slide.Length(); length > most) wanted_.slide = wanted_.slide * (most / length);
}

// ---- each frame

void QueltInspectView::Keys() {
  constexpr double Calm = 0.2;  // seconds: the key that opened it doesn't close it
  constexpr float DegreesASecond = 90, NotchesASecond = 4;
  const bool asked = UI::QueltPopup::IsOpen(), reads = InfoCard::IsOpen();
  if (asked || reads) return;
  if (Keyboard::WentDown(Key::Escape) && Clock::RealTime() > openedAt_ + Calm) {
    // Taken, so that the same press doesn't close something else as well.
    Keyboard::Take(Key::Escape);
    return Close();
  }
  // While somebody types in the editor, arrows, plus and minus belong to the text. Escape has been
  // handled before this.
  if (trying_ && EditMode::IsOn() && Editing::EditTypingFocus::Active()) return;
  const auto held = [](Key one, Key other) {
    return static_cast<float>(Keyboard::Held(one)) - static_cast<float>(Keyboard::Held(other));
  };
  const float step = static_cast<float>(Clock::RealDelta());
  const Vector2 turn{held(Key::Right, Key::Left), held(Key::Down, Key::Up)};
  // Turn expects pixels, so its factor is divided out here; what remains is 90 degrees a second on
  // any screen.
  if (turn != Vector2{}) Turn(turn * (DegreesASecond * step / (TurnPerPixel * PerScreenPixel())));
  const float closer = std::clamp(held(Key::Equals, Key::Minus) + held(Key::PadPlus, Key::PadMinus), -1.0f, 1.0f);
  if (closer != 0) Closer(closer * NotchesASecond * step);
}

void QueltInspectView::OnLateFrame() {
  // Ends without a flight, since the thing or a camera it would need may be gone.
  if (!thing_ || !player_ || !eye_ || (EditMode::IsOn() && !trying_)) return Destroy(node());
  if (!leaving_) Keys();
  const float step = static_cast<float>(Clock::RealDelta());
  // The share depends on the time passed, so the easing is alike at any frame rate: one step of
  // 1/60 s covers about 21 percent, as do two of 1/120 s.
  const float share = 1 - std::exp(-14 * step);
  // Goes the short way round, so a reset after several full turns doesn't unwind them.
  now_.yaw += share * Shortest(wanted_.yaw - now_.yaw);
  now_.pitch = Lerp(now_.pitch, wanted_.pitch, share);
  now_.distance = Lerp(now_.distance, wanted_.distance, share);
  now_.slide = now_.slide + (wanted_.slide - now_.slide) * share;
  const float flight = UI::QueltMotion::Reduced() ? Nothing : EnterSeconds;
  // Leaving runs the same value backwards, so closing halfway flies back from there. The flight
  // time is never 0, as it divides here.
  there_ = Clamp01(there_ + (leaving_ ? -step : step) / flight);
  if (leaving_ && there_ <= 0) return Destroy(node());
  Move(there_ * there_ * (3 - 2 * there_));
  // Comes after Move, because it measures from the eye's new place.
  ClearWay();
  if (there_ >= 1) InTheWay::Clear(*eye_, thing_->node(), [this] { return SeenPlaces(); });
}

void QueltInspectView::Move(float share) {
  const Node& from = player_->node();
  const Quaternion turned = Quaternion::Euler({now_.pitch, now_.yaw, 0});
  // Steps back from the centre by the distance and aside by the slide, both along the camera's own
  // axes.
  const Vector3 there = centre_ + turned * Vector3{now_.slide.x, now_.slide.y, -now_.distance};
  eye_->node().SetLocalPose(Lerp(from.position(), there, share), Slerp(from.rotation(), turned, share), One);
}

// Where the picture shows the thing, or would without what stands before it.
std::vector<Vector3> QueltInspectView::SeenPlaces() const {
  constexpr int Across = 10, High = 6;
  constexpr float Far = 100;  // metres
  const Node& thing = thing_->node();
  const Bounds around = ElementReach::Seen(thing);
  const bool isDrawn = DrawnSurface::Ready(thing) && DrawnSurface::Any(thing);
  const Rect picture = eye_->Area();
  std::vector<Vector3> places;
  for (int i = 0; i < Across * High; ++i) {
    // The middle of one of 60 cells: i = 13 is column 3 in row 1, so 0.35 across and 0.25 in
    // height.
    const Vector2 share{(static_cast<float>(i % Across) + 0.5f) / Across,
                        (static_cast<float>(i / Across) + 0.5f) / High};
    const Ray ray = eye_->Through({picture.x + share.x * picture.width, picture.y + share.y * picture.height});
    // Until the drawn surface can be asked, the box stands in for it. Rays that miss the surface
    // give -1 and are left out below.
    const float away = isDrawn ? DrawnSurface::DistanceTo(thing, ray, Far).value_or(-1) : EntryInto(around, ray);
    if (away > 0) places.push_back(ray.At(away));
  }
  return places;
}

// Things hang on walls and stand behind them. Where a wall hides the thing, all that lies before it is left out of the
// picture.
void QueltInspectView::ClearWay() {
  constexpr double Every = 0.1;  // seconds
  constexpr float Margin = 0.01f, Inside = 0.7f;
  const Bounds seen = ElementReach::Seen(thing_->node());
  const Node& eye = eye_->node();
  // The lines of sight are tested ten times a second and covered_ keeps the result; the near plane
  // is set anew each frame, as the eye moves.
  if (Clock::RealTime() >= nextWay_) {
    nextWay_ = Clock::RealTime() + Every;
    const Vector3 half = seen.size() / 2 * Inside, middle = seen.center();
    int hidden = 0;
    static constexpr Vector3 Ways[]{{0, 0, 0}, {1, 1, 1}, {-1, 1, -1}, {1, -1, -1}, {-1, -1, 1}};
    // Tests the centre and four corners of a box shrunk to 0.7. Two blocked lines of the five
    // count as covered, so a single one isn't enough.
    for (const Vector3 way : Ways) hidden += !QueltSight::Line(eye.position(), middle + way * half, &thing_->node());
    covered_ = there_ >= 1 && hidden >= 2;
  }
  float before = std::numeric_limits<float>::max();
  for (int corner = 0; corner < 8; ++corner) {
    // The three bits of the number pick the corner: 5 is the largest x, the smallest y and the
    // largest z.
    const Vector3 point{corner & 1 ? seen.max.x : seen.min.x, corner & 2 ? seen.max.y : seen.min.y,
                        corner & 4 ? seen.max.z : seen.min.z};
    before = std::min(before, Dot(point - eye.position(), eye.forward()));
  }
  // The near plane goes 1 cm before the nearest corner, cutting away what lies in front, but never
  // closer than usual, even when the eye is inside the box.
  eye_->near = covered_ ? std::max(before - Margin, usualNear_) : usualNear_;
}

// ---- what stands over it

void QueltInspectView::Build() {
  // One above the level that quiet_ was given, so that this canvas stands over it.
  canvas_ = CreatorUI::Canvas("QueltInspectUi", UI::ScreenPlaces::AllOfPlay + 1);
  UI::QueltFingerSize::On(*canvas_);
  Node& root = canvas_->node();
  Box& surface = Factory::Rect(root, "Surface");
  Factory::Stretch(surface);
  surface.node().Add<Image>([](Image& all) { all.SetColor({0, 0, 0, 0}); });
  surface.node().Add<QueltInspectSurface>([this](QueltInspectSurface& made) { made.view = *this; });

  const auto plate = [&](const char* name, float y, float from, const Padding& padding, float spacing) -> Image& {
    Image& made = Factory::Panel(root, name, ColorRole::Surface, 22);
    PlayPaper::Under(made.node());
    // Anchor and pivot share y, so 1 hangs the plate from the top edge and 0 stands it on the
    // bottom one.
    made.box().SetAnchors({0.5f, y}).SetPivot({0.5f, y}).SetAnchoredPosition({0, from});
    if (DeviceManager::IsMobile()) made.node().SetLocalScale(One * 1.35f);  // letters as large as those of the bars
    Factory::Row(made, spacing, padding, Align::MiddleCenter);
    made.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
    return made;
  };
  Image& title = plate("Title", 1, -28, {18, 22, 10, 10}, 10);
  // The title and its parts take no pointer, so a drag that starts there isn't caught by them.
  title.pointerTarget = false;
  CreatorUI::Icon(title, "zoom_in", 26, ColorRole::TextSecondary).pointerTarget = false;
  ::Label& words = CreatorUI::Words(title, thing_->Title(), TextRole::BodyStrong);
  words.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis).pointerTarget = false;
  // As wide as the words up to 620; longer titles end in an ellipsis.
  Factory::Size(words, std::min(words.Preferred(2000).x + 4, 620.0f), 30);

  Image& bar = plate("Bar", 0, 36, {20, 14, 10, 10}, 12);
  CreatorUI::PlainEdge(bar);
  const std::string hint = std::string(DeviceManager::IsMobile() ? "inspect.hint.touch" : "inspect.hint.mouse") +
                           (thing_->block().zoom ? "" : ".nozoom");
  ::Label& keys = CreatorUI::Label(bar, hint, TextRole::BodySmall, ColorRole::TextSecondary);
  keys.SetWrap(false).pointerTarget = false;
  const auto button = [&](const char* key, const char* icon, ButtonVariant variant, const Action<>& press) {
    CreatorUI::Button(bar, key, variant, icon, press, ControlSize::Small, std::string(key) + ".tip");
  };
  button("inspect.reset", "restart_alt", ButtonVariant::Secondary, {this, &QueltInspectView::ResetView});
  // There is more to find out: that comes first.
  const QueltInfo* card = thing_->Info();
  // The button appears only for a card that can be read now, and stands out as long as the card
  // has no clue.
  const bool reads = card && !card->DoneWith() && !card->WaitsForSearch(), isNew = reads && !card->HasClue();
  if (reads)
    button("inspect.about", "info", isNew ? ButtonVariant::Primary : ButtonVariant::Secondary,
           {this, [this] {
              // Asked again at the press, as the thing or its card may have gone since the button
              // was made.
              if (thing_ && thing_->Info()) thing_->Info()->Open();
            }});
  CloseViewBack::AddTo(root, "inspect.close", {this, [] { Close(); }}, "inspect.close.tip");
}

}  // namespace Quelt::Creator
