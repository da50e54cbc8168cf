#include "engine/render/Light.h"

#include "base/PerRun.h"

namespace {
PerRun<std::vector<Light*>> shining;
}

std::span<Light* const> Light::All() { return *shining; }
void Light::OnEnable() { shining->push_back(this); }
void Light::OnDisable() { std::erase(*shining, this); }

Vector3 Light::Linear() const { return Vector3{ToLinear(color.r), ToLinear(color.g), ToLinear(color.b)} * intensity; }
