/*
 * Remembers which elements are gone, and whether makers removed them or play took them. Local sets
 * cover the current visit, while marks in the room's properties reach the others there.
 * `WasRemoved` asks both, and `TakenByPlay` joins the records kept here with those the room's
 * marks point to.
 */
#include "app/space/elements/QueltRemovedObjects.h"

#include "app/backend/records/SceneDocument.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/scene/SceneMaker.h"

namespace {

std::string KeyOf(const std::string& id) { return "quelt.removed." + id; }

const std::string Taken = "quelt.taken.";  // by play

bool RoomKnows(const std::string& id) {
  JoinedRoom* room = Multiplayer::Client().room();
  return room && !id.empty() && room->properties.Find(std::string_view(KeyOf(id)));
}

}  // namespace

// An element born in visit 3 that ends once the count is 4 is ignored by `Note`, so tearing down a
// world fills no set of the next.
void QueltRemovedObjects::NextVisit() {
  ++visit.Get();
  removed->clear();
  taken->clear();
  kept->clear();
}

void QueltRemovedObjects::Note(const std::string& id, int bornInVisit, bool byPlay) {
  // Elements that end with their world weren't removed from it.
  if (!id.empty() && bornInVisit == visit) (byPlay ? taken : removed)->insert(id);
}

void QueltRemovedObjects::Keep(std::shared_ptr<const IQueltRecord> record) {
  kept.Get()[record->randomNumber.value_or("")] = std::move(record);
}

std::vector<std::shared_ptr<const IQueltRecord>> QueltRemovedObjects::TakenByPlay() {
  std::vector<std::shared_ptr<const IQueltRecord>> all;
  for (const auto& [id, record] : *kept) {
    if (taken->contains(id)) all.push_back(record);
  }
  const JoinedRoom* room = Multiplayer::Client().room();
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!room || !maker) return all;
  for (const auto& [key, value] : room->properties) {
    if (!key.text() || !key.text()->starts_with(Taken)) continue;
    // "quelt.taken.42" gives "42".
    const std::string id = key.text()->substr(Taken.size());
    // Skips what was already added from `kept` or what the makers removed. For the rest only the
    // saved state is known here, and a copy of it is handed out.
    const IQueltRecord* saved = kept->contains(id) || WasRemoved(id) ? nullptr : maker->FindObjectDataByApiID(id);
    if (saved) all.push_back(saved->Copy());
  }
  return all;
}

bool QueltRemovedObjects::WasRemoved(const std::string& id) { return removed->contains(id) || RoomKnows(id); }

void QueltRemovedObjects::TellRoom(const std::string& id) {
  // Both marks change in one call, so an element its makers removed no longer counts as taken by
  // play.
  if (!id.empty()) Multiplayer::Client().SetRoomProperties({{KeyOf(id), true}, {Taken + id, nullptr}});
}

void QueltRemovedObjects::TellTaken(const std::string& id) {
  if (!id.empty()) Multiplayer::Client().SetRoomProperties({{Taken + id, true}});
}

void QueltRemovedObjects::Settle(const std::set<std::string>& saved) {
  RoomTable changes;
  for (const std::string& id : saved) {
    // Only marks the room really has are cleared, and with none nothing is sent.
    if (RoomKnows(id)) changes[KeyOf(id)] = nullptr;
  }
  if (!changes.empty()) Multiplayer::Client().SetRoomProperties(changes);
}

void QueltRemovedObjects::Forget(const std::string& id) {
  removed->erase(id);
  taken->erase(id);
  kept->erase(id);
  Settle({id});
}
