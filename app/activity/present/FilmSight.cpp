/*
 * Hides people whose body comes too close to a film camera, and shows them again when it moves
 * away. Look rebuilds its list when the number of players or the shared character counter has
 * changed, then compares distances. Boot must have run for that counter to rise.
 */
#include "app/activity/present/FilmSight.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/items/ItemLooks.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/scene/Layers.h"

namespace Quelt::Creator {

namespace {

constexpr float Tall = 1.8f;  // metres

PerRun<int> characters{0};  // rises when others are here

float Away(Vector3 eye, Vector3 feet) {
  const Vector3 way = eye - feet;
  return Vector3{way.x, way.y - std::clamp(way.y, 0.0f, Tall), way.z}.Length();
}

void HideAll(const Node* thing, std::vector<Renderer::Hide>& hidden) {
  if (!thing) return;
  for (Renderer* part : thing->AllBelow<Renderer>()) hidden.emplace_back(*part);
}

}  // namespace

// One's own body stands on layers of its own, since one's own eyes leave it out.
void FilmSight::Prepare(Camera& camera) { camera.layers |= Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"}); }

void FilmSight::Look(Vector3 eye) {
  if (people_ != PlayerNetworkSetup::Live->size() || characters_ != *characters) FindBodies();
  for (Body& body : bodies_) {
    const bool close = body.feet && Away(eye, body.feet->position()) < TooClose;
    // Goes on only when the state must change: close but nothing hidden, or hidden but no longer
    // close.
    if (close != body.hidden.empty()) continue;
    body.hidden.clear();
    if (!close) continue;
    HideAll(body.feet.Get(), body.hidden);
    if (body.actor >= 0) HideAll(ItemLooks::HeldBy(body.actor), body.hidden);
  }
}

void FilmSight::FindBodies() {
  people_ = PlayerNetworkSetup::Live->size();
  characters_ = *characters;
  std::vector<Body> now;
  const auto add = [&](Node& feet, int actor) {
    // Known bodies move over with their hides, so a rebuild doesn't show them for a moment.
    const auto known = std::ranges::find(bodies_, &feet, [](const Body& body) { return body.feet.Get(); });
    now.push_back(known == bodies_.end() ? Body{feet, actor} : std::move(*known));
  };
  for (const Ref<PlayerNetworkSetup>& person : *PlayerNetworkSetup::Live) {
    if (person) add(person->node(), person->owner() ? person->owner()->actor : 0);
  }
  for (QueltCharacter* character : QueltCharacter::Present()) add(character->node(), -1);
  bodies_ = std::move(now);
}

void FilmSight::Boot() {
  QueltCharacter::PresentChanged->Listen(Action<>([] { ++*characters; }));
}

}  // namespace Quelt::Creator
