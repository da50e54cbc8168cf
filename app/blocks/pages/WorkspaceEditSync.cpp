#include "app/blocks/pages/WorkspaceEditSync.h"

#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/network/Multiplayer.h"

void WorkspaceEditSync::OnCreate() {
  Instance = this;
  node().Need<NetView>().view().calls.Add("RPC_MessageCrud", this, &WorkspaceEditSync::RPC_MessageCrud);
  Multiplayer::Client().Happened.Listen(this, &WorkspaceEditSync::OnEvent);
}

// ---- from here

void WorkspaceEditSync::Keep(const VariableCrudPayload& edit) {
  ProjectRepository& repository = ProjectRepository::Instance();
  if (ReservedPageIds::IsReserved(edit.PageId)) repository.GetOrCreatePage(edit.PageId, edit.PageId);
  repository.ApplyVariableCrud(edit);
}

void WorkspaceEditSync::BroadcastVariableCrud(const VariableCrudPayload& edit) {
  Keep(edit);
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(edit.PageId);
  if (Multiplayer::Client().room()) Multiplayer::Client().Raise(EditEvents::EvVariableCrud, Record::Write(edit));
}

void WorkspaceEditSync::BroadcastMessageCrud(const MessageCrudPayload& edit) {
  ProjectRepository::Instance().ApplyMessageCrud(edit);
  if (Multiplayer::Client().room())
    node().Get<NetView>()->view().Call(CallTo::Others, "RPC_MessageCrud", Record::Write(edit));
  const PageData* open = PageManager::Instance ? PageManager::Instance->CurrentPage.Get() : nullptr;
  if (open && AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(open->Id);
}

// ---- from others. What they name may still be on its way.

void WorkspaceEditSync::OnEvent(const RoomEvent& event) {
  if (event.code != EditEvents::EvVariableCrud || event.sender == Multiplayer::Client().me().actor) return;
  const std::string* text = event.content.As<std::string>();
  auto edit = Record::Read<VariableCrudPayload>(text ? *text : "");
  if (!edit || !PageStateLoader::Instance) return;
  PageStateLoader::Instance->WhenHere(edit->PageId, [edit = *edit] {
    if (Instance) Instance->ApplyVariableCrud(edit);
  });
}

void WorkspaceEditSync::RPC_MessageCrud(const std::string& json) {
  auto edit = Record::Read<MessageCrudPayload>(json);
  if (!edit || !PageStateLoader::Instance) return;
  PageStateLoader::Instance->WhenHere({}, [edit = *edit] {
    if (Instance) Instance->ApplyMessageCrud(edit);
  });
}

VariableTable* WorkspaceEditSync::TableOf(const std::string& pageId) {
  if (ReservedPageIds::IsReserved(pageId)) return &SceneVariablesManager::Instance();
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  return page ? page->VariablesManager.Get() : nullptr;
}

void WorkspaceEditSync::ApplyVariableCrud(const VariableCrudPayload& edit) {
  VariableTable* table = TableOf(edit.PageId);
  if (!table || edit.Key.empty()) return;
  Keep(edit);
  if (edit.Op == "create" && !table->GetVariableByKey(edit.Key))
    table->AddVariable(edit.Key, Variable::Word::Type(edit.VarType.value_or("")), edit.DefaultValue.value_or("0"));
  if (edit.Op == "delete") table->RemoveVariable(edit.Key);
  if (edit.Op == "rename") table->Rename(edit.Key, edit.NewKey.value_or(""));
}

void WorkspaceEditSync::ApplyMessageCrud(const MessageCrudPayload& edit) {
  if (edit.Name.empty()) return;
  ProjectRepository::Instance().ApplyMessageCrud(edit);
  MessagesManager& messages = MessagesManager::Instance();
  if (edit.Op == "create" || edit.Op == "shared") messages.AddMessage(edit.Name, edit.IsShared);
  if (edit.Op == "delete") messages.Remove(edit.Name);
  if (edit.Op == "rename") messages.Rename(edit.Name, edit.NewName.value_or(""));
}
