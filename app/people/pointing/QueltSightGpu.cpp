/*
 * Draws a thing in white and what may hide it in black into a small square picture, and takes
 * white pixels as proof that the user sees it. `Question` picks the part of the view and the
 * obstacles; `Ask` reads the picture later into an `Answer`, while `FrontAtNow` waits for it.
 * `Seen` keeps one answer per target and `FrontAtLatest` a single one for the pointer, all in
 * `sights`.
 */
#include "app/people/pointing/QueltSightGpu.h"

#include "app/interface/kit/QueltParts.h"
#include "app/interface/screen/VisualArea.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/IdPicture.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/device/RenderTarget.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "engine/shapes/MeshShape.h"

using Quelt::UI::QueltParts;

namespace {

constexpr int Size = 16;   // of the picture, in pixels
constexpr float Far = 60;  // metres

struct Answer final : Object {
  Ref<Node> target;
  bool known = false, seen = false, pending = false;
  // Long enough ago that the first look finds the answer stale: at time 0 its age is 10 seconds.
  double at = -10;
  double Age() const { return Clock::RealTime() - at; }
};

struct Sights {
  Own<IdPicture> picture = Make<IdPicture>(Size);
  // Held by pointer, since a pending read refers to its answer while the vector grows or closes
  // gaps.
  std::vector<Own<Answer>> answers;  // about whole things
  Own<Answer> pointer = Make<Answer>();
  Vector2 pointerAt;
  int64_t frame = -1;
  int asked = 0;
};
PerRun<Sights> sights;

// One opaque material is enough. Sprites count whatever their material; any other renderer without
// a material hides nothing.
bool IsSolid(const Renderer& renderer) {
  if (dynamic_cast<const SpriteRenderer*>(&renderer)) return true;
  return std::ranges::any_of(renderer.materials,
                             [](const auto& material) { return material && !material->transparent(); });
}

// Asks whether something hides `target` from the camera along `ray`.
struct Question {
  const Camera& camera;
  Node& target;
  const Node* ignore;
  Rect window;  // of the camera's picture: it fills ours
  Ray ray;
  float length, thickness, entry = 0;  // the latter: where the ray comes to the thing

  // The box is grown by `thickness`, which turns the ray into a beam, and must be entered within
  // `length`. Most of the climbing through parents comes last, since this runs for every renderer
  // in each drawing.
  bool Hides(const Renderer& renderer, uint32_t layers) const {
    if (!renderer.mesh() || renderer.shadows == Shadows::Only || !(layers >> (renderer.node().layer & 31) & 1))
      return false;
    const Node& node = renderer.node();
    // Bounds of what bends are worked out each time: most of that are people.
    if (renderer.follows() && node.Above<PlayerNetworkSetup>()) return false;
    Bounds box = renderer.WorldBounds();
    box.min -= One * thickness;
    box.max += One * thickness;
    float entry = EntryInto(box, ray);
    return entry >= 0 && entry <= length && IsSolid(renderer) && !renderer.hiddenByOthers() && !node.IsBelow(target) &&
           !(ignore && node.IsBelow(*ignore)) && !node.Above<PlayerNetworkSetup>() && !(*QueltSight::Carried)(node);
  }

  // The thing's own parts skip `Hides`. Its images and words join only if they hang on a canvas in
  // the world.
  RenderTarget& Draw() const {
    constexpr Color Black{0, 0, 0, 1}, White{1, 1, 1, 1};
    constexpr int First = 2000, Then = 2001;  // where both are equally far, the thing shows
    IdPicture& picture = *sights->picture;
    picture.Begin(camera, window);
    for (Renderer* renderer : Renderer::All()) {
      if (Hides(*renderer, camera.layers)) picture.Add(*renderer, Black, First, true);
    }
    for (Renderer* renderer : QueltParts::Renderers(&target)) {
      if (renderer->ActiveAndEnabled()) picture.Add(*renderer, White, Then);
    }
    for (TextureImage* screen : QueltParts::Screens(&target)) {
      if (screen->canvas() && screen->canvas()->Root().kind() == Canvas::Kind::World)
        picture.Add(screen->box(), screen->box().rect(), White, Then);
    }
    for (Label* words : target.AllBelow<Label>(false)) {
      const Rect area = VisualArea(*words);
      if (area.width > 0 && words->canvas() && words->canvas()->Root().kind() == Canvas::Kind::World)
        picture.Add(words->box(), area, White, Then);
    }
    return picture.Draw();
  }

  // A few pixels around a point.
  static Question At(const Camera& camera, Node& target, Vector2 point, const Node* ignore) {
    // The 3 by 3 pixels around the point fill all 16 by 16 of ours, so the middle one lies about a
    // tenth of a pixel from it. Obstacles count as far as the thing may reach: with its box
    // entered at 4 metres and a diagonal of 1, `length` is 5.
    Ray ray = camera.Through(point);
    Bounds box = QueltSight::DrawnArea(&target);
    box.min -= One * 0.05f;
    box.max += One * 0.05f;
    float entry = EntryInto(box, ray), length = entry < 0 ? Far : entry + box.size().Length();
    return {camera, target, ignore, {point.x - 1.5f, point.y - 1.5f, 3, 3}, ray, length, 0.05f, entry};
  }

  // Whether something stands before the thing. What is farther away is seen through its holes.
  bool IsCovered() const {
    // Needs an `entry` of 0 or more, since the ray is followed only that far; `FrontAtNow` checks
    // this first. Meshes above the limit still count once they are cooked.
    constexpr size_t Many = 60'000;  // corners of triangles that nobody has sorted yet: walls, which clicks meet anyway
    return std::ranges::any_of(Renderer::All(), [&](const Renderer* one) {
      if (!Hides(*one, camera.layers)) return false;
      const std::shared_ptr<MeshShape> shape = one->mesh()->Solid();
      if (!shape->Cooked(false) && one->mesh()->indices.size() > Many) return false;
      const Matrix4 into = one->node().world().Inverse();
      TriangleTree::Hit hit;
      const TriangleTree* triangles = shape->Hollow();
      return triangles && triangles->Cast(into.Point(ray.origin), into.Direction(ray.direction), entry, hit);
    });
  }
  // The thing alone, and so many pixels around the point.
  Question Beside(float pixels) const {
    Question beside = *this;
    const Vector2 point = window.center();
    beside.window = {point.x - pixels, point.y - pixels, 2 * pixels, 2 * pixels};
    // `Hides` accepts no entry below 0, so with this nothing black is drawn.
    beside.length = -1;
    return beside;
  }
};

// The weakest channel decides, alpha included: a blend at 128 fails, one at 129 passes.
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

// The flags are set before the read is handed over, or a callback that ran at once would be
// undone. Until it comes, `known` and `seen` keep their old values. A failed read counts as seen.
void Ask(Answer& answer, const Question& question, bool (*shows)(const Pixels&)) {
  RenderTarget& picture = question.Draw();
  answer.at = Clock::RealTime();
  answer.pending = true;
  Device::ReadLater(picture, {&answer, [&answer, shows](Pixels& picture, bool read) {
                                answer.pending = false;
                                answer.known = true;
                                answer.seen = !read || shows(picture);
                              }});
}

// The time is noted even if nothing is drawn, so quick answers last `FreshSeconds`, too. Without a
// camera or a ready picture the thing counts as seen; with less than a pixel of width or height on
// the screen, as unseen.
void AskWhole(Answer& answer, const Bounds& box, const Node* ignore) {
  Camera* camera = QueltViewer::Camera();
  answer.at = Clock::RealTime();
  bool blind = !camera || !sights->picture->Ready();
  Rect window = blind ? Rect() : QueltSight::OnScreen(*camera, box);
  if (blind || window.width < 1 || window.height < 1) {
    answer.known = true;
    answer.seen = blind;
    return;
  }
  Vector3 eye = camera->node().position(), way = box.center() - eye;
  float length = way.Length();
  Ray ray{eye, length > 1e-4f ? way / length : camera->node().forward()};
  // Half the diagonal makes the beam wide enough for the whole thing: a box of 2 by 2 by 1 metres
  // has a diagonal of 3, so `thickness` is 1.5.
  Ask(answer, {*camera, *answer.target, ignore, window, ray, length, box.size().Length() / 2}, &WhiteAnywhere);
}

}  // namespace

bool QueltSightGpu::Seen(Node* target, const Bounds& box, const Node* ignore) {
  if (!target) return true;
  Sights& now = sights;
  auto found = std::ranges::find_if(now.answers, [&](const auto& one) { return one->target == target; });
  if (found == now.answers.end()) {
    // Answers about things that are gone leave only when a new one comes. Both steps can move the
    // elements, so `found` is set anew.
    std::erase_if(now.answers, [](const auto& one) { return !one->target; });
    now.answers.push_back(Make<Answer>());
    now.answers.back()->target = *target;
    found = now.answers.end() - 1;
  }
  Answer& answer = **found;
  if (!answer.pending && answer.Age() >= FreshSeconds) {
    // The first request in a new frame resets the count. Things beyond the limit keep their old
    // time and stay due: of three, two are drawn now and the third in the next frame.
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
  if (!target || !camera || !sights->picture->Ready()) return true;
  const Question question = Question::At(*camera, *target, at, ignore);
  if (WhiteInTheMiddle(Device::Read(question.Draw()))) return true;
  // Nobody meets the rim of goggles, or tongs.
  constexpr float Miss = 10;  // pixels
  // A second chance for clicks that slip past a thin part or through a hole. The cheaper tests
  // come first; only then is the thing drawn again, alone and in a wider window.
  return question.entry >= 0 && !question.IsCovered() &&
         WhiteAnywhere(Device::Read(question.Beside(Screen::Slip(Miss)).Draw()));
}

bool QueltSightGpu::FrontAtLatest(Node* target, Vector2 at, const Node* ignore) {
  Camera* camera = QueltViewer::Camera();
  Sights& now = sights;
  if (!target || !camera || !now.picture->Ready()) return true;
  Answer& answer = *now.pointer;
  // Measured from where the last question was asked, so slow drift adds up: with steps of 2
  // pixels, the second one asks again.
  bool moved = (at - now.pointerAt).Length() > PointerSlack;
  if (!answer.pending && (moved || !(answer.target == target) || answer.Age() >= FreshSeconds)) {
    // A pointer that glides over a thing keeps the last answer meanwhile, or its look would flicker.
    if (!(answer.target == target)) answer.known = false;
    answer.target = *target;
    now.pointerAt = at;
    Ask(answer, Question::At(*camera, *target, at, ignore), &WhiteInTheMiddle);
  }
  // The one answer may still be about another thing whose read is pending: that says no here.
  return answer.target == target && answer.known && answer.seen;
}

Vector2 QueltSightGpu::ClickPoint() {
  const Finger* finger = Fingers::Primary();
  return finger ? finger->position : Mouse::Pointer();
}

bool QueltSightGpu::PressLandsOn(const Component* pressed) {
  return (ByHand || !Hits::First(ClickPoint())) && ClickLandsOn(pressed);
}

// A covered world refuses even a null `clicked`, and a hand's press must still pass the test for
// presence.
bool QueltSightGpu::ClickLandsOn(const Component* clicked) {
  if (QueltWorldClicks::Blocked()) return false;
  if (!clicked) return true;
  if (Presence::Of(clicked->node()) != Presence::Here) return false;  // what hits it is still there
  if (ByHand) return true;
  // The nearest `WorldThing` upwards is asked about, so any visible part of it at the click will
  // do. Without one, the clicked node stands for itself.
  Node* thing = &clicked->node();
  while (thing && !thing->Get<WorldThing>()) thing = thing->parent();
  return FrontAtNow(thing ? thing : &clicked->node(), ClickPoint());
}
