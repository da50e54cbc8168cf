/*
 * Makes a lab coat and gloves to fit a person, out of the mesh of their skin. Shirt and Gloves
 * copy the parts of it that they cover, push them outwards in Cover and then straighten the ends
 * along the arms; Skirt builds a new mesh round the outline of the body. All work on the skin as
 * it was made, not as it is posed now, and Wear hangs the result on the same bones so that it
 * moves along. A skin that lacks what is needed leaves toBody_ empty, and then no piece is made.
 */
#include "app/lab/core/LabCloth.h"

#include "content/people/PersonModel.h"
#include "engine/render/SkinnedRenderer.h"

namespace Quelt::Interactables {

namespace {

constexpr float CoatWider = 0.011f, GloveWider = 0.004f, GloveLonger = 0.02f;  // metres; up the arm from the wrist

// The shape of cloth that is laid round these points, seen from above: how far it reaches in each direction.
class Hull {
 public:
  static constexpr size_t Directions = 32;
  // Reaches start at 0 and never fall below it, so a hull without points has 0 everywhere.
  bool empty() const { return std::ranges::max(reach_) <= 0; }
  // Keeps how far the points reach along each direction, not the points themselves. The point
  // (0.1, 0) gives 0.1 in direction 0, about 0.07 in direction 4, which is 45 degrees, and leaves
  // 0 in direction 16.
  void Add(Vector2 point) {
    for (size_t i = 0; i < Directions; ++i) reach_[i] = std::max(reach_[i], Dot(point, Way(i)));
  }
  void Add(const Hull& other) {
    for (size_t i = 0; i < Directions; ++i) reach_[i] = std::max(reach_[i], other.reach_[i]);
  }
  // Finds where a straight line across this direction touches the cloth: out by the reach, then
  // sideways by how fast the reach changes with the angle. For the single point (0.1, 0),
  // direction 4 has a reach of 0.07 and a slope of about -0.07, which leads back to about (0.1,
  // 0). Without the slope it would be (0.05, 0.05).
  Vector2 Point(size_t i, float wider) const {
    const float turn = 2 * Pi / Directions,
                slope = (reach_[(i + 1) % Directions] - reach_[(i + Directions - 1) % Directions]) / (2 * turn);
    const Vector2 way = Way(i);
    return way * (reach_[i] + wider) + Vector2{-way.y, way.x} * slope;
  }
  static Vector2 Way(size_t i) {
    const float at = 2 * Pi * static_cast<float>(i) / Directions;
    return {std::cos(at), std::sin(at)};
  }

 private:
  std::array<float, Directions> reach_{};
};

}  // namespace

LabCloth::LabCloth(const SkinnedRenderer& skin, const Creator::Body& body, const Animator& animator)
    : skin_(skin), body_(body), animator_(animator) {
  // Corners need their own joints, since Share looks these up by the number of the corner.
  const Own<Mesh>& worn = skin.mesh();
  if (worn && worn->readable() && !worn->colors.empty() && worn->joints.size() == worn->positions.size())
    toBody_ = body.From(skin);
}

// Marks places in the skin's list of bones, not numbers of HumanBone. It goes through every value
// from first to last, so the order of that enum decides what is included. Bones that the person or
// the skin lacks are passed over.
LabCloth::Bones LabCloth::Among(HumanBone first, HumanBone last) const {
  Bones among(skin_.bones.size());
  for (int bone = static_cast<int>(first); bone <= static_cast<int>(last); ++bone) {
    const Node* node = animator_.Bone(static_cast<HumanBone>(bone));
    for (size_t i = 0; node && i < among.size(); ++i) among[i] = among[i] || skin_.bones[i] == node;
  }
  return among;
}

// Adds up the weights that tie a corner to the marked bones. Weights of 0.5, 0.3, 0.2 and 0 with
// the first and third bone marked give 0.7.
float LabCloth::Share(uint32_t corner, const Bones& bones) const {
  const Vector4& weights = skin_.mesh()->weights[corner];
  const float shares[]{weights.x, weights.y, weights.z, weights.w};
  float share = 0;
  for (size_t i = 0; i < 4; ++i) {
    const size_t bone = skin_.mesh()->joints[corner][i];
    if (bone < bones.size() && bones[bone]) share += shares[i];
  }
  return share;
}

// An arm with its hand as the skin was made: the way from the shoulder over the elbow to the wrist.
struct LabCloth::Arm {
  struct Spot {
    float along = 0;
    Vector3 middle;  // of the arm there
  };
  Vector3 shoulder, elbow, wrist;
  std::vector<uint32_t> corners;

  float length() const { return Distance(shoulder, elbow) + Distance(elbow, wrist); }
  // With an upper arm of 0.3, a way of 0.4 ends 0.1 below the elbow. Nothing is clamped: below 0
  // it goes on behind the shoulder, and beyond length() past the wrist.
  Spot At(float along) const {
    const float upper = Distance(shoulder, elbow);
    return {along, along < upper ? shoulder + (elbow - shoulder).Unit() * along
                                 : elbow + (wrist - elbow).Unit() * (along - upper)};
  }
  Spot Beside(Vector3 place) const {
    const float upper = Distance(shoulder, elbow), past = Dot(place - elbow, (wrist - elbow).Unit());
    // Places beyond the elbow are measured along the forearm, the others along the upper arm. In
    // the bend a place can lie beyond the end of the one without having reached the other; the
    // minimum puts it at the elbow.
    return At(past > 0 ? upper + past : std::min(Dot(place - shoulder, (elbow - shoulder).Unit()), upper));
  }

  // An even sleeve that ends straight at the wrist, whatever is worn below it.
  void ShapeSleeve(Mesh& cloth) const {
    constexpr size_t Rings = 24;
    constexpr float Begins = 0.1f, Full = 0.25f;  // of its length: above, the shoulder keeps its shape
    const float end = length();
    const auto ringOf = [&](float along) {
      return std::clamp(along / end, 0.0f, 1.0f) * static_cast<float>(Rings - 1);
    };
    std::array<float, Rings> widths{};
    for (const uint32_t corner : corners) {
      const Spot spot = Beside(cloth.positions[corner]);
      // Whatever lies below the wrist must not count, or the hand would widen the sleeve.
      if (spot.along < Begins * end || spot.along > end) continue;
      const float ring = ringOf(spot.along), wide = Distance(cloth.positions[corner], spot.middle);
      // Both rings next to a corner get its width, so what is blended between them later is never
      // narrower than the corner needs.
      for (const float near : {std::floor(ring), std::ceil(ring)}) {
        float& width = widths[static_cast<size_t>(near)];
        width = std::max(width, wide);
      }
    }
    // From the wrist upwards, no ring stays narrower than the one below it: 5, 3, 4 becomes 5, 4,
    // 4. This also fills rings that no corner came near, if there is a wider one below.
    for (size_t ring = Rings - 1; ring-- > 0;) widths[ring] = std::max(widths[ring], widths[ring + 1]);
    for (const uint32_t corner : corners) {
      // Corners of the hand are all drawn up to the wrist, each in its own direction from the arm,
      // which makes the straight end.
      const Spot spot = Beside(cloth.positions[corner]), held = spot.along > end ? At(end) : spot;
      const Vector3 out = (cloth.positions[corner] - spot.middle).Unit();
      const float ring = ringOf(spot.along);
      const auto low = static_cast<size_t>(ring), high = std::min(low + 1, Rings - 1);
      const float width = Lerp(widths[low], widths[high], ring - std::floor(ring)),
                  share = SmoothStep(Begins, Full, spot.along / end);
      cloth.positions[corner] = Lerp(cloth.positions[corner], held.middle + out * width, share);
      cloth.normals[corner] = Lerp(cloth.normals[corner], out, share).Unit();
    }
  }

  // Cloth that reaches further up the arm than this ends there, in a straight line.
  void CutAbove(Mesh& cloth, float along) const {
    const Vector3 middle = At(along).middle;
    for (const uint32_t corner : corners) {
      const Spot spot = Beside(cloth.positions[corner]);
      // Moves a corner along with the middle of the arm, so it keeps its distance and direction
      // from it and the edge keeps its width.
      if (spot.along < along) cloth.positions[corner] += middle - spot.middle;
    }
  }
};

std::vector<LabCloth::Arm> LabCloth::Arms() const {
  const Mesh& worn = *skin_.mesh();
  const auto jointOf = [&](HumanBone which) -> std::optional<Vector3> {
    const Node* bone = animator_.Bone(which);
    for (size_t i = 0; bone && i < std::min(skin_.bones.size(), worn.binds.size()); ++i) {
      // A bind leads from the skin to the bone, so its inverse has the joint's place in the
      // coordinates of the skin, whatever the pose is.
      if (skin_.bones[i] == bone) return worn.binds[i].Inverse().place();
    }
    return std::nullopt;
  };
  Bones hands = Among(HumanBone::LeftThumbProximal, HumanBone::RightLittleDistal);
  const Bones arms = Among(HumanBone::LeftUpperArm, HumanBone::RightHand);
  for (size_t i = 0; i < hands.size(); ++i) hands[i] = hands[i] || arms[i];

  std::vector<Arm> found;
  for (const auto& [upper, lower, hand] :
       {std::tuple(HumanBone::LeftUpperArm, HumanBone::LeftLowerArm, HumanBone::LeftHand),
        std::tuple(HumanBone::RightUpperArm, HumanBone::RightLowerArm, HumanBone::RightHand)}) {
    const auto shoulder = jointOf(upper), elbow = jointOf(lower), wrist = jointOf(hand);
    if (shoulder && elbow && wrist) found.push_back({*shoulder, *elbow, *wrist, {}});
  }
  // Both arms are needed, because corners are given to the nearer of two shoulders. Without them
  // sleeves keep the shape of the skin, and no gloves are made.
  if (found.size() < 2) return {};
  for (uint32_t i = 0; i < worn.positions.size(); ++i) {
    // Fingers count as well as the arm: ShapeSleeve has to pull their corners in, and Gloves has
    // to cover them.
    if (Share(i, hands) < 0.5f) continue;
    const Vector3 place = worn.positions[i];
    const bool second = Distance(place, found[1].shoulder) < Distance(place, found[0].shoulder);
    found[second].corners.push_back(i);
  }
  return found;
}

Ref<Node> LabCloth::Shirt(Color colour) const {
  const Bones arms = Among(HumanBone::LeftUpperArm, HumanBone::RightLowerArm);
  const Own<Mesh> cloth = Cover(colour, CoatWider, [&](uint32_t corner) {
    // The alpha of a corner's colour marks the shirt. Corners tied to the arms are added, so there
    // is a sleeve whatever the colours say.
    return std::abs(skin_.mesh()->colors[corner].a - PersonModel::ShirtCover) < 0.001f || Share(corner, arms) > 0.25f;
  });
  // Has to come before Arms, which reads the mesh without a check; Cover has made sure that there
  // is one.
  if (!cloth) return nullptr;
  for (const Arm& arm : Arms()) arm.ShapeSleeve(*cloth);
  return Wear("labcoat", cloth);
}

Ref<Node> LabCloth::Gloves(Color colour) const {
  if (!toBody_) return nullptr;
  // From metres to lengths of the skin: if one of these is 0.01 m, the 0.02 m become 2.
  const float longer = GloveLonger / MetresEach();
  const std::vector<Arm> arms = Arms();
  std::vector<bool> covered(skin_.mesh()->positions.size());
  for (const Arm& arm : arms) {
    for (const uint32_t corner : arm.corners)
      covered[corner] = arm.Beside(skin_.mesh()->positions[corner]).along > arm.length() - longer;
  }
  const Own<Mesh> cloth = Cover(colour, GloveWider, [&](uint32_t corner) { return covered[corner]; });
  if (!cloth) return nullptr;
  // Cover takes a triangle as soon as one corner is covered, so the edge is jagged and reaches
  // above the line. This pulls it down onto it.
  for (const Arm& arm : arms) arm.CutAbove(*cloth, arm.length() - longer);
  return Wear("labglove", cloth);
}

Own<Mesh> LabCloth::Cover(Color colour, float wider, const std::function<bool(uint32_t corner)>& covers) const {
  if (!toBody_) return nullptr;
  const Mesh& worn = *skin_.mesh();
  std::vector<bool> covered(worn.positions.size());
  for (uint32_t i = 0; i < covered.size(); ++i) covered[i] = covers(i);
  std::vector<uint32_t> triangles;
  for (size_t i = 0; i + 2 < worn.indices.size(); i += 3) {
    const uint32_t* corners = &worn.indices[i];
    if (covered[corners[0]] || covered[corners[1]] || covered[corners[2]])
      triangles.insert(triangles.end(), corners, corners + 3);
  }
  if (triangles.empty()) return nullptr;
  // All corners are copied, also those that no triangle uses any more. That keeps their numbers,
  // which the triangles and the corners of each Arm refer to.
  auto cloth = Make<Mesh>(worn);
  cloth->shapes.clear();
  for (size_t i = 0; i < cloth->positions.size(); ++i)
    cloth->positions[i] += cloth->normals[i] * (wider / MetresEach());
  std::ranges::fill(cloth->colors, colour);
  cloth->SetTriangles(std::move(triangles));
  return cloth;
}

// Of the lengths in which the skin was made.
float LabCloth::MetresEach() const { return std::max(toBody_->Direction(Up).Length(), 1e-4f); }

// It hangs straight down from where the body is widest, and follows the thighs more the lower it is.
Ref<Node> LabCloth::Skirt(Color colour) const {
  constexpr size_t Rows = 8;
  constexpr float Above = 0.2f, Below = 0.85f, Near = 0.03f;  // of the torso, from the hips; metres
  const auto numberOf = [&](const Ref<Node>& bone) {
    // A bone that isn't found gives the size of the list, which the check below turns away.
    return static_cast<size_t>(std::ranges::find(skin_.bones, bone) - skin_.bones.begin());
  };
  const size_t hips = numberOf(body_.hips.node), left = numberOf(body_.thighs[0]), right = numberOf(body_.thighs[1]);
  if (!toBody_ || std::max({hips, left, right}) >= skin_.bones.size()) return nullptr;
  const float top = Above * body_.torso, length = top + Below * body_.torso;
  // With a torso of 0.5 m the rows go from 0.1 above the hips to 0.425 below them, 0.075 apart.
  const auto heightOf = [&](size_t row) { return top - length * static_cast<float>(row) / (Rows - 1); };

  const Mesh& worn = *skin_.mesh();
  const Bones arms = Among(HumanBone::LeftUpperArm, HumanBone::RightHand);
  std::array<Hull, Rows> hulls;
  for (uint32_t i = 0; i < worn.positions.size(); ++i) {
    const Vector3 from = toBody_->Point(worn.positions[i]) - body_.hips.place();
    const float height = Dot(from, body_.up);
    // Arms that hang beside the body would make the skirt as wide as they are.
    if (height > top + Near || height < top - length - Near || Share(i, arms) > 0.1f) continue;
    for (size_t row = 0; row < Rows; ++row) {
      if (std::abs(height - heightOf(row)) < Near) hulls[row].Add({Dot(from, body_.right), Dot(from, body_.forward)});
    }
  }
  if (std::ranges::any_of(hulls, &Hull::empty)) return nullptr;  // it is the face, or hair
  // Each row reaches at least as far as those above it, so the cloth doesn't follow the body back
  // in. The search for empty rows has to come first, since this would fill them from above.
  for (size_t row = 1; row < Rows; ++row) hulls[row].Add(hulls[row - 1]);

  const auto cloth = Make<Mesh>(worn.name);
  cloth->binds = worn.binds;
  const Matrix4 toSkin = toBody_->Inverse();
  std::vector<uint32_t> triangles;
  for (uint32_t row = 0; row < Rows; ++row) {
    const float fallen = static_cast<float>(row) / (Rows - 1), height = heightOf(row);
    for (uint32_t i = 0; i < Hull::Directions; ++i) {
      // The distance from the body grows from 0.015 m at the top to 0.035 m at the hem.
      const Vector2 at = hulls[row].Point(i, CoatWider + 0.004f + 0.02f * fallen), way = Hull::Way(i);
      // Worked out in the measures of the body, then led back to those of the skin, which the
      // copied binds expect.
      cloth->positions.push_back(toSkin.Point(body_.At(body_.hips.place(), at.x, height, at.y)));
      cloth->normals.push_back(toSkin.Direction(body_.right * way.x + body_.forward * way.y).Unit());
      cloth->colors.push_back(colour);
      // Down to the hips the cloth follows only them, and from 0.4 of the torso below only the
      // thighs, with a soft change between left and right in the middle. Halfway down that
      // stretch, at x = 0, the weights are 0.5, 0.25 and 0.25, and they add up to 1 everywhere.
      const float leg = SmoothStep(0, 0.4f * body_.torso, -height), side = SmoothStep(-0.08f, 0.08f, at.x);
      cloth->joints.push_back(
          {static_cast<uint16_t>(hips), static_cast<uint16_t>(left), static_cast<uint16_t>(right), 0});
      cloth->weights.push_back({1 - leg, leg * (1 - side), leg * side, 0});
      if (row == 0) continue;
      // The last corner of a row joins up with the first, which closes the ring. Row 0 has been
      // left out by now, so the row above exists.
      const uint32_t next = (i + 1) % Hull::Directions, here = row * Hull::Directions, over = here - Hull::Directions;
      for (const uint32_t corner : {over + i, here + i, over + next, over + next, here + i, here + next})
        triangles.push_back(corner);
    }
  }
  // Noted before the loop adds to the list, or it would turn its own triangles round again without
  // end. Swapping two corners makes each copy face inwards.
  const size_t outside = triangles.size();  // one sees into it from below
  for (size_t i = 0; i < outside; i += 3)
    triangles.insert(triangles.end(), {triangles[i], triangles[i + 2], triangles[i + 1]});
  cloth->SetTriangles(std::move(triangles));
  return Wear("labcoat", cloth);
}

// Expects a cloth whose corners are finished and a skin whose node has a parent: the piece becomes
// its sibling, with the same pose, bones and bounds. As the material is the skin's own, the colour
// comes from the corners. The piece is made active only when all is set.
Ref<Node> LabCloth::Wear(const char* name, Own<Mesh> cloth) const {
  cloth->name = name;
  cloth->Changed();
  Node& piece = skin_.node().parent()->AddHiddenChild(name);
  piece.layer = skin_.node().layer;
  piece.SetLocalPose(skin_.node().localPosition(), skin_.node().localRotation(), skin_.node().localScale());
  auto& renderer = piece.Add<SkinnedRenderer>();
  renderer.bones = skin_.bones;
  renderer.rootBone = skin_.rootBone;
  renderer.localBounds = skin_.localBounds;
  renderer.SetMesh(cloth);
  renderer.SetMaterial(Own<Material>(skin_.material()));
  renderer.shadows = Shadows::Off;
  piece.SetActive(true);
  return Ref<Node>(piece);
}

}  // namespace Quelt::Interactables
