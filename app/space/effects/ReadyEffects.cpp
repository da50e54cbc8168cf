/*
 * Builds eight ready effects out of particle layers and lists them in one fixed table. Each table
 * row points to a builder, which gets a node and hangs one child per layer below it through Add.
 * The builders keep no state, so one can run for as many nodes as needed. Heights and widths in
 * the table are written by hand and have to follow the numbers in the builders.
 */
#include "app/space/effects/ReadyEffects.h"

#include "engine/render/ParticleRenderer.h"

namespace {

using Shape = ParticleRenderer::Shape;
using Look = ParticleRenderer::Look;

// Makes one layer: the shape picks the material, the look gives the numbers, and the place is
// relative to the effect's node. Fields a look leaves out keep their defaults, and those it names
// must stand in the order in which Look declares them, or it won't compile.
void Add(Node& node, const char* name, Shape shape, const Look& look, Vector3 at = {}) {
  Node& layer = node.AddChild(name);
  layer.SetLocalPosition(at);
  layer.Add<ParticleRenderer>([&](ParticleRenderer& made) {
    made.SetMaterial(ParticleRenderer::Surface(shape));
    made.SetLook(look);
  });
}

// Four layers share the node, each starting at its own height. Only the smoke is lit; glow, flames
// and sparks have a glow value instead.
void BuildFire(Node& node) {
  Add(node, "Smoke", Shape::Soft,
      {.rate = 7,
       .begun = true,
       .radius = 0.15f,
       .slant = 8,
       .life = {1.8f, 2.8f},
       .speed = {0.6f, 0.9f},
       .size = {0.35f, 0.6f},
       .sway = 0.08f,
       .first = {0.36f, 0.34f, 0.33f, 0.28f},
       .other = {0.5f, 0.48f, 0.46f, 0.2f},
       .grow = 0.5f,
       .grown = 2,
       .appears = 0.35f,
       .goes = 0.6f,
       .lit = true},
      Up * 0.7f);
  Add(node, "Glow", Shape::Soft,
      {.rate = 6,
       .begun = true,
       .radius = 0.1f,
       .life = {0.5f, 0.8f},
       .speed = {0.1f, 0.2f},
       .size = {1.3f, 1.7f},
       .first = {1, 0.5f, 0.12f, 0.16f},
       .other = {1, 0.62f, 0.2f, 0.2f},
       .appears = 0.4f,
       .goes = 0.6f,
       .glow = 1},
      Up * 0.35f);
  // The fastest and longest-lived flame climbs 1.3 * 0.95, about 1.24 m, from 0.12 m up. It ends
  // near 1.36 m, below the 1.7 m in the table.
  Add(node, "Flames", Shape::Flame,
      {.rate = 60,
       .begun = true,
       .radius = 0.24f,
       .slant = -12,
       .life = {0.45f, 0.95f},
       .speed = {0.7f, 1.3f},
       .size = {0.26f, 0.46f},
       .length = 1.5f,
       .first = {1, 0.82f, 0.36f, 0.75f},
       .other = {1, 0.62f, 0.16f, 0.8f},
       .late = {0.95f, 0.3f, 0.1f, 0.6f},
       .grown = 0.3f,
       .appears = 0.18f,
       .goes = 0.45f,
       .glow = 0.45f},
      Up * 0.12f);
  Add(node, "Sparks", Shape::Soft,
      {.rate = 9,
       .begun = true,
       .radius = 0.2f,
       .slant = 20,
       .life = {0.9f, 1.8f},
       .speed = {0.9f, 1.6f},
       .size = {0.025f, 0.05f},
       .sway = 0.12f,
       .first = {1, 0.78f, 0.35f, 1},
       .other = {1, 0.6f, 0.2f, 1},
       .appears = 0.05f,
       .goes = 0.4f,
       .glow = 0.7f},
      Up * 0.3f);
}

void BuildSmoke(Node& node) {
  Add(node, "Smoke", Shape::Soft,
      {.rate = 12,
       .begun = true,
       .radius = 0.12f,
       .slant = 10,
       .life = {3, 4.5f},
       .speed = {0.45f, 0.75f},
       .size = {0.4f, 0.7f},
       .sway = 0.12f,
       .first = {0.82f, 0.82f, 0.84f, 0.3f},
       .other = {0.66f, 0.66f, 0.7f, 0.24f},
       .grow = 0.4f,
       .grown = 2.6f,
       .appears = 0.2f,
       .goes = 0.7f,
       .lit = true});
}

void BuildRain(Node& node) {
  constexpr float High = 5, Speed = 8;
  // Drops start 5 m up and fall at 8 m/s, so a life of 5 / 8 = 0.625 s ends just at the ground. At
  // 1400 a second about 875 are in the air, which stays under the limit of 1000; a greater height
  // or rate needs a higher limit.
  Add(node, "Drops", Shape::Drop,
      {.rate = 1400,
       .begun = true,
       .most = 1000,
       .box = {6, 0, 6},
       .life = {High / Speed, High / Speed},
       .speed = {-Speed, -Speed},
       .size = {0.018f, 0.03f},
       .length = 15,
       .first = {0.9f, 0.95f, 1, 0.75f},
       .other = {0.8f, 0.88f, 0.97f, 0.5f},
       .appears = 0.05f,
       .goes = 0.05f,
       .lit = true},
      Up * High);
  // Splashes are not tied to single drops: they appear by themselves over the same 6 by 6 m,
  // slightly above the ground.
  Add(node, "Splashes", Shape::Ring,
      {.rate = 160,
       .begun = true,
       .box = {6, 0, 6},
       .life = {0.2f, 0.3f},
       .speed = {0.1f, 0.3f},
       .size = {0.05f, 0.09f},
       .first = {0.9f, 0.95f, 1, 0.55f},
       .other = {0.9f, 0.95f, 1, 0.35f},
       .grow = 0.3f,
       .appears = 0.01f,
       .goes = 0.9f,
       .lit = true},
      Up * 0.03f);
}

void BuildSnow(Node& node) {
  constexpr float High = 4.5f;
  // An average flake sinks 0.66 m/s for 6.75 s, about 4.5 m, which is the height it starts from.
  // Whoever changes the speed has to change the life as well. At most 110 * 7.5 = 825 flakes exist
  // at once, under the limit of 900.
  Add(node, "Flakes", Shape::Soft,
      {.rate = 110,
       .begun = true,
       .most = 900,
       .box = {6, 0, 6},
       .life = {6, 7.5f},
       .speed = {-0.6f, -0.72f},
       .size = {0.035f, 0.08f},
       .sway = 0.16f,
       .first = {1, 1, 1, 1},
       .other = {0.93f, 0.96f, 1, 0.9f},
       .appears = 0.04f,
       .goes = 0.08f},
      Up * High);
}

void BuildConfetti(Node& node) {
  // With a rate of 0, all paper comes from the two bursts: 130 + 60 = 190 pieces, under the limit
  // of 260. The last of them is gone after 0.25 + 5.5 = 5.75 s, within the duration of 6.
  Add(node, "Paper", Shape::Flake,
      {.rate = 0,
       .bursts = {{0, 130}, {0.25f, 60}},
       .duration = 6,
       .most = 260,
       .radius = 0.12f,
       .slant = 24,
       .life = {4, 5.5f},
       .speed = {5, 11},
       .size = {0.09f, 0.15f},
       .force = Up * -2.6f,
       .drag = 2.2f,
       .sway = 0.2f,
       .spin = 0.8f,
       .hues = {{0.87f, 0.45f, 0.33f},
                {0.94f, 0.71f, 0.28f},
                {0.17f, 0.62f, 0.55f},
                {0.36f, 0.6f, 0.86f},
                {0.93f, 0.52f, 0.66f},
                {0.98f, 0.96f, 0.9f}},
       .appears = 0.01f,
       .goes = 0.08f});
}

void BuildBubbles(Node& node) {
  // Uses the same ring shape as the splashes of the rain, but larger and slower: a bubble rises
  // between 0.25 * 4 = 1 m and 0.55 * 6 = 3.3 m.
  Add(node, "Bubbles", Shape::Ring,
      {.rate = 9,
       .begun = true,
       .radius = 0.35f,
       .slant = 15,
       .life = {4, 6},
       .speed = {0.25f, 0.55f},
       .size = {0.08f, 0.24f},
       .sway = 0.2f,
       .first = {0.85f, 0.95f, 1, 0.75f},
       .other = {1, 0.88f, 0.96f, 0.7f},
       .grow = 0.4f,
       .appears = 0.05f,
       .goes = 0.02f,
       .glow = 0.2f});
}

void BuildSparkles(Node& node) {
  // Raised by 1 m so that the box of 1.8 m around it reaches from 0.1 to 1.9 m and doesn't sink
  // into the ground. By its own speed a sparkle drifts 0.1 * 3.2 = 0.32 m at most.
  Add(node, "Sparkles", Shape::Star,
      {.rate = 16,
       .begun = true,
       .box = {1.8f, 1.8f, 1.8f},
       .slant = 180,
       .life = {1.6f, 3.2f},
       .speed = {0.02f, 0.1f},
       .size = {0.12f, 0.28f},
       .sway = 0.12f,
       .first = {1, 0.9f, 0.6f, 1},
       .other = {1, 1, 0.92f, 1},
       .appears = 0.3f,
       .goes = 0.4f,
       .glow = 0.7f},
      Up);
}

void BuildFountain(Node& node) {
  // Speed, pull and life belong together. Straight up, 5 to 5.8 m/s against 9.81 m/s² rises 1.27
  // to 1.71 m and is back after 1.02 to 1.18 s, which the life of 1.05 to 1.2 s just covers. A
  // faster jet needs a longer life, or the water vanishes in the air.
  Add(node, "Water", Shape::Drop,
      {.rate = 420,
       .begun = true,
       .radius = 0.05f,
       .slant = 14,
       .life = {1.05f, 1.2f},
       .speed = {5, 5.8f},
       .size = {0.02f, 0.045f},
       .force = Up * -9.81f,
       .length = 2.6f,
       .first = {0.88f, 0.95f, 1, 0.7f},
       .other = {0.7f, 0.86f, 0.98f, 0.55f},
       .grown = 1.4f,
       .appears = 0.02f,
       .goes = 0.15f,
       .lit = true});
  Add(node, "Mist", Shape::Soft,
      {.rate = 14,
       .begun = true,
       .radius = 0.5f,
       .life = {0.8f, 1.4f},
       .speed = {0.1f, 0.3f},
       .size = {0.4f, 0.7f},
       .first = {0.9f, 0.96f, 1, 0.12f},
       .other = {0.9f, 0.96f, 1, 0.06f},
       .lit = true});
}

// The name is also the last part of the template's path, as in "Effects/Rain", so renaming an
// effect changes where its template is found. Rain shows how the sizes follow its builder: 5 m
// high, 6 m wide.
constexpr ReadyEffects::Effect Effects[] = {{"Fire", "effects.fire", "local_fire_department", 1.7f, 1.4f, &BuildFire},
                                            {"Smoke", "effects.smoke", "cloud", 2.6f, 1.6f, &BuildSmoke},
                                            {"Rain", "effects.rain", "rainy", 5, 6, &BuildRain},
                                            {"Snow", "effects.snow", "weather_snowy", 4.5f, 6, &BuildSnow},
                                            {"Confetti", "effects.confetti", "celebration", 3.2f, 3, &BuildConfetti},
                                            {"Bubbles", "effects.bubbles", "bubble_chart", 2.4f, 1.6f, &BuildBubbles},
                                            {"Sparkles", "effects.sparkles", "auto_awesome", 2, 2, &BuildSparkles},
                                            {"Fountain", "effects.fountain", "water_drop", 1.7f, 1.8f, &BuildFountain}};

}  // namespace

std::span<const ReadyEffects::Effect> ReadyEffects::All() { return Effects; }

const ReadyEffects::Effect* ReadyEffects::Named(std::string_view name) {
  // Compares exactly, so "fire" doesn't find "Fire" and gives null. What is found points into the
  // fixed table and stays valid for the whole run.
  const auto found = std::ranges::find(Effects, name, &Effect::name);
  return found == std::end(Effects) ? nullptr : &*found;
}
