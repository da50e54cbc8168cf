/*
 * Draws the soft disc under a person, moving or still. Attach hangs a node with a disc below the
 * player, and OnLateFrame then looks for the floor in each frame, lays the disc on it and fades it
 * with the height of the feet. Lay puts down a disc that stays where it is. Both get their look
 * from Paint.
 */
#include "app/people/avatars/QueltBlobShadow.h"

#include "app/interface/kit/EditMarks.h"
#include "engine/bundles/Resources.h"
#include "engine/physics/Physics.h"
#include "engine/render/Quality.h"
#include "engine/scene/Layers.h"

bool QueltBlobShadow::Wanted() {
  const Quality::Level& level = Quality::Now();
  return level.shadowSize == 0 || level.shadowDistance < 1 || !level.movingShadows;
}

void QueltBlobShadow::Paint(Renderer& spot, float fade) {
  spot.SetMaterial(Resources::Get<Material>(MaterialPath));
  spot.shadows = Shadows::Off;
  spot.receivesShadows = spot.lightFromPlace = spot.mirrorsPlace = false;
  Overrides values;
  values.Set("_Fade", fade);
  spot.SetOverrides(values);
}

void QueltBlobShadow::Lay(Node& shade, Vector3 feet) {
  shade.SetPosition(feet);
  shade.SetRotation(Quaternion::Looking(-Up, Forward));
  shade.SetLocalScale(One * Size);
  shade.Add<MeshRenderer>([](MeshRenderer& disc) {
    disc.SetMesh(Mesh::Quad());
    Paint(disc, 1);
  });
}

// A second call gives back the shade that is already there.
Node& QueltBlobShadow::Attach(Node& player) {
  if (auto* shade = player.Below<QueltBlobShadow>()) return shade->node();
  Node& spot = player.AddChild("BlobShadow");
  Node& disc = spot.AddChild("Blob");
  disc.SetLocalScale({Size, Size, 1});
  disc.layer = static_cast<uint8_t>(Layers::Number("Player"));
  disc.Add<EditExcludeFromBounds>();  // neither part of the person nor of the line around them
  MeshRenderer& renderer = disc.Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    Paint(made);
    made.SetEnabled(false);  // until it lies on the floor
  });
  spot.Add<QueltBlobShadow>([&](QueltBlobShadow& made) {
    made.player_ = player;
    made.disc_ = renderer;
  });
  return spot;
}

void QueltBlobShadow::OnLateFrame() {
  // Leaves out the layers of bodies and hands, so that the ray doesn't end on the person.
  static const uint32_t floor = ~Layers::Mask({"Player", "LocalAvatarBody", "LocalAvatarHead", "UI", "Ignore Raycast",
                                               "Hand", "HandPlayer", "InHAnd", "Grabbing"});
  if (!player_ || !disc_) return;
  Vector3 feet = player_->position();
  Physics::Hit hit;
  // Starting 0.4 above the feet finds a floor that they have sunk into a little; of the reach of
  // 2.5, 2.1 remain below them.
  if (!Physics::Cast({feet + Up * 0.4f, -Up}, hit, Reach, {floor, Physics::Filter::Pass})) return SetFade(0);
  // Slightly off the floor, or the two surfaces would flicker through each other.
  disc_->node().SetPosition(hit.point + hit.normal * 0.01f);
  disc_->node().SetRotation(Quaternion::Looking(-hit.normal, Forward));
  // With feet 0.3 above the floor, 1 - 0.3 / 1.2 gives 0.75, and beside real shadows 0.6 of that,
  // 0.45.
  SetFade((Wanted() ? 1 : BesideReal) * (1 - Clamp01((feet.y - hit.point.y) / FadeHeight)));
}

// Skips changes too small to see. fade_ starts at -1, so the first value gets through even if it
// is 0.
void QueltBlobShadow::SetFade(float fade) {
  if (std::abs(fade - fade_) < 0.01f) return;
  fade_ = fade;
  Overrides values;
  values.Set("_Fade", fade);
  disc_->SetOverrides(values);
  disc_->SetEnabled(fade > 0.01f);
}
