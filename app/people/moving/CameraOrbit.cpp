#include "app/people/moving/CameraOrbit.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltTouchFingers.h"
#include "app/people/moving/Shoulder.h"
#include "app/people/moving/TalkView.h"
#include "engine/input/Cursor.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Screen.h"

using Quelt::Editing::EditTypingFocus;

namespace {

PerRun<std::vector<Ref<CameraOrbit>>> live;

// The nearest of those who talk with the person here, and until when the camera makes room for them.
struct Talker {
  Vector3 face;
  double until = 0;
};
PerRun<Talker> talker;

// How far it stands beside who sits before a wall, and how much room has to be missing behind them for that, in metres.
constexpr float BesideSitter = 1.4f, MissingBehind = 0.5f;

bool OverInterface() {
  Mouse* mouse = Mouse::Current();
  return mouse && EventSystem::Current() && Hits::First(mouse->position());
}

// Labels and boards that stand in the room don't keep anybody from looking around.
bool OverWindow(Vector2 point) {
  std::vector<Hit> hits;
  if (EventSystem::Current()) Hits::All(point, hits);
  return std::ranges::any_of(hits, [](const Hit& hit) {
    const Canvas* canvas = Canvas::Of(*hit.node);
    return canvas && canvas->Root().kind() != Canvas::Kind::World;
  });
}

// It passes through lamps, but isn't to stand in one. Rather not behind somebody who sits beside them, either.
float RoomFor(Vector3 eye, Vector3 way) {
  constexpr float Shade = 0.4f;  // metres: of a lamp, above its body
  std::array<Physics::Hit, 16> hits;
  const size_t count = Physics::SweepBallAll(eye - Up * Shade, CameraOrbit::EyeRadius, way, hits, BesideSitter,
                                             {Physics::Filter::All, Physics::Filter::Pass});
  float room = BesideSitter;
  for (const Physics::Hit& hit : std::span(hits).first(count)) {
    if (hit.distance > 0 && !hit.collider->node().Above<PlayerNetworkSetup>()) room = std::min(room, hit.distance);
  }
  constexpr float Near = 1.6f, ForAPerson = 0.3f;  // metres
  for (const Node* one : PeopleBefore::All()) {
    const Vector3 there = PeopleBefore::BodyNear(*one, eye) - eye;
    if (Dot(there, way) > 0 && there.Length() < Near) return room - ForAPerson;
  }
  return room;
}

// Degrees, until they are at the edge of the picture.
float TurnToSitter(Vector3 eye, float heading) {
  constexpr float Hips = 0.3f, AtEdge = 33;  // metres behind their feet; degrees from its middle
  const Node& own = PlayerNetworkSetup::Instance->node();
  const Vector3 way = own.position() - own.forward() * Hips - eye;
  const float aside = WrapDegrees(std::atan2(way.x, way.z) * ToDegrees - heading);
  return std::copysign(std::max(std::abs(aside) - AtEdge, 0.0f), aside);
}

}  // namespace

CameraOrbit* CameraOrbit::Current() {
  Camera* main = Camera::Main();
  auto* own = main ? main->node().Get<CameraOrbit>() : nullptr;
  if (own && own->ActiveAndEnabled()) return own;
  for (const Ref<CameraOrbit>& orbit : live.Get()) {  // in the first person another one has the view
    if (orbit && orbit->ActiveAndEnabled()) return orbit.Get();
  }
  return own;
}

std::vector<CameraOrbit*> CameraOrbit::Live() {
  std::vector<CameraOrbit*> all;
  for (const auto& orbit : live.Get()) {
    if (orbit) all.push_back(orbit.Get());
  }
  return all;
}

// ---- beginning and ending

void CameraOrbit::OnCreate() {
  live->push_back(Ref<CameraOrbit>(this));
  view_ = Ref<Camera>(node().Get<Camera>());
}

void CameraOrbit::OnDestroy() {
  std::erase_if(live.Get(), [&](const auto& orbit) { return !orbit || orbit == this; });
}

void CameraOrbit::Begin() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if (initRotX && player) xDeg = player->node().rotation().ToEuler().y;
  if (initRotY) yDeg = *initRotY;
}

void CameraOrbit::OnEnable() { Begin(); }

void CameraOrbit::OnStart() {
  Vector3 turned = node().rotation().ToEuler();
  xDeg = turned.y;
  if (allowMouseInputY) yDeg = WrapDegrees(turned.x);
  current_ = desired_ = distance;
  over_ = overHead;
  RotateBehindTarget();
  Begin();
}

void CameraOrbit::OnDisable() {
  HideOwnBody(false);
  others_->Show();
  InTheWay::Leave();
  KeepNear(false);
  StopDrag();
}

void CameraOrbit::KeepInSight(Vector3 face) {
  constexpr double Stays = 2;  // seconds: between two sentences, the view stays calm
  const auto* own = PlayerNetworkSetup::Instance.Get();
  const double now = Clock::Time();
  const auto away = [&](Vector3 place) { return Distance(own->node().position(), place); };
  if (own && (now >= talker->until || away(face) <= away(talker->face) + 0.1f)) talker = Talker{face, now + Stays};
}

// ---- turning

float CameraOrbit::ClampAngle(float angle, float min, float max) {
  if (angle < -360) angle += 360;
  if (angle > 360) angle -= 360;
  return std::clamp(angle, min, max);
}

void CameraOrbit::RotateBehindTarget() {
  if (!target) return;
  float now = node().rotation().ToEuler().y;
  xDeg = now + WrapDegrees(target->rotation().ToEuler().y - now) * Clamp01(rotationDampening * Clock::Delta());
}

void CameraOrbit::Turn(float across, float up) {
  if (allowMouseInputX)
    xDeg += across;
  else
    RotateBehindTarget();
  if (allowMouseInputY) yDeg -= up;
}

void CameraOrbit::TurnByInput() {
  if (EditTypingFocus::Active()) return StopDrag();
  if (DeviceManager::IsMobile()) return TurnByTouch();
  bool free = QueltPointerMode::FreeCursor(), turns;
  if (DeviceManager::IsDesktop()) {
    turns = free ? DragsFromRoom() : !QueltPointerMode::IsCursorFree();
  } else {
    turns = Mouse::Current() && Mouse::Current()->Held();
  }
  if (!turns || (!free && EventSystem::Selected())) return;
  Vector2 by = Mouse::Look() * QueltPointerMode::MouseSpeed() * 0.02f;
  Turn(by.x * xSpeed, by.y * ySpeed);
}

void CameraOrbit::TurnByTouch() {
  if (joystick && joystick->ActiveAndEnabled() && joystick->isSelected) {
    float gain = mobileJoySitckMultiplier * 0.02f;
    Turn(joystick->Horizontal * xSpeed * gain, joystick->Vertical * ySpeed * gain);
  }
  if (auto drag = QueltTouchFingers::Drag()) {
    float degrees = touchDegreesPerInch / (Screen::Dpi() > 1 ? Screen::Dpi() : 160);
    Turn(drag->x * degrees, drag->y * degrees * 0.75f);
  }
}

// With the right button, begun where no window lies. The cursor is gone meanwhile and comes back where it was.
bool CameraOrbit::DragsFromRoom() {
  Mouse* mouse = Mouse::Current();
  if (!mouse) return false;
  if (mouse->WentDown(Mouse::RightButton)) {
    // While somebody looks at a thing from all sides, that turns the camera.
    const bool ours = !EditMode::IsOn() || !QueltMoveLock::Held();
    dragFromRoom_ = ours && !QueltPointerMode::IsHeld() && !OverWindow(mouse->position());
  }
  if (!mouse->Held(Mouse::RightButton) || QueltPointerMode::IsHeld()) StopDrag();
  if (dragFromRoom_ && !cursorHidden_ && std::abs(Mouse::Look().x) + std::abs(Mouse::Look().y) > 0.01f) {
    cursorHidden_ = true;
    Cursor::SetVisible(false);
    Cursor::SetLocked(true);
  }
  if (cursorHidden_) QueltPointerMode::MarkTurning();
  return dragFromRoom_;
}

void CameraOrbit::StopDrag() {
  dragFromRoom_ = false;
  if (!std::exchange(cursorHidden_, false)) return;
  Cursor::SetLocked(false);
  Cursor::SetVisible(true);
}

// ---- near and far

bool CameraOrbit::WheelBelongsToInterface() { return !Cursor::Locked() && OverInterface(); }

float CameraOrbit::Wheel() {
  const float turned = Mouse::Wheel();
  return turned == 0 || (*WheelTaken)() || WheelBelongsToInterface() ? 0 : turned;
}

void CameraOrbit::Zoom() {
  float by = 0;
  if (DeviceManager::IsMobile()) {
    if (auto pinch = QueltTouchFingers::PinchNow()) by = (pinch->apart - pinch->before) * mobileZoomMultiplier;
  } else {
    by = Wheel();
  }
  if (QueltMoveLock::Held()) by = 0;
  if (auto* controls = PCPlayerUiManager::Instance.Get()) by += std::exchange(controls->zoomValue, 0);
  constexpr float Each = 1 / 60.0f;  // a notch comes as close on a slow machine as on a quick one
  SetDesiredDistance(desired_ - by * Each * zoomRate * std::abs(desired_));
}

uint32_t CameraOrbit::Walls() const {
  static const uint32_t always = Layers::Mask({"Grabbable", "Default"});
  static const uint32_t never = Layers::Mask({"Player", "LocalAvatarHead", "LocalAvatarBody", "Hand", "HandPlayer",
                                              "InHAnd", "Grabbing", "UI", "Map", "NotInMap", "Ignore Raycast"});
  return (collisionLayers | always) & ~never;
}

float CameraOrbit::ClearDistance(Vector3 from, Vector3 direction, float wanted, float radius, float smallest) const {
  std::array<Physics::Hit, 16> hits;
  size_t count =
      Physics::SweepBallAll(from, radius, direction, hits, wanted + radius, {Walls(), Physics::Filter::Pass});
  for (const Physics::Hit& hit : std::span(hits).first(count)) {
    bool blocks =
        hit.collider && hit.distance > 0 && hit.distance < wanted && !hit.collider->node().Above<PlayerNetworkSetup>();
    if (blocks && hit.collider->bounds().size().Length() >= smallest) wanted = hit.distance;
  }
  return wanted;
}

// Obstacles that touch the camera from the start, like a low ceiling, don't stop it: a smaller ball still meets them.
// Right behind who sits, that one is enough.
float CameraOrbit::ClearForCamera(Vector3 head, Vector3 direction, float wanted) const {
  constexpr float RightBehind = 1.1f;  // metres
  const float small = ClearDistance(head, direction, wanted, EyeRadius, SmallestBlocker);
  const float usual = ClearDistance(head, direction, small, CameraRadius, SmallestBlocker);
  return sits ? std::max(usual, std::min(small, RightBehind)) : usual;
}

// Under a ceiling it stays below. With a wall behind, it comes close and looks down past one's own head.
float CameraOrbit::Rise(Vector3 eye) {
  constexpr float MoreFromNear = 0.7f, Near = 1.1f, Far = 2;  // metres, but the first
  const auto* own = PlayerNetworkSetup::Instance.Get();
  const float near = own && target->IsBelow(own->node()) ? 1 - Clamp01((current_ - Near) / (Far - Near)) : 0;
  const float more = sits ? 1 - near : 1 + MoreFromNear * near;  // who sits would be below the picture
  const float wanted = overHead * Clamp01((current_ - HideOwnBodyUnder) * 3) * more;
  const float room = collisionLayers && wanted > 0 ? ClearForCamera(eye, Up, wanted) : wanted;
  return over_ = std::min(over_ + (wanted - over_) * Clamp01(Clock::Delta() * zoomDampening), room);
}

// As far as a wall keeps it from seeing who sits from behind. It stays on its side until the other has clearly more
// room.
float CameraOrbit::Beside(Vector3 eye, Vector3 right) {
  constexpr float Least = 0.01f, ClearlyMore = 0.25f;  // metres
  const auto* own = PlayerNetworkSetup::Instance.Get();
  if (!own) return beside_ = 0;
  const bool isCramped = sits && target->IsBelow(own->node());
  const float missing = isCramped ? Clamp01((std::min(desired_, WholeBodyFrom) - current_) / MissingBehind) : 0;
  const float favour = beside_ == 0 ? 0 : std::copysign(ClearlyMore, beside_);
  const bool isAtRight = missing == 0 || RoomFor(eye, right) + favour >= RoomFor(eye, -right);
  const float wanted = (isAtRight ? missing : -missing) * BesideSitter;
  beside_ += (wanted - beside_) * Clamp01(Clock::Delta() * zoomDampening / 2);
  if (missing == 0 && std::abs(beside_) < Least) beside_ = 0;
  return beside_;
}

// Between walls there is less room for it.
float CameraOrbit::StepAside(Vector3 eye, Vector3 right) {
  const float share = std::min(current_ / distance, 1.0f);  // from near, one stands at the same place in the picture
  const float whole =
      Clock::Time() < talker->until ? AsideToSee(talker->face, eye, right) : share * Shoulder::Aside(*this, eye, right);
  const float behind = whole * Clamp01((current_ - HideOwnBodyUnder) / (WholeBodyFrom - HideOwnBodyUnder));
  const float beside = Beside(eye, right), wanted = beside + behind * (1 - std::abs(beside) / BesideSitter);
  // Calmly, from shoulder to shoulder; but it soon comes to rest, since people already aim at things.
  constexpr float Calm = 0.7f, Slowest = 0.3f;  // metres a second
  const float rest = std::abs(wanted - aside_);
  const float step = std::max(rest * Clamp01(Clock::Delta() * zoomDampening * Calm), Slowest * Clock::Delta());
  aside_ += std::clamp(wanted - aside_, -step, step);
  if (collisionLayers && aside_ != 0)
    aside_ = std::copysign(ClearForCamera(eye, aside_ > 0 ? right : -right, std::abs(aside_)), aside_);
  return aside_;
}

Vector2 CameraOrbit::AnglesTo(Vector3 point) const {
  const Vector3 way = point - HeadPoint(), angles = Quaternion::Looking(way).ToEuler();
  const float share = aside_ / std::max(std::hypot(way.x, way.z), 0.01f);
  return {angles.y - std::asin(std::clamp(share, -1.0f, 1.0f)) * ToDegrees, WrapDegrees(angles.x)};
}

// As far as one's own head, which is right before the eye, no longer covers that face, and little of their body; over
// the nearer shoulder.
float CameraOrbit::AsideToSee(Vector3 face, Vector3 eye, Vector3 right) const {
  constexpr float OwnHalf = 0.24f, TheirHalf = 0.18f, Behind = 0.4f, Far = 5, Most = 1.2f, Above = 0.42f;  // metres
  const Vector3 ahead = Cross(right, Up), there = face - eye;
  const float away = Dot(there, ahead), across = Dot(there, right) / std::max(away, Behind);
  if (away < current_ + Behind || away > current_ + Far) return aside;
  const float passes = eye.y + there.y * current_ / away - target->position().y - targetHeight;
  if (passes > Above) return aside;  // one sees them over it
  const float gain = 1 / current_ - 1 / away, covered = OwnHalf / current_ + TheirHalf / away;
  const float left = (-covered - across) / gain, over = (covered - across) / gain;
  if (aside <= left || aside >= over) return aside;
  return aside_ - left < over - aside_ ? std::max(left, -Most) : std::min(over, Most);
}

// Between walls, one's own head may stay before the face of who talks, however far the camera steps aside.
bool CameraOrbit::HidesTalker(Vector3 eye) {
  constexpr float Head = 0.16f, Slack = 0.06f;  // metres
  constexpr double Settles = 0.8;               // seconds: the camera still steps aside
  const double now = Clock::Time();
  const Vector3 way = talker->face - eye, head = target->position() + Up * targetHeight - eye;
  const float away = way.Length(), along = Dot(head, way) / std::max(away, 0.01f);
  const float beside = std::sqrt(std::max(head.LengthSquared() - along * along, 0.0f));
  const bool isHidden = now - talkerSeenAt_ > Settles;
  if (now >= talker->until || along > away || beside > Head + (isHidden ? Slack : 0)) talkerSeenAt_ = now;
  return now - talkerSeenAt_ > Settles;
}

void CameraOrbit::OnLateFrame() {
  if (view_ && !view_->enabled()) {  // who stood before it is there for another camera, such as that of a film
    others_->Show();
    if (auto* own = PlayerNetworkSetup::Instance.Get()) OwnBodyFade::Undo(own->node());
  }
  PlayerMovement* player = PlayerMovement::Instance();
  if (!player || !player->canRotate || QueltMoveLock::LookHeld() || !target) return;
  const Vector2 before{xDeg, yDeg};
  TurnByInput();
  const bool isTurned = Vector2{xDeg, yDeg} != before;
  yDeg = ClampAngle(yDeg, yMinLimit, yMaxLimit);
  xDeg = ClampAngle(xDeg, xMinLimit, xMaxLimit);
  Quaternion turned = Quaternion::Euler({yDeg, xDeg, 0});
  Zoom();

  Vector3 head = target->position() + Up * targetHeight, ahead = turned * Forward;
  float clear = collisionLayers ? ClearForCamera(head, -ahead, desired_) : desired_;
  bool blocked = clear < desired_;
  float goal = blocked ? std::max(clear - (sits ? 0 : offsetFromWall), 0.0f) : desired_;
  if (blocked && current_ >= goal)
    current_ = goal;
  else
    current_ += (goal - current_) * Clamp01(Clock::Delta() * zoomDampening);
  current_ = std::clamp(current_, blocked ? std::min(NearestInRooms, maxDistance) : minDistance, maxDistance);

  Vector3 eye = head - ahead * current_;
  eye = current_ < 0 ? OutOfWalls(eye) : eye + Up * Rise(eye);
  if (aside > 0) eye += turned * Right * StepAside(eye, turned * Right);
  KeepNear(current_ < 0);
  if (beside_ != 0)
    turned = Quaternion::Euler({yDeg, xDeg + TurnToSitter(eye, xDeg) * std::abs(beside_) / BesideSitter, 0});
  if (view_) {
    std::optional<float> face;
    if (Clock::Time() < talker->until) face = yDeg - WrapDegrees(Quaternion::Looking(talker->face - eye).ToEuler().x);
    const float lower = Quelt::UI::RoomForWords::Lower(*view_, face, isTurned);
    if (lower != 0) turned = turned * Quaternion::Around(Right, lower);
    FrameTalker(*player, eye, turned);
  }
  node().SetRotation(turned);
  node().SetPosition(eye);
  if (!collisionLayers || !view_ || !view_->enabled()) return;
  auto* own = PlayerNetworkSetup::Instance.Get();
  const bool looksAtOwn = own && target->IsBelow(own->node());
  const bool isBehind = beside_ == 0 && !TalkView::Face();
  const float toBody =
      own && !(isBehind && looksAtOwn) ? Distance(PeopleBefore::BodyNear(own->node(), eye), eye) : current_;
  const float away = isBehind ? current_ : toBody;
  if (!ownBodyHidden_ && away < HideOwnBodyUnder)
    HideOwnBody(true);
  else if (ownBodyHidden_ && away >= ShowOwnBodyOver)
    HideOwnBody(false);
  if (!own || current_ <= 0) {
    InTheWay::Leave();
    return others_->Show();
  }
  // Who looks at a thing closely may have the view right behind their own shoulder. From beside, they hide nothing.
  constexpr float AtTheEdge = 0.4f;  // metres
  const float seenFrom = toBody + (looksAtOwn && beside_ != 0 ? AtTheEdge : 0);
  OwnBodyFade::At(own->node(), *view_, looksAtOwn && HidesTalker(eye) ? 0 : seenFrom);
  others_->Hide(node(), ClearBefore(eye, away));
  if (EditMode::IsOn()) return InTheWay::Leave();  // who furnishes the room wants to see all of it
  // A thing that one looks at closely is seen already, and what stands around it belongs to it.
  constexpr float Chest = 1.15f, Trunk = 0.35f, Head = 0.15f;  // metres: above the feet; half their heights
  const Vector3 feet = own->node().position();
  InTheWay::Person seen{feet + Up * Chest, looksAtOwn ? Trunk : 0, feet.y};
  if (const Vector3* talker = TalkView::Face()) {
    seen.middle = Lerp(seen.middle, *talker, TalkView::Share());
    seen.half = std::lerp(Trunk, Head, TalkView::Share());
  }
  InTheWay::Clear(*view_, seen);
}

// Unless the person here looks around, walks, or looks closely at a thing. Afterwards, they look at who talked with
// them.
void CameraOrbit::FrameTalker(const PlayerMovement& player, Vector3& eye, Quaternion& turned) {
  const bool walks = player.MoveInput() != Vector2{} && PlayerMovement::MayWalk();
  const bool acts = walks || left_ != Vector3{xDeg, yDeg, desired_} || !target->IsBelow(player.node());
  TalkView::Apply(*this, *view_, eye, turned, acts);
  if (TalkView::Share() == 1) xDeg = AnglesTo(*TalkView::Face()).x;
  left_ = {xDeg, yDeg, desired_};
}

// How far before the eye others would fill the picture. What counts is how large they look, compared with whom it looks
// at. Before a small thing, even an arm would hide it.
float CameraOrbit::ClearBefore(Vector3 eye, float ownAway) const {
  constexpr float Share = 0.65f, BeforeThem = 0.5f, Slack = 0.2f;  // of the way to them; metres
  constexpr float ShareOfThing = 0.8f, Close = 0.9f;
  const Vector3* talker = TalkView::Face();
  if (!talker && !target->IsBelow(PlayerNetworkSetup::Instance->node()))
    return std::min(current_ + Slack, std::max(ShareOfThing * current_, Close));
  const float away = talker ? Distance(eye, *talker) : ownAway;
  return std::min(Share * away, away - BeforeThem);
}

// The eye of a person who stands at a wall stays on their side of it.
Vector3 CameraOrbit::OutOfWalls(Vector3 eye) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if (!collisionLayers || !player || !target->IsBelow(player->node())) return eye;
  Vector3 person = player->node().position();
  person.y = eye.y;
  float away = Distance(person, eye);
  if (away < 0.001f) return eye;
  Vector3 direction = (eye - person) / away;
  return person + direction * std::max(ClearDistance(person, direction, away, EyeRadius, 0) - 0.01f, 0.0f);
}

void CameraOrbit::KeepNear(bool close) {
  if (!view_) return;
  if (close && view_->near > FirstPersonNear + 0.001f) {
    if (!keptNear_) keptNear_ = view_->near;
    view_->near = FirstPersonNear;
  } else if (!close && keptNear_) {
    view_->near = *keptNear_;
    keptNear_.reset();
  }
}

void CameraOrbit::HideOwnBody(bool hidden) {
  if (!view_ || hidden == ownBodyHidden_) return;
  ownBodyHidden_ = hidden;
  if (hidden) {
    hiddenLayers_ = view_->layers & Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"});
    view_->layers &= ~hiddenLayers_;
  } else {
    view_->layers |= std::exchange(hiddenLayers_, 0);
  }
}
