/*
 * Finds the node under the first finger or the mouse after each input update and sends it messages
 * for pressing, dragging and hovering. Under asks the cameras from the top one down, and Meet
 * casts the ray and goes on behind colliders that pointers pass. Tell offers a message to the
 * collider's node first and then to its body's. State carries what is hovered and pressed from one
 * Update to the next. Nothing is sent until Begin has joined Update to the input event.
 */
#include "engine/physics/WorldPointer.h"

#include "engine/input/Fingers.h"
#include "engine/input/Input.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"

namespace {

// Each node is kept with its body, so that Leave and Release are offered to the same pair as Enter
// and Press.
struct State {
  bool active = true;
  Ref<Node> hovered, hoveredBody, pressed, pressedBody;
};
PerRun<State> state;

// The nearest thing under a point of the screen, as the cameras show it: the one drawn last sees it first. People stand
// in nobody's way, least of all one's own body.
bool Under(Vector2 point, Physics::Hit& hit) {
  if (point.x < 0 || point.y < 0) return false;
  static const uint32_t things =
      Physics::Filter::Usual & ~Layers::Mask({"Player", "LocalAvatarBody", "LocalAvatarHead"});
  std::span<Camera* const> cameras = Camera::All();
  // Camera::All sorts by rising depth, so counting down starts with the camera on top. One that
  // meets nothing leaves the point to those below.
  for (size_t i = cameras.size(); i-- > 0;) {
    const Camera& camera = *cameras[i];
    // What is drawn into a texture is not at this place on the screen.
    if (camera.target()) continue;
    PixelRect area = camera.PixelArea();
    Rect shown{static_cast<float>(area.x), static_cast<float>(area.y), static_cast<float>(area.width),
               static_cast<float>(area.height)};
    if (!shown.Contains(point)) continue;
    if (WorldPointer::Meet(camera.Through(point), camera.far, camera.layers & things, hit)) return true;
  }
  return false;
}

void Tell(const Ref<Node>& node, const Ref<Node>& body, PointerTarget::Message message) {
  if (node && WorldPointer::Send(*node, message)) return;
  // Where both are the same node it has already been asked.
  if (body && !(body == node)) WorldPointer::Send(*body, message);
}

}  // namespace

bool WorldPointer::Meet(Ray ray, float length, uint32_t layers, Physics::Hit& hit) {
  constexpr int Most = 16;  // things that it passes
  constexpr float Beyond = 0.001f;
  // The length left is counted in hit.distance, so the direction must have length 1.
  ray.direction = ray.direction.Unit();
  for (int i = 0; i <= Most && Physics::Cast(ray, hit, length, {layers}); ++i) {
    if (!(*Passes)(*hit.collider)) return true;
    // Starts again 1 mm behind the thing it passed, or it would meet the same surface once more.
    // Of 10 m, a hit at 4 m leaves 5.999 m.
    ray.origin = hit.point + ray.direction * Beyond;
    length -= hit.distance + Beyond;
  }
  return false;
}

bool WorldPointer::Send(Node& node, PointerTarget::Message message) {
  // A listener may let go of its own node or component, or change the list. Both are therefore
  // held during the call, and the size is read again each time round.
  Own<Node> keep(node);
  bool heard = false;
  for (size_t i = 0; i < node.components().size(); ++i) {
    Own<Component> component = node.components()[i];
    PointerTarget* target = As<PointerTarget>(*component);
    if (!target || !component->ActiveAndEnabled() || !target->Hears(message)) continue;
    // Set before the call, so a listener that throws still counts as having heard; the others are
    // told all the same.
    heard = true;
    try {
      target->OnPointer(message);
    } catch (...) {
      LogEscaped(component->type().Name().c_str(), std::current_exception());
    }
  }
  return heard;
}

bool WorldPointer::Answers(const Physics::Hit& hit) {
  return Answers(hit.collider->node()) || (hit.body && Answers(hit.body->node()));
}

bool WorldPointer::Answers(const Node& node) {
  for (const Own<Component>& component : node.components()) {
    PointerTarget* target = As<PointerTarget>(*component);
    if (!target || !component->ActiveAndEnabled()) continue;
    // Relies on Leave being the last message: a new one that should count here has to stand before
    // it.
    for (int message = PointerTarget::Press; message < PointerTarget::Leave; ++message) {
      if (target->Hears(static_cast<PointerTarget::Message>(message))) return true;
    }
  }
  return false;
}

Node* WorldPointer::Hovered() { return state->hovered.Get(); }

void WorldPointer::SetActive(bool active) {
  state->active = active;
  if (active) return;
  Tell(state->hovered, state->hoveredBody, PointerTarget::Leave);
  state->hovered = state->hoveredBody = state->pressed = state->pressedBody = nullptr;
}

void WorldPointer::Begin() { Input::afterUpdate().Listen(Action<>(&WorldPointer::Update)); }

void WorldPointer::Update() {
  State& now = state;
  if (!now.active) return;
  const Finger* finger = Fingers::Primary();
  const Mouse* mouse = Mouse::Current();
  Physics::Hit hit;
  bool over = (finger || mouse) && Under(finger ? finger->position : Mouse::Pointer(), hit);
  Ref<Node> node = over ? Ref<Node>(hit.collider->node()) : nullptr;
  Ref<Node> body = over && hit.body ? Ref<Node>(hit.body->node()) : nullptr;
  bool down = finger ? finger->began : mouse && mouse->WentDown();
  // A mouse that has gone counts as let go, so a press doesn't outlive it.
  bool up = finger ? finger->ended : !mouse || mouse->WentUp();
  bool held = finger ? !finger->ended : mouse && mouse->Held();

  if (down && node) {
    now.pressed = node;
    now.pressedBody = body;
    Tell(node, body, PointerTarget::Press);
  }
  if (now.pressed && up) {
    // A click needs the same node at both ends and comes before the release. A finger that begins
    // and ends within one update gives Press, Click and Release in a row.
    if (now.pressed == node) Tell(node, body, PointerTarget::Click);
    Tell(now.pressed, now.pressedBody, PointerTarget::Release);
  } else if (now.pressed && held && !down) {
    Tell(now.pressed, now.pressedBody, PointerTarget::Drag);
  }
  if (up || !held) now.pressed = now.pressedBody = nullptr;

  // Cleared only after the click was sent; the comparison below then sends Leave.
  if (finger && finger->ended) node = body = nullptr;  // it hovers nowhere
  if (!(now.hovered == node)) {
    Tell(now.hovered, now.hoveredBody, PointerTarget::Leave);
    now.hovered = node;
    now.hoveredBody = body;
    Tell(node, body, PointerTarget::Enter);
  }
  Tell(node, body, PointerTarget::Over);
}
