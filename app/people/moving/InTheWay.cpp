#include "app/people/moving/InTheWay.h"

#include <unordered_map>

#include "app/network/NetView.h"
#include "app/people/moving/PeopleBefore.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/PerRoom.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/ClearView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

namespace {

constexpr float Cell = 0.5f;  // metres

// Furniture of the same look is one mesh all through a room: where there is some of it, in cells.
struct Filled {
  Ref<Mesh> mesh;
  std::vector<Vector3> cells;  // their middles
};
struct Looked {
  Vector3 eye;
  double at = 0;  // the time of the last look
  bool isReady = false;
  std::unordered_map<const Mesh*, Filled> known;
};
PerRoom<Looked> looked;

std::vector<Vector3> CellsOf(const Mesh& mesh) {
  constexpr int Most = 64;  // cells of one triangle: land and floors have larger ones
  std::vector<std::array<int, 3>> cells;
  const auto cellOf = [](Vector3 place) {
    std::array<int, 3> cell;
    for (int i = 0; i < 3; ++i) cell[static_cast<size_t>(i)] = static_cast<int>(std::floor(place[i] / Cell));
    return cell;
  };
  for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
    Bounds triangle;
    for (size_t corner = i; corner < i + 3; ++corner) triangle.Add(mesh.positions[mesh.indices[corner]]);
    const auto from = cellOf(triangle.min), to = cellOf(triangle.max);
    if ((to[0] - from[0] + 1) * (to[1] - from[1] + 1) * (to[2] - from[2] + 1) > Most) continue;
    for (int x = from[0]; x <= to[0]; ++x) {
      for (int y = from[1]; y <= to[1]; ++y) {
        for (int z = from[2]; z <= to[2]; ++z) {
          const std::array cell{x, y, z};
          if (cells.empty() || cells.back() != cell) cells.push_back(cell);
        }
      }
    }
  }
  std::ranges::sort(cells);
  const auto [end, last] = std::ranges::unique(cells);
  cells.erase(end, last);
  std::vector<Vector3> middles;
  for (const auto& [x, y, z] : cells)
    middles.push_back(Vector3{static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)} * Cell +
                      One * (Cell / 2));
  return middles;
}

// Where things thin out.
struct Before {
  Vector3 eye;
  float reach;

  bool Meets(Vector3 cell, float radius) const { return Distance(eye, cell) < reach + radius; }
  bool Meets(const Renderer& thing) const {
    const Bounds& bounds = thing.WorldBounds();
    if (Distance(eye, Min(Max(eye, bounds.min), bounds.max)) > reach) return false;
    constexpr float Large = 4;             // cells
    constexpr size_t MostCorners = 20000;  // or it would take a moment
    Mesh* mesh = thing.mesh().Get();
    if (!mesh || thing.follows() || !mesh->readable() || mesh->indices.size() > MostCorners) return true;
    if (bounds.size().Length() < Large * Cell) return true;
    Filled& filled = looked->known[mesh];
    if (filled.mesh != mesh) filled = {Ref<Mesh>(mesh), CellsOf(*mesh)};
    const Matrix4& world = thing.node().world();
    const float radius = Cell * 0.87f * world.Direction(Up).Length();
    return std::ranges::any_of(filled.cells, [&](Vector3 cell) { return Meets(world.Point(cell), radius); });
  }
};

// Words would hang in the air without what they stand on.
bool HasWords(const Node& part) {
  const auto* element = part.Above<NetView>();
  return element && element->node().Below<Canvas>();
}

bool MayThin(const Renderer& thing) {
  constexpr float WallHigh = 2, WallWide = 1.5f, CeilingWide = 2;  // metres
  static const uint32_t never = Layers::Mask(
      {"Player", "LocalAvatarHead", "LocalAvatarBody", "Hand", "HandPlayer", "InHAnd", "Grabbing", "UI", "Map"});
  const Node& node = thing.node();
  if (never >> node.layer & 1) return false;
  if (const auto* part = node.Above<PartOfBuilding>()) return !part->isWall;
  const Vector3 size = thing.WorldBounds().size();
  if (size.y > WallHigh && std::max(size.x, size.z) > WallWide) return false;
  if (std::min(size.x, size.z) > CeilingWide) return false;
  if (node.Above<PlayerNetworkSetup>() || HasWords(node)) return false;
  return std::ranges::none_of(PeopleBefore::All(), [&](const Node* person) { return node.IsBelow(*person); });
}

}  // namespace

void InTheWay::Clear(const Camera& view, Vector3 subject, float ground) {
  constexpr float Moved = 0.02f, AboveGround = 0.12f;  // metres
  constexpr double Every = 0.15, AtRest = 1;           // seconds: things may come
  const Vector3 eye = view.node().position();
  ClearView& clear = ClearView::Now();
  if (Distance(subject, clear.subject) > Moved) clear.subject = subject;  // or a calm picture would be drawn again
  const double since = Clock::RealTime() - looked->at;
  if (since < (Distance(eye, looked->eye) > Moved ? Every : AtRest)) return;
  looked->eye = eye;
  looked->at += since;
  const Before before{eye, Distance(eye, subject) * ClearView::Whole};
  // At first they are all drawn as if they did: later, nobody waits for the device to get ready for it.
  const bool isReady = std::exchange(looked->isReady, true);
  clear.inTheWay.clear();
  for (const Renderer* thing : Renderer::All()) {
    if ((!isReady || before.Meets(*thing)) && MayThin(*thing)) clear.inTheWay.push_back(thing);
  }
  std::ranges::sort(clear.inTheWay);
  clear.camera = clear.inTheWay.empty() ? nullptr : &view;
  clear.ground = ground + AboveGround;
}

void InTheWay::Leave() {
  ClearView::Now().camera = nullptr;
  looked->at = 0;
}
