#include "base/Text.h"
#include "rooms/Calls.h"
#include "service/rooms/Authoring.h"
#include "service/rooms/PageLocks.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"

using Protocol::Tell;
using Protocol::To;

// Whoever is here decides himself about what is his.
bool Room::Decides(const Peer& peer, int32_t view) const {
  int32_t owner = state_->owners().Of(view);
  auto member = members_.find(owner);
  return owner == peer.actor || member == members_.end() || !member->second.peer;
}

void Room::OnEvent(Peer& peer, WireReader& record) {
  uint8_t code = record.Byte();
  auto to = static_cast<To>(record.Byte());
  std::vector<int32_t> some;
  if (to == To::Some) {
    some.resize(std::min<uint64_t>(record.Count(), record.rest().size()));
    for (int32_t& actor : some) actor = record.Int();
  }
  auto keep = static_cast<Protocol::Keep>(record.Byte());
  std::string_view content = record.Skip();
  if (!record.Whole() || to > To::Some || keep > Protocol::Keep::Remove)
    return Refuse(peer, "an event that makes no sense");
  if (Authoring::IsEvent(code) && !Writes(peer)) return Refuse(peer, "a program that isn't his");
  if (Authoring::IsEdit(code)) {
    const RoomValue edit = WireReader(content).Get();
    const std::string* text = edit.As<std::string>();
    if (!text || !PageLocks::MayEdit(*state_, *text, peer.actor, RoomClock::Short(clock_.Now())))
      return Refuse(peer, "an edit of a page that isn't his");
  }
  if (code == Protocol::Deleted || code == Protocol::Spawned) {
    RoomValue object = WireReader(content).Get();
    const RoomTable* table = object.As<RoomTable>();
    const int32_t* view = table ? table->Get<int32_t>("photonviewid") : nullptr;
    const bool ends = code == Protocol::Deleted || keep == Protocol::Keep::Remove;
    if (!view || (!Decides(peer, *view) && !(ends && state_->FreeForAll(*view)))) {
      return Refuse(peer, ends ? "the end of another player's object" : "an object in another player's name");
    }
  }
  if (keep == Protocol::Keep::Remove) return state_->ForgetEvents(code, WireReader(content).Get());
  std::string told;
  if (to == To::Master && keep == Protocol::Keep::No) {
    WireWriter(told).Int(peer.actor).Byte(code).Raw(content);
    if (!state_->Ask(told)) return Refuse(peer, "more requests than a room can keep");
    return TellMaster(state_->asked().rbegin()->first, told);
  }
  if (code == Protocol::Deleted && !Edits(peer)) {
    // Else authors would save the space without it.
    const int32_t view = *WireReader(content).Get().As<RoomTable>()->Get<int32_t>("photonviewid");
    std::string none;
    WireWriter(none).PutAsValue(RoomList());
    Protocol::Append(told, Tell::Call, [&](WireWriter& writer) {
      writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(view).Text(Authoring::DeletedByPlay).Raw(none);
    });
    ToReceivers(told, to, some, peer.actor);
    told.clear();
  }
  Protocol::Append(told, Tell::Event, [&](WireWriter& writer) { writer.Int(peer.actor).Byte(code).Raw(content); });
  ToReceivers(told, to, some, peer.actor);
  if (keep == Protocol::Keep::Yes && !state_->KeepEvent(code, std::move(told))) {
    Refuse(peer, "more than a room can keep");
  }
}

void Room::OnCall(Peer& peer, WireReader& record) {
  int32_t view = record.Int();
  std::string_view name = record.Text();
  auto to = static_cast<To>(record.Byte());
  std::vector<int32_t> some;
  if (to == To::Some) some = {record.Int()};
  bool keep = record.Byte();
  std::string_view arguments = record.Skip();
  if (!record.Whole() || to > To::Some || name.size() > 300 || !Text::IsValid(name)) {
    return Refuse(peer, "a call that makes no sense");
  }
  // Programs run "play:RPC_SetMuted" as "RPC_SetMuted".
  std::string_view run = name;
  while (run.starts_with(Calls::ByPlay)) run.remove_prefix(Calls::ByPlay.size());
  if (Moderation::IsCall(run) && !Moderate(peer, view, run, arguments)) return Refuse(peer, "an order that isn't his");
  if (Authoring::IsCall(run) && !Writes(peer)) return Refuse(peer, "a program that isn't his");
  if (Authoring::ChangesElement(name) && !Edits(peer)) return Refuse(peer, "a change to a scene that isn't his");
  std::string toldAs(name);
  if (Authoring::SaysWhereItBelongs(name) && !StreamsEdits(peer)) toldAs.insert(0, Calls::ByPlay);
  std::string told;
  Protocol::Append(told, Tell::Call, [&](WireWriter& writer) {
    writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(view).Text(toldAs).Raw(arguments);
  });
  ToReceivers(told, to, some, peer.actor);
  if (keep && !state_->KeepCall(view, std::string(name), std::move(told))) Refuse(peer, "more than a room can keep");
}

void Room::OnProperties(Peer& peer, WireReader& record) {
  int32_t actor = record.Int();
  RoomTable changes = record.GetTable(), expected = record.GetTable();
  if (!record.Whole()) return Refuse(peer, "properties that make no sense");
  if (!actor && changes.Find(std::string_view(Protocol::MatchKey))) return Refuse(peer, "another key for the room");
  if (!actor && Moderation::Reserved(changes)) return Refuse(peer, "what only the service writes");
  if (!actor && Authoring::Removes(changes) && !Edits(peer)) return Refuse(peer, "a change to a scene that isn't his");
  if (const RoomValue* table = actor ? nullptr : changes.Find(PageLocks::Property)) {
    const RoomValue *now = state_->properties().Find(PageLocks::Property), *wanted = expected.Find(PageLocks::Property);
    if (wanted && (now ? *now != *wanted : !wanted->IsNull())) return;  // somebody was faster
    if (!Writes(peer) || !PageLocks::MayWrite(*state_, *table, peer.actor, RoomClock::Short(clock_.Now())))
      return Refuse(peer, "a page that isn't his");
  }
  if (!state_->SetProperties(actor, changes, expected)) return;
  Announce(Tell::Properties, [&](WireWriter& to) { to.Int(actor).Put(changes); });
  if (actor) return;
  for (const RoomValue& key : state_->options().shown) {
    const std::string* name = key.As<std::string>();
    if (name && changes.Find(std::string_view(*name))) return front_.ShownChanged(id(), ShownOf(*state_));
  }
}

void Room::OnStream(Peer& peer, WireReader& record) {
  int32_t view = record.Int();
  std::string_view values = record.Skip();
  if (!record.Whole()) return Refuse(peer, "a stream that makes no sense");
  if (ActingOwner(view) != peer.actor) return Refuse(peer, "a stream of what another player owns");
  static thread_local std::string told;
  told.clear();
  Protocol::Append(told, StreamsEdits(peer) ? Tell::Stream : Tell::Played, [&](WireWriter& writer) {
    writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(view).Raw(values);
  });
  log_.Add(told, peer.actor, 0, view);
  Plan();
}

// Streams come too often to ask each time.
bool Room::StreamsEdits(Peer& peer) const {
  constexpr double Seconds = 1;
  if (const double now = NetLoop::Now(); now >= peer.editsUntil) {
    peer.edits = Edits(peer);
    peer.editsUntil = now + Seconds;
  }
  return peer.edits;
}
