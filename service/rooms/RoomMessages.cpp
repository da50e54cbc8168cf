#include "base/Numbers.h"
#include "base/Text.h"
#include "rooms/Calls.h"
#include "rooms/bot/BotAnswer.h"
#include "rooms/wire/LateWords.h"
#include "service/rooms/PageLocks.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"

using Protocol::Tell;
using Protocol::To;

namespace {

// Events that carry what features ask the master and tell players: a list that begins with its name.
constexpr uint8_t Request = 70, Notice = 71;
constexpr int MostAnswered = 100;                               // refused requests of one line
constexpr std::string_view DeletedByPlay = "play:RPC_Deleted";  // told of what others than its makers delete
// Programs lay these texts over one another, so that each has a part in them.
constexpr std::string_view Merged = "RPC_Set_Element_Props";
// A device that is asked this may bring the newcomer up to date.
constexpr std::string_view Question = "RPC_RequestLateJoinSupplement";

// The object that an event is about: 0 for none.
int32_t ViewIn(const RoomValue& content) {
  const int32_t* view = nullptr;
  if (const RoomTable* table = content.As<RoomTable>()) view = table->Get<int32_t>("photonviewid");
  if (const RoomList* list = content.As<RoomList>(); list && !list->empty()) view = (*list)[0].As<int32_t>();
  return view ? *view : 0;
}

// The view at the end of a key under which an object's value is kept: "cn_copy_Page_100012".
int32_t ViewIn(std::string_view key) { return Numbers::ParseInt(key.substr(key.rfind('_') + 1)).value_or(0); }

// The name of the request or notice that an event carries.
std::string NameOf(uint8_t code, const RoomValue& content) {
  const RoomList* list = code == Request || code == Notice ? content.As<RoomList>() : nullptr;
  return list && !list->empty() ? (*list)[0].Or<std::string>("") : std::to_string(code);
}

}  // namespace

// While somebody is away, the master speaks for his things.
bool Room::SpeaksFor(const Peer& peer, int32_t view) const {
  const int32_t owner = state_->owners().Of(view);
  if (owner == peer.actor) return true;
  auto member = members_.find(owner);
  return peer.actor == master_ && (member == members_.end() || !member->second.peer);
}

bool Room::May(const Peer& peer, unsigned who, int32_t view) const {
  unsigned is = peer.may;
  if (peer.actor == master_) is |= scene_ ? Rights::Master : Rights::Master | Rights::Lead;
  return (who & is) || (who & Rights::Own && view && SpeaksFor(peer, view));
}

// How the room tells of a call: as it was sent, as a deed of play, or not at all.
std::string Room::ToldAs(const Peer& peer, int32_t view, std::string_view name, unsigned also) const {
  std::string_view run = name;
  while (run.starts_with(Calls::ByPlay)) run.remove_prefix(Calls::ByPlay.size());
  const Rights::May may = rights_.Find(Rights::Call, run);
  auto allows = [&](unsigned who) { return who & also || May(peer, who, view); };
  if (run.size() == name.size() && allows(may.who)) return std::string(run);
  return allows(may.inPlay) ? std::string(Calls::ByPlay).append(run) : std::string();
}

bool Room::MaySend(const Peer& peer, uint8_t code, const RoomValue& content) const {
  if (code != Request && code != Notice) return May(peer, rights_.Find(code).who, ViewIn(content));
  const Rights::What what = code == Request ? Rights::Request : Rights::Notice;
  return May(peer, rights_.Find(what, NameOf(code, content)).who);
}

void Room::OnEvent(Peer& peer, WireReader& record) {
  uint8_t code = record.Byte();
  auto to = static_cast<To>(record.Byte());
  std::vector<int32_t> some;
  if (to == To::Some) {
    some.resize(std::min<uint64_t>(record.Count(), record.rest().size()));
    for (int32_t& actor : some) actor = NumberNow(record.Int());
  }
  auto keep = static_cast<Protocol::Keep>(record.Byte());
  std::string_view content = record.Skip();
  if (!record.Whole() || to > To::Some || keep > Protocol::Keep::UntilHeard)
    return Refuse(peer, "an event that makes no sense");
  // A message to oneself alone harms nobody.
  const bool echo = to == To::Some && keep == Protocol::Keep::No && some == std::vector{peer.actor};
  if (!echo) {
    const RoomValue read = WireReader(content).Get();
    if (!MaySend(peer, code, read)) {
      const std::string name = NameOf(code, read);
      // A refused request gets an answer, as from the device that decides.
      if (code == Request && peer.refused < MostAnswered)
        Announce(
            Tell::Event, [&](WireWriter& to) { to.Int(0).Byte(Notice).PutAsValue(RoomList{"hub.refused", name}); }, 0,
            peer.actor);
      return Refuse(peer, "an event that isn't his to send:", name);
    }
    if (PageLocks::Covers(code)) {
      const std::string* text = read.As<std::string>();
      if (!text || !PageLocks::MayEdit(*state_, *text, peer.actor, RoomClock::Short(clock_.Now())))
        return Refuse(peer, "an edit of a page that isn't his");
    }
    if (code == Protocol::Spawned || code == Protocol::Deleted) {
      const int32_t view = ViewIn(read);
      const bool ends = code == Protocol::Deleted || keep == Protocol::Keep::Remove;
      if (ends ? !MayEnd(peer, view) : !MayMake(peer, view))
        return Refuse(peer, ends ? "the end of another player's object" : "an object in another player's name");
      if (!ends && !May(peer, Rights::Edit | Rights::Master) && state_->ThingsOf(peer.user) >= MostThings)
        return RefuseFull(peer, "more things than one person may make");
      if (code == Protocol::Spawned && !ends && !MayPlace(peer, read))
        return Refuse(peer, "a thing that neither the room nor its scene has");
    }
    if (code == Drawing::Stroke) return OnDrawing(peer, keep, read, content);
    if (code == Drawing::Message) {
      // The room itself tells what was undone or cleared.
      const Bytes* bytes = read.As<Bytes>();
      const bool piece = bytes && !bytes->empty() && (*bytes)[0] == static_cast<uint8_t>(Drawing::Kind::Piece);
      if (!piece || keep != Protocol::Keep::No) return Refuse(peer, "a piece of a stroke that makes no sense");
    }
    if (keep == Protocol::Keep::Remove) return state_->ForgetEvents(code, read);
  }
  std::string told;
  if (to == To::Master && keep == Protocol::Keep::No) {
    WireWriter(told).Int(peer.actor).Byte(code).Raw(content);
    if (!state_->Ask(told)) return RefuseFull(peer, "more requests than a room can keep");
    return TellMaster(state_->asked().rbegin()->first, told);
  }
  if (keep == Protocol::Keep::UntilHeard) {
    WireWriter(told).Int(peer.actor).Byte(code).Raw(content);
    if (KeepUntilHeard(to, some, peer.actor, told)) return;
    Refuse(peer, "more than can wait for those who are away");
    told.clear();
  }
  if (code == Protocol::Deleted && !(peer.may & Rights::Edit)) {
    // Else authors would save the space without it.
    std::string none;
    WireWriter(none).PutAsValue(RoomList());
    Protocol::Append(told, Tell::Call, [&](WireWriter& writer) {
      writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(ViewIn(WireReader(content).Get()));
      writer.Text(DeletedByPlay).Raw(none);
    });
    ToReceivers(told, to, some, peer.actor);
    told.clear();
  }
  Protocol::Append(told, Tell::Event, [&](WireWriter& writer) { writer.Int(peer.actor).Byte(code).Raw(content); });
  ToReceivers(told, to, some, peer.actor);
  if (keep != Protocol::Keep::Yes) return;
  if (!state_->KeepEvent(code, std::move(told))) return RefuseFull(peer, "more than a room can keep");
  if (code == Protocol::Spawned) OnBody(peer, ViewIn(WireReader(content).Get()));
}

// Each receiver has it again after a dropped line, until they say that it has come.
bool Room::KeepUntilHeard(To to, std::vector<int32_t> some, int32_t sender, const std::string& event) {
  if (to != To::Some) {
    some.clear();
    for (const auto& [actor, place] : state_->places()) {
      if (to == To::Master ? actor == master_ : to == To::All || actor != sender) some.push_back(actor);
    }
  }
  const uint64_t number = state_->Wait(some, event);
  if (!number) return false;
  std::string told;
  Protocol::Append(told, Tell::Waited, [&](WireWriter& writer) { writer.Count(number).Raw(event); });
  ToReceivers(told, To::Some, some, sender);
  return true;
}

void Room::OnCall(Peer& peer, WireReader& record) {
  int32_t view = record.Int();
  std::string_view name = record.Text();
  auto to = static_cast<To>(record.Byte());
  std::vector<int32_t> some;
  if (to == To::Some) some = {NumberNow(record.Int())};
  bool keep = record.Byte();
  std::string_view arguments = record.Skip();
  if (!record.Whole() || to > To::Some || name.size() > 300 || !Text::IsValid(name)) {
    return Refuse(peer, "a call that makes no sense");
  }
  if (view == Chat::View || name.ends_with(Chat::Call)) return OnChat(peer, view, to == To::All && keep, arguments);
  if (name.ends_with(BotAnswer::Call)) return OnBotAnswer(peer, view, to == To::Others && !keep, arguments);
  unsigned also = 0;
  if (to == To::Master) also |= Rights::ToMaster;
  if (to == To::Some && members_[peer.actor].askedBy.contains(some[0])) also |= Rights::Asked;
  std::string toldAs = ToldAs(peer, view, name, also);
  if (toldAs.empty()) return Refuse(peer, "a call that isn't his:", name);
  if (!MayDescribe(peer, toldAs, arguments)) return Refuse(peer, "a file that neither the room nor its scene has");
  if (!Moderate(view, toldAs, arguments)) return Refuse(peer, "an order that can't be given");
  if (toldAs == Question && to == To::Some && members_.contains(some[0])) members_[some[0]].askedBy.insert(peer.actor);
  const bool replaces = keep && peer.replaces.view == view && peer.replaces.call == toldAs;
  const uint64_t saidAt = replaces ? peer.replaces.saidAt : peer.sentAt();
  std::string told;
  Protocol::Append(told, Tell::Call, [&](WireWriter& writer) {
    writer.Int(peer.actor).Fixed(RoomClock::Short(saidAt)).Int(view).Text(toldAs).Raw(arguments);
  });
  const std::vector<std::string> newer = replaces ? NewerThan(peer) : std::vector<std::string>();
  if (replaces) peer.replaces = {};
  if (!newer.empty()) {
    // Their own program shows their word once the room tells it. Then it hears what counts.
    if (to == To::All) ToReceivers(told, To::Some, {peer.actor}, peer.actor);
    for (const std::string& theirs : newer) ToReceivers(theirs, To::Some, {peer.actor}, peer.actor);
    return;
  }
  ToReceivers(told, to, some, peer.actor);
  if (keep && !state_->KeepCall(view, std::move(toldAs), std::move(told)))
    RefuseFull(peer, "more than a room can keep");
}

// A call made without a line, or on a bad one, comes late. Newer calls of others about the same thing stay.
bool Room::IsNewer(const RoomState::Kept& theirs, const Peer& peer) {
  return theirs.name == peer.replaces.call && !theirs.name.ends_with(Merged) && theirs.Sender() != peer.actor &&
         static_cast<int32_t>(theirs.SaidAt() - RoomClock::Short(peer.replaces.saidAt)) > 0;
}

std::vector<std::string> Room::NewerThan(const Peer& peer) const {
  std::vector<std::string> newer;
  for (const RoomState::Kept* kept : state_->CallsOf(peer.replaces.view)) {
    if (IsNewer(*kept, peer)) newer.push_back(kept->record);
  }
  return newer;
}

// Removing needs the same right as sending.
void Room::OnForgetCalls(Peer& peer, WireReader& record) {
  const int32_t view = record.Int();
  const bool all = !record.Byte();
  const std::string name(record.Text());
  // Programs before version 3 don't say when.
  const uint64_t saidAt = record.rest().empty() ? peer.sentAt() : std::min(record.Fixed<uint64_t>(), clock_.Now());
  if (!record.Whole() || view == Chat::View) return Refuse(peer, "a removal of calls that makes no sense");
  if (!all) {
    const std::string toldAs = ToldAs(peer, view, name);
    if (toldAs.empty()) return Refuse(peer, "the end of calls that aren't his");
    peer.replaces = {view, toldAs, saidAt};
    return state_->ForgetCalls(
        view, [&](const RoomState::Kept& kept) { return kept.name == toldAs && !IsNewer(kept, peer); });
  }
  // Nobody needs the calls of an object that has gone.
  const bool gone = Protocol::Creator(view) && !state_->Exists(view);
  if (!gone && !MayEnd(peer, view)) return Refuse(peer, "the end of another player's object");
  state_->ForgetCalls(view,
                      [&](const RoomState::Kept& kept) { return gone || ToldAs(peer, view, kept.name) == kept.name; });
}

// Whether somebody may give a value, of the room (0) or of a player, this content.
bool Room::MayWrite(const Peer& peer, int32_t actor, const RoomKey& key) const {
  const std::string_view name = key.text() ? std::string_view(*key.text()) : std::string_view();
  const unsigned who = rights_.Find(actor ? Rights::PlayerInfo : Rights::RoomInfo, name).who;
  if (actor) return May(peer, who) || (who & Rights::Own && actor == peer.actor);
  if (May(peer, who, ViewIn(name))) return true;
  const bool there = state_->properties().Find(key);
  return who & (there ? Rights::Writer : Rights::First) && (!there || state_->WriterOf(0, key) == peer.user);
}

// The same of values that anybody may write. Answers when it was said.
uint64_t Room::DropOlder(const Peer& peer, RoomTable& changes, RoomTable& expected) {
  constexpr uint64_t OnItsWay = 1000;  // milliseconds: longer than on a line that is well
  const uint64_t sentAt = peer.sentAt();
  const RoomValue* late = expected.Find(Protocol::SaidAt);
  if (!late && (!expected.empty() || clock_.Now() < sentAt + OnItsWay)) return sentAt;
  const double at = late ? late->Or<double>(0) : 0;
  const uint64_t saidAt = at > 0 && at < static_cast<double>(sentAt) ? static_cast<uint64_t>(at) : sentAt;
  expected.Remove(Protocol::SaidAt);
  const bool seesTheirs = expected.Remove(Protocol::SeesTheirs);
  RoomTable newest, own, theirs;
  for (const auto& [key, value] : changes) {
    const auto last = key.text() ? lastWords_.find(*key.text()) : lastWords_.end();
    if (last == lastWords_.end() || last->second.actor == peer.actor || last->second.at <= saidAt) {
      newest[key] = value;
      continue;
    }
    const RoomValue* now = state_->properties().Find(key);
    own[key] = value;
    theirs[key] = now ? *now : RoomValue();
  }
  changes = std::move(newest);
  if (own.empty() || seesTheirs) return saidAt;
  // Their program shows their own word until the room has told it. Then it hears what counts.
  for (const RoomTable* told : {&own, &theirs})
    Announce(Tell::Properties, [&](WireWriter& to) { to.Int(0).Put(*told); }, 0, peer.actor);
  return saidAt;
}

// Also of values that are taken away where there are none: somebody without a line may have set them before.
void Room::NoteLastWords(const Peer& peer, const RoomTable& changes, uint64_t saidAt) {
  const RoomTable& values = state_->properties();
  if (lastWords_.size() > values.size() + MostGoneWords)
    std::erase_if(lastWords_, [&](const auto& one) { return !values.Find(std::string_view(one.first)); });
  for (const RoomTable::Entry& entry : changes) {
    const std::string* key = entry.key.text();
    if (key && rights_.Find(Rights::RoomInfo, *key).who & Rights::All) lastWords_[*key] = {peer.actor, saidAt};
  }
}

void Room::OnProperties(Peer& peer, WireReader& record) {
  const int32_t actor = NumberNow(record.Int());
  const std::string_view said = record.rest();
  RoomTable changes = record.GetTable(), expected = record.GetTable();
  if (!record.Whole()) return Refuse(peer, "properties that make no sense");
  for (const RoomTable::Entry& entry : changes) {
    if (!MayWrite(peer, actor, entry.key))
      return Refuse(peer, "a value that isn't his to write:", entry.key.text() ? *entry.key.text() : "");
  }
  if (const RoomValue* table = actor ? nullptr : changes.Find(PageLocks::Property)) {
    const RoomValue *now = state_->properties().Find(PageLocks::Property), *wanted = expected.Find(PageLocks::Property);
    if (wanted && (now ? *now != *wanted : !wanted->IsNull())) return;  // somebody was faster
    if (!PageLocks::MayWrite(*state_, *table, peer.actor, RoomClock::Short(clock_.Now())))
      return Refuse(peer, "a page that isn't his");
  }
  if (actor && !state_->places().contains(actor)) return GiveAfterwards(actor, changes);
  const uint64_t saidAt = actor ? 0 : DropOlder(peer, changes, expected);
  if (changes.empty()) return;
  const RoomState::Outcome outcome = state_->ChangeProperties(actor, changes, expected, peer.user);
  if (outcome == RoomState::Outcome::NoRoom) return RefuseFull(peer, "more values than a room can keep");
  if (outcome != RoomState::Outcome::Done) return;
  Announce(Tell::Properties, [&](WireWriter& to) { to.Int(actor).Put(changes); });
  if (actor) return;  // what a player has may come from others
  NoteLastWords(peer, changes, saidAt);
  NoteDocuments(peer.user, said);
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
  if (peer.frozen && state_->IsBody(view)) return;  // he stays where he is
  static thread_local std::string told;
  told.clear();
  Protocol::Append(told, peer.may & Rights::Edit ? Tell::Stream : Tell::Played, [&](WireWriter& writer) {
    writer.Int(peer.actor).Fixed(RoomClock::Short(peer.sentAt())).Int(view).Raw(values);
  });
  log_.Add(told, peer.actor, 0, view);
  Plan();
}
