/*
 * Keeps the drop-down lists by key and registers those for variables, messages, keys and
 * audiences. A list holds functions rather than options, so a change is only announced by its key,
 * and whoever needs the options calls the function again. RegisterLanguageDropdowns also connects
 * the variable and message managers to these announcements.
 */
#include "app/blocks/language/DynamicDropdownRegistry.h"

#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/values/ValidKeys.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/interface/kit/QueltLoc.h"

using Quelt::UI::QueltLoc;

namespace {

using Options = DropdownList::Options;
PerRun<std::map<std::string, DropdownList, std::less<>>> lists;

// Scene variables come first, under labels that tell them from the global ones, which follow by
// their plain key.
Options AllVariables() {
  Options options;
  for (const Own<Variable>& variable : SceneVariablesManager::Instance().GetAllVariables()) {
    options.push_back(VariableLabel::Of(*variable));
  }
  for (const Own<Variable>& variable : VariablesManager::Instance().GetAllVariables()) options.push_back(variable->Key);
  return options;
}

Options NumericVariables() {
  Options options;
  for (const Own<Variable>& variable : VariablesManager::Instance().GetAllVariables()) {
    if (variable->IsNumeric()) options.push_back(variable->Key);
  }
  return options;
}

Options AllMessages() {
  Options options;
  for (const Own<BlockMessage>& message : MessagesManager::Instance().GetMessages()) options.push_back(message->Value);
  return options;
}

// Takes the basic options by value, so each call starts from them alone and groups don't pile up.
// Without a Groups provider the basics are all there is.
Options WithGroups(Options options) {
  if (!*AudienceDropdownProvider::Groups) return options;
  for (const std::string& group : (*AudienceDropdownProvider::Groups)()) {
    if (!group.empty()) options.push_back(group);
  }
  return options;
}

// Only values that begin with "role:" or "team:" are groups; the rest are worded like any option
// of the block. A group without a name, or with no GroupName provider set, is shown as gone.
std::string SayAudience(const std::string& value, const std::string& blockId) {
  bool role = value.starts_with("role:");
  if (!role && !value.starts_with("team:")) return BlockText::Option(value, blockId);
  std::string name = *AudienceDropdownProvider::GroupName ? (*AudienceDropdownProvider::GroupName)(value) : "";
  if (name.empty()) return QueltLoc::Get(role ? "flow.audience.roleGone" : "flow.audience.teamGone");
  return QueltLoc::Get(role ? "flow.audience.role" : "flow.audience.team", {name});
}

std::string SayVariable(const std::string& label, const std::string&) {
  std::string name(VariableLabel::StripPrefix(label));
  // A label that resolves to nothing still shows its name, within a text that says it is missing.
  if (!VariableLabel::Resolve(label, nullptr)) return QueltLoc::Get("flow.missingName", {name});
  return VariableLabel::IsSceneLabel(label) ? QueltLoc::Get("flow.sceneVariable", {name}) : name;
}

void VariablesChanged() {
  // Global and scene variables share the first two lists, so a change of either kind announces all
  // three.
  for (std::string_view list : {"variables", "variables.all", "numeric_variables"}) {
    DynamicDropdownRegistry::Changed(list);
  }
}

}  // namespace

// A second list under the same key replaces the first.
void DynamicDropdownRegistry::Register(std::string_view providerId, DropdownList list) {
  (*lists)[std::string(providerId)] = std::move(list);
}

// The pointer leads into the map: it stays good while other lists are added, but shows the new
// content when its own key is registered again.
const DropdownList* DynamicDropdownRegistry::Get(std::string_view providerId) {
  auto found = lists->find(providerId);
  return found == lists->end() ? nullptr : &found->second;
}

void DynamicDropdownRegistry::Changed(std::string_view providerId) { (*OptionsChanged)(std::string(providerId)); }

void DynamicDropdownRegistry::Rename(std::string_view providerId, const std::string& from, const std::string& to) {
  (*Renamed)(std::string(providerId), from, to);
  // Comes after Renamed, so the new name is announced before the options are.
  Changed(providerId);
}

const std::map<std::string, Options, std::less<>>& AudienceDropdownProvider::Keys() {
  // These texts are the values themselves; SayAudience turns them into the user's words. The lists
  // differ only in which of the two stands first.
  static const std::string all = "All users connected", one = "User who triggered event";
  static const std::map<std::string, Options, std::less<>> keys{
      {"audience", {all, one}}, {"audience_player", {one, all}}, {"notification_target", {one, all}}};
  return keys;
}

void AudienceDropdownProvider::NotifyGroupsChanged() {
  for (const auto& [key, basics] : Keys()) DynamicDropdownRegistry::Changed("audience." + key);
}

void RegisterLanguageDropdowns() {
  DynamicDropdownRegistry::Register("variables", {.options = &AllVariables, .say = &SayVariable});
  DynamicDropdownRegistry::Register("variables.all", {.options = &AllVariables, .say = &SayVariable});
  DynamicDropdownRegistry::Register("numeric_variables", {.options = &NumericVariables, .say = &SayVariable});
  DynamicDropdownRegistry::Register("messages", {.options = &AllMessages});
  DynamicDropdownRegistry::Register("valid_keys", {.options = &ValidKeys::Names});
  for (const auto& [key, basics] : AudienceDropdownProvider::Keys()) {
    // The lambda keeps its own copy of the basics, while the groups are asked for at each call.
    DynamicDropdownRegistry::Register("audience." + key,
                                      {.options = [basics] { return WithGroups(basics); }, .say = &SayAudience});
  }
  // From here on the managers' events reach the lists; audiences are announced through
  // NotifyGroupsChanged instead.
  VariablesManager::GlobalVariablesChanged->Listen([](VariablesManager*) { VariablesChanged(); });
  SceneVariablesManager::AnyUpdated->Listen([](SceneVariablesManager*) { VariablesChanged(); });
  MessagesManager::OnMessagesUpdated->Listen([] { DynamicDropdownRegistry::Changed("messages"); });
}
