/*
 * Keeps lists of ids for each person, as text with commas in that person's room info. Set sends a
 * request, Change checks it and writes the lists, and Has reads them. What is meant for everybody
 * also goes out as a notice, through which people who come later ask for the same change for
 * themselves.
 */
#include "app/activity/flow/PersonLists.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/scoring/ScoreDesk.h"
#include "app/network/hub/HubRights.h"
#include "base/Random.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *Ask = "people.list", *SayAll = "people.listed";

struct Wish {
  std::string list, id;
  bool on = false;
  std::vector<int> actors;
  std::string said;  // to everybody: an id of its own
  FIELDS(list, id, on, actors, said)
};

void Change(RoomPlayer* by, const Wish& wish) {
  const bool use = wish.list == PersonLists::MayNotUse;
  // An id with a comma would be read back as two, so it is turned away, as are unknown lists.
  if ((!use && wish.list != PersonLists::OfferedTalks) || wish.id.empty() || wish.id.find(',') != std::string::npos)
    return;
  if (!QueltPlayers::ByScript(by, {use ? "objects_set_usable" : "characters_offer_talk"}))
    return HubRights::Refuse(by, Ask);
  for (const int actor : wish.actors) {
    RoomPlayer* who = Net::Online() ? Net::WhoIs(actor) : nullptr;
    // Online, someone who has left is skipped. Offline, null stands for the person here.
    if (Net::Online() && !who) continue;
    const std::string_view before = Net::Info(who, wish.list);
    std::vector<std::string> ids = Text::Split(before, ",");
    // Taken out even when it is to be added, so an id never stands twice. Adding b to "a,b" gives
    // "a,b" and writes nothing; adding it to "b,a" writes "a,b".
    std::erase_if(ids, [&](const std::string& id) { return id.empty() || id == wish.id; });
    if (wish.on) ids.push_back(wish.id);
    const std::string now = Text::Join(ids, ",");
    if (now != before) Net::SetInfo(who, wish.list, now.empty() ? RoomValue() : RoomValue(now));
  }
}

// The others hear what was said to all once they have begun.
std::vector<RoomPlayer*> WhoHasBegun() {
  std::vector<RoomPlayer*> people = Net::Everyone();
  std::erase_if(people, std::not_fn(&ScoreDesk::HasBegun));
  return people;
}

// For those who were here it was done as it was said: asked for once more, it would undo what a script said next. Who
// begins anew hears it again.
void HearSaidToAll(RoomPlayer*, Wish wish) {
  static PerRun<std::set<std::string>> done;
  const int me = Net::MyNumber();
  // Skips the notice only for somebody who was in the request and hears this id for the first
  // time. Others ask for themselves alone.
  if (std::ranges::count(wish.actors, me) && done->insert(wish.said).second) return;
  wish.actors = {me};
  Net::Request(Ask, wish);
}

}  // namespace

void PersonLists::Boot() {
  Net::OnRequest(Ask, &Change, &Net::Anybody);
  Net::OnNotice(SayAll, &HearSaidToAll, [](const RoomPlayer* by) {
    return QueltPlayers::ByScript(by, {"objects_set_usable", "characters_offer_talk"});
  });
}

void PersonLists::Set(const char* list, std::string_view id, bool on, const ForPeople::People& people) {
  Wish wish{list, std::string(id), on, {}, {}};
  // Outside a room the entry has no player and counts as number 0.
  for (const RoomPlayer* player : people.some ? *people.some : WhoHasBegun())
    wish.actors.push_back(player ? player->person : 0);
  if (!wish.actors.empty()) Net::Request(Ask, wish);
  if (people.some) return;
  // A fresh id for each call, by which HearSaidToAll tells a repeated notice from a new one.
  wish.said = Secure::HexId().substr(0, 8);
  ForPeople::Tell(SayAll, std::string(list) + "/" + wish.id, wish, people);  // for those who come later
}

bool PersonLists::Has(const char* list, std::string_view id, const RoomPlayer* who) {
  // Compares whole entries: in "ab,c" the id "a" is not found. Without a given person it reads
  // one's own list.
  for (std::string_view rest = Net::Info(who ? who : Net::Me(), list); !id.empty() && !rest.empty();) {
    const size_t end = std::min(rest.find(','), rest.size());
    if (rest.substr(0, end) == id) return true;
    // The last entry has no comma after it, so the step is held to what is left.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return false;
}

}  // namespace Quelt::Creator
