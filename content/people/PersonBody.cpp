/*
 * Turns a PersonModel into two meshes and a material once, and Stand then puts bodies into a scene
 * that share them. Places, normals and joints go through Flip both in MakeMesh and in Stand, so
 * that skin and joints agree. The binds and each skin's list of bones follow the order of
 * HumanBone, which is also what the bone numbers in the points count by.
 */
#include "content/people/PersonBody.h"

#include "engine/animation/RotationVector.h"
#include "engine/render/SkinnedRenderer.h"

namespace {

Own<Mesh> MakeMesh(const PersonModel::Mesh& from, const std::array<Vector3, HumanBoneCount>& joints) {
  auto mesh = Make<Mesh>(from.name);
  for (const PersonModel::Point& point : from.points) {
    mesh->positions.push_back(Flip(point.place));
    mesh->normals.push_back(Flip(point.normal));
    mesh->colors.push_back({ToDisplay(point.color.x), ToDisplay(point.color.y), ToDisplay(point.color.z), point.cover});
    mesh->joints.push_back({point.bones[0], point.bones[1], point.bones[2], point.bones[3]});
    mesh->weights.push_back({point.weights[0], point.weights[1], point.weights[2], point.weights[3]});
  }
  for (const PersonModel::Expression& expression : from.expressions) {
    Mesh::Shape& shape = mesh->shapes.emplace_back();
    shape.name = expression.name;
    for (Vector3 move : expression.moves) shape.positions.push_back(Flip(move));
    for (Vector3 turn : expression.turns) shape.normals.push_back(Flip(turn));
  }
  // Joints have no turn of their own at rest, so undoing the pose of one is just the opposite
  // shift.
  for (Vector3 joint : joints) mesh->binds.push_back(Matrix4::Pose(-Flip(joint), {}));
  std::vector<uint32_t> indices;
  // Swapping b and c turns each triangle round. It belongs with Flip above: change one, and the
  // other must follow.
  for (const auto& [a, b, c] : from.triangles) indices.insert(indices.end(), {a, c, b});
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return mesh;
}

}  // namespace

// The meshes are made from joints_, which must therefore stay declared before them.
PersonBody::PersonBody(const PersonModel& model)
    : joints_(model.joints),
      headTop_(model.headTop),
      face_(MakeMesh(model.face, joints_)),
      body_(MakeMesh(model.body, joints_)),
      material_(Make<Material>(Shader::Lit(), "Person")) {
  material_->SetKeyword("_CORNER_COLORS", true);
  material_->Set("_Smoothness", 0.1f);
}

Node& PersonBody::Stand(Node& parent) const {
  Node& root = parent.AddHiddenChild("Avatar");
  std::array<Node*, HumanBoneCount> nodes{};
  std::vector<NamedBone> names;
  // Goes through the list again until all are made, so a joint may be listed before its parent. It
  // ends because each pass adds at least one, which needs every chain of parents to lead to the
  // hips.
  for (size_t made = 0; made < HumanBoneCount;) {
    for (size_t i = 0; i < HumanBoneCount; ++i) {
      HumanBone bone = static_cast<HumanBone>(i), above = ParentOf(bone);
      Node* parentNode = bone == HumanBone::Hips ? &root : nodes[static_cast<size_t>(above)];
      if (nodes[i] || !parentNode) continue;
      nodes[i] = &parentNode->AddChild(PersonModel::JointName(bone));
      nodes[i]->SetLocalPosition(
          Flip(bone == HumanBone::Hips ? joints_[i] : joints_[i] - joints_[static_cast<size_t>(above)]));
      names.push_back({PersonModel::JointName(bone), NameOf(bone)});
      ++made;
    }
  }
  Node& head = *nodes[static_cast<size_t>(HumanBone::Head)];
  head.AddChild("HeadTop_End").SetLocalPosition(Flip(headTop_ - joints_[static_cast<size_t>(HumanBone::Head)]));
  for (const Own<Mesh>& mesh : {face_, body_}) {
    root.AddChild(mesh->name).Add<SkinnedRenderer>([&](SkinnedRenderer& skin) {
      for (Node* node : nodes) skin.bones.push_back(node);
      skin.rootBone = nodes[0];
      skin.SetMesh(mesh);
      skin.SetMaterial(material_);
    });
  }
  root.Add<Animator>([&](Animator& animator) { animator.SetBody(Humanoid::Build(root, names)); });
  // Added hidden and shown last, when joints, skins and animator are in place.
  root.SetActive(true);
  return root;
}
