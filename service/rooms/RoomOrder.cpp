#include "service/rooms/Room.h"

using Protocol::Tell;

bool Room::KeepsOrder(const std::string& user) const {
  return state_->properties().Find(std::string_view(Moderation::PromotedKey(user))) ||
         front_.RightsOf(user, scene_).keepsOrder;
}

bool Room::Writes(const Peer& peer) const { return front_.RightsOf(peer.user, scene_).writes; }

bool Room::Edits(const Peer& peer) const { return front_.RightsOf(peer.user, scene_).edits; }

void Room::Mark(std::string key, bool on) {
  const RoomTable changes{{std::move(key), on ? RoomValue(true) : RoomValue()}};
  if (state_->SetProperties(0, changes, {})) {
    Announce(Tell::Properties, [&](WireWriter& to) { to.Int(0).Put(changes); });
  }
}

// Answers whether the others may hear it.
bool Room::Moderate(Peer& peer, int32_t view, std::string_view name, std::string_view arguments) {
  if (!KeepsOrder(peer.user)) return false;
  auto target = state_->places().find(state_->owners().Of(view));
  if (target == state_->places().end()) return name != Moderation::Ban;
  const std::string user = target->second.user;
  if (name == Moderation::Promote) {
    const RoomValue value = WireReader(arguments).Get();
    const RoomList* list = value.As<RoomList>();
    const bool* on = list && !list->empty() ? (*list)[0].As<bool>() : nullptr;
    if (!on) return false;
    Mark(Moderation::PromotedKey(user), *on);
  }
  if (name == Moderation::Ban) {
    if (front_.RightsOf(user, scene_).keepsOrder) return false;
    Mark(Moderation::PromotedKey(user), false);
    Mark(Moderation::BanKey(user), true);
    front_.SentOut(id(), user);
    // His program says goodbye and leaves; one that doesn't is shown out.
    loop_.After(Farewell, [self = weak_from_this(), user] {
      if (auto room = self.lock()) room->ShowOut(user);
    });
  }
  return true;
}

void Room::ShowOut(const std::string& user) {
  std::vector<int32_t> actors;
  for (auto& [actor, place] : state_->places()) {
    if (place.user == user) actors.push_back(actor);
  }
  for (int32_t actor : actors) {
    if (std::shared_ptr<Peer> peer = members_[actor].peer) {
      OnLeave(*peer, false);
    } else {
      Lapse(actor);
    }
  }
}
