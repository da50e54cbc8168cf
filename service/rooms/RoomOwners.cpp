#include "service/rooms/Room.h"

using Protocol::Say;
using Protocol::Tell;

int32_t Room::ActingOwner(int32_t view) const {
  int32_t owner = state_->owners().Of(view);
  return members_.contains(owner) ? owner : master_;
}

// A player's numbers are his alone, also for what is yet to come.
bool Room::MayMake(const Peer& peer, int32_t view) const {
  const int32_t creator = Protocol::Creator(view);
  return view > 0 && (creator ? creator == peer.actor : May(peer, Rights::Master | Rights::Edit));
}

bool Room::MayEnd(const Peer& peer, int32_t view) const {
  return view > 0 && (SpeaksFor(peer, view) || (state_->FreeForAll(view) && !HeldByAnother(view, peer.actor)));
}

// People are nobody else's, and what doesn't exist yet can't change hands.
bool Room::ChangesHands(int32_t view) const {
  return view > 0 && !state_->IsBody(view) && (!Protocol::Creator(view) || state_->Exists(view));
}

void Room::SetOwner(int32_t view, int32_t actor) {
  held_.erase(view);
  if (state_->SetOwner(view, actor)) Announce(Tell::Owner, [&](WireWriter& to) { to.Int(view).Int(actor); });
}

bool Room::HeldByAnother(int32_t view, int32_t actor) const {
  auto held = held_.find(view);
  return held != held_.end() && held->second != actor;
}

void Room::OnHold(Peer& peer, WireReader& record) {
  const bool held = record.Byte();
  const int32_t view = record.Int();
  if (!record.Whole()) return Refuse(peer, "a hold that makes no sense");
  if (ActingOwner(view) != peer.actor) return;  // it was given away before he took hold of it
  if (!held) {
    held_.erase(view);
  } else if (held_.size() < RoomState::MostViews) {
    held_[view] = peer.actor;
  }
}

void Room::OnOwner(Peer& peer, Say what, WireReader& record) {
  int32_t owner, view;
  if (what == Say::FreeForAll) {
    bool free = record.Byte();
    for (uint64_t count = record.Count(); count > 0 && record.ok(); --count) {
      view = record.Int();
      if (record.ok() && SpeaksFor(peer, view) && !state_->IsBody(view)) state_->SetFreeForAll(view, free, peer.user);
    }
    return;
  }
  view = record.Int();
  owner = ActingOwner(view);
  if (what == Say::GiveOwner) {
    int32_t to = record.Int();
    if (!record.Whole() || (to && !members_.contains(to))) return Refuse(peer, "an object for nobody");
    if (!ChangesHands(view)) return Refuse(peer, "an object that can't change hands");
    if (owner == peer.actor) return SetOwner(view, to);
    if (to == peer.actor && state_->FreeForAll(view)) {
      if (!HeldByAnother(view, peer.actor)) return SetOwner(view, to);
      // He didn't wait for the answer, so he has to hear whose it still is.
      return Announce(Tell::Owner, [&](WireWriter& writer) { writer.Int(view).Int(owner); }, 0, peer.actor);
    }
    return Refuse(peer, "another player's object away");
  }
  if (!record.Whole() || view <= 0) return Refuse(peer, "a request that makes no sense");
  const bool may = ChangesHands(view), free = state_->FreeForAll(view), held = HeldByAnother(view, peer.actor);
  auto found = members_.find(owner);
  // An editor takes a thing at once, also from somebody who plays with it.
  const bool before = peer.may & Rights::Edit && found != members_.end() && found->second.peer &&
                      !(found->second.peer->may & Rights::Edit);
  if (owner == peer.actor || (may && (before || (free && !held)))) return SetOwner(view, peer.actor);
  if (!may || held || found == members_.end() || !found->second.peer) {
    return Announce(Tell::OwnerRefused, [&](WireWriter& to) { to.Int(view); }, 0, peer.actor);
  }
  Announce(Tell::OwnerAsked, [&](WireWriter& to) { to.Int(view).Int(peer.actor); }, 0, owner);
}
