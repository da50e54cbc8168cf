/*
 * Shows the value of a script variable, or words of its own while it has none. A link travels as
 * key and page through LinkCall; Refresh then looks the variable up, moves the listener to it and
 * has Show draw. Key and page are what lasts: the lookup is repeated when lists of variables
 * change, so a link may be made before its variable exists. Writing goes to the variable, whose
 * ValueChanged draws the counter anew.
 */
#include "app/activity/counters/CounterVariable.h"

#include "app/blocks/pages/PageManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

void CounterVariable::OnCreate() {
  if (NetView* view = node().Get<NetView>())
    view->view().calls.Add(LinkCall, this, &CounterVariable::RPC_LinkCounterToVariable);
  SceneVariablesManager::AnyUpdated->Listen(
      Action<SceneVariablesManager*>(this, [this](SceneVariablesManager*) { Refresh(); }));
  VariablesManager::GlobalVariablesChanged->Listen(
      Action<VariablesManager*>(this, [this](VariablesManager*) { Refresh(); }));
  UI::QueltLoc::Changed().Listen(this, &CounterVariable::Show);
  Show();
}

// A thing without RuntimeMadeObject is linked on this device alone.
void CounterVariable::LinkToVariable(const std::string& key, const std::string& pageId) {
  auto* element = node().Get<RuntimeMadeObject>();
  if (element)
    element->Play(LinkCall, key, pageId);
  else
    RPC_LinkCounterToVariable(key, pageId);
}

void CounterVariable::RPC_LinkCounterToVariable(const std::string& key, const std::string& pageId) {
  key_ = key;
  pageId_ = pageId;
  Refresh();
}

Variable* CounterVariable::Find() const {
  if (key_.empty()) return nullptr;
  const SceneVariablesManager& scene = SceneVariablesManager::Instance();
  // The reserved id ends the search here, found or not. The id of a known page does the same
  // below; an unknown or empty one tries the open page, then the scene.
  if (pageId_ == SceneVariablesManager::ReservedPageId) return scene.GetVariableByKey(key_);
  const PageManager* pages = PageManager::Instance.Get();
  if (const PageData* page = pages && !pageId_.empty() ? pages->GetPage(pageId_) : nullptr)
    return page->VariablesManager->GetVariableByKey(key_);
  Variable* found = VariablesManager::Instance().GetVariableByKey(key_);
  return found ? found : scene.GetVariableByKey(key_);
}

// Lists of variables come and go with their pages.
void CounterVariable::Refresh() {
  Variable* now = Find();
  // The listener moves when the variable does; one left on the old variable would still draw for
  // it.
  if (variable_ != now) {
    if (variable_) variable_->ValueChanged.Stop(this);
    variable_ = now;
    if (now) now->ValueChanged.Listen(Action<Variable&>(this, [this](Variable&) { Show(); }));
  }
  Show();
}

std::string CounterVariable::FormatValue(const Variable& variable) {
  switch (variable.Type) {
    case VariableType::Float: return Numbers::Format(variable.Float(), "0.##");
    case VariableType::Int: return std::to_string(variable.Int());
    case VariableType::Bool: return variable.Bool() ? "true" : "false";
    case VariableType::String: return variable.String();
  }
  return "0";
}

// Longer ones in smaller letters, so that they stay on the plate.
void CounterVariable::Show() {
  constexpr float Largest = 1.5f, Width = 6.6f;  // tenths of a metre; for a single letter
  if (!valueDisplay) return;
  std::string words = variable_ ? FormatValue(*variable_) : ownWords_;
  if (variable_ && variable_->Type == VariableType::Bool) words = UI::QueltLoc::Get("flow.bool." + words);
  valueDisplay->label->SetTags(false);
  valueDisplay->SetText(words);
  // Four letters give 6.6 / 4 = 1.65, held at 1.5; eleven give 0.6. Empty text counts as one
  // letter, which avoids dividing by zero.
  valueDisplay->SetSize(std::min(Largest, Width / static_cast<float>(std::max(Text::Length(words), size_t{1}))));
}

void CounterVariable::SetOwnWords(std::string words) {
  ownWords_ = std::move(words);
  if (!variable_) Show();
}

int32_t CounterVariable::GetValue() const {
  if (!variable_ || !variable_->IsNumeric()) return 0;
  // An Int is passed on as it is, since a float can't hold each large one exactly.
  return variable_->Type == VariableType::Int ? variable_->Int() : Numbers::RoundToInt(variable_->Float());
}

void CounterVariable::SetValuePhoton(int32_t value) {
  if (variable_) variable_->Set(std::to_string(value));
}

void CounterVariable::AddValue(int32_t by) {
  if (variable_) variable_->Add(static_cast<float>(by));
}

}  // namespace Quelt::Creator
