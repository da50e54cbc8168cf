/*
 * Sorts the triangles of a mesh into a tree of boxes and finds the nearest front face along a ray.
 * Build collects the usable triangles as items on the workers, then TreeBuilder reorders those
 * items in place while it writes the branches. Only after that is triangles_ filled, in the items'
 * final order, so that the ranges in the leaves index it directly. The index in a Hit therefore
 * counts in the tree's order and not in that of the given indices. Cast walks the branches from
 * the nearest box on and shortens the ray at each hit.
 */
#include "engine/shapes/TriangleTree.h"

#include "base/Workers.h"

namespace {

constexpr uint32_t MostInLeaf = 4;
using Four = float __attribute__((ext_vector_type(4)));
using Flags = int __attribute__((ext_vector_type(4)));

// On these vectors the choice is made for each of the four lanes by itself.
Four Least(Four a, Four b) { return a < b ? a : b; }
Four Most(Four a, Four b) { return a > b ? a : b; }
Four Load(const float* from) {
  Four value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

bool Finite(Vector3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

struct Item {
  Vector3 min;
  uint32_t triangle;
  Vector3 max;
  uint32_t unused;
  Vector3 Middle() const { return min + max; }  // twice the middle, which sorts the same
};

// Half the surface is enough, since the values are only compared with each other.
float Surface(const Bounds& box) {
  Vector3 size = box.size();
  return size.x * size.y + size.y * size.z + size.z * size.x;
}

struct Range {
  uint32_t from, to;
  Bounds box;
  uint32_t count() const { return to - from; }
};

// Cuts a range in two where boxes around the halves are smallest.
void Split(Item* items, const Range& range, Range& left, Range& right) {
  constexpr int Bins = 16;
  Bounds middles;
  for (uint32_t i = range.from; i < range.to; ++i) middles.Add(items[i].Middle());
  Vector3 size = middles.size();
  int axis = size.x > size.y ? (size.x > size.z ? 0 : 2) : (size.y > size.z ? 1 : 2);
  // Stands where the middles coincide or no cut has a usable cost. Either way neither half is
  // empty, so Grow comes to an end.
  uint32_t cut = range.from + range.count() / 2;
  // The factor just below 1 puts the largest middle at 15.998, in the last bin, instead of at 16,
  // past the end.
  float low = middles.min[axis], scale = Bins * 0.9999f / size[axis];
  if (size[axis] > 0 && std::isfinite(scale)) {
    auto bin = [&](const Item& item) { return static_cast<int>((item.Middle()[axis] - low) * scale); };
    Bounds boxes[Bins];
    uint32_t counts[Bins] = {};
    for (uint32_t i = range.from; i < range.to; ++i) {
      int at = bin(items[i]);
      boxes[at].min = Min(boxes[at].min, items[i].min);
      boxes[at].max = Max(boxes[at].max, items[i].max);
      ++counts[at];
    }
    float after[Bins] = {};
    Bounds all;
    uint32_t sum = 0;
    for (int i = Bins - 1; i > 0; --i) {
      if (counts[i]) all.Add(boxes[i]);
      sum += counts[i];
      // The cost of everything from bin i on, ready for the forward pass, which adds the cost of
      // the bins before it.
      after[i] = sum ? Surface(all) * static_cast<float>(sum) : 0;
    }
    all = {};
    sum = 0;
    float least = std::numeric_limits<float>::max();
    int best = 0;
    for (int i = 0; i < Bins - 1; ++i) {
      if (counts[i]) all.Add(boxes[i]);
      sum += counts[i];
      float cost = (sum ? Surface(all) * static_cast<float>(sum) : 0) + after[i + 1];
      if (sum > 0 && sum < range.count() && cost < least) {
        least = cost;
        best = i;
      }
    }
    if (least < std::numeric_limits<float>::max()) {
      // Uses the same bin function as the counting, so the halves get exactly the items that were
      // weighed.
      Item* middle =
          std::partition(items + range.from, items + range.to, [&](const Item& item) { return bin(item) <= best; });
      cut = static_cast<uint32_t>(middle - items);
    }
  }
  left = {range.from, cut, {}};
  right = {cut, range.to, {}};
  for (Range* half : {&left, &right}) {
    for (uint32_t i = half->from; i < half->to; ++i) {
      half->box.min = Min(half->box.min, items[i].min);
      half->box.max = Max(half->box.max, items[i].max);
    }
  }
}

}  // namespace

class TreeBuilder {
 public:
  using Branch = TriangleTree::Branch;

  // The calling thread grows the top of the tree and leaves smaller ranges as parts. Those ranges
  // don't overlap, so the workers can reorder their items without a lock, each writing to a list
  // of its own. The lists are then joined behind the top, which keeps the root at index 0.
  void Build(TriangleTree& tree, std::vector<Item>& items) {
    items_ = items.data();
    Range all{0, static_cast<uint32_t>(items.size()), tree.bounds_};
    // With 1,000,000 triangles, ranges of up to 15,625 become parts; with 100,000 the lower limit
    // of 4096 holds.
    later_ = std::max<uint32_t>(all.count() / 64, 4096);
    Grow(tree.branches_, all, &parts_);
    std::vector<std::vector<Branch>> grown(parts_.size());
    Workers::Each(parts_.size(), [&](size_t i) { Grow(grown[i], parts_[i].range, nullptr); });
    for (size_t i = 0; i < parts_.size(); ++i) {
      auto base = static_cast<uint32_t>(tree.branches_.size());
      tree.branches_[parts_[i].branch].first[parts_[i].slot] = base;
      for (Branch& branch : grown[i]) {
        for (int slot = 0; slot < 4; ++slot) {
          // A worker counts branches from the start of its own list, so these links move by base.
          // Leaves point at items, whose places are already final, and must not be shifted.
          if (branch.count[slot] == 0) branch.first[slot] += base;
        }
      }
      tree.branches_.insert(tree.branches_.end(), grown[i].begin(), grown[i].end());
      grown[i] = {};
    }
  }

 private:
  struct Part {
    Range range;
    uint32_t branch;
    int slot;
  };

  // With `parts`, smaller ranges are left for the workers.
  uint32_t Grow(std::vector<Branch>& branches, const Range& range, std::vector<Part>* parts) {
    auto index = static_cast<uint32_t>(branches.size());
    branches.emplace_back();
    Range slots[4] = {range};
    int used = 1;
    while (used < 4) {
      int widest = -1;
      for (int i = 0; i < used; ++i) {
        // Cuts the slot with the largest surface first, as a ray is most likely to meet that one.
        // Three cuts fill the four slots.
        if (slots[i].count() > MostInLeaf && (widest < 0 || Surface(slots[i].box) > Surface(slots[widest].box)))
          widest = i;
      }
      if (widest < 0) break;
      // A copy, because Split overwrites this slot with the left half and still reads the range
      // afterwards.
      Range whole = slots[widest];
      Split(items_, whole, slots[widest], slots[used]);
      ++used;
    }
    for (int i = 0; i < 4; ++i) {
      // An unused slot keeps an empty box. Its count is 0, which otherwise marks a branch, and its
      // first is the root or a part's base, so only the box keeps walkers out of it.
      Bounds box = i < used ? slots[i].box : Bounds{};
      uint32_t first = 0, count = 0;
      if (i < used && slots[i].count() <= MostInLeaf) {
        first = slots[i].from;
        count = slots[i].count();
      } else if (i < used && parts && slots[i].count() <= later_) {
        parts->push_back({slots[i], index, i});
      } else if (i < used) {
        first = Grow(branches, slots[i], parts);
      }
      // Taken only after Grow has returned, since the recursion adds to the vector and may move
      // it.
      Branch& branch = branches[index];
      for (int axis = 0; axis < 3; ++axis) {
        branch.low[axis][i] = box.min[axis];
        branch.high[axis][i] = box.max[axis];
      }
      branch.first[i] = first;
      branch.count[i] = count;
    }
    return index;
  }

  Item* items_ = nullptr;
  uint32_t later_ = 0;
  std::vector<Part> parts_;
};

std::unique_ptr<const TriangleTree> TriangleTree::Build(std::span<const Vector3> corners,
                                                        std::span<const uint32_t> indices) {
  auto tree = std::make_unique<TriangleTree>();
  size_t count = indices.size() / 3;
  constexpr size_t Chunk = 65536;
  // Rounded up: 100,000 triangles make two chunks, of 65,536 and 34,464. They are joined in order,
  // so the result doesn't hang on which worker ends first.
  std::vector<std::vector<Item>> found((count + Chunk - 1) / Chunk);
  Workers::Each(found.size(), [&](size_t part) {
    std::vector<Item>& items = found[part];
    items.reserve(std::min(Chunk, count - part * Chunk));
    for (size_t i = part * Chunk, end = std::min(count, i + Chunk); i < end; ++i) {
      const uint32_t* of = &indices[i * 3];
      if (std::max({of[0], of[1], of[2]}) >= corners.size()) continue;
      Vector3 a = corners[of[0]], b = corners[of[1]], c = corners[of[2]];
      if (!Finite(a) || !Finite(b) || !Finite(c)) continue;
      float surface = Cross(b - a, c - a).LengthSquared();
      // This is the square of twice the area, so a triangle tiny enough for it to round to zero is
      // dropped as well.
      if (!(surface > 0) || !std::isfinite(surface)) continue;
      items.push_back({Min(Min(a, b), c), static_cast<uint32_t>(i), Max(Max(a, b), c), 0});
    }
  });
  std::vector<Item> items;
  items.reserve(count);
  for (std::vector<Item>& part : found) {
    items.insert(items.end(), part.begin(), part.end());
    part = {};
  }
  if (items.empty()) return nullptr;
  // Has to come before the builder, which takes these bounds as the box of the whole range.
  for (const Item& item : items) tree->bounds_.Add({item.min, item.max});
  tree->corners_.assign(corners.begin(), corners.end());
  TreeBuilder().Build(*tree, items);
  tree->triangles_.resize(items.size());
  Workers::Each((items.size() + Chunk - 1) / Chunk, [&](size_t part) {
    for (size_t i = part * Chunk, end = std::min(items.size(), i + Chunk); i < end; ++i) {
      const uint32_t* of = &indices[size_t(items[i].triangle) * 3];
      tree->triangles_[i] = {of[0], of[1], of[2]};
    }
  });
  return tree;
}

bool TriangleTree::Cast(Vector3 origin, Vector3 direction, float length, Hit& hit) const {
  struct Waiting {
    uint32_t branch;
    float distance;
  } waiting[128];
  int count = 0;
  waiting[count++] = {0, 0};
  Vector3 share;
  for (int axis = 0; axis < 3; ++axis) {
    // A tiny number with the same sign stands in for zero, which avoids multiplying zero by
    // infinity below.
    share[axis] = 1 / (std::abs(direction[axis]) > 1e-20f ? direction[axis] : std::copysign(1e-20f, direction[axis]));
  }
  bool found = false;
  while (count > 0) {
    Waiting next = waiting[--count];
    // A hit found since this branch was put aside may have made the ray too short for it.
    if (next.distance > length) continue;
    const Branch& branch = branches_[next.branch];
    Four enter = 0, leave = length;
    for (int axis = 0; axis < 3; ++axis) {
      bool back = share[axis] < 0;  // also along a zero below zero, as straight down has them
      enter = Most(enter, (Load(back ? branch.high[axis] : branch.low[axis]) - origin[axis]) * share[axis]);
      leave = Least(leave, (Load(back ? branch.low[axis] : branch.high[axis]) - origin[axis]) * share[axis]);
    }
    // A ray along the seam of two boxes must not slip between them.
    Flags open = enter <= leave * 1.000001f + 1e-6f;
    int begin = count;
    for (int i = 0; i < 4; ++i) {
      if (!open[i]) continue;  // as unused slots never are
      if (branch.count[i] == 0) {
        int at = count++;
        // Keeps the branches just added sorted with the nearest on top: entries at 5, 2 and 9 end
        // up as 9, 5, 2, and 2 is taken next. Older ones below begin are not touched.
        for (; at > begin && waiting[at - 1].distance < enter[i]; --at) waiting[at] = waiting[at - 1];
        waiting[at] = {branch.first[i], enter[i]};
        continue;
      }
      for (uint32_t at = branch.first[i], end = at + branch.count[i]; at < end; ++at) {
        const std::array<Vector3, 3> corners = Corners(at);
        Vector3 one = corners[1] - corners[0], two = corners[2] - corners[0], from = origin - corners[0];
        Vector3 normal = Cross(one, two);
        float slope = -Dot(direction, normal), height = Dot(from, normal);
        if (slope <= 0 || height < 0 || height > length * slope) continue;
        Vector3 turned = Cross(from, direction);
        float u = Dot(two, turned), v = -Dot(one, turned), edge = -1e-6f * slope;
        if (u < edge || v < edge || u + v > slope - edge) continue;
        // From here on only triangles at this distance or nearer count, so the last hit written is
        // the nearest. The hit stays as it was if nothing is met.
        length = height / slope;
        hit = {length, at};
        found = true;
      }
    }
  }
  return found;
}
