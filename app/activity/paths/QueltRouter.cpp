/*
 * Turns the paths of the space into a network of crossings and finds the shortest way through it.
 * Route rebuilds the network if the paths have changed, takes the crossings nearest to both ends,
 * and joins them with Shortest. Where the network is empty, out of reach, not connected or too
 * long a way round, the answer is just the destination.
 */
#include "app/activity/paths/QueltRouter.h"

#include <queue>

#include "app/activity/paths/QueltPath.h"

namespace Quelt::Creator {

namespace {
constexpr size_t None = ~size_t{0};
constexpr float Unreached = std::numeric_limits<float>::max(), SamePlace = 0.01f;
constexpr float MostDetour = 4, AndMetres = 10;
}  // namespace

void NetworkRouter::Build() {
  // The exchange stores the new version while comparing the old one, so an unchanged network is
  // kept.
  if (std::exchange(builtFor_, QueltPaths::Version.Get()) == QueltPaths::Version.Get()) return;
  crossings_.clear();
  for (const QueltPath* path : QueltPaths::All()) {
    if (!path->Line()) continue;
    const PathLine& line = *path->Line();
    std::vector<size_t> stops;
    for (Vector3 place : line.stops()) stops.push_back(At(place));
    // A closed path has as many spans as stops, and the remainder leads its last span back to the
    // first stop.
    for (size_t i = 0; i < line.spans().size(); ++i)
      Link(stops[i], stops[(i + 1) % stops.size()], line.spans()[i].Length());
  }
}

size_t NetworkRouter::At(Vector3 place) {
  for (size_t i = 0; i < crossings_.size(); ++i) {
    // Stops of different paths merge here too, which is what connects them. The crossing keeps the
    // place of its first stop: of stops at 0, 0.4 and 0.8 m, the second joins the first and the
    // third stands alone.
    if (Distance(crossings_[i].place, place) < JoinWithin) return i;
  }
  crossings_.push_back({place, {}});
  return crossings_.size() - 1;
}

void NetworkRouter::Link(size_t a, size_t b, float length) {
  // Both ends have merged into one crossing, and an edge to itself leads nowhere.
  if (a == b) return;
  crossings_[a].edges.push_back({b, length});
  crossings_[b].edges.push_back({a, length});
}

size_t NetworkRouter::Nearest(Vector3 place) const {
  const auto near = std::ranges::min_element(crossings_, {}, [&](auto& one) { return Distance(one.place, place); });
  return near == crossings_.end() ? None : static_cast<size_t>(near - crossings_.begin());
}

std::vector<size_t> NetworkRouter::Shortest(size_t from, size_t to) const {
  std::vector<float> lengths(crossings_.size(), Unreached);
  std::vector<size_t> before(crossings_.size(), None);
  using Reached = std::pair<float, size_t>;
  std::priority_queue<Reached, std::vector<Reached>, std::greater<>> next;
  lengths[from] = 0;
  next.emplace(0.0f, from);
  while (!next.empty()) {
    const auto [length, here] = next.top();
    next.pop();
    if (here == to) break;
    // A shorter way here was found after this entry was queued; old entries are skipped, not
    // removed.
    if (length > lengths[here]) continue;
    for (const Edge& edge : crossings_[here].edges) {
      const float there = length + edge.length;
      if (there >= lengths[edge.to]) continue;
      lengths[edge.to] = there;
      before[edge.to] = here;
      next.emplace(there, edge.to);
    }
  }
  std::vector<size_t> way;
  // Empty means that no chain of paths connects the two.
  if (lengths[to] == Unreached) return way;
  for (size_t at = to; at != None; at = before[at]) way.push_back(at);
  std::ranges::reverse(way);
  return way;
}

std::vector<Vector3> NetworkRouter::Route(Vector3 from, Vector3 to) {
  Build();
  const std::vector<Vector3> direct{to};
  const size_t first = Nearest(from), last = Nearest(to);
  // This also covers an empty network, where both are None, so the indexing below is valid.
  if (first == last) return direct;
  const float straight = Distance(from, to), toFirst = Distance(from, crossings_[first].place);
  // The destination is nearer than the network, or the network is too far off.
  if (toFirst >= straight || toFirst > ReachStop) return direct;
  std::vector<Vector3> route;
  float length = toFirst;
  for (size_t at : Shortest(first, last)) {
    if (!route.empty()) length += Distance(route.back(), crossings_[at].place);
    route.push_back(crossings_[at].place);
  }
  if (route.empty()) return direct;
  if (Distance(route.back(), to) > SamePlace) {
    length += Distance(route.back(), to);
    route.push_back(to);
  }
  // For 5 m straight, a way of up to 30 m is accepted.
  return length > MostDetour * straight + AndMetres ? direct : route;
}

}  // namespace Quelt::Creator
