/*
 * Dresses a player's avatar in lab clothing and keeps it in step with the letters in their player
 * info. A change of those letters only marks the outfit stale; the next late frame compares
 * letters and model with those last used, and builds all pieces anew if either differs. PutOn
 * makes the pieces: coat and gloves are first cut from the model's own skins and, where that
 * yields nothing, put together from simple shapes on the bones. The component owns what it made,
 * and destroys it before it dresses again and at its own end.
 */
#include "app/lab/core/LabWearOutfit.h"

#include "app/activity/roles/QueltAccessories.h"
#include "app/lab/core/LabCloth.h"
#include "app/lab/core/LabWear.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/animation/Animator.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using Creator::Body, Creator::QueltAccessories, Creator::Wardrobe;
using Net = Creator::QueltCreatorNet;

namespace {

constexpr Color White{0.96f, 0.97f, 0.98f, 1}, Nitrile{0.25f, 0.55f, 0.95f, 1}, Terracotta{0.87f, 0.45f, 0.33f, 1},
    Horn{0.16f, 0.18f, 0.22f, 1};

// A capsule around a limb, from one joint towards the next. It moves with the first.
Ref<Node> Sleeve(const char* name, Node* from, const Node* to, Vector3 size, float longer, Color colour) {
  // A model may lack a bone. The empty result still lands in the list of pieces, and PutOn erases
  // it at the end.
  if (!from || !to) return nullptr;
  const Vector3 way = to->position() - from->position();
  const float length = way.Length();
  // Joints in the same place give no direction to turn the capsule along.
  if (length < 1e-4f) return nullptr;
  Node& piece = from->AddHiddenChild(name);
  piece.layer = from->layer;
  auto& renderer = piece.Add<MeshRenderer>();
  renderer.SetMesh(Mesh::Capsule());
  // One material serves all sleeves and gloves. Each renderer gets its colour as an override, so
  // that white sleeves and blue gloves can share it.
  static PerRun<Own<Material>> plain;
  if (!*plain) plain = Material::Of("Standard/Lit");
  renderer.SetMaterial(*plain);
  renderer.shadows = Shadows::Off;
  Overrides values;
  values.Set("_BaseColor", colour);
  renderer.SetOverrides(values);
  piece.SetPosition(from->position() + way * 0.5f);
  // The cross product of parallel vectors is zero, so a limb that runs nearly straight up or down
  // is crossed with Forward instead. The limb itself becomes the up direction of the rotation,
  // since a capsule is long along its y.
  const Vector3 side = std::abs(way.Unit().y) < 0.9f ? Up : Forward;
  piece.SetRotation(Quaternion::Looking(Cross(way, side), way));
  // Dividing by the bone's scale keeps the size in metres; it takes x for all three axes. A limb
  // of 0.3 with `longer` 1.4 gets 0.21 for y, is thus 0.42 long, and stands out 0.06 beyond each
  // joint.
  const float scale = std::max(from->worldScale().x, 1e-4f);
  piece.SetLocalScale(Vector3{size.x, length * longer / 2, size.z} / scale);  // a capsule is 2 metres high
  piece.SetActive(true);
  return Ref<Node>(piece);
}

using Pieces = std::vector<Ref<Node>>;

struct Wearer {
  const Body& body;
  const Animator& animator;
  std::vector<SkinnedRenderer*> skins;  // without what they put on

  // Makes one piece from each skin with the LabCloth method that `piece` points to. True means
  // that at least one skin gave cloth, and callers then do without their simple shapes.
  bool Cut(Pieces& pieces, Ref<Node> (LabCloth::*piece)(Color) const, Color colour) const {
    const size_t before = pieces.size();
    for (const SkinnedRenderer* skin : skins) {
      if (Ref<Node> made = (LabCloth(*skin, body, animator).*piece)(colour)) pieces.push_back(made);
    }
    return pieces.size() > before;
  }
};

// Without them, a coat looks like a dress.
void AddButtons(Pieces& pieces, const Body& body) {
  constexpr float Before = 0.016f;  // metres: on the cloth
  constexpr Vector3 Size{0.024f, 0.024f, 0.01f};
  Wardrobe wardrobe(body, White);
  for (const float height : {0.15f, 0.35f, 0.55f, 0.75f}) {  // of the torso
    // The lower two buttons move with the hips and the upper two with the chest, so that they
    // follow the cloth when the person bends.
    wardrobe.Hang("labbutton", Mesh::Sphere(), Horn, height < 0.5f ? body.hips : body.chest,
                  body.At(body.hips.place(), 0, height * body.torso, body.FrontAt(height) + Before), body.Facing(),
                  Size);
  }
  pieces.insert(pieces.end(), wardrobe.pieces.begin(), wardrobe.pieces.end());
}

void PutOnCoat(Pieces& pieces, const Wearer& wearer) {
  constexpr float BelowHips = 0.4f, Top = 0.9f;  // metres; of the torso
  // The shirt decides: if no skin gives one, neither skirt nor buttons are tried, and the coat
  // below takes the place of all three.
  if (wearer.Cut(pieces, &LabCloth::Shirt, White)) {
    wearer.Cut(pieces, &LabCloth::Skirt, White);
    AddButtons(pieces, wearer.body);
    return;
  }
  // Other people's models get a coat without a cut.
  const Body& body = wearer.body;
  Wardrobe wardrobe(body, White);
  const Body::Range depth = body.Depth(0.02f, Top);
  // The shell reaches from 0.4 below the hips up to 0.9 of the torso: a torso of 0.5 makes it 0.85
  // high. It stays wider than deep even on narrow shoulders: with shoulders of 0.4 and rz 0.15, rx
  // is the larger of 0.2 and 0.18, plus 0.01, so 0.21.
  const float rz = depth.half() + 0.03f, height = BelowHips + Top * body.torso,
              rx = std::max(0.5f * body.shoulders, 1.2f * rz) + 0.01f;
  wardrobe.Hang("labcoat", QueltAccessories::Shell({rx, rz, height, 4, 356, 0.012f, 0.92f, 36, 4}), White, body.chest,
                body.At(body.hips.place(), 0, -BelowHips, depth.middle()), body.Facing());
  pieces.insert(pieces.end(), wardrobe.pieces.begin(), wardrobe.pieces.end());
  const float wide = 0.29f * body.shoulders;
  const auto sleeve = [&](HumanBone from, HumanBone to, float thick) {
    pieces.push_back(
        Sleeve("labsleeve", wearer.animator.Bone(from), wearer.animator.Bone(to), One * thick, 1.4f, White));
  };
  // Each half of an arm has its own capsule, so the sleeve bends at the elbow; being 1.4 times as
  // long as the bone, the two overlap there.
  sleeve(HumanBone::LeftUpperArm, HumanBone::LeftLowerArm, wide);
  sleeve(HumanBone::RightUpperArm, HumanBone::RightLowerArm, wide);
  sleeve(HumanBone::LeftLowerArm, HumanBone::LeftHand, 0.9f * wide);
  sleeve(HumanBone::RightLowerArm, HumanBone::RightHand, 0.9f * wide);
}

void PutOnGoggles(Pieces& pieces, const Body& body) {
  const Creator::Accessory* goggles = QueltAccessories::Get("goggles");
  if (!goggles || !goggles->wear) return;
  Wardrobe wardrobe(body, Terracotta);
  goggles->wear(wardrobe);
  pieces.insert(pieces.end(), wardrobe.pieces.begin(), wardrobe.pieces.end());
}

void PutOnGloves(Pieces& pieces, const Wearer& wearer) {
  if (wearer.Cut(pieces, &LabCloth::Gloves, Nitrile)) return;
  // Sleeve uses only x and z of this, as the length comes from the bones. From the hand to the
  // first joint of the middle finger is short, so 1.9 lets the glove reach 0.45 of that way past
  // both ends.
  constexpr Vector3 Thick{0.09f, 1, 0.06f};
  const auto glove = [&](HumanBone hand, HumanBone finger) {
    pieces.push_back(
        Sleeve("labglove", wearer.animator.Bone(hand), wearer.animator.Bone(finger), Thick, 1.9f, Nitrile));
  };
  glove(HumanBone::LeftHand, HumanBone::LeftMiddleProximal);
  glove(HumanBone::RightHand, HumanBone::RightMiddleProximal);
}

}  // namespace

std::vector<Ref<Node>> LabWearOutfit::PutOn(std::string_view letters, const Node& model, const Animator& animator) {
  Pieces pieces;
  const std::optional<Body> body = Body::Read(&animator, model);
  if (!body) return pieces;
  // The skins are gathered before the first piece is made, so that gloves aren't cut from a coat
  // that was just put on.
  const Wearer wearer{*body, animator, model.AllBelow<SkinnedRenderer>()};
  const auto wears = [&](char letter) { return letters.find(letter) != std::string_view::npos; };
  if (wears(LabWear::Coat)) PutOnCoat(pieces, wearer);
  if (wears(LabWear::Goggles)) PutOnGoggles(pieces, *body);
  if (wears(LabWear::Gloves)) PutOnGloves(pieces, wearer);
  std::erase(pieces, nullptr);
  return pieces;
}

void LabWearOutfit::Boot() {
  Templates::Extend("PC/Player", [](Node& player) { player.Add<LabWearOutfit>(); });
  Net::PlayerChanged->Listen([](RoomPlayer* player, const RoomTable& changes) {
    // Only a change of the worn letters counts, and it merely sets a flag: several changes before
    // the next late frame lead to one dressing.
    const PlayerNetworkSetup* avatar = changes.Find(LabWear::Key) ? AvatarOf(player) : nullptr;
    if (auto* outfit = avatar ? avatar->node().Get<LabWearOutfit>() : nullptr) outfit->stale_ = true;
  });
}

void LabWearOutfit::OnCreate() { person_ = node().Get<PlayerNetworkSetup>(); }

void LabWearOutfit::OnLateFrame() {
  // This runs every frame, so the letters are read only after a change or when the person has
  // another model.
  if (!person_ || (!stale_ && model_ == person_->model())) return;
  const bool sameModel = model_ == person_->model();
  stale_ = false;
  model_ = person_->model();
  std::string wears = LabWear::Of(person_->owner());
  // The same letters on the same model need no new pieces. A new model is dressed even if the
  // letters are the same, which also covers a model that appears later than its letters.
  if (sameModel && wears == *worn_) return;
  worn_ = std::move(wears);
  Dress();
}

void LabWearOutfit::TakeOff() {
  // The list is emptied before anything is destroyed. Pieces hang on the model's bones and may
  // have gone with it, hence the check of each.
  for (const Ref<Node>& piece : std::exchange(*pieces_, {})) {
    if (piece) DestroyNow(*piece);
  }
}

void LabWearOutfit::Dress() {
  // The old pieces go first, so that PutOn reads the bare model.
  TakeOff();
  const auto* animator = model_ ? person_->node().Below<Animator>() : nullptr;
  if (!animator || worn_->empty()) return;
  pieces_ = PutOn(*worn_, *model_, *animator);
  if (!person_->mine) return;
  // Hidden from one's own eyes with the body, or with the head: in a headset one sees one's body.
  static const auto body = static_cast<uint8_t>(Layers::Number("LocalAvatarBody")),
                    head = static_cast<uint8_t>(Layers::Number("LocalAvatarHead"));
  const Node* skull = animator->Bone(HumanBone::Head);
  // Pieces below the head bone go with the head, all others with the body. Without a head bone,
  // everything goes with the body.
  for (const Ref<Node>& piece : *pieces_) piece->layer = skull && piece->IsBelow(*skull) ? head : body;
}

}  // namespace Quelt::Interactables
