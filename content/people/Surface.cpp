/*
 * Turns a solid, a function that is negative inside, into triangles and then makes them fewer. The
 * constructor samples the solid on a lattice, sets a point in every crossed cell and joins those
 * points around crossed edges. Relax evens the points out, DropWithin removes what another solid
 * covers, and Thin merges neighbours while the error stays small. All of them work on the same
 * points and triangles, and dropping points renumbers them, so indices kept from before don't
 * hold.
 */
#include "content/people/Surface.h"

#include <algorithm>
#include <queue>

#include "content/people/Field.h"
#include "engine/shapes/PlaneSums.h"

// Rounding up makes the cells cover the box, if need be beyond max: a length of 1.0 with cells of
// 0.3 gives four cells and ends at 1.2. The function captures by value because it outlives this
// call.
Surface::Lattice Surface::Lattice::Even(Vector3 min, Vector3 max, Vector3 cell) {
  Vector3 size = max - min;
  std::array<int, 3> cells{static_cast<int>(std::ceil(size.x / cell.x)), static_cast<int>(std::ceil(size.y / cell.y)),
                           static_cast<int>(std::ceil(size.z / cell.z))};
  return {cells, [=](int x, int y, int z) {
            return min + Vector3{static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)} * cell;
          }};
}

// One point for each cell that the surface crosses, four of them joined around each crossed edge.
Surface::Surface(const Lattice& lattice, const Solid& solid) {
  const auto [nx, ny, nz] = lattice.cells;
  // There is one corner more than cells along each axis. A cell goes by the index of its lowest
  // corner.
  const int sx = nx + 1, sy = ny + 1, sz = nz + 1;
  auto corner = [&](int x, int y, int z) { return static_cast<size_t>((z * sy + y) * sx + x); };
  std::vector<Vector3> places(static_cast<size_t>(sx * sy * sz));
  std::vector<float> values(places.size());
  for (int z = 0; z < sz; ++z) {
    for (int y = 0; y < sy; ++y) {
      for (int x = 0; x < sx; ++x) {
        size_t at = corner(x, y, z);
        places[at] = lattice.place(x, y, z);
        values[at] = solid(places[at]);
      }
    }
  }
  // The greatest number marks a cell without a point; quad relies on that.
  std::vector<uint32_t> pointOf(places.size(), ~0u);
  for (int z = 0; z < nz; ++z) {
    for (int y = 0; y < ny; ++y) {
      for (int x = 0; x < nx; ++x) {
        Vector3 sum;
        int crossings = 0;
        auto edge = [&](size_t a, size_t b) {
          // Zero counts as outside. Past this test one value is negative and the other isn't, so
          // the division below can't be by zero: -0.01 and 0.03 cross at 0.25 of the way.
          if ((values[a] < 0) == (values[b] < 0)) return;
          sum += Lerp(places[a], places[b], values[a] / (values[a] - values[b]));
          ++crossings;
        };
        // Four rounds with one edge in each direction make up the twelve edges of the cell.
        for (int i = 0; i < 4; ++i) {
          int a = i & 1, b = i >> 1;
          edge(corner(x, y + a, z + b), corner(x + 1, y + a, z + b));
          edge(corner(x + a, y, z + b), corner(x + a, y + 1, z + b));
          edge(corner(x + a, y + b, z), corner(x + a, y + b, z + 1));
        }
        if (!crossings) continue;
        pointOf[corner(x, y, z)] = static_cast<uint32_t>(points.size());
        points.push_back(sum / static_cast<float>(crossings));
      }
    }
  }
  auto quad = [&](uint32_t a, uint32_t b, uint32_t c, uint32_t d, bool turned) {
    if (std::max({a, b, c, d}) == ~0u) return;
    // Swapping two opposite corners reverses the winding, so triangles face outwards whichever end
    // of the edge is inside.
    if (turned) std::swap(b, d);
    // Cutting along the shorter diagonal avoids long thin triangles.
    if (Distance(points[a], points[c]) < Distance(points[b], points[d])) {
      triangles.push_back({a, b, c});
      triangles.push_back({a, c, d});
    } else {
      triangles.push_back({a, b, d});
      triangles.push_back({b, c, d});
    }
  };
  // An edge needs the cells before it on the other two axes, so the outermost layer is left out. A
  // surface that runs out of the lattice stays open there.
  for (int z = 1; z < nz; ++z) {
    for (int y = 1; y < ny; ++y) {
      for (int x = 1; x < nx; ++x) {
        size_t here = corner(x, y, z);
        bool inside = values[here] < 0;
        auto cell = [&](int dx, int dy, int dz) { return pointOf[corner(x - dx, y - dy, z - dz)]; };
        if (inside != (values[corner(x + 1, y, z)] < 0))
          quad(cell(0, 1, 1), cell(0, 0, 1), cell(0, 0, 0), cell(0, 1, 0), !inside);
        if (inside != (values[corner(x, y + 1, z)] < 0))
          quad(cell(1, 0, 1), cell(1, 0, 0), cell(0, 0, 0), cell(0, 0, 1), !inside);
        if (inside != (values[corner(x, y, z + 1)] < 0))
          quad(cell(1, 1, 0), cell(0, 1, 0), cell(0, 0, 0), cell(1, 0, 0), !inside);
      }
    }
  }
}

// Moves every used point halfway to the mean of its neighbours and back onto the solid. The sums
// are complete before anything moves, so the order of the points doesn't matter.
void Surface::Relax(const Solid& solid) {
  std::vector<Vector3> sums(points.size());
  std::vector<float> counts(points.size());
  for (const Triangle& triangle : triangles) {
    for (size_t i = 0; i < 3; ++i) {
      for (size_t other : {(i + 1) % 3, (i + 2) % 3}) {
        sums[triangle[i]] += points[triangle[other]];
        counts[triangle[i]] += 1;
      }
    }
  }
  for (size_t i = 0; i < points.size(); ++i) {
    if (counts[i] > 0) points[i] = Field::OntoSurface(solid, Lerp(points[i], sums[i] / counts[i], 0.5f));
  }
}

// A triangle goes only if all its corners lie deeper than depth, which leaves a rim tucked under
// the cover. With a depth of 0.010, a corner at -0.012 is hidden and one at -0.008 isn't.
void Surface::DropWithin(const Solid& cover, float depth) {
  std::vector<bool> hidden(points.size());
  for (size_t i = 0; i < points.size(); ++i) hidden[i] = cover(points[i]) < -depth;
  std::erase_if(triangles, [&](const Triangle& t) { return hidden[t[0]] && hidden[t[1]] && hidden[t[2]]; });
  DropUnused();
}

// Numbers points anew in the order in which triangles first use them; a point without a triangle
// disappears.
void Surface::DropUnused() {
  std::vector<uint32_t> moved(points.size(), ~0u);
  std::vector<Vector3> kept;
  for (Triangle& triangle : triangles) {
    for (uint32_t& point : triangle) {
      if (moved[point] == ~0u) {
        moved[point] = static_cast<uint32_t>(kept.size());
        kept.push_back(points[point]);
      }
      point = moved[point];
    }
  }
  points = std::move(kept);
}

namespace {

// The mean squared distance from many planes, weighted by their triangles.
struct Planes : PlaneSums<double> {
  double weight = 0;
  void Add(Vector3 normal, float offset, float area) {
    PlaneSums::Add(normal, offset, area);
    weight += area;
  }
  void Add(const Planes& o) {
    PlaneSums::Add(o);
    weight += o.weight;
  }
  // Multiplied out, so the cost doesn't grow with the number of planes. Rounding can push the sum
  // just below zero, hence the limit. For two planes of equal weight at 0 and 2 mm the mean is 2
  // square millimetres.
  double Squared(Vector3 p) const {
    const double px = p.x, py = p.y, pz = p.z;
    const double sum = xx * px * px + yy * py * py + zz * pz * pz + one +
                       2 * (xy * px * py + xz * px * pz + yz * py * pz + x * px + y * py + z * pz);
    return weight > 0 ? std::max(sum, 0.0) / weight : 0;
  }
};

// Merges the two ends of the cheapest edge again and again. The vectors below take their sizes
// from mesh, which must therefore be declared before them.
struct Thinner {
  Surface& mesh;
  const Surface::Solid& solid;
  float tolerance;
  const std::function<float(Vector3)>& density;

  std::vector<std::vector<uint32_t>> around;  // triangles at each point
  // Triangles are marked and not erased while merging, so the indices in around stay valid until
  // Run closes the gaps.
  std::vector<bool> dead = std::vector<bool>(mesh.triangles.size());
  std::vector<Planes> planes = std::vector<Planes>(mesh.points.size());
  // Rises when a point changes. An edge in the queue remembers the sum for its two ends and is
  // passed over once that differs.
  std::vector<uint32_t> version = std::vector<uint32_t>(mesh.points.size());

  struct Edge {
    double cost;
    uint32_t a, b, versions;
    // Turned round, because the queue hands out its greatest element and the cheapest edge is
    // wanted.
    bool operator<(const Edge& o) const { return cost > o.cost; }
  };
  std::priority_queue<Edge> edges;

  Vector3 Normal(const Surface::Triangle& t) const {
    return Cross(mesh.points[t[1]] - mesh.points[t[0]], mesh.points[t[2]] - mesh.points[t[0]]);
  }
  // Doubles are kept on purpose: a neighbour across an inner edge appears twice, one across a
  // border edge once, and Border tells them apart by that.
  std::vector<uint32_t> Neighbours(uint32_t point) const {
    std::vector<uint32_t> found;
    for (uint32_t triangle : around[point]) {
      if (dead[triangle]) continue;
      for (uint32_t other : mesh.triangles[triangle]) {
        if (other != point) found.push_back(other);
      }
    }
    std::sort(found.begin(), found.end());
    return found;
  }
  // A point on an open border has a neighbour that it shares only one triangle with.
  static bool Border(const std::vector<uint32_t>& sorted) {
    for (size_t i = 0; i < sorted.size(); ++i) {
      bool twin = (i > 0 && sorted[i - 1] == sorted[i]) || (i + 1 < sorted.size() && sorted[i + 1] == sorted[i]);
      if (!twin) return true;
    }
    return false;
  }
  int Shared(uint32_t a, uint32_t b) const {
    int count = 0;
    for (uint32_t triangle : around[a]) {
      if (dead[triangle]) continue;
      const auto& t = mesh.triangles[triangle];
      count += t[0] == b || t[1] == b || t[2] == b;
    }
    return count;
  }
  void Offer(uint32_t a, uint32_t b) {
    Vector3 middle = (mesh.points[a] + mesh.points[b]) * 0.5f;
    Planes both = planes[a];
    both.Add(planes[b]);
    // Makes long edges dearer even where the surface is flat. At 20 mm and a density of 1 this is
    // 0.34 mm, which passes a tolerance of 0.4 mm; a density of 2 makes it 0.68 and keeps the
    // edge.
    float length = 0.017f * Distance(mesh.points[a], mesh.points[b]) * density(middle);
    double cost = both.Squared(middle) + length * length;
    if (cost < tolerance * tolerance) edges.push({cost, a, b, version[a] + version[b]});
  }
  // Tries the point at its new place in each triangle that would remain, and puts it back each
  // time.
  bool Turns(uint32_t point, uint32_t other, Vector3 to) {
    Vector3 from = mesh.points[point];
    for (uint32_t triangle : around[point]) {
      const auto& t = mesh.triangles[triangle];
      if (dead[triangle] || t[0] == other || t[1] == other || t[2] == other) continue;
      Vector3 before = Normal(t).Unit();
      mesh.points[point] = to;
      Vector3 after = Normal(t).Unit();
      mesh.points[point] = from;
      // The cosine of about 70 degrees; a triangle that tips further would fold the surface.
      if (Dot(before, after) < 0.342f) return true;
    }
    return false;
  }
  void Join(uint32_t a, uint32_t b) {
    std::vector<uint32_t> ofA = Neighbours(a), ofB = Neighbours(b);
    bool borderA = Border(ofA), borderB = Border(ofB);
    int shared = Shared(a, b);
    // Two border points joined by an inner edge: merging them would pinch the mesh together at one
    // point.
    if (borderA && borderB && shared != 1) return;
    std::vector<uint32_t> common;
    ofA.erase(std::unique(ofA.begin(), ofA.end()), ofA.end());
    ofB.erase(std::unique(ofB.begin(), ofB.end()), ofB.end());
    std::set_intersection(ofA.begin(), ofA.end(), ofB.begin(), ofB.end(), std::back_inserter(common));
    // A common neighbour beyond the shared triangles means that merging would lay two sheets onto
    // each other.
    if (static_cast<int>(common.size()) != shared) return;

    Vector3 to = (mesh.points[a] + mesh.points[b]) * 0.5f;
    // A lone border point stays where it is, so the rim keeps its shape. Two inner points go back
    // onto the solid, two on the border meet in the middle.
    if (borderA != borderB) {
      to = mesh.points[borderA ? a : b];
    } else if (!borderA) {
      to = Field::OntoSurface(solid, to);
    }
    // The last test before anything changes; a merge that is refused leaves the mesh as it was.
    if (Turns(a, b, to) || Turns(b, a, to)) return;
    mesh.points[a] = to;
    planes[a].Add(planes[b]);
    for (uint32_t triangle : around[b]) {
      if (dead[triangle]) continue;
      auto& t = mesh.triangles[triangle];
      // Triangles along the merged edge vanish, the others of b pass to a.
      if (t[0] == a || t[1] == a || t[2] == a) {
        dead[triangle] = true;
        continue;
      }
      std::replace(t.begin(), t.end(), b, a);
      around[a].push_back(triangle);
    }
    around[b].clear();
    std::erase_if(around[a], [&](uint32_t triangle) { return dead[triangle]; });
    // Both versions rise, so edges queued earlier at either point no longer match; those still
    // wanted are offered anew below with their new costs.
    ++version[a];
    version[b] += 1u << 20;
    std::vector<uint32_t> now = Neighbours(a);
    now.erase(std::unique(now.begin(), now.end()), now.end());
    for (uint32_t other : now) Offer(a, other);
  }
  void Run() {
    around.resize(mesh.points.size());
    for (uint32_t i = 0; i < mesh.triangles.size(); ++i) {
      const auto& t = mesh.triangles[i];
      Vector3 normal = Normal(t);
      // The cross product's length is twice the area, which cancels out in the weighted mean.
      float area = normal.Length();
      normal = normal.Unit();
      for (uint32_t point : t) {
        around[point].push_back(i);
        planes[point].Add(normal, -Dot(normal, mesh.points[t[0]]), area);
      }
    }
    for (const auto& t : mesh.triangles) {
      for (size_t i = 0; i < 3; ++i) {
        // An inner edge is met from both sides in opposite directions and offered once, from its
        // smaller index. A border edge is met only once and so is offered either way.
        if (t[i] < t[(i + 1) % 3] || Shared(t[i], t[(i + 1) % 3]) == 1) Offer(t[i], t[(i + 1) % 3]);
      }
    }
    while (!edges.empty()) {
      Edge edge = edges.top();
      edges.pop();
      if (version[edge.a] + version[edge.b] == edge.versions) Join(edge.a, edge.b);
    }
    size_t kept = 0;
    for (size_t i = 0; i < mesh.triangles.size(); ++i) {
      if (!dead[i]) mesh.triangles[kept++] = mesh.triangles[i];
    }
    mesh.triangles.resize(kept);
  }
};

}  // namespace

// The tolerance is a length in the mesh's units. Merged points remain in the list without
// triangles until DropUnused takes them out.
void Surface::Thin(const Solid& solid, float tolerance, const std::function<float(Vector3)>& density) {
  Thinner{*this, solid, tolerance, density, {}}.Run();
  DropUnused();
}
