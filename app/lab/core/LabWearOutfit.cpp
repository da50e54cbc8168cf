#include "app/lab/core/LabWearOutfit.h"

#include "app/activity/roles/QueltAccessories.h"
#include "app/lab/core/LabWear.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "content/people/PersonModel.h"
#include "engine/animation/Animator.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using Creator::Body, Creator::QueltAccessories, Creator::Wardrobe;
using Net = Creator::QueltCreatorNet;

namespace {

constexpr Color White{0.96f, 0.97f, 0.98f, 1}, Nitrile{0.25f, 0.55f, 0.95f, 1}, Terracotta{0.87f, 0.45f, 0.33f, 1};

// A capsule around a limb, from one joint towards the next. It moves with the first.
Ref<Node> Sleeve(const char* name, Node* from, const Node* to, Vector3 size, float longer, Color colour) {
  if (!from || !to) return nullptr;
  const Vector3 way = to->position() - from->position();
  const float length = way.Length();
  if (length < 1e-4f) return nullptr;
  Node& piece = from->AddHiddenChild(name);
  piece.layer = from->layer;
  auto& renderer = piece.Add<MeshRenderer>();
  renderer.SetMesh(Mesh::Capsule());
  static PerRun<Own<Material>> plain;
  if (!*plain) plain = Material::Of("Standard/Lit");
  renderer.SetMaterial(*plain);
  renderer.shadows = Shadows::Off;
  Overrides values;
  values.Set("_BaseColor", colour);
  renderer.SetOverrides(values);
  piece.SetPosition(from->position() + way * 0.5f);
  const Vector3 side = std::abs(way.Unit().y) < 0.9f ? Up : Forward;
  piece.SetRotation(Quaternion::Looking(Cross(way, side), way));
  const float scale = std::max(from->worldScale().x, 1e-4f);
  piece.SetLocalScale(Vector3{size.x, length * longer / 2, size.z} / scale);  // a capsule is 2 metres high
  piece.SetActive(true);
  return Ref<Node>(piece);
}

using Pieces = std::vector<Ref<Node>>;

constexpr HumanBone Arms[]{HumanBone::LeftUpperArm, HumanBone::RightUpperArm, HumanBone::LeftLowerArm,
                           HumanBone::RightLowerArm};

// Clothes over the person's own shirt and their arms, a little wider, so that they move with every pose.
Ref<Node> CoverShirt(const SkinnedRenderer& shirt, const Body& body, const Animator& animator) {
  constexpr float Wider = 0.011f;  // metres
  const Own<Mesh>& worn = shirt.mesh();
  const auto toBody = worn && worn->readable() ? body.From(shirt) : std::nullopt;
  if (!toBody || worn->colors.empty()) return nullptr;
  const float wider = Wider / std::max(toBody->Direction(Up).Length(), 1e-4f);
  std::vector<bool> onArm;
  for (const auto& bone : shirt.bones)
    onArm.push_back(std::ranges::any_of(Arms, [&](HumanBone arm) { return bone && bone == animator.Bone(arm); }));
  const auto isCovered = [&](uint32_t corner) {
    if (std::abs(worn->colors[corner].a - PersonModel::ShirtCover) < 0.001f) return true;
    if (corner >= worn->joints.size()) return false;
    const Vector4& weights = worn->weights[corner];
    const float shares[]{weights.x, weights.y, weights.z, weights.w};
    float arm = 0;
    for (size_t i = 0; i < 4; ++i) {
      const size_t bone = worn->joints[corner][i];
      if (bone < onArm.size() && onArm[bone]) arm += shares[i];
    }
    return arm > 0.5f;
  };
  std::vector<uint32_t> triangles;
  for (size_t i = 0; i + 2 < worn->indices.size(); i += 3) {
    const uint32_t* corners = &worn->indices[i];
    if (isCovered(corners[0]) && isCovered(corners[1]) && isCovered(corners[2]))
      triangles.insert(triangles.end(), corners, corners + 3);
  }
  if (triangles.empty()) return nullptr;
  auto cloth = Make<Mesh>(*worn);
  cloth->name = "Lab coat";
  cloth->shapes.clear();
  for (size_t i = 0; i < cloth->positions.size(); ++i) cloth->positions[i] += cloth->normals[i] * wider;
  std::ranges::fill(cloth->colors, White);
  cloth->SetTriangles(std::move(triangles));
  cloth->Changed();
  Node& piece = shirt.node().parent()->AddHiddenChild("labcoat");
  piece.layer = shirt.node().layer;
  piece.SetLocalPose(shirt.node().localPosition(), shirt.node().localRotation(), shirt.node().localScale());
  auto& renderer = piece.Add<SkinnedRenderer>();
  renderer.bones = shirt.bones;
  renderer.rootBone = shirt.rootBone;
  renderer.localBounds = shirt.localBounds;
  renderer.SetMesh(cloth);
  renderer.SetMaterial(Own<Material>(shirt.material()));
  renderer.shadows = Shadows::Off;
  piece.SetActive(true);
  return Ref<Node>(piece);
}

// The lower part of a coat gives way when its wearer sits.
class CoatTail final : public Component {
 public:
  Ref<Node> thigh, knee;
  float height = 0;
  void OnStart() override { place_ = node().localPosition(), size_ = node().localScale(); }
  void OnLateFrame() override {
    constexpr float Sits = 0.9f, Stands = 0.4f, Least = 0.25f;  // how level the thigh is; what is left of it
    if (!thigh || !knee) return;
    const Vector3 way = (knee->position() - thigh->position()).Unit();
    const float level = std::hypot(way.x, way.z), left = 1 - (1 - Least) * Clamp01((level - Stands) / (Sits - Stands));
    if (std::exchange(left_, left) == left) return;
    const Vector3 up = node().localRotation() * Up * (size_.y * height * (1 - left));
    node().SetLocalPose(place_ + up, node().localRotation(), {size_.x, size_.y * left, size_.z});
  }

 private:
  Vector3 place_, size_;
  float left_ = 1;
};

void PutOnCoat(Pieces& pieces, const Node& model, const Body& body, const Animator& animator) {
  constexpr float BelowHips = 0.4f, Overlaps = 0.06f;  // metres
  const size_t before = pieces.size();
  for (const SkinnedRenderer* part : model.AllBelow<SkinnedRenderer>()) {
    if (Ref<Node> cover = CoverShirt(*part, body, animator)) pieces.push_back(cover);
  }
  const bool covered = pieces.size() > before;  // other people's models get a coat without a cut
  Wardrobe wardrobe(body, White);
  const float top = covered ? 0.3f : 0.9f;
  const Body::Range depth = body.Depth(0.02f, top);
  const float rz = depth.half() + 0.03f, height = BelowHips + (covered ? Overlaps : top * body.torso),
              rx = std::max(0.5f * body.shoulders, 1.2f * rz) + 0.01f;
  Node* tail = wardrobe.Hang(
      "labcoat", QueltAccessories::Shell({rx, rz, height, 4, 356, 0.012f, covered ? 0.84f : 0.92f, 36, 4}), White,
      covered ? body.hips : body.chest, body.At(body.hips.place(), 0, -BelowHips, depth.middle()), body.Facing());
  if (tail && covered) {
    tail->Add<CoatTail>([&](CoatTail& made) {
      made.thigh = body.thighs[0];
      made.knee = body.knees[0];
      made.height = height;
    });
  }
  pieces.insert(pieces.end(), wardrobe.pieces.begin(), wardrobe.pieces.end());
  if (covered) return;
  const float wide = 0.29f * body.shoulders;
  const auto sleeve = [&](HumanBone from, HumanBone to, float thick) {
    pieces.push_back(Sleeve("labsleeve", animator.Bone(from), animator.Bone(to), One * thick, 1.4f, White));
  };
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

void PutOnGloves(Pieces& pieces, const Animator& animator) {
  constexpr Vector3 Thick{0.09f, 1, 0.06f};
  const auto glove = [&](HumanBone hand, HumanBone finger) {
    pieces.push_back(Sleeve("labglove", animator.Bone(hand), animator.Bone(finger), Thick, 1.9f, Nitrile));
  };
  glove(HumanBone::LeftHand, HumanBone::LeftMiddleProximal);
  glove(HumanBone::RightHand, HumanBone::RightMiddleProximal);
}

}  // namespace

std::vector<Ref<Node>> LabWearOutfit::PutOn(std::string_view letters, const Node& model, const Animator& animator) {
  Pieces pieces;
  const std::optional<Body> body = Body::Read(&animator, model);
  if (!body) return pieces;
  const auto wears = [&](char letter) { return letters.find(letter) != std::string_view::npos; };
  if (wears(LabWear::Coat)) PutOnCoat(pieces, model, *body, animator);
  if (wears(LabWear::Goggles)) PutOnGoggles(pieces, *body);
  if (wears(LabWear::Gloves)) PutOnGloves(pieces, animator);
  std::erase(pieces, nullptr);
  return pieces;
}

void LabWearOutfit::Boot() {
  Templates::Extend("PC/Player", [](Node& player) { player.Add<LabWearOutfit>(); });
  Net::PlayerChanged->Listen([](RoomPlayer* player, const RoomTable& changes) {
    const PlayerNetworkSetup* avatar = changes.Find(LabWear::Key) ? AvatarOf(player) : nullptr;
    if (auto* outfit = avatar ? avatar->node().Get<LabWearOutfit>() : nullptr) outfit->stale_ = true;
  });
}

void LabWearOutfit::OnCreate() { person_ = node().Get<PlayerNetworkSetup>(); }

void LabWearOutfit::OnLateFrame() {
  if (!person_ || (!stale_ && model_ == person_->model())) return;
  const bool sameModel = model_ == person_->model();
  stale_ = false;
  model_ = person_->model();
  std::string wears = LabWear::Of(person_->owner());
  if (sameModel && wears == *worn_) return;
  worn_ = std::move(wears);
  Dress();
}

void LabWearOutfit::TakeOff() {
  for (const Ref<Node>& piece : std::exchange(*pieces_, {})) {
    if (piece) DestroyNow(*piece);
  }
}

void LabWearOutfit::Dress() {
  TakeOff();
  const auto* animator = model_ ? person_->node().Below<Animator>() : nullptr;
  if (!animator || worn_->empty()) return;
  pieces_ = PutOn(*worn_, *model_, *animator);
  if (!person_->mine) return;
  static const auto own = static_cast<uint8_t>(Layers::Number("LocalAvatarBody"));
  for (const Ref<Node>& piece : *pieces_) piece->layer = own;  // hidden with the body from one's own eyes
}

}  // namespace Quelt::Interactables
