/*
 * Turns the colliders in an area into a Detour navigation mesh and finds places and routes on it.
 * Build copies the colliders into a Plan, a few lanes send its tiles to worker threads, and each
 * tile goes from triangles through Recast's fields, contours and polygons to a block of bytes.
 * Building owns these blocks until the mesh takes them over, a few per frame. The query is
 * initialised last, so Nearest and Route need a mesh that Build has returned. Both snap their
 * points to a polygon first.
 */
#include "engine/physics/WalkingMesh.h"

#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include "base/Workers.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Waits.h"

// The query keeps a pointer to the mesh, so both live together at one fixed address on the heap.
// The mesh is declared first and is therefore destroyed last.
struct WalkingMesh::Ways {
  dtNavMesh mesh;
  dtNavMeshQuery query;
  dtQueryFilter everywhere;
};

namespace {

constexpr float TileSize = 12.8f;  // metres
// Detour refuses to make tiles whose polygons may have more than 6 corners.
constexpr int MostCorners = 6;     // of a polygon
constexpr int LanesAtOnce = 3;     // tiles that are built at the same time: the other workers are free for frames

// One collider as it stood when the building began.
struct Piece {
  Solid solid;
  const TriangleTree* tree = nullptr;
  std::shared_ptr<MeshShape> mesh;  // keeps hull and tree
  Matrix4 pose, back;
  Bounds bounds;
};

// Corners are not shared between triangles, so the index of a corner is its running number: the
// second triangle gets 3, 4 and 5.
struct Triangles {
  std::vector<float> corners;
  std::vector<int> indices;

  void Add(Vector3 a, Vector3 b, Vector3 c) {
    for (const Vector3 corner : {a, b, c}) {
      indices.push_back(static_cast<int>(corners.size() / 3));
      corners.insert(corners.end(), {corner.x, corner.y, corner.z});
    }
  }
};

void AddBox(const Solid& box, Triangles& into) {
  // Each of the three lowest bits picks one end of an axis: corner 5, binary 101, is center +
  // axes[0] - axes[1] + axes[2].
  const auto corner = [&](int index) {
    return box.center + box.axes[0] * (index & 1 ? 1.0f : -1.0f) + box.axes[1] * (index & 2 ? 1.0f : -1.0f) +
           box.axes[2] * (index & 4 ? 1.0f : -1.0f);
  };
  constexpr int Sides[][4]{{0, 1, 3, 2}, {4, 6, 7, 5}, {0, 4, 5, 1}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 5, 7, 3}};
  for (const auto& side : Sides) {
    Vector3 corners[4];
    for (int i = 0; i < 4; ++i) corners[i] = corner(side[i]);
    // Recast takes the normal from the order of the corners and lets one walk only on faces that
    // look up, so each side must be wound outwards. Corners 0 and 2 are a diagonal, which gives
    // the middle of the side; swapping 1 and 3 reverses the ring and keeps that diagonal. This
    // also covers mirrored axes.
    const Vector3 out = (corners[0] + corners[2]) * 0.5f - box.center;
    if (Dot(Cross(corners[1] - corners[0], corners[2] - corners[0]), out) < 0) std::swap(corners[1], corners[3]);
    into.Add(corners[0], corners[1], corners[2]);
    into.Add(corners[0], corners[2], corners[3]);
  }
}

// Balls, capsules, and lines with a radius: rings from the lower end to the upper one.
void AddRound(const Solid& round, Triangles& into) {
  constexpr int Around = 8, Rings = 5;
  const Vector3 half = round.core == Solid::Core::Line ? round.axes[0] : Vector3{};
  // A ball has no line, so its half is zero and can't give a direction; the world's up takes its
  // place. The side is crossed with another vector where up nearly lies along x, or the product
  // would shrink towards zero.
  const Vector3 up = half.Length() > 1e-4f ? half.Unit() : Up;
  const Vector3 side = Cross(up, std::abs(up.x) < 0.9f ? Right : Forward).Unit(), other = Cross(up, side);
  const auto point = [&](int ring, int at) {
    // The five rings stand at -90, -45, 0, 45 and 90 degrees. The first three belong to the lower
    // end and the last two to the upper one, so the faces between ring 2 and ring 3 span the
    // straight part of a capsule.
    const float height = Pi * (static_cast<float>(ring) / (Rings - 1) - 0.5f),
                turn = 2 * Pi * static_cast<float>(at) / Around;
    return round.center + half * (ring * 2 < Rings ? -1.0f : 1.0f) +
           (up * std::sin(height) + (side * std::cos(turn) + other * std::sin(turn)) * std::cos(height)) * round.radius;
  };
  for (int ring = 0; ring + 1 < Rings; ++ring) {
    for (int at = 0; at < Around; ++at) {
      const Vector3 a = point(ring, at), b = point(ring, at + 1), c = point(ring + 1, at + 1), d = point(ring + 1, at);
      const bool outwards = Dot(Cross(c - a, d - a), (a + c) * 0.5f - round.center) > 0;
      into.Add(a, outwards ? b : c, outwards ? c : b);
      into.Add(a, outwards ? c : d, outwards ? d : c);
    }
  }
}

void AddHull(const Solid& solid, Triangles& into) {
  const auto place = [&](uint32_t index) {
    const Vector3 corner = solid.hull->corners[index];
    return solid.center + solid.axes[0] * corner.x + solid.axes[1] * corner.y + solid.axes[2] * corner.z;
  };
  // Axes that mirror would turn every triangle inside out, so two corners change places then.
  const bool mirrored = Dot(Cross(solid.axes[0], solid.axes[1]), solid.axes[2]) < 0;
  const std::vector<uint32_t>& triangles = solid.hull->triangles;
  for (size_t i = 0; i + 2 < triangles.size(); i += 3)
    into.Add(place(triangles[i]), place(triangles[i + (mirrored ? 2 : 1)]), place(triangles[i + (mirrored ? 1 : 2)]));
}

void AddPiece(const Piece& piece, const Bounds& tile, Triangles& into) {
  if (piece.tree) {
    const bool mirrored = piece.pose.Determinant3() < 0;
    // Large meshes give only the triangles near the tile. The tree searches in its own space, so
    // the tile goes there through back, and the corners return through pose.
    piece.tree->Within(tile.Transformed(piece.back), [&](uint32_t triangle) {
      const auto corners = piece.tree->Corners(triangle);
      into.Add(piece.pose.Point(corners[0]), piece.pose.Point(corners[mirrored ? 2 : 1]),
               piece.pose.Point(corners[mirrored ? 1 : 2]));
      return true;
    });
  } else if (piece.solid.core == Solid::Core::Box) {
    AddBox(piece.solid, into);
  } else if (piece.solid.core == Solid::Core::Hull) {
    AddHull(piece.solid, into);
  } else {
    AddRound(piece.solid, into);
  }
}

// The function that frees is part of the type, so every early return in BuildTile gives back what
// Recast allocated.
template <class T, void (*Free)(T*)>
struct Freed {
  void operator()(T* value) const { Free(value); }
};
using HeightField = std::unique_ptr<rcHeightfield, Freed<rcHeightfield, rcFreeHeightField>>;
using CompactField = std::unique_ptr<rcCompactHeightfield, Freed<rcCompactHeightfield, rcFreeCompactHeightfield>>;
using Contours = std::unique_ptr<rcContourSet, Freed<rcContourSet, rcFreeContourSet>>;
using Polygons = std::unique_ptr<rcPolyMesh, Freed<rcPolyMesh, rcFreePolyMesh>>;

struct TileData {
  unsigned char* bytes = nullptr;  // empty where one can't walk; the mesh frees them
  int size = 0;
};

// Filled before the lanes start and only read afterwards, which is why the workers can share it
// without a lock.
struct Plan {
  Bounds area;
  WalkingMesh::Walker walker;
  std::vector<Piece> pieces;
  int across = 0, deep = 0;

  // Rounds up so that a distance is never understated: 0.25 m in cells of 0.1 m makes 3.
  int Cells(float metres) const { return static_cast<int>(std::ceil(metres / walker.cell)); }
  TileData BuildTile(int x, int z) const;
};

// Runs on a worker and only reads the plan. The result is empty if nothing stands here, if no
// ground is left or if a step of Recast fails; Build skips such tiles.
TileData Plan::BuildTile(int x, int z) const {
  rcContext context(false);
  // The tile is built with a border, because erosion and regions near its edge depend on what
  // stands beyond it. A radius of 3 cells gives a border of 6, and with cells of 0.1 m a width of
  // 128 + 12 = 140.
  const int radius = Cells(walker.radius), border = radius + 3,
            side = static_cast<int>(std::lround(TileSize / walker.cell));
  const int width = side + border * 2;
  const float edge = static_cast<float>(border) * walker.cell;
  Bounds tile;
  // Tile 1 then starts at 12.8 - 0.6 = 12.2 m from the edge of the area and reaches over 14 m.
  tile.min = area.min + Vector3{static_cast<float>(x) * TileSize - edge, 0, static_cast<float>(z) * TileSize - edge};
  tile.max = {tile.min.x + static_cast<float>(width) * walker.cell, area.max.y,
              tile.min.z + static_cast<float>(width) * walker.cell};
  Triangles triangles;
  for (const Piece& piece : pieces) {
    if (piece.bounds.Meets(tile)) AddPiece(piece, tile, triangles);
  }
  if (triangles.indices.empty()) return {};

  const int count = static_cast<int>(triangles.indices.size() / 3),
            corners = static_cast<int>(triangles.corners.size() / 3);
  const float low[]{tile.min.x, tile.min.y, tile.min.z}, high[]{tile.max.x, tile.max.y, tile.max.z};
  const float tall = walker.cell / 2;
  // Height is rounded up and step down, both to the careful side: in units of 0.05 m, 1.72 m
  // becomes 35 and a step of 0.38 m becomes 7.
  const int height = static_cast<int>(std::ceil(walker.height / tall)), step = static_cast<int>(walker.step / tall);
  const HeightField field(rcAllocHeightfield());
  // Marking changes only triangles that are flat enough. The steep ones keep the null area but are
  // still rasterized, so they stand in the way.
  std::vector<unsigned char> areas(static_cast<size_t>(count), RC_NULL_AREA);
  rcMarkWalkableTriangles(&context, walker.slope, triangles.corners.data(), corners, triangles.indices.data(), count,
                          areas.data());
  if (!rcCreateHeightfield(&context, *field, width, width, low, high, walker.cell, tall) ||
      !rcRasterizeTriangles(&context, triangles.corners.data(), corners, triangles.indices.data(), areas.data(), count,
                            *field, step))
    return {};
  // This filter only makes spans walkable again, such as kerbs within a step, while the next two
  // only take them away. Run later, it could undo their work.
  rcFilterLowHangingWalkableObstacles(&context, step, *field);
  rcFilterLedgeSpans(&context, height, step, *field);
  rcFilterWalkableLowHeightSpans(&context, height, *field);

  const CompactField compact(rcAllocCompactHeightfield());
  // Recast counts in cells: with cells of 0.5 m, one square metre is 4. It spares small regions
  // that touch the tile's border, as they may go on next door.
  const int smallest = static_cast<int>(walker.smallestPlace / (walker.cell * walker.cell));
  // Erosion takes the walker's radius off every edge, so that a route can be followed by the
  // walker's centre. The regions are grown from the distance field, so that must be built after
  // erosion and before them.
  if (!rcBuildCompactHeightfield(&context, height, step, *field, *compact) ||
      !rcErodeWalkableArea(&context, radius, *compact) || !rcBuildDistanceField(&context, *compact) ||
      !rcBuildRegions(&context, *compact, border, smallest, 400))
    return {};
  const Contours contours(rcAllocContourSet());
  const Polygons polygons(rcAllocPolyMesh());
  if (!rcBuildContours(&context, *compact, 1.3f, 120, *contours) || contours->nconts == 0 ||
      !rcBuildPolyMesh(&context, *contours, MostCorners, *polygons) || polygons->npolys == 0)
    return {};
  // Recast leaves the flags at zero, and the default query filter passes only polygons with a flag
  // set. Without this line no search would find anything.
  std::fill_n(polygons->flags, polygons->npolys, static_cast<unsigned short>(1));

  dtNavMeshCreateParams wanted{};
  wanted.verts = polygons->verts;
  wanted.vertCount = polygons->nverts;
  wanted.polys = polygons->polys;
  wanted.polyAreas = polygons->areas;
  wanted.polyFlags = polygons->flags;
  wanted.polyCount = polygons->npolys;
  wanted.nvp = polygons->nvp;
  wanted.walkableHeight = walker.height;
  wanted.walkableRadius = walker.radius;
  wanted.walkableClimb = walker.step;
  // Recast has already taken the border off these bounds, so neighbouring tiles meet at their
  // edges.
  std::copy_n(polygons->bmin, 3, wanted.bmin);
  std::copy_n(polygons->bmax, 3, wanted.bmax);
  wanted.cs = walker.cell;
  wanted.ch = tall;
  wanted.buildBvTree = true;
  wanted.tileX = x;
  // Detour calls the second direction of its grid y; here it is z.
  wanted.tileY = z;
  TileData made;
  dtCreateNavMeshData(&wanted, &made.bytes, &made.size);
  return made;
}

// The state of one build, which its workers share.
struct Building {
  std::shared_ptr<const Plan> plan;
  std::vector<TileData> tiles;
  // The work on a worker sees only the plan. This index and the tiles are touched by the lanes
  // themselves, outside that work and without a lock.
  size_t next = 0;
  Cancel cancel;

  ~Building() {
    // Frees what the mesh did not take, after a cancel or a failure too. Tiles handed over are
    // null here, which dtFree ignores.
    for (const TileData& tile : tiles) dtFree(tile.bytes);
  }
};

Task<> BuildLane(std::shared_ptr<Building> building) {
  while (building->next < building->tiles.size() && !building->cancel.Requested()) {
    // Claimed before the wait, so that no other lane takes the same tile meanwhile. With 5 tiles
    // across, index 7 is x = 2, z = 1.
    const size_t index = building->next++;
    const int x = static_cast<int>(index) % building->plan->across,
              z = static_cast<int>(index) / building->plan->across;
    const TileData made = co_await Workers::Run([plan = building->plan, x, z] { return plan->BuildTile(x, z); });
    building->tiles[index] = made;
  }
}

}  // namespace

// Constructor and destructor stand here because the unique_ptr needs the complete Ways, which the
// header only declares.
WalkingMesh::WalkingMesh() : ways_(std::make_unique<Ways>()) {}
WalkingMesh::~WalkingMesh() = default;

// Gives null for an empty area, after a cancel, if Detour can't be set up or if no tile can be
// walked on. The colliders are gathered before the first wait, so what moves later doesn't change
// the result.
Task<Own<WalkingMesh>> WalkingMesh::Build(Bounds area, Walker walker, Counts counts, Cancel cancel) {
  auto plan = std::make_shared<Plan>();
  plan->area = area;
  plan->walker = walker;
  plan->across = static_cast<int>(std::ceil(area.size().x / TileSize));
  plan->deep = static_cast<int>(std::ceil(area.size().z / TileSize));
  if (area.Empty() || plan->across < 1 || plan->deep < 1) co_return nullptr;
  Physics::Synchronize();
  PhysicsWorld::Now().Within(area, {.triggers = Physics::Filter::Pass}, [&](const Collider& collider) {
    const PlacedCollider& placed = *PhysicsWorld::At(collider);
    if (!collider.trigger() && counts(collider))
      plan->pieces.push_back({placed.solid, placed.tree, placed.mesh, placed.pose, placed.back, placed.bounds});
    return true;
  });

  auto building = std::make_shared<Building>();
  building->plan = plan;
  building->tiles.resize(static_cast<size_t>(plan->across * plan->deep));
  building->cancel = cancel;
  std::vector<Task<>> lanes;
  for (int lane = 0; lane < LanesAtOnce; ++lane) lanes.push_back(BuildLane(building));
  co_await AllOf(std::move(lanes));
  // The lanes stop between tiles, so after a cancel some may be unbuilt; the whole set is dropped.
  // From here on the cancel is not looked at again.
  if (cancel.Requested()) co_return nullptr;

  Own<WalkingMesh> mesh = Make<WalkingMesh>();
  dtNavMeshParams wanted{};
  std::copy_n(&area.min.x, 3, wanted.orig);
  wanted.tileWidth = wanted.tileHeight = TileSize;
  wanted.maxTiles = static_cast<int>(building->tiles.size());
  // Polygons take 12 bits of a reference. With Detour's usual 32-bit references that leaves 10 for
  // tiles, so init fails for an area of more than 1024.
  wanted.maxPolys = 1 << 12;
  if (dtStatusFailed(mesh->ways_->mesh.init(&wanted))) co_return nullptr;
  constexpr int TilesAFrame = 8;
  int added = 0;
  for (TileData& tile : building->tiles) {
    if (!tile.bytes) continue;
    if (dtStatusSucceed(mesh->ways_->mesh.addTile(tile.bytes, tile.size, DT_TILE_FREE_DATA, 0, nullptr))) {
      // The mesh now frees these bytes; left in place, they would be freed twice. A tile that was
      // refused stays with Building.
      tile.bytes = nullptr;
      ++mesh->tiles_;
    }
    if (++added % TilesAFrame == 0) co_await NextFrame();
  }
  constexpr int MostNodes = 4096;
  if (mesh->tiles_ == 0 || dtStatusFailed(mesh->ways_->query.init(&mesh->ways_->mesh, MostNodes))) co_return nullptr;
  co_return mesh;
}

namespace {

struct Found {
  dtPolyRef polygon = 0;
  Vector3 place;
};

std::optional<Found> Find(const dtNavMeshQuery& query, const dtQueryFilter& filter, Vector3 place, float within) {
  const float reach[]{within, within, within};
  Found found;
  // Detour searches a box, whose corners lie farther away than within: with 1 m, a place 0.9 m off
  // along each axis is 1.56 m away and is rejected. Finding nothing is a success with polygon 0,
  // hence the second test.
  if (dtStatusFailed(query.findNearestPoly(&place.x, reach, &filter, &found.polygon, &found.place.x)) ||
      !found.polygon || Distance(place, found.place) > within)
    return std::nullopt;
  return found;
}

}  // namespace

std::optional<Vector3> WalkingMesh::Nearest(Vector3 place, float within) const {
  const std::optional<Found> found = Find(ways_->query, ways_->everywhere, place, within);
  return found ? std::optional(found->place) : std::nullopt;
}

// Finds the chain of polygons first and then pulls a straight line through it. The search writes
// into the query's node pool although the method is const, so two threads must not use one mesh at
// once.
std::vector<Vector3> WalkingMesh::Route(Vector3 from, Vector3 to, float within) const {
  constexpr int Longest = 1024;
  const auto start = Find(ways_->query, ways_->everywhere, from, within);
  const auto end = Find(ways_->query, ways_->everywhere, to, within);
  if (!start || !end) return {};
  std::vector<dtPolyRef> polygons(Longest);
  int count = 0;
  const dtStatus status = ways_->query.findPath(start->polygon, end->polygon, &start->place.x, &end->place.x,
                                                &ways_->everywhere, polygons.data(), &count, Longest);
  // A path that stops short of its goal is still a success for Detour; only the detail bits tell.
  // It counts as no way at all.
  if (dtStatusFailed(status) || dtStatusDetail(status, DT_PARTIAL_RESULT | DT_BUFFER_TOO_SMALL) || count == 0)
    return {};
  std::vector<Vector3> corners(Longest);
  int reached = 0;
  if (dtStatusFailed(ways_->query.findStraightPath(&start->place.x, &end->place.x, polygons.data(), count,
                                                   &corners[0].x, nullptr, nullptr, &reached, Longest)) ||
      reached < 2)
    return {};
  corners.resize(static_cast<size_t>(reached));
  return corners;
}
