/*
 * Decides who owns personal things and stations, and who holds the lock on an object. Both are
 * kept as values of the room, under a prefix and an id, so the questions asked here just read the
 * room. Changes go the other way round: Claim and Free ask for a deed, and the Do functions check
 * and write on the device that decides. KeptClaims and RestoreClaims carry the claims over to the
 * next time. Boot has to run before any of these deeds can be asked for.
 */
#include "app/lab/core/LabClaims.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabState.h"

namespace Quelt::Interactables {

using Creator::QueltPlayers;
using Net = Creator::QueltCreatorNet;
using UI::QueltLoc;

namespace {

constexpr std::string_view Person = "a:", TeamOwns = "t:";  // then an account, or a team

bool Hosts(LabClaims::Player player) { return QueltPlayers::HostsHere(player); }

// Takes only claims that start with "a:", since it cuts the prefix off unchecked. Null: that
// account isn't among the players now.
const RoomPlayer* WhoHolds(std::string_view claim) {
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    if (Net::AccountOf(player) == claim.substr(Person.size())) return player;
  }
  return nullptr;
}

}  // namespace

const std::string& LabClaims::ClaimId(const LabObject& lab) { return lab.Station ? lab.Station->Id() : lab.Id(); }

// A station's own setting decides for all that stands on it, and the ownership in their blocks is
// then ignored. Anything but "shared" counts as personal here, "team" included.
bool LabClaims::Personal(const LabObject& lab) {
  const LabObject* station = lab.kind == "station" ? &lab : lab.Station.Get();
  return station ? station->Text("own") != LabBlock::Shared : lab.Block().ownership == LabBlock::Personal;
}

bool LabClaims::ByTeam(const LabObject& lab) {
  const LabObject* station = lab.kind == "station" ? &lab : lab.Station.Get();
  return station && station->Text("own") == "team";
}

std::string LabClaims::ClaimOf(std::string_view claimId) {
  return claimId.empty() ? std::string() : std::string(Net::RoomInfo(LabNet::ClaimPrefix + std::string(claimId)));
}

std::string LabClaims::Mine(bool byTeam, Player player) {
  const std::string_view team = byTeam ? QueltPlayers::TeamOf(player) : std::string_view();
  // Somebody without a team claims for their account, even where teams own.
  if (!team.empty()) return std::string(TeamOwns).append(team);
  return std::string(Person) + Net::AccountOf(player ? player : Net::Me());
}

bool LabClaims::IsFor(std::string_view claim, Player player) {
  if (claim.starts_with(Person)) return claim == Mine(false, player);
  if (claim.starts_with(TeamOwns)) return QueltPlayers::TeamOf(player) == claim.substr(TeamOwns.size());
  // No claim at all ends up here too: what nobody owns is open to everybody.
  return true;
}

bool LabClaims::MayUse(const LabObject& lab, Player player) {
  return !Personal(lab) || Hosts(player) || IsFor(ClaimOf(ClaimId(lab)), player);
}

bool LabClaims::Claim(LabObject& lab) {
  if (!Personal(lab) || Hosts(nullptr)) return true;
  if (const std::string claim = ClaimOf(ClaimId(lab)); !claim.empty()) return IsFor(claim);
  // The answer comes later, and true is returned without waiting for it. If two people ask at
  // once, both go on, but the event is raised only for the one whose answer is an id; the other
  // gets false.
  LabDeeds::Ask(lab, "claim", {}, [](const Json& claimed) {
    if (claimed.is_string()) (*LabEvents::Claimed)(claimed.get<std::string>(), Net::Me());
  });
  return true;
}

void LabClaims::Free(const std::string& claimId) {
  if (LabObject* lab = LabObject::Find(claimId)) LabDeeds::AskByScript(*lab, "free");
}

std::string LabClaims::Words(std::string_view claimId) {
  const std::string claim = ClaimOf(claimId);
  if (claim.starts_with(TeamOwns))
    return QueltLoc::Get("lab.claim.team", {QueltPlayers::TeamName(claim.substr(TeamOwns.size()))});
  if (!claim.starts_with(Person)) return {};
  if (!Net::Online()) return QueltLoc::Get("lab.claim.by", {Net::NameOf(nullptr)});
  const RoomPlayer* player = WhoHolds(claim);
  // The claim outlasts the stay of its owner, so there may be nobody here to name.
  return player ? QueltLoc::Get("lab.claim.by", {Net::NameOf(player)}) : QueltLoc::Get("lab.claim.away");
}

int32_t LabClaims::ActorOf(std::string_view claimId) {
  const std::string claim = ClaimOf(claimId);
  if (!claim.starts_with(Person)) return 0;
  if (!Net::Online()) return LabNet::MyActor();
  const RoomPlayer* player = WhoHolds(claim);
  return player ? player->actor : 0;
}

// ---- on the device that decides

namespace {

// Checks again what Claim has checked, because somebody else's claim may have been written since
// the question was sent. The claim goes to who asked, deed.by, not to who plays on this device.
Json DoClaim(LabDeed& deed) {
  const LabObject& lab = deed.lab();
  const std::string id = LabClaims::ClaimId(lab);
  if (!LabClaims::Personal(lab)) return {};
  if (!LabClaims::ClaimOf(id).empty()) return false;  // it is theirs already
  deed.Tell(LabNet::ClaimPrefix + id, LabClaims::Mine(LabClaims::ByTeam(lab), deed.by));
  return id;
}

// Clears the claim under the object's own id, so for a station the deed has to be asked of the
// station itself.
Json DoFree(LabDeed& deed) {
  deed.Tell(LabNet::ClaimPrefix + deed.lab().Id(), nullptr);
  return true;
}

Json DoTake(LabDeed& deed) {
  const int32_t actor = deed.by ? deed.by->actor : -1, holder = LabNet::Holder(deed.lab());
  // A holder of 0 means that nobody has it. Who holds it already may take it again, which renews
  // the time.
  if (holder && holder != actor) return {};
  const auto now = static_cast<int64_t>(LabNet::Clock());
  // Actor 3 at clock 1200.7 is written as "3:1200".
  deed.Tell(LabNet::LockPrefix + deed.lab().Id(), std::to_string(actor) + ":" + std::to_string(now));
  return true;
}

Json DoRelease(LabDeed& deed) {
  if (LabNet::Holder(deed.lab()) != (deed.by ? deed.by->actor : -1)) return {};
  deed.Tell(LabNet::LockPrefix + deed.lab().Id(), nullptr);
  return true;
}

bool Anybody(const LabDeed&) { return true; }

// ---- the next time

Json KeptClaims() {
  if (!LabScene::Settings().keepState) return {};
  Json claims = Json::object();
  for (const auto& [key, claim] : Net::RoomInfoStartingWith(LabNet::ClaimPrefix))
    claims[key.substr(std::string_view(LabNet::ClaimPrefix).size())] = claim;
  return claims;
}

// Leaves out things that no longer exist and those that somebody has claimed since, so a kept
// claim never replaces a newer one. The rest goes out in one message.
void RestoreClaims(const Json& kept) {
  RoomTable claims;
  for (const auto& [id, claim] : kept.items()) {
    if (claim.is_string() && LabObject::Find(id) && LabClaims::ClaimOf(id).empty())
      claims[LabNet::ClaimPrefix + id] = claim.get<std::string>();
  }
  if (!claims.empty()) Net::SetRoomInfo(claims);
}

}  // namespace

void LabClaims::Boot() {
  LabState::Keep("stations", {.capture = &KeptClaims, .restore = &RestoreClaims});
  LabDeeds::Add("claim", &DoClaim, {.preview = false, .uses = false});
  LabDeeds::Add("free", &DoFree, {.blocks = {"lab_station_free"}, .preview = false, .uses = false});
  LabDeeds::Add("take", &DoTake, {.preview = false, .uses = false});
  // Everybody gets through to this deed; the check that counts is in DoRelease, which refuses all
  // but the holder.
  LabDeeds::Add("release", &DoRelease, {.may = &Anybody, .preview = false, .uses = false});
}

}  // namespace Quelt::Interactables
