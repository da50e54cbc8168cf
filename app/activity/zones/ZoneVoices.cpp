/*
 * Shares out voice groups among zones and teams, and puts each player into the group of the
 * smallest talking zone around them, or else into that of their team. Events only raise flags.
 * Apply then settles what this device speaks into and hears, while Decide writes everybody's group
 * into the room, on the deciding device alone. Both take their numbers from one table, which
 * Shared makes anew when it has gone stale.
 */
#include "app/activity/zones/ZoneVoices.h"

#include <set>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/zones/QueltZoneHud.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "app/network/VoiceView.h"
#include "app/people/players/PlayerNetworkSetup.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

namespace {

constexpr const char *GroupKey = "vg", *TeamPrefix = "team:";

bool IsHeardByTeam(const RoleDef& role) { return role.does.voice == RoleDoes::VoiceTeam; }

// A zone for which no group was left has 0 and is treated as if it had no voice effect.
bool Talks(const QueltZone& zone) {
  return ZoneState::EffectOn(&zone, ZoneState::Voice) && ZoneVoices::GroupOf(zone) > 0;
}

// Where zones lie in each other, the smallest counts.
template <class Zones>
const QueltZone* Smallest(const Zones& zones) {
  const QueltZone* best = nullptr;
  for (const QueltZone* zone : zones) {
    // Of two equally large zones the one that comes first in the list stays.
    if (Talks(*zone) && (!best || zone->Volume() < best->Volume())) best = zone;
  }
  return best;
}

}  // namespace

ZoneVoices::ZoneVoices() {
  // Walking in or out changes who belongs where but not the table, so stale_ is left alone. A new
  // language matters for the words in the HUD.
  const auto again = [this](auto&&...) { undecided_ = unchosen_ = true; };
  const auto shareAnew = [this] { stale_ = undecided_ = unchosen_ = true; };
  QueltZone::Changed->Listen(Action<>(this, shareAnew));
  QueltPlayers::SetupChanged->Listen(Action<>(this, shareAnew));
  QueltLoc::Changed().Listen(Action<>(this, again));
  QueltZonePresence::LocalEntered->Listen(Action<QueltZone&>(this, again));
  QueltZonePresence::LocalLeft->Listen(Action<QueltZone&, bool>(this, again));
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(this, again));
  ZoneState::Changed->Listen(Action<>(this, again));
  Net::MasterChanged->Listen(Action<>(this, [this] {
    // What this device remembers may be out of date once another has been deciding, so Decide must
    // begin again from the players' own properties.
    told_.clear();
    undecided_ = true;
  }));
}

// The same on every device, whoever made the zones: a copy has the group of its first, and two people may have taken
// the same one at once.
std::map<std::string, int, std::less<>> ZoneVoices::Share() {
  std::vector<const QueltZone*> zones;
  for (const QueltZone* zone : QueltZone::Present()) {
    if (!zone->Id().empty() && zone->block().effects.voice.Works()) zones.push_back(zone);
  }
  std::ranges::stable_sort(zones, [](const QueltZone* a, const QueltZone* b) {
    // Shorter ids come first, then the alphabet decides: "z9" stands before "z10".
    return a->Id().size() != b->Id().size() ? a->Id().size() < b->Id().size() : a->Id() < b->Id();
  });
  std::map<std::string, int, std::less<>> groups;
  std::set<int> taken;
  for (const QueltZone* zone : zones) {
    // The first zone to name a group keeps it. If z1 and z2 both have 5, z1 gets it and z2 waits
    // for the next loop.
    if (taken.insert(zone->block().effects.voice.group).second) groups[zone->Id()] = zone->block().effects.voice.group;
  }
  // Only now are all the zones' own groups known. Handing out free ones earlier could take a
  // number that a later zone has as its own.
  int next = VoiceEffect::First;
  for (const QueltZone* zone : zones) {
    if (groups.contains(zone->Id())) continue;
    while (taken.contains(next)) ++next;
    // The zones that remain get no entry, and Shared answers 0 for them.
    if (next > VoiceEffect::Last) break;
    taken.insert(next);
    groups[zone->Id()] = next;
  }
  // Teams take theirs from the other end.
  const PlayersSetup& setup = QueltPlayers::Setup();
  // Teams get groups only if some role is heard by its team alone. They count downwards and stop
  // where the zones have used up the range.
  int last = VoiceEffect::Last;
  for (const TeamDef& team : std::ranges::any_of(setup.roles, &IsHeardByTeam) ? setup.teams : std::vector<TeamDef>()) {
    while (taken.contains(last)) --last;
    if (last < VoiceEffect::First) break;
    taken.insert(last);
    groups[TeamPrefix + team.id] = last;
  }
  return groups;
}

int ZoneVoices::Shared(std::string_view id) {
  if (std::exchange(stale_.Get(), false)) shared_ = Share();
  const auto found = shared_->find(id);
  return found == shared_->end() ? 0 : found->second;
}

int ZoneVoices::GroupOf(const QueltZone& zone) { return Shared(zone.Id()); }

int ZoneVoices::TeamGroupOf(const RoomPlayer* player) {
  const std::string_view team = QueltPlayers::TeamOf(player);
  return team.empty() ? 0 : Shared(TeamPrefix + std::string(team));
}

int ZoneVoices::Free() {
  std::set<int> taken;
  // Goes by the groups saved in the blocks, not by the shared table. If all are taken Last comes
  // back anyway, and Share then settles which zone keeps it.
  for (const QueltZone* zone : QueltZone::Present()) taken.insert(zone->block().effects.voice.group);
  int free = VoiceEffect::First;
  while (free < VoiceEffect::Last && taken.contains(free)) ++free;
  return free;
}

void ZoneVoices::Apply() {
  // Choosing waits for a change, but flattening is repeated with every call.
  if (std::exchange(unchosen_, false)) Choose();
  if (flat_) Flatten(true);  // also those who have come since
}

void ZoneVoices::Choose() {
  const std::vector<QueltZone*> in = QueltZonePresence::Mine();
  const QueltZone* mine = Smallest(in);
  // As the zone greets people, in their own language, or by the name that its makers gave it.
  const MessageEffect greeting = mine ? mine->block().effects.message : MessageEffect();
  const std::string title = greeting.on ? greeting.title.Get() : "";
  const RoleDef* role = QueltPlayers::RoleDefOf();
  const int team = TeamGroupOf(nullptr);
  const bool amongTeam = !mine && team && role && IsHeardByTeam(*role);
  const std::string whom = mine        ? (title.empty() ? mine->Name() : title)
                           : amongTeam ? QueltPlayers::TeamName(QueltPlayers::TeamOf())
                                       : "";
  QueltZoneHud::SetVoice(whom.empty() ? "" : QueltLoc::Get(mine ? "zones.voice.here" : "players.voice.team", {whom}),
                         whom);
  // Only the way back is taken here. Apply does the flattening right after Choose.
  flat_ = mine && mine->block().effects.voice.falloff != VoiceEffect::Fade;
  if (!flat_) Flatten(false);
  std::vector<int> teams;
  for (const TeamDef& one : QueltPlayers::Setup().teams) {
    if (const int group = Shared(TeamPrefix + one.id)) teams.push_back(group);
  }
  Groups groups;
  if (mine) {
    // Inside a zone one hears its group alone, neither the common group 1 nor one's team.
    groups = {static_cast<uint8_t>(GroupOf(*mine)), {static_cast<uint8_t>(GroupOf(*mine))}};
  } else if (!teams.empty() ||
             std::ranges::any_of(QueltZone::Present(), [](const QueltZone* one) { return Talks(*one); })) {
    // Somebody whose role is heard by a team with group 9 speaks in 9 and hears 1 and 9. Teammates
    // with other roles speak in 1 but hear 9 too, and hosts hear every team.
    groups = {amongTeam ? static_cast<uint8_t>(team) : uint8_t{1}, {1}};
    for (const int one : teams) {
      if (one == team || QueltPlayers::HostsHere()) groups.heard.push_back(static_cast<uint8_t>(one));
    }
    for (const QueltZone* zone : QueltZone::Present()) {
      if (Talks(*zone) && zone->block().effects.voice.adminListen && QueltPlayers::HostsHere())
        groups.heard.push_back(static_cast<uint8_t>(GroupOf(*zone)));
    }
    // The order in which zones were found must not make equal groups look different in the
    // comparison below.
    std::ranges::sort(groups.heard);
  }
  if (applied_ == groups) return;
  applied_ = groups;
  Multiplayer::Voice().SetGroups(groups.spoken, groups.heard);
}

// Inside, one hears the others as if they stood beside one.
void ZoneVoices::Flatten(bool flat) {
  if (!flat) {
    for (auto& [source, spatial] : flattened_) {
      if (source) source->spatial = spatial;
    }
    flattened_.clear();
    return;
  }
  for (const Ref<PlayerNetworkSetup>& player : *PlayerNetworkSetup::Live) {
    const VoiceView* voice = player ? player->node().Below<VoiceView>() : nullptr;
    if (!voice || !voice->source) continue;
    const auto known = [&](const auto& one) { return one.first == voice->source.Get(); };
    // Each source is noted once, before its first change. A second note would hold 0, and leaving
    // the zone could no longer restore the real value.
    if (std::ranges::none_of(flattened_, known)) flattened_.emplace_back(voice->source, voice->source->spatial);
    voice->source->spatial = 0;
  }
}

void ZoneVoices::Decide() {
  // The flag is taken last, so it stays raised while this device is offline or not deciding.
  if (!Net::Online() || !Net::Decides() || !std::exchange(undecided_, false)) return;
  for (RoomPlayer* player : Net::Everyone()) {
    std::vector<const QueltZone*> in;
    for (const QueltZone* zone : QueltZone::Present()) {
      if (QueltZonePresence::IsIn(player, zone)) in.push_back(zone);
    }
    const QueltZone* zone = Smallest(in);
    const int group = zone ? GroupOf(*zone) : TeamGroupOf(player);
    const int32_t* now = player->properties.Get<int32_t>(GroupKey);
    // A player not yet known here starts with the group that their properties hold, so nothing is
    // sent if that is already right.
    const auto [told, first] = told_.try_emplace(player->actor, now ? *now : 0);
    if (std::exchange(told->second, group) != group)
      Net::SetInfo(player, GroupKey, group ? RoomValue(static_cast<int32_t>(group)) : RoomValue());
  }
}

}  // namespace Quelt::Creator
