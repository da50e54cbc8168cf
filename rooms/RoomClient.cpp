/*
 * Keeps one player's side of a room: connects, joins, says and hears, and finds the way back after
 * a dropped line. What is said gathers in out_ until a flush. What is heard comes in through Pump:
 * messages about the line act at once, those about the room wait in a queue. Handlers run within
 * Pump and may leave, reconnect or drop the client, so room_ and line_ are looked at again after
 * calling out. After a return the old room is compared with the new one, and the differences are
 * told as events.
 */
#include "rooms/RoomClient.h"

#include "base/Log.h"
#include "rooms/AskAgain.h"
#include "rooms/wire/ShownOut.h"

using Protocol::Tell;
using Say_ = Protocol::Say;

// The own player exists before any room does, so a nickname and properties can be set early and go
// along with the join.
RoomClient::RoomClient(Web& web) : web_(web), me_(Make<RoomPlayer>()) { me_->local = true; }

RoomClient::~RoomClient() {
  if (line_) line_->Close();
  // The views may live longer than the client. Id 0, which AllocateViewId never gives to an
  // object, marks them as registered nowhere.
  for (auto& [id, view] : std::exchange(views_, {})) view->id_ = 0;
}

// --- Connecting

void RoomClient::Connect(const std::string& url, RoomTable identity) {
  if (state_ != State::Idle) return;
  // The same address as last time means the same clock, so OpenLine may take over the time that
  // the old line had worked out.
  const bool again = std::exchange(url_, url) == url;
  identity_ = std::move(identity);
  rejoining_ = false;
  std::string hello;
  Protocol::Append(hello, Say_::Hello, [&](WireWriter& to) { to.Count(Protocol::Version).Put(identity_); });
  OpenLine(std::move(hello), again);
}

bool RoomClient::ReconnectAndRejoin() {
  // The secret comes with a join and is what proves the claim to the place. Leaving without
  // keeping the place or a failed return wipes it, and then there is nothing to go back to.
  if (state_ != State::Idle || place_.secret.empty()) return false;
  rejoining_ = true;
  std::string hello;
  Protocol::Append(hello, Say_::Back, [&](WireWriter& to) {
    to.Count(Protocol::Version).Text(place_.room).Int(place_.actor).Text(place_.secret);
  });
  OpenLine(std::move(hello), true);
  return true;
}

void RoomClient::OpenLine(std::string hello, bool knowsTime) {
  // The old line is held until its traffic setting and its time have been handed to the new one.
  const std::shared_ptr<RoomLine> before = std::exchange(line_, std::make_shared<RoomLine>(web_));
  state_ = State::Connecting;
  if (before) line_->traffic.counted = before->traffic.counted.load();
  if (before && knowsTime) line_->KeepTimeOf(*before);
  line_->Open(url_ + Protocol::RoomPath, std::move(hello));
}

void RoomClient::Disconnect(Cause cause) {
  // While an end is still to be told, a second call changes nothing: the first cause stands.
  if (state_ == State::Idle || ending_) return;
  // What was said before goes out ahead of the close.
  Flush();
  line_->Close();
  ending_ = cause;  // told with the next Pump
}

void RoomClient::EnterLobby() {
  if (state_ != State::Ready) return;
  // The state changes only when the service answers, in TakeOwn.
  Say(Say_::Lobby, [](WireWriter& to) { to.Byte(1); });
}

void RoomClient::Join(How how, const std::string& name, const RoomTable& expected, const Options& options) {
  if (state_ != State::Ready && state_ != State::Lobby) {
    Log::Warning("[RoomClient] A room can't be joined now.");
    return;
  }
  state_ = State::Joining;
  // Remembered for JoinFailed, which says what kind of join it was.
  how_ = how;
  changedAway_ = {};  // all properties go along
  Say(Say_::Join, [&](WireWriter& to) {
    to.Byte(static_cast<uint8_t>(how)).Text(name).Put(expected);
    to.Count(options.players)
        .Count(options.placeKept)
        .Count(options.emptyKept)
        .Put(options.properties)
        .Put(options.shown);
    to.Text(me_->nickname).Put(me_->properties);
  });
  // Doesn't wait for the next Pump, unlike what is said within a room.
  Flush();
}

void RoomClient::JoinByName(const std::string& name) { Join(How::ByName, name, {}, {}); }
void RoomClient::JoinMatch(const RoomTable& expected) { Join(How::Match, {}, expected, {}); }
void RoomClient::JoinOrCreate(const RoomTable& expected, const std::string& name, const Options& options) {
  Join(How::MatchOrCreate, name, expected, options);
}
void RoomClient::Create(const std::string& name, const Options& options) { Join(How::Create, name, {}, options); }

void RoomClient::Leave(bool keepPlace) {
  if (state_ != State::Joined) return;
  // Without the secret ReconnectAndRejoin refuses, so the place is given up for good.
  if (!keepPlace) place_ = {};
  Say(Say_::Leave, [&](WireWriter& to) { to.Byte(keepPlace); });
  // room_ stays until the service confirms with Left or the line ends, and OutOfRoom then clears
  // it.
  state_ = State::Leaving;
  Flush();
}

// --- Saying

void RoomClient::Raise(uint8_t code, RoomValue content, To to, Keep keep) {
  // Outside a room the event is dropped without a word.
  if (!room_) return;
  Say(Say_::Event, [&](WireWriter& writer) {
    writer.Byte(code).Byte(static_cast<uint8_t>(to)).Byte(static_cast<uint8_t>(keep)).Put(content);
  });
}

void RoomClient::RaiseTo(const std::vector<int32_t>& actors, uint8_t code, RoomValue content) {
  if (!room_ || actors.empty()) return;
  Say(Say_::Event, [&](WireWriter& writer) {
    // The same layout as in Raise, with the list of actors put between the addressee and the
    // keeping.
    writer.Byte(code).Byte(static_cast<uint8_t>(To::Some)).Count(actors.size());
    for (int32_t actor : actors) writer.Int(actor);
    writer.Byte(static_cast<uint8_t>(Keep::No)).Put(content);
  });
}

void RoomClient::SetProperties(RoomPlayer& player, const RoomTable& changes) {
  if (room_) {
    // In a room the change goes through post. Outside it is merged at once, and for the own player
    // also noted in changedAway_, which OnJoined sends after a return.
    post.Set(player.actor, changes);
  } else {
    player.properties.Merge(changes);
    if (&player != me_.Get()) return;
    for (const auto& [key, value] : changes) changedAway_[key] = value;
  }
}

// A message has a largest size, and what belongs together goes into one as far as possible.
void RoomClient::FlushUpTo(size_t size) {
  // With 1200 bytes waiting and a size of 1000, the first 1000 are sent and the other 200 become
  // the new out_.
  std::string rest = out_.substr(size);
  out_.resize(size);
  line_->Send(std::exchange(out_, std::move(rest)));
}

void RoomClient::Flush() {
  awaited_ = false;
  if (!line_) return;
  // With the decisions themselves, so that either both arrive or neither does.
  if (handled_ != toldHandled_) {
    toldHandled_ = handled_;
    Say(Say_::Handled, [&](WireWriter& to) { to.Count(handled_); });
  }
  // After a return toldHeard_ starts at 0 while heard_ is kept, so the room is told the number
  // again.
  if (heard_ != toldHeard_) {
    toldHeard_ = heard_;
    Say(Say_::Heard, [&](WireWriter& to) { to.Count(heard_); });
  }
  if (out_.empty()) return;
  line_->Send(std::exchange(out_, {}));
  // Set only when something was sent. After a quiet time the next thing said therefore goes out
  // with the very next Pump.
  flushedAt_ = NetLoop::Now();
}

// At 20 streams a second one is due after 0.05 s; the lower bound of 1 keeps a zero from dividing.
bool RoomClient::StreamsDue() const { return NetLoop::Now() - streamedAt_ >= 1.0 / std::max(1, streamsPerSecond); }

void RoomClient::WriteStreams() {
  if (state_ != State::Joined) return;
  // Also set when the line is stuck, so the next try comes a whole interval later.
  streamedAt_ = NetLoop::Now();
  if (line_->stuck()) return;  // what would wait is old when it arrives
  static thread_local std::vector<RoomView*> mine;
  // The views are gathered before any is asked, since a handler of Writing may register another
  // one and upset a walk through views_. The vector is kept between calls to spare the allocation.
  mine.clear();
  for (auto& [id, view] : views_) {
    if (view->Writing.Heard() && view->IsMine()) mine.push_back(view);
  }
  RoomList values;
  for (RoomView* view : mine) {
    values.clear();
    view->Writing(values);
    if (values.empty()) continue;
    // The last values before an object rests are sent twice, since one of the two messages may get lost.
    bool same = values == view->last_;
    // New values set repeats_ to 0 and are sent, the same values once more make it 1 and are sent,
    // and the third time they are held back. Clearing last_ elsewhere makes the values count as
    // new.
    if (same && view->repeats_ >= 1) continue;
    view->repeats_ = same ? view->repeats_ + 1 : 0;
    Say(Say_::Stream, [&](WireWriter& to) { to.Int(view->id_).PutAsValue(values); });
    // Swapping hands the old list's memory to the next round, which clears it first.
    std::swap(view->last_, values);
  }
}

// --- Time and numbers

uint64_t RoomClient::Now() const {
  // A server time of 0 means that none is known yet. The own clock then stands in, with 1 added so
  // that this never returns 0 either.
  if (uint64_t now = line_ ? line_->ServerTime() : 0) return now;
  return static_cast<uint64_t>(NetLoop::Now() * 1000) + 1;
}

int32_t RoomClient::Milliseconds() const {
  auto now = static_cast<uint32_t>(Now());
  // Keeps the low 32 bits, which may come out as 0 or negative; 0 is replaced by 1, so a caller
  // never gets it.
  return static_cast<int32_t>(now ? now : 1);
}

double RoomClient::Seconds() const { return static_cast<double>(Now()) / 1000; }

uint64_t RoomClient::Whole(uint32_t time) const {
  uint64_t now = Now();
  // Fills a 32-bit time up to the full one nearest to now, as the signed difference also holds
  // across a wrap. With now at 4294967300, whose low half is 4, a time of 4294967290 differs by
  // -10 and gives 4294967290. It holds for times within about 24 days of now.
  return now + static_cast<uint64_t>(int64_t{static_cast<int32_t>(time - static_cast<uint32_t>(now))});
}

int32_t RoomClient::AllocateViewId() {
  if (!room_) return 0;
  for (int32_t tries = 0; tries < Protocol::ViewsPerPlayer; ++tries) {
    // Goes on after the last number instead of taking the lowest free one, so a freed id isn't
    // used again soon. Were there 1000 views per player, actor 3 would get 3001 to 3999 and then
    // 3001 again. The remainder 0 is never given, and 0 is returned when all are taken.
    lastView_ = lastView_ % (Protocol::ViewsPerPlayer - 1) + 1;
    int32_t id = me_->actor * Protocol::ViewsPerPlayer + lastView_;
    if (!views_.contains(id)) return id;
  }
  return 0;
}

RoomView* RoomClient::FindView(int32_t id) const {
  auto found = views_.find(id);
  return found == views_.end() ? nullptr : found->second;
}

std::vector<RoomView*> RoomClient::Views() const {
  std::vector<RoomView*> all;
  for (auto& [id, view] : views_) all.push_back(view);
  // A sorted copy: the order doesn't depend on the map, and callers may run handlers that add or
  // remove views.
  std::sort(all.begin(), all.end(), [](auto* a, auto* b) { return a->id() < b->id(); });
  return all;
}

int32_t RoomClient::ActingOwner(int32_t view) const {
  int32_t owner = owners_.Of(view);
  // What belongs to nobody is looked after by the master; outside a room the answer is 0.
  return owner || !room_ ? owner : room_->master;
}

void RoomClient::CountTraffic(bool on) {
  if (line_) line_->traffic.counted = on;
}

RoomClient::Totals RoomClient::traffic() const {
  if (!line_) return {};
  auto& own = line_->traffic;
  return {own.bytesIn, own.bytesOut, own.packetsIn, own.packetsOut};
}

// --- Hearing

namespace {

// The service says it right before the end. Often both come within one frame: then it still waits in the queue.
RoomTable WhyShownOut(const std::deque<std::string>& queue) {
  if (queue.empty()) return {};
  WireReader record(queue.back());
  // Actor 0 stands for the room itself. The record is only read here and stays in the queue.
  if (static_cast<Tell>(record.Byte()) != Tell::Properties || record.Int() != 0) return {};
  RoomTable changes = record.GetTable();
  return record.Whole() && changes.Find(std::string_view(Protocol::ShownOut::Key)) ? changes : RoomTable();
}

}  // namespace

void RoomClient::Pump() {
  // A handler may let go of the last reference to the client, so Pump holds one of its own if the
  // client is owned at all.
  Own<RoomClient> keep(owned() ? this : nullptr);
  if (line_ && !ending_ && state_ != State::Idle) {  // what an ended line had still brought is nobody's any more
    RoomLine::Arrivals arrivals;
    // A handler may replace line_. This copy keeps the old line and shows by comparison that its
    // remaining messages no longer count.
    std::shared_ptr<RoomLine> line = line_;
    line->Fetch(arrivals);
    for (const std::string& message : arrivals.messages) {
      if (line != line_ || ending_) break;  // a handler went elsewhere
      WireReader reader(message);
      while (reader.ok() && !reader.rest().empty()) Take(reader.Text());
    }
    // The end is told only after all that came before it has been taken.
    if (arrivals.ended && line == line_ && !ending_) return Ended(arrivals.cause, arrivals.error);
  }
  if (ending_) return Ended(*std::exchange(ending_, std::nullopt), {});
  // A full room sends a thousand messages to each newcomer. Spread them over several frames, but on a slow device, too,
  // each frame takes a part of what waits: else it would fall behind for good.
  constexpr double MostOfAFrame = 0.012;
  constexpr size_t Frames = 30;
  // Rounded up, so one waiting record still gives 1, and 1000 give 34. That many are handled even
  // when the time is used up.
  size_t least = (queue_.size() + Frames - 1) / Frames;
  if (!held_ && state_ == State::Joined) BeforeNews();
  // Ahead of the queue, since these calls came before all that waits there.
  if (!held_ && room_ && !early_.calls.empty()) TellEarly();
  for (const double begun = NetLoop::Now();
       !held_ && !queue_.empty() && room_ && (least > 0 || NetLoop::Now() - begun < MostOfAFrame);) {
    // Stops at 0; the type has no sign and would wrap.
    least -= least > 0;
    // Taken out before it is handled, because a handler that ends the stay in the room clears the
    // queue.
    std::string record = std::move(queue_.front());
    queue_.pop_front();
    WireReader reader(record);
    auto what = static_cast<Tell>(reader.Byte());
    TakeRoom(what, reader);
    if (!reader.ok()) Log::Warning("[RoomClient] The service sent something that makes no sense; passed over.");
  }
  // Asked in every Pump, so a request that was put back gets its next try here.
  if (!held_) DecideAsked();
  double now = NetLoop::Now();
  if (!held_ && streamsWithPump && StreamsDue()) WriteStreams();
  // At most one message in 45 ms, unless something is awaited.
  if (awaited_ || now - flushedAt_ >= 0.045) Flush();
}

void RoomClient::Take(std::string_view record) {
  WireReader reader(record);
  if (TakeOwn(static_cast<Tell>(reader.Byte()), reader)) return;
  // Copied, since the record only points into a message that goes when Pump is done with it.
  queue_.emplace_back(record);
  if (queue_.size() % 8192 == 0) Shrink();
}

// Through a long hold, of each object's stream only the latest are worth keeping.
void RoomClient::Shrink() {
  // Walks from the newest to the oldest and counts by object, so the six latest stay. Other
  // records are all kept, and push_front restores their order.
  std::unordered_map<int32_t, int> after;
  std::deque<std::string> left;
  for (auto record = queue_.rbegin(); record != queue_.rend(); ++record) {
    WireReader reader(*record);
    if (const auto what = static_cast<Tell>(reader.Byte()); what == Tell::Stream || what == Tell::Played) {
      // Sender and time are read only to get past them to the object's id.
      reader.Int();
      reader.Fixed<uint32_t>();
      if (++after[reader.Int()] > 6) continue;
    }
    left.push_front(std::move(*record));
  }
  queue_ = std::move(left);
}

// Messages about the line itself are never held back.
bool RoomClient::TakeOwn(Tell what, WireReader& record) {
  switch (what) {
    case Tell::Welcome:
      me_->userId = record.Text();
      // On a way back the state waits for the answer about the place, Joined or JoinFailed.
      if (rejoining_) return true;
      state_ = State::Ready;
      Connected();
      return true;
    case Tell::Refused: Refused(std::string(record.Text())); return true;
    case Tell::Clock: return true;
    case Tell::Lobby:
      online_ = record.Small();
      // Later messages of this kind only bring a new number of players online.
      if (state_ == State::Ready) {
        state_ = State::Lobby;
        LobbyEntered();
      }
      OnlineChanged();
      return true;
    case Tell::Joined: OnJoined(record); return true;
    case Tell::JoinFailed: {
      int code = record.Int();
      std::string message(record.Text());
      state_ = State::Ready;
      if (std::exchange(rejoining_, false)) {
        // The secret opened nothing, so the service doesn't know yet who this is.
        state_ = State::Connecting;
        Say(Say_::Hello, [&](WireWriter& to) { to.Count(Protocol::Version).Put(identity_); });
        // If the old line still counts as present, the place is kept for another try; after any
        // other failure it is lost.
        if (code != Protocol::StillPresent) place_ = {};
      }
      JoinFailed(code == Protocol::NameTaken ? How::Create : how_, code, message);
      return true;
    }
    case Tell::Left:
      // The reason has to be fetched before OutOfRoom clears the queue it waits in.
      if (const RoomTable why = WhyShownOut(queue_); room_ && !why.empty()) TellProperties(nullptr, why);
      OutOfRoom();
      state_ = State::Ready;
      RoomLeft();
      return true;
    default: return false;
  }
}

void RoomClient::OnJoined(WireReader& record) {
  // All is read into a new room first. Until the record has proved whole and names the own actor
  // among the players, nothing of the client has changed.
  auto room = Make<JoinedRoom>();
  room->name = record.Text();
  int32_t actor = record.Int();
  std::string secret(record.Text());
  room->master = record.Int();
  room->mostPlayers = record.Small();
  room->properties = record.GetTable();
  // Checking ok as well ends the loop early when a broken record claims a huge count.
  for (uint64_t count = record.Count(); count > 0 && record.ok(); --count) {
    int32_t number = record.Int();
    auto player = Make<RoomPlayer>();
    player->actor = number;
    player->nickname = record.Text();
    player->userId = record.Text();
    player->inactive = record.Byte();
    player->properties = record.GetTable();
    player->ReadNumbers();
    room->players[number] = std::move(player);
  }
  Owners owners;
  for (uint64_t count = record.Count(); count > 0 && record.ok(); --count) {
    int32_t view = record.Int();
    owners.given[view] = record.Int();
  }
  for (uint64_t count = record.Count(); count > 0 && record.ok(); --count) {
    int32_t gone = record.Int();
    owners.heirs[gone] = record.Int();
  }
  const uint64_t taken = record.Count();
  if (!record.Whole() || !room->Find(actor)) {
    Log::Warning("[RoomClient] The room can't be understood; leaving it.");
    return Disconnect(Cause::Exception);
  }
  // The same room under the same number is a return; the old room is then kept for the comparison.
  const bool back = place_.room == room->name && place_.actor == actor;
  Before before{.room = back ? std::exchange(left_, nullptr) : nullptr, .owners = OwnersNow()};
  left_ = nullptr;
  if (before.room) {
    post.Sort(taken, *before.room, *room);
  } else {
    post.Clear();
  }
  // The numbering of requests starts anew. heard_ is kept on a return, so that waited events which
  // come twice are recognized.
  handled_ = toldHandled_ = toldHeard_ = 0;
  if (!back) heard_ = 0;
  place_ = {room->name, secret, actor};
  owners_ = std::move(owners);
  // Needs the new place_ to know the own number, and has to swap the players before room_ shows
  // them to anyone.
  TakePlayers(*room, before);
  room_ = std::move(room);
  queue_.clear();
  asked_.clear();
  missed_ = 0;
  rejoining_ = false;
  state_ = State::Joined;
  // In another room nothing of the old one may count as heard. On a return these notes stay,
  // because they tell repeated calls from new ones.
  if (!back) {
    early_ = {};
    lastView_ = 0;
    for (auto& [id, view] : views_) view->ForgetHeard();
  }
  post.SendAgain();  // first: the room takes letters by their numbers
  if (RoomTable changed = std::exchange(changedAway_, {}); !changed.empty()) SetProperties(*me_, changed);
  TellTaking();
  Own<JoinedRoom> joined = room_;
  RoomJoined();
  // A handler of RoomJoined may have left already, and then the missed changes concern nobody.
  if (before.room && joined == room_) TellMissed(before);
}

// ---- after a dropped line

namespace {

// Gives the new value of each key that was added or changed, and null for each that is gone: from
// {a: 1, b: 2} to {a: 1, c: 3} it is {b: null, c: 3}.
RoomTable Changes(const RoomTable& before, const RoomTable& now) {
  RoomTable changes;
  for (const auto& [key, value] : now) {
    const RoomValue* old = before.Find(key);
    if (!old || *old != value) changes[key] = value;
  }
  for (const auto& [key, value] : before) {
    if (!now.Find(key)) changes[key] = nullptr;
  }
  return changes;
}

}  // namespace

// People who were there before stay the same objects, for all who remember them.
void RoomClient::TakePlayers(JoinedRoom& room, Before& before) {
  for (auto& [number, player] : room.players) {
    Own<RoomPlayer> known(number == place_.actor ? me_.Get() : before.room ? before.room->Find(number) : nullptr);
    if (!known) continue;
    // What was set while away is newer than what the room remembers. Merged first, it isn't taken
    // back and doesn't count as a missed change.
    if (known == me_) player->properties.Merge(changedAway_);
    // Compared before the known player takes over the new values, as afterwards both would be the
    // same.
    before.changes[number] = Changes(known->properties, player->properties);
    known->actor = number;
    known->nickname = std::move(player->nickname);
    known->userId = std::move(player->userId);
    if (known->inactive) before.away.insert(number);
    known->inactive = player->inactive;
    known->properties = std::move(player->properties);
    known->ReadNumbers();
    // The room now holds the old object, filled with the new data.
    player = std::move(known);
  }
}

// After a return to the room: raises the events for all changes that were missed, as if they happened now.
void RoomClient::TellMissed(const Before& before) {
  Own<JoinedRoom> room = room_;
  // Each event may make the listener leave or change rooms; what remains is then not told.
  auto still = [&] { return room == room_; };
  if (room->master != before.room->master) MasterChanged(room->Find(room->master));
  for (auto& [number, player] : before.room->players) {
    if (still() && !room->Find(number)) {
      player->inactive = false;
      PlayerLeft(*player);
    }
  }
  if (still()) TellNewOwners(before.owners);
  // A copy of the map, so that handlers can't upset the loop.
  for (auto& [number, player] : std::map(room->players)) {
    const RoomPlayer* known = before.room->Find(number);
    if (!still() || player->local) continue;
    if (!known) PlayerEntered(*player);
    // The known player has already taken over its new state, so the old one is looked up in
    // before.away. Only a difference is told.
    if (known && before.away.contains(number) != player->inactive)
      (player->inactive ? PlayerAway : PlayerBack)(*player);
  }
  if (RoomTable changes = Changes(before.room->properties, room->properties); still() && !changes.empty())
    TellProperties(nullptr, changes);
  for (auto& [number, changes] : before.changes) {
    RoomPlayer* player = still() && !changes.empty() ? room->Find(number) : nullptr;
    if (player) TellProperties(player, changes);
  }
}

void RoomClient::OutOfRoom() {
  queue_.clear();
  asked_.clear();
  // Kept for the comparison in OnJoined, should the player return.
  if (room_) left_ = std::exchange(room_, nullptr);
  if (!MayReturn()) me_->actor = -1;
  // Makes the next values count as new, so the room hears them again after a join.
  for (auto& [id, view] : views_) view->last_.clear();
}

void RoomClient::Ended(Cause cause, const std::string& error) {
  if (!error.empty()) Log::Info(std::string("[RoomClient] The line ended (") + NameOf(cause) + "): " + error);
  // Asked before OutOfRoom, which clears room_.
  bool wasIn = bool(room_);
  OutOfRoom();
  out_.clear();
  line_->Close();
  lastCause_ = cause;
  // Idle before any event is raised, so a handler may connect again at once.
  state_ = State::Idle;
  if (wasIn) RoomLeft();
  // What was said here and hasn't come back yet is done here, like all that is said until the line is back.
  const bool goesOn = wasIn && MayReturn();
  // Collected first and run afterwards, because a call may change the views and their lists. For
  // the same reason each view is looked up again by its id.
  std::vector<std::pair<int32_t, RoomView::Untold>> untold;
  for (RoomView* view : goesOn ? Views() : std::vector<RoomView*>()) {
    for (const RoomView::Untold& call : view->untold_) {
      if (call.alone) untold.emplace_back(view->id_, call);
    }
  }
  for (const auto& [id, call] : untold) {
    if (RoomView* view = FindView(id)) view->calls.Run(call.name, call.arguments, {.view = view});
  }
  Disconnected(cause);
}

void RoomClient::TakeRoom(Tell what, WireReader& record) {
  switch (what) {
    case Tell::PlayerCame: return OnPlayerCame(record);
    case Tell::PlayerLeft: return OnPlayerLeft(record);
    case Tell::Master: {
      room_->master = record.Int();
      // Only the master decides requests; whoever no longer is drops those still open.
      if (!IsMaster()) asked_.clear();
      if (IsMaster()) TellTaking();
      return MasterChanged(room_->Find(room_->master));
    }
    case Tell::Event: return OnEvent(record);
    // The rest begins with the request's number, which DecideAsked reads.
    case Tell::Asked: asked_.emplace_back(record.rest()); return DecideAsked();
    case Tell::Waited: {
      const uint64_t number = record.Count();
      // Numbers rise, so one that isn't above heard_ was told before the line dropped.
      if (number <= heard_) return;
      heard_ = number;
      return OnEvent(record);
    }
    case Tell::Taken: return post.Taken(record.Count());
    case Tell::Call: return OnCall(record);
    case Tell::Properties: return OnProperties(record);
    case Tell::Stream:
    case Tell::Played: return OnStream(record, what == Tell::Played);
    case Tell::Owner: {
      int32_t view = record.Int(), actor = record.Int();
      return OnOwner(view, actor);
    }
    case Tell::OwnerAsked: {
      RoomView* view = FindView(record.Int());
      RoomPlayer* player = room_->Find(record.Int());
      if (!view || !player) return;
      // The room didn't know yet that it answers for this one.
      if (view->taking() != RoomView::Taking::OwnerAnswers && !view->held_) return view->GiveTo(player->actor);
      return view->Asked(*player);
    }
    case Tell::NotTaken: {
      const std::string what(record.Text());
      Log::Warning("[RoomClient] The room refused " + what + ".");
      return NotTaken(what);
    }
    case Tell::OwnerRefused:
      if (RoomView* view = FindView(record.Int())) view->Refused();
      return;
    // An unknown kind marks the record as failed, and Pump logs a warning.
    default: record.Fail();
  }
}

namespace {
// AskAgain is a free function that knows no client, so it leaves its word here for the DecideAsked
// running on the same thread.
thread_local bool again = false;  // the request that is being handled isn't decided yet
}
void AskAgain() { again = true; }

void RoomClient::DecideAsked() {
  while (!asked_.empty() && room_ && !(notReady && notReady())) {
    std::string record = std::move(asked_.front());
    // Taken out before it is handled, since a handler may clear asked_.
    asked_.pop_front();
    WireReader reader(record);
    const uint64_t number = answering_ = reader.Count();
    again = false;
    OnEvent(reader);
    answering_ = 0;
    // Goes back to the front and stops all behind it. If request 7 asks again, handled_ stays at
    // 6, 8 waits, and Flush doesn't report 7 as done.
    if (std::exchange(again, false)) return asked_.push_front(std::move(record));
    handled_ = number;
  }
}

void RoomClient::OnPlayerCame(WireReader& record) {
  int32_t actor = record.Int();
  // Creates an empty entry for an unknown number; a filled one means that somebody who was away
  // has come back.
  Own<RoomPlayer>& player = room_->players[actor];
  const bool back = bool(player);
  if (!back) player = Make<RoomPlayer>();
  player->actor = actor;
  player->nickname = record.Text();
  player->userId = record.Text();
  player->inactive = false;
  player->properties = record.GetTable();
  player->ReadNumbers();
  // They have seen nothing of what stands still.
  for (auto& [id, view] : views_) view->last_.clear();
  // Holds the player while handlers run, as they may drop the room and the reference into its map
  // with it.
  Own<RoomPlayer> keep = player;
  (back ? PlayerBack : PlayerEntered)(*keep);
}

void RoomClient::OnPlayerLeft(WireReader& record) {
  int32_t actor = record.Int();
  bool kept = record.Byte();
  int32_t heir = record.Int();
  auto found = room_->players.find(actor);
  if (found == room_->players.end()) return;
  Own<RoomPlayer> player = found->second;
  player->inactive = kept;
  // Whoever keeps the place stays among the players, and their objects stay with them.
  if (kept) return PlayerAway(*player);
  // The owners are noted before the heir is entered, so the comparison below finds each object
  // that changed hands.
  auto before = OwnersNow();
  room_->players.erase(found);
  owners_.heirs[actor] = heir;
  PlayerLeft(*player);
  if (room_) TellNewOwners(before);
}

void RoomClient::OnEvent(WireReader& record) {
  RoomEvent event{.sender = record.Int()};
  event.code = record.Byte();
  event.content = record.Get();
  // The filter sees the event first and can swallow it.
  if (!record.Whole() || (filter && !filter(event))) return;
  Happened(event);
}

// Parts of the scene may be built some time after it has opened. What is told to them until then waits for them.
bool RoomClient::WaitForView(int32_t view, std::string_view record) {
  const bool waits = early_.calls.contains(view);
  // Only objects without a creator wait. If earlier calls still wait for an object that is there
  // by now, new ones queue behind them, or they would overtake.
  if (Protocol::Creator(view) || (FindView(view) && !waits)) return false;
  // With the store full, a call is dropped if others already wait for the object; otherwise OnCall
  // goes on with it as with any object that isn't here.
  if (early_.bytes + record.size() > Early::Most) return waits;
  const bool isNew = early_.known.insert(std::hash<std::string_view>()(record)).second;
  if (!isNew && filter) return true;  // after a dropped line the room tells everything again
  early_.calls[view].emplace_back(record);
  early_.bytes += record.size();
  return true;
}

void RoomClient::TellEarly() {
  // The ids are listed first because the calls run below may change early_.calls.
  std::vector<int32_t> here;
  for (const auto& [view, calls] : early_.calls) {
    if (FindView(view)) here.push_back(view);
  }
  for (const int32_t view : here) {
    // Once extracted, the object no longer counts as waited for, so OnCall lets these calls
    // through instead of storing them again.
    auto waited = early_.calls.extract(view);
    for (const std::string& call : waited.mapped()) {
      early_.bytes -= call.size();
      early_.known.erase(std::hash<std::string_view>()(call));
      WireReader record(call);
      if (room_) OnCall(record);
    }
  }
}

void RoomClient::OnCall(WireReader& record) {
  const std::string_view whole = record.rest();
  // The hash of the whole record serves to recognize the same call when the room repeats it.
  const size_t all = std::hash<std::string_view>()(whole);
  int32_t sender = record.Int();
  uint64_t at = Whole(record.Fixed<uint32_t>());
  int32_t id = record.Int();
  std::string name(record.Text());
  RoomValue arguments = record.Get();
  const RoomList* list = arguments.As<RoomList>();
  if (!record.Whole() || !list) return record.Fail();
  if (WaitForView(id, whole)) return;
  const bool ours = sender == me_->actor;
  RoomView* view = FindView(id);
  if (filter) {
    // The filter learns whether this call was heard before, and can refuse it.
    bool again = view && view->Heard(all, ours, name, *list);
    if (!filter({RoomEvent::CallCode, sender, RoomTable{{uint8_t{0}, id}}, again})) return;
  }
  if (!view && !hasAllViews) return;
  if (!view) return Note(name, id, "which isn't here");
  view->NoteHeard(all, ours, name, *list, at);
  Run(*view, name, *list, {.sender = room_->Find(sender), .at = at, .view = view, .person = room_->WhoIs(sender)});
}

void RoomClient::Run(RoomView& view, std::string_view name, const RoomList& arguments, const SentBy& by) {
  // The called method may let go of the view that runs it.
  Own<RoomView> keep(view.owned() ? &view : nullptr);
  Calls::Outcome outcome = view.calls.Run(name, arguments, by);
  if (outcome == Calls::Outcome::Unknown) Note(name, view.id(), "which doesn't answer to it");
  if (outcome == Calls::Outcome::Unfit) Note(name, view.id(), "which can't use its arguments");
}

// Names come from others: they are shown as one clean line, and not without end.
void RoomClient::Note(std::string_view name, int32_t view, const char* why) {
  // The first 50 are logged one by one, then only every thousandth, so a flood of them doesn't
  // fill the log.
  if (++missed_ > 50 && missed_ % 1000) return;
  std::string shown(name.substr(0, 80));
  for (char& c : shown) c = static_cast<unsigned char>(c) < 32 ? '?' : c;
  Log::Warning("[RoomClient] \"" + shown + "\" was called on object " + std::to_string(view) + ", " + why + ".");
}

void RoomClient::OnProperties(WireReader& record) {
  int32_t actor = record.Int();
  RoomTable changes = record.GetTable();
  Own<RoomPlayer> player(actor ? room_->Find(actor) : nullptr);
  // Actor 0 means the room's own properties; changes of a player who isn't here are passed over.
  if (!record.Whole() || (actor && !player)) return;
  (player ? player->properties : room_->properties).Merge(changes);
  TellProperties(player.Get(), changes);
}

void RoomClient::TellProperties(RoomPlayer* player, const RoomTable& changes) {
  if (player) {
    PropertiesChanged(*player, changes);
  } else {
    RoomPropertiesChanged(changes);
  }
  // The event copies the table, so it is built only if somebody listens.
  if (Happened.Heard()) Happened({RoomEvent::PropertiesCode, player ? player->actor : 0, changes});
}

void RoomClient::OnStream(WireReader& record, bool play) {
  int32_t sender = record.Int();
  uint64_t at = Whole(record.Fixed<uint32_t>());
  RoomView* view = FindView(record.Int());
  // An object that isn't here is no error, so its values are passed over without a warning.
  if (!view) return;
  RoomValue values = record.Get();
  const RoomList* list = values.As<RoomList>();
  if (!record.Whole() || !list) return record.Fail();
  Own<RoomView> keep(view->owned() ? view : nullptr);
  StreamReader reader(*list);
  view->Reading(reader, {room_->Find(sender), at, view, play});
}

// --- Who owns what

void RoomClient::OnOwner(int32_t id, int32_t actor) {
  // The owner in effect may come from an heir, so Of is compared before and after instead of the
  // entry itself. If it stays the same, nobody is told.
  int32_t before = owners_.Of(id);
  owners_.given[id] = actor;
  RoomView* view = FindView(id);
  if (!view || before == owners_.Of(id)) return;
  // A new owner's first values are thus sent even if they equal the last ones.
  view->last_.clear();
  if (view->held_) view->Hold(true);
  view->Given(room_->Find(before));
}

std::vector<std::pair<int32_t, int32_t>> RoomClient::OwnersNow() const {
  std::vector<std::pair<int32_t, int32_t>> all;
  for (auto& [id, view] : views_) all.emplace_back(id, owners_.Of(id));
  return all;
}

void RoomClient::TellNewOwners(const std::vector<std::pair<int32_t, int32_t>>& before) {
  for (auto [id, owner] : before) {
    RoomView* view = FindView(id);
    // A handler may remove a view or leave the room, so both are checked for each entry.
    if (view && room_ && owners_.Of(id) != owner) view->Given(room_->Find(owner));
  }
}

// The room forgets who holds what when a line drops, and what is ours now may have been another's.
void RoomClient::TellTaking() {
  std::vector<int32_t> given;
  for (RoomView* view : Views()) {
    // The master speaks for all objects that don't leave the answer to their owner, everyone else
    // only for their own.
    if (view->taking() != RoomView::Taking::OwnerAnswers && (view->IsMine() || IsMaster())) given.push_back(view->id());
    if (view->held_) view->Hold(true);
  }
  if (given.empty()) return;
  Say(Say_::FreeForAll, [&](WireWriter& to) {
    to.Byte(1).Count(given.size());
    for (int32_t id : given) to.Int(id);
  });
}
