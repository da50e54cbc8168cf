#include "app/people/moving/CameraOrbit.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/RoomBesideCards.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltTouchFingers.h"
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

float Steep(float lens) { return std::tan(lens / 2 * ToRadians); }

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
  if (view_) widest_ = view_->fieldOfView;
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
  if (view_) view_->fieldOfView = widest_;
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
  return Clear(from, direction, wanted, radius, smallest).toPlace;
}

// What can turn to glass may stand between, but the view has no place in it.
CameraOrbit::Room CameraOrbit::Clear(Vector3 from, Vector3 direction, float wanted, float radius,
                                     float smallest) const {
  std::array<Physics::Hit, 16> hits;
  const size_t count =
      Physics::SweepBallAll(from, radius, direction, hits, wanted + radius, {Walls(), Physics::Filter::Pass});
  size_t passed = 0;  // they come first
  for (size_t i = 0; i < count; ++i) {
    const Physics::Hit hit = hits[i];
    if (!hit.collider || hit.distance <= 0 || hit.distance >= wanted) continue;
    if (hit.collider->node().Above<PlayerNetworkSetup>() || hit.collider->bounds().size().Length() < smallest) continue;
    if (smallest > 0 && InTheWay::MayPass(*hit.collider, from))
      hits[passed++] = hit;
    else
      wanted = hit.distance;
  }
  Room room{wanted, wanted};
  const Vector3 way = direction.Unit();
  const auto holds = [&](const Physics::Hit& hit) {
    const Bounds& bounds = hit.collider->bounds();
    const Bounds around{bounds.min - One * radius, bounds.max + One * radius};
    return hit.distance < room.toPlace && around.Contains(from + way * room.toPlace);
  };
  const std::span things(hits.data(), passed);
  for (size_t i = 0; i < passed; ++i) {  // before one of them, it may be in another one
    const auto in = std::ranges::find_if(things, holds);
    if (in == things.end()) break;
    room.toPlace = in->distance;
  }
  return room;
}

Vector2 CameraOrbit::AnglesTo(Vector3 point) const {
  const Vector3 way = point - HeadPoint(), angles = Quaternion::Looking(way).ToEuler();
  const float turn = turned_ * ToRadians, aside = aside_ * std::cos(turn) + behind_ * std::sin(turn);
  const float share = aside / std::max(std::hypot(way.x, way.z), 0.01f);
  return {angles.y - turned_ - std::asin(std::clamp(share, -1.0f, 1.0f)) * ToDegrees, WrapDegrees(angles.x) - down_};
}

bool CameraOrbit::MayStandElsewhere() const {
  const auto* own = PlayerNetworkSetup::Instance.Get();
  return own && target && target->IsBelow(own->node()) && maxDistance >= 0 && Clock::Time() >= talker->until;
}

Vector2 CameraOrbit::StepTo(const ViewStand::Other& other) const {
  const ViewStand::Other& now = stand_.other();
  return {(other.aside / now.aside - 1) * aside_, (other.higher - now.higher) * current_ / distance};
}

bool CameraOrbit::StandAt(const ViewStand::Other& other) {
  return MayStandElsewhere() && stand_.StandAt(*this, target->position() + Up * targetHeight, other);
}

// The eye from there. Before a wall it comes to rest at once, and goes back calmly.
Vector3 CameraOrbit::StandBehind(Vector3 head, bool isPerson) {
  constexpr float Quick = 0.19f, Calm = 0.4f;  // seconds
  const float far = Clamp01((current_ - HideOwnBodyUnder) / (WholeBodyFrom - HideOwnBodyUnder));
  if (isPerson && collisionLayers && aside > 0)
    stand_.Move(*this, head, Clock::Time() < talker->until ? AsideToSee(talker->face, head) : std::nullopt);
  else
    stand_.Stay(aside * far * distance / std::max(desired_, distance));  // a thing is in the middle when it is near
  const Vector3 way = ViewStand::Way(*this, stand_.place());
  float goal = desired_, most = desired_;
  if (collisionLayers) {
    const float whole = way.Length() * desired_ / distance;
    const Room room = Clear(head, way, whole, EyeRadius, SmallestBlocker);
    most = room.toWall / whole * desired_;
    const float free = isPerson ? stand_.free() : room.toPlace / whole;
    if (free < 1) goal = free * desired_ - offsetFromWall;
    if (isPerson && stand_.isNowhere()) goal = 0;
    goal = std::max(goal, std::min(NearestInRooms, maxDistance));
  }
  current_ = Pursue(current_, goal, speed_, goal < current_ ? Quick : Calm, Clock::Delta());
  if (stand_.hasJustCome()) current_ = goal;
  if (current_ > most) {
    current_ = most;
    speed_ = std::min(speed_, 0.0f);
  }
  return way * (current_ / distance);
}

// Who stands near the edge of the picture stays in it, and so does what they look at. From their side, where the view
// is close, it looks down: without the floor below them, they would seem to hang in the air.
void CameraOrbit::TurnToPerson(Vector3 way) {
  constexpr float Share = 0.45f, InHead = 0.3f, Outside = 1.1f;  // of half the picture; metres
  const Vector3 seen = Quaternion::Around(Up, -xDeg) * way;
  aside_ = seen.x;
  behind_ = -seen.z;
  over_ = way.y - std::tan(yDeg * ToRadians) * behind_;
  const Rect picture = view_ ? view_->Area() : Rect{0, 0, 1, 1};
  const float high = view_ ? Steep(view_->fieldOfView) : 1;
  const float edge = std::atan(Share * high * picture.width / std::max(picture.height, 1.0f)) * ToDegrees;
  const float deep = behind_ * std::cos(yDeg * ToRadians) + way.y * std::sin(yDeg * ToRadians);
  const float angle = std::atan2(aside_, deep) * ToDegrees;
  const float turn = std::max(std::abs(angle) - edge, 0.0f) * Clamp01((way.Length() - InHead) / (Outside - InHead));
  turned_ = -std::copysign(turn, angle);
  constexpr float Down = 0.15f;  // degrees for each that it turns
  down_ = Down * turn;
}

// As far as one's own head, which is right before the eye, no longer covers that face, and little of their body; over
// the nearer shoulder, unless the other one shows it better.
std::optional<float> CameraOrbit::AsideToSee(Vector3 face, Vector3 head) const {
  constexpr float OwnHalf = 0.24f, TheirHalf = 0.18f, Behind = 0.4f, Far = 5, Most = 1.6f, Above = 0.42f;  // metres
  const Vector3 eye = head + ViewStand::Way(*this, {}) * (current_ / distance);
  const Vector3 there = Quaternion::Around(Up, -xDeg) * (face - eye);
  const float away = there.z, across = there.x / std::max(away, Behind);
  if (away < current_ + Behind || away > current_ + Far) return std::nullopt;
  if (eye.y + there.y * current_ / away - head.y > Above) return std::nullopt;  // one sees them over it
  const float gain = 1 / current_ - 1 / away, covered = OwnHalf / current_ + TheirHalf / away;
  const float left = (-covered - across) / gain, over = (covered - across) / gain;
  const float usual = stand_.side() * aside;
  if (usual <= left || usual >= over) return std::nullopt;
  const bool isLeft = left < -Most == over > Most ? aside_ - left < over - aside_ : over > Most;
  return (isLeft ? std::max(left, -Most) : std::min(over, Most)) * distance / current_;
}

void CameraOrbit::OnLateFrame() {
  if (view_ && !view_->enabled()) {  // who stood before it is there for another camera, such as that of a film
    others_->Show();
    if (auto* own = PlayerNetworkSetup::Instance.Get()) OwnBodyFade::Undo(own->node());
  }
  if (view_) behindWindow_->HideBehindWindow(*view_);
  PlayerMovement* player = PlayerMovement::Instance();
  if (!player || !player->canRotate || QueltMoveLock::LookHeld() || !target) return;
  const Vector2 before{xDeg, yDeg};
  TurnByInput();
  const bool isTurned = Vector2{xDeg, yDeg} != before;
  yDeg = ClampAngle(yDeg, yMinLimit, yMaxLimit);
  xDeg = ClampAngle(xDeg, xMinLimit, xMaxLimit);
  Quaternion turned = Quaternion::Euler({yDeg, xDeg, 0});
  Zoom();

  const Vector3 head = target->position() + Up * targetHeight;
  auto* own = PlayerNetworkSetup::Instance.Get();
  const bool looksAtOwn = own && target->IsBelow(own->node());
  const bool isFirstPerson = maxDistance < 0;
  Vector3 eye = isFirstPerson ? OutOfWalls(head - turned * Forward * desired_) : head + StandBehind(head, looksAtOwn);
  KeepNear(isFirstPerson);
  ChooseLens(looksAtOwn);
  if (!isFirstPerson) {
    TurnToPerson(eye - head);
    turned = Quaternion::Euler({yDeg + down_, xDeg + turned_, 0});
  }
  if (view_) {
    std::optional<float> face;
    if (Clock::Time() < talker->until) face = yDeg - WrapDegrees(Quaternion::Looking(talker->face - eye).ToEuler().x);
    const float lower = Quelt::UI::RoomForWords::Lower(*view_, face, isTurned);
    if (lower != 0) turned = turned * Quaternion::Around(Right, lower);
    const float beside = Quelt::UI::RoomBesideCards::Turn(*view_, isTurned);
    if (beside != 0) turned = Quaternion::Around(Up, beside) * turned;
    FrameTalker(*player, eye, turned);
  }
  node().SetRotation(turned);
  node().SetPosition(eye);
  if (!collisionLayers || !view_ || !view_->enabled()) return;
  const bool isBehind = looksAtOwn && !TalkView::Face();
  const float toBody = own && !isBehind ? Distance(PeopleBefore::BodyNear(own->node(), eye), eye) : current_;
  const float away = TalkView::Face() ? toBody : current_;
  if (!ownBodyHidden_ && away < HideOwnBodyUnder)
    HideOwnBody(true);
  else if (ownBodyHidden_ && away >= ShowOwnBodyOver)
    HideOwnBody(false);
  if (!own || isFirstPerson) {
    InTheWay::Leave();
    return others_->Show();
  }
  // Who looks at a thing closely may have the view right behind their own shoulder. Who speaks stands foremost.
  const float clear = ClearBefore(eye, away);
  const bool isForemost = TalkView::Face() && toBody < clear;
  OwnBodyFade::At(own->node(), *view_, isForemost ? 0 : toBody);
  others_->Hide(node(), clear);
  // Who furnishes the room wants to see all of it.
  if (EditMode::IsOn() || (*InTheWay::AllStays)()) return InTheWay::Leave();
  // A thing that one looks at closely is seen already, and what stands around it belongs to it.
  constexpr float Chest = 0.4f, Trunk = 0.35f, Head = 0.15f;  // metres: below the eyes; half their heights
  InTheWay::Person seen{head - Up * Chest, looksAtOwn && !stand_.isNowhere() ? Trunk : 0, own->node().position().y};
  if (const Vector3* talker = TalkView::Face()) {
    if (seen.half > 0 && !ownBodyHidden_) seen.own = seen.middle;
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
// at. Who speaks stands foremost. Before a small thing, even an arm would hide it.
float CameraOrbit::ClearBefore(Vector3 eye, float ownAway) const {
  constexpr float Share = 0.65f, BeforeThem = 0.5f, Slack = 0.2f;  // of the way to them; metres
  constexpr float ShareOfTalk = 0.8f;
  constexpr float ShareOfThing = 0.8f, Close = 0.9f;
  const Vector3* talker = TalkView::Face();
  if (!talker && !target->IsBelow(PlayerNetworkSetup::Instance->node()))
    return std::min(current_ + Slack, std::max(ShareOfThing * current_, Close));
  if (talker) return ShareOfTalk * Distance(eye, *talker);
  return std::min(Share * ownAway, ownAway - BeforeThem);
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

float CameraOrbit::Further() const { return lens > 0 ? Steep(widest_) / Steep(lens) : 1; }

float CameraOrbit::LensFrom(float away, float wide) const {
  return 2 * std::atan(Steep(widest_) * std::clamp(wide / away, 1 / Further(), 1.0f)) * ToDegrees;
}

// Who furnishes the room wants to see much of it.
void CameraOrbit::ChooseLens(bool isPerson) {
  constexpr float Close = 1.5f;  // metres
  if (!view_) return;
  const float far = isPerson ? Clamp01((current_ - Close) / std::max(distance - Close, 0.1f)) : 1;
  view_->fieldOfView = std::lerp(widest_, EditMode::IsOn() || lens == 0 ? widest_ : lens, far);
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
