#include "app/people/pointing/QueltFocusHighlight.h"

#include <map>

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;

namespace {

// The sides of a thing in the world, each half as long as it: the last one is the thinnest.
struct Sides {
  Vector3 center, axes[3];
  explicit Sides(const Renderer& of) {
    const Matrix4& world = of.node().world();
    Bounds box = of.mesh()->bounds;
    Vector3 half = box.size() * 0.5f;
    center = world.Point(box.center());
    axes[0] = world.Direction({half.x, 0, 0});
    axes[1] = world.Direction({0, half.y, 0});
    axes[2] = world.Direction({0, 0, half.z});
    std::ranges::sort(axes, std::greater(), [](Vector3 axis) { return axis.Length(); });
  }
};

// Whether it has corners where a frame has them. A puddle has none: it gets a line around it.
bool IsAngular(const Renderer& of) {
  constexpr float AtCorner = 0.8f;  // of the way from the middle to the sides; the edge of a circle is nearer
  const Mesh& mesh = *of.mesh();
  if (!mesh.readable()) return true;
  const Vector3 middle = mesh.bounds.center(), half = mesh.bounds.size() * 0.5f;
  const Matrix4& world = of.node().world();
  const float lengths[] = {world.Direction({half.x, 0, 0}).Length(), world.Direction({0, half.y, 0}).Length(),
                           world.Direction({0, 0, half.z}).Length()};
  const int thin = static_cast<int>(std::ranges::min_element(lengths) - lengths);
  return std::ranges::any_of(mesh.positions, [&](Vector3 place) {
    const auto isOut = [&](int axis) { return std::abs(place[axis] - middle[axis]) >= AtCorner * half[axis]; };
    return isOut((thin + 1) % 3) && isOut((thin + 2) % 3);
  });
}

// What was found out since the last highlight came, by mesh and its version: a large one takes long to look through.
PerRun<std::map<std::pair<const Mesh*, uint32_t>, bool>> angular;

// Squares from -1 to 1: in one colour, fading upwards, fading away from the lower left.
struct Meshes {
  Own<Mesh> full = Of(1, 1, 1), fading = Of(1, 0, 0), fadingCorner = Of(0, 0, 0);
  static Own<Mesh> Of(float lowerRight, float upperRight, float upperLeft) {
    auto mesh = Make<Mesh>("Frame");
    mesh->positions = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    for (float alpha : {1.0f, lowerRight, upperRight, upperLeft}) mesh->colors.push_back({1, 1, 1, alpha});
    mesh->SetTriangles({0, 1, 2, 0, 2, 3});
    mesh->Changed();
    return mesh;
  }
};
PerRun<Meshes> meshes;

}  // namespace

QueltFocusHighlight& QueltFocusHighlight::Show(Node& target) {
  angular->clear();
  return Scenes::Active().Add("InteractFocus").Add<QueltFocusHighlight>([&](QueltFocusHighlight& made) {
    made.target_ = target;
    made.shownAt_ = Clock::RealTime();
    for (auto* paint : {&made.frame_, &made.glow_}) *paint = Material::Of("Sprites/Default");
  });
}

Color QueltFocusHighlight::Colour() {
  const QueltTheme* theme = QueltThemes::Current();
  if (!theme) return {1, 1, 1, 1};
  return EditMode::IsOn() ? theme->palette.focusRing : theme->palette.textPrimary;
}

void QueltFocusHighlight::OnDestroy() {
  if (shell_) Destroy(shell_->node());
}

bool QueltFocusHighlight::Flat(const Renderer& renderer) {
  if (dynamic_cast<const SpriteRenderer*>(&renderer)) return true;
  const Sides sides(renderer);
  if (sides.axes[2].Length() > FlatRatio * sides.axes[0].Length()) return false;
  const auto [known, isNew] = angular->try_emplace({renderer.mesh().Get(), renderer.mesh()->version()});
  if (isNew) known->second = IsAngular(renderer);
  return known->second;
}

void QueltFocusHighlight::OnLateFrame() {
  if (!target_) return Destroy(node());
  Color colour = Colour();
  colour.a *= Clamp01(static_cast<float>(Clock::RealTime() - shownAt_) / FadeSeconds);
  auto shown = [](const Renderer* part) { return part->ActiveAndEnabled() && part->mesh(); };
  auto parts = QueltParts::Renderers(target_.Get());
  bool solid = std::ranges::any_of(parts, [&](const Renderer* part) { return shown(part) && !Flat(*part); });
  if (!solid && shell_) {
    Destroy(shell_->node());
    shell_ = nullptr;
  }
  if (solid && !shell_) {
    shell_ = QueltOutlineShell::Build(*target_, QueltOutlineShell::BelowPrompts);
    shell_->pixels = OutlinePixels;
  }
  if (solid) return shell_->Paint(colour);
  frame_->SetColor(colour);
  glow_->SetColor({colour.r, colour.g, colour.b, colour.a * GlowAlpha * 2});  // at its inner edge
  for (const Renderer* part : parts) {
    if (shown(part)) DrawFrame(*part);
  }
}

// Bars and corners just before its face, wider from afar. Their inner edge stays where it is, however wide they are.
void QueltFocusHighlight::DrawFrame(const Renderer& around) const {
  Sides sides(around);
  Vector3 normal = Cross(sides.axes[0], sides.axes[1]).Unit();
  const Node* eye = QueltViewer::Eye();
  Vector3 toEye = eye ? eye->position() - sides.center : -normal;
  if (Dot(normal, toEye) < 0) normal = -normal;
  float width = std::clamp(FramePerMetre * toEye.Length(), 0.005f, 0.07f), gap = 0.6f * width;
  Vector3 center = sides.center + normal * (sides.axes[2].Length() + 0.004f);
  float reach[2] = {sides.axes[0].Length() + gap, sides.axes[1].Length() + gap};
  // A square from -1 to 1, whose lower edge looks to the middle.
  auto put = [&](const Own<Mesh>& mesh, const Own<Material>& paint, Vector3 place, Vector3 u, Vector3 v) {
    DrawOnce(mesh, paint,
             {{u.x, u.y, u.z, 0, v.x, v.y, v.z, 0, normal.x, normal.y, normal.z, 0, place.x, place.y, place.z, 1}});
  };
  const Meshes& shapes = meshes;
  for (int side = 0; side < 4; ++side) {
    int across = side % 2, along = 1 - across;
    Vector3 out = sides.axes[across].Unit() * (side < 2 ? 1.0f : -1.0f),
            on = sides.axes[along].Unit() * (side == 0 || side == 3 ? 1.0f : -1.0f);
    Vector3 edge = center + out * reach[across], corner = edge + on * reach[along];
    for (float thick : {GlowWidth * width / 2, width / 2}) {
      bool glows = thick > width / 2;
      const Own<Material>& paint = glows ? glow_ : frame_;
      put(glows ? shapes.fading : shapes.full, paint, edge + out * thick, on * reach[along], out * thick);
      put(glows ? shapes.fadingCorner : shapes.full, paint, corner + (out + on) * thick, on * thick, out * thick);
    }
  }
}
