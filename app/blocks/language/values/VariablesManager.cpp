/*
 * Keeps two lists of named variables, one for the open page and one shared by the scene, and turns
 * the labels that people choose back into variables. Both lists add, rename, remove and compare in
 * the same way; they differ in their scope mark and in whom they tell. A change of a list ends in
 * Changed, which raises the Version common to all lists before it calls listeners, so that a
 * pointer kept from an earlier lookup is known to be old. Lookups go through the list from the
 * front.
 */
#include "app/blocks/language/values/VariablesManager.h"

#include <algorithm>

PerRun<Own<VariablesManager>> VariablesManager::current_;
PerRun<Own<SceneVariablesManager>> SceneVariablesManager::instance_;

namespace {

// It begins with something else from now on. What nobody has changed yet begins so at once.
void Redeclare(Variable& variable, std::string_view first) {
  // Both are made before the declared default is overwritten. The second shows how the old default
  // reads as text, which is how an untouched value is recognised: if the default goes from 0 to 5,
  // a value of 0 becomes 5, and a value of 3 stays.
  const Own<Variable> now = Make<Variable>(variable.Key, variable.Type, first),
                      before = Make<Variable>(variable.Key, variable.Type, variable.DeclaredDefault);
  if (now->DeclaredDefault == variable.DeclaredDefault) return;
  variable.DeclaredDefault = now->DeclaredDefault;
  if (variable.AsText() == before->AsText()) variable.ResetToDefault();
}

}  // namespace

Variable& VariableTable::Keep(Own<Variable> variable) {
  // Scope and page are filled in before Changed, so listeners never meet a variable that doesn't
  // know where it belongs.
  variable->IsSceneScope = OfScene();
  variable->PageId = pageId;
  variables_.push_back(variable);
  Changed();
  return *variable;
}

Variable& VariableTable::AddVariable(const std::string& key, int defaultValue) {
  return Keep(Make<Variable>(ResolveUniqueKey(key), static_cast<float>(defaultValue)));
}

Variable& VariableTable::AddVariable(const std::string& key, VariableType type, std::string_view defaultValue) {
  return Keep(Make<Variable>(ResolveUniqueKey(key), type, defaultValue));
}

void VariableTable::Add(const std::vector<UnifiedVariable>& stored) {
  for (const UnifiedVariable& variable : stored) {
    // Without this check AddVariable would give a known name a number and add it again. If a name
    // comes twice in the stored list, the first one counts.
    if (variable.Key.empty() || GetVariableByKey(variable.Key)) continue;
    AddVariable(variable.Key, Variable::Word::Type(variable.Type), variable.Default);
  }
}

void VariableTable::Become(const std::vector<UnifiedVariable>& stored) {
  std::vector<std::pair<std::string, std::string>> values;  // of those that have another type now
  // Goes through a copy, since RemoveVariable takes elements out of the list itself.
  for (const Own<Variable>& variable : std::vector(variables_)) {
    auto now = std::ranges::find(stored, variable->Key, &UnifiedVariable::Key);
    if (now != stored.end() && Variable::Word::Type(now->Type) == variable->Type) {
      Redeclare(*variable, now->Default);
      continue;
    }
    // Read before the variable is removed. Only a value that differs from the default is carried
    // over; otherwise the new default shall count.
    std::string value = variable->AsText();
    if (now != stored.end() && value != variable->DeclaredDefault) values.emplace_back(variable->Key, std::move(value));
    RemoveVariable(variable->Key);
  }
  // The variables must be there again before their values can be applied. One whose type changed
  // moves to the end of the list by this.
  Add(stored);
  for (const auto& [key, value] : values) GetVariableByKey(key)->Apply(value);
}

std::string VariableTable::ResolveUniqueKey(const std::string& key) const {
  std::string free = key;
  // If "Score" and "Score (2)" are taken, the result is "Score (3)". The number is always put
  // after the key that was asked for.
  for (int number = 2; GetVariableByKey(free); ++number) free = key + " (" + std::to_string(number) + ")";
  return free;
}

std::string VariableTable::Rename(const std::string& oldKey, const std::string& newKey) {
  Variable* variable = GetVariableByKey(oldKey);
  // An empty result means that nothing was renamed. The same name twice is no failure, even if no
  // variable has it.
  if (oldKey.empty() || newKey.empty() || (!variable && oldKey != newKey)) return {};
  if (oldKey == newKey) return oldKey;
  variable->Key = ResolveUniqueKey(newKey);
  Changed();
  return variable->Key;
}

void VariableTable::RemoveVariable(std::string_view key) {
  if (key.empty()) return;
  if (std::erase_if(variables_, [&](const Own<Variable>& variable) { return variable->Key == key; })) Changed();
}

Variable* VariableTable::GetVariableByKey(std::string_view key) const {
  for (const Own<Variable>& variable : variables_) {
    if (variable->Key == key) return variable.Get();
  }
  return nullptr;
}

std::vector<Own<Variable>> VariableTable::GetVariablesByType(VariableType type) const {
  std::vector<Own<Variable>> found;
  std::ranges::copy_if(variables_, std::back_inserter(found),
                       [type](const Own<Variable>& variable) { return variable->Type == type; });
  return found;
}

void VariableTable::ResetAllToDefault() {
  std::vector<Own<Variable>> all = variables_;  // listeners may change the list
  for (const Own<Variable>& variable : all) variable->ResetToDefault();
  Changed();
}

std::vector<UnifiedVariable> VariableTable::Stored() const {
  std::vector<UnifiedVariable> stored;
  for (const Own<Variable>& variable : variables_) {
    stored.push_back({variable->Key, std::string(Variable::Word::Of(variable->Type)), variable->DeclaredDefault});
  }
  return stored;
}

void VariableTable::Changed() {
  // Raised before the event, so a listener that compares versions already looks again.
  ++Version.Get();
  OnVariablesUpdated();
}

VariablesManager& VariablesManager::Instance() {
  if (!*current_) current_ = Make<VariablesManager>();
  return **current_;
}

void VariablesManager::SetCurrent(VariablesManager* manager) {
  current_ = Own<VariablesManager>(manager);
  // Variables found in the list of the former page must be looked up again, though no list has
  // changed.
  ++Version.Get();
  (*GlobalVariablesChanged)(nullptr);
}

void VariablesManager::Changed() {
  VariableTable::Changed();
  (*GlobalVariablesChanged)(this);
}

SceneVariablesManager& SceneVariablesManager::Instance() {
  if (!*instance_) instance_ = Make<SceneVariablesManager>();
  return **instance_;
}

void SceneVariablesManager::Clear() {
  if (variables_.empty()) return;
  variables_.clear();
  Changed();
}

void SceneVariablesManager::Changed() {
  VariableTable::Changed();
  // Another table than the shared one tells only its own listeners.
  if (this == instance_->Get()) (*AnyUpdated)(this);
}

std::string VariableLabel::Of(const Variable& variable) {
  return variable.IsSceneScope ? std::string(ScenePrefix) + variable.Key : variable.Key;
}

std::string_view VariableLabel::StripPrefix(std::string_view label) {
  return IsSceneLabel(label) ? label.substr(ScenePrefix.size()) : label;
}

Variable* VariableLabel::Resolve(std::string_view label, const VariablesManager* page) {
  if (label.empty()) return nullptr;
  const VariablesManager& ofPage = page ? *page : VariablesManager::Instance();
  const SceneVariablesManager& ofScene = SceneVariablesManager::Instance();
  std::string_view name = StripPrefix(label);
  // "Score" is looked for on the page and then in the scene, "[Scene] Score" in the scene and then
  // on the page. So the prefix decides which of two equal names wins, but a moved variable is
  // still found.
  if (!IsSceneLabel(label)) {
    if (Variable* variable = ofPage.GetVariableByKey(name)) return variable;
  }
  if (Variable* variable = ofScene.GetVariableByKey(name)) return variable;
  return ofPage.GetVariableByKey(name);
}
