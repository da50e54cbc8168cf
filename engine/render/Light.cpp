/*
 * Keeps two lists, of the lights that exist and of those that are on. The component's callbacks
 * fill and empty them, so a question needs no walk through the nodes.
 */
#include "engine/render/Light.h"

#include "base/PerRun.h"

namespace {
PerRun<std::vector<Light*>> shining, known;
}

std::span<Light* const> Light::All() { return *shining; }
bool Light::AnyLamp() {
  return std::ranges::any_of(*known, [](const Light* one) { return one->kind != Kind::Sun; });
}
void Light::OnCreate() { known->push_back(this); }
void Light::OnDestroy() { std::erase(*known, this); }
void Light::OnEnable() { shining->push_back(this); }
void Light::OnDisable() { std::erase(*shining, this); }

Vector3 Light::Linear() const { return Vector3{ToLinear(color.r), ToLinear(color.g), ToLinear(color.b)} * intensity; }
