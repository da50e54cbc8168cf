/*
 * Makes variables for the open page or the scene, changes their first value and deletes them. As a
 * dialog it adds a kind, a value field and a true/false dropdown to the name, and ChooseKind shows
 * whichever of the two inputs suits the kind before Create stores the result. AskFirstValue and
 * AskToDelete work on an existing variable without that dialog. They check Workspace::MayEdit()
 * right before writing, and record undo steps that find the variable again by scope and key.
 */
#include "app/blocks/workspace/names/VariableCreatorPanel.h"

#include "app/blocks/pages/PageVariables.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/HoldBanner.h"
#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/questions/QueltPrompt.h"
#include "base/Text.h"

using Quelt::Creator::CreatorUI;
using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Whole numbers are decimal ones that happen to be whole.
constexpr std::pair<VariableType, const char*> Kinds[]{{VariableType::Float, "flow.variable.kind.float"},
                                                       {VariableType::Bool, "flow.variable.kind.bool"},
                                                       {VariableType::String, "flow.variable.kind.string"}};

// Blocks that use it find it by its name.
void RecordDeletion(bool ofScene, const Variable& variable) {
  // Copies all that is needed to make the variable again, because the variable itself is gone when
  // this runs.
  const Action<> back([ofScene, key = variable.Key, type = variable.Type, value = variable.DeclaredDefault] {
    // If a variable with this key has been made in the meantime, undoing leaves that one alone.
    if (!PageVariables::Table(ofScene).GetVariableByKey(key)) PageVariables::Create(ofScene, key, type, value);
  });
  UndoRedoManager::Instance().Record(back,
                                     Action<>([ofScene, key = variable.Key] { PageVariables::Delete(ofScene, key); }));
}

}  // namespace

void VariableCreatorPanel::Open(bool ofScene) {
  auto panel = Make<VariableCreatorPanel>();
  panel->ofScene_ = ofScene;
  NameDialog::Open(panel, "VariableCreatorPanel", ofScene ? "flow.newSceneVariable" : "flow.newVariable",
                   ofScene ? "flow.newSceneVariable.line" : "flow.newVariable.line");
}

void VariableCreatorPanel::Fill(Node& body) {
  std::vector<std::string> kinds;
  for (const auto& [type, key] : Kinds) kinds.push_back(QueltLoc::Get(key));
  // Both dropdowns start at option 0, which means a number for the kind and false for the truth.
  auto choice = [&](std::string name, std::string_view labelKey, const std::vector<std::string>& options,
                    const Action<int>& changed) -> DropDown& {
    Box& column = CreatorUI::Column(body, std::move(name), 6);
    Quelt::Creator::FieldName(column, labelKey);
    return CreatorUI::Dropdown(column, options, 0, changed);
  };
  choice("Kind", "flow.variable.kind", kinds, {this, &VariableCreatorPanel::ChooseKind});
  QueltFieldRefs value = Field(body, "Value", "flow.variable.value");
  value_ = value.field;
  value.input.submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { Submit(); }));
  // The order matters: Create takes index 1 for true.
  truth_ =
      choice("Truth", "flow.variable.value", {QueltLoc::Get("flow.bool.false"), QueltLoc::Get("flow.bool.true")}, {});
  // Brings the inputs in line with the dropdown's first kind. It must come last, since ChooseKind
  // uses both value_ and truth_.
  ChooseKind(0);
}

void VariableCreatorPanel::ChooseKind(int index) {
  // The index counts in Kinds, from which Fill built the options in the same order.
  kind_ = Kinds[index].first;
  bool truth = kind_ == VariableType::Bool, number = kind_ == VariableType::Float;
  value_->node().SetActive(!truth);
  // The parent is the column that also holds the label, so the label goes with the dropdown.
  truth_->node().parent()->SetActive(truth);
  value_->input->SetContent(number ? TextField::Content::Decimal : TextField::Content::Standard);
  // One input serves numbers and text, so the handling of separators has to be taken off again for
  // text.
  if (number)
    QueltNumbers::AcceptBothSeparators(value_->input.Get());
  else
    QueltNumbers::Release(value_->input.Get());
  // What was typed for the former kind is dropped: "abc" from a text would be no number.
  value_->SetValue(number ? "0" : "");
}

void VariableCreatorPanel::Create(const std::string& key) {
  std::string value = kind_ == VariableType::Bool ? truth_->value() == 1 ? "True" : "False" : value_->Value();
  // An emptied number field counts as 0, while an empty text stays empty.
  if (kind_ == VariableType::Float && value.empty()) value = "0";
  const Variable& made = PageVariables::Create(ofScene_, key, kind_, value);
  if (BlockPalette::Instance) BlockPalette::Instance->Reveal(made);
}

void VariableCreatorPanel::AskFirstValue(Variable& variable) {
  if (PageHolds::Now()) return HoldBanner::Remind();
  const bool number = variable.IsNumeric();
  // Keeps scope, key and old value rather than the reference, because the prompt may be answered
  // after the variable is gone.
  const Action<const std::string&> set(
      [ofScene = variable.IsSceneScope, key = variable.Key, before = variable.DeclaredDefault](const std::string& now) {
        // An unchanged value leaves no undo step. The page may have begun to run while the prompt
        // was open, hence the second look.
        if (now == before || !Workspace::MayEdit()) return;
        PageVariables::SetFirst(ofScene, key, now);
        UndoRedoManager::Instance().Record(Action<>([=] { PageVariables::SetFirst(ofScene, key, before); }),
                                           Action<>([=] { PageVariables::SetFirst(ofScene, key, now); }));
      });
  // A Bool needs no prompt: "true" becomes "False", and anything else, also an empty value,
  // becomes "True".
  if (variable.Type == VariableType::Bool)
    return set(Text::EqualIgnoringCase(variable.DeclaredDefault, "true") ? "False" : "True");
  const std::string& first = variable.DeclaredDefault;
  // Where the decimal point is a comma, a stored "1.5" is shown as "1,5".
  const std::string shown = number ? Text::Replace(first, ".", QueltNumbers::Shown().point) : first;
  QueltPrompt::Ask(
      variable.Key, "", {{.labelKey = "flow.variable.value", .value = shown}}, "common.done",
      [number](const QueltPrompt::Values& values) {
        float value = 0;
        // Text is accepted as it is; only numbers are parsed, and an empty result means that there
        // is no error.
        const bool fits = !number || QueltNumbers::TryParse(values[0], value);
        return fits ? std::string() : QueltLoc::Get("flow.variable.number");
      },
      Action<const QueltPrompt::Values&>([set, shown](const QueltPrompt::Values& values) {
        // Compared with what was shown, not with what is stored: an untouched "1,5" differs from
        // "1.5" and would otherwise pass for a change.
        if (values[0] != shown) set(values[0]);
      }));
}

Task<> VariableCreatorPanel::AskToDelete(Ref<Variable> variable) {
  // Copied before the wait, since the variable may disappear while the question is open; the
  // reference is tested again after it.
  const bool ofScene = variable->IsSceneScope;
  const std::string key = variable->Key;
  const std::string title = QueltLoc::Get("flow.deleteVariable.title", {key}),
                    message = QueltLoc::Get(ofScene ? "flow.deleteVariable.scene" : "flow.deleteVariable.page");
  if (!co_await MeansToDelete(title, message) || !variable) co_return;
  if (!Workspace::MayEdit()) co_return HoldBanner::Remind();  // somebody has begun to run the page
  // Comes before the deletion, as it still reads the type and the value from the variable.
  RecordDeletion(ofScene, *variable);
  PageVariables::Delete(ofScene, key);
}
