#include "engine/interface/canvas/PointerModule.h"

#include <algorithm>

#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/KeepsSelection.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace {
constexpr double ClickPause = 0.3;  // seconds; later ones begin a new row of clicks

float FromMiddle(const Node& node, Vector2 at, const View* view) {
  const Box* box = node.Get<Box>();
  const auto point = box ? box->PointAt(at, view) : std::nullopt;
  return point ? (*point - box->rect().center()).Length() : 0;
}

// A finger is wider than a small button. A touch close beside one, on the card that holds it, is meant for the nearest;
// right between two, it is meant for neither. Cards that can be pressed themselves keep what is nearer to their middle.
Hit Touched(Vector2 at) {
  constexpr float Reach = 0.03f;  // of the screen's height: on a phone, buttons of 3 mm are pressed like those of 7
  constexpr int Ways = 8, Rings = 3;
  Hit hit = Hits::First(at);
  if (!hit) return hit;
  const Node *own = Events::Find<ClickHandler>(hit.node.Get()), *pressed = Events::Find<DownHandler>(hit.node.Get());
  if (own && pressed && pressed != own && pressed->IsBelow(*own)) return hit;  // a slider in a row
  const Node& card = own ? *own : *hit.node;
  for (int ring = Rings; ring > 0; --ring) {
    const float reach = Reach * Screen::Size().y * static_cast<float>(ring) / Rings;
    const Node* button = nullptr;
    bool several = false;
    Hit beside;
    for (int i = 0; i < Ways; ++i) {
      const float angle = 2 * Pi * static_cast<float>(i) / Ways;
      Hit near = Hits::First(at + Vector2{std::cos(angle), std::sin(angle)} * reach);
      const Node* found = Events::Find<ClickHandler>(near.node.Get());
      if (!found || found == own || found == button || !found->IsBelow(card)) continue;
      if (own && FromMiddle(*found, at, near.view()) >= FromMiddle(card, at, near.view())) continue;
      several = button;
      if (several) break;
      button = found;
      beside = std::move(near);
    }
    if (!button) return hit;
    if (!several) return beside;
  }
  return hit;
}

constexpr float Nearby = 3;  // slips

// Whether a press is meant for the same place: two taps on one thing lie further apart than two clicks.
bool IsClose(const PointerEvent& event, Vector2 at, const std::optional<PressedThing>& thing) {
  const float away = (event.position - at).Length() / event.slip;
  return away < 1 || (event.kind != PointerEvent::Mouse && away < Nearby && thing && thing->WasUnder(event));
}

// The press may close what it is on.
void CoverRoom(const PointerEvent& event) {
  if (event.ray || !event.pressHit.tester || !event.pressHit.node) return;
  const float reach = event.kind == PointerEvent::Touch ? Nearby * event.slip : event.slip;
  Hits::Cover(*event.pressHit.node, event.pressPosition, reach, Clock::RealTime() + PointerModule::Unseen);
}

int NumberOf(const PointerEvent& event) { return event.kind == PointerEvent::Touch ? 0 : event.id; }

}  // namespace

PointerEvent* PointerModule::Pointer(int id) const {
  auto found = pointers_->find(id);
  return found == pointers_->end() ? nullptr : found->second.Get();
}

namespace {
std::vector<PointerModule*> Modules() {
  const EventSystem* system = EventSystem::Current();
  return system ? system->node().AllBelow<PointerModule>() : std::vector<PointerModule*>();
}
}  // namespace

std::vector<int> PointerModule::HeldBelow(const Node& under) const {
  std::vector<int> all;
  for (const auto& [id, held] : *held_) {
    if (held.node && held.node->IsBelow(under)) all.push_back(id);
  }
  return all;
}

bool PointerModule::Holds(const Node& under) {
  return std::ranges::any_of(Modules(), [&](const PointerModule* one) { return !one->HeldBelow(under).empty(); });
}

void PointerModule::LetGo(const Node& under) {
  for (PointerModule* module : Modules()) {
    for (const int id : module->HeldBelow(under)) {
      if (const Own<PointerEvent> event(module->Pointer(id)); event) module->Cancel(*event);
    }
  }
}

PointerEvent& PointerModule::Need(int id, PointerEvent::Kind kind, PointerEvent::Button button) {
  Own<PointerEvent>& event = (*pointers_)[id];
  if (!event) {
    event = Make<PointerEvent>();
    event->id = id;
    event->kind = kind;
    event->button = button;
  }
  return *event;
}

void PointerModule::Lose(int id) {
  auto found = pointers_->find(id);
  if (found == pointers_->end()) return;
  Own<PointerEvent> event = found->second;
  pointers_->erase(found);
  Cancel(*event);
  event->hit = {};
  Enter(*event);
}

void PointerModule::OnDisable() {
  while (!pointers_->empty()) Lose(pointers_->begin()->first);
}

void PointerModule::Process(EventSystem& system) {
  if (Keyboard::WentDown(Key::Escape) && CancelDrags()) Keyboard::Take(Key::Escape);
  Keys(system);
  const Node* before = system.selected();
  UseMouse(system);
  UseFingers(system);
  // Keys typed right after a click are meant for what it selected, also where one slow frame has both.
  if (!before && system.selected()) Keys(system);
}

void PointerModule::Keys(EventSystem& system) {
  bool taken = false;
  Events::Send<KeysHandler>(system.selected(), &KeysHandler::OnKeys, taken);
  if (taken) return;
  for (Key key : {Key::Enter, Key::PadEnter, Key::Space}) {
    if (Keyboard::WentDown(key) && Events::Send<SubmitHandler>(system.selected(), &SubmitHandler::OnSubmit))
      return Keyboard::Take(key);
  }
}

void PointerModule::UseMouse(EventSystem& system) {
  Ref<::Mouse> mouse = ::Mouse::Current();
  if (!mouse) {
    for (int id = -1; id >= -3; --id) Lose(id);
    return;
  }
  bool hidden = Cursor::Locked() && mouse->name.empty();
  Vector2 position = hidden ? Vector2{-1, -1} : mouse->position();
  Hit hit = hidden ? Hit() : Hits::First(position);
  const float slip = mouse->slip > 0 ? mouse->slip : Screen::Slip(system.dragThreshold);
  constexpr double Arrives = 0.3, Glides = 0.8;  // seconds in which changes come of the hand, and of its wheel
  if ((position - rest_->at).Length() >= slip) rest_ = PointerRest(position, Clock::RealTime() + Arrives);
  if (mouse->scroll() != Vector2{}) rest_->since = Clock::RealTime() + Glides;
  const bool presses = mouse->WentDown(::Mouse::Left) || mouse->WentDown(::Mouse::RightButton);
  if (presses && !hit) rest_->since = std::min(rest_->since, Clock::RealTime());  // what comes now is of the press
  rest_->Watch(presses);
  for (int button = 0; button < 3 && mouse; ++button) {
    Own<PointerEvent> event(&Need(-1 - button, PointerEvent::Mouse, static_cast<PointerEvent::Button>(button)));
    event->slip = slip;
    Move(*event, position, hit);
    if (button == 0 && mouse && mouse->scroll() != Vector2{}) Scroll(*event, mouse->scroll() / 120);
    if (!mouse) return;
    // Both within one frame: held now means it was let go first.
    bool down = mouse->WentDown(button), up = mouse->WentUp(button), held = mouse->Held(button);
    if (up && (held || !down)) Release(*event);
    if (down) Press(system, *event);
    if (up && down && !held) Release(*event);
  }
}

void PointerModule::UseFingers(EventSystem& system) {
  if (*tapped_) (*tapped_)->Watch();
  for (size_t i = 0; i < Fingers::All().size(); ++i) {
    Finger finger = Fingers::All()[i];
    if (finger.began && Pointer(finger.id)) Forget(finger.id);
    Own<PointerEvent> event(&Need(finger.id, PointerEvent::Touch));
    event->slip = Screen::Slip(system.dragThreshold);
    if (finger.began) {  // it may have come far since, in a slow frame
      event->position = finger.start;
      Move(*event, finger.start, Touched(finger.start));
      if (!*tapped_ || !IsClose(*event, (*tapped_)->at, (*tapped_)->thing())) tapped_ = PointerRest(finger.start, 0);
      (*tapped_)->Watch(true);
      Press(system, *event);
    }
    if (!finger.began || finger.position != finger.start) Move(*event, finger.position, Touched(finger.position));
    if (!finger.ended) continue;
    Release(*event);
    event->hit = {};
    Enter(*event);
    Forget(finger.id);
  }
}

// ---- one pointer

void PointerModule::Move(PointerEvent& event, Vector2 position, Hit hit) {
  event.delta = position - event.position;
  event.position = position;
  event.hit = std::move(hit);
  // For a mouse, the left button's pointer does the hovering.
  if (event.kind != PointerEvent::Mouse || event.button == PointerEvent::Left) {
    Enter(event);
    if (event.delta != Vector2{}) {
      Node* target = Events::Find<MoveHandler>(event.over());
      Events::Send<MoveHandler>(target, &MoveHandler::OnPointerMove, event);
    }
  }
  Drag(event);
}

void PointerModule::Enter(PointerEvent& event) {
  Node* over = event.over();
  if (event.entered.empty() ? !over : event.entered.front() == over) return;
  std::vector<Ref<Node>> before = std::exchange(event.entered, {});
  for (Node* at = over; at; at = at->parent()) event.entered.push_back(at);
  std::vector<Ref<Node>> now = event.entered;
  for (const Ref<Node>& node : before) {
    if (node && !(over && over->IsBelow(*node)))
      Events::Send<ExitHandler>(node.Get(), &ExitHandler::OnPointerExit, event);
  }
  for (const Ref<Node>& node : now) {
    if (node && std::find(before.begin(), before.end(), node) == before.end()) {
      Events::Send<EnterHandler>(node.Get(), &EnterHandler::OnPointerEnter, event);
    }
  }
}

// ---- what is pressed

// How far it has come since the press, as a share of what is no drag yet.
float PointerModule::Slid(const PointerEvent& event) const {
  const auto held = held_->find(event.id);
  if (!event.ray || held == held_->end()) return (event.position - event.pressPosition).Length() / event.slip;
  const Node* canvas = held->second.canvas.Get();
  const Vector3 place = canvas ? canvas->world().Point(held->second.place) : event.pressHit.place;
  const Vector3 way = place - event.ray->origin;
  return std::atan2(Cross(event.ray->direction, way).Length(), Dot(event.ray->direction, way)) * ToDegrees / HandSlip;
}

const PointerModule::Clicked* PointerModule::LastClick(const PointerEvent& event) const {
  const auto isThat = [&](const Clicked& one) {
    return one.pointer == NumberOf(event) && Clock::RealTime() - one.time < Unseen && IsClose(event, one.at, one.thing);
  };
  const auto found = std::ranges::find_if(*clicked_, isThat);
  return found == clicked_->end() ? nullptr : &*found;
}

bool PointerModule::IsUnseen(const PointerEvent& event) const {
  const auto isNew = [](const PointerRest& rest) {
    return rest.cameAt() >= 0 && Clock::RealTime() < rest.cameAt() + Unseen;
  };
  if (event.kind == PointerEvent::Mouse) return isNew(*rest_);
  return event.kind == PointerEvent::Touch && *tapped_ && isNew(**tapped_) &&
         IsClose(event, (*tapped_)->at, (*tapped_)->thing());
}

bool PointerModule::Stops(PointerEvent& event) {
  for (Node* at = event.over(); at; at = at->parent()) {
    for (const Own<Component>& component : at->components()) {
      auto* moving = component->ActiveAndEnabled() ? As<StopHandler>(*component) : nullptr;
      if (!moving || !moving->StopsFor(event)) continue;
      event.dragged = at;
      return true;
    }
  }
  return false;
}

// The pressed button is gone, perhaps because the press ended the typing in a field and its page was built anew. The
// click goes to the new button in its place, but not to a neighbour in a list that has moved.
void PointerModule::FindAgain(PointerEvent& event) {
  const auto held = held_->find(event.id);
  if (held == held_->end() || !held->second.clicks || (event.clickable && event.clickable->shown())) return;
  Layout::Update();
  Hit hit = event.ray ? Hits::FirstAlong(*event.ray) : Hits::First(event.position);
  Node* there = Events::Find<ClickHandler>(hit.node.Get());
  if (!there || !held->second.clicks->IsNow(*there)) return;
  event.clickable = there;
  event.hit = std::move(hit);
}

void PointerModule::Press(EventSystem& system, PointerEvent& event) {
  Node* over = event.over();
  event.pressPosition = event.position;
  event.pressHit = event.hit;
  event.pressed = event.clickable = event.dragged = nullptr;
  event.delta = {};
  event.dragging = false;
  event.useThreshold = true;
  CoverRoom(event);
  const Canvas* canvas = over ? Canvas::Of(*over) : nullptr;
  Held& held = (*held_)[event.id] = {.node = over};
  if (canvas) {
    held.canvas = canvas->Root().node();
    held.place = held.canvas->world().Inverse().Point(event.hit.place);
  }
  if (Stops(event)) {
    Events::Send<DragReadyHandler>(event.dragged.Get(), &DragReadyHandler::OnDragReady, event);
    return;
  }
  const Clicked* last = LastClick(event);
  Node* target = Events::Find<ClickHandler>(over);
  // Whoever double clicks doesn't mean what has appeared there since the first click. One may still move its list.
  if (target && ((last && last->thing.IsAnother(*target)) || IsUnseen(event))) {
    event.dragged = Events::Find<DragHandler>(target->parent());
    if (event.dragged) Events::Send<DragReadyHandler>(event.dragged.Get(), &DragReadyHandler::OnDragReady, event);
    return;
  }
  event.clickable = target;
  if (target) held.clicks = PressedThing::Of(*target);
  const bool keeps = over && over->Above<KeepsSelection>();
  if (!keeps && Events::Find<SelectHandler>(over) != system.selected()) {
    system.Select(nullptr);
    FindAgain(event);
    over = event.over();
  }

  const auto isLast = [&](Node* thing) { return thing && (last->thing.Is(thing) || last->thing.IsNow(*thing)); };
  const bool again =
      last && last == clicked_->data() && Clock::RealTime() - last->time < ClickPause && isLast(event.clickable.Get());
  event.clicks = again ? last->clicks + 1 : 1;
  event.pressedAt = Clock::RealTime();
  event.pressed = Events::Find<DownHandler>(over);
  if (event.pressed) {
    Events::Send<DownHandler>(event.pressed.Get(), &DownHandler::OnPointerDown, event);
  } else {
    event.pressed = event.clickable;
  }
  if (!held_->contains(event.id)) return;  // its window has closed
  event.dragged = Events::Find<DragHandler>(over);
  if (event.dragged) Events::Send<DragReadyHandler>(event.dragged.Get(), &DragReadyHandler::OnDragReady, event);
}

void PointerModule::Drag(PointerEvent& event) {
  if (!event.dragged || event.delta == Vector2{}) return;
  // Only fingers move a list by what lies on it. Mice and hands have a wheel or a stick, and slip further.
  const bool endsPress = event.pressed && event.pressed != event.dragged;
  if (!event.dragging) {
    const float most = endsPress && event.kind != PointerEvent::Touch ? 2 : 1;
    if (event.useThreshold && Slid(event) < most) return;
    event.dragging = true;
    if (event.kind == PointerEvent::Touch) tapped_->reset();  // what it moves doesn't come up by itself
    Events::Send<DragBeginHandler>(event.dragged.Get(), &DragBeginHandler::OnDragBegin, event);
  }
  // A press on one thing that becomes the drag of another is no click.
  if (event.pressed != event.dragged) {
    Ref<Node> pressed = std::exchange(event.pressed, nullptr);
    event.clickable = nullptr;
    if (const auto held = held_->find(event.id); held != held_->end()) held->second.clicks.reset();
    Events::Send<UpHandler>(pressed.Get(), &UpHandler::OnPointerUp, event);
  }
  Events::Send<DragHandler>(event.dragged.Get(), &DragHandler::OnDrag, event);
}

// A finger on a small button may have slipped over its edge. It still means it, unless something has come between.
bool PointerModule::IsClick(const PointerEvent& event) const {
  if (!event.clickable) return false;
  if (Events::Find<ClickHandler>(event.over()) == event.clickable.Get()) return true;
  if (Slid(event) >= 1 || !event.clickable->shown()) return false;
  const Canvas *on = Canvas::Of(*event.clickable), *over = event.over() ? Canvas::Of(*event.over()) : nullptr;
  return !over || (on && &on->Root() == &over->Root());
}

void PointerModule::Release(PointerEvent& event) {
  CoverRoom(event);
  const Ref<Node> wanted = event.clickable;
  Events::Send<UpHandler>(event.pressed.Get(), &UpHandler::OnPointerUp, event);
  const bool refused = wanted && !event.clickable;  // by who heard of its end
  if (!refused) FindAgain(event);
  const bool clicks = IsClick(event);
  held_->erase(event.id);
  // A control that takes both hears of the click while the event still says that it was dragged.
  if (clicks) {
    std::erase_if(*clicked_, [](const Clicked& one) { return Clock::RealTime() - one.time >= Unseen; });
    clicked_->insert(clicked_->begin(), {NumberOf(event), PressedThing::Of(*event.clickable), event.pressPosition,
                                         event.pressedAt, event.clicks});
    Events::Send<ClickHandler>(event.clickable.Get(), &ClickHandler::OnPointerClick, event);
  } else {
    event.clickable = nullptr;
  }
  if (event.dragged && event.dragging) {
    Events::Send<DropHandler>(Events::Find<DropHandler>(event.over()), &DropHandler::OnDrop, event);
    Events::Send<DragEndHandler>(event.dragged.Get(), &DragEndHandler::OnDragEnd, event);
  }
  event.pressed = event.dragged = nullptr;
  event.dragging = false;
}

void PointerModule::Cancel(PointerEvent& event) {
  Ref<Node> pressed = std::exchange(event.pressed, nullptr), dragged = std::exchange(event.dragged, nullptr);
  event.clickable = nullptr;
  held_->erase(event.id);
  Events::Send<UpHandler>(pressed.Get(), &UpHandler::OnPointerUp, event);
  if (event.dragging) Events::Send<DragEndHandler>(dragged.Get(), &DragEndHandler::OnDragEnd, event);
  event.dragging = false;
}

// What is dragged goes back to where it began.
bool PointerModule::CancelDrags() {
  bool any = false;
  for (const auto& [id, kept] : std::map(*pointers_)) {
    Own<PointerEvent> event = kept;
    const Ref<Node> dragged = event->dragged;
    if (!event->dragging || !dragged || !Events::Handles<DragCancelHandler>(*dragged)) continue;
    any = true;
    event->dragging = false;
    Events::Send<DragCancelHandler>(dragged.Get(), &DragCancelHandler::OnDragCancel, *event);
    Cancel(*event);
  }
  return any;
}

void PointerModule::Scroll(PointerEvent& event, Vector2 notches) {
  event.scroll = notches;
  Events::Send<ScrollHandler>(Events::Find<ScrollHandler>(event.over()), &ScrollHandler::OnPointerScroll, event);
  event.scroll = {};
}
