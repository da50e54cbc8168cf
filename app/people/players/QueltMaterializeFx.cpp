/*
 * Builds the short show of light at somebody's feet and computes its chime. Build adds one node
 * with a flat ring, an upright column, sparks and, where given, a sound; from then on OnLateFrame
 * sizes and fades the ring and the column by the real time since the start, and destroys the node
 * after 1.9 seconds. The materials come from the caller and may serve several shows at once, so
 * brightness is set for each renderer and not on them.
 */
#include "app/people/players/QueltMaterializeFx.h"

#include "app/interface/sound/QueltAudio.h"
#include "base/Random.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace {

MeshRenderer& AddQuad(Node& parent, std::string name, const Own<Material>& material) {
  return parent.AddChild(std::move(name)).Add<MeshRenderer>([&](MeshRenderer& quad) {
    quad.SetMesh(Mesh::Quad());
    quad.SetMaterial(material);
    quad.shadows = Shadows::Off;
    quad.receivesShadows = quad.lightFromPlace = quad.mirrorsPlace = false;
  });
}

void Fade(MeshRenderer& quad, float amount) {
  Overrides values;
  values.Set("_Fade", amount);
  quad.SetOverrides(values);
}

// Quick at first, then slower: half of the way with power 3 gives 1 - 0.125 = 0.875.
float Rise(float share, int power) { return 1 - std::pow(1 - Clamp01(share), static_cast<float>(power)); }

void PlayChime(Node& node, const Own<SoundClip>& chime) {
  node.Add<SoundSource>([&](SoundSource& source) {
    source.clip = chime;
    source.spatial = 1;
    source.rollOff = SoundSource::RollOff::Linear;
    source.minDistance = 2;
    source.maxDistance = 22;
    source.volume = 0.5f;
    source.playOnStart = true;
  });
  node.Add<Quelt::UI::QueltAudioSourceBus>();
}

}  // namespace

Node& QueltMaterializeFx::Build(Vector3 feet, float height, const Parts& parts) {
  Node& node = Scenes::Active().Add("QueltMaterializeFx");
  node.SetPosition(feet);
  node.layer = static_cast<uint8_t>(Layers::Number("NotInMap"));  // as people themselves
  QueltMaterializeFx& light = node.Add<QueltMaterializeFx>([&](QueltMaterializeFx& made) {
    made.height_ = height;
    made.began_ = Clock::RealTime();
  });
  light.ring_ = AddQuad(node, "Ring", parts.ring);
  light.ring_->node().SetLocalPose(Up * 0.02f, Quaternion::Around(Right, 90), One);
  light.column_ = AddQuad(node, "Column", parts.column);
  light.AddSparks(parts.spark);
  if (parts.chime) PlayChime(node, parts.chime);
  // Sets the first size and brightness at once, so it needs the ring, the column and the start
  // time in place.
  light.OnLateFrame();
  return node;
}

// From within the ring, most of them at once and the others a moment later.
void QueltMaterializeFx::AddSparks(const Own<Material>& material) {
  node().AddChild("Sparks").Add<ParticleRenderer>([&](ParticleRenderer& sparks) {
    sparks.SetMaterial(material);
    // The two bursts make 44 sparks, within the most of 48, and the last dies by 0.35 + 1.35 = 1.7
    // s, before the node goes at 1.9.
    sparks.SetLook({.rate = 0,
                    .bursts = {{0, 26}, {0.35f, 18}},
                    .duration = 0.6f,
                    .loops = false,
                    .most = 48,
                    .radius = 0.42f,
                    .thickness = 0.35f,
                    .slant = 6,
                    .life = {0.7f, 1.35f},
                    .speed = {0.35f, 1.5f},
                    .size = {0.05f, 0.13f},
                    .force = Up * (0.12f * 9.81f),  // they fall upwards
                    .other = {0.7f, 0.95f, 1, 1},
                    .grown = 0.2f,
                    .appears = 0.12f,
                    .goes = 0.88f});
  });
}

void QueltMaterializeFx::OnLateFrame() {
  const float share = static_cast<float>(Clock::RealTime() - began_) / Life;
  if (share >= 1) return Destroy(node());
  if (!ring_ || !column_) return;
  float width = 0.35f + 1.95f * Rise(share / 0.55f, 3);
  ring_->node().SetLocalScale({width, width, 1});
  Fade(*ring_, (1 - Clamp01(share / 0.7f)) * Clamp01(share / 0.05f));
  // Full height comes at a quarter of the life, 0.475 s: 2.43 m for a person of 1.8. The least of
  // 1 cm keeps the scale from being zero at the start.
  float high = std::max(Rise(4 * share, 2) * height_ * 1.35f, 0.01f);
  column_->node().SetLocalPose(Up * (high / 2), column_->node().localRotation(), {1.15f, high, 1});
  float light = Clamp01(share / 0.08f) * (1 - Clamp01((share - 0.45f) / 0.55f));
  if (const Camera* eye = Camera::Main()) {
    constexpr float Within = 0.6f, Before = 1.2f;  // metres; who stands in the light would see a sheet across the view
    Vector3 away = node().position() - eye->node().position();
    away.y = 0;
    // Turned only about the upright axis; straight above or below there is no direction, and the
    // last one stays.
    if (away.LengthSquared() > 1e-4f) column_->node().SetRotation(Quaternion::Looking(away));
    light *= Clamp01((away.Length() - Within) / (Before - Within));
  }
  Fade(*column_, light);
}

// ---- its sound

namespace {

std::shared_ptr<const SoundData> Sing() {
  struct Note {
    float pitch, begins, loud;
  };
  constexpr Note Notes[] = {
      {659.25f, 0, 0.55f}, {987.77f, 0.075f, 0.45f}, {1318.51f, 0.15f, 0.38f}, {1661.22f, 0.225f, 0.30f}};
  constexpr int Count = static_cast<int>(QueltMaterializeChime::Rate * QueltMaterializeChime::Length), End = 1764;
  auto sound = std::make_shared<SoundData>(SoundData{1, QueltMaterializeChime::Rate, std::vector<float>(Count)});
  Random air(7);
  float breath = 0, loudest = 1e-4f;
  for (int i = 0; i < Count; ++i) {
    float time = static_cast<float>(i) / QueltMaterializeChime::Rate, sample = 0;
    for (const Note& note : Notes) {
      float since = time - note.begins, turn = 2 * Pi * note.pitch * since;
      if (since < 0) continue;
      // Each note swells within 4 ms, so it starts without a click, and falls to about 37 % after
      // 0.32 s.
      sample += std::exp(-since / 0.32f) * Clamp01(since / 0.004f) * note.loud *
                (std::sin(turn) + 0.22f * std::sin(2 * turn) + 0.08f * std::sin(3.01f * turn));
    }
    // Goes 8 % of the way to a new random value with each sample, which leaves a soft hiss instead
    // of sharp noise.
    breath += 0.08f * (2 * air.Unit() - 1 - breath);
    sample += breath * std::sin(Pi * Clamp01(time / 0.9f)) * 0.35f;
    sound->samples[static_cast<size_t>(i)] = sample;
    loudest = std::max(loudest, std::abs(sample));
  }
  for (int i = 0; i < Count; ++i) {
    // The peak becomes 0.6, and the last 1764 samples, 0.08 s, sink to zero so the end doesn't
    // click. Loudest starts above zero, so silence can't divide by it.
    sound->samples[static_cast<size_t>(i)] *= 0.6f / loudest * Clamp01(static_cast<float>(Count - 1 - i) / End);
  }
  return sound;
}

}  // namespace

Own<SoundClip> QueltMaterializeChime::Make() { return SoundClip::Made("QueltArrive", Sing); }
