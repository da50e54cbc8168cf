// What lies under the pointer, and what a short click or tap landed on.
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "engine/shapes/MeshShape.h"

namespace {

bool CursorPoints() { return !Cursor::Locked() && Cursor::Visible(); }
Vector2 Place(const Mouse& mouse) { return CursorPoints() ? mouse.position() : Screen::Size() / 2; }

// Triggers are air, and so is what rays pass, but for things that can be used.
bool Counts(const Collider& collider) {
  const Node& node = collider.node();
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if ((player && node.IsBelow(player->node())) || QueltWorldClicks::Passes(collider)) return false;
  const bool isAir = collider.trigger() || !(Physics::Filter::Usual & 1u << node.layer);
  return !isAir || std::ranges::any_of(InteractableFocus::Now->awake, [&](const QueltInteractable* one) {
    return node.IsBelow(one->node()) || node.IsBelow(one->Target());
  });
}

// Bodies are boxes around things. What lies on a bench is within that of the bench, and before what is drawn of it.
bool IsDrawnBefore(const Physics::Hit& hit, const Ray& ray, float distance) {
  const auto* shown = hit.collider->node().Get<Renderer>();
  const TriangleTree* triangles = shown && shown->mesh() ? shown->mesh()->Solid()->Hollow() : nullptr;
  if (!triangles) return true;
  const Matrix4 into = shown->node().world().Inverse();
  TriangleTree::Hit drawn;
  return triangles->Cast(into.Point(ray.origin), into.Direction(ray.direction), distance, drawn);
}

using Hits16 = std::array<Physics::Hit, 16>;

// The nearest first.
std::span<const Physics::Hit> HitsOf(const Ray& ray, float reach, Hits16& all) {
  const std::span hits = std::span(all).first(Physics::CastAll(ray, all, reach));
  std::ranges::sort(hits, {}, &Physics::Hit::distance);
  return hits;
}

// Across the whole room, where nothing can be used.
Node* Seen(Vector2 pixel) {
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return nullptr;
  Hits16 all;
  for (const Physics::Hit& hit : HitsOf(camera->Through(pixel), InteractableFocus::Sight, all)) {
    if (Counts(*hit.collider)) return &hit.collider->node();
  }
  return nullptr;
}

}  // namespace

Node* QueltInteractable::Under(Vector2 pixel) {
  Camera* camera = QueltViewer::Camera();
  if (!camera) return nullptr;
  const Ray ray = camera->Through(pixel);
  Hits16 all;
  const std::span hits = HitsOf(ray, PickReach, all);
  const Physics::Hit *nearest = nullptr, *person = nullptr;
  for (const Physics::Hit& hit : hits) {
    if (!Counts(*hit.collider)) continue;
    if (!nearest && hit.collider->node().Above<PlayerNetworkSetup>()) {
      if (!person) person = &hit;
      continue;
    }
    const bool isWithin = nearest && nearest->collider->bounds().Contains(hit.point) &&
                          !hit.collider->node().IsBelow(nearest->collider->node());
    if (nearest && (!isWithin || IsDrawnBefore(*nearest, ray, hit.distance))) break;
    nearest = &hit;
  }
  // The bodies of other players are larger than they look: what one can use behind them is meant, unless they are.
  const auto isOffered = [](const Physics::Hit* at) {
    return at && std::ranges::any_of(InteractableFocus::Now->awake, [&](const QueltInteractable* one) {
             return (one->state_->wanted || one->ByClick()) && at->collider->node().IsBelow(one->Target());
           });
  };
  if (person && (isOffered(person) || !isOffered(nearest))) nearest = person;
  return nearest ? &nearest->collider->node() : nullptr;
}

Node* QueltInteractable::Pointed() {
  InteractableFocus& now = InteractableFocus::Now;
  if (std::exchange(now.pickedFrame, Clock::Frame()) == Clock::Frame()) return now.pointed.Get();
  now.pointed = nullptr;
  const Mouse* mouse = Mouse::Current();
  if (!DeviceManager::IsDesktop() || QueltWorldClicks::Blocked() || !mouse) return nullptr;
  Vector2 point = Place(*mouse), size = Screen::Size();
  if (point.x < 0 || point.y < 0 || point.x > size.x || point.y > size.y || (CursorPoints() && Hits::First(point)))
    return nullptr;
  now.pointed = Ref<Node>(Under(point));
  return now.pointed.Get();
}

bool QueltInteractable::ClickedOn(const Node& thing) {
  const InteractableFocus& now = InteractableFocus::Now;
  return now.clickFrame == Clock::Frame() && now.clicked && now.clicked->IsBelow(thing);
}

// Many people press everything twice: what they light would go out again, and what they take go back.
static bool IsSecond(double& lastAt, bool isSame) {
  constexpr double DoubleClick = 0.3;  // seconds
  const bool isSecond = isSame && Clock::RealTime() - lastAt < DoubleClick;
  lastAt = isSecond ? -1 : Clock::RealTime();
  return isSecond;
}

bool QueltInteractable::IsSecondPress(Vector2 pixel) {
  constexpr float Apart = 3;  // slips: so far apart lie two taps, and what a hand in the air points at
  InteractableFocus& now = InteractableFocus::Now;
  const float reach = Screen::Slip(ClickSlop) * (DeviceManager::IsDesktop() ? 1 : Apart);
  return IsSecond(now.clickedAt, (pixel - std::exchange(now.clickedWhere, pixel)).Length() <= reach);
}

// What has to be held may be tried again at once.
bool QueltInteractable::IsSecondKeyPress() {
  InteractableFocus& now = InteractableFocus::Now;
  return IsSecond(now.keyAt, !now.focused || !now.focused->held);
}

void QueltInteractable::ReadClick() {
  InteractableFocus& now = InteractableFocus::Now;
  now.beyond = nullptr;
  if (DeviceManager::IsHeadset() && now.clickFrame == Clock::Frame()) return;
  now.clicked = nullptr;
  const Finger* finger = DeviceManager::IsMobile() ? Fingers::Primary() : nullptr;
  const Mouse* mouse = Mouse::Current();
  if (now.blocked || EditMode::IsOn() || DeviceManager::IsHeadset() || (!finger && !mouse)) {
    now.downCounts = false;
    return;
  }
  Vector2 point = finger ? finger->position : Place(*mouse);
  if (finger ? finger->began : mouse->WentDown()) {
    now.downAt = point;
    now.downCounts = (!finger && !CursorPoints()) || !Hits::First(point);
  }
  if (!(finger ? finger->ended : mouse->WentUp()) || !std::exchange(now.downCounts, false)) return;
  if ((point - now.downAt).Length() > Screen::Slip(ClickSlop)) return;
  if (IsSecondPress(point)) return;
  now.clicked = Ref<Node>(Under(point));
  if (!now.clicked) now.beyond = Ref<Node>(Seen(point));
  now.clickFrame = Clock::Frame();
}
