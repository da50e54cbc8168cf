#include "app/blocks/pages/PhotonCobblenewSync.h"

#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/blocks/pages/PageManager.h"
#include "app/network/Multiplayer.h"
#include "base/Numbers.h"

namespace {

bool FromMaster(const SentBy& by) { return by.sender && by.sender->actor == Multiplayer::Client().room()->master; }

std::string PageOf(const Variable& variable) {
  if (variable.IsSceneScope) return std::string(ReservedPageIds::SceneScope);
  if (!PageManager::Instance) return {};
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {
    if (page->VariablesManager->GetVariableByKey(variable.Key) == &variable) return page->Id;
  }
  return {};
}

VariableTable* TableOf(std::string_view pageId) {
  if (ReservedPageIds::IsReserved(pageId)) return &SceneVariablesManager::Instance();
  if (pageId.empty()) return &VariablesManager::Instance();
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  return page ? page->VariablesManager.Get() : nullptr;
}

// What comes before our pages do is in the batch that we ask for then.
Variable* Find(std::string_view pageId, std::string_view key) {
  VariableTable* table = TableOf(pageId);
  return table ? table->GetVariableByKey(key) : nullptr;
}

}  // namespace

void PhotonCobblenewSync::OnCreate() {
  Instance = this;
  node().Need<NetView>();
  view().SetId(ViewId);
  Calls& calls = view().calls;
  calls.Add("RPC_StartScript", this, &PhotonCobblenewSync::RPC_StartScript);
  calls.Add("RPC_StopPage", this, &PhotonCobblenewSync::RPC_StopPage);
  calls.Add("RPC_StopAll", this, &PhotonCobblenewSync::RPC_StopAll);
  calls.Add("RPC_LateJoinComplete", this, &PhotonCobblenewSync::RPC_LateJoinComplete);
  calls.Add("RPC_SetVariable", this, &PhotonCobblenewSync::RPC_SetVariable);
  calls.Add("RPC_ChangeVariableBy", this, &PhotonCobblenewSync::RPC_ChangeVariableBy);
  calls.Add("RPC_ResetAllVariables", this, &PhotonCobblenewSync::RPC_ResetAllVariables);
  calls.Add("RPC_RequestLateJoinSupplement", this, &PhotonCobblenewSync::RPC_RequestLateJoinSupplement);
  calls.Add("RPC_ReplayVariableBatch", this, &PhotonCobblenewSync::RPC_ReplayVariableBatch);
  calls.Add("RPC_Effect", this, &PhotonCobblenewSync::RPC_Effect);
  VariableNews::Tell = Action<const std::vector<VariableNews>&>(this, &PhotonCobblenewSync::TellVariables);
  VariableNews::TellReset = Action<const std::string&>(this, &PhotonCobblenewSync::TellReset);
  ScriptEffects::Transport = ScriptEffects::Carrier(this, &PhotonCobblenewSync::SendEffect);
  Multiplayer::Client().PlayerLeft.Listen(this, &PhotonCobblenewSync::OnLeft);
}

void PhotonCobblenewSync::OnDestroy() {
  VariableNews::Tell = Action<const std::vector<VariableNews>&>();
  VariableNews::TellReset = Action<const std::string&>();
  ScriptEffects::Transport = ScriptEffects::Carrier();
}

// ---- pages

void PhotonCobblenewSync::BroadcastPlay(const std::string& pageId, int64_t pageVersion) {
  auto version = static_cast<int32_t>(pageVersion);
  if (ScriptAuthority::Online())
    view().Call(CallTo::Everyone, "RPC_StartScript", pageId, ++scriptVersion_, version);
  else
    RPC_StartScript(pageId, scriptVersion_ + 1, version);
}

void PhotonCobblenewSync::BroadcastStopPage(const std::string& pageId) {
  if (ScriptAuthority::Online())
    view().Call(CallTo::Everyone, "RPC_StopPage", pageId);
  else
    RPC_StopPage(pageId);
}

void PhotonCobblenewSync::BroadcastStop() {
  if (ScriptAuthority::Online())
    view().Call(CallTo::Everyone, "RPC_StopAll");
  else
    RPC_StopAll();
}

void PhotonCobblenewSync::RPC_StartScript(const std::string& pageId, int32_t version, int32_t pageVersion) {
  scriptVersion_ = std::max(scriptVersion_, version);
  wanted_.insert(pageId);
  Start(pageId, pageVersion, catchingUp_).Forget();
}

Task<> PhotonCobblenewSync::Start(std::string pageId, int64_t pageVersion, bool joining) {
  ProjectRepository& pages = ProjectRepository::Instance();
  if (pages.GetVersion(pageId) < pageVersion) {
    auto newer = co_await IPageStore::Current().Load(pages.SceneId(), pageId);
    if (Ended() || !PageManager::Instance) co_return;
    if (newer)
      PageManager::Instance->Take(std::move(*newer));
    else
      Log::Warning("[PhotonCobblenewSync] Page '" + pageId + "' runs as it was: " + newer.why);
  }
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  if (page && wanted_.contains(pageId)) PageManager::Instance->ExecutePageWithoutBroadcast(*page, joining);
}

void PhotonCobblenewSync::RPC_StopPage(const std::string& pageId) {
  wanted_.erase(pageId);
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  if (page) PageManager::Instance->StopPageWithoutBroadcast(*page);
}

void PhotonCobblenewSync::RPC_StopAll() {
  wanted_.clear();
  if (!PageManager::Instance) return;
  std::vector<Own<PageData>> pages = PageManager::Instance->Pages();
  for (const Own<PageData>& page : pages) PageManager::Instance->StopPageWithoutBroadcast(*page);
}

// ---- variables

void PhotonCobblenewSync::TellVariables(const std::vector<VariableNews>& news) {
  if (!ScriptAuthority::Online()) return;
  bool master = Multiplayer::Client().IsMaster();
  for (const VariableNews& one : news) {
    std::string page = PageOf(*one.variable);
    if (master)
      view().Call(CallTo::Others, "RPC_SetVariable", page, one.variable->Key, one.variable->AsText());
    else if (one.set)
      view().Call(CallTo::Master, "RPC_SetVariable", page, one.variable->Key, one.variable->AsText());
    else
      view().Call(CallTo::Master, "RPC_ChangeVariableBy", page, one.variable->Key, Numbers::Shortest(one.added));
  }
}

void PhotonCobblenewSync::RPC_SetVariable(const std::string& pageId, const std::string& key, const std::string& value,
                                          const SentBy& by) {
  Variable* variable = Find(pageId, key);
  if (!variable) return;
  if (Multiplayer::Client().IsMaster())
    variable->Set(value);  // which tells all others
  else if (FromMaster(by))
    variable->Apply(value);
}

void PhotonCobblenewSync::RPC_ChangeVariableBy(const std::string& pageId, const std::string& key,
                                               const std::string& delta) {
  Variable* variable = Find(pageId, key);
  auto amount = Numbers::ParseFloat(delta);
  if (!variable || !amount) return;
  if (Multiplayer::Client().IsMaster())
    variable->Add(*amount);
  else  // there is another master meanwhile
    view().Call(CallTo::Master, "RPC_ChangeVariableBy", pageId, key, delta);
}

void PhotonCobblenewSync::TellReset(const std::string& pageId) {
  if (ScriptAuthority::Online())
    view().Call(CallTo::Everyone, "RPC_ResetAllVariables", pageId);
  else
    RPC_ResetAllVariables(pageId);
}

void PhotonCobblenewSync::RPC_ResetAllVariables(const std::string& pageId) {
  if (VariableTable* table = TableOf(pageId)) table->ResetAllToDefault();
}

// ---- those who come later

void PhotonCobblenewSync::CatchUp() {
  if (!ScriptAuthority::Online()) return;
  int32_t me = ScriptAuthority::LocalActor();
  if (Multiplayer::Client().IsMaster())
    (*RoomPlayerEvents::Arrived)(me);
  else {
    catchingUp_ = true;
    view().Call(CallTo::Master, "RPC_RequestLateJoinSupplement", me);
  }
  ApplyKeptEffects();
}

void PhotonCobblenewSync::RPC_RequestLateJoinSupplement(int32_t, const SentBy& by) {
  if (!by.sender || !Multiplayer::Client().IsMaster() || !PageManager::Instance) return;
  std::vector<Entry> batch;
  auto add = [&](const VariableTable& table, const std::string& pageId) {
    for (const Own<Variable>& variable : table.GetAllVariables()) {
      std::string value = variable->AsText();
      if (value != variable->DeclaredDefault) batch.push_back({pageId, variable->Key, std::move(value)});
    }
  };
  for (const Own<PageData>& page : PageManager::Instance->Pages()) add(*page->VariablesManager, page->Id);
  add(SceneVariablesManager::Instance(), std::string(ReservedPageIds::SceneScope));
  if (!batch.empty()) view().CallOne(*by.sender, "RPC_ReplayVariableBatch", Record::Write(batch));
  // Pages that start by themselves run there already, unless somebody has stopped them here.
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {
    if (page->IsExecuting) {
      auto known = static_cast<int32_t>(ProjectRepository::Instance().GetVersion(page->Id));
      view().CallOne(*by.sender, "RPC_StartScript", page->Id, scriptVersion_, known);
    } else if (page->AutoStart) {
      view().CallOne(*by.sender, "RPC_StopPage", page->Id);
    }
  }
  view().CallOne(*by.sender, "RPC_LateJoinComplete");
  (*RoomPlayerEvents::Arrived)(by.sender->actor);
}

void PhotonCobblenewSync::RPC_ReplayVariableBatch(const std::string& json, const SentBy& by) {
  auto batch = Record::Read<std::vector<Entry>>(json);
  if (!batch || !FromMaster(by)) return;
  for (const Entry& entry : *batch) {
    if (Variable* variable = Find(entry.PageId, entry.Key)) variable->Apply(entry.Value);
  }
}

// Somebody whose line dropped has a place here still.
void PhotonCobblenewSync::OnLeft(RoomPlayer& player) {
  JoinedRoom* room = Multiplayer::Client().room();
  if (room && !room->Find(player.actor) && Multiplayer::Client().IsMaster()) (*RoomPlayerEvents::Left)(player.actor);
}

// ---- effects

void PhotonCobblenewSync::SendEffect(const std::string& kind, const std::string& payload, const Audience& audience,
                                     const ScriptRun& run) {
  int32_t actor = run.TriggerActor, me = ScriptAuthority::LocalActor();
  if (!audience.IsGroup() && (actor == 0 || audience == Audience::Everyone)) {
    KeepForLaterPlayers(kind, payload);
    view().Call(CallTo::Everyone, "RPC_Effect", kind, payload, actor, run.Depth);
    return;
  }
  for (const auto& [number, player] : Multiplayer::Client().room()->players) {
    if (player->inactive || !(audience.IsGroup() ? audience.Contains(number) : number == actor)) continue;
    if (number == me)
      ScriptEffects::Apply(kind, payload, actor, run.Depth);
    else
      view().CallOne(*player, "RPC_Effect", kind, payload, actor, run.Depth);
  }
}

void PhotonCobblenewSync::RPC_Effect(const std::string& kind, const std::string& payload, int32_t triggerActor,
                                     int32_t depth) {
  ScriptEffects::Apply(kind, payload, triggerActor, depth);
}

void PhotonCobblenewSync::KeepForLaterPlayers(const std::string& kind, const std::string& payload) {
  std::string key;
  bool on = payload == "1";
  if (kind == "freeze") {
    key = KeptFreeze;
  } else if (kind == "highlight") {
    auto parts = ReadJson(payload);
    if (!parts || !parts->is_array() || parts->size() < 2) return;
    std::string thing = AsText((*parts)[0]).value_or("");
    if (thing.empty()) return;
    key = std::string(KeptHighlightPrefix) + thing;
    on = AsFlag((*parts)[1]).value_or(false);
  } else {
    return;
  }
  Multiplayer::Client().SetRoomProperties({{key, on ? RoomValue(true) : RoomValue(nullptr)}});
}

void PhotonCobblenewSync::ApplyKeptEffects() {
  RoomTable kept = Multiplayer::Client().room()->properties;
  for (const auto& [name, value] : kept) {
    std::string key = name.text() ? *name.text() : "";
    if (!value.Or<bool>(false)) continue;
    if (key == KeptFreeze) ScriptEffects::Apply("freeze", "1", 0, 0);
    if (!key.starts_with(KeptHighlightPrefix)) continue;
    ScriptEffects::Apply("highlight", WriteJson(Json::array({key.substr(KeptHighlightPrefix.size()), true})), 0, 0);
  }
}

void PhotonCobblenewSync::ForgetKeptEffects() {
  if (!ScriptAuthority::Online()) return;
  RoomTable gone;
  for (const auto& [name, value] : Multiplayer::Client().room()->properties) {
    std::string key = name.text() ? *name.text() : "";
    if (key == KeptFreeze || key.starts_with(KeptHighlightPrefix)) gone[name] = nullptr;
  }
  if (!gone.empty()) Multiplayer::Client().SetRoomProperties(gone);
}
