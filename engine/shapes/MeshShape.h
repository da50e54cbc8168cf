#pragma once
#include <atomic>
#include <mutex>

#include "engine/shapes/Solid.h"
#include "engine/shapes/TriangleTree.h"

// The solid form of one content of a mesh. Cooked once for each use, by whoever asks first and on any thread. It reads
// the mesh's own arrays, since copying millions of corners would hold up a frame: until it is cooked, leave them alone.
// The mesh itself may end at any time.
class MeshShape {
 public:
  MeshShape(std::span<const Vector3> corners, std::span<const uint32_t> indices)
      : corners_(corners), indices_(indices) {}
  static std::shared_ptr<MeshShape> Of(std::vector<Vector3> corners, std::vector<uint32_t> indices);

  // Waits while another thread cooks it. None if the mesh has no usable triangles, which the log says once.
  const Hull* Convex();
  const TriangleTree* Hollow();
  void Cook(bool convex) { convex ? static_cast<void>(Convex()) : static_cast<void>(Hollow()); }
  bool Cooked(bool convex) const { return convex ? hullReady_ : treeReady_; }

  // For the mesh. It ends: its arrays go on here, at the same place in memory.
  void TakeOver(std::vector<Vector3> corners, std::vector<uint32_t> indices);
  // It changes: what isn't cooked by now never will be.
  void Close();

 private:
  std::span<const Vector3> corners_;
  std::span<const uint32_t> indices_;
  std::vector<Vector3> ownCorners_;
  std::vector<uint32_t> ownIndices_;
  std::once_flag hullOnce_, treeOnce_;
  std::unique_ptr<const Hull> hull_;
  std::unique_ptr<const TriangleTree> tree_;
  std::atomic<bool> hullReady_ = false, treeReady_ = false;
};

// None where the corners lie on one line or are too few. Flat ones get half a millimetre of thickness.
std::unique_ptr<const Hull> MakeHull(std::span<const Vector3> corners);
