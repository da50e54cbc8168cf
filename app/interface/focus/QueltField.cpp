/*
 * Keeps a field's edge and error words in step with its state. Typing, edits and theme changes are
 * heard from OnEnable until OnDisable, and lead to Repaint, which picks the colour. The error flag
 * is kept apart from the words, so a field without an error label still shows its error by the
 * edge. The helpers after it work on other controls too: they bring back a caret, keep tabs out,
 * hand a finger's drag to the list around and colour a separate edge.
 */
#include "app/interface/focus/QueltField.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/canvas/LayoutGroup.h"

namespace Quelt::UI {

namespace {
constexpr std::string_view FootLine = "FootLine";  // the line on which words stand in lists, for fingers
}  // namespace

void QueltField::SetValue(std::string_view value) {
  if (input) input->SetText(value);
}

void QueltField::SetErrorText(std::string_view message) {
  if (!errorLabel) return;
  // Moved before they are switched on. Clearing needs no move, since the words stay below the row
  // once they are there.
  if (!message.empty()) StandBelowRow();
  errorLabel->SetText(message);
  errorLabel->node().SetActive(!message.empty());
}

// A row has one height. What is wrong with a field in it stands below it, where that field begins.
void QueltField::StandBelowRow() {
  Node *row = node().parent(), *column = row ? row->parent() : nullptr;
  if (!column || !row->Get<RowLayout>() || !column->Get<ColumnLayout>()) return;
  const LayoutSize* size = row->Get<LayoutSize>();
  // A preferred height below zero means that none is set, so the words can stay inside the field.
  if (!size || size->height().preferred < 0) return;
  Node& words = errorLabel->node();
  // Done for the first error only; later ones just renew the margin. If two fields of a row fail
  // in turn, the words of the second land directly below the row, above those of the first.
  if (words.parent() == &node()) {
    words.SetParent(column, Keep::Local);
    words.SetIndex(row->index() + 1);
  }
  // The field's left corner in the row's own space, less the row's left edge: a corner at -170 in
  // a row that starts at -200 gives a margin of 30.
  const float left = row->world().Inverse().Point(node().Get<Box>()->Corners()[0]).x - row->Get<Box>()->rect().x;
  errorLabel->SetMargins({.left = left});
}

void QueltField::OnDestroy() {
  // Words that were moved into the column no longer go with this node, and would stay behind.
  if (errorLabel && errorLabel->node().parent() != &node()) Destroy(errorLabel->node());
}

void QueltField::Refuse(const TextField& input, std::string_view why) {
  if (auto* field = input.node().Above<QueltField>()) field->ShowError(why);
}

void QueltField::ShowError(std::string_view message) {
  hasError_ = true;
  SetErrorText(message);
  Repaint();
}

void QueltField::ShowErrorKey(std::string_view key) { ShowError(QueltLoc::Get(key)); }

void QueltField::ClearError() {
  // Each edit may come here, so without an error nothing is painted.
  if (!std::exchange(hasError_, false)) return;
  SetErrorText("");
  Repaint();
}

void QueltField::Focus() {
  if (input) input->StartTyping();
}

void QueltField::Repaint(bool focused) {
  const QueltTheme* theme = QueltPaper::ThemeAt(node());
  if (!theme || !outline) return;
  const auto& palette = theme->palette;
  const bool rests = isPlain_ && !(input && input->hovered());
  // An error outranks typing, and typing outranks rest. The foot line below is shown exactly when
  // the edge has alpha 0.
  outline->SetColor(hasError_ ? palette.danger
                    : focused ? palette.accent
                    : rests   ? palette.border.WithAlpha(0)
                              : palette.border);
  if (Node* line = isPlain_ ? outline->node().parent()->Child(FootLine) : nullptr)
    line->SetActive(rests && !hasError_ && !focused);
}

void QueltField::ShowEdgeOnlyInUse() {
  isPlain_ = true;
  Node* box = outline ? outline->node().parent() : nullptr;
  // The search for an existing line keeps a second call from adding another.
  if (DeviceManager::IsMobile() && box && !box->Child(FootLine)) {  // without a pointer, nobody would find it
    Image& line = QueltUIFactory::Divider(*box, std::string(FootLine));
    line.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetSizeDelta({0, 2}).SetAnchoredPosition({});
    QueltUIFactory::Size(line).SetIgnored(true);
  }
  if (input) input->restated.Listen(Action<>(this, [this] { Repaint(); }));
  Repaint();
}

void QueltField::HearEdit(const std::string&) {
  if (clearErrorOnEdit) ClearError();
}

void QueltField::OnEnable() {
  if (input) {
    input->selected.Listen(this, &QueltField::HearSelect);
    input->deselected.Listen(this, &QueltField::HearDeselect);
    input->changed.Listen(this, &QueltField::HearEdit);
  }
  QueltThemes::Changed().Listen(Action<>(this, [this] { Repaint(); }));
  Repaint();
}

void QueltField::OnDisable() {
  if (input) {
    input->selected.Stop(this);
    input->deselected.Stop(this);
    input->changed.Stop(this);
  }
  QueltThemes::Changed().Stop(this);
}

// ---- care

bool QueltFieldCare::HasCaret(const TextField* field) {
  // Where it can't be told, the answer is yes, so that Ready leaves such a field alone.
  if (!field || !field->label() || !field->label()->node().parent()) return true;
  return field->label()->node().parent()->Below<TextCaret>();
}

void QueltFieldCare::Ready(TextField* field) {
  if (!field) return;
  // An alpha of 0.2 becomes 0.4, while 0.3 or more stays as it was chosen.
  if (field->selectionColor.a < 0.3f) field->selectionColor.a = 0.4f;
  if (!field->ActiveAndEnabled() || field->typing() || HasCaret(field)) return;
  // Off and on again makes the field set itself up anew, which is to bring the caret. A field that
  // is being typed in was spared above, since this would interrupt it.
  field->SetEnabled(false);
  field->SetEnabled(true);
}

void QueltFieldCare::RefuseTab(TextField* field) {
  using Content = TextField::Content;
  // A check that is already there is kept, so a second call changes nothing.
  if (!field || field->check || field->content() == Content::Integer || field->content() == Content::Decimal) return;
  field->check = {field, [](const std::string&, size_t, char32_t& typed) {
                    if (typed == '\t') typed = 0;
                  }};
}

void QueltFieldDragPass::On(Component* control) {
  if (control) control->node().Need<QueltFieldDragPass>();
}

ScrollView* QueltFieldDragPass::List() {
  // Starts at the parent, so that a scroll view on this very node is not taken for the list around
  // it.
  if (!list_ && node().parent()) list_ = Ref<ScrollView>(node().parent()->Above<ScrollView>());
  return list_.Get();
}

void QueltFieldDragPass::OnDragReady(PointerEvent& event) {
  if (event.kind == PointerEvent::Touch && List()) List()->OnDragReady(event);
}
void QueltFieldDragPass::OnDragBegin(PointerEvent& event) {
  // Settled once for the whole drag: one that began with a mouse, or while the list was off, is
  // not handed over halfway.
  passing_ = event.kind == PointerEvent::Touch && List() && List()->ActiveAndEnabled();
  if (passing_) List()->OnDragBegin(event);
}
void QueltFieldDragPass::OnDrag(PointerEvent& event) {
  if (passing_ && List()) List()->OnDrag(event);
}
void QueltFieldDragPass::OnDragEnd(PointerEvent& event) {
  if (std::exchange(passing_, false) && List()) List()->OnDragEnd(event);
}

void QueltFieldFocus::OnLateFrame() {
  // Until both are set it does not rest, so they may be assigned after the component was added.
  if (!field || !edge) return;
  field->selected.Listen(this, &QueltFieldFocus::Hear);
  field->deselected.Listen(this, &QueltFieldFocus::Hear);
  // From here on it waits for Hear to wake it, so the listeners have to be in place by now.
  Rest();
  if (const QueltTheme* theme = QueltPaper::ThemeAt(node()))
    edge->SetColor(field->typing() ? theme->palette.accent : theme->palette.border);
}

}  // namespace Quelt::UI
