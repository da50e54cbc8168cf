/*
 * Passes on what the bot has answered, and tells the rest of the service who is in the room and
 * what stands there. OnCall leads to OnBotAnswer; the other methods only read. They take names and
 * accounts from the state's places, and from `members_` whether a line is up, since a member who
 * is away stays there without a peer.
 */
#include "base/Text.h"
#include "rooms/bot/BotAnswer.h"
#include "service/rooms/PageLocks.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"

// Tells everybody what the chat-bot has answered one person. Nobody can put words into its mouth: the service knows the
// answer, and the room writes who asked.
void Room::OnBotAnswer(Peer& peer, int32_t view, bool toOthers, std::string_view arguments) {
  const RoomValue value = WireReader(arguments).Get();
  const RoomList* list = value.As<RoomList>();
  // The list holds id, name, question, answer and language. The name at index 1 isn't read: the
  // room puts the nickname of the sender's place there.
  if (!toOthers || !list || list->size() != 5) return Refuse(peer, "an answer of the bot that makes no sense");
  const int32_t *id = (*list)[0].As<int32_t>(), *language = (*list)[4].As<int32_t>();
  const std::string *question = (*list)[2].As<std::string>(), *said = (*list)[3].As<std::string>();
  if (!id || !language || !question || !said || !front_.WasAnswered(peer.user, *question, *said))
    return Refuse(peer, "an answer that the bot never gave");
  std::string told, heard;
  WireWriter(heard).PutAsValue({*id, state_->places().at(peer.actor).nickname, *question, *said, *language});
  Protocol::Append(told, Protocol::Tell::Call, [&](WireWriter& writer) {
    writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(view).Text(BotAnswer::Call).Raw(heard);
  });
  ToReceivers(told, Protocol::To::Others, {}, peer.actor);
}

namespace {

// The first argument of a call that was kept, where it is a text.
std::string FirstArgument(const RoomState::Kept& call) {
  // The value has to outlive the pointer to its list, so it gets a name here.
  const RoomValue value = call.Arguments();
  const RoomList* arguments = value.As<RoomList>();
  return arguments && !arguments->empty() ? (*arguments)[0].Or<std::string>("") : "";
}

}  // namespace

// One account may have several places, and each with a line gives a seat. A member without a place
// in the state would make `at` throw.
std::vector<RoomSeat> Room::SeatsOf(const std::string& user) const {
  std::vector<RoomSeat> seats;
  for (const auto& [actor, member] : members_) {
    if (member.peer && state_->places().at(actor).user == user) seats.push_back({state_->name(), actor, scene_});
  }
  return seats;
}

// The holder is an actor number that may have no place; `find` turns that into the empty answer.
std::string Room::WhoEdits(std::string_view page) const {
  const auto place = state_->places().find(PageLocks::HolderOf(*state_, page, RoomClock::Short(clock_.Now())));
  return place == state_->places().end() ? "" : place->second.user;
}

std::optional<WhatIsHere> Room::Around(const std::string& user) const {
  constexpr size_t NumberAt = 6;  // in what elements are created with
  const bool here = std::ranges::any_of(
      members_, [&](const auto& one) { return one.second.peer && state_->places().at(one.first).user == user; });
  if (!here) return std::nullopt;
  const auto master = state_->places().find(master_);
  // Compared by account, so it holds for whichever of his places is the master's.
  WhatIsHere found{.scene = scene_, .decides = master != state_->places().end() && master->second.user == user};
  for (const auto& [actor, member] : members_) {
    if (member.peer) found.people.push_back(state_->places().at(actor).nickname);
  }
  // From a view to its index in `found.things`, which stays right while the vector grows.
  std::map<int32_t, size_t> places;
  for (const auto& [number, kept] : state_->kept()) {
    if (kept.code == Protocol::Spawned) {
      const RoomTable* table = kept.content.As<RoomTable>();
      const int32_t* view = table ? table->Get<int32_t>("photonviewid") : nullptr;
      const RoomList* with = table ? table->Get<RoomList>("customdata") : nullptr;
      // With the number at index 6, a list of six elements is too short and its thing is left out.
      if (!view || !with || with->size() <= NumberAt) continue;
      places[*view] = found.things.size();
      found.things.push_back({(*with)[NumberAt].Or<std::string>(""), ""});
    } else if (kept.code < 0 && (kept.name.ends_with("RPC_SetName") || kept.name.ends_with("_Props_and_spawn"))) {
      // A name counts only if its thing came earlier in this loop. Of several names for one view,
      // the last one met stays.
      const auto place = places.find(kept.view);
      if (place != places.end()) found.things[place->second].name = FirstArgument(kept);
    }
  }
  return found;
}
