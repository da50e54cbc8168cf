/*
 * Enters wearable accessories whose shapes come from a drawn plan, and hangs them on a body when
 * somebody wears them. Register adds the known ids that the plan contains; the callback stored
 * with them runs Wear later. Wear goes through the parts in the plan, scales them from the
 * measures they were drawn for to those of the wardrobe's body and hangs their meshes on a joint.
 * Parts marked as lying get their points moved by Laid instead, and parts with a seated entry get
 * a Skirt, which follows the thighs from then on.
 */
#include "app/activity/roles/DrawnPieces.h"

#include "app/activity/roles/QueltAccessories.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/space/looks/DrawnPlan.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

namespace {

// How the person they were drawn for measures.
constexpr float HeadSize = 0.342f, Torso = 0.427f, ChestAt = 0.656f;
constexpr float HipsDepth = 0.115f, ChestDepth = 0.1f;  // half of it

PerRun<DrawnPlan> pieces{DrawnPlan("worn/pieces.json")};

// The lower part of an apron lies flat on the lap of whoever sits, and its ribbon goes with their back.
class Skirt final : public Component {
 public:
  Ref<Node> leftThigh, leftKnee, rightThigh, rightKnee;
  Vector3 shift;
  float turn = 0;      // degrees, when both thighs are level
  Vector3 size = One;  // how much narrower and flatter it is then

  // The pose in which it was hung is the base for all later ones, so shifts and turns never add up
  // from frame to frame.
  void OnStart() override {
    place_ = node().localPosition();
    rotation_ = node().localRotation();
    scale_ = node().localScale();
  }
  void OnLateFrame() override {
    constexpr float Stands = 0.35f, Sits = 0.9f;  // how level a thigh is
    if (!leftKnee || !rightKnee) return;
    // The less level thigh decides, so one raised leg doesn't move the cloth. A level of 0.625
    // gives (0.625 - 0.35) / 0.55 = 0.5, which is half of the shift, turn and size.
    const float level = std::min(Level(*leftThigh, *leftKnee), Level(*rightThigh, *rightKnee));
    const float share = Clamp01((level - Stands) / (Sits - Stands));
    // Nothing is written while the share stays the same. It begins at 0, so on somebody who stands
    // the piece keeps the pose it was hung in.
    if (std::exchange(share_, share) == share) return;
    node().SetLocalPosition(place_ + rotation_ * (shift * share));
    node().SetLocalRotation(rotation_ * Quaternion::Around(Right, turn * share));
    node().SetLocalScale(scale_ * Lerp(One, size, share));
  }

 private:
  static float Level(const Node& thigh, const Node& knee) {
    // For a way of length 1, the root of 1 - y² is the length of its horizontal part: 0 for a
    // thigh that hangs straight down, 1 for a level one, 0.8 where y is 0.6. Rounding can bring y²
    // just above 1, and the root of a negative number would spoil the pose, hence the max.
    const Vector3 way = (knee.position() - thigh.position()).Unit();
    return std::sqrt(std::max(0.0f, 1 - way.y * way.y));
  }
  Vector3 place_, scale_;
  Quaternion rotation_;
  float share_ = 0;
};

// Cloth that was drawn round an even body, laid on this one.
Own<Mesh> Laid(const Mesh& drawn, const Body& body, float from) {
  constexpr float Free = 0.013f;  // metres
  constexpr Vector2 Round{0.163f, 0.131f};
  // Wear passes 0 for hips and ChestAt for the chest, so this picks the height at which the body's
  // width is taken.
  const float side = body.SideAt(from > 0 ? 0.35f : 0.15f) + Free;
  // A copy is reshaped, so the plan's own mesh keeps the form it was drawn in.
  auto mesh = Make<Mesh>(drawn);
  for (Vector3& place : mesh->positions) {
    // Heights are shares of the torso: a point 0.1 m above the chest's origin is at 0.656 + 0.1 /
    // 0.427 = 0.89. Cloth that hangs below 0 takes the depth found at 0.
    const float height = std::max(from + place.y / Torso, 0.0f);
    const Body::Range depth = body.Depth(height, height);
    // A point on the drawn outline, 0.163 m to the side or 0.131 m to the front, ends up 13 mm
    // outside this body.
    place = {place.x / Round.x * side, place.y * body.torso / Torso,
             depth.middle() + place.z / Round.y * (depth.half() + Free)};
  }
  mesh->Changed();
  return mesh;
}

void Wear(Wardrobe& wardrobe, const std::string& id) {
  const Body& body = wardrobe.body;
  const Json& piece = pieces->values()["pieces"][id];
  const float headScale = body.headSize / HeadSize, scale = body.torso / Torso;
  // The plan counts x towards the other side, so it is mirrored here.
  const auto triple = [](const Json& v) { return Vector3{-v[0].get<float>(), v[1].get<float>(), v[2].get<float>()}; };
  for (const Json& part : piece["parts"]) {
    const std::string bone = part["bone"].get<std::string>(), object = part["use"].get<std::string>();
    const bool head = bone == "head", hips = bone == "hips";
    // Any bone but head and hips counts as the chest. Chest parts hang from that joint but are
    // placed on the spine at ChestAt.
    const Body::Joint& joint = head ? body.head : hips ? body.hips : body.chest;
    Vector3 size = One * (head ? headScale : scale);
    if (part.contains("broad")) {
      const float depth = hips ? body.Depth(0, 0.3f).half() / HipsDepth : body.Depth(0.4f, 0.9f).half() / ChestDepth;
      // Growth counts beyond the general scale and stays between none and 60 percent, so a slim
      // body doesn't make a part flatter. With a depth 1.4 times the scale and a "broad" of 1 to
      // 2, z grows by 0.4 and x by 0.2.
      const float deeper = std::clamp(depth / scale, 1.0f, 1.6f) - 1;
      size.z *= 1 + deeper;
      size.x *= 1 + deeper * part["broad"][0].get<float>() / part["broad"][1].get<float>();
    }
    const Vector3 place = head || hips ? joint.place() : body.Spine(ChestAt);
    const std::string tinted = piece.value("tint", "");
    const Json swap = tinted.empty() ? Json() : Json{{tinted, UI::QueltTheme::ToHex(wardrobe.tint)}};
    for (const DrawnPlan::Part& drawn : pieces->Of(object, swap)) {
      const bool lies = part.contains("lies");
      // Laid has already fitted such a mesh to the body, so it is hung at size One; scaling it
      // again would lift it off.
      const Own<Mesh> mesh = lies ? Laid(*drawn.mesh, body, hips ? 0 : ChestAt) : drawn.mesh;
      Node* worn =
          wardrobe.Hang(id, mesh, {1, 1, 1, 1}, joint, place, body.Facing(), lies ? One : size, drawn.material);
      if (!worn || !part.contains("seated")) continue;
      worn->Add<Skirt>([&](Skirt& skirt) {
        skirt.leftThigh = body.thighs[0];
        skirt.rightThigh = body.thighs[1];
        skirt.leftKnee = body.knees[0];
        skirt.rightKnee = body.knees[1];
        skirt.shift = triple(part["seated"]["at"]) * scale;
        skirt.turn = part["seated"]["turn"].get<float>();
        const Json& size = part["seated"]["size"];
        // Two numbers are given, for x and z; the height stays as it is.
        skirt.size = {size[0].get<float>(), 1, size[1].get<float>()};
      });
    }
  }
  if (const auto hat = piece.find("hat"); hat != piece.end()) {
    const Vector3 middle = triple((*hat)["middle"]) * headScale, radii = triple((*hat)["radii"]) * headScale;
    // Mirroring has turned the sign of the first radius, so it is made positive again. The lower
    // bound is stored relative to the hat's middle: 0.1 with a middle at 0.06 gives 0.04 at a head
    // scale of 1.
    wardrobe.hats.push_back({.middle = body.At(body.head.place(), middle.x, middle.y, middle.z),
                             .radii = {std::abs(radii.x), radii.y, radii.z},
                             .from = ((*hat)["from"].get<float>()) * headScale - middle.y});
  }
}

}  // namespace

void DrawnPieces::Register() {
  struct Known {
    const char *id, *icon;
  };
  static constexpr Known All[]{
      {"cap", "child_hat"},        {"apron", "person_apron"},   {"headset", "headset_mic"},
      {"lanyard", "id_card"},      {"hardhat", "construction"}, {"helmet", "shield"},
      {"chefhat", "restaurant"},   {"crown", "trophy"},         {"glasses", "eyeglasses"},
      {"goggles", "scuba_diving"}, {"scarf", "snowing"},        {"stethoscope", "medical_services"},
      {"toolbelt", "handyman"},    {"backpack", "shopping_bag"}};
  for (const auto& [id, icon] : All) {
    // An id without a shape in the plan isn't offered at all.
    if (!pieces->values()["pieces"].contains(id)) continue;
    QueltAccessories::Register({.id = id,
                                .nameKey = std::string("players.acc.") + id,
                                .icon = icon,
                                .wear = [id = std::string(id)](Wardrobe& wardrobe) { Wear(wardrobe, id); }});
  }
}

}  // namespace Quelt::Creator
