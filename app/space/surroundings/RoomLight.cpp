/*
 * Settles the room's environment and sun from what the space brought and what others wish on top.
 * SpaceStands records the base; Say and Forget change one wish, and each leads to Apply, which
 * works everything out again and tells listeners.
 */
#include "app/space/surroundings/RoomLight.h"

namespace {

struct State {
  Environment space;
  Ref<Light> sun;
  RoomLight::Sun own;  // as the space has it
  std::array<std::optional<RoomLight::Wish>, RoomLight::Whos> wishes;
};
PerRun<State> state;

}  // namespace

void RoomLight::Say(Who who, Wish wish) {
  state->wishes[who] = std::move(wish);
  Apply();
}

void RoomLight::Forget(Who who) {
  if (std::exchange(state->wishes[who], std::nullopt)) Apply();
}

void RoomLight::SpaceStands(Light* sun) {
  // Whatever is set at this moment becomes the base, so this must run before Apply writes wishes
  // over it.
  state->space = Environment::Now();
  state->sun = Ref<Light>(sun);
  if (sun) state->own = {sun->node().rotation(), sun->color, sun->intensity};
  Apply();
  Stands.Get()();
}

const Environment& RoomLight::Space() { return state->space; }
Light* RoomLight::sun() { return state->sun.Get(); }

void RoomLight::Apply() {
  const Environment& space = state->space;
  Environment& now = Environment::Now();
  // Starting from the space each time leaves no trace of a forgotten wish.
  now.sky = space.sky;
  now.ambient = space.ambient;
  now.grids = space.grids;
  now.fog = space.fog;
  now.fogColor = space.fogColor;
  now.fogDensity = space.fogDensity;
  now.shadowBox = space.shadowBox;
  Sun sun = state->own;
  // Later entries win over earlier ones, field by field.
  for (const std::optional<Wish>& wish : state->wishes) {
    if (!wish) continue;
    if (wish->sky) now.sky = wish->sky;
    if (wish->ambient) now.ambient = *wish->ambient;
    if (wish->grids) now.grids = *wish->grids;
    if (wish->fog) {
      // A wish with density 0 turns the space's fog off.
      now.fog = wish->fog->density > 0;
      now.fogColor = wish->fog->color;
      now.fogDensity = wish->fog->density;
    }
    if (wish->sun) sun = *wish->sun;
    if (wish->shadowBox) now.shadowBox = *wish->shadowBox;
  }
  if (Light* light = state->sun.Get()) {
    light->node().SetRotation(sun.turn);
    light->color = sun.color;
    light->intensity = sun.intensity;
  }
  Changed.Get()();
}
