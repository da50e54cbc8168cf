/*
 * Draws what lies near the pointer into a tiny picture, each editable thing in a colour of its
 * own, and reads from the pixels which thing is seen there. Drawing sorts out what can't touch the
 * region and numbers the things, Find fills and reads the picture, and Pick decides whether a
 * second round is needed. The picture and the list of things are kept between picks, and each
 * round begins them anew.
 */
#include "app/making/editing/EditPicker.h"

#include "app/interface/screen/VisualArea.h"
#include "app/making/editing/marks/EditSeeThrough.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/IdPicture.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Graphic.h"

namespace Quelt::Editing {

namespace {

// Each thing is drawn in a colour that is its number, from 1; what only hides others is black.
struct Drawing {
  const Camera& camera;
  Ray ray;
  float widening;  // by how much the region grows with each metre
  IdPicture& picture;
  std::vector<IEditTarget*>& found;
  bool withVolumes = false, leftOut = false;

  int NumberOf(IEditTarget* target) {
    // 0 comes out black, so a thing that can't be edited may hide others but isn't found itself.
    // All parts of one thing share its number.
    if (!target || !target->IsAlive() || !target->IsEditable()) return 0;
    auto known = std::ranges::find(found, target);
    if (known == found.end()) known = found.insert(known, target);
    return static_cast<int>(known - found.begin()) + 1;
  }
  static Color ColorOf(int number) {
    // Number 300 becomes 44 in red and 1 in green, since 300 = 1 * 256 + 44. Find puts the bytes
    // together again in the same order.
    const auto channel = [&](int shift) { return static_cast<float>(number >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16), 1};
  }
  bool Near(Bounds box) const {
    // The region widens like a cone, so the box grows with its distance: 10 m away, 2 m in size
    // and with a widening of 0.005, it grows by 12 * 0.005 = 0.06 m on each side. This is a rough
    // test; the picture decides.
    const float reach = (Distance(box.center(), ray.origin) + box.size().Length()) * widening;
    box.min -= One * reach;
    box.max += One * reach;
    return EntryInto(box, ray) >= 0;
  }
  static bool Solid(const Renderer& renderer) {
    return std::ranges::any_of(renderer.materials,
                               [](const auto& material) { return material && !material->transparent(); });
  }

  void Add(Renderer& renderer) {
    const Node& node = renderer.node();
    if (!renderer.mesh() || renderer.shadows == Shadows::Only || !(camera.layers >> (node.layer & 31) & 1)) return;
    if (renderer.follows() && node.Above<PlayerNetworkSetup>()) return;  // people are in nobody's way
    if (!Near(renderer.WorldBounds()) || node.Get<EditExcludeFromBounds>() || node.Above<PlayerNetworkSetup>()) return;
    if (!withVolumes && node.Get<EditSeeThrough>()) {
      // Noted only after Near, so that volumes elsewhere don't cause a second round.
      leftOut = true;
      return;
    }
    const int number = NumberOf(node.Above<IEditTarget>());
    // A transparent thing that can't be edited is left out, so what stands behind it can still be
    // picked.
    if (number || Solid(renderer)) picture.Add(renderer, ColorOf(number));
  }

  void Add(Visual& visual) {
    auto* graphic = dynamic_cast<Graphic*>(&visual);
    const Rect part = VisualArea(visual);
    if (part.width <= 0 || part.height <= 0) return;
    Bounds box;
    for (Vector2 corner :
         {Vector2{part.x, part.y}, {part.right(), part.y}, {part.x, part.top()}, {part.right(), part.top()}})
      box.Add(visual.node().world().Point({corner.x, corner.y, 0}));
    if (!Near(box) || visual.node().Get<EditExcludeFromBounds>()) return;
    // A colour at 0.2 in a group at 0.2 makes 0.04, too faint to be hit.
    if ((graphic ? graphic->color().a : 1) * Group::Of(visual.node()).alpha <= 0.05f) return;
    if (const int number = NumberOf(visual.node().Above<IEditTarget>()))
      picture.Add(visual.box(), part, ColorOf(number));
  }
};

struct Kept {
  Own<IdPicture> picture = Make<IdPicture>(EditPicker::Region);
  std::vector<IEditTarget*> found;
};
PerRun<Kept> kept;

// The thing nearest to the point. `leftOut`: with volumes there would be more.
IEditTarget* Find(const Camera& camera, Vector2 point, bool withVolumes, bool& leftOut) {
  Kept& now = kept;
  constexpr int Region = EditPicker::Region;
  constexpr float Half = Region / 2.0f;
  now.picture->Begin(camera, {point.x - Half, point.y - Half, Region, Region});
  now.found.clear();
  const Ray ray = camera.Through(point), beside = camera.Through(point + Vector2{Half, Half});
  // The corner is the part of the region farthest from its middle, so this is how far the region
  // reaches sideways after one metre.
  const float widening = Distance(ray.direction.Unit(), beside.direction.Unit());
  Drawing drawing{camera, ray, widening, *now.picture, now.found, withVolumes};
  for (Renderer* renderer : Renderer::All()) drawing.Add(*renderer);
  for (Canvas* canvas : Canvas::All()) {
    if (canvas->Root().kind() != Canvas::Kind::World) continue;
    for (const Canvas::Part& part : canvas->Parts()) {
      if (part.visual) drawing.Add(*part.visual);
    }
  }
  leftOut = drawing.leftOut;
  RenderTarget& drawn = now.picture->Draw();
  if (now.found.empty()) return nullptr;

  // The surroundings are behind everything, so that a little beside a thing is still it.
  const Pixels pixels = Device::Read(drawn);
  IEditTarget* best = nullptr;
  int least = 1000;
  for (int y = 0; y < pixels.height; ++y) {
    for (int x = 0; x < pixels.width; ++x) {
      const uint8_t* pixel = pixels.At(x, y);
      const auto number = static_cast<size_t>(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
      if (number == 0 || number > now.found.size()) continue;
      IEditTarget* target = now.found[number - 1];
      const int across = x - Region / 2, up = y - Region / 2;
      // The squared distance from the middle pixel, at most 2 * 2 + 2 * 2 = 8. The extra 100 lets
      // a thing at the very corner win over surroundings in the middle, and 108 is still below the
      // 1000 that least starts with.
      const int away = across * across + up * up + (target->IsSurroundings() ? 100 : 0);
      if (away >= least) continue;
      least = away;
      best = target;
    }
  }
  return best;
}

}  // namespace

IEditTarget* EditPicker::Pick(const Camera& camera, Vector2 point) {
  if (!kept->picture->Ready()) return nullptr;
  bool leftOut = false;
  IEditTarget* target = Find(camera, point, false, leftOut);
  const bool isThing = target && !target->IsSurroundings();
  // Volumes get their turn only when nothing but surroundings was hit without them, so a thing
  // inside a volume is picked before the volume.
  return isThing || !leftOut ? target : Find(camera, point, true, leftOut);
}

std::optional<Bounds> EditPicker::TryMeasure(const IEditTarget& target) {
  if (!target.IsAlive()) return {};
  return EditBounds::TryMeasureWorld(target.node());
}

std::optional<Bounds> EditPicker::TryMeasureLocal(const IEditTarget& target) {
  if (!target.IsAlive()) return {};
  return EditBounds::TryMeasure(target.node(), target.node());
}

std::optional<Bounds> EditPicker::TryMeasureAll(std::span<const Ref<IEditTarget>> targets) {
  Bounds all;
  for (const Ref<IEditTarget>& target : targets) {
    if (const auto box = target ? TryMeasure(*target) : std::nullopt) all.Add(*box);
  }
  return all.Empty() ? std::nullopt : std::optional(all);
}

}  // namespace Quelt::Editing
