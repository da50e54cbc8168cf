/*
 * Builds the list of people in the current room from the network's players and publishes the
 * user's own picture to them. Events only set dirty_; OnLateFrame then rebuilds the whole list
 * once, however many came in that frame, and raises Changed. Until then People still shows the
 * earlier state.
 */
#include "app/together/friends/QueltRoomPeople.h"

#include "app/backend/client/QueltRest.h"
#include "app/backend/session/UserData.h"
#include "app/network/Multiplayer.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Social {

namespace {

constexpr std::string_view ImageKey = "img", UserIdKey = "uid";

int AccountOf(const RoomPlayer& player) {
  // The player's own id goes first, then the property, which may be a number or text. Whatever
  // can't be read or is negative becomes 0, so "-5" as text gives 0.
  if (const int id = Numbers::ParseInt(player.userId).value_or(0); id > 0) return id;
  if (const int32_t* number = player.properties.Get<int32_t>(UserIdKey)) return std::max(*number, 0);
  const std::string* text = player.properties.Get<std::string>(UserIdKey);
  return text ? std::max(Numbers::ParseInt(*text).value_or(0), 0) : 0;
}

bool MayShow(std::string_view link) { return QueltRest::IsOwnPicture(link) && QueltRest::IsPersonPicture(link); }

}  // namespace

const RoomPerson* QueltRoomPeople::Find(int userId) {
  const auto found = std::ranges::find(*People, userId, &RoomPerson::userId);
  // Several people may have the id 0 at once, so it must not find any of them.
  return userId > 0 && found != People->end() ? &*found : nullptr;
}

bool QueltRoomPeople::IsHere(int userId) {
  const RoomPerson* person = Find(userId);
  return person && !person->isLocal;
}

void QueltRoomPeople::OnCreate() {
  Instance = this;
  RoomClient& client = Multiplayer::Client();
  // After the service has started anew, people come back to places that were kept for them.
  for (Event<RoomPlayer&>* event : {&client.PlayerEntered, &client.PlayerBack, &client.PlayerAway, &client.PlayerLeft})
    event->Listen(this, [this](RoomPlayer&) { MarkDirty(); });
  client.PropertiesChanged.Listen(this, &QueltRoomPeople::OnProperties);
  QueltAvatarAccount::Changed->Listen(this, [](const std::string&) { PublishPicture(); });  // it shows the new avatar
}

void QueltRoomPeople::OnProperties(RoomPlayer&, const RoomTable& changes) {
  if (changes.Find(ImageKey) || changes.Find(UserIdKey)) MarkDirty();
}

void QueltRoomPeople::OnLateFrame() {
  const bool inRoom = Multiplayer::InRoom();
  // True both on entering and on leaving; after leaving, the rebuild empties the list.
  if (std::exchange(wasInRoom_, inRoom) != inRoom) {
    dirty_ = true;
    if (inRoom) PublishPicture();
  }
  if (std::exchange(dirty_, false)) Rebuild();
}

void QueltRoomPeople::PublishPicture() {
  const UserData* user = UserData::Instance.Get();
  const std::string image = user && MayShow(user->image) ? user->image : "";
  RoomPlayer& me = Multiplayer::Client().me();
  const std::string* shown = me.properties.Get<std::string>(ImageKey);  // perhaps of who was signed in here before
  // A missing picture equals an empty one, so nothing is sent when there is none on either side.
  // An empty one is sent to clear a picture shown before.
  if ((shown ? *shown : "") != image) Multiplayer::Client().SetProperties(me, {{std::string(ImageKey), image}});
}

void QueltRoomPeople::Rebuild() {
  People->clear();
  const JoinedRoom* room = Multiplayer::Client().room();
  const int me = room ? AccountOf(Multiplayer::Client().me()) : 0;
  for (const auto& [actor, player] : room ? room->players : std::map<int32_t, Own<RoomPlayer>>()) {
    if (player->inactive) continue;
    RoomPerson person{.actor = actor, .userId = AccountOf(*player), .name = Text::Trim(player->nickname)};
    // Somebody without a nickname is shown by actor number, such as "#3".
    if (person.name.empty()) person.name = "#" + std::to_string(actor);
    const std::string* image = player->properties.Get<std::string>(ImageKey);
    if (image && MayShow(*image)) person.image = *image;
    // One's other device has the same account and nickname. Without the check that me isn't 0,
    // people with unknown accounts who share one's nickname would count as oneself.
    person.isLocal =
        player->local || (me && person.userId == me && player->nickname == Multiplayer::Client().me().nickname);
    People->push_back(std::move(person));
  }
  std::ranges::stable_sort(*People, [](const RoomPerson& a, const RoomPerson& b) {
    return a.isLocal != b.isLocal ? a.isLocal : Text::Order(a.name, b.name) < 0;
  });
  (*Changed)();
}

}  // namespace Quelt::Social
