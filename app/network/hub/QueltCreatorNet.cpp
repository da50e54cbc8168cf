/*
 * Carries requests, notices and shared values between the features and the room. In a room,
 * messages go out through the client's post and come in through HubRoom, which hands them to
 * Handle; outside one, SendRequest and SendNotice call Handle directly. Handle finds the handler,
 * checks the sender and runs it. Values go to the hub first, so that they can be read at once, and
 * then to the post.
 */
#include "app/network/hub/QueltCreatorNet.h"

#include "app/backend/session/UserData.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRights.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/Unanswered.h"
#include "base/Log.h"
#include "rooms/values/KeptValues.h"

namespace Quelt::Creator {

void QueltCreatorNet::Boot() {
  HubRoom::Now();
  HubRights::Boot();
}

// ---- messages

void HubMessage::Unreadable(const std::string& why) const {
  Log::Warning("[QueltCreatorNet] Unreadable '" + std::string(kind) + "': " + why);
}

void QueltCreatorNet::Handle(Handlers& handlers, std::string_view kind, RoomPlayer* by, const std::string& text) {
  auto found = handlers.find(kind);
  if (found == handlers.end() || !found->second.handler)
    return Log::Warning("[QueltCreatorNet] Nothing handles '" + std::string(kind) + "'.");
  Registered registered = found->second;  // it may register others while it runs
  // Requests sent before somebody left still count, if they were allowed then.
  if (Online() && !registered.from(by ? by : HubRoom::Now().left)) {
    // Whoever sent a refused request gets an answer; a refused notice just leaves a line in the
    // log.
    if (&handlers == &*requests_) return HubRights::Refuse(by, kind);
    return Log::Warning("[QueltCreatorNet] " + (by ? NameOf(by) : "Somebody who left") + " may not send '" +
                        std::string(kind) + "'.");
  }
  // What a handler throws ends here in the log and doesn't reach the event that brought the
  // message.
  try {
    registered.handler({kind, by, text});
  } catch (...) {
    LogEscaped("[QueltCreatorNet] A handler", std::current_exception());
  }
}

bool QueltCreatorNet::IsDecider(const RoomPlayer* by) {
  JoinedRoom* room = HubRoom::Now().Here();
  // False without a sender or a room.
  return by && room && room->master == by->actor;
}

void QueltCreatorNet::SendRequest(std::string_view kind, const std::string& text) {
  // Handled before this returns, with null as the sender.
  if (!Online()) return Handle(requests_, kind, nullptr, text);
  RoomPost& post = Multiplayer::Client().post;
  const RoomList request{kind, text};
  if (const auto found = requests_->find(kind); found != requests_->end())
    HubRights::CheckOwn(HubRoom::RequestCode, kind, found->second.from);
  // A master whose scene is still on its way doesn't decide yet, so its request also goes out to
  // the master instead of being handled here at once.
  if (!Decides()) {
    Unanswered::Asked(kind);
    return post.Raise(HubRoom::RequestCode, request, Protocol::To::Master);
  }
  // The post gets the request along with the function that carries it out here, with this player
  // as the sender.
  post.Decide(HubRoom::RequestCode, request, [&] { Handle(requests_, kind, Me(), text); });
}

void QueltCreatorNet::SendNotice(std::string_view kind, const std::string& text, RoomPlayer* to) {
  // A notice to oneself skips the room, also when one is in it, so it doesn't wait for its turn in
  // the room's order.
  if (!Online() || (to && to == Me())) return Handle(notices_, kind, Me(), text);
  if (const auto found = notices_->find(kind); found != notices_->end())
    HubRights::CheckOwn(HubRoom::NoticeCode, kind, found->second.from);
  RoomPost& post = Multiplayer::Client().post;
  const auto keep = waiting_->contains(kind) ? Protocol::Keep::UntilHeard : Protocol::Keep::No;
  // One's own handler isn't called here: it runs when the room brings the notice back.
  if (!to) return post.Raise(HubRoom::NoticeCode, RoomList{kind, text}, Protocol::To::All, keep);
  Unanswered::Told(kind, *to);
  post.RaiseTo(to->actor, HubRoom::NoticeCode, RoomList{kind, text}, keep);
}

// ---- who is here

bool QueltCreatorNet::Online() { return HubRoom::Now().Here(); }
bool QueltCreatorNet::Here() { return HubRoom::Now().IsHere(); }
bool QueltCreatorNet::Decides() { return !Online() || HubRoom::Now().Decides(); }
RoomPlayer* QueltCreatorNet::Me() { return Online() ? &Multiplayer::Client().me() : nullptr; }
const std::vector<RoomPlayer*>& QueltCreatorNet::EveryoneNow() { return HubRoom::Now().Everyone(); }

RoomPlayer* QueltCreatorNet::Find(int32_t actor) {
  JoinedRoom* room = HubRoom::Now().Here();
  return room ? room->Find(actor) : nullptr;
}

RoomPlayer* QueltCreatorNet::WhoIs(int32_t number) {
  JoinedRoom* room = HubRoom::Now().Here();
  return room ? room->WhoIs(number) : nullptr;
}

std::vector<RoomPlayer*> QueltCreatorNet::WhoLeft() { return HubRoom::Now().WhoLeft(); }

std::string QueltCreatorNet::AccountOf(const RoomPlayer* player) {
  // Null means the user of this device; the result is empty while there is no user data.
  if (player) return player->userId;
  return UserData::Instance ? UserData::Instance->id : std::string();
}

std::string QueltCreatorNet::NameOf(const RoomPlayer* player) {
  // Without a nickname the actor number serves, such as "#4".
  if (player) return player->nickname.empty() ? "#" + std::to_string(player->actor) : player->nickname;
  return UserData::Instance ? UserData::Instance->username : std::string();
}

// ---- shared values

std::string_view QueltCreatorNet::Info(const RoomPlayer* player, std::string_view key) {
  return HubRoom::Now().Read(player, key);
}

namespace {

// Judges only rows that name nobody but the owner and the master; with other bits, or none, it
// says yes. For the room's values `whose` is null, so there just the master's bit can allow it.
bool MayWrite(const KeptValues::Row& row, const RoomPlayer* whose) {
  RoomClient& client = Multiplayer::Client();
  const bool isKnown = row.who && !(row.who & ~(KeptValues::Own | KeptValues::Master));  // else the service knows it
  return !client.room() || !isKnown || (row.who & KeptValues::Own && whose == &client.me()) ||
         (row.who & KeptValues::Master && client.IsMaster());
}

// Without a row nobody knows how long a value lasts, and the service drops what isn't ours to write: others would never
// hear of it. Tests fail where that is said.
void CheckRows(KeptValues::Whose kind, const RoomPlayer* whose, const RoomTable& values) {
  // Complaints go to the log and the write goes on. Keys must be texts.
  for (const auto& [key, value] : values) {
    const KeptValues::Row* row = KeptValues::Find(kind, *key.text());
    if (!row)
      Log::Error("[Rights] The value '" + *key.text() + "' has no row in rooms/values/KeptValues.h.");
    else if (!MayWrite(*row, whose))
      Log::Error("[Rights] The value '" + *key.text() + "' isn't ours to write.");
  }
}

}  // namespace

void QueltCreatorNet::SetInfo(RoomPlayer* player, const RoomTable& values) {
  CheckRows(KeptValues::Person, player, values);
  HubRoom& hub = HubRoom::Now();
  // Outside a room the value is kept for this device itself, whichever player is named.
  const bool shared = player && Online();
  for (const auto& [key, value] : values) {
    if (shared)
      hub.Wrote(player, *key.text(), value);
    else
      hub.KeepHere(HubRoom::Myself, *key.text(), value);
  }
  // In a room PlayerChanged isn't told here: HubRoom tells it when the room's news comes.
  if (shared) return Multiplayer::Client().post.Set(player->actor, values);
  (*PlayerChanged)(nullptr, values);
}

std::string_view QueltCreatorNet::RoomInfo(std::string_view key) { return HubRoom::Now().ReadRoom(key); }

void QueltCreatorNet::SetRoomInfo(const RoomTable& values) {
  CheckRows(KeptValues::Room, nullptr, values);
  HubRoom& hub = HubRoom::Now();
  const bool shared = Online();
  // Written to the hub before anybody is told, so that listeners read the new value.
  for (const auto& [key, value] : values) {
    if (shared)
      hub.Wrote(nullptr, *key.text(), value);
    else
      hub.KeepHere(HubRoom::TheRoom, *key.text(), value);
  }
  if (!shared) return (*RoomChanged)(values);
  // In a room RoomWritten is told now, and RoomChanged when the news comes back. Outside,
  // RoomChanged alone is told.
  Multiplayer::Client().post.Set(HubRoom::TheRoom, values);
  (*RoomWritten)(values);
}

std::vector<std::pair<std::string, std::string>> QueltCreatorNet::InfoStartingWith(const RoomPlayer* player,
                                                                                   std::string_view prefix) {
  return HubRoom::Now().StartingWith(player, prefix);
}

std::vector<std::pair<std::string, std::string>> QueltCreatorNet::RoomInfoStartingWith(std::string_view prefix) {
  return HubRoom::Now().StartingWith(nullptr, prefix);
}

}  // namespace Quelt::Creator
