/*
 * Keeps what this device knows of its room and passes the client's events on to the listeners of
 * QueltCreatorNet. One's own writes lie in written_ and hide the room's values until the room
 * confirms them or EchoSeconds have run; outside a room, here_ holds the values instead. A stay
 * goes from OnJoined to BeforeNews, which tells of the room and may begin to decide, and ends with
 * Leave. A drop that will be rejoined puts Leave off until LeftAfterDrop, and meanwhile Here()
 * gives the room that was left.
 */
#include "app/network/hub/HubRoom.h"

#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "rooms/values/KeptValues.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {
PerRun<Own<HubRoom>> hub;
}

HubRoom& HubRoom::Now() {
  if (!hub.Get()) {
    Multiplayer::Client();  // begins first, so that it ends after the hub
    hub = Make<HubRoom>();
  }
  return *hub.Get();
}

HubRoom::HubRoom() : client_(Multiplayer::Client()) {
  client_.RoomJoined.Listen(this, &HubRoom::OnJoined);
  client_.RoomLeft.Listen(this, &HubRoom::OnLeft);
  client_.Happened.Listen(this, &HubRoom::OnEvent);
  client_.RoomPropertiesChanged.Listen(this, &HubRoom::OnRoomChanged);
  client_.PropertiesChanged.Listen(this, &HubRoom::OnPlayerChanged);
  client_.PlayerEntered.Listen(this, &HubRoom::OnPlayerCame);
  client_.PlayerLeft.Listen(this, &HubRoom::OnPlayerLeft);
  client_.PlayerAway.Listen(this, &HubRoom::OnAwayChanged);
  client_.PlayerBack.Listen(this, &HubRoom::OnAwayChanged);
  client_.MasterChanged.Listen(this, &HubRoom::OnMaster);
  // The client hears "not ready" until this device decides, and again whenever NotReady has
  // something on its way.
  client_.notReady = [this] { return !decides_ || (*Net::NotReady)(); };
  client_.BeforeNews.Listen(this, &HubRoom::BeforeNews);
  VirtualWorldManager::leftAfterDrop->Listen(this, &HubRoom::LeftAfterDrop);
  Loop::Now().scenes.Listen(this, &HubRoom::EndFrame);
}

JoinedRoom* HubRoom::Here() const {
  return client_.room() ? client_.room() : Net::Reconnecting.Get() ? client_.left() : nullptr;
}

// Nobody hides by calling themselves one: the person whose program brought them is here as well.
bool HubRoom::IsExtra(const JoinedRoom& room, const RoomPlayer& player) {
  const auto says = [](const RoomPlayer& one) {
    const bool* extra = one.properties.Get<bool>(ExtraKey);
    return extra && *extra;
  };
  return says(player) && std::ranges::any_of(room.players, [&](const auto& entry) {
           return entry.second->userId == player.userId && !says(*entry.second);
         });
}

const std::vector<RoomPlayer*>& HubRoom::Everyone() {
  // Built once a frame. Joins, arrivals and departures set everyoneAt_ to -1, so that the next
  // call builds it anew within the same frame.
  if (everyoneAt_ == Clock::Frame()) return everyone_;
  everyoneAt_ = Clock::Frame();
  everyone_.clear();
  if (JoinedRoom* room = Here()) {
    for (auto& [actor, player] : room->players) {
      if (!IsExtra(*room, *player)) everyone_.push_back(player.Get());
    }
  }
  return everyone_;
}

std::vector<RoomPlayer*> HubRoom::WhoLeft() const {
  std::vector<RoomPlayer*> left;
  for (const auto& [actor, player] : gone_) left.push_back(player.Get());
  return left;
}

// ---- values

void HubRoom::Put(Values& values, int32_t whose, const std::string& key, const RoomValue& value) {
  // Emplace wouldn't replace an entry, so the old one goes first.
  if (auto found = values.find({whose, key}); found != values.end()) Drop(values, found);
  auto written = std::make_unique<Written>(key, value, flowed_);
  // The place's key is a view of the key in Written, whose address stays the same when the pointer
  // moves into the map. A view of the caller's key could dangle.
  Place place{whose, written->key};
  values.emplace(place, std::move(written));
}

void HubRoom::Drop(Values& values, Values::iterator found) {
  // Moved out before the erase: the map's key is a view into it, and texts read in this frame may
  // be too.
  replaced_.push_back(std::move(found->second));
  values.erase(found);
}

void HubRoom::Wrote(const RoomPlayer* player, const std::string& key, const RoomValue& value) {
  Put(written_, player ? player->actor : TheRoom, key, value);
}

void HubRoom::KeepHere(int32_t whose, const std::string& key, const RoomValue& value) { Put(here_, whose, key, value); }

const RoomValue* HubRoom::Fresh(int32_t whose, std::string_view key) const {
  if (written_.empty()) return nullptr;
  auto found = written_.find({whose, key});
  // Counts in flowed time: a write at 10 hides the room's value until just before 13.
  return found != written_.end() && flowed_ - found->second->at < Net::EchoSeconds ? &found->second->value : nullptr;
}

std::string_view HubRoom::Read(const RoomPlayer* player, std::string_view key) {
  if (player) {
    const RoomValue* fresh = Fresh(player->actor, key);
    return TextOf(fresh ? fresh : player->properties.Find(key));
  }
  auto found = here_.find({Myself, key});
  return found == here_.end() ? std::string_view() : TextOf(&found->second->value);
}

std::string_view HubRoom::ReadRoom(std::string_view key) {
  if (JoinedRoom* room = Here()) {
    const RoomValue* fresh = Fresh(TheRoom, key);
    return TextOf(fresh ? fresh : room->properties.Find(key));
  }
  auto found = here_.find({TheRoom, key});
  return found == here_.end() ? std::string_view() : TextOf(&found->second->value);
}

std::vector<std::pair<std::string, std::string>> HubRoom::StartingWith(const RoomPlayer* player,
                                                                       std::string_view prefix) {
  std::vector<std::pair<std::string, std::string>> all;
  auto add = [&](std::string_view key, const RoomValue& value) {
    if (key.starts_with(prefix) && !value.IsNull()) all.emplace_back(key, TextOf(&value));
  };
  JoinedRoom* room = Here();
  const int32_t whose = !player ? TheRoom : room ? player->actor : Myself;
  if (room) {
    for (const auto& [key, value] : player ? player->properties : room->properties) {
      // Room values under a fresh write are skipped here and taken from written_ below, so no key
      // comes twice. A fresh null thus takes the room's value off the list, as `add` leaves nulls
      // out.
      if (key.text() && !Fresh(whose, *key.text())) add(*key.text(), value);
    }
  }
  for (const auto& [place, written] : room ? written_ : here_) {
    // Stale writes are passed over, as the room's own value was taken above. Values in here_ don't
    // grow stale.
    if (place.whose == whose && (!room || Fresh(whose, place.key))) add(place.key, written->value);
  }
  return all;
}

std::string_view HubRoom::TextOf(const RoomValue* value) {
  if (!value) return {};
  if (const auto* text = value->As<std::string>()) return *text;
  std::string plain = std::visit(
      []<class T>(const T& number) -> std::string {
        if constexpr (std::same_as<T, bool>) {
          return number ? "True" : "False";
        } else if constexpr (std::integral<T>) {
          return std::to_string(number);
        } else if constexpr (std::floating_point<T>) {
          return Numbers::Shortest(number);
        } else {
          return {};
        }
      },
      value->any());
  // The set owns the new text, and its elements stay in place when it grows, so the view lasts
  // until EndFrame clears it. The number 7 becomes "7", and true becomes "True".
  return *plain_.insert(std::move(plain)).first;
}

// The room says what was written here: from now on its own value counts.
void HubRoom::Confirm(int32_t whose, const RoomTable& changes) {
  if (written_.empty()) return;
  for (const auto& [key, value] : changes) {
    auto found = key.text() ? written_.find({whose, *key.text()}) : written_.end();
    // Another value leaves the write standing: after writing 5 and then 6, the news of 5 doesn't
    // bring 5 back, and the news of 6 ends the write.
    if (found != written_.end() && found->second->value == value) Drop(written_, found);
  }
}

void HubRoom::EndFrame() {
  replaced_.clear();
  if (plain_.size() > 1000) plain_.clear();
  // While a world loads, what the room says waits; one's own writes have to last until it is heard. On a slow device
  // some of it always waits: there they last longer, but not for good.
  constexpr float WhileSomeWaits = 0.25f;
  // At a quarter of the speed, the 3 seconds of a write last 12.
  if (client_.room() && !client_.held()) flowed_ += Clock::RealDelta() * (client_.upToDate() ? 1 : WhileSomeWaits);
}

// ---- what happens in the room

void HubRoom::OnJoined() {
  for (Values* values : {&written_, &here_}) {
    while (!values->empty()) Drop(*values, values->begin());
  }
  // Changes that the post still holds count as fresh writes again, or reads would fall back to the
  // room's older values.
  client_.post.EachChange([&](int32_t whose, const RoomTable& changes) {
    for (const auto& [key, value] : changes) {
      if (key.text()) Put(written_, whose, *key.text(), value);
    }
  });
  everyoneAt_ = -1;
  const bool back = std::exchange(Net::Reconnecting.Get(), false);
  if (!back) {
    gone_.clear();
    PerRoomState::EndRoom();
  }
  if (!back || !entered_) return;  // all hear of it when its world has opened
  Net::Rejoined = true;
  (*Net::InRoomChanged)(true);
  Net::Rejoined = false;
}

void HubRoom::BeforeNews() {
  if (!std::exchange(entered_, true)) (*Net::InRoomChanged)(true);
  // Tried again with each call until this device is the master and nothing is on its way.
  if (!decides_) BeginToDecide();
}

// A device that decided while half of the scene is on its way would take the other half for lost.
void HubRoom::BeginToDecide() {
  if (!client_.IsMaster() || (*Net::NotReady)()) return;
  decides_ = true;
  (*Net::MasterChanged)();
}

void HubRoom::OnLeft() {
  everyoneAt_ = -1;
  Net::Reconnecting = VirtualWorldManager::DropWillRejoin();
  if (!Net::Reconnecting) Leave();
}

void HubRoom::LeftAfterDrop() {
  // Does nothing if OnJoined has already ended the reconnecting.
  if (std::exchange(Net::Reconnecting.Get(), false)) Leave();
}

void HubRoom::Leave() {
  everyoneAt_ = -1;
  decides_ = false;
  // Listeners hear of the end only if they heard of the beginning.
  if (std::exchange(entered_, false)) (*Net::InRoomChanged)(false);
  PerRoomState::EndRoom();
  ForgetMine();
}

// Most values of that room aren't taken along to the next.
void HubRoom::ForgetMine() {
  while (!written_.empty()) Drop(written_, written_.begin());
  // Gathered first, since removing while walking through the table would disturb the walk. A value
  // without a row goes too.
  std::vector<RoomKey> gone;
  for (const auto& [key, value] : client_.me().properties) {
    const KeptValues::Row* row = key.text() ? KeptValues::Find(KeptValues::Person, *key.text()) : nullptr;
    if (key.text() && !(row && row->until == KeptValues::Always)) gone.push_back(key);
  }
  for (const RoomKey& key : gone) client_.me().properties.Remove(key);
}

void HubRoom::OnEvent(const RoomEvent& event) {
  if (event.code != RequestCode && event.code != NoticeCode) return;
  const RoomList* list = event.content.As<RoomList>();
  // The content is the kind and then the text; anything shorter is dropped.
  if (!list || list->size() < 2) return;
  const std::string kind = (*list)[0].Or<std::string>({}), text = (*list)[1].Or<std::string>({});
  RoomPlayer* by = Net::WhoIs(event.sender);
  const auto gone = gone_.find(event.sender);
  // Set just while the handler runs, so that rights can be checked for a sender who has left.
  left = gone == gone_.end() ? nullptr : gone->second.Get();
  if (event.code == NoticeCode) {
    Net::Handle(Net::notices_, kind, by, text);
  } else if (client_.IsMaster()) {
    // Requests that reach a device which isn't the master are dropped.
    Net::Handle(Net::requests_, kind, by, text);
  }
  left = nullptr;
}

// False for a kind that nobody registered. Outside a room the sender isn't checked.
bool HubRoom::MayTell(std::string_view kind, RoomPlayer* by) {
  const auto found = Net::notices_->find(kind);
  if (found == Net::notices_->end()) return false;
  const Net::MaySend from = found->second.from;
  return !Net::Online() || from(by ? by : Now().left);
}

void HubRoom::Tell(std::string_view kind, RoomPlayer* by, const std::string& text) {
  Net::Handle(Net::notices_, kind, by, text);
}

void HubRoom::OnRoomChanged(const RoomTable& changes) {
  Confirm(TheRoom, changes);
  (*Net::RoomChanged)(changes);
}

void HubRoom::OnPlayerChanged(RoomPlayer& player, const RoomTable& changes) {
  Confirm(player.actor, changes);
  (*Net::PlayerChanged)(&player, changes);
}

void HubRoom::OnPlayerCame(RoomPlayer& player) {
  everyoneAt_ = -1;
  const JoinedRoom* room = Here();
  if (!room || !IsExtra(*room, player)) (*Net::PlayerArrived)(player);
}

void HubRoom::OnPlayerLeft(RoomPlayer& player) {
  everyoneAt_ = -1;
  // Kept by actor number for WhoLeft and for messages that arrive after their sender has gone.
  gone_[player.actor] = Own<RoomPlayer>(player);
  (*Net::PlayerLeft)(player);
}

void HubRoom::OnAwayChanged(RoomPlayer& player) { (*Net::AwayChanged)(player); }

void HubRoom::OnMaster(RoomPlayer*) {
  // Before the world has opened, BeforeNews sees to deciding.
  if (!entered_) return;
  // A new master with things still on their way doesn't decide yet; BeforeNews takes it up later.
  // Losing the role ends deciding at once.
  decides_ = client_.IsMaster() && !(*Net::NotReady)();
  (*Net::MasterChanged)();
}

}  // namespace Quelt::Creator
