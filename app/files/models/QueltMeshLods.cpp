/*
 * Turns large meshes into sets of coarser index lists and hangs these on the meshes. The main
 * thread gathers the meshes and copies what a worker needs, the worker simplifies that copy step
 * by step, and the main thread then sets the result if the mesh still exists. Two values are
 * shared by all running calls: which meshes were looked at before, and whether a mesh is being
 * worked on. The levels come with a line, fitted to their errors, that ties the size of an error
 * to the number of a level.
 */
#include "app/files/models/QueltMeshLods.h"

#include <map>
#include <set>
#include <unordered_map>

#include "app/files/models/QueltSimplifier.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Waits.h"

namespace QUELT::GlbTools {

using Flag = QueltSimplifier::Flag;

namespace {

// Kept by address. An entry whose reference has become empty counts as unknown, so a new mesh at
// an old address is still looked at.
PerRun<std::map<const Mesh*, Ref<const Mesh>>> seen;
// Held by a `Turn` while one mesh is worked on; calls of `Generate` that overlap wait for it frame
// by frame.
PerRun<bool> busy{false};

struct PlaceHash {
  size_t operator()(Vector3 place) const {
    return std::hash<float>()(place.x) * 31 + std::hash<float>()(place.y) * 17 + std::hash<float>()(place.z);
  }
};
template <class T>
using ByPlace = std::unordered_map<Vector3, T, PlaceHash>;

}  // namespace

// A copy for the workers.
struct QueltMeshLods::Source {
  std::vector<Vector3> positions, normals;
  std::vector<float> uv;
  // Floats for each vertex in `uv`; the first two are used, whatever the width.
  size_t uvWidth = 2;
  std::vector<uint32_t> indices;
  std::vector<Mesh::Part> parts;
  float diagonal = 0;
  int triangles = 0;

  std::span<const uint32_t> Of(const Mesh::Part& part) const {
    return std::span(indices).subspan(static_cast<size_t>(part.first), static_cast<size_t>(part.count));
  }
  std::vector<QueltSimplifier::Attributes> Attributes() const;
  std::vector<uint8_t> Shared() const;                                 // where parts meet, corners stay
  std::vector<uint8_t> TextureCuts(std::vector<uint8_t> flags) const;  // along cuts in the texture as well
};

std::vector<QueltSimplifier::Attributes> QueltMeshLods::Source::Attributes() const {
  std::vector<QueltSimplifier::Attributes> all(positions.size());
  for (size_t i = 0; i < all.size(); ++i) {
    if (!normals.empty()) {
      all[i][0] = normals[i].x;
      all[i][1] = normals[i].y;
      all[i][2] = normals[i].z;
    }
    if (!uv.empty()) {
      all[i][3] = uv[i * uvWidth];
      all[i][4] = uv[i * uvWidth + 1];
    }
  }
  return all;
}

// Each part is simplified by itself, so a place used by two parts has to stay or a gap would open
// between them. If parts 0 and 1 both use a place, its owner goes from 0 to -1 and its vertices
// are locked. With fewer than two parts the result is empty, which means no flags.
std::vector<uint8_t> QueltMeshLods::Source::Shared() const {
  if (parts.size() < 2) return {};
  ByPlace<int> owner;  // below 0: several
  for (size_t part = 0; part < parts.size(); ++part) {
    for (uint32_t index : Of(parts[part])) {
      auto [known, fresh] = owner.try_emplace(positions[index], static_cast<int>(part));
      if (!fresh && known->second != static_cast<int>(part)) known->second = -1;
    }
  }
  std::vector<uint8_t> flags(positions.size());
  for (size_t i = 0; i < flags.size(); ++i) {
    auto known = owner.find(positions[i]);
    if (known != owner.end() && known->second < 0) flags[i] = Flag::Locked;
  }
  return flags;
}

std::vector<uint8_t> QueltMeshLods::Source::TextureCuts(std::vector<uint8_t> flags) const {
  // The flags come in empty when the mesh has a single part, so they need their full length before
  // bits are added.
  flags.resize(positions.size());
  if (uv.empty()) return flags;
  struct First {
    size_t corner;
    bool cut;
  };
  ByPlace<First> first;
  for (size_t i = 0; i < positions.size(); ++i) {
    First& one = first.try_emplace(positions[i], First{i, false}).first->second;
    float x = uv[i * uvWidth] - uv[one.corner * uvWidth], y = uv[i * uvWidth + 1] - uv[one.corner * uvWidth + 1];
    // Compares squares, so 1e-8 stands for a distance of 0.0001 in the texture. Vertices at one
    // place that differ by more lie on a cut, and all vertices at that place get protected.
    if (x * x + y * y > 1e-8f) one.cut = true;
  }
  for (size_t i = 0; i < positions.size(); ++i) {
    if (first.at(positions[i]).cut) flags[i] |= Flag::Protected;
  }
  return flags;
}

// ---- one mesh after the other

void QueltMeshLods::Generate(const Node* root) {
  if (!Enabled || !root) return;
  std::vector<Ref<Mesh>> meshes;
  std::set<const Mesh*> known;
  for (const MeshRenderer* shown : root->AllBelow<MeshRenderer>()) {
    if (shown->mesh() && known.insert(shown->mesh().Get()).second) meshes.emplace_back(shown->mesh().Get());
  }
  Generate(std::move(meshes)).Forget();
}

Task<> QueltMeshLods::Generate(std::vector<Ref<Mesh>> meshes) {
  struct Turn {
    Turn() { busy = true; }
    ~Turn() { busy = false; }
  };
  // Forgets meshes that are gone, so the map doesn't grow with each model that was ever loaded.
  std::erase_if(*seen, [](const auto& one) { return !one.second; });
  for (Ref<Mesh> mesh : meshes) {
    while (busy) co_await NextFrame();
    // Asked after the wait, as it may have been switched off meanwhile. From here to `Turn`
    // nothing waits, so no other call can take the turn in between.
    if (!Enabled) co_return;
    Turn turn;
    std::shared_ptr<Source> source = mesh ? Read(*mesh) : nullptr;
    if (!source) continue;
    try {
      auto levels = co_await Workers::Run([source] { return std::make_shared<Mesh::Levels>(Build(*source)); });
      // The mesh may have been destroyed while the worker was busy. Empty parts mean that no level
      // was worth keeping.
      if (!mesh || levels->parts.empty()) continue;
      mesh->SetLevels(std::move(*levels));
      ++MeshesDone.Get();
    } catch (const std::exception& error) {
      Log::Warning("[QueltMeshLods] " + (mesh ? mesh->name : "mesh") + ": no levels (" + error.what() + ")");
    }
  }
}

// A mesh of 10 x 1 x 6 with 30,000 triangles counts as flat, since 1 is at most 0.2 * 10. With
// 60,000 triangles it doesn't, as that is above the limit.
bool QueltMeshLods::FlatAndDetailed(Vector3 size, int triangles) {
  float longest = std::max({size.x, size.y, size.z});
  return triangles <= FlatMaxTriangles && longest > 0 && std::min({size.x, size.y, size.z}) <= FlatShare * longest;
}

std::shared_ptr<QueltMeshLods::Source> QueltMeshLods::Read(const Mesh& mesh) {
  if (!mesh.readable() || mesh.LevelCount() > 1) return nullptr;
  Ref<const Mesh>& known = (*seen)[&mesh];
  if (known) return nullptr;
  // Noted before the size is checked, so a mesh that is turned down here isn't measured again by a
  // later call.
  known = Ref<const Mesh>(&mesh);
  const int triangles = mesh.TriangleCount();
  const Vector3 size = mesh.bounds.size();
  const bool flat = mesh.binds.empty() && FlatAndDetailed(size, triangles);  // figures stand with their arms spread
  if (triangles < MinTriangles || triangles > MaxTriangles || flat) return nullptr;
  auto source = std::make_shared<Source>();
  source->positions = mesh.positions;
  source->normals = mesh.normals;
  source->uv = mesh.uv[0].values;
  source->uvWidth = static_cast<size_t>(mesh.uv[0].parts);
  source->indices = mesh.indices;
  source->parts = mesh.parts;
  // `Build` and `CurveOf` work with shares of this, and the latter divides by it, so it must stay
  // above 0.
  source->diagonal = std::max(size.Length(), 1e-6f);
  source->triangles = triangles;
  return source;
}

// ---- the levels, on a worker

Mesh::Levels QueltMeshLods::Build(const Source& source) {
  const std::vector<QueltSimplifier::Attributes> attributes = source.Attributes();
  const std::vector<uint8_t> locked = source.Shared();
  std::vector<uint8_t> kept;
  std::vector<QueltSimplifier> parts;
  for (const Mesh::Part& part : source.parts) parts.emplace_back(source.positions, attributes, source.Of(part));
  const float limit = source.diagonal * MostError;
  Mesh::Levels levels;
  std::vector<float> errors;
  bool loose = false;
  auto before = static_cast<size_t>(source.triangles);
  for (float share : Shares) {
    // Starts from the level before, so the error can't fall from one level to the next.
    float error = errors.empty() ? 0 : errors.back();
    size_t total = 0;
    for (size_t i = 0; i < parts.size(); ++i) {
      QueltSimplifier& part = parts[i];
      const int whole = source.parts[i].count / 3;
      if (whole == 0) continue;
      // In indices, not triangles: 1001 triangles with a share of 0.25 give 250 triangles, so 750.
      // At least one triangle is asked for.
      const size_t target = 3 * static_cast<size_t>(std::max(1, static_cast<int>(share * static_cast<float>(whole))));
      if (!loose) part.Run(target, limit, false, locked);
      // Stuck means more than 1.3 times the target: with 750 indices wanted, about 975 are still
      // accepted.
      loose = loose || static_cast<float>(part.size()) > 1.3f * static_cast<float>(target);
      if (loose && kept.empty()) kept = source.TextureCuts(locked);
      if (loose) part.Run(target, limit, true, kept);
      error = std::max(error, part.error());
      total += part.size() / 3;
    }
    // Stops before anything of this level is stored. From 10,000 triangles the first level must
    // come down to 8500 or fewer, else it would save too little.
    if (total < SmallestLevel || static_cast<float>(total) > 0.85f * static_cast<float>(before)) break;
    for (const QueltSimplifier& part : parts) {
      std::vector<uint32_t> triangles = part.Indices();
      // Parts are added even if they are empty, so each level lists them in the mesh's own order
      // and number.
      levels.parts.push_back({static_cast<int>(levels.indices.size()), static_cast<int>(triangles.size())});
      levels.indices.insert(levels.indices.end(), triangles.begin(), triangles.end());
    }
    errors.push_back(error);
    before = total;
  }
  if (errors.empty()) return levels;
  Curve curve = CurveOf(errors, source.diagonal);
  levels.slope = curve.slope;
  levels.bias = curve.bias;
  Mesh::SendBeside(levels, source.indices, source.positions.size());
  return levels;
}

// Fits level = slope * y + bias, where y is the logarithm of the error. One level with an error of
// 0.016 of the diagonal has y = log2(0.004), about -7.97; with the slope of 0.8 the bias becomes
// about 7.37.
QueltMeshLods::Curve QueltMeshLods::CurveOf(std::span<const float> errors, float diagonal) {
  const auto count = static_cast<float>(errors.size());
  std::vector<float> y;
  float levelMean = (count + 1) / 2, yMean = 0;
  for (float error : errors) {
    float x = std::log2(std::max(error / diagonal / PixelsOff * 0.25f, 1e-9f));
    // The first y is raised to at least (1 - 8) / 0.8 = -8.75, which holds the bias of a single
    // level to 8 or less. Later ones rise by at least 0.5, so `across` below can't be 0.
    y.push_back(y.empty() ? std::max(x, (1 - NearestBias) / NearestSlope) : std::max(x, y.back() + 0.5f));
    yMean += y.back() / count;
  }
  Curve curve{NearestSlope, std::numeric_limits<float>::max()};
  if (y.size() > 1) {
    float along = 0, across = 0;
    for (size_t i = 0; i < y.size(); ++i) {
      along += (static_cast<float>(i + 1) - levelMean) * (y[i] - yMean);
      across += (y[i] - yMean) * (y[i] - yMean);
    }
    curve.slope = std::clamp(along / across, 0.3f, 1.5f);
  }
  // Takes the lowest bias that the levels ask for, so at none of their errors does the line lie
  // above that level's number.
  for (size_t i = 0; i < y.size(); ++i)
    curve.bias = std::min(curve.bias, static_cast<float>(i + 1) - curve.slope * y[i]);
  return curve;
}

}  // namespace QUELT::GlbTools
