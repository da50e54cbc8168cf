/*
 * Draws the sky of a scene look into cubes and makes from it what RoomLight is asked for: sky
 * material, sun, fog and ambient light. Apply keeps the look and passes on a Wish while a
 * QueltGround stands; Wish has the cubes drawn anew when the sky or the height of its sun has
 * changed. Two results come later, the light read from the small cube and the sharp picture, and
 * each calls Apply again with the kept look. Cubes, worn material and look are shared by all
 * callers, so the last call decides what they hold.
 */
#include "app/space/surroundings/QueltAtmosphere.h"

#include <map>

#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/space/looks/SceneLookPresets.h"
#include "app/space/surroundings/QueltGround.h"
#include "app/space/surroundings/QueltProbeLight.h"
#include "app/space/surroundings/RoomLight.h"
#include "engine/device/Device.h"
#include "engine/device/Texture.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

constexpr int Sharp = 1024, Soft = 256, Coarse = 32;  // pixels along a side of the cubes

// One sky, drawn into cubes: a sharp one to be seen, a soft one until that is there, and a small one of which its light
// is read.
struct Drawn {
  std::string id;
  float height = 0;
  Ref<ReflectionProbe> sharp, soft, felt, seen;  // the last is one of the first two
  std::optional<QueltProbeLight::Around> around;
  Own<Material> worn;
};
PerRun<Drawn> drawn;
PerRun<SceneLookBlock> look;

// With no layers it takes in the sky but no things. The box of a centimetre keeps it from counting
// as a probe of the room: QueltAutoLighting::Served goes through all probes and asks their boxes.
ReflectionProbe& Probe(Node& node, const char* name, int resolution) {
  constexpr float NoRoom = 0.01f;
  return node.AddChild(name).Add<ReflectionProbe>([&](ReflectionProbe& probe) {
    probe.resolution = resolution;
    probe.size = One * NoRoom;
    probe.importance = -1;
    probe.layers = 0;
    probe.shadowDistance = 0;
  });
}

Color TintOf(const SceneLookBlock& look) {
  return Quelt::UI::QueltTheme::TryHex(look.skyTint).value_or(Color{1, 1, 1});
}
float TurnOf(const SceneLookBlock& look) { return PositiveDegrees(look.skyTurn); }

// From above comes the sky, less colourful than it looks, or faces would turn blue; from below what the ground gives
// back of all light on it.
Harmonics LightAround(const QueltProbeLight::Around& around, const SceneLookBlock& look, Vector3 sun) {
  constexpr float TowardsGrey = 0.6f, GroundGrey = 0.65f, GivenBack = 0.7f;
  constexpr int Rows = QueltProbeLight::Rows, Columns = QueltProbeLight::Columns;
  const SkyPreset& sky = SceneLookPresets::Sky(look.sky);
  const auto greyer = [](Vector3 light, float share) {
    return Lerp(light, One * ((light.x + light.y + light.z) / 3), share);
  };
  // The cube holds the sky as its preset has it, so tint, brightness and turn are worked in here.
  // A change of them needs no new drawing and no new reading.
  const Color tint = TintOf(look);
  const Vector3 by =
      Vector3{ToLinear(tint.r), ToLinear(tint.g), ToLinear(tint.b)} * (sky.soft * std::max(look.skyBright, 0.0f));
  const Quaternion turned = Quaternion::Around(Up, -TurnOf(look));
  Harmonics light;
  Vector3 mean;
  for (int row = 0; row < Rows / 2; ++row) {
    const float share = QueltProbeLight::Around::Share(row);
    for (int column = 0; column < Columns; ++column) {
      const Vector3 shine = greyer(around.light[static_cast<size_t>(row * Columns + column)] * by, TowardsGrey);
      light.Add(turned * QueltProbeLight::Around::Way(row, column), shine * share);
      mean += shine * (share / (2 * Pi));
    }
  }
  const Color ground = SceneLookPresets::Ground(look.ground).colour;
  // The upper rows must be summed up by now: the ground gives back what light.At(Up) has gathered,
  // plus the sun.
  const Vector3 colour = greyer({ground.r, ground.g, ground.b}, GroundGrey),
                below = colour * (light.At(Up) / Pi + sun) * GivenBack;
  for (int row = Rows / 2; row < Rows; ++row) {
    for (int column = 0; column < Columns; ++column)
      light.Add(QueltProbeLight::Around::Way(row, column), below * QueltProbeLight::Around::Share(row));
  }
  // Faces and boards stay readable at night.
  const Vector3 least = Environment::Now().tone.Before(sky.least), sides = light.At(Forward) / Pi;
  // Max with zero means that this can add light but not take any away.
  const Vector3 missing = Max(least - sides, {});
  Harmonics more;
  // The first coefficient counts alike in all directions, with a weight of 0.886227. So where 0.1
  // is missing, it becomes 0.1 * Pi / 0.886227 = 0.354, and At() / Pi rises by 0.1 everywhere.
  more.c[0] = missing * (Pi / 0.886227f);
  // The factor comes last and scales the least light too: with ambient at 0 it is dark all the
  // same.
  return (light + more) * std::max(look.ambient, 0.0f);
}

void Wear() {
  drawn->worn = Material::Of("QUELT/Sky/CubeSky");
  drawn->worn->Set("_Light", 1.0f);
}

void Show(const Ref<ReflectionProbe>& cube) {
  drawn->seen = cube;
  drawn->worn->Set("_Tex", Own<Texture>(cube->texture()));
  // Goes with the size of the cube: 10 for the sharp one of 1024 pixels, 8 for the soft one of
  // 256. So it has to be set again whenever the cube changes.
  drawn->worn->Set("_Levels", std::log2(static_cast<float>(cube->resolution)));
}

// Draws the sharp cube while the soft one is seen, and asks each frame whether it is done. The
// cube can go away with its node during any of these waits, so it is tested after each of them.
Task<> Sharpen(Ref<ReflectionProbe> cube) {
  co_await NextFrame();
  const int request = cube ? cube->Render(true) : 0;
  while (cube && !cube->Finished(request)) co_await NextFrame();
  if (!cube || cube != drawn->sharp) co_return;
  Show(cube);
  QueltAtmosphere::Apply(*look);  // the ground mirrors it
}

void Draw(const SkyPreset& sky, Node& node) {
  const Own<Material> painted = SceneLookPresets::SkyMaterial(sky);
  // What was drawn before stays as it is, id included, so the next Wish tries again.
  if (!painted) return;
  if (!drawn->sharp) {  // each sky is drawn over the last one: the sharp cube takes 64 MB
    Node& holder = node.AddChild("Sky");
    drawn->felt = Probe(holder, "Light", Coarse);
    drawn->soft = Probe(holder, "Soft", Soft);
    drawn->sharp = Probe(holder, "Sharp", Sharp);
  }
  drawn->id = sky.id;
  drawn->height = sky.sunPitch;
  // The old light belongs to the old sky. Until the new one has been read, Wish leaves the ambient
  // light out.
  drawn->around.reset();
  for (const Ref<ReflectionProbe>& cube : {drawn->felt, drawn->soft, drawn->sharp}) cube->sky = painted;
  drawn->felt->Render();
  Wear();
  if (*Quelt::UI::QueltLoadingCover::IsShowing) {
    drawn->sharp->Render();
    Show(drawn->sharp);
  } else {  // nobody shall wait for it
    drawn->soft->Render();
    Show(drawn->soft);
    Sharpen(drawn->sharp).Forget();
  }
  // Shared with the callback, which ends the wait before it looks at the result: a failed or
  // outdated reading must not hold up the opening of the room.
  const auto wait = std::make_shared<RoomOpening::Wait>("the sky", 5);
  QueltProbeLight::Read(drawn->felt->texture(), Action<const QueltProbeLight::Around*>(
                                                    [id = sky.id, wait](const QueltProbeLight::Around* around) {
                                                      wait->End();
                                                      // Another sky may have been drawn while this one was
                                                      // being read.
                                                      if (!around || drawn->id != id) return;
                                                      drawn->around = *around;
                                                      QueltAtmosphere::Apply(*look);
                                                    }));
}

}  // namespace

RoomLight::Wish QueltAtmosphere::Wish(const SceneLookBlock& wanted, Node& under, std::optional<float> height) {
  SkyPreset sky = SceneLookPresets::Sky(wanted.sky);
  sky.sunPitch = height.value_or(sky.sunPitch);
  // The cubes hang below the node that was given when they were made. If that node is gone, sharp
  // is empty and they are made anew below this one.
  if (drawn->id != sky.id || drawn->height != sky.sunPitch || !drawn->sharp) Draw(sky, under);
  if (!drawn->worn) return {};
  const Color tint = TintOf(wanted);
  Material& worn = *drawn->worn;
  worn.Set("_Tint", Color{tint.r / 2, tint.g / 2, tint.b / 2, tint.a / 2});
  worn.Set("_Exposure", std::max(wanted.skyBright, 0.0f));
  worn.Set("_Rotation", TurnOf(wanted));
  worn.Set("_Blur", Clamp01(wanted.skyBlur));

  RoomLight::Wish wish{.sky = drawn->worn};
  const float strength = sky.sunStrength * std::max(wanted.sun, 0.0f);
  const Quaternion turn = sky.Sun(wanted.skyTurn);
  wish.sun = {turn, sky.sunColour, strength};
  const Vector3 haze = Environment::Now().tone.Before(sky.fogColour);
  wish.fog = {{ToDisplay(haze.x), ToDisplay(haze.y), ToDisplay(haze.z)}, sky.fogDensity * std::max(wanted.haze, 0.0f)};
  if (drawn->around) {
    const Vector3 colour{ToLinear(sky.sunColour.r), ToLinear(sky.sunColour.g), ToLinear(sky.sunColour.b)};
    // Turned -Forward points to the sun, and its y is the sine of the sun's height: 0.5 at 30
    // degrees, so flat ground gets half of the strength. Below the horizon it counts as 0.
    wish.ambient = LightAround(*drawn->around, wanted, colour * (strength * std::max((turn * -Forward).y, 0.0f)));
  }
  return wish;
}

// Goes through the same steps as Draw with a cube of 32 pixels and throws the light away. It
// leaves id and sharp unset, so the first Wish still draws the real sky. Once there is a sharp
// cube it does nothing.
void QueltAtmosphere::Rehearse(const SceneLookBlock& wanted, Camera& eye) {
  const Own<Material> painted = SceneLookPresets::SkyMaterial(SceneLookPresets::Sky(wanted.sky));
  if (drawn->sharp || !painted) return;
  ReflectionProbe& cube = Probe(eye.node(), "Sky", Coarse);
  cube.sky = painted;
  cube.Render();
  QueltProbeLight::Read(cube.texture(), Action<const QueltProbeLight::Around*>([](const QueltProbeLight::Around*) {}));
  Wear();
  Show(Ref<ReflectionProbe>(cube));
  // A box of two metres around the camera, so it is seen from within, and by this camera alone.
  DrawOnce(Mesh::Box(), drawn->worn, Matrix4::Pose(eye.node().position(), {}, One * 2), 0, &eye);
}

void QueltAtmosphere::Apply(const SceneLookBlock& wanted) {
  *look = wanted;
  // The look is kept even when no ground stands, for Colour and for the callbacks that apply it
  // again.
  if (QueltGround::Here) RoomLight::Say(RoomLight::Look, Wish(wanted, QueltGround::Here->node()));
}

void QueltAtmosphere::Colour(Material& ground) {
  const SkyPreset& sky = SceneLookPresets::Sky(look->sky);
  ground.Set("_SoftShare", Vector4{sky.groundShare.r, sky.groundShare.g, sky.groundShare.b, 0});
  if (drawn->seen) ground.Set("_Sky", Own<Texture>(drawn->seen->texture()));
  const float turn = TurnOf(*look) * ToRadians;
  // Cosine and sine are worked out here once: a turn of 90 degrees goes in as 0 and 1.
  ground.Set("_SkyTurn", Vector4{std::cos(turn), std::sin(turn), std::max(look->skyBright, 0.0f), 0});
}
