/*
 * Measures a human model in the pose its mesh was bound in, so that the result doesn't depend on
 * how the person stands now. Read picks a skin that knows the main bones, takes joints, axes and
 * sizes from its bind matrices, and then calls Measure. Measure sorts the corners of the meshes
 * into bands between hips and neck, and Fill closes the gaps. FrontAt, BackAt, SideAt and Depth
 * answer from those bands, or from the shoulder width if too few could be measured.
 */
#include "app/activity/roles/Body.h"

#include "app/people/avatars/QueltHumanoid.h"
#include "engine/render/SkinnedRenderer.h"

namespace Quelt::Creator {

namespace {

// Marks a band no corner has reached: any real depth replaces it, and Fill doesn't take it for
// known.
constexpr float Unset = std::numeric_limits<float>::max();

// The pose of a bone when the mesh was bound to it, in the mesh's own units.
std::optional<Matrix4> RestOf(const SkinnedRenderer& skin, const Node* bone) {
  const auto found = std::ranges::find_if(skin.bones, [bone](const Ref<Node>& one) { return one == bone; });
  // A bone that isn't found gives the index after the last one, which the test below turns down as
  // long as there are no more binds than bones.
  const auto index = static_cast<size_t>(found - skin.bones.begin());
  if (!bone || !skin.mesh() || index >= skin.mesh()->binds.size()) return std::nullopt;
  // A bind matrix leads from the mesh to the bone, so its inverse is the bone's place in the mesh.
  return skin.mesh()->binds[index].Inverse();
}

Matrix4 Scaled(float by) { return Matrix4::Pose({}, {}, One * by); }

}  // namespace

std::optional<Body> Body::Read(const Animator* animator, const Node& model) {
  if (!animator || !animator->IsHuman()) return std::nullopt;
  const auto first = [&](std::initializer_list<HumanBone> bones) -> Node* {
    for (const HumanBone bone : bones) {
      if (Node* node = animator->Bone(bone)) return node;
    }
    return nullptr;
  };
  Node *hips = first({HumanBone::Hips}), *chest = first({HumanBone::UpperChest, HumanBone::Chest, HumanBone::Spine}),
       *head = first({HumanBone::Head}), *neck = first({HumanBone::Neck, HumanBone::Head});
  const SkinnedRenderer* skin = nullptr;
  for (const SkinnedRenderer* one : model.AllBelow<SkinnedRenderer>()) {
    // RestOf gives none for a missing bone, so past this search hips, chest and head are known to
    // exist. If several skins fit, the last one is used.
    if (RestOf(*one, hips) && RestOf(*one, chest) && RestOf(*one, head)) skin = one;
  }
  if (!skin) return std::nullopt;

  Body body;
  const Matrix4 rest = *RestOf(*skin, hips);
  // The length of one mesh unit in the world, as the model is scaled now: 0.01 for a mesh made in
  // centimetres and shown at life size.
  const float metres = (hips->world() * rest.Inverse()).Direction(Up).Length();
  // A bone this skin doesn't hang on gets the place of the head.
  const auto joint = [&](Node* node) {
    return Joint{Ref<Node>(node), Scaled(metres) * RestOf(*skin, node).value_or(*RestOf(*skin, head))};
  };
  body.hips = joint(hips);
  body.chest = joint(chest);
  body.head = joint(head);
  body.neck = RestOf(*skin, neck) ? joint(neck) : body.head;
  body.thighs = {Ref<Node>(animator->Bone(HumanBone::LeftUpperLeg)),
                 Ref<Node>(animator->Bone(HumanBone::RightUpperLeg))};
  body.knees = {Ref<Node>(animator->Bone(HumanBone::LeftLowerLeg)),
                Ref<Node>(animator->Bone(HumanBone::RightLowerLeg))};
  const auto left = RestOf(*skin, animator->Bone(HumanBone::LeftUpperArm)),
             right = RestOf(*skin, animator->Bone(HumanBone::RightUpperArm));
  const Vector3 spine = body.neck.place() - body.hips.place();
  // Without both upper arms, the default width and direction from the header stay.
  if (left && right) {
    const Vector3 across = (right->place() - left->place()) * metres;
    body.shoulders = std::clamp(across.Length(), 0.18f, 0.6f);
    body.right = across.Unit();
  }
  // Right comes from the arms and forward is square to it and the spine. Up is then the spine
  // without its sideways lean, so the three axes stand at right angles.
  body.forward = Cross(body.right, spine).Unit();
  body.up = Cross(body.forward, body.right).Unit();
  body.torso = std::clamp(Dot(spine, body.up), 0.25f, 0.9f);
  const Node* top = QueltHumanoid::HeadTop(animator);
  // Taken into the head's own space first and placed by its rest pose below, so a nodding head
  // gives the same result.
  const Vector3 above = top ? head->world().Inverse().Point(top->position()) : Vector3{};
  body.headTop = body.head.rest.Point(above);
  const float size = Distance(body.headTop, body.head.place());
  // Without a known top, headTop falls on the head joint itself. The distance is then 0 and the
  // default is used.
  body.headSize = size > 0.01f ? std::clamp(size, 0.1f, 0.35f) : 0.2f;
  // Comes last, since it needs the joints, the axes and the shoulder width.
  body.Measure(model);
  return body;
}

std::optional<Matrix4> Body::From(const SkinnedRenderer& skin) const {
  // Leads from the skin's mesh to the hips and from there into the body's space. For the skin that
  // Read chose, only the scale to metres is left.
  const auto rest = RestOf(skin, hips.node.Get());
  return rest ? std::optional(hips.rest * rest->Inverse()) : std::nullopt;
}

// From the corners of its meshes, as they were made.
void Body::Measure(const Node& model) {
  constexpr float Beside = 0.05f, Trunk = 0.75f;  // metres; of the shoulders, further out are arms
  constexpr size_t Largest = 80000;
  front_.fill(-Unset);
  back_.fill(Unset);
  // The lower limit keeps the division below from blowing up when hips and neck nearly coincide.
  const float span = std::max(Dot(neck.place() - hips.place(), up), 0.2f);
  for (const SkinnedRenderer* skin : model.AllBelow<SkinnedRenderer>(false)) {
    const auto here = From(*skin);
    if (!here || !skin->enabled() || skin->mesh()->positions.size() > Largest) continue;
    for (const Vector3& corner : skin->mesh()->positions) {
      const Vector3 from = here->Point(corner) - hips.place();
      // A corner halfway up gives 0.5 * 12 = 6 and falls into band 6.
      const float height = Dot(from, up) / span * Bands;
      if (height < 0 || height >= Bands) continue;
      const auto band = static_cast<size_t>(height);
      const float side = std::abs(Dot(from, right));
      // With shoulders of 0.4 m, corners from 0.3 m outwards don't count towards the width.
      if (side < Trunk * shoulders) side_[band] = std::max(side_[band], side);
      if (side > Beside) continue;
      const float depth = Dot(from, forward);
      front_[band] = std::max(front_[band], depth);
      back_[band] = std::min(back_[band], depth);
    }
  }
  Fill();
}

// Bands without a corner in front or behind are like their neighbours.
void Body::Fill() {
  const auto known = [&](size_t band) { return front_[band] > 0 && back_[band] < 0; };
  int complete = 0;
  for (size_t band = 0; band < Bands; ++band) complete += known(band);
  // At least 6 of the 12 bands must be known, otherwise At falls back to shares of the shoulder
  // width.
  measured_ = complete >= Bands / 2;
  // A wide gap closes step by step. If bands 0 and 1 are missing, the first pass fills 1 from 2
  // and the second fills 0 from 1.
  for (int pass = 0; measured_ && pass < Bands; ++pass) {
    for (size_t band = 0; band < Bands; ++band) {
      if (known(band)) continue;
      const size_t like = band > 0 && known(band - 1) ? band - 1 : std::min<size_t>(band + 1, Bands - 1);
      front_[band] = front_[like];
      back_[band] = back_[like];
    }
  }
  // A copy, because widening in place would carry one wide band on through all those above it.
  const Profile sides = side_;  // few corners lie at the very side
  for (size_t band = 0; band < Bands; ++band)
    side_[band] = std::max({sides[band], sides[band ? band - 1 : 0], sides[std::min<size_t>(band + 1, Bands - 1)]});
}

float Body::At(const Profile& profile, float height, float otherwise) const {
  if (!measured_) return otherwise * shoulders;
  // A band's value belongs to its middle, hence the half: height 0.5 gives 5.5, the mean of bands
  // 5 and 6.
  const float at = std::clamp(height * Bands - 0.5f, 0.0f, static_cast<float>(Bands - 1));
  const auto band = static_cast<size_t>(at);
  return Lerp(profile[band], profile[std::min<size_t>(band + 1, Bands - 1)], at - static_cast<float>(band));
}

// The furthest reach to the front and to the back at nine heights, both ends included.
Body::Range Body::Depth(float from, float to) const {
  constexpr int Samples = 8;
  Range range{-Unset, Unset};
  for (int i = 0; i <= Samples; ++i) {
    const float height = Lerp(from, to, static_cast<float>(i) / Samples);
    range.front = std::max(range.front, FrontAt(height));
    range.back = std::min(range.back, BackAt(height));
  }
  return range;
}

}  // namespace Quelt::Creator
