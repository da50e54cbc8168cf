#include "app/interface/focus/QueltTabKey.h"

#include <cmath>

#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {

using Stops = std::vector<Node*>;

// Lists without anything to press are stops themselves, so that the keys can scroll them.
void Collect(Node& node, Stops& stops) {
  if (!node.active() || node.name == "Dropdown List" || node.name == "Template") return;
  size_t before = stops.size();
  if (QueltTabKey::Usable(node.Get<Control>())) stops.push_back(&node);
  for (Node* child : node.children()) Collect(*child, stops);
  auto* list = stops.size() == before ? node.Get<ScrollView>() : nullptr;
  if (list && list->ActiveAndEnabled() && list->Overflow() != Vector2{}) stops.push_back(&node);
}

Stops All() {
  Stops stops;
  if (auto* holder = QueltHoldsFocus::Current()) {
    Collect(holder->node(), stops);
    return stops;
  }
  for (Canvas* canvas : Canvas::Sorted()) {
    if (canvas->isRoot() && canvas->kind() != Canvas::Kind::World) Collect(canvas->node(), stops);
  }
  return stops;
}

Vector3 MiddleOf(const Node& node) {
  Vector2 middle = node.Get<Box>()->rect().center();
  return node.world().Point({middle.x, middle.y, 0});
}

// Keys can't reach a control that lies under something, just as the pointer can't. A list is scrolled to reach its own
// controls.
bool Covered(Node& stop) {
  const Node* within = &stop;
  for (Node* seen = &stop; seen;) {  // the control, then the lists in which it lies
    Vector3 place = MiddleOf(*seen);
    if (const View* view = QueltScreen::CameraFor(seen->Get<Box>())) place = view->ToScreen(place);
    Hit hit = Hits::First({place.x, place.y});
    if (hit && hit.node->IsBelow(*seen)) return false;
    auto* list = within->parent() ? within->parent()->Above<ScrollView>() : nullptr;
    within = list ? &list->node() : nullptr;
    seen = list ? &list->viewport()->node() : nullptr;
  }
  return true;
}

// Such as the cross that takes a line out of a list.
bool IsIconBeside(const Node& field, const Node& stop) {
  const Vector2 size = stop.Get<Box>()->size();
  if (!stop.Get<Button>() || size.x > size.y + 1 || stop.IsBelow(field)) return false;
  const auto corners = field.Get<Box>()->Corners();
  const float middle = MiddleOf(stop).y;
  return middle > corners[0].y && middle < corners[2].y;
}

bool Typing(const Node* node) {
  auto* field = node ? node->Get<TextField>() : nullptr;
  return field && field->typing();
}

}  // namespace

void QueltTabKey::Install() {
  if (!Scenes::Kept().Find("QueltTabKey")) Scenes::Kept().Add("QueltTabKey").Add<QueltTabKey>();
}

bool QueltTabKey::Usable(const Control* control) {
  if (!control || !control->forKeys || !control->Usable()) return false;
  auto* field = control->node().Get<TextField>();
  Box* box = control->node().Get<Box>();
  return !(field && field->readOnly) && box && box->width() >= 1 && box->height() >= 1;
}

// The focused control may be hidden by now, with its whole view: then the focus goes to the view in its place.
Node* QueltTabKey::Next(const Node* from, int direction) {
  Layout::Update();  // what was shown just now has no place yet
  Stops stops = All();
  if (from && !from->shown() && !stops.empty()) {
    auto distance = [&](const Node* stop) { return (MiddleOf(*stop) - MiddleOf(*from)).Length(); };
    Node* nearest = *std::ranges::min_element(stops, {}, distance);
    if (!Covered(*nearest)) return nearest;
  }
  auto found = std::find(stops.begin(), stops.end(), from);
  auto count = static_cast<int>(stops.size());
  int at = found != stops.end() ? static_cast<int>(found - stops.begin()) : direction > 0 ? -1 : 0;
  // Whoever writes a list goes on below: the space after the next word would press what stands beside this one.
  const bool writing = direction > 0 && from && from->Get<TextField>();
  Node* passed = nullptr;
  for (int step = 1; step <= count; ++step) {
    Node* next = stops[static_cast<size_t>((at + direction * step + 2 * count) % count)];
    if (next == from || Covered(*next)) continue;
    if (!writing || !IsIconBeside(*from, *next)) return next;
    if (!passed) passed = next;
  }
  return passed;
}

void QueltTabKey::Focus(Node& node) {
  if (EventSystem::Current()) EventSystem::Current()->Select(&node);
  if (auto* field = node.Get<TextField>()) {
    field->StartTyping();
    if (field->hidden()) field->SelectAll();  // nobody corrects what they can't see
  }
  ScrollIntoView(node.Get<Box>(), 16);
}

// To the nearest one that way, among those that belong together.
void QueltTabKey::Turn(Node& from, Vector2 way) {
  Stops group;
  for (Node* around = from.parent(); around && group.empty(); around = around->parent()) {
    Collect(*around, group);
    std::erase_if(group, [&](Node* stop) { return stop->IsBelow(from) || from.IsBelow(*stop); });
  }
  Node* nearest = nullptr;
  float least = std::numeric_limits<float>::max();
  for (Node* stop : group) {
    Vector3 offset = MiddleOf(*stop) - MiddleOf(from);
    float along = offset.x * way.x + offset.y * way.y, beside = std::abs(offset.x * way.y - offset.y * way.x);
    if (along < 1 || along + 2 * beside >= least) continue;
    least = along + 2 * beside;
    nearest = stop;
  }
  if (nearest) Focus(*nearest);
}

void QueltTabKey::OnFrame() {
  Node* selected = EventSystem::Selected();
  if (selected) {
    last_ = Ref<Node>(selected);
  } else if (QueltScreen::PointerPressedThisFrame()) {
    Hit hit = Hits::First(QueltScreen::PointerPosition());
    auto* pressed = hit ? hit.node->Above<Control>() : nullptr;
    last_ = pressed ? Ref<Node>(pressed->node()) : nullptr;
  }
  if (DeviceManager::IsHeadset() || Keyboard::Control() || Keyboard::Alt() || Keyboard::Meta()) return;
  if (Keyboard::Struck(Key::Tab)) {
    if (selected) QueltFieldCare::RefuseTab(selected->Get<TextField>());
    if (Node* next = Next(last_.Get(), Keyboard::Shift() ? -1 : 1)) Focus(*next);
    return;
  }
  if (!selected || Typing(selected)) return;
  for (auto [key, way] :
       {std::pair{Key::Left, Vector2{-1, 0}}, {Key::Right, {1, 0}}, {Key::Up, {0, 1}}, {Key::Down, {0, -1}}}) {
    if (Keyboard::Struck(key)) return Turn(*selected, way);
  }
  if (Keyboard::WentDown(Key::Escape)) EventSystem::Current()->Select(nullptr);
}

// Lists may lie in lists.
void QueltTabKey::ScrollIntoView(Box* target, float margin) {
  for (const Node* within = target ? target->node().parent() : nullptr; within;) {
    auto* list = within->Above<ScrollView>();
    if (list && list->ActiveAndEnabled()) list->Show(*target, margin);
    within = list ? list->node().parent() : nullptr;
  }
}

}  // namespace Quelt::UI
