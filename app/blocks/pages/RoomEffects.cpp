#include "app/blocks/pages/RoomEffects.h"

#include "app/network/Multiplayer.h"
#include "base/Json.h"

void RoomEffects::OnCreate() {
  Instance = this;
  view().calls.Add("RPC_Effect", this, &RoomEffects::RPC_Effect);
  ScriptEffects::Transport = ScriptEffects::Carrier(this, &RoomEffects::SendEffect);
}

void RoomEffects::OnDestroy() { ScriptEffects::Transport = ScriptEffects::Carrier(); }

void RoomEffects::SendEffect(const std::string& kind, const std::string& payload, const Audience& audience,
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

void RoomEffects::RPC_Effect(const std::string& kind, const std::string& payload, int32_t triggerActor, int32_t depth) {
  ScriptEffects::Apply(kind, payload, triggerActor, depth);
}

void RoomEffects::KeepForLaterPlayers(const std::string& kind, const std::string& payload) {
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

void RoomEffects::ApplyKeptEffects() {
  RoomTable kept = Multiplayer::Client().room()->properties;
  for (const auto& [name, value] : kept) {
    std::string key = name.text() ? *name.text() : "";
    if (!value.Or<bool>(false)) continue;
    if (key == KeptFreeze) ScriptEffects::Apply("freeze", "1", 0, 0);
    if (!key.starts_with(KeptHighlightPrefix)) continue;
    ScriptEffects::Apply("highlight", WriteJson(Json::array({key.substr(KeptHighlightPrefix.size()), true})), 0, 0);
  }
}

void RoomEffects::ForgetKeptEffects() {
  if (!ScriptAuthority::Online()) return;
  RoomTable gone;
  for (const auto& [name, value] : Multiplayer::Client().room()->properties) {
    std::string key = name.text() ? *name.text() : "";
    if (key == KeptFreeze || key.starts_with(KeptHighlightPrefix)) gone[name] = nullptr;
  }
  if (!gone.empty()) Multiplayer::Client().SetRoomProperties(gone);
}
