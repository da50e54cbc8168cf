/*
 * Changes variables in the table of the scene or of the open page, then sends the same change to
 * the others through WorkspaceEditSync. The table here changes first, and stays changed when there
 * is nobody to tell.
 */
#include "app/blocks/pages/PageVariables.h"

#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"

namespace {

// Indexed by the value of VariableType, so the order has to follow that enumeration.
constexpr const char* TypeNames[]{"Float", "Int", "Bool", "String"};

// Scene variables go under a reserved page id, the rest under the id of the open page. Without an
// open page or a WorkspaceEditSync nothing is sent.
void Tell(bool ofScene, VariableCrudPayload edit) {
  const PageManager* pages = PageManager::Instance.Get();
  edit.PageId = ofScene                       ? std::string(SceneVariablesManager::ReservedPageId)
                : pages && pages->CurrentPage ? pages->CurrentPage->Id
                                              : "";
  if (!edit.PageId.empty() && WorkspaceEditSync::Instance)
    WorkspaceEditSync::Instance->BroadcastVariableCrud(std::move(edit));
}

}  // namespace

VariableTable& PageVariables::Table(bool ofScene) {
  if (ofScene) return SceneVariablesManager::Instance();
  return VariablesManager::Instance();
}

Variable& PageVariables::Create(bool ofScene, const std::string& key, VariableType type, const std::string& value) {
  Variable& made = Table(ofScene).AddVariable(key, type, value);
  Tell(ofScene,
       {.Op = "create", .Key = made.Key, .VarType = TypeNames[static_cast<size_t>(type)], .DefaultValue = value});
  return made;
}

// For the others, it is a new one of the same name.
void PageVariables::SetFirst(bool ofScene, const std::string& key, const std::string& value) {
  Variable* variable = Table(ofScene).GetVariableByKey(key);
  if (!variable) return;
  // A variable made for the moment brings the text into the form that a default of this type has.
  variable->DeclaredDefault = Make<Variable>(key, variable->Type, value)->DeclaredDefault;
  Tell(ofScene, {.Op = "delete", .Key = key});
  Tell(ofScene, {.Op = "create",
                 .Key = key,
                 .VarType = TypeNames[static_cast<size_t>(variable->Type)],
                 .DefaultValue = variable->DeclaredDefault});
  variable->Set(variable->ResetToDefault());  // also where the room keeps its value
}

void PageVariables::Delete(bool ofScene, const std::string& key) {
  Table(ofScene).RemoveVariable(key);
  Tell(ofScene, {.Op = "delete", .Key = key});
}
