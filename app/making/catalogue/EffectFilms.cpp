#include "app/making/catalogue/EffectFilms.h"

#include "base/PerRun.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

constexpr int Pictures = 16, Width = 180, Height = 124;
constexpr uint8_t Layer = 5;  // seen by no camera of a room
constexpr Color Behind{0.15f, 0.2f, 0.28f, 1};

PerRun<std::map<std::string_view, Task<QueltFlipbookImage::Frames>>> films;

Task<QueltFlipbookImage::Frames> Film(const ReadyEffects::Effect* effect) {
  constexpr float Apart = 60, Below = -8000, Field = 34;
  const auto place = static_cast<float>(effect - ReadyEffects::All().data());
  Node& set = Scenes::Kept().Add("EffectFilm");
  set.SetPosition({place * Apart, Below, 0});
  Node& shown = set.AddChild(std::string(effect->name));
  effect->build(shown);
  for (Renderer* part : shown.AllBelow<Renderer>()) part->node().layer = Layer;
  const float wide = std::max(effect->height, effect->width * Height / Width) * 1.05f;
  Node& eye = set.AddChild("Camera");
  eye.SetLocalPosition({0, effect->height / 2, -wide / 2 / std::tan(Field / 2 * ToRadians) - effect->width * 0.3f});
  const auto picture = Make<RenderTarget>(Width, Height, TargetOptions{});
  Ref<Camera> camera = eye.Add<Camera>([&](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = Behind;
    made.layers = 1u << Layer;
    made.fieldOfView = Field;
    made.near = 0.05f;
    made.far = Apart / 2;
    made.drawsShadows = made.drawsFog = false;
    made.SetTarget(picture);
    made.SetEnabled(false);
  });
  QueltFlipbookImage::Frames frames;
  for (int i = 0; i < Pictures && camera; ++i) {
    camera->Render();
    frames.push_back(Make<Sprite>(Make<Texture>(Device::Read(*picture))));
    co_await RealSeconds(1 / EffectFilms::Rate);
  }
  if (camera) Destroy(*camera->node().parent());
  co_return frames;
}

}  // namespace

Task<QueltFlipbookImage::Frames> EffectFilms::Of(const ReadyEffects::Effect* effect) {
  auto known = films->find(effect->name);
  if (known == films->end()) known = films->emplace(effect->name, Film(effect)).first;
  return known->second;
}
