#include "app/people/pointing/QueltSightGpu.h"

#include "app/interface/kit/QueltParts.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltParts;

namespace {

constexpr int Size = 16;  // of the picture, in pixels
constexpr float Far = 60;

struct Answer final : Object {
  Ref<Node> target;
  bool known = false, seen = false, pending = false;
  double at = -10;
  double Age() const { return Clock::RealTime() - at; }
};

// One colour for whatever is drawn with it, but for the transparent parts of sprites.
struct Paint {
  Own<Material> meshes;
  std::vector<Own<Material>> sprites;  // each keeps its picture until all is drawn
  size_t used = 0;

  static Own<Material> Make(const Color& color, int queue, const char* without) {
    Own<Material> made = Material::Of("QUELT/Editing/EditPickId");
    if (!made) return nullptr;
    made->SetColor(color);
    made->SetQueue(queue);
    made->SetPass(without, false);
    return made;
  }
  const Material* For(const SpriteRenderer& sprite) {
    if (used == sprites.size()) sprites.push_back(Make(meshes->color(), meshes->queue(), "Meshes"));
    Material& paint = *sprites[used++];
    const Own<Texture>& picture = sprite.sprite()->sharedTexture();
    static const PropertyId shown("_MainTex");
    if (paint.GetTexture(shown) != picture.Get()) paint.Set(shown, picture);
    return &paint;
  }
  void Add(DrawList& list, Renderer& renderer) {
    auto* sprite = dynamic_cast<SpriteRenderer*>(&renderer);
    list.Paint(sprite && sprite->sprite() ? For(*sprite) : meshes.Get());
    renderer.List(list);
  }
};

struct Sights {
  Own<RenderTarget> picture;
  Paint hides, shows;
  std::vector<Own<Answer>> answers;  // about whole things
  Own<Answer> pointer = Make<Answer>();
  Vector2 pointerAt;
  int64_t frame = -1;
  int asked = 0;

  bool Ready() {
    if (picture) return true;
    hides.meshes = Paint::Make({0, 0, 0, 1}, 2000, "Sprites");
    shows.meshes = Paint::Make({1, 1, 1, 1}, 2001, "Sprites");  // where both are equally far, the thing shows
    if (!shows.meshes) return false;
    TargetOptions options;
    options.smooth = false;
    picture = Make<RenderTarget>(Size, Size, options);
    return true;
  }
};
PerRun<Sights> sights;

// How far it is to where a ray comes into a box: 0 from within, below 0 where it passes by.
float Entry(const Ray& ray, const Bounds& box) {
  if (box.Empty()) return -1;
  float in = 0, out = std::numeric_limits<float>::max();
  for (int axis = 0; axis < 3; ++axis) {
    float from = box.min[axis] - ray.origin[axis], to = box.max[axis] - ray.origin[axis], step = ray.direction[axis];
    if (step == 0 && (from > 0 || to < 0)) return -1;
    if (step == 0) continue;
    in = std::max(in, std::min(from / step, to / step));
    out = std::min(out, std::max(from / step, to / step));
  }
  return in <= out ? in : -1;
}

bool Solid(const Renderer& renderer) {
  if (dynamic_cast<const SpriteRenderer*>(&renderer)) return true;
  return std::ranges::any_of(renderer.materials,
                             [](const auto& material) { return material && !material->transparent(); });
}

// What a question is about, and along which line others could stand before it.
struct Question {
  const Camera& camera;
  Node& target;
  const Node* ignore;
  Rect window;  // of the camera's picture: it fills ours
  Ray ray;
  float length, thickness;

  bool Hides(const Renderer& renderer, uint32_t layers) const {
    if (!renderer.mesh() || renderer.shadows == Shadows::Only || !(layers >> (renderer.node().layer & 31) & 1))
      return false;
    const Node& node = renderer.node();
    // Bounds of what bends are worked out each time: most of that are people.
    if (renderer.follows() && node.Above<PlayerNetworkSetup>()) return false;
    Bounds box = renderer.WorldBounds();
    box.min -= One * thickness;
    box.max += One * thickness;
    float entry = Entry(ray, box);
    return entry >= 0 && entry <= length && Solid(renderer) && !node.IsBelow(target) &&
           !(ignore && node.IsBelow(*ignore)) && !node.Above<PlayerNetworkSetup>();
  }

  Sight View() const {
    Rect all = camera.Area();
    Matrix4 crop;
    crop(0, 0) = all.width / window.width;
    crop(1, 1) = all.height / window.height;
    crop(0, 3) = (all.width + 2 * (all.x - window.center().x)) / window.width;
    crop(1, 3) = (all.height + 2 * (all.y - window.center().y)) / window.height;
    Sight sight;
    sight.Set(camera.ViewMatrix(), crop * camera.ProjectionMatrix());
    return sight;
  }

  void Draw() const {
    Sights& now = sights;
    now.hides.used = now.shows.used = 0;
    DrawList& list = DrawList::Take();
    DrawList::Purpose purpose;
    purpose.lights = false;
    list.Begin(View(), purpose);
    for (Renderer* renderer : Renderer::All()) {
      if (Hides(*renderer, camera.layers)) now.hides.Add(list, *renderer);
    }
    for (Renderer* renderer : QueltParts::Renderers(&target)) {
      if (renderer->ActiveAndEnabled()) now.shows.Add(list, *renderer);
    }
    for (TextureImage* screen : QueltParts::Screens(&target)) {
      if (!screen->canvas() || screen->canvas()->Root().kind() != Canvas::Kind::World) continue;
      Rect box = screen->box().rect();
      Matrix4 place = Matrix4::Pose({box.center().x, box.center().y, 0}, {}, {box.width, box.height, 1});
      list.AddMesh(*Mesh::Quad(), *now.shows.meshes, 0, screen->node().world() * place, 0, nullptr);
    }
    list.Pack();
    TargetScope scope(*now.picture);
    Device::Clear(Color{0, 0, 0, 0});
    list.Send();
    list.Give();
  }

  // A few pixels around a point.
  static Question At(const Camera& camera, Node& target, Vector2 point, const Node* ignore) {
    Ray ray = camera.Through(point);
    Bounds box = QueltSight::DrawnArea(&target);
    box.min -= One * 0.05f;
    box.max += One * 0.05f;
    float entry = Entry(ray, box), length = entry < 0 ? Far : entry + box.size().Length();
    return {camera, target, ignore, {point.x - 1.5f, point.y - 1.5f, 3, 3}, ray, length, 0.05f};
  }
};

bool White(const Pixels& picture, int x, int y) {
  const uint8_t* pixel = picture.At(x, y);
  return std::min({pixel[0], pixel[1], pixel[2], pixel[3]}) > 128;
}
bool WhiteInTheMiddle(const Pixels& picture) { return White(picture, Size / 2, Size / 2); }
bool WhiteAnywhere(const Pixels& picture) {
  for (int i = 0; i < Size * Size; ++i) {
    if (White(picture, i % Size, i / Size)) return true;
  }
  return false;
}

void Ask(Answer& answer, const Question& question, bool (*shows)(const Pixels&)) {
  question.Draw();
  answer.at = Clock::RealTime();
  answer.pending = true;
  Device::ReadLater(*sights->picture, {&answer, [&answer, shows](Pixels& picture, bool read) {
                                         answer.pending = false;
                                         answer.known = true;
                                         answer.seen = !read || shows(picture);
                                       }});
}

// Of what lies before the camera; empty where there is nothing.
Rect OnScreen(const Camera& camera, const Bounds& box) {
  Vector2 least{1e9f, 1e9f}, most{-1e9f, -1e9f};
  for (int corner = 0; corner < 8; ++corner) {
    Vector3 at = camera.ToScreen(
        {corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y, corner & 4 ? box.max.z : box.min.z});
    if (at.z <= camera.near) continue;
    least = {std::min(least.x, at.x), std::min(least.y, at.y)};
    most = {std::max(most.x, at.x), std::max(most.y, at.y)};
  }
  Rect all = camera.Area();
  float left = std::max(least.x, all.x), below = std::max(least.y, all.y);
  return {left, below, std::min(most.x, all.right()) - left, std::min(most.y, all.top()) - below};
}

void AskWhole(Answer& answer, const Bounds& box, const Node* ignore) {
  Camera* camera = QueltViewer::Camera();
  answer.at = Clock::RealTime();
  bool blind = !camera || !sights->Ready();
  Rect window = blind ? Rect() : OnScreen(*camera, box);
  if (blind || window.width < 1 || window.height < 1) {
    answer.known = true;
    answer.seen = blind;
    return;
  }
  Vector3 eye = camera->node().position(), way = box.center() - eye;
  float length = way.Length();
  Ray ray{eye, length > 1e-4f ? way / length : camera->node().forward()};
  Ask(answer, {*camera, *answer.target, ignore, window, ray, length, box.size().Length() / 2}, &WhiteAnywhere);
}

}  // namespace

bool QueltSightGpu::Seen(Node* target, const Bounds& box, const Node* ignore) {
  if (!target) return true;
  Sights& now = sights;
  auto found = std::ranges::find_if(now.answers, [&](const auto& one) { return one->target == target; });
  if (found == now.answers.end()) {
    std::erase_if(now.answers, [](const auto& one) { return !one->target; });
    now.answers.push_back(Make<Answer>());
    now.answers.back()->target = *target;
    found = now.answers.end() - 1;
  }
  Answer& answer = **found;
  if (!answer.pending && answer.Age() >= FreshSeconds) {
    if (std::exchange(now.frame, Clock::Frame()) != Clock::Frame()) now.asked = 0;
    if (now.asked < PerFrame) {
      ++now.asked;
      AskWhole(answer, box, ignore);
    }
  }
  return answer.known && answer.seen;
}

bool QueltSightGpu::FrontAtNow(Node* target, Vector2 at, const Node* ignore) {
  Camera* camera = QueltViewer::Camera();
  if (!target || !camera || !sights->Ready()) return true;
  Question::At(*camera, *target, at, ignore).Draw();
  return WhiteInTheMiddle(Device::Read(*sights->picture));
}

bool QueltSightGpu::FrontAtLatest(Node* target, Vector2 at, const Node* ignore) {
  Camera* camera = QueltViewer::Camera();
  Sights& now = sights;
  if (!target || !camera || !now.Ready()) return true;
  Answer& answer = *now.pointer;
  bool moved = (at - now.pointerAt).Length() > PointerSlack;
  if (!answer.pending && (moved || !(answer.target == target) || answer.Age() >= FreshSeconds)) {
    // A pointer that glides over a thing keeps the last answer meanwhile, or its look would flicker.
    if (!(answer.target == target)) answer.known = false;
    answer.target = *target;
    now.pointerAt = at;
    Ask(answer, Question::At(*camera, *target, at, ignore), &WhiteInTheMiddle);
  }
  return answer.target == target && answer.known && answer.seen;
}

Vector2 QueltSightGpu::ClickPoint() {
  const Finger* finger = Fingers::Primary();
  return finger ? finger->position : Mouse::Pointer();
}

bool QueltSightGpu::ClickLandsOn(const Component* clicked) {
  if (QueltWorldClicks::Blocked()) return false;
  if (!clicked) return true;
  Node* thing = &clicked->node();
  while (thing && !thing->Get<WorldThing>()) thing = thing->parent();
  return FrontAtNow(thing ? thing : &clicked->node(), ClickPoint());
}
