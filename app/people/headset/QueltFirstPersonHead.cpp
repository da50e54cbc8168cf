/*
 * Puts what belongs to an avatar's head on a layer of its own, which a camera can then leave out.
 * Hide finds the head bone and goes through the renderers: plain ones below that bone change their
 * layer, skinned ones go to Split. A skin that is head and body in one is cut by triangles into
 * two meshes; the old renderer keeps the body, and a new sibling draws the head with the same
 * bones. QueltFirstPersonHeadCopy then keeps that sibling in step with later changes to the body.
 */
#include "app/people/headset/QueltFirstPersonHead.h"

#include "app/files/models/QueltMeshLods.h"
#include "base/Text.h"
#include "engine/scene/Layers.h"

namespace {

constexpr std::string_view HeadWords[] = {"head",    "hair", "eye",      "teeth",    "tooth", "beard",
                                          "glasses", "hat",  "headwear", "facewear", "brow",  "lash"};

// For each corner of the mesh: whether the head's bones move it.
std::vector<bool> HeadCorners(const Mesh& mesh, const std::vector<bool>& headBones) {
  std::vector<bool> head(mesh.positions.size());
  // Corners that have no joints or weights stay false and so count as body.
  for (size_t i = 0; i < std::min({head.size(), mesh.joints.size(), mesh.weights.size()}); ++i) {
    const float weights[] = {mesh.weights[i].x, mesh.weights[i].y, mesh.weights[i].z, mesh.weights[i].w};
    float share = 0;
    for (size_t j = 0; j < 4; ++j) {
      const size_t bone = mesh.joints[i][j];
      if (bone < headBones.size() && headBones[bone]) share += weights[j];
    }
    // The shares of all head bones add up: 0.3 on the head and 0.25 on a bone below it make 0.55,
    // which is enough for a HeadShare of 0.5.
    head[i] = share >= QueltFirstPersonHead::HeadShare;
  }
  return head;
}

using Triangles = std::vector<std::vector<uint32_t>>;  // by part

Own<Mesh> With(const Mesh& mesh, const Triangles& triangles, std::string_view which) {
  // Each half keeps all corners of the whole mesh, so that weights, shapes and corner numbers stay
  // valid. Only the triangle lists are new, and a part that has become empty is still passed on to
  // keep the parts in order.
  auto made = Make<Mesh>(mesh);
  made->name = mesh.name + std::string(which);
  made->indices.clear();
  made->parts.clear();
  for (const auto& part : triangles) made->AddPart(part);
  made->Changed();
  return made;
}

}  // namespace

int QueltFirstPersonHead::Layer() { return Layers::Number(LayerName); }

bool QueltFirstPersonHead::IsHeadName(std::string_view name) {
  const std::string lower = Text::Lower(name);
  // The words match anywhere in the name, so that "Hair_02" and "EyeLeft" both count.
  return std::ranges::any_of(HeadWords, [&](std::string_view word) { return lower.find(word) != lower.npos; });
}

Node* QueltFirstPersonHead::FindHeadBone(Node& root) {
  const std::string name = Text::Lower(root.name);
  // The second test accepts a name with a prefix, such as "rig:Head". The search goes down each
  // branch before the next, and the first match wins.
  if (name == "head" || name.ends_with(":head")) return &root;
  for (Node* child : root.children()) {
    if (Node* found = FindHeadBone(*child)) return found;
  }
  return nullptr;
}

bool QueltFirstPersonHead::Hide(Node* avatar, Node* headBone) {
  const int layer = Layer();
  if (!avatar || layer < 0) return false;
  if (!headBone) headBone = FindHeadBone(*avatar);
  if (!headBone) return false;
  for (Renderer* part : avatar->AllBelow<Renderer>()) {
    if (auto* skin = dynamic_cast<SkinnedRenderer*>(part))
      Split(*skin, *headBone, layer);
    else if (part->node().IsBelow(*headBone))
      part->node().layer = static_cast<uint8_t>(layer);
  }
  return true;
}

void QueltFirstPersonHead::Split(SkinnedRenderer& skin, const Node& headBone, int layer) {
  const Own<Mesh> mesh = skin.mesh();
  if (!mesh || skin.bones.empty()) return;
  std::vector<bool> headBones;
  // This list runs parallel to skin.bones, since the joint numbers of the mesh index it; an empty
  // bone gets a false to keep its place.
  for (const Ref<Node>& bone : skin.bones) headBones.push_back(bone && bone->IsBelow(headBone));
  if (std::ranges::find(headBones, true) == headBones.end()) return;
  const auto moveWhole = [&] { skin.node().layer = static_cast<uint8_t>(layer); };
  // The corners of such a mesh cannot be looked at, so the node's name decides, and the skin moves
  // whole or not at all.
  if (!mesh->readable()) {
    if (IsHeadName(skin.node().name)) moveWhole();
    return;
  }
  const std::vector<bool> corners = HeadCorners(*mesh, headBones);
  Triangles head(mesh->parts.size()), body(mesh->parts.size());
  bool any = false, all = true;
  for (size_t part = 0; part < mesh->parts.size(); ++part) {
    const auto first = static_cast<size_t>(mesh->parts[part].first);
    for (size_t i = first; i + 2 < first + static_cast<size_t>(mesh->parts[part].count); i += 3) {
      const uint32_t* corner = &mesh->indices[i];
      // One corner of the head is enough, so triangles on the seam go to the head. The first head
      // triangle turns any to true, the first body triangle turns all to false.
      const bool ofHead = corners[corner[0]] || corners[corner[1]] || corners[corner[2]];
      (ofHead ? any : all) = ofHead;
      auto& to = (ofHead ? head : body)[part];
      to.insert(to.end(), corner, corner + 3);
    }
  }
  // Skins that lie on one side need no cut: without head triangles nothing changes, and one that
  // is all head, such as hair, just changes its layer.
  if (!any) return;
  if (all) return moveWhole();
  Node& from = skin.node();
  Node& copy = from.parent()->AddHiddenChild(from.name + " (head)");
  copy.layer = static_cast<uint8_t>(layer);
  copy.SetLocalPose(from.localPosition(), from.localRotation(), from.localScale());
  const Own<Mesh> ofHead = With(*mesh, head, " (head)"), ofBody = With(*mesh, body, " (body)");
  copy.Add<SkinnedRenderer>([&](SkinnedRenderer& made) {
    made.bones = skin.bones;
    made.rootBone = skin.rootBone;
    made.localBounds = skin.localBounds;
    made.materials = skin.materials;
    made.shadows = skin.shadows;
    made.receivesShadows = skin.receivesShadows;
    made.lightFromPlace = skin.lightFromPlace;
    made.mirrorsPlace = skin.mirrorsPlace;
    made.SetOverrides(skin.GetOverrides());
    made.SetMesh(ofHead);
  });
  copy.Add<QueltFirstPersonHeadCopy>([&](QueltFirstPersonHeadCopy& made) { made.source = skin; });
  skin.SetMesh(ofBody);
  // The copy goes live only after its mesh, bones and source are set.
  copy.SetActive(true);
  QUELT::GlbTools::QueltMeshLods::Generate({Ref<Mesh>(ofHead), Ref<Mesh>(ofBody)}).Forget();  // for mirrors
}

void QueltFirstPersonHeadCopy::OnLateFrame() {
  auto* self = node().Get<SkinnedRenderer>();
  if (!source || !self) return;
  if (self->enabled() != source->enabled()) self->SetEnabled(source->enabled());
  if (self->materials != source->materials) self->materials = source->materials;
  // Both halves come from one mesh, so shape i is the same on either. Comparing first avoids
  // writing weights that have not changed.
  for (int i = 0; i < static_cast<int>(self->mesh()->shapes.size()); ++i) {
    if (self->Weight(i) != source->Weight(i)) self->SetWeight(i, source->Weight(i));
  }
}
