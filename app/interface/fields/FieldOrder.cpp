/*
 * Moves the typing focus on Tab and presses a form's button on Enter. A form keeps a list of its
 * usable fields, gathers it again when it no longer fits, and steps through it in a ring. For
 * fields outside an active form, one component in the kept scene looks up the neighbour under the
 * same canvas at each press and scrolls it into view. Both read the same key press, so the second
 * gives way wherever a form is in charge.
 */
#include <algorithm>
#include <cmath>

#include "app/interface/fields/QueltField.h"
#include "app/interface/fields/QueltTagField.h"
#include "app/interface/kit/DeviceManager.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/EventSystem.h"
#include "engine/scene/Scene.h"

// How the keyboard moves from field to field: within a form that says so, or else through the whole screen.

namespace Quelt::UI {

namespace {

bool EnterPressed() { return Keyboard::WentDown(Key::Enter) || Keyboard::WentDown(Key::PadEnter); }

TextField* Selected() {
  Node* node = EventSystem::Selected();
  return node ? node->Get<TextField>() : nullptr;
}

}  // namespace

// ---- a form

void QueltFormNavigation::OnEnable() {
  Collect();
  focusSoon_ = focusFirstField && !DeviceManager::IsHeadset();  // the fields themselves are not awake yet
}

void QueltFormNavigation::Collect() {
  fields_.clear();
  for (TextField* field : node().AllBelow<TextField>(false)) {
    if (field->interactable() && !field->readOnly) fields_.push_back(field);
  }
}

// The list is out of date if it is empty, if one of its fields is gone, or if the selected field
// is missing from it, as after a field was added while the form was open.
bool QueltFormNavigation::Stale() const {
  TextField* selected = Selected();
  auto is = [&](const Ref<TextField>& field) { return field == selected; };
  return fields_.empty() || std::any_of(fields_.begin(), fields_.end(), [](const auto& field) { return !field; }) ||
         (selected && std::none_of(fields_.begin(), fields_.end(), is));
}

void QueltFormNavigation::FocusFirstEmpty() {
  for (const auto& field : fields_) {
    if (field && field->text().empty()) return Focus(field.Get());
  }
  // With no empty field left, the first one gets the focus.
  if (!fields_.empty()) Focus(fields_.front().Get());
}

void QueltFormNavigation::Focus(Control* control) {
  if (!control) return;
  if (EventSystem::Current()) EventSystem::Current()->Select(&control->node());
  if (auto* field = As<TextField>(*control)) {
    field->StartTyping();
    field->SetCaret(SIZE_MAX);
  }
}

void QueltFormNavigation::Step(int direction) {
  auto found = std::find_if(fields_.begin(), fields_.end(), [](const auto& field) { return field == Selected(); });
  auto count = static_cast<int>(fields_.size()), index = static_cast<int>(found - fields_.begin());
  if (count == 0) return;
  // From outside the list, Tab enters at the first field and Shift+Tab at the last. Inside, count
  // is added so that the remainder stays positive: with 3 fields, back from 0 gives (0 - 1 + 3) %
  // 3 = 2.
  if (found == fields_.end()) index = direction < 1 ? count - 1 : 0;
  else index = (index + direction + count) % count;
  Focus(fields_[static_cast<size_t>(index)].Get());
}

void QueltFormNavigation::Submit() {
  if (!submitButton || !submitButton->interactable()) return;
  // The selection is cleared before the listeners of the button run.
  if (EventSystem::Current()) EventSystem::Current()->Select(nullptr);
  submitButton->clicked();
}

void QueltFormNavigation::OnFrame() {
  // Done in the first frame after enabling, and just once, since exchange clears the wish.
  if (std::exchange(focusSoon_, false)) FocusFirstEmpty();
  bool tab = Keyboard::WentDown(Key::Tab), enter = EnterPressed();
  if (!tab && !enter) return;
  if (Stale()) Collect();
  if (fields_.empty()) return;
  if (tab) Step(Keyboard::Shift() ? -1 : 1);
  if (enter && !QueltTagField::ClaimsEnter()) Submit();
}

// ---- the whole screen

void QueltTabKey::Install() {
  // Looked up by name first, so a second call adds nothing.
  if (!Scenes::Kept().Find("QueltTabKey")) Scenes::Kept().Add("QueltTabKey").Add<QueltTabKey>();
}

void QueltTabKey::OnFrame() {
  if (!Keyboard::WentDown(Key::Tab)) return;
  TextField* field = Selected();
  if (!field || !field->typing()) return;
  // Comes before the question about the form, so that it also happens where the form moves the
  // focus.
  QueltFieldCare::RefuseTab(field);
  auto* form = field->node().Above<QueltFormNavigation>();
  // An active form handles this press itself; going on would move the focus twice.
  if (form && form->ActiveAndEnabled()) return;
  TextField* next = Next(*field, Keyboard::Shift() ? -1 : 1);
  if (next && next != field) Focus(*next);
}

bool QueltTabKey::Usable(const TextField* field) {
  if (!field || !field->ActiveAndEnabled() || !field->interactable() || field->readOnly) return false;
  Box* box = field->node().Get<Box>();
  // A field folded to less than one unit is passed over, though it is still active.
  if (box && (box->width() < 1 || box->height() < 1)) return false;
  for (const Node* node = &field->node(); node; node = node->parent()) {
    if (node->name == "Dropdown List" || node->name == "Template") return false;
  }
  return true;
}

TextField* QueltTabKey::Next(TextField& from, int direction) {
  Canvas* canvas = Canvas::Of(from.node());
  Node* root = canvas ? &canvas->Root().node() : &from.node();
  while (!canvas && root->parent()) root = root->parent();
  std::vector<TextField*> fields = root->AllBelow<TextField>(false);
  // The starting field stays in the list even if it is not usable itself, because its place is
  // where the step begins.
  std::erase_if(fields, [&](TextField* field) { return field != &from && !Usable(field); });
  auto found = std::find(fields.begin(), fields.end(), &from);
  if (found == fields.end() || fields.size() < 2) return nullptr;
  auto count = static_cast<int>(fields.size()), at = static_cast<int>(found - fields.begin());
  return fields[static_cast<size_t>((at + direction + count) % count)];
}

void QueltTabKey::Focus(TextField& field) {
  field.StartTyping();
  ScrollIntoView(field.node().Get<Box>(), 16);
}

// Goes through the scroll views from the innermost outwards. The corners are read again for each,
// as moving an inner list moves the target too.
void QueltTabKey::ScrollIntoView(Box* target, float margin) {
  if (!target || !target->node().parent()) return;
  for (auto* list = target->node().parent()->Above<ScrollView>(); list;
       list = list->node().parent() ? list->node().parent()->Above<ScrollView>() : nullptr) {
    Box *view = list->viewport(), *content = list->content();
    if (!list->ActiveAndEnabled() || !list->vertical || !view || !content || content->height() <= view->height() + 0.5f) continue;
    Matrix4 toView = view->node().world().Inverse();
    auto corners = target->Corners();
    float low = toView.Point(corners[0]).y, high = toView.Point(corners[2]).y;
    float top = view->rect().top() - margin, bottom = view->rect().y + margin, shift = 0;
    // A target that is taller than the room between the margins is aligned at its top. Otherwise
    // it moves just far enough: in a view from 0 to 200 with a margin of 16, a low edge at -30
    // gives a shift of -46, and the content goes up by 46.
    if (high > top || high - low > top - bottom) shift = high - top;
    else if (low < bottom) shift = low - bottom;
    if (std::abs(shift) < 0.5f) continue;
    list->Stop();
    content->SetAnchoredPosition(content->anchoredPosition() - Vector2{0, shift});
  }
}

}  // namespace Quelt::UI
