#include "app/people/players/QueltAvatarPortrait.h"

#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/AlongGround.h"
#include "engine/animation/Animator.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"

namespace {

// Only the picture's own camera and light see this layer. Whatever happens, everything is back where it was.
class OnOwnLayer {
 public:
  explicit OnOwnLayer(const std::vector<Renderer*>& renderers) {
    for (Renderer* renderer : renderers) {
      moved_.emplace_back(renderer->node(), renderer->node().layer);
      renderer->node().layer = QueltAvatarPortrait::Layer;
    }
  }
  OnOwnLayer(const OnOwnLayer&) = delete;
  ~OnOwnLayer() {
    for (auto moved = moved_.rbegin(); moved != moved_.rend(); ++moved) {  // a node may carry several
      if (moved->first) moved->first->layer = moved->second;
    }
  }

 private:
  std::vector<std::pair<Ref<Node>, decltype(Node::layer)>> moved_;
};

bool IsSeen(const Renderer* one) { return one->ActiveAndEnabled() && !one->hiddenByOthers(); }

struct ForNow {
  explicit ForNow(const char* name) : node(Scenes::Active().Add(name)) {}
  ~ForNow() { DestroyNow(node); }
  Node& node;
};

}  // namespace

Own<RenderTarget> QueltAvatarPortrait::Take(const PlayerNetworkSetup* player, Color background, int size) {
  constexpr float Usual = 0.2f;                                  // metres from the bone to the top of a head
  constexpr float Raised = 0.05f, Away = 0.85f, Higher = 0.03f;  // the same for the middle, and to the camera
  const Node* model = player ? player->model() : nullptr;
  const auto* animator = player ? player->node().Below<Animator>() : nullptr;
  const Node* head = QueltHumanoid::Head(animator);
  if (!model || !head) return nullptr;
  const std::vector<Renderer*> renderers = model->AllBelow<Renderer>();
  if (std::ranges::none_of(renderers, &IsSeen)) return nullptr;

  const Vector3 facing = HeadingOf(player->node().forward());
  const float above = Distance(QueltHumanoid::HeadTop(animator)->position(), head->position());
  const float larger = std::max(above / Usual, 1.0f);  // than a usual head: all of it is in the picture
  const Vector3 face = head->position() + Up * Raised * larger, eye = face + (facing * Away + Up * Higher) * larger;
  TargetOptions smooth;  // also where it is shown smaller
  smooth.samples = 4;
  smooth.mips = true;
  const Own<RenderTarget> picture = Make<RenderTarget>(size, size, smooth);
  const ForNow light("QueltAvatarPortraitLight"), camera("QueltAvatarPortraitCamera");
  light.node.SetRotation(Quaternion::Looking((-Up * 0.35f - facing).Unit()));
  light.node.Add<Light>([](Light& made) {
    made.kind = Light::Kind::Sun;
    made.intensity = 1.1f;
    made.layers = 1u << Layer;
  });
  camera.node.SetPosition(eye);
  camera.node.SetRotation(Quaternion::Looking(face - eye));
  Camera& view = camera.node.Add<Camera>([&](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = background;
    made.layers = 1u << Layer;
    made.fieldOfView = 26;
    made.near = 0.05f;
    made.far = 4;
    // What stands around may not have been mirrored yet, and nobody waits for that before the wall of a portrait.
    made.drawsShadows = made.drawsFog = made.drawsReflections = false;
    made.SetTarget(picture);
    made.SetEnabled(false);
  });
  const OnOwnLayer alone(renderers);
  view.Render();
  view.SetTarget(nullptr);
  return picture;
}
