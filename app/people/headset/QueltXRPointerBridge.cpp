/*
 * Casts a ray from each hand and passes the triggers on to things in the world as pointer
 * messages. A frame settles triggers and scrolling first, draws the rays, picks the hand that
 * counts and updates what is hovered before a press, since the press takes over what is hovered
 * then. A hand that points at a canvas meets nothing in the world. What was pressed is remembered
 * apart from what is hovered, so drag and release reach it even when the ray has slid off.
 */
#include "app/people/headset/QueltXRPointerBridge.h"

#include "app/interface/screen/QueltEventSystem.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

namespace {

// Two limits keep a trembling finger from pressing twice: 0.5 still counts as held after 0.65, but
// not on the way up from 0.
constexpr float PressAt = 0.6f, ReleaseAt = 0.4f;  // of the trigger's way

}  // namespace

QueltXRPointerBridge& QueltXRPointerBridge::Attach(QueltXRRig& rig) {
  auto& bridge = rig.node().Need<QueltXRPointerBridge>();
  bridge.rig_ = rig;
  return bridge;
}

void QueltXRPointerBridge::OnCreate() {
  rig_ = Ref<QueltXRRig>(node().Get<QueltXRRig>());
  rays_ = Ref<RayModule>(Quelt::UI::QueltEventSystem::Ensure().node().Get<RayModule>());
  for (Hand hand : {Hand::Left, Hand::Right}) {
    Node* holder = rig_ ? rig_->HandOf(hand) : nullptr;
    if (!holder) continue;
    auto& line = holder->AddHiddenChild("Ray").Add<LineRenderer>([](LineRenderer& made) {
      made.SetLook({.startWidth = 0.004f,
                    .endWidth = 0.003f,
                    .startColor = {0.6f, 0.93f, 1, 0.9f},
                    .endColor = {0.6f, 0.93f, 1, 0.5f}});
      made.order = RaySortingOrder;
    });
    line.SetMaterial(Material::Of("Sprites/Default"));
    lines_[static_cast<int>(hand)] = line;
  }
}

void QueltXRPointerBridge::OnFrame() {
  ReadTriggers();
  scrolls_ = FindScroll();
  if (rays_) {
    rays_->scrolls[0] = false;
    rays_->scrolls[1] = scrolls_;
  }
  for (Hand hand : {Hand::Left, Hand::Right}) DrawRay(hand);
  Hand counts = active_;
  // A trigger that went down in this frame takes over. If both did, Left is looked at last and
  // wins.
  for (Hand hand : {Hand::Right, Hand::Left}) {
    if (went_[static_cast<int>(hand)] && held_[static_cast<int>(hand)]) counts = hand;
  }
  const Node* hand = rig_ ? rig_->HandOf(counts) : nullptr;
  const bool there = hand && hand->shown();
  // What the former hand pressed is released before the new one acts, and also when the hand is
  // hidden, or it would stay pressed.
  if (std::exchange(active_, counts) != counts || !there) LetGo();
  if (!there) return Hover(nullptr, nullptr);
  Physics::Hit hit;
  const bool onInterface = OnInterface(active_), meets = !onInterface && Meet(active_, hit);
  Hover(meets ? &hit.collider->node() : nullptr, meets && hit.body ? &hit.body->node() : nullptr);
  const bool held = held_[static_cast<int>(active_)], went = went_[static_cast<int>(active_)];
  if (went && held) {
    // Nobody is asked while the ray is on a canvas, the hand is full or the thing can be used. A
    // yes ends the frame here, so no Press is sent.
    if (!onInterface && !rig_->Holds(active_) && !Used(hovered_.Get()) && (*PressedAir)()) return;
    pressed_ = hovered_;
    pressedBody_ = hoveredBody_;
    Tell(pressed_, pressedBody_, PointerTarget::Press);
    const Vector3 seen = rig_->Head() ? rig_->Head()->ToScreen(hit.point) : hit.point;
    if (meets && !rig_->Holds(active_) && !QueltInteractable::IsSecondPress({seen.x, seen.y})) {
      InteractableFocus& focus = InteractableFocus::Now;
      focus.clicked = hit.collider->node();
      focus.clickFrame = Clock::Frame();
    }
  }
  if (held) return Tell(pressed_, pressedBody_, PointerTarget::Drag);
  // Letting go over something else is no click. Click has to come before LetGo, which forgets what
  // was pressed.
  if (went && pressed_ && pressed_ == hovered_) Tell(pressed_, pressedBody_, PointerTarget::Click);
  LetGo();
}

// Also called with nothing pressed, when Tell sends nothing. The fields are emptied first, so
// whoever hears Release no longer finds the thing pressed.
void QueltXRPointerBridge::LetGo() {
  const Ref<Node> thing = std::exchange(pressed_, nullptr), body = std::exchange(pressedBody_, nullptr);
  Tell(thing, body, PointerTarget::Release);
}

void QueltXRPointerBridge::ReadTriggers() {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    const auto at = static_cast<size_t>(hand);
    const bool held = Controller::Of(hand).trigger > (held_[at] ? ReleaseAt : PressAt);
    // went_ marks a change either way and needs held_ beside it: 0.3, 0.65, 0.5, 0.38 give a press
    // at 0.65, nothing at 0.5 and a release at 0.38.
    went_[at] = held != std::exchange(held_[at], held);
  }
}

bool QueltXRPointerBridge::OnInterface(Hand hand) const {
  const PointerEvent* pointer = rays_ ? rays_->Pointer(RayModule::FirstHand + static_cast<int>(hand)) : nullptr;
  return pointer && pointer->hit;
}

// Whatever hears no pointer and can't be bumped into is air. A ray passes people, and what the hands hold.
bool QueltXRPointerBridge::Meet(Hand hand, Physics::Hit& first) const {
  const Node* from = rig_->HandOf(hand);
  if (!from || !from->shown()) return false;
  static const uint32_t things =
      ~Layers::Mask({"Ignore Raycast", "UI", "Player", "LocalAvatarBody", "LocalAvatarHead"});
  Physics::Hit hits[16];
  const size_t count =
      Physics::CastAll({from->position(), from->forward()}, hits, Reach, {things, Physics::Filter::Count});
  bool met = false;
  // No order of the hits is relied on: of hits at 5, 2 and 3 metres, the one at 2 stays in first.
  for (const Physics::Hit& hit : std::span(hits, count)) {
    const Collider& collider = *hit.collider;
    if (rig_->PassesThrough(collider) || QueltWorldClicks::Passes(collider) ||
        (collider.trigger() && !WorldPointer::Answers(hit)) || (met && hit.distance >= first.distance))
      continue;
    first = hit;
    met = true;
  }
  return met;
}

// The thing itself is asked first, and its body only if the thing didn't take the message. A body
// that is the thing isn't asked twice, and with both null nothing is sent.
void QueltXRPointerBridge::Tell(const Ref<Node>& thing, const Ref<Node>& body, PointerTarget::Message message) {
  QueltSightGpu::ByHand = true;
  if (!(thing && WorldPointer::Send(*thing, message)) && body && !(body == thing)) WorldPointer::Send(*body, message);
  QueltSightGpu::ByHand = false;
}

void QueltXRPointerBridge::Hover(Node* target, Node* body) {
  InteractableFocus::Now->metByHand = Ref<Node>(target);
  // The old thing hears Leave before the new one hears Enter. Over follows in each frame, the
  // first included.
  if (!(hovered_ == target)) {
    Tell(hovered_, hoveredBody_, PointerTarget::Leave);
    hovered_ = Ref<Node>(target);
    hoveredBody_ = Ref<Node>(body);
    Tell(hovered_, hoveredBody_, PointerTarget::Enter);
  }
  Tell(hovered_, hoveredBody_, PointerTarget::Over);
}

bool QueltXRPointerBridge::Used(Node* thing) {
  if (!thing) return false;
  const QueltInteractable* focused = QueltInteractable::Focused();
  // A part of the focused thing counts as used, and so does a parent that the focused thing sits
  // in.
  return ClickableThing(thing) || (focused && (thing->IsBelow(focused->node()) || focused->node().IsBelow(*thing)));
}

// A line is only drawn at what one can use or take, and while the eyes see the room: a film would show it.
void QueltXRPointerBridge::DrawRay(Hand hand) {
  LineRenderer* line = lines_[static_cast<int>(hand)].Get();
  const Node* from = rig_->HandOf(hand);
  if (!line || !from) return;
  const PointerEvent* pointer = rays_ ? rays_->Pointer(RayModule::FirstHand + static_cast<int>(hand)) : nullptr;
  Vector3 end;
  Physics::Hit hit;
  bool wanted = true;
  if (const Camera* eyes = rig_->Head(); eyes && !(eyes->layers & 1u << line->node().layer)) {
    wanted = false;
  } else if (pointer && pointer->hit) {
    // On a canvas the line ends there and the world isn't tested. Otherwise a full hand still
    // draws at what answers a pointer, but not at what it could take.
    end = pointer->hit.place;
  } else if (Meet(hand, hit) && (WorldPointer::Answers(hit) || (!rig_->Holds(hand) && (*Takes)(hand, hit)))) {
    end = hit.point;
  } else {
    wanted = false;
  }
  line->node().SetActive(wanted);
  if (wanted) line->SetPoints({from->position(), end});
}

bool QueltXRPointerBridge::FindScroll() const {
  const PointerEvent* pointer = rays_ ? rays_->Pointer(RayModule::FirstHand + 1) : nullptr;
  Node* over = pointer ? pointer->over() : nullptr;
  if (!over) return false;
  const QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get();
  // To this ray the panel is a single picture, so the screen has to say what lies under its own
  // pointer. Elsewhere the node that was hit is asked.
  if (screen && screen->Panel() && over->IsBelow(screen->Panel()->node())) return screen->PointerOverScrollable();
  return QueltVirtualScreen::Overflows(over);
}
