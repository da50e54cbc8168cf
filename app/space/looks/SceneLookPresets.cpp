/*
 * Holds the tables of skies and grounds a scene can have and makes materials from them. For a sky,
 * the SkyPreset with sun and haze and the Painted row of the same id are brought together in
 * SkyMaterial, which makes a new material at each call. For a ground, Draw has the pictures drawn
 * on a worker and shares the textures; GroundMaterial shares the finished material too, while
 * OpenGroundMaterial makes one per call. The shared maps hold Refs, so what nobody owns any longer
 * is made again when next asked for.
 */
#include "app/space/looks/SceneLookPresets.h"

#include <map>

#include "base/PerRun.h"
#include "base/Workers.h"
#include "content/spaces/GroundPictures.h"
#include "engine/device/Texture.h"
#include "engine/render/Environment.h"

namespace {

// How a sky is painted. Colours are what one sees.
struct Painted {
  // Hex colours, from the lower sky to the upper. The lowest of all, _At0, is not here:
  // SkyMaterial takes it from the preset's fogColour.
  uint32_t at6, at20, at45, at90;
  float disc;  // degrees across, halved; none: no sun is seen
  uint32_t discColour;
  float discLight;
  // The first three numbers go to the shader as they are, without the tone.Before that the hex
  // colours pass through, so they are light and not what one sees.
  Vector4 glow, halo;  // light, and how narrow
  uint32_t far, near;  // hills
  // With cover at 0, as in a row that leaves this as {}, there are none of these clouds.
  // SkyMaterial sends from and to in the fourth numbers of the two colours.
  struct Thin {        // clouds that lie flat: how much, how soft, how large, how long
    float cover = 0, edge = 0.25f, scale = 0.9f, stretch = 2.4f;
    uint32_t dark = 0, bright = 0;
    float from = 6, to = 40;
  } thin;
  float stars = 0;
  uint32_t cloudDark = 0, cloudBright = 0;
  // Each goes to a property of its own, _Cloud0 upwards; the longest list here reaches _Cloud13.
  std::vector<Vector4> clouds = {};  // round ones: the side on which they stand, height, size
};

// Built at the first call and kept, so the reference stays good. The id has to be one from
// MakeSkies: the lookup has no fallback, so a new sky needs an entry in both places.
const Painted& PaintOf(std::string_view id) {
  static const auto row = [] {
    std::vector<Vector4> all;
    // Fourteen steps of 0.45 make 6.3, about a full turn in radians, so the ring closes almost
    // evenly. Even ones are low and small, odd ones higher and larger: i = 1 stands at 0.15, with
    // height 0.3 and size 0.25.
    for (int i = 0; i < 14; ++i)
      all.push_back({-0.3f + 0.45f * static_cast<float>(i), i % 2 ? 0.3f : 0.12f, i % 2 ? 0.25f : 0.14f, 0});
    return all;
  }();
  // Values go by position, in the order of the fields of Painted, so a new field belongs at the
  // end or in every row. What a row leaves out keeps its default: clear stops after the hills and
  // has no clouds or stars, while day must write {} and 0 for thin and stars to reach its cloud
  // colours. std::less<> lets a string_view be looked up without making a string.
  static const std::map<std::string, Painted, std::less<>> all{{"day",
                                                                {0xC3D9EE,
                                                                 0xABCCEE,
                                                                 0x8CB9E8,
                                                                 0x6DA2DC,
                                                                 1.3f,
                                                                 0xFFFBEF,
                                                                 3,
                                                                 {.16f, .13f, .08f, 8},
                                                                 {.5f, .45f, .35f, 200},
                                                                 0xA3B9C9,
                                                                 0x9AB7A8,
                                                                 {},
                                                                 0,
                                                                 0xCFDDEB,
                                                                 0xF7F7F4,
                                                                 {{-.18f, .13f, .12f, 0},
                                                                  {.62f, .2f, .2f, 0},
                                                                  {1.7f, .3f, .24f, 0},
                                                                  {2.9f, .17f, .18f, 0},
                                                                  {4.1f, .26f, .26f, 0},
                                                                  {5.3f, .2f, .2f, 0}}}},
                                                               {"clear",
                                                                {0xBBDCF3,
                                                                 0x92C6F0,
                                                                 0x66A9E8,
                                                                 0x4389D4,
                                                                 1.3f,
                                                                 0xFFFCF2,
                                                                 3,
                                                                 {.14f, .12f, .08f, 8},
                                                                 {.6f, .55f, .45f, 260},
                                                                 0xA9C8DA,
                                                                 0x9FC6B4}},
                                                               {"clouds",
                                                                {0xC9DAE4,
                                                                 0xACCDE6,
                                                                 0x8DB9E0,
                                                                 0x76A5D2,
                                                                 1.3f,
                                                                 0xFFFAEE,
                                                                 3,
                                                                 {.2f, .17f, .11f, 6},
                                                                 {.4f, .36f, .3f, 160},
                                                                 0xAEC0BC,
                                                                 0xA3B89F,
                                                                 {},
                                                                 0,
                                                                 0xC3D0DC,
                                                                 0xF7F6F1,
                                                                 row}},
                                                               {"golden",
                                                                {0xE9BE88,
                                                                 0xDFCBB0,
                                                                 0xA3B7C6,
                                                                 0x6E92BB,
                                                                 1.4f,
                                                                 0xFFF3CF,
                                                                 3,
                                                                 {.55f, .33f, .1f, 7},
                                                                 {.8f, .5f, .2f, 60},
                                                                 0xB4926C,
                                                                 0x98865E,
                                                                 {.55f, .25f, .9f, 2.4f, 0xC2A390, 0xFFE3B0, 6, 40}}},
                                                               {"sunset",
                                                                {0xEFA676,
                                                                 0xE2A18F,
                                                                 0x9C8CAB,
                                                                 0x5B6A9C,
                                                                 1.7f,
                                                                 0xFFE9B8,
                                                                 3,
                                                                 {.6f, .25f, .08f, 6},
                                                                 {.8f, .4f, .13f, 50},
                                                                 0xA9755F,
                                                                 0x805C57,
                                                                 {.56f, .25f, .9f, 2.8f, 0x9A7893, 0xFFC093, 5, 40}}},
                                                               {"dawn",
                                                                {0xEFC0AB,
                                                                 0xE6C9CB,
                                                                 0xB3BCDA,
                                                                 0x809CCC,
                                                                 1.5f,
                                                                 0xFFF0DC,
                                                                 3,
                                                                 {.45f, .24f, .16f, 6},
                                                                 {.6f, .4f, .26f, 60},
                                                                 0xA98C8B,
                                                                 0x87797F,
                                                                 {.55f, .25f, .8f, 2.6f, 0xB9A6BE, 0xFFDDCB, 5, 40}}},
                                                               {"overcast",
                                                                {0x989EA5,
                                                                 0xADB4BC,
                                                                 0xBAC1C9,
                                                                 0xC3CAD2,
                                                                 0,
                                                                 0,
                                                                 0,
                                                                 {.1f, .1f, .1f, 4},
                                                                 {0, 0, 0, 200},
                                                                 0x7C8489,
                                                                 0x747D7D,
                                                                 {.85f, .5f, .8f, 1.5f, 0x8F98A2, 0xD0D6DC, 3, 80}}},
                                                               {"mist",
                                                                {0x9EA0A6,
                                                                 0xB6BAC0,
                                                                 0xCBCFD5,
                                                                 0xD6DADF,
                                                                 2.2f,
                                                                 0xF0F0EE,
                                                                 1,
                                                                 {.16f, .16f, .15f, 5},
                                                                 {.3f, .3f, .28f, 40},
                                                                 0x898A8E,
                                                                 0x898A8E}},
                                                               {"moon",
                                                                {0x5A6E9E,
                                                                 0x364A7E,
                                                                 0x22325F,
                                                                 0x141D44,
                                                                 1.6f,
                                                                 0xF6F1DE,
                                                                 1,
                                                                 {.07f, .1f, .15f, 5},
                                                                 {.2f, .22f, .25f, 90},
                                                                 0x2D3C56,
                                                                 0x263449,
                                                                 {.5f, .25f, .9f, 2.4f, 0x2F3E60, 0x7D90B2, 5, 40},
                                                                 1}},
                                                               {"night",
                                                                {0x44548A,
                                                                 0x2A3768,
                                                                 0x192248,
                                                                 0x0E1433,
                                                                 1.0f,
                                                                 0xEEF0EC,
                                                                 1,
                                                                 {.05f, .07f, .1f, 6},
                                                                 {.2f, .22f, .26f, 90},
                                                                 0x1C2337,
                                                                 0x181E30,
                                                                 {},
                                                                 1}}};
  return all.find(id)->second;
}

// If the least light has no colour of its own, there is none. At night the haze colours the light on the ground.
std::vector<SkyPreset> MakeSkies() {
  // The label key comes from the id: day gives look.sky.day. least is a hex colour, where 0 means
  // black, and ground is how much of the soft light the ground gets.
  const auto sky = [](const char* id, float yaw, float pitch, Color sun, float strength, Color fog, float density,
                      float soft, uint32_t least = 0, float ground = 1) {
    // Of the skies below, moon at .32 and night at .24 count as night; overcast at .8 and mist at
    // .7 stay grey.
    const bool night = ground < 0.5f;
    // hazy is the haze's colour scaled until its green equals ground, so fog.g may not be 0. For
    // moon, 0.32 with haze .18, .231, .333 gives about .249, .32, .461; half way from grey that is
    // .285, .32, .391.
    const Color grey{ground, ground, ground}, hazy{ground * fog.r / fog.g, ground, ground * fog.b / fog.g};
    return SkyPreset{id,
                     std::string("look.sky.") + id,
                     yaw,
                     pitch,
                     sun,
                     strength,
                     fog,
                     density,
                     soft,
                     least ? Color::Hex(least) : Color{0, 0, 0},
                     night ? Lerp(grey, hazy, 0.5f) : grey};
  };
  // The first is what Sky gives for an unknown id, and the order is the one people are offered, so
  // day stays in front. After the id come yaw and pitch of the sun, its colour and strength, haze
  // colour and density, and softness.
  return {sky("day", 34.1f, 48, {1, .95f, .87f}, 1.3f, {.663f, .702f, .776f}, .002f, .95f),
          sky("clear", 36.2f, 50, {1, .96f, .9f}, 1.45f, {.722f, .804f, .875f}, .0016f, 1.1f),
          sky("clouds", 36.2f, 43, {1, .95f, .88f}, 1.1f, {.745f, .761f, .729f}, .0025f, 1.05f),
          sky("golden", 36.2f, 11, {1, .62f, .3f}, 1.8f, {.718f, .58f, .427f}, .0035f, 1.15f),
          sky("sunset", 36.2f, 7, {1, .55f, .3f}, 1.5f, {.761f, .545f, .392f}, .004f, 1.4f),
          sky("dawn", 36.2f, 6, {1, .68f, .58f}, 1.25f, {.667f, .545f, .502f}, .0035f, 1.15f),
          sky("overcast", -11.6f, 62, {.86f, .9f, .96f}, .55f, {.502f, .506f, .514f}, .005f, .95f, 0, .8f),
          sky("mist", 39, 46, {.95f, .95f, 1}, .3f, {.557f, .557f, .569f}, .02f, 1.3f, 0, .7f),
          sky("moon", 36.2f, 26, {.55f, .66f, 1}, .3f, {.18f, .231f, .333f}, .004f, 3, 0x959BAF, .32f),
          sky("night", -78.4f, 52, {.5f, .6f, 1}, .16f, {.118f, .133f, .188f}, .004f, 3, 0x9298AB, .24f)};
}

// Refs, so the map keeps no material alive: an entry whose material is gone reads as null, just
// like an id never asked for.
PerRun<std::map<std::string, Ref<Material>>> clad;
PerRun<std::map<std::string, std::pair<Ref<Texture>, Ref<Texture>>>> pictures;

Own<Texture> Repeating(const Pixels& pixels, int samples) {
  return Make<Texture>(pixels, TextureOptions{.wrap = Wrap::Repeat, .mips = true, .anisotropy = samples});
}

// Owns both pictures, since the map above does not: they live on in here while a caller builds its
// material.
struct Drawn {
  Own<Texture> colour, bump;
};
// Drawn beside the main thread, once for all who show it at a time.
Task<Drawn> Draw(std::string id) {
  // Makes Owns of whatever the map still has. Both must be there to count: an open marble ground
  // uses the colour picture alone, so the bump picture may be gone while the colour is still
  // shown. Then both are drawn again.
  const auto known = [id] {
    return Drawn{Own<Texture>(pictures.Get()[id].first.Get()), Own<Texture>(pictures.Get()[id].second.Get())};
  };
  if (Drawn here = known(); here.colour && here.bump) co_return here;
  // Only the drawing itself runs on the worker, with its own copy of the id. The map and the
  // textures are left to the code around it.
  const GroundPictures drawn = co_await Workers::Run([id] { return GroundPictures::Draw(id); });
  if (Drawn here = known(); here.colour && here.bump) co_return here;  // somebody else was quicker
  Drawn made{Repeating(drawn.colour, 8), Repeating(drawn.bump, 8)};
  pictures.Get()[id] = {Ref<Texture>(made.colour.Get()), Ref<Texture>(made.bump.Get())};
  co_return made;
}

}  // namespace

// ---- skies

Quaternion SkyPreset::Sun(float turned) const { return Quaternion::Euler({sunPitch, sunYaw + 180 - turned, 0}); }

const std::vector<SkyPreset>& SceneLookPresets::Skies() {
  static const std::vector<SkyPreset> all = MakeSkies();
  return all;
}

const SkyPreset& SceneLookPresets::Sky(std::string_view id) {
  const auto found = std::ranges::find(Skies(), id, &SkyPreset::id);
  // An exact match or the first, so callers get a valid preset for an empty or outdated id too.
  return found == Skies().end() ? Skies().front() : *found;
}

// Gives null where the material cannot be made, so callers check. The preset has to be one of
// Skies, as PaintOf knows those ids alone.
Own<Material> SceneLookPresets::SkyMaterial(const SkyPreset& sky) {
  Own<Material> made = Material::Of("Sky/Drawn");
  if (!made) return nullptr;
  const Painted& paint = PaintOf(sky.id);
  const Environment::Tone tone;
  // Table colours are what one sees at the end, so the tone is undone first, and by multiplies the
  // light after that: the disc of day is 3 times as bright as its colour. w carries some other
  // number, to save a property.
  const auto light = [&](uint32_t colour, float by = 1, float w = 0) {
    const Vector3 before = tone.Before(Color::Hex(colour)) * by;
    return Vector4{before.x, before.y, before.z, w};
  };
  constexpr float Edge = 0.1f;  // degrees
  // Sun() turns Forward into the way the light travels, its 180 degrees having faced it away from
  // where the sun stands; -Forward thus points back at the sun.
  const Vector3 towards = sky.Sun() * -Forward, haze = tone.Before(sky.fogColour);
  made->name = "Sky " + sky.id;
  // The disc goes along in radians: 1.3 degrees for day become about 0.0227.
  made->Set("_Sun", Vector4{towards.x, towards.y, towards.z, paint.disc * ToRadians});
  made->Set("_Disc", light(paint.discColour, paint.discLight, Edge * ToRadians));
  made->Set("_Glow", paint.glow);
  made->Set("_Halo", paint.halo);
  made->Set("_At0", Vector4{haze.x, haze.y, haze.z, 0});
  made->Set("_At6", light(paint.at6));
  made->Set("_At20", light(paint.at20));
  made->Set("_At45", light(paint.at45));
  made->Set("_At90", light(paint.at90));
  made->Set("_HillsFar", light(paint.far));
  made->Set("_HillsNear", light(paint.near));
  const Painted::Thin& thin = paint.thin;
  made->Set("_Thin", Vector4{thin.cover, thin.edge, thin.scale, thin.stretch});
  made->Set("_ThinDark", light(thin.dark, 1, thin.from));
  made->Set("_ThinBright", light(thin.bright, 1, thin.to));
  made->Set("_Stars", Vector4{paint.stars, 0, 0, 0});
  made->Set("_CloudDark", light(paint.cloudDark));
  made->Set("_CloudBright", light(paint.cloudBright));
  // A sky with fewer clouds leaves the remaining properties at the material's own defaults;
  // nothing has to be cleared, as the material is new.
  for (size_t i = 0; i < paint.clouds.size(); ++i) made->Set("_Cloud" + std::to_string(i), paint.clouds[i]);
  return made;
}

// ---- grounds

const std::vector<GroundPreset>& SceneLookPresets::Grounds() {
  static const std::vector<GroundPreset> all = [] {
    // By position: id, label, tileMetres, gloss, drift, bump, patches, second. Water drifts by
    // 0.012 of its picture a second, and as that is 12 m wide, it flows 0.144 m a second.
    std::vector<GroundPreset> made{{"slab", "look.ground.slab", 4, 0.25f, 0, .4f, .08f, 0},
                                   {"marble", "look.ground.marble", 4, 0.85f, 0, 0, .04f, .35f},
                                   {"concrete", "look.ground.concrete", 6, 0.2f, 0, .3f, .1f, .5f},
                                   {"pavers", "look.ground.pavers", 3, 0.2f, 0, .5f, .1f, 0},
                                   {"grass", "look.ground.grass", 5, 0.05f, 0, .4f, .16f, .5f},
                                   {"water", "look.ground.water", 12, 0.95f, 0.012f, .1f, .08f, .5f},
                                   {"studio", "look.ground.studio", 10, 0.45f, 0, 0, .03f, 0}};
    // Taken from the picture itself, so that the ground seen from afar has the same tone as close
    // by. The first call of Grounds works this out for all seven.
    for (GroundPreset& ground : made) ground.colour = GroundPictures::Mean(ground.id);
    return made;
  }();
  return all;
}

const GroundPreset& SceneLookPresets::Ground(std::string_view id) {
  const auto found = std::ranges::find(Grounds(), id, &GroundPreset::id);
  return found == Grounds().end() ? Grounds().front() : *found;
}

Task<Own<Material>> SceneLookPresets::GroundMaterial(std::string id) {
  // An unknown id becomes that of the first ground here, and so shares its material instead of
  // getting an entry of its own.
  id = Ground(id).id;
  if (Material* known = clad.Get()[id].Get()) co_return Own<Material>(known);
  const Drawn drawn = co_await Draw(id);
  // Another call for the same ground may have finished during the wait. Without this second look
  // the two would hold different materials. From here to the store there is no further wait, so no
  // other call can slip in between on this thread.
  if (Material* known = clad.Get()[id].Get()) co_return Own<Material>(known);
  Own<Material> ground = Material::Of("QUELT/Clad");
  if (!ground) co_return nullptr;
  ground->name = "Ground " + id;
  ground->Set("_BaseMap", drawn.colour);
  ground->Set("_BumpMap", drawn.bump);
  ground->Set("_Smoothness", Ground(id).gloss);
  clad.Get()[id] = ground;
  co_return ground;
}

// Unlike GroundMaterial this gives a new material each time, which its caller may change; the
// pictures are still shared through Draw.
Task<Own<Material>> SceneLookPresets::OpenGroundMaterial(std::string id) {
  const GroundPreset& preset = Ground(id);
  id = preset.id;
  const Drawn drawn = co_await Draw(id);
  // Drawn once, at the first call that gets here, and kept for good, as it is the same for each
  // ground.
  static const Own<Texture> noise = Repeating(GroundPictures::Noise(), 1);
  Own<Material> ground = Material::Of("QUELT/Ground");
  if (!ground) co_return nullptr;
  ground->name = "Open ground " + id;
  ground->Set("_BaseMap", drawn.colour);
  // Marble and studio have a bump of 0 and go without the picture.
  if (preset.bump > 0) ground->Set("_BumpMap", drawn.bump);
  ground->Set("_Noise", noise);
  ground->Set("_Smoothness", preset.gloss);
  ground->Set("_BumpScale", preset.bump);
  // Packed as how blotchy, how much of a second reading, and 1 or 0 for moving: water sends 0.08,
  // 0.5, 1.
  ground->Set("_Vary", Vector4{preset.patches, preset.second, preset.Moves() ? 1.0f : 0.0f, 0});
  co_return ground;
}
