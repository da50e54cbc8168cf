#include "app/people/players/QueltAvatarPortrait.h"

#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/AlongGround.h"
#include "engine/animation/Animator.h"
#include "engine/render/Light.h"
#include "engine/render/LitAlone.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Scene.h"

namespace {

constexpr float Field = 26;  // degrees; what the camera sees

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

// While it lives, they look so, with open eyes: a picture may be taken while they blink or speak, and stays.
class Posing {
 public:
  Posing(const std::vector<Renderer*>& renderers, QueltAvatarPortrait::Looks looks) {
    std::vector<std::pair<std::string_view, float>> shown = FaceExpression::PercentsOf(looks.mood);
    for (auto& [name, percent] : shown) percent *= looks.share;
    for (const char* name : {"eyeBlink", "eyeBlinkLeft", "eyeBlinkRight", "jawOpen"}) shown.emplace_back(name, 0);
    for (Renderer* renderer : renderers) {
      auto* skin = As<SkinnedRenderer>(*renderer);
      for (const auto& [name, percent] : shown) {
        const int shape = skin && skin->mesh() ? skin->mesh()->ShapeIndex(name) : -1;
        if (shape < 0) continue;
        before_.push_back({skin, shape, skin->Weight(shape)});
        skin->SetWeight(shape, percent);
      }
    }
  }
  Posing(const Posing&) = delete;
  ~Posing() {
    for (const Before& one : before_) one.skin->SetWeight(one.shape, one.percent);
  }

 private:
  struct Before {
    SkinnedRenderer* skin;
    int shape;
    float percent;
  };
  std::vector<Before> before_;
};

bool IsSeen(const Renderer* one) { return one->ActiveAndEnabled() && !one->hiddenByOthers(); }

struct ForNow {
  explicit ForNow(const char* name) : node(Scenes::Active().Add(name)) {}
  ~ForNow() { DestroyNow(node); }
  Node& node;
};

struct Shot {
  Vector3 face, eye;  // what is in the middle, and the camera
  Vector3 facing;
};

Own<RenderTarget> Shoot(const std::vector<Renderer*>& renderers, const Shot& shot, Color background, int size) {
  TargetOptions smooth;  // also where it is shown smaller
  smooth.samples = 4;
  smooth.mips = true;
  const Own<RenderTarget> picture = Make<RenderTarget>(size, size, smooth);
  // From where they look, and softly from below: neither the room nor its lamps change a face.
  const LitAlone light(1u << QueltAvatarPortrait::Layer, QueltAvatarPortrait::SoftLight(shot.facing));
  const ForNow lamp("QueltAvatarPortraitLight"), camera("QueltAvatarPortraitCamera");
  lamp.node.SetRotation(Quaternion::Looking((-Up * 0.35f - shot.facing).Unit()));
  lamp.node.Add<Light>([](Light& made) {
    made.kind = Light::Kind::Sun;
    made.intensity = 0.85f;  // as by day in the house
    made.color = Color::Hex(0xFFF3E4);
    made.layers = 1u << QueltAvatarPortrait::Layer;
  });
  camera.node.SetPosition(shot.eye);
  camera.node.SetRotation(Quaternion::Looking(shot.face - shot.eye));
  Camera& view = camera.node.Add<Camera>([&](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = background;
    made.layers = 1u << QueltAvatarPortrait::Layer;
    made.fieldOfView = Field;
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

// Metres from the bone to the top of their head.
float HeightOfHead(const Animator& animator) {
  constexpr float Usual = 0.2f;
  const Node *head = QueltHumanoid::Head(&animator), *top = QueltHumanoid::HeadTop(&animator);
  return std::max(Distance(top->position(), head->position()), Usual);
}

// Where their nose points, however they hold their head and whatever turns their body.
Vector3 LooksTo(const Animator& animator) {
  const Node *left = animator.Bone(HumanBone::LeftEye), *right = animator.Bone(HumanBone::RightEye);
  const Node *head = QueltHumanoid::Head(&animator), *top = QueltHumanoid::HeadTop(&animator);
  if (!left || !right || top == head) return HeadingOf(animator.node().forward());
  return Cross(right->position() - left->position(), top->position() - head->position()).Unit();
}

}  // namespace

Harmonics QueltAvatarPortrait::SoftLight(Vector3 facing) {
  Harmonics soft = Harmonics::Even({0.36f, 0.34f, 0.32f});
  soft.Add((facing - Up).Unit(), Vector3{1, 0.92f, 0.84f} * 0.3f);
  return soft;
}

Own<RenderTarget> QueltAvatarPortrait::Take(const PlayerNetworkSetup* player, Color background, int size) {
  constexpr float Usual = 0.2f;                                  // metres; of a head
  constexpr float Raised = 0.05f, Away = 0.85f, Higher = 0.03f;  // the same for the middle, and to the camera
  const Node* model = player ? player->model() : nullptr;
  const auto* animator = player ? player->node().Below<Animator>() : nullptr;
  const Node* head = QueltHumanoid::Head(animator);
  if (!model || !head) return nullptr;
  const std::vector<Renderer*> renderers = model->AllBelow<Renderer>();
  if (std::ranges::none_of(renderers, &IsSeen)) return nullptr;
  const Vector3 facing = HeadingOf(player->node().forward());
  const float larger = HeightOfHead(*animator) / Usual;  // all of it is in the picture
  const Vector3 face = head->position() + Up * Raised * larger;
  return Shoot(renderers, {face, face + (facing * Away + Up * Higher) * larger, facing}, background, size);
}

Own<RenderTarget> QueltAvatarPortrait::Face(const Node& model, const Animator* animator, Color background, int size,
                                            Looks looks) {
  constexpr float Middle = 0.47f, Seen = 1.42f;  // in heights of the head
  const Node* head = QueltHumanoid::Head(animator);
  const std::vector<Renderer*> renderers = model.AllBelow<Renderer>();
  if (!head || std::ranges::none_of(renderers, &IsSeen)) return nullptr;
  const float height = HeightOfHead(*animator);
  const Vector3 face = head->position() + Up * Middle * height, facing = LooksTo(*animator);
  const Posing posing(renderers, looks);
  const float away = Seen * height / 2 / std::tan(Field * ToRadians / 2);
  return Shoot(renderers, {face, face + facing * away, facing}, background, size);
}
