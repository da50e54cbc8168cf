/*
 * Draws a mesh that is bent by bones and blend shapes. Shapes are added on the CPU into a vertex
 * buffer of this renderer's own, while bones go to the draw list as matrices. Both results are
 * cached and made again when the mesh, its version, the weights or Moves::count differ from last
 * time. Bake() runs the same two steps on the CPU, shapes first, and leaves a plain mesh.
 */
#include "engine/render/SkinnedRenderer.h"

#include <epoxy/gl.h>

#include "engine/render/DrawList.h"
#include "engine/scene/Moves.h"

// Buffer and arrays aren't copied: each renderer deletes its own, and the copy makes new ones when
// it needs them.
SkinnedRenderer::SkinnedRenderer(const SkinnedRenderer& other)
    : Renderer(other),
      bones(other.bones),
      rootBone(other.rootBone),
      localBounds(other.localBounds),
      weights_(other.weights_),
      anyWeight_(other.anyWeight_) {}

SkinnedRenderer::~SkinnedRenderer() {
  // The buffer is made in the same go as the arrays, so without arrays there is neither.
  if (!shaped_->arrays) return;
  // Before the deletion, as GL may give the same number to the next arrays.
  Device::ForgetArrays(shaped_->arrays);
  glDeleteVertexArrays(1, &shaped_->arrays);
  glDeleteBuffers(1, &shaped_->buffer);
}

// ---- blend shapes

float SkinnedRenderer::Weight(int shape) const {
  return shape >= 0 && static_cast<size_t>(shape) < weights_.size() ? weights_[static_cast<size_t>(shape)] : 0;
}

void SkinnedRenderer::SetWeight(int shape, float percent) {
  if (shape < 0 || !mesh() || static_cast<size_t>(shape) >= mesh()->shapes.size() || Weight(shape) == percent) return;
  // Grows to all shapes of the mesh at once; the others start at 0.
  if (weights_.size() <= static_cast<size_t>(shape)) weights_.resize(mesh()->shapes.size());
  weights_[static_cast<size_t>(shape)] = percent;
  // Once all weights are 0 again, ShapedArrays() answers 0 and leaves its buffer as it is.
  anyWeight_ = std::any_of(weights_.begin(), weights_.end(), [](float weight) { return weight != 0; });
  shaped_->stale = true;
}

void SkinnedRenderer::SetWeight(std::string_view shape, float percent) {
  if (mesh()) SetWeight(mesh()->ShapeIndex(shape), percent);
}

void SkinnedRenderer::Shape(std::vector<Mesh::Corner>& corners) const {
  const Mesh& mesh = *this->mesh();
  size_t count = mesh.positions.size();
  corners.resize(count);
  for (size_t i = 0; i < count; ++i)
    corners[i] = {mesh.positions[i], mesh.normals.empty() ? Vector3{} : mesh.normals[i]};
  for (size_t s = 0; s < std::min(weights_.size(), mesh.shapes.size()); ++s) {
    // Weights are percent and offsets add up: at 50, an offset of 2 moves a corner by 1. Values
    // outside 0 to 100 aren't cut.
    float share = weights_[s] / 100;
    if (share == 0) continue;
    const Mesh::Shape& shape = mesh.shapes[s];
    for (size_t i = 0; i < std::min(count, shape.positions.size()); ++i)
      corners[i].position += shape.positions[i] * share;
    for (size_t i = 0; i < std::min(count, shape.normals.size()); ++i) corners[i].normal += shape.normals[i] * share;
  }
}

uint32_t SkinnedRenderer::ShapedArrays() const {
  const Mesh& mesh = *this->mesh();
  if (!anyWeight_ || !mesh.readable()) return 0;
  Shaped& shaped = shaped_;
  // Changed weights need only new contents in the buffer. Another mesh or version needs new arrays
  // too, since they are made from the mesh.
  bool other = shaped.mesh != &mesh || shaped.version != mesh.version();
  if (!shaped.stale && !other) return shaped.arrays;
  // Shared by all renderers to save allocations, so its contents count only until the upload
  // below.
  static std::vector<Mesh::Corner> corners;
  Shape(corners);
  ++shaped.revision;
  if (!shaped.buffer) glGenBuffers(1, &shaped.buffer);
  glBindBuffer(GL_ARRAY_BUFFER, shaped.buffer);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(corners.size() * sizeof(Mesh::Corner)), corners.data(),
               GL_STREAM_DRAW);
  if (other) {
    if (shaped.arrays) {
      Device::ForgetArrays(shaped.arrays);
      glDeleteVertexArrays(1, &shaped.arrays);
    }
    shaped.arrays = mesh.MakeArrays(shaped.buffer);
    shaped.mesh = &mesh;
    shaped.version = mesh.version();
  }
  shaped.stale = false;
  return shaped.arrays;
}

// ---- bones

const std::vector<Matrix4>& SkinnedRenderer::Pose() const {
  const Mesh& mesh = *this->mesh();
  Posed& posed = posed_;
  std::vector<Matrix4>& pose = posed.bones;
  // The reference leads into the cache and its contents change with the next rebuild.
  if (posed.mesh == &mesh && posed.version == mesh.version() && posed.moves == Moves::count) return pose;
  pose.clear();
  // Empty without bones or joints, which callers take as a mesh that moves with its node.
  // Otherwise there is a matrix for each bone the mesh has bounds for, even if fewer were
  // assigned.
  const size_t count = bones.empty() || mesh.joints.empty() ? 0 : std::max(bones.size(), mesh.boneBounds().size());
  for (size_t i = 0; i < count; ++i) {
    const Node* bone = i < bones.size() ? bones[i].Get() : nullptr;  // one that is gone: the mesh's own node
    Matrix4 world = bone ? bone->world() : node().world();
    // The bind matrix takes a corner from the mesh into the bone's space, the bone's world matrix
    // from there into the world. Without a bone the corner goes by the node alone, so no bind is
    // applied.
    pose.push_back(i < mesh.binds.size() && bone ? world * mesh.binds[i] : world);
  }
  posed.bounds = {};
  const std::vector<Bounds>& parts = mesh.boneBounds();
  for (size_t i = 0; i < std::min(parts.size(), pose.size()); ++i) {
    if (!parts[i].Empty()) posed.bounds.Add(parts[i].Transformed(pose[i]));
  }
  posed.mesh = &mesh;
  posed.version = mesh.version();
  posed.moves = Moves::count;
  return pose;
}

Bounds SkinnedRenderer::ComputeBounds() const {
  if (!mesh()) return {};
  if (localBounds) return localBounds->Transformed(rootBone ? rootBone->world() : node().world());
  // Pose() has to run first: it brings posed_->bounds up to date.
  return Pose().empty() ? mesh()->bounds.Transformed(node().world()) : posed_->bounds;
}

void SkinnedRenderer::List(DrawList& list) {
  const Own<Mesh>& mesh = this->mesh();
  if (!mesh || mesh->Ended() || materials.empty()) return;
  uint32_t arrays = ShapedArrays();
  const std::vector<Matrix4>& pose = Pose();
  // Added once, and all parts refer to the same bones.
  int placed = list.AddBones(pose);
  for (int part = 0; part < mesh->PartCount(); ++part) {
    const Own<Material>& material = materials[std::min(static_cast<size_t>(part), materials.size() - 1)];
    if (material && !material->Ended()) list.Add(*this, *mesh, *material, part, arrays, placed);
  }
}

Own<Mesh> SkinnedRenderer::Bake(bool forScaledNode) const {
  if (!mesh() || !mesh()->readable()) return nullptr;
  const Mesh& from = *mesh();
  Own<Mesh> baked = Make<Mesh>(from);
  baked->joints.clear();
  baked->weights.clear();
  baked->binds.clear();
  baked->shapes.clear();
  std::vector<Mesh::Corner> corners;
  Shape(corners);
  const std::vector<Matrix4>& pose = Pose();
  // Leads from the world back to the node. With its scale taken out as well, a node scaled by 2
  // keeps a corner at 1; otherwise the scale goes into the mesh and the corner is at 2.
  Matrix4 home =
      forScaledNode ? node().world().Inverse() : Matrix4::Pose(node().position(), node().rotation()).Inverse();
  Matrix4 stiff = home * node().world();
  for (size_t i = 0; i < corners.size(); ++i) {
    Vector3 place, normal;
    if (pose.empty()) {
      place = stiff.Point(corners[i].position);
      normal = stiff.Direction(corners[i].normal);
    } else {
      const float weights[] = {from.weights[i].x, from.weights[i].y, from.weights[i].z, from.weights[i].w};
      for (size_t j = 0; j < 4; ++j) {
        // Joints beyond the pose are left out and their share isn't given to the others.
        if (weights[j] == 0 || from.joints[i][j] >= pose.size()) continue;
        const Matrix4& bone = pose[from.joints[i][j]];
        // A corner that one bone puts at x 4 with weight 0.75 and another at x 8 with 0.25 ends at
        // 3 + 2 = 5.
        place += bone.Point(corners[i].position) * weights[j];
        normal += bone.Direction(corners[i].normal) * weights[j];
      }
      place = home.Point(place);
      normal = home.Direction(normal);
    }
    baked->positions[i] = place;
    // Blending and scale change the length of a normal, so it is made 1 again.
    if (!from.normals.empty()) baked->normals[i] = normal.Unit();
  }
  baked->Changed();
  return baked;
}
