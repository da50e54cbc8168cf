/*
 * Carries script effects from the device where the script ran to the people they are for.
 * SendEffect applies one here at once if it is for us too. Momentary effects then travel as a
 * notice, which Hear and ApplyOnceKnown take up; lasting ones go as a request to
 * KeepForLaterPlayers, which writes them into values of the room or of single players. Changes of
 * these values come back through Follow and FollowMine, and Apply turns a key into an effect
 * again. NoteKept remembers the kept names when the line drops, so that ApplyKeptEffects can end
 * what is gone since.
 */
#include "app/blocks/pages/RoomEffects.h"

#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRights.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/data/Json.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Net = Quelt::Creator::QueltCreatorNet;

namespace {
constexpr std::string_view KeepRequest = "effects.keep";
constexpr const char* Kind = "effects.told";

// What the room keeps of an effect for everybody. None: it is over at once.
struct Lasting {
  // The kind's prefix with the thing behind it: prefix "p_" and thing "door" make "p_door". Apply
  // cuts it apart again in the same way.
  std::string key;
  bool on = false;
};
// None has two reasons: the kind isn't one that lasts, or its reader got no state out of the
// payload.
std::optional<Lasting> LastingOf(std::string_view kind, const std::string& payload) {
  const ScriptEffects::Lasting* effect = ScriptEffects::LastingOf(kind);
  const auto state = effect ? effect->read(payload) : std::nullopt;
  if (!state) return {};
  return Lasting{std::string(effect->kept) + state->thing, state->on};
}

bool IsKept(std::string_view name) { return !ScriptEffects::KindKept(name).empty(); }

// The names are copies, so a caller may change the table while it goes through them.
std::vector<std::string> KeptIn(const RoomTable& values) {
  std::vector<std::string> names;
  for (const auto& [key, value] : values) {
    if (key.text() && IsKept(*key.text())) names.push_back(*key.text());
  }
  return names;
}

// For a person alone. What is as for everybody needn't be kept.
void KeepFor(RoomPlayer& player, const Lasting& lasting) {
  // If the room has the effect on, off for this player gives "0", while on gives an empty value,
  // so that the room's own holds. If the room has nothing, on gives "1" and off gives an empty
  // one.
  const bool isHere = Net::Find(player.actor), forAll = !Net::RoomInfo(lasting.key).empty();
  const std::string own = lasting.on == forAll ? "" : lasting.on ? "1" : "0";
  // Nothing is written where the same value stands already. From those who have left an entry can
  // only be taken away; they get no new one.
  if (own == Net::Info(&player, lasting.key) || (!isHere && !own.empty())) return;
  Net::SetInfo(&player, lasting.key, own.empty() ? RoomValue() : RoomValue(own));
  if (!isHere) player.properties.Remove(RoomKey(lasting.key));  // the room doesn't tell it
}

// Also those who have left: they may come back, and nobody is to stand frozen then because of what ended meanwhile.
std::vector<RoomPlayer*> EverybodyEver() {
  std::vector<RoomPlayer*> all = Net::WhoLeft();
  for (const auto& [number, player] : Multiplayer::Client().room()->players) all.push_back(player.Get());
  return all;
}

}  // namespace

void RoomEffects::OnCreate() {
  Instance = this;
  ScriptEffects::Transport = ScriptEffects::Carrier(this, &RoomEffects::SendEffect);
  Multiplayer::Client().Disconnected.Listen(this, &RoomEffects::NoteKept);
  // Follow looks up whole keys, so the prefix goes in front of the name again.
  forAll_->Changed.Listen(this, [this](const std::string& effect, auto&&...) { Follow(Prefix + effect); });
  Net::PlayerChanged->Listen(this, &RoomEffects::FollowMine);
  Net::OnRequest(std::string(KeepRequest), &RoomEffects::KeepForLaterPlayers, &Net::Anybody);
  Net::OnNotice(Kind, this, &RoomEffects::Hear, &Net::Anybody);
  Net::KeepUntilHeard(Kind);
}

// The carrier points at this object, so it has to go before the object does.
void RoomEffects::OnDestroy() { ScriptEffects::Transport = ScriptEffects::Carrier(); }

// Here at once. What lasts, the others see once the room keeps it; of all else they are told.
void RoomEffects::SendEffect(const std::string& kind, const std::string& payload, const Audience& audience,
                             const ScriptRun& run) {
  const int32_t actor = run.TriggerActor;
  if (!Net::Online()) {
    if (ScriptAuthority::Reaches(audience, &run)) ScriptEffects::Apply(kind, payload, actor, run.Depth);
    return;
  }
  // A personal run reaches everybody only if the audience says Everyone; without that, it is for
  // the people whom the run is about. A group is never for all, whoever is in it.
  const bool forAll = !audience.IsGroup() && (!run.IsPersonal() || audience == Audience::Everyone);
  const auto isFor = [&](const RoomPlayer* player) {
    return forAll || (audience.IsGroup() ? audience.Contains(player->actor) : run.IsAbout(player->actor));
  };
  std::vector<RoomPlayer*> others = Net::Everyone();
  std::erase_if(others, std::not_fn(isFor));
  // We are taken out of the list, and the count tells whether we were in it. That decides about
  // applying it here, without waiting for the room.
  const bool here = std::erase(others, Net::Me()) > 0;
  if ((forAll || !others.empty()) && !SceneBlocks::Allow(Net::Me(), ScriptEffects::BlocksOf(kind)))
    Log::Error("[Rights] '" + kind + "' is sent by somebody who may not, and the scene has no such block.");

  const Told effect{kind, payload, actor, run.Depth, static_cast<int64_t>(Multiplayer::Client().Now())};
  if (LastingOf(kind, payload)) {
    Kept kept{kind, payload, {}};
    // No list means everybody, an empty list nobody. So the list is made even if no one gets into
    // it, and then no request goes out below.
    if (!forAll) {
      kept.people.emplace();
      if (here) kept.people->push_back(Net::Me()->actor);
      for (const auto& people : {others, Net::WhoLeft()}) {  // they may come back
        for (const RoomPlayer* player : people) {
          if (isFor(player)) kept.people->push_back(player->actor);
        }
      }
    }
    if (!kept.people || !kept.people->empty()) Net::Request(KeepRequest, kept);
  } else if (forAll) {
    Net::Notice(Kind, effect);
  } else {
    Net::Notice(Kind, effect, others);
  }
  if (here) ScriptEffects::Apply(kind, payload, actor, run.Depth);
}

// The sender has applied it in SendEffect already; a second time would double it.
void RoomEffects::Hear(RoomPlayer* by, const Told& effect) {
  if (by != Net::Me()) Run(ApplyOnceKnown(effect, Ref<RoomPlayer>(by)));
}

// Somebody who may only play sent it: there must be a script that does so, and its page may still be on its way. So may
// the things of whoever has just come back with a new program.
Routine RoomEffects::ApplyOnceKnown(Told effect, Ref<RoomPlayer> by) {
  // The wait spans frames, so the effect is a copy and the player a Ref: the caller's own may be
  // gone by then. After 30 seconds it goes on, in step or not.
  constexpr double Patience = 30;  // seconds
  const double until = Clock::RealTime() + Patience;
  auto* sync = node().Get<PhotonCobblenewSync>();
  const auto waits = [sync] { return !sync->IsInStep() || (*Net::NotReady)(); };
  while (sync && waits() && Clock::RealTime() < until) co_await NextFrame();
  // The time of sending is in milliseconds: sent at 12000 and looked at when the clock shows 15.5
  // seconds, the effect is 3.5 seconds old. The rights are asked after the wait, since the page
  // that grants them may have come during it.
  const double age = Multiplayer::Client().Seconds() - static_cast<double>(effect.at) / 1000;
  if (!ScriptEffects::IsOver(effect.kind, age) && SceneBlocks::Allow(by.Get(), ScriptEffects::BlocksOf(effect.kind)))
    ScriptEffects::Apply(effect.kind, effect.payload, effect.actor, effect.depth);
}

void RoomEffects::KeepForLaterPlayers(RoomPlayer* by, const Kept& effect) {
  const auto& [kind, payload, people] = effect;
  if (!SceneBlocks::Allow(by, ScriptEffects::BlocksOf(kind))) return Quelt::Creator::HubRights::Refuse(by, KeepRequest);
  const auto lasting = LastingOf(kind, payload);
  if (!lasting) return;
  // The room's value goes first, because KeepFor measures each player's own value against it. Off
  // is an empty value, not false: HoldsForAll and Follow ask just whether there is one.
  if (!people) Net::SetRoomInfo(lasting->key, lasting->on ? RoomValue(true) : RoomValue());
  for (RoomPlayer* player : EverybodyEver()) {
    if (!people || std::ranges::count(*people, player->actor)) KeepFor(*player, *lasting);
  }
}

bool RoomEffects::HoldsForAll(std::string_view kind, const Node* thing) {
  const ScriptEffects::Lasting* effect = ScriptEffects::LastingOf(kind);
  return effect && !Net::RoomInfo(std::string(effect->kept) + (thing ? SceneTargets::KeyOf(thing) : "")).empty();
}

void RoomEffects::Apply(std::string_view name, bool on) {
  const std::string_view kind = ScriptEffects::KindKept(name);
  const ScriptEffects::Lasting* effect = ScriptEffects::LastingOf(kind);
  if (!effect) return;
  const std::string thing(name.substr(effect->kept.size()));
  // Actor and depth are 0, as a kept value doesn't tell which run it came from.
  ScriptEffects::Apply(kind, effect->write({thing, on}), 0, 0);
}

void RoomEffects::NoteKept(Cause) {
  before_.clear();
  RoomClient& client = Multiplayer::Client();
  if (!client.left()) return;
  // The room's names and our own may overlap; the map in ApplyKeptEffects makes one of them.
  before_ = KeptIn(client.left()->properties);
  std::ranges::move(KeptIn(client.me().properties), std::back_inserter(before_));
}

// What somebody alone has comes before what is so for everybody. Whoever isn't in step yet follows all of them then.
void RoomEffects::Follow(const std::string& name) {
  const auto* sync = node().Get<PhotonCobblenewSync>();
  if (!IsKept(name) || !sync || !sync->IsInStep()) return;
  const std::string_view mine = Net::Info(Net::Me(), name);
  // An own "0" keeps the effect off although the room has it on. Only without an own value does
  // the room's count.
  Apply(name, mine.empty() ? !Net::RoomInfo(name).empty() : mine == "1");
}

void RoomEffects::FollowMine(RoomPlayer* player, const RoomTable& changes) {
  if (!player || player != Net::Me()) return;
  for (const auto& [key, value] : changes) {
    if (key.text()) Follow(*key.text());
  }
}

// Effects that ended while our line was down end here too.
void RoomEffects::ApplyKeptEffects(bool runs) {
  // Later entries overwrite earlier ones: first all that was kept before as off, then the room's,
  // then one's own. A name that was kept before and is in neither now stays false and so ends.
  // Each name is applied once, with its last word.
  std::map<std::string, bool> now;
  for (const std::string& key : std::exchange(before_, {})) now[key] = false;
  if (runs) {
    const RoomTable& forAll = Multiplayer::Client().room()->properties;
    for (const std::string& key : KeptIn(forAll)) now[key] = forAll.Find(std::string_view(key))->Or<bool>(false);
    for (const auto& [key, on] : Net::InfoStartingWith(Net::Me(), "")) {  // one's own comes first
      if (IsKept(key)) now[key] = on == "1";
    }
  }
  for (const auto& [key, on] : now) Apply(key, on);
}

void RoomEffects::ForgetKeptEffects() {
  if (!ScriptAuthority::Online()) return;
  RoomTable gone;
  // An empty value takes the key away. All go in one call, and before the players' own, which
  // KeepFor compares with the room's.
  for (const std::string& key : KeptIn(Multiplayer::Client().room()->properties)) gone[RoomKey(key)] = RoomValue();
  if (!gone.empty()) Net::SetRoomInfo(gone);
  for (RoomPlayer* player : EverybodyEver()) {
    for (const std::string& key : KeptIn(player->properties)) KeepFor(*player, {key, false});
  }
}
