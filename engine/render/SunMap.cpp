#include "engine/render/SunMap.h"

#include <epoxy/gl.h>

#include "base/data/Hash.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Quality.h"
#include "engine/scene/Layers.h"

namespace {

const Light* FindSun(uint32_t layers) {
  const Light* sun = nullptr;
  for (const Light* light : Light::All()) {
    if (light->kind != Light::Kind::Sun || !light->shadows || !(light->layers & layers)) continue;
    if (!sun || light->intensity > sun->intensity) sun = light;
  }
  return sun;
}

// The area that the camera sees near enough for shadows: its eight corners, as bounds in the sun's own directions.
Bounds SeenBySun(const Sight& sight, float distance, const Matrix4& toSun) {
  const Bounds& box = Environment::Now().shadowBox;
  Bounds seen;
  if (!box.Empty()) return box.Transformed(toSun);
  Matrix4 back = sight.toClip.Inverse();
  for (int i = 0; i < 4; ++i) {
    auto corner = [&](float depth) {
      Vector4 p = back * Vector4{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, depth, 1};
      return Vector3{p.x, p.y, p.z} / p.w;
    };
    Vector3 start = corner(-1), way = corner(1) - start;
    float along = Dot(way, sight.forward);
    seen.Add(toSun.Point(start));
    seen.Add(toSun.Point(start + way * std::min(1.0f, along > 0 ? distance / along : 1.0f)));
  }
  return seen;
}

// One's own head throws a shadow, although one doesn't see it. Private stages have no people on them, and the interface
// throws none. So cameras that look at the same things share a map.
uint32_t CastersFor(uint32_t seen) {
  static const uint32_t things = Layers::Mask({"Default"}), own = Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"}),
                        interface = Layers::Mask({"UI"});
  return seen & things ? (seen | own) & ~interface : seen;
}

// The contents of a map: where everything stood that throws shadows.
struct Standing {
  Matrix4 toClip;
  uint32_t layers = 0, map = 0;
  uint64_t meshes = 0;
  struct Caster {
    Bounds bounds;       // follow every bone of what bends
    Vector3 across, up;  // the axes of what doesn't, as long as it is wide and high
  };
  std::vector<Caster> casters;

  // Whether the map would show the same: less than half a texel is no move.
  bool Same(const Standing& now, float texel) const {
    const auto near = [texel](Vector3 a, Vector3 b) { return (a - b).LengthSquared() < texel * texel / 4; };
    return toClip == now.toClip && layers == now.layers && map == now.map && meshes == now.meshes &&
           std::ranges::equal(casters, now.casters, [&](const Caster& a, const Caster& b) {
             return near(a.bounds.min, b.bounds.min) && near(a.bounds.max, b.bounds.max) && near(a.across, b.across) &&
                    near(a.up, b.up);
           });
  }

  void Add(const Renderer& renderer) {
    const Mesh* mesh = renderer.mesh().Get();
    meshes = Hash::Mix(Hash::Mix(meshes, mesh), mesh ? mesh->version() : 0);
    Caster caster{renderer.WorldBounds(), {}, {}};
    if (!renderer.follows() && mesh) {
      const float* rows = renderer.placed().rows;
      const Vector3 size = mesh->bounds.size();
      caster.across = Vector3{rows[0], rows[4], rows[8]} * size.x;
      caster.up = Vector3{rows[1], rows[5], rows[9]} * size.y;
    }
    casters.push_back(caster);
  }
};

}  // namespace

void SunMap::Prepare(const Sight& sight, DrawList::Purpose& purpose) {
  const Light* sun = FindSun(sight.layers);
  if (!sun) return;
  const Environment& around = Environment::Now();
  const Quality::Level& quality = Quality::Now();
  if (!quality.shadowSize) return;
  Matrix4 toSun = Sight::ViewOf({}, sun->node().rotation());
  Bounds seen = SeenBySun(sight, quality.shadowDistance, toSun);

  // Only what stands in sight needs room in the map; what throws shadows into it may stand before it.
  Bounds receivers, casters;
  const uint32_t castersOf = CastersFor(sight.layers);
  static Standing drawn, now;
  now.meshes = 0;
  now.casters.clear();
  for (const Renderer* renderer : Renderer::All()) {
    const uint32_t layer = 1u << (renderer->node().layer & 31);
    if (!(castersOf & layer)) continue;
    Bounds bounds = renderer->WorldBounds().Transformed(toSun);
    if (bounds.Empty()) continue;
    if (renderer->shadows != Shadows::Off && (quality.movingShadows || !renderer->follows())) {
      casters.Add(bounds);
      now.Add(*renderer);
    }
    if (renderer->receivesShadows && sight.layers & layer) receivers.Add(bounds);
  }
  if (casters.Empty() || receivers.Empty()) return;
  seen.min = Max(seen.min, Min(receivers.min, receivers.max));
  seen.max = Min(seen.max, receivers.max);
  if (seen.min.x >= seen.max.x || seen.min.y >= seen.max.y) return;

  static Own<RenderTarget> map;
  if (!map || map->width() != quality.shadowSize) {
    TargetOptions options;
    options.format = TextureFormat::Depth;
    map = Make<RenderTarget>(quality.shadowSize, quality.shadowSize, options);
    map->name = "Shadows of the sun";
    drawn = {};
  }

  // Whole texels and a size in steps: edges would crawl when the camera moves.
  Vector3 size = seen.size();
  float side = std::max({size.x, size.y, 0.5f});
  if (around.shadowBox.Empty()) side = std::exp2(std::ceil(std::log2(side) * 4) / 4);
  float texel = side / static_cast<float>(map->width());
  Vector3 center = seen.center();
  center.x = std::round(center.x / texel) * texel;
  center.y = std::round(center.y / texel) * texel;
  // In steps, so that a breath changes nothing.
  const float near = std::floor((std::min(casters.min.z, seen.min.z) - 0.1f) * 4) / 4,
              far = std::ceil((std::max(seen.max.z, near + 1) + 0.1f) * 4) / 4;
  Matrix4 place = Matrix4::Pose({-center.x, -center.y, -near}, {});

  Sight fromSun;
  fromSun.Set(place * toSun, Sight::Flat(side / 2, side / 2, 0, far - near));
  fromSun.layers = castersOf & sun->layers;
  purpose.sunDepth = map.Get();
  purpose.sun = sun;
  purpose.toSun = Matrix4::Pose({0.5f, 0.5f, 0.5f}, {}, One * 0.5f) * fromSun.toClip;

  // The map stays as it is while nothing moves.
  now.toClip = fromSun.toClip;
  now.layers = fromSun.layers;
  now.map = map->handle();
  if (drawn.Same(now, texel)) return;
  std::swap(drawn, now);
  DrawList::Purpose depth;
  depth.shadow = true;
  depth.bending = quality.movingShadows;
  depth.picture = {static_cast<float>(map->width()), static_cast<float>(map->height())};
  DrawList& list = DrawList::Take();
  list.Begin(fromSun, depth);
  list.Collect();
  list.Pack();
  {
    TargetScope scope(*map);
    Device::Clear({});
    Device::SetSlope(1.5f, 2);
    list.Send();
    Device::SetSlope(0, 0);
  }
  list.Give();
}
