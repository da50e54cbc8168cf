/*
 * Tells whether a click at a pixel would reach something usable in the world. A ray finds a
 * collider, the climb through its parents finds the node that would open, and `QueltSightGpu`
 * confirms that it shows there. That last answer comes late, so `WouldCount` has to be asked
 * repeatedly.
 */
#include "app/people/pointing/QueltWorldClicks.h"

#include "app/interface/focus/EditMode.h"
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"

// The climb starts at the node itself, so the innermost thing that would open wins.
Node* ClickableThing(Node* node) {
  for (; node; node = node->parent()) {
    for (const Own<Component>& component : node->components()) {
      auto* clickable = component->ActiveAndEnabled() ? As<WorldClickable>(*component) : nullptr;
      if (clickable && clickable->ClickWouldOpen()) return node;
    }
  }
  return nullptr;
}

bool ClickableFromNearer(const Node* node) {
  for (; node; node = node->parent()) {
    for (const Own<Component>& component : node->components()) {
      auto* clickable = component->ActiveAndEnabled() ? As<ClickedFromNearby>(*component) : nullptr;
      if (clickable && clickable->OpensFromNearer()) return true;
    }
  }
  return false;
}

bool QueltWorldClicks::WouldCount(Vector2 pixel) {
  Camera* camera = QueltViewer::Camera();
  Physics::Hit hit;
  // Worked out once; without these layers, the ray can't end at the user's own body.
  static const uint32_t things =
      Physics::Filter::Usual & ~Layers::Mask({"Player", "LocalAvatarBody", "LocalAvatarHead"});
  if (!camera || EditMode::IsOn() || Blocked()) return false;
  Node* thing =
      WorldPointer::Meet(camera->Through(pixel), Reach, things, hit) ? ClickableThing(&hit.collider->node()) : nullptr;
  // Where the ray finds nothing clickable, a part of the focused prompt's target under the pixel
  // still counts.
  if (const QueltInteractable* prompt = QueltInteractable::Focused(); !thing && prompt && !prompt->first) {
    const Node* under = QueltInteractable::Under(pixel);
    if (under && under->IsBelow(prompt->Target())) thing = &prompt->Target();
  }
  return thing && QueltSightGpu::FrontAtLatest(thing, pixel);
}

bool QueltWorldClicks::Passes(const Collider& collider) {
  return !EditMode::IsOn() && Presence::Of(collider.node()) != Presence::Here;
}
