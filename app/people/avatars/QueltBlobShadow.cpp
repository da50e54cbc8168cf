#include "app/people/avatars/QueltBlobShadow.h"

#include "app/interface/kit/EditMarks.h"
#include "engine/bundles/Resources.h"
#include "engine/physics/Physics.h"
#include "engine/render/Light.h"
#include "engine/render/Quality.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

namespace {

// All that can lie under somebody's feet, or between them and the sun.
uint32_t Surroundings() {
  static const uint32_t layers = ~Layers::Mask({"Player", "LocalAvatarBody", "LocalAvatarHead", "UI", "Ignore Raycast",
                                                "Hand", "HandPlayer", "InHAnd", "Grabbing"});
  return layers;
}

}  // namespace

bool QueltBlobShadow::Wanted() {
  const Quality::Level& level = Quality::Now();
  return level.shadowSize == 0 || level.shadowDistance < 1 || !level.movingShadows;
}

void QueltBlobShadow::Attach(Node& player) {
  if (player.Below<QueltBlobShadow>()) return;
  Own<Material> material = Resources::Get<Material>(MaterialPath);
  if (!material) return Log::Warning("[QueltBlobShadow] Resources/" + std::string(MaterialPath) + " is missing.");
  Node& spot = player.AddChild("BlobShadow");
  Node& disc = spot.AddChild("Blob");
  disc.SetLocalScale({Size, Size, 1});
  disc.layer = static_cast<uint8_t>(Layers::Number("Player"));
  disc.Add<EditExcludeFromBounds>();  // neither part of the person nor of the line around them
  MeshRenderer& renderer = disc.Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    made.SetMaterial(material);
    made.shadows = Shadows::Off;
    made.receivesShadows = made.lightFromPlace = made.mirrorsPlace = false;
  });
  spot.Add<QueltBlobShadow>([&](QueltBlobShadow& made) {
    made.player_ = player;
    made.disc_ = renderer;
  });
}

void QueltBlobShadow::OnCreate() {
  Quality::changed().Listen(this, &QueltBlobShadow::ShowOrHide);
  ShowOrHide();
}

void QueltBlobShadow::ShowOrHide() {
  if (!disc_) return;
  showing_ = Wanted();
  disc_->SetEnabled(showing_);
  fade_ = -1;
}

bool QueltBlobShadow::InShade() const {
  constexpr float Middle = 0.9f, Roof = 40;  // metres
  for (const Light* sun : Light::All()) {
    if (sun->kind != Light::Kind::Sun || !sun->shadows) continue;
    Physics::Hit hit;
    return Physics::Cast({player_->position() + Up * Middle, -sun->node().forward()}, hit, Roof,
                         {Surroundings(), Physics::Filter::Pass});
  }
  return false;
}

float QueltBlobShadow::Strength() {
  constexpr double LookEvery = 0.25;  // seconds
  constexpr float PerSecond = 3;
  if (const double now = Clock::Time(); now >= nextLook_) {
    nextLook_ = now + LookEvery;
    inShade_ = InShade();
  }
  const float step = PerSecond * static_cast<float>(Clock::Delta());
  return strength_ = std::clamp(strength_ + (inShade_ ? step : -step), 0.0f, 1.0f);
}

void QueltBlobShadow::OnLateFrame() {
  if (!player_ || !disc_) return;
  const float strength = showing_ ? 1 : Strength();
  if (strength <= 0) {  // whoever shows a hidden character again shows all of them
    fade_ = -1;
    return disc_->SetEnabled(false);
  }
  Vector3 feet = player_->position();
  Physics::Hit hit;
  if (!Physics::Cast({feet + Up * 0.4f, -Up}, hit, Reach, {Surroundings(), Physics::Filter::Pass})) return SetFade(0);
  disc_->node().SetPosition(hit.point + hit.normal * 0.01f);
  disc_->node().SetRotation(Quaternion::Looking(-hit.normal, Forward));
  SetFade(strength * (1 - std::min(1.0f, std::max(0.0f, feet.y - hit.point.y) / FadeHeight)));
}

void QueltBlobShadow::SetFade(float fade) {
  if (std::abs(fade - fade_) < 0.01f) return;
  fade_ = fade;
  Overrides values;
  values.Set("_Fade", fade);
  disc_->SetOverrides(values);
  disc_->SetEnabled(fade > 0.01f);
}
