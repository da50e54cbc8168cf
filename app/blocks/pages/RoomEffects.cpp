#include "app/blocks/pages/RoomEffects.h"

#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRights.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Json.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::QueltCreatorNet;

namespace {
constexpr std::string_view KeepRequest = "effects.keep";
constexpr const char* LateNotice = "effects.late";

// What the room keeps of an effect for everybody. None: it is over at once.
struct Lasting {
  std::string key;
  bool on = false;
};
std::optional<Lasting> LastingOf(std::string_view kind, const std::string& payload) {
  if (kind == "freeze") return Lasting{std::string(RoomEffects::KeptFreeze), payload == "1"};
  const bool media = kind == "media";
  if (!media && kind != "highlight") return {};
  const auto parts = ReadJson(payload);
  if (!parts || !parts->is_array() || parts->size() < 2) return {};
  const std::string thing = AsText((*parts)[0]).value_or("");
  if (thing.empty()) return {};
  if (!media)
    return Lasting{std::string(RoomEffects::KeptHighlightPrefix) + thing, AsFlag((*parts)[1]).value_or(false)};
  const std::string action = AsText((*parts)[1]).value_or("");
  if (action != "mute" && action != "unmute") return {};
  return Lasting{std::string(RoomEffects::KeptMutePrefix) + thing, action == "mute"};
}

}  // namespace

void RoomEffects::OnCreate() {
  Instance = this;
  view().calls.Add("RPC_Effect", this, &RoomEffects::RPC_Effect);
  ScriptEffects::Transport = ScriptEffects::Carrier(this, &RoomEffects::SendEffect);
  Multiplayer::Client().Disconnected.Listen(this, &RoomEffects::NoteKept);
  QueltCreatorNet::OnRequest(std::string(KeepRequest), &RoomEffects::KeepForLaterPlayers);
  QueltCreatorNet::OnNotice(LateNotice, this, &RoomEffects::HearLate);
  QueltCreatorNet::KeepUntilHeard(LateNotice);
}

void RoomEffects::OnDestroy() { ScriptEffects::Transport = ScriptEffects::Carrier(); }

void RoomEffects::SendEffect(const std::string& kind, const std::string& payload, const Audience& audience,
                             const ScriptRun& run) {
  int32_t actor = run.TriggerActor, me = ScriptAuthority::LocalActor();
  const auto checkOwn = [&] {
    if (!SceneBlocks::Allow(&Multiplayer::Client().me(), ScriptEffects::BlocksOf(kind)))
      Log::Error("[Rights] '" + kind + "' is sent by somebody who may not, and the scene has no such block.");
  };
  const bool kept = LastingOf(kind, payload).has_value(), sound = kind == "sfx";
  const auto tellLater = [&](RoomPlayer& away) {
    QueltCreatorNet::Notice(LateNotice, Late{kind, payload, actor, run.Depth}, &away);
  };
  if (!audience.IsGroup() && (!run.IsPersonal() || audience == Audience::Everyone)) {
    checkOwn();
    if (kept) QueltCreatorNet::Request(KeepRequest, Kept{kind, payload});
    view().Call(CallTo::Everyone, "RPC_Effect", kind, payload, actor, run.Depth);
    for (const auto& [number, player] : Multiplayer::Client().room()->players) {
      if (player->inactive && !kept && !sound) tellLater(*player);
    }
    return;
  }
  bool checked = false;
  for (const auto& [number, player] : Multiplayer::Client().room()->players) {
    if (!(audience.IsGroup() ? audience.Contains(number) : run.IsAbout(number))) continue;
    if (number == me) {
      ScriptEffects::Apply(kind, payload, actor, run.Depth);
      continue;
    }
    if (!std::exchange(checked, true)) checkOwn();
    if (!player->inactive)
      view().CallOne(*player, "RPC_Effect", kind, payload, actor, run.Depth);
    else if (!sound)
      tellLater(*player);
  }
}

void RoomEffects::RPC_Effect(const std::string& kind, const std::string& payload, int32_t triggerActor, int32_t depth,
                             const SentBy& by) {
  if (by.play)
    Run(ApplyOnceKnown(kind, payload, triggerActor, depth, by.sender));
  else
    ScriptEffects::Apply(kind, payload, triggerActor, depth);
}

// It was meant for us while our line was down.
void RoomEffects::HearLate(RoomPlayer* by, const Late& effect) {
  Run(ApplyOnceKnown(effect.kind, effect.payload, effect.actor, effect.depth, Ref<RoomPlayer>(by)));
}

// Somebody who may only play sent it: there must be a script that does so, and its page may still be on its way. So may
// the things of whoever has just come back with a new program.
Routine RoomEffects::ApplyOnceKnown(std::string kind, std::string payload, int32_t triggerActor, int32_t depth,
                                    Ref<RoomPlayer> by) {
  constexpr double Patience = 30;
  const double until = Clock::RealTime() + Patience;
  auto* sync = node().Get<PhotonCobblenewSync>();
  const auto waits = [sync] { return !sync->IsInStep() || (*QueltCreatorNet::NotReady)(); };
  while (sync && waits() && Clock::RealTime() < until) co_await NextFrame();
  if (SceneBlocks::Allow(by.Get(), ScriptEffects::BlocksOf(kind)))
    ScriptEffects::Apply(kind, payload, triggerActor, depth);
}

void RoomEffects::KeepForLaterPlayers(RoomPlayer* by, const Kept& effect) {
  const auto& [kind, payload] = effect;
  if (!SceneBlocks::Allow(by, ScriptEffects::BlocksOf(kind))) return Quelt::Creator::HubRights::Refuse(by, KeepRequest);
  const auto lasting = LastingOf(kind, payload);
  if (lasting)
    Multiplayer::Client().SetRoomProperties({{lasting->key, lasting->on ? RoomValue(true) : RoomValue(nullptr)}});
}

bool RoomEffects::IsKept(const RoomKey& key, const RoomValue& value) {
  const std::string* name = key.text();
  return name && value.Or<bool>(false) &&
         (*name == KeptFreeze || name->starts_with(KeptHighlightPrefix) || name->starts_with(KeptMutePrefix));
}

bool RoomEffects::HoldsForAll(std::string_view prefix, const Node& thing) {
  return !QueltCreatorNet::RoomInfo(std::string(prefix) + SceneTargets::KeyOf(&thing)).empty();
}

void RoomEffects::Apply(std::string_view key, bool on) {
  if (key == KeptFreeze) return ScriptEffects::Apply("freeze", on ? "1" : "0", 0, 0);
  if (key.starts_with(KeptMutePrefix)) {
    key.remove_prefix(KeptMutePrefix.size());
    return ScriptEffects::Apply("media", WriteJson(Json::array({key, on ? "mute" : "unmute"})), 0, 0);
  }
  key.remove_prefix(KeptHighlightPrefix.size());
  ScriptEffects::Apply("highlight", WriteJson(Json::array({key, on})), 0, 0);
}

void RoomEffects::NoteKept(Cause) {
  before_.clear();
  const JoinedRoom* room = Multiplayer::Client().left();
  for (const auto& [key, value] : room ? room->properties : RoomTable()) {
    if (IsKept(key, value)) before_.push_back(*key.text());
  }
}

// Effects that ended while our line was down end here too.
void RoomEffects::ApplyKeptEffects(bool runs) {
  const RoomTable kept = runs ? Multiplayer::Client().room()->properties : RoomTable();
  for (const std::string& key : std::exchange(before_, {})) {
    if (!kept.Find(std::string_view(key))) Apply(key, false);
  }
  for (const auto& [key, value] : kept) {
    if (IsKept(key, value)) Apply(*key.text(), true);
  }
}

void RoomEffects::ForgetKeptEffects() {
  if (!ScriptAuthority::Online()) return;
  RoomTable gone;
  for (const auto& [name, value] : Multiplayer::Client().room()->properties) {
    if (IsKept(name, value)) gone[name] = nullptr;
  }
  if (!gone.empty()) Multiplayer::Client().SetRoomProperties(gone);
}
