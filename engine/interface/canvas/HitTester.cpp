/*
 * Finds what lies under a pixel or along a ray. A search lists the canvases that are drawn by
 * themselves, sorts them as they are drawn, and tests them from the last to the first, going down
 * into nested ones, so that hits come topmost first. A visual counts if its canvas has a fitting
 * tester, the point lies on it, and no group or filter from its node upwards objects. For pixels,
 * what a recent press has covered is asked for last, and the event system's node stands for it.
 */
#include "engine/interface/canvas/HitTester.h"

#include <algorithm>

#include "base/PerRun.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace {

// A ray in place of a camera: whatever the pixel, this is where it points.
class RayView final : public View {
 public:
  explicit RayView(const Ray& ray) : ray_(ray) {}
  Vector2 PixelSize() const override { return {1, 1}; }
  Vector3 ToScreen(Vector3) const override { return {}; }
  Ray Through(Vector2) const override { return ray_; }

 private:
  Ray ray_;
};

// A canvas that is drawn by itself, with those nested in it.
struct Surface {
  Canvas* canvas;
  const View* view;
  Ray ray;  // from there through the pixel
  // The largest float for a canvas without a view: it sorts after those with a camera, and so is
  // tested before them.
  float rank;
  int order;
  float distance;
  // The place in which it came. As the last thing compared, it keeps the order of equals fixed,
  // which the sort alone doesn't promise.
  size_t turn;
};

class Search {
 public:
  Search(Vector2 pixel, const View* ray, bool firstOnly, std::vector<Hit>& hits)
      : pixel_(pixel), ray_(ray), firstOnly_(firstOnly), hits_(hits) {}

  void Run() {
    // Kept between searches to spare the allocation; so nothing that is called during a run may
    // start another search.
    static std::vector<Surface> surfaces;
    surfaces.clear();
    const View* from = nullptr;  // most of those in the world have the same view
    Ray ray = RayFrom(from);
    for (Canvas* canvas : Canvas::Sorted()) {
      const View* own = canvas->view();
      if (ray_ && canvas->Root().kind() == Canvas::Kind::Overlay) continue;
      const View* view = ray_ ? ray_ : own;
      if (view != from) ray = RayFrom(from = view);
      const float distance = view ? Distance(*canvas, ray) : 0;
      // Written this way round, it leaves out NaN too, besides canvases behind the ray's origin
      // and those parallel to it.
      if (!(distance >= 0)) continue;
      surfaces.push_back({canvas, view, ray, own ? own->Rank() : std::numeric_limits<float>::max(), canvas->order(),
                          distance, surfaces.size()});
    }
    // They come in the order of drawing, but for the cameras that draw them and for how far away they are.
    std::ranges::sort(surfaces, [](const Surface& a, const Surface& b) {
      if (a.rank != b.rank) return a.rank < b.rank;
      if (a.order != b.order) return a.order < b.order;
      // The farther one sorts first: of 8 and 3, 8 comes before 3, and the loop below, which
      // starts at the end, tests 3 first.
      return a.distance != b.distance ? a.distance > b.distance : a.turn < b.turn;
    });
    for (size_t i = surfaces.size(); i-- > 0;) {
      if (Test(*surfaces[i].canvas, surfaces[i])) return;
    }
  }

 private:
  // Over the screen there is no depth: the ray begins far in front.
  Ray RayFrom(const View* view) const {
    return view ? view->Through(pixel_) : Ray{{pixel_.x, pixel_.y, -1e5f}, Forward};
  }

  // Below 0: not met at all.
  static float Distance(const Canvas& canvas, const Ray& ray) {
    const Matrix4& world = canvas.node().world();
    Vector3 normal = world.Direction(Forward).Unit();
    float slope = Dot(normal, ray.direction);
    // A canvas 10 units straight ahead gives 10 / 1 = 10; one 10 units behind gives -10.
    return slope == 0 ? -1 : Dot(normal, world.place() - ray.origin) / slope;
  }

  HitTester* TesterOf(Canvas& canvas, const Surface& surface) const {
    for (const Own<Component>& component : canvas.node().components()) {
      HitTester* tester = component->ActiveAndEnabled() ? As<HitTester>(*component) : nullptr;
      if (!tester || tester->ForRays() != (ray_ != nullptr)) continue;
      if (!surface.view) return tester;
      // A canvas is seen from the front when its forward direction and the ray run the same way,
      // which makes the product positive.
      if (!tester->fromBehind && Dot(canvas.node().world().Direction(Forward), surface.ray.direction) <= 0) continue;
      Physics::Hit thing;
      // The cast ends at the canvas, so things behind it don't block it.
      if (tester->blockedBy && Physics::Cast(surface.ray, thing, surface.distance, {.layers = tester->blockedBy}))
        continue;
      return tester;
    }
    return nullptr;
  }

  // Answers whether the search is over.
  bool Test(Canvas& canvas, const Surface& surface) {
    HitTester* tester = TesterOf(canvas, surface);
    auto parts = canvas.Parts();
    // Later parts are drawn over earlier ones, hence backwards.
    for (size_t i = parts.size(); i-- > 0;) {
      if (parts[i].canvas) {
        if (Test(*parts[i].canvas, surface)) return true;
        continue;
      }
      const Visual& visual = *parts[i].visual;
      // Without a tester, the canvas's own visuals are passed over, but those nested in it are
      // still searched, with testers of their own.
      if (!tester || !visual.pointerTarget) continue;
      auto point = visual.box().PointAt(surface.ray);
      if (!point || !visual.Hit(*point) || !Reachable(visual.node(), surface.view)) continue;
      hits_.push_back(
          {visual.node(), tester, pixel_, visual.node().world().Point({point->x, point->y, 0}), surface.distance});
      if (firstOnly_) return true;
    }
    return false;
  }

  // Goes from the node up to the root. A group that ignores its parents ends the asking of groups,
  // and a canvas with its own order that of filters. Filters on that canvas's own node still
  // count, as the flag falls only after its components were asked.
  bool Reachable(const Node& node, const View* view) const {
    bool groups = true, filters = true;
    for (const Node* at = &node; at; at = at->parent()) {
      for (const Own<Component>& component : at->components()) {
        if (!component->ActiveAndEnabled()) continue;
        if (const Group* group = groups ? As<Group>(*component) : nullptr) {
          if (!group->blocksHits()) return false;
          groups = !group->ignoresParents();
        }
        const HitFilter* filter = filters ? As<HitFilter>(*component) : nullptr;
        if (filter && !filter->LetsThrough(pixel_, view)) return false;
      }
      // A canvas with an order of its own lies above everything, and isn't cut off by the masks around it.
      if (const Canvas* canvas = at->Get<Canvas>(); canvas && canvas->hasOwnOrder()) filters = false;
    }
    return true;
  }

  Vector2 pixel_;
  const View* ray_;
  bool firstOnly_;
  std::vector<Hit>& hits_;
};

Hit Only(Vector2 pixel, const View* ray) {
  static std::vector<Hit> hits;
  hits.clear();
  Search(pixel, ray, true, hits).Run();
  if (hits.empty()) return {};
  Hit first = std::move(hits[0]);
  hits.clear();
  return first;
}

// As it starts out it matches nothing, since no distance is below a reach of 0.
struct Covered {
  Ref<Node> by;
  Vector2 at;
  float reach = 0;
  double until = -1;
};
PerRun<Covered> covered;

// The event system stands for what lies there no more.
Hit Gone(Vector2 pixel) {
  const Covered& last = covered;
  // With a reach of 20 around (100, 100), the pixel (110, 100) is 10 away and counts; (120, 100)
  // is 20 away and doesn't.
  const bool isThere = Clock::RealTime() <= last.until && (pixel - last.at).Length() < last.reach;
  return isThere && EventSystem::Current() ? Hit{.node = EventSystem::Current()->node(), .pixel = pixel} : Hit();
}

}  // namespace

const View* Hit::view() const {
  Canvas* canvas = tester ? tester->canvas() : nullptr;
  return canvas ? canvas->view() : nullptr;
}

void Hits::All(Vector2 pixel, std::vector<Hit>& hits) {
  hits.clear();
  Search(pixel, nullptr, false, hits).Run();
  if (std::ranges::none_of(hits, [](const Hit& hit) { return hit.node == covered->by; })) {
    if (Hit gone = Gone(pixel)) hits.push_back(std::move(gone));
  }
}

void Hits::Along(const Ray& ray, std::vector<Hit>& hits) {
  hits.clear();
  // Lives for this call only. The hits don't keep it: their view() asks the tester's canvas.
  RayView view(ray);
  Search({}, &view, false, hits).Run();
}

Hit Hits::First(Vector2 pixel) {
  Hit first = Only(pixel, nullptr);
  return first ? first : Gone(pixel);
}
Hit Hits::FirstAlong(const Ray& ray) {
  RayView view(ray);
  return Only({}, &view);
}

void Hits::Cover(Node& pressed, Vector2 pixel, float reach, double until) {
  covered = Covered{Ref<Node>(pressed), pixel, reach, until};
}

void Hits::Uncover() { covered = Covered(); }
