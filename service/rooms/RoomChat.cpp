/*
 * Checks a chat message, writes the sender's nickname into it and tells it to everybody. OnCall
 * brings every call here that is on the chat's view or ends with its name.
 */
#include "base/Text.h"
#include "rooms/wire/Chat.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"

// Chat: everybody may write to everybody, and nobody takes it back.
void Room::OnChat(Peer& peer, int32_t view, bool toAll, std::string_view arguments) {
  const RoomValue value = WireReader(arguments).Get();
  const RoomList* list = value.As<RoomList>();
  const std::string* text = list && list->size() == 2 ? (*list)[0].As<std::string>() : nullptr;
  if (view != Chat::View || !toAll || !text || Text::IsBlank(*text) || Text::Length(*text) > Chat::Longest)
    return Refuse(peer, "a message that isn't one to everybody");
  // Taken after the checks, so a malformed message uses up none of his pace.
  if (!members_[peer.actor].writing.Take(NetLoop::Now(), 1)) return Refuse(peer, "more messages than anybody reads");
  std::string told, said;
  WireWriter(said).PutAsValue({*text, state_->places().at(peer.actor).nickname});
  Protocol::Append(told, Protocol::Tell::Call, [&](WireWriter& writer) {
    writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(view).Text(Chat::Call).Raw(said);
  });
  ToReceivers(told, Protocol::To::All, {}, peer.actor);
  // Told before it is kept: if there is no room, those present have still heard it.
  if (!state_->KeepCall(view, std::string(Chat::Call), std::move(told), Chat::MostKept))
    Refuse(peer, "more than a room can keep");
}
