#include "engine/interface/canvas/PointerModule.h"

#include <algorithm>

#include "base/PerRun.h"
#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/KeepsSelection.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/interface/canvas/WordsOf.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace {
constexpr double ClickPause = 0.3;  // seconds; later ones begin a new row of clicks

// Tells apart buttons that look alike, such as "Delete" in each row of a list: by all words of their row. A button that
// has no such neighbours is known by its own words.
struct Row {
  int above = 0;                                 // the thing: so many steps below
  std::vector<std::optional<std::string>> says;  // nothing where somebody is typing

  static Row Of(const Node& thing) {
    Row row;
    const Canvas* canvas = Canvas::Of(thing);
    int above = 0;
    for (const Node* at = &thing; canvas && at != &canvas->Root().node(); at = at->parent(), ++above) {
      const auto isLike = [&](const Node* beside) { return beside != at && Holds(*beside, thing); };
      if (!std::ranges::any_of(at->parent()->children(), isLike)) continue;
      row.above = above;
      break;
    }
    row.Read(thing);
    return row;
  }
  void Read(const Node& thing) {
    const Node *row = &thing, *writes = EventSystem::Selected();
    for (int i = 0; i < above && row->parent(); ++i) row = row->parent();
    says.clear();
    for (const Visual* one : row->AllBelow<Visual>(false)) {
      std::string read = wordsOf ? wordsOf(one->node()) : std::string();
      if (read.empty()) continue;
      const bool changes = writes && one->node().IsBelow(*writes);
      says.push_back(changes ? std::nullopt : std::optional(std::move(read)));
    }
  }
  bool Says(const Row& other) const {
    return std::ranges::equal(says, other.says, [](const auto& a, const auto& b) { return !a || !b || *a == *b; });
  }

 private:
  static bool Holds(const Node& node, const Node& thing) {
    if (!node.active()) return false;
    const Box *box = node.name == thing.name ? node.Get<Box>() : nullptr, *its = thing.Get<Box>();
    return (box && its && box->size() == its->size()) ||
           std::ranges::any_of(node.children(), [&](const Node* child) { return Holds(*child, thing); });
  }
};
PerRun<std::map<std::pair<const PointerModule*, int>, Row>> pressedRows;  // by pointer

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

}  // namespace

PointerModule::Look PointerModule::Look::Of(const Node& node) {
  const Box* box = node.Get<Box>();
  if (!box) return {.name = node.name};
  const Canvas* canvas = Canvas::Of(node);
  const Vector3 place = canvas ? canvas->node().world().Inverse().Point(node.position()) : node.position();
  return {.name = node.name, .size = box->size(), .place = {place.x, place.y}};
}

// Its neighbours are at least its own size away.
bool PointerModule::Look::LiesAt(const Look& other) const {
  const Vector2 away = place - other.place;
  return std::abs(away.x) * 2 < size.x && std::abs(away.y) * 2 < size.y;
}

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
  for (int button = 0; button < 3 && mouse; ++button) {
    Own<PointerEvent> event(&Need(-1 - button, PointerEvent::Mouse, static_cast<PointerEvent::Button>(button)));
    Move(system, *event, position, hit);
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
  for (size_t i = 0; i < Fingers::All().size(); ++i) {
    Finger finger = Fingers::All()[i];
    if (finger.began && Pointer(finger.id)) Forget(finger.id);
    Own<PointerEvent> event(&Need(finger.id, PointerEvent::Touch));
    if (finger.began) {  // it may have come far since, in a slow frame
      event->position = finger.start;
      Move(system, *event, finger.start, Touched(finger.start));
      Press(system, *event);
    }
    if (!finger.began || finger.position != finger.start)
      Move(system, *event, finger.position, Touched(finger.position));
    if (!finger.ended) continue;
    Release(*event);
    event->hit = {};
    Enter(*event);
    Forget(finger.id);
  }
}

// ---- one pointer

void PointerModule::Move(EventSystem& system, PointerEvent& event, Vector2 position, Hit hit) {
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
  Drag(system, event);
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

bool PointerModule::Appeared(const EventSystem& system, const PointerEvent& event, const Node* target) const {
  auto found = clicked_->find(event.id);
  if (!target || found == clicked_->end() || target == event.clickable.Get()) return false;
  const Clicked& last = found->second;
  if (Clock::RealTime() - last.time >= ClickPause || (event.position - last.at).Length() >= system.dragThreshold)
    return false;
  // A button that was made anew in its place is still the same one.
  return !Look::Of(*target).IsLike(last.thing);
}

// The pressed button is gone, perhaps because the press ended the typing in a field and its page was built anew. The
// click goes to the new button in its place, but not to a neighbour in a list that has moved.
void PointerModule::FindAgain(PointerEvent& event) {
  const auto held = held_->find(event.id);
  if (held == held_->end() || !held->second.clicks || (event.clickable && event.clickable->shown())) return;
  Layout::Update();
  Hit hit = event.ray ? Hits::FirstAlong(*event.ray) : Hits::First(event.position);
  Node* there = Events::Find<ClickHandler>(hit.node.Get());
  if (!there) return;
  const Look look = Look::Of(*there);
  if (!look.IsLike(*held->second.clicks) || !look.LiesAt(*held->second.clicks)) return;
  Row row = Row::Of(*there);
  const Row& before = (*pressedRows)[{this, event.id}];
  if (row.above != before.above) {  // there were more of them, or fewer
    row.above = std::max(row.above, before.above);
    row.Read(*there);
  }
  if (!row.Says(before)) return;
  event.clickable = there;
  event.hit = std::move(hit);
}

void PointerModule::Press(EventSystem& system, PointerEvent& event) {
  Node* over = event.over();
  if (Appeared(system, event, Events::Find<ClickHandler>(over))) {
    event.pressed = event.clickable = event.dragged = nullptr;
    event.pressHit = event.hit;
    return;
  }
  bool near = (event.position - std::exchange(event.pressPosition, event.position)).Length() < system.dragThreshold;
  event.pressHit = event.hit;
  event.delta = {};
  event.dragging = false;
  event.useThreshold = true;
  const Ref<Node> last = event.clickable;
  event.clickable = Events::Find<ClickHandler>(over);
  Held& held = (*held_)[event.id] = {.node = over};
  if (event.clickable) {
    held.clicks = Look::Of(*event.clickable);
    (*pressedRows)[{this, event.id}] = Row::Of(*event.clickable);
  }
  const bool keeps = over && over->Above<KeepsSelection>();
  if (!keeps && Events::Find<SelectHandler>(over) != system.selected()) {
    system.Select(nullptr);
    FindAgain(event);
    over = event.over();
  }

  bool again = near && last && last == event.clickable && Clock::RealTime() - event.pressedAt < ClickPause;
  event.clicks = again ? event.clicks + 1 : 1;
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

void PointerModule::Drag(EventSystem& system, PointerEvent& event) {
  if (!event.dragged || event.delta == Vector2{}) return;
  if (!event.dragging) {
    float moved = (event.position - event.pressPosition).Length();
    float least = system.dragThreshold * (event.kind == PointerEvent::Tracked ? 2.0f : 1.0f);  // hands are less steady
    if (event.useThreshold && moved < least) return;
    event.dragging = true;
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

void PointerModule::Release(PointerEvent& event) {
  Events::Send<UpHandler>(event.pressed.Get(), &UpHandler::OnPointerUp, event);
  FindAgain(event);
  held_->erase(event.id);
  Node* over = event.over();
  // A control that takes both hears of the click while the event still says that it was dragged.
  if (event.clickable && Events::Find<ClickHandler>(over) == event.clickable.Get()) {
    (*clicked_)[event.id] = {Look::Of(*event.clickable), event.pressPosition, event.pressedAt};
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

void PointerModule::Scroll(PointerEvent& event, Vector2 notches) {
  event.scroll = notches;
  Events::Send<ScrollHandler>(Events::Find<ScrollHandler>(event.over()), &ScrollHandler::OnPointerScroll, event);
  event.scroll = {};
}
