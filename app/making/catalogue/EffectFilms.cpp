/*
 * Draws effects out of sight into a render target and turns what it reads back into sprites. Of
 * starts a film the first time an effect is asked for and keeps its task in films, so later
 * callers share it; Still draws one larger picture anew at each call. Both go through Stage, which
 * puts up effect, garden and camera, and both have to destroy the camera's parent afterwards, or
 * the set stays in the kept scene.
 */
#include "app/making/catalogue/EffectFilms.h"

#include "base/PerRun.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

constexpr int Pictures = 16, Width = 180, Height = 124, Larger = 5;
constexpr float BurstsEvery = 1.5f;  // seconds
constexpr uint8_t Layer = 5;         // seen by no camera of a room

PerRun<std::map<std::string_view, Task<QueltFlipbookImage::Frames>>> films;

// A garden in the evening: fire glows before it, and snow is seen.
Own<Texture> Evening() {
  static PerRun<Own<Texture>> made;
  if (*made) return *made;
  constexpr int High = 128;
  constexpr float Lawn = 0.2f;  // of the height
  constexpr Color Near{0.16f, 0.24f, 0.20f, 1}, Far{0.27f, 0.36f, 0.29f, 1}, Low{0.72f, 0.53f, 0.47f, 1},
      Middle{0.40f, 0.42f, 0.55f, 1}, Top{0.20f, 0.28f, 0.44f, 1};
  Pixels pixels(4, High);
  for (int y = 0; y < High; ++y) {
    // The middle of the row as a share of the height, then of the sky above the lawn. Of the 128
    // rows, 0 to 25 are lawn, 26 to 60 go from Low to Middle, and 61 to 127 from Middle to Top.
    const float up = (static_cast<float>(y) + 0.5f) / High, sky = (up - Lawn) / (1 - Lawn);
    const Color colour = up < Lawn     ? Lerp(Near, Far, up / Lawn)
                         : sky < 0.35f ? Lerp(Low, Middle, sky / 0.35f)
                                       : Lerp(Middle, Top, (sky - 0.35f) / 0.65f);
    for (int x = 0; x < 4; ++x) {
      uint8_t* pixel = pixels.At(x, y);
      for (const float part : {colour.r, colour.g, colour.b}) *pixel++ = static_cast<uint8_t>(part * 255);
      *pixel = 255;
    }
  }
  return made = Make<Texture>(pixels);
}

// The effect far from everything else, and a camera before it. The set ends with the camera's parent.
Camera& Stage(const ReadyEffects::Effect& effect, const Own<RenderTarget>& picture, float below) {
  constexpr float Apart = 60, Field = 34;
  // Its place in the list, worked out from its address: the effect has to be the list's own
  // element, not a copy. The fourth one stands at x = 180.
  const auto place = static_cast<float>(&effect - ReadyEffects::All().data());
  Node& set = Scenes::Kept().Add("EffectFilm");
  set.SetPosition({place * Apart, below, 0});
  Node& shown = set.AddChild(std::string(effect.name));
  effect.build(shown);
  for (ParticleRenderer* part : shown.AllBelow<ParticleRenderer>()) {
    part->node().layer = Layer;
    if (part->look().bursts.empty()) continue;
    // What bursts now and then would be missing from most pictures.
    ParticleRenderer::Look often = part->look();
    often.begun = true;
    often.duration = BurstsEvery;
    part->Clear();
    part->SetLook(often);
    part->Play();
  }
  // The height to be seen at the effect, with 5% to spare. One 4 wide and 2 high needs 4 * 124 /
  // 180 = 2.76, so wide is 2.89 and the camera stands 4.73 + 1.2 = 5.93 away.
  const float wide = std::max(effect.height, effect.width * Height / Width) * 1.05f;
  const float half = std::tan(Field / 2 * ToRadians), away = wide / 2 / half + effect.width * 0.3f;
  Node& eye = set.AddChild("Camera");
  eye.SetLocalPosition({0, effect.height / 2, -away});
  const float behind = wide, high = 2 * half * (away + behind);
  Node& garden = set.AddChild("Garden");
  garden.layer = Layer;
  garden.SetLocalPosition({0, effect.height / 2, behind});
  garden.SetLocalScale({high * Width / Height * 1.02f, high * 1.02f, 1});
  garden.Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    made.SetMaterial(Make<Material>(Shader::Unlit()));
    made.material()->SetPicture(Evening());
    made.material()->Set("_Cull", 0);
  });
  return eye.Add<Camera>([&](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.layers = 1u << Layer;
    made.fieldOfView = Field;
    made.near = 0.05f;
    // Too short to reach the next set, 60 to the side. The garden has to lie within these 30 as
    // well, or it would be cut off.
    made.far = Apart / 2;
    made.drawsShadows = made.drawsFog = false;
    made.SetTarget(picture);
    made.SetEnabled(false);
  });
}

Task<QueltFlipbookImage::Frames> Film(const ReadyEffects::Effect* effect) {
  const auto picture = Make<RenderTarget>(Width, Height, TargetOptions{});
  const Ref<Camera> camera(Stage(*effect, picture, -8000));
  QueltFlipbookImage::Frames frames;
  for (int i = 0; i < Pictures && camera; ++i) {
    camera->Render();
    // Read into a texture of its own, as the next Render draws over the same target. Sixteen
    // pictures at 12 a second take about 1.33 seconds.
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

Own<Sprite> EffectFilms::Still(const ReadyEffects::Effect& effect) {
  // 900 by 620. This set stands 100 below the films, so the same effect can be filmed meanwhile
  // without either showing in the other.
  const auto picture = Make<RenderTarget>(Width * Larger, Height * Larger, TargetOptions{});
  Camera& camera = Stage(effect, picture, -8100);
  camera.Render();
  auto still = Make<Sprite>(Make<Texture>(Device::Read(*picture)));
  Destroy(*camera.node().parent());
  return still;
}
