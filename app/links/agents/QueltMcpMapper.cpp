/*
 * Turns the open scene into a grid of text by casting rays down through each cell and testing the
 * space above the floors they find. Answer reads the ids from a question, and Map makes a new
 * mapper for each map, so that two maps under way share no state. Draw sets the grid and walks it
 * over several frames; Cell picks the floors, Level writes one of them, and Wall looks towards the
 * next cells. OwnerOf tells them whose a collider is and remembers it until the next pause.
 */
#include "app/links/agents/QueltMcpMapper.h"

#include <cmath>

#include "app/backend/session/TPSaver.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/physics/Collider.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Mcp {

namespace {

constexpr Physics::Filter Hard{Physics::Filter::All, Physics::Filter::Pass};
// Border is added once to the width and the depth, so 1 metre on each side. Up to WidestFine the
// cells are half a metre, beyond it one metre, which keeps a map to at most 250 by 250 cells.
constexpr float Border = 2, WidestFine = 80, Widest = 250;  // metres

// Far skies and grounds don't count.
Bounds Extent() {
  // Measured is half the diagonal of the box, not how far away it is: a flat ground of 4000 by
  // 4000 metres has 2828 and counts, one of 5000 by 5000 has 3536 and doesn't.
  constexpr float Farthest = 3000;
  Bounds all;
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    for (const Renderer* shown : element->node().AllBelow<Renderer>(false)) {
      if (dynamic_cast<const ParticleRenderer*>(shown)) continue;
      const Bounds& box = shown->WorldBounds();
      if (!box.Empty() && (box.size() / 2).Length() <= Farthest) all.Add(box);
    }
  }
  return all.Empty() ? Bounds{{-10, -2, -10}, {10, 2, 10}} : all;
}

// Works in double, since a float such as 1.23 would show up in the JSON with a tail of stray
// digits.
double Round(float value) { return std::nearbyint(static_cast<double>(value) * 100) / 100; }

int OpenScene() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && maker->IsSceneFullyLoaded ? TPSaver::SceneId() : 0;
}

}  // namespace

Task<Json> QueltMcpMapper::Answer(Json question) {
  std::set<std::string> ids;
  if (const Json& given = PartOf(question, "envIds"); given.is_array()) {
    for (const Json& id : given) ids.insert(AsText(id).value_or(""));
  }
  return Map(std::move(ids));
}

Task<Json> QueltMcpMapper::Map(std::set<std::string> environmentIds) {
  const auto mapper = Make<QueltMcpMapper>();
  mapper->environmentIds_ = std::move(environmentIds);
  // Awaited here rather than returned, so that this coroutine holds the mapper until Draw, which
  // uses it across frames, is done.
  co_return co_await mapper->Draw();
}

Task<Json> QueltMcpMapper::Draw() {
  const int scene = OpenScene();
  if (scene <= 0) co_return Json{{"error", "The scene is not loaded."}};
  const double begun = Clock::SinceStart();
  const Bounds extent = Extent();
  const Vector3 size = extent.size(), middle = extent.center();
  const float width = size.x + Border, depth = size.z + Border;
  cell_ = std::max(width, depth) <= WidestFine ? 0.5f : 1.0f;
  // An extent 30 metres wide gives 32 with the border, so 64 columns of 0.5. One of 300 gives 250
  // columns of 1, and what lies beyond them on both sides is left out.
  auto count = [&](float metres) { return std::max(1, static_cast<int>(std::ceil(std::min(metres, Widest) / cell_))); };
  const int columns = count(width), rows = count(depth);
  const float x0 = middle.x - cell_ * static_cast<float>(columns) / 2;
  const float z0 = middle.z - cell_ * static_cast<float>(rows) / 2;
  // For heights from 0 to 3, the rays start at 5 and fall 7 metres, ending 2 below the lowest
  // point.
  const float top = extent.max.y + Border, fall = top - extent.min.y + Border;

  std::string text;
  text.reserve(static_cast<size_t>(columns) * static_cast<size_t>(rows) * 6);
  double slice = Clock::SinceStart();
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      if ((Clock::SinceStart() - slice) * 1000 > FrameBudgetMs) {
        co_await NextFrame();
        slice = Clock::SinceStart();
        // During the wait the user may have left or changed the scene, and half a map of each
        // would be wrong.
        if (OpenScene() != scene) co_return Json{{"error", "The scene was closed while it was being mapped."}};
        owners_.clear();  // things come and go between frames
      }
      // A cell without a floor still gets its separator, so the place in the list gives the cell:
      // row times columns, plus column.
      if (row + column > 0) text += ';';
      Cell(text, x0 + cell_ * (static_cast<float>(column) + 0.5f), z0 + cell_ * (static_cast<float>(row) + 0.5f), top,
           fall);
    }
  }
  co_return Json{{"origin", {Round(x0), Round(z0)}},
                 {"cell", static_cast<double>(cell_)},
                 {"cols", columns},
                 {"rows", rows},
                 {"cells", std::move(text)},
                 {"ms", std::nearbyint((Clock::SinceStart() - begun) * 1000)}};
}

void QueltMcpMapper::Cell(std::string& text, float x, float z, float top, float depth) {
  constexpr float Steepest = 0.6f, Apart = 0.3f;
  std::array<Physics::Hit, 64> hits;
  const size_t count = Physics::CastAll({{x, top, z}, -Up}, hits, depth, Hard);
  // The loop needs the highest hit first: it keeps the top MaxLevels floors and measures each
  // against the one kept above it.
  std::sort(hits.begin(), hits.begin() + static_cast<std::ptrdiff_t>(count),
            [](const Physics::Hit& a, const Physics::Hit& b) { return a.distance < b.distance; });
  size_t levels = 0;
  float last = 0;
  for (size_t i = 0; i < count && levels < MaxLevels; ++i) {
    const Physics::Hit& hit = hits[i];
    // A normal below 0.6 means a slope of more than about 53 degrees, too steep to stand on.
    if (hit.normal.y < Steepest || OwnerOf(*hit.collider) == Owner::Player) continue;
    // Compared with the last floor kept, not the last one hit: of 1.0, 0.8 and 0.6 metres, 0.8 is
    // skipped and 0.6 is kept.
    if (levels && last - hit.point.y < Apart) continue;
    if (levels++) text += ',';
    last = hit.point.y;
    Level(text, hit);
  }
}

void QueltMcpMapper::Level(std::string& text, const Physics::Hit& floor) {
  constexpr float Knees = 0.5f, Head = 1.55f;
  // Heights are whole centimetres: 0.75 metres is written as 75.
  text += std::to_string(std::lrint(floor.point.y * 100));
  if (OwnerOf(*floor.collider) == Owner::Environment) text += 'e';
  std::array<Collider*, 32> near;
  // The capsule stays at least 0.3 metres above the floor, so a level floor and low sills don't
  // count as in the way.
  const size_t count = Physics::TouchCapsule(floor.point + Up * Knees, floor.point + Up * Head, Radius, near, Hard);
  bool filled = false, byEnvironment = false;
  for (size_t i = 0; i < count; ++i) {
    const Owner owner = OwnerOf(*near[i]);
    filled |= owner != Owner::Player;
    byEnvironment |= owner == Owner::Environment;
  }
  if (filled) text += 'b';
  if (byEnvironment) text += 'x';
  // Two directions are enough, as the edge to -x or -z is the +x or +z edge of the cell before.
  const Way east = Wall(floor.point, Right), north = Wall(floor.point, Forward);
  if (east.blocked) text += 'E';
  if (north.blocked) text += 'N';
  if (east.byEnvironment) text += 'F';
  if (north.byEnvironment) text += 'G';
}

QueltMcpMapper::Way QueltMcpMapper::Wall(Vector3 floor, Vector3 direction) const {
  constexpr float Heights[] = {0.5f, 1.2f};
  Way way;
  std::array<Physics::Hit, 16> hits;
  for (const float height : Heights) {
    // Reaches from the middle of this cell to the middle of the next. Two heights also find a bar
    // under which the lower ray passes.
    const size_t count = Physics::CastAll({floor + Up * height, direction}, hits, cell_, Hard);
    for (size_t i = 0; i < count; ++i) {
      const Owner owner = OwnerOf(*hits[i].collider);
      way.blocked |= owner != Owner::Player;
      way.byEnvironment |= owner == Owner::Environment;
    }
  }
  return way;
}

QueltMcpMapper::Owner QueltMcpMapper::OwnerOf(const Collider& collider) const {
  // Enters Environment first, which stays the answer for a collider that belongs to neither a
  // player nor an element.
  auto [known, fresh] = owners_.try_emplace(&collider, Owner::Environment);
  if (!fresh) return known->second;
  const Node& node = collider.node();
  if (node.Above<PlayerNetworkSetup>()) return known->second = Owner::Player;
  const auto* element = node.Above<RuntimeMadeObject>();
  if (!element) return known->second;
  const auto* document = dynamic_cast<const TPDocument*>(element->objectData.get());
  const bool surroundings =
      (document && document->isUnityEnvironement) || environmentIds_.contains(element->objectApiID);
  return known->second = surroundings ? Owner::Environment : Owner::Object;
}

}  // namespace Quelt::Mcp
