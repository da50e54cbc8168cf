/*
 * Keeps the list of rooms and the lobby of connections that are in none of them, and decides who
 * gets into which room. A connection starts as a visitor, names itself with a ticket or with the
 * secret of a kept place, and is then moved to the loop of its room; when the room lets go of it,
 * it comes back through ComesBack. While the loops run, rooms_, visitors_ and signedOut_ belong to
 * the lobby's loop, and others reach them by lobby_.Do or DoAndWait. The tallies people_ and
 * guests_ are guarded by peopleLock_ instead, so they can be read from other threads. A place is
 * counted here before its owner reaches the room, and the room gives it back with PlaceFreed.
 */
#include "service/rooms/RoomServer.h"

#include <ranges>

#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "service/rooms/Marks.h"

using Protocol::How;
using Protocol::Say;
using Protocol::Tell;

namespace {
// The scene whose people meet in a room, by the room's name ("scene-7-together-a1b2c3") and by the key under which it
// is found ("scene:7"). 0: none. Nothing where the two disagree.
std::optional<int64_t> SceneOf(std::string_view name, std::string_view match) {
  // Takes the digits between the beginning and the next hyphen: "scene-7-together-a1b2c3" gives 7.
  // Without a hyphen find returns npos and the whole rest is parsed, as in "scene:7". Another
  // beginning, or something that is no number, gives 0.
  auto number = [](std::string_view text, std::string_view beginning) -> int64_t {
    if (!text.starts_with(beginning)) return 0;
    text.remove_prefix(beginning.size());
    return Numbers::ParseLong(text.substr(0, text.find('-'))).value_or(0);
  };
  int64_t named = number(name, "scene-"), matched = number(match, "scene:");
  if (name.starts_with("tour-")) named = TourRoom;
  // Only two numbers other than 0 can disagree: "scene-7-x" with "scene:8" gives nothing, and
  // OnJoin refuses that, while a name without a scene takes the 8 from the key. Otherwise rights
  // could be asked for one scene while the room is found under another.
  if (named && matched && named != matched) return std::nullopt;
  return named ? named : matched;
}

// The result points into the table, so it must not be used once the table has changed or gone.
std::string_view MatchOf(const RoomTable& properties) {
  const std::string* match = properties.Get<std::string>(Protocol::MatchKey);
  return match ? std::string_view(*match) : std::string_view();
}
}  // namespace

RoomServer::RoomServer(CheckTicket check, AskRights ask, const Rights& rights)
    : check_(std::move(check)), ask_(std::move(ask)), rights_(rights) {
  // hardware_concurrency may answer 0 when it doesn't know, hence at least 2, which gives one
  // loop. 8 cores give 4 loops, 64 give 16.
  unsigned cores = std::max(2u, std::thread::hardware_concurrency());
  for (unsigned i = 0; i < std::clamp(cores / 2, 1u, 16u); ++i)
    loops_.push_back(std::make_unique<NetLoop>("quelt-rooms", true));
}

RoomServer::~RoomServer() { Close(); }

// The loops stop first, because from here on the maps are emptied on the caller's thread and no
// longer through lobby_.Do. The store closes last, since the states of the rooms were made with
// it. The destructor comes through here as well.
void RoomServer::Close() {
  lobby_.Stop();
  for (auto& loop : loops_) loop->Stop();
  readers_.reset();
  // Visitors go before the loops: a connection takes its leave of a loop that must still be there.
  visitors_.clear();
  rooms_.clear();
  lobby_.Drop();
  for (auto& loop : loops_) loop->Drop();
  store_.Close();
}

// The clock begins before the rooms are restored, as Enlist hands it to each of them and starts
// them. DoAndWait returns when the kept rooms are listed, so connections served after this find
// them.
void RoomServer::Open(const std::filesystem::path& folder) {
  auto found = store_.Open(folder / "rooms.db");
  clock_.Begin(store_.epoch(), store_.time());
  lobby_.DoAndWait([&] {
    for (auto& [id, rows] : found) {
      // Rooms that can't be read back count too, so that OnJoin doesn't give a new room a number
      // that the store already knows: after 3 and 9 the next one is 10.
      lastRoom_ = std::max(lastRoom_, id);
      auto state = RoomState::Restore(id, rows, store_);
      if (!state) {
        Log::Warning("[RoomServer] A room could not be read back; it is closed, and put aside in " +
                     (folder / "rooms.db").string() + ".");
        store_.PutAside(id);
        continue;
      }
      state->SetAside(false);
      Listed& listed = Enlist(std::move(state), Choose());
      // Where nobody has a kept place, no PlaceFreed will come to start the timer, so it starts
      // here. emptyKept is in milliseconds, the timer takes seconds: 30000 becomes 30.
      if (!listed.places) CloseWhenEmpty(listed, listed.emptyKept / 1000.0);
    }
    Look();
  });
}

void RoomServer::Serve(Server& server) {
  // Both kinds of line pass through the same lobby and differ here only in their counter. The
  // counter is captured as a pointer to a member, so it outlasts this loop.
  for (auto [path, count] : {std::pair(Protocol::RoomPath, &online_), std::pair(Protocol::VoicePath, &speaking_)}) {
    server.Serve(
        path, Peer::LargestOfStrangers,
        [this, count](std::shared_ptr<WebSocket> socket, const HttpRequest&, const std::shared_ptr<void>& asStranger) {
          ComesBack(std::make_shared<Peer>(std::move(socket), clock_, *count, asStranger));
        });
  }
}

// --- From the rooms

void RoomServer::ComesBack(std::shared_ptr<Peer> peer) {
  lobby_.Do([this, peer = std::move(peer)] { Receive(peer); });
}

// Takes back one place that OnJoin or Enlist has counted, also when Room::Enter turned the
// newcomer away. The room is named by its number because it may have closed before this runs.
void RoomServer::PlaceFreed(uint64_t room) {
  lobby_.Do([this, room] {
    auto found = rooms_.find(room);
    if (found == rooms_.end()) return;
    Count(found->second, -1);
    if (!found->second.places) CloseWhenEmpty(found->second, found->second.emptyKept / 1000.0);
  });
}

void RoomServer::SentOut(uint64_t room, const std::string& user) {
  lobby_.Do([this, room, user] {
    if (auto found = rooms_.find(room); found != rooms_.end()) found->second.sentOut.insert(user);
  });
}

// done is called on the reader too, not on the loop of whoever asked, who must find the way back
// there himself.
void RoomServer::ReadOffers(int64_t scene, std::function<void(Front::Offers)> done) {
  readers_->Do(std::to_string(scene), [this, scene, done = std::move(done)] { done(offers(scene)); });
}

// If a room has closed meanwhile, it ends on its own loop.
void RoomServer::InEach(std::vector<std::shared_ptr<Room>> rooms, const std::function<void(Room&)>& work) {
  // The rooms are visited one after the other and the caller waits for each, so work may write to
  // the caller's locals without a lock.
  for (auto& room : rooms) {
    room->loop().DoAndWait([&] {
      work(*room);
      room.reset();
    });
  }
}

std::vector<std::shared_ptr<Room>> RoomServer::RoomsOf(int64_t scene) {
  std::vector<std::shared_ptr<Room>> rooms;
  lobby_.DoAndWait([&] {
    for (auto& [id, listed] : rooms_) {
      if (listed.scene == scene) rooms.push_back(listed.room);
    }
  });
  return rooms;
}

// guests_ keeps people who have left until the room closes, so a room found here may no longer
// hold the person. The lock is taken inside the lobby's loop; taking it first and then waiting for
// the lobby could block both.
std::vector<std::shared_ptr<Room>> RoomServer::RoomsWith(int64_t person) {
  std::vector<std::shared_ptr<Room>> rooms;
  lobby_.DoAndWait([&] {
    std::lock_guard counting(peopleLock_);
    for (auto& [id, listed] : rooms_ | std::views::reverse) {  // the newest first
      const auto guests = guests_.find(listed.name);
      if (guests != guests_.end() && guests->second.contains(person)) rooms.push_back(listed.room);
    }
  });
  return rooms;
}

// Whoever is shown out of a room comes back to the lobby, and is dismissed there.
void RoomServer::SignedOut(int64_t person) {
  const std::string user = std::to_string(person);
  lobby_.DoAndWait([&] {
    // The moment counts: Receive dismisses lines that were trusted up to now, while somebody who
    // signs in again later may stay.
    signedOut_[user] = NetLoop::Now();
    // Collected first, because Dismiss takes the entry out of visitors_, which must not happen
    // while the loop walks through it.
    std::vector<std::shared_ptr<Peer>> theirs;
    for (const auto& [peer, visitor] : visitors_) {
      if (peer->user == user) theirs.push_back(visitor.peer);
    }
    for (auto& peer : theirs) Dismiss(std::move(peer), Cause::AuthenticationRefused);
  });
  // Somebody whom the lobby has just sent on is not missed by RoomsWith: OnJoin notes the guest
  // before it moves the line.
  InEach(RoomsWith(person), [&](Room& room) { room.ShowOut(user); });
}

void RoomServer::RightsChanged(int64_t scene) {
  InEach(RoomsOf(scene), [](Room& room) { room.RightsChanged(); });
}

// RoomsWith lists the newest room first, so the newest one that has an answer wins.
std::optional<WhatIsHere> RoomServer::Around(int64_t person) {
  std::optional<WhatIsHere> found;
  InEach(RoomsWith(person), [&, user = std::to_string(person)](const Room& room) {
    if (!found) found = room.Around(user);
  });
  return found;
}

std::vector<RoomSeat> RoomServer::SeatsOf(int64_t person) {
  std::vector<RoomSeat> seats;
  InEach(RoomsWith(person), [&, user = std::to_string(person)](const Room& room) {
    for (RoomSeat& seat : room.SeatsOf(user)) seats.push_back(std::move(seat));
  });
  return seats;
}

// 0 means nobody. The first room that names somebody decides; a name that is no number counts as
// nobody.
int64_t RoomServer::WhoEdits(int64_t scene, std::string_view page) {
  int64_t who = 0;
  InEach(RoomsOf(scene), [&](const Room& room) {
    if (!who) who = Numbers::ParseLong(room.WhoEdits(page)).value_or(0);
  });
  return who;
}

// Takes two steps, as the name can only be looked up in the lobby and the room may only be touched
// on its own loop. The copied pointer keeps the room alive in between.
void RoomServer::SessionEnded(const std::string& room) {
  lobby_.Do([this, room] {
    if (Listed* listed = Find(room)) listed->room->loop().Do([it = listed->room] { it->SessionEnded(); });
  });
}

// Match compares with this copy, so it needn't ask the room's loop. Only shown follows the change:
// match stays as Enlist read it, so that Count takes people off under the key under which it added
// them.
void RoomServer::ShownChanged(uint64_t room, RoomTable shown) {
  lobby_.Do([this, room, shown = std::move(shown)] {
    if (auto found = rooms_.find(room); found != rooms_.end()) found->second.shown = shown;
  });
}

// Each place added must be taken off exactly once: places is unsigned, and one too many would turn
// 0 into 4294967295, a room that looks full and is never empty. Rooms with the same match share
// one sum in people_, and a sum of 0 is erased, so that People lists only keys with somebody
// there.
void RoomServer::Count(Listed& listed, int people) {
  listed.places = static_cast<uint32_t>(static_cast<int>(listed.places) + people);
  if (listed.match.empty()) return;
  std::lock_guard counting(peopleLock_);
  if ((people_[listed.match] += people) <= 0) people_.erase(listed.match);
}

std::map<std::string, int, std::less<>> RoomServer::People() const {
  std::lock_guard counting(peopleLock_);
  return people_;
}

void RoomServer::Note(const std::string& room, const std::string& user) {
  std::lock_guard counting(peopleLock_);
  // try_emplace leaves somebody who is already known as they are, with their lines and the
  // documents they have named.
  guests_[room].try_emplace(Numbers::ParseLong(user).value_or(0));
}

// Somebody may be here with several devices, so lines are counted. since is set only on the step
// from 0 to 1: a second device (1 to 2) doesn't make the stay begin anew.
void RoomServer::LineChanged(const std::string& room, const std::string& user, bool up) {
  std::lock_guard counting(peopleLock_);
  Guest& guest = guests_[room][Numbers::ParseLong(user).value_or(0)];
  guest.lines += up ? 1 : -1;
  if (up && guest.lines == 1) guest.since = Dates::WholeSeconds(Dates::Now());
}

void RoomServer::Decides(const std::string& room, const std::string& user) {
  std::lock_guard counting(peopleLock_);
  const int64_t now = Numbers::ParseLong(user).value_or(0);
  for (auto& [person, guest] : guests_[room]) {
    // exchange writes the new state and answers the old one, so the time is noted only for
    // somebody who decided until now and no longer does. When 8 follows 5, 5 gets the time and 8
    // just the mark.
    if (std::exchange(guest.decides, person == now) && !guest.decides)
      guest.decided = Dates::WholeSeconds(Dates::Now());
  }
}

Present RoomServer::WhoIsIn(const std::string& room) const {
  Present present;
  std::lock_guard counting(peopleLock_);
  const auto found = guests_.find(room);
  if (found == guests_.end()) return present;
  for (const auto& [person, guest] : found->second) {
    // Somebody without an open line is left out of people, but may still appear below as the one
    // who decides or has decided.
    if (guest.lines > 0) {
      present.people.push_back(person);
      present.since[person] = guest.since;
    }
    if (guest.decides) present.decides = person;
    if (guest.decided) present.decided[person] = guest.decided;
  }
  return present;
}

// Nothing means that no such room is known. The list includes those who have left since the room
// opened.
std::optional<std::vector<int64_t>> RoomServer::Guests(const std::string& room) const {
  std::lock_guard counting(peopleLock_);
  const auto found = guests_.find(room);
  if (found == guests_.end()) return std::nullopt;
  std::vector<int64_t> people;
  for (const auto& [person, guest] : found->second) people.push_back(person);
  return people;
}

void RoomServer::Named(const std::string& room, const std::string& user, const std::set<std::string>& documents) {
  constexpr size_t Most = 2000;
  std::lock_guard counting(peopleLock_);
  std::set<std::string>& named = guests_[room][Numbers::ParseLong(user).value_or(0)].named;
  // The limit is tested before a whole batch goes in, so the set may end somewhat above it: 1999
  // names and 50 new ones make up to 2049, and after that nothing is added.
  if (named.size() < Most) named.insert(documents.begin(), documents.end());
}

// True if in one and the same room both have been guests and the other one has named one of the
// documents. It holds as long as that room is listed, since CloseRoom erases its guests.
bool RoomServer::WasShown(int64_t person, int64_t by, const std::set<std::string>& documents) const {
  std::lock_guard counting(peopleLock_);
  return std::ranges::any_of(guests_, [&](const auto& room) {
    const auto speaker = room.second.find(by);
    return speaker != room.second.end() && room.second.contains(person) &&
           std::ranges::any_of(documents,
                               [&](const std::string& name) { return speaker->second.named.contains(name); });
  });
}

// The timer knows only the number of the room and looks again when it fires, because the room may
// have closed or filled by then. A room that already rests is closed without asking about unsaved
// work again, so resting ends after one more wait.
void RoomServer::CloseWhenEmpty(Listed& listed, double after) {
  listed.emptyTimer = lobby_.After(after, [this, id = listed.room->id()] {
    auto found = rooms_.find(id);
    if (found == rooms_.end() || found->second.places) return;
    // Whoever wants it closed at once doesn't meet it half closed: to look into it takes a moment.
    found->second.rests || !found->second.emptyKept ? CloseRoom(id) : RestOrClose(id);
  });
}

// Only the room's own thread knows what is in it. Somebody may come meanwhile, and leave again.
void RoomServer::RestOrClose(uint64_t id) {
  const std::shared_ptr<Room> room = rooms_.at(id).room;
  // The timer's number marks this one emptiness. If somebody comes meanwhile, OnJoin sets
  // emptyTimer to 0, and the next emptiness starts a timer of its own, so a late answer no longer
  // matches and is dropped.
  room->loop().Do([this, room, id, timer = rooms_.at(id).emptyTimer] {
    // HoldsUnsavedWork is called while the capture is made, thus still on the room's loop; only
    // its answer travels to the lobby.
    lobby_.Do([this, id, timer, rests = room->HoldsUnsavedWork()] {
      auto found = rooms_.find(id);
      if (found == rooms_.end() || found->second.emptyTimer != timer) return;
      if (!rests) return CloseRoom(id);
      found->second.rests = true;
      CloseWhenEmpty(found->second, UnsavedKept);
    });
  });
}

// The room must be listed, as an empty node has nothing mapped. Its guests go with it, so a later
// room of the same name begins without them. End runs on the room's own loop, and the task holds
// the room until then.
void RoomServer::CloseRoom(uint64_t id) {
  auto found = rooms_.extract(id);
  {
    std::lock_guard counting(peopleLock_);
    guests_.erase(found.mapped().name);
  }
  std::shared_ptr<Room> room = found.mapped().room;
  room->loop().Do([room] { room->End(); });
}

// --- The lobby

void RoomServer::Receive(std::shared_ptr<Peer> peer) {
  if (!peer->connected()) return;
  visitors_[peer.get()] = {peer, NetLoop::Now(), false};
  peer->MoveIn(lobby_, *this);
  const auto ended = signedOut_.find(peer->user);
  // Catches those who were in a room, or between room and lobby, when SignedOut went through the
  // visitors.
  if (ended != signedOut_.end() && peer->trustedAt <= ended->second) Dismiss(peer, Cause::AuthenticationRefused);
}

// The pointer is taken by value so that the peer is still there for Close after Lost has given up
// the lobby's own reference.
void RoomServer::Dismiss(std::shared_ptr<Peer> peer, Cause why) {
  Lost(*peer);
  peer->Close(static_cast<int>(why));
}

void RoomServer::Lost(Peer& peer) {
  // Taking out somebody who isn't there gives an empty node, so a second call does nothing.
  if (auto found = visitors_.extract(&peer)) lobby_.Bury(std::move(found.mapped().peer));
}

// Hello and Back come before the test for a name because they are the ways to get one: by a
// ticket, or by the secret that Room::Return compares before it calls Trust.
void RoomServer::Take(Peer& peer, Say what, WireReader& record) {
  if (what == Say::Hello) return OnHello(peer, record);
  if (what == Say::Back) return OnBack(peer, record, false);
  if (peer.user.empty()) return;  // says something before he said who he is
  if (what == Say::Follow) return OnBack(peer, record, true);
  if (what == Say::Join) return OnJoin(peer, record);
  if (what == Say::Lobby) {
    visitors_[&peer].inLobby = record.Byte();
    if (visitors_[&peer].inLobby) TellOnline(peer);
  }
  // Anything else was meant for a room that he has just left.
}

void RoomServer::OnHello(Peer& peer, WireReader& record) {
  uint32_t version = record.Small();
  RoomTable data = record.GetTable();
  const std::string* ticket = data.Get<std::string>("ticket");
  std::string problem, user;
  // The order matters: the ticket is only checked when the record is whole and the version fits,
  // and user stays empty unless that check succeeds.
  if (!record.Whole() || version < Protocol::OldestVersion || version > Protocol::Version) {
    problem = "This version can't join these rooms";
  } else if (!ticket) {
    problem = "A ticket is needed";
  } else if ((user = check_(*ticket)).empty()) {
    problem = "The ticket is wrong or no longer valid";
  }
  // Counts only lines that are in the lobby, not those in rooms. This one isn't among them at its
  // first hello, since its user is set further down.
  const auto lines = std::ranges::count_if(visitors_, [&](const auto& one) { return one.first->user == user; });
  if (problem.empty() && std::cmp_greater_equal(lines, MostLines))
    return Dismiss(peer.shared_from_this(), Cause::ServerTimeout);  // it tries again: others may have gone into rooms
  if (problem.empty()) {
    peer.version = version;
    peer.Trust(std::move(user));
    return peer.Tell(Tell::Welcome, [&](WireWriter& to) { to.Text(peer.user).Fixed(clock_.Now()); });
  }
  Log::Warning("[RoomServer] A client was refused: " + problem + ".");
  peer.Tell(Tell::Refused, [&](WireWriter& to) { to.Text(problem); });
  Dismiss(peer.shared_from_this(), Cause::AuthenticationRefused);
}

// A voice line sends no version and is taken to have the current one. If the room isn't found, the
// peer stays in the lobby and may ask for something else.
void RoomServer::OnBack(Peer& peer, WireReader& record, bool voice) {
  uint32_t version = voice ? Protocol::Version : record.Small();
  std::string name(record.Text());
  int32_t actor = record.Int();
  std::string secret(record.Text());
  const bool understood = version >= Protocol::OldestVersion && version <= Protocol::Version;
  if (!voice) peer.version = version;
  Listed* listed = record.Whole() && understood ? Find(name) : nullptr;
  if (!listed) return Fail(peer, Protocol::NoRoom, "The room no longer exists");
  // Nothing is counted here, unlike in OnJoin: a kept place was never given back, so it still
  // counts in places and no timer for an empty room is running.
  std::shared_ptr<Peer> self = visitors_.extract(&peer).mapped().peer;
  self->MoveTo(listed->room->loop(), [room = listed->room, self, actor, secret, voice] {
    if (voice) {
      room->Follow(self, actor, secret);
    } else {
      room->Return(self, actor, secret);
    }
  });
}

// Reads the whole request first, in the order in which it is sent, and judges it afterwards.
// Whoever is refused remains a visitor and can try again on the same line; only at the very end is
// the peer taken out of the lobby.
void RoomServer::OnJoin(Peer& peer, WireReader& record) {
  auto how = static_cast<How>(record.Byte());
  std::string name(record.Text());
  RoomTable expected = record.GetTable();
  Protocol::RoomOptions options;
  // Wishes outside the limits are brought inside instead of refused: 0 players become 1, and 500
  // become 100. Both times are in milliseconds, so ten minutes at most.
  options.players = std::clamp<uint32_t>(record.Small(), 1, 100);
  options.placeKept = std::min<uint32_t>(record.Small(), 600000);
  options.emptyKept = std::min<uint32_t>(record.Small(), 600000);
  const size_t rest = record.rest().size();
  options.properties = record.GetTable();
  options.shown = record.GetList();
  // What the two reads have used up is their size on the wire: 900 bytes left before and 600 after
  // make 300.
  const bool isShort = rest - record.rest().size() <= LongestOptions;
  std::string nickname(record.Text());
  RoomTable properties = record.GetTable();
  // Each property must be one that an opener, master, first one or everybody may set; a single
  // other one spoils the request. A key that is no text is looked up as the empty name.
  const bool opens = std::ranges::all_of(options.properties.begin(), options.properties.end(), [&](const auto& entry) {
    const std::string_view key = entry.key.text() ? std::string_view(*entry.key.text()) : std::string_view();
    return rights_.Find(Rights::RoomInfo, key).who & (Rights::Opener | Rights::Master | Rights::First | Rights::All);
  });
  if (!record.Whole() || how > How::Create || !Text::IsValid(nickname) || !Text::IsValid(name) || !opens || !isShort) {
    return Fail(peer, Protocol::NoMatch, "The request makes no sense");
  }

  // When matching, the name serves only for a room that may have to be opened. After the next
  // three lines, no listed room means that one is to be opened.
  Listed* listed = how == How::Match || how == How::MatchOrCreate ? Match(expected, peer.user) : Find(name);
  if (how == How::ByName && !listed) return Fail(peer, Protocol::NoRoom, "The room no longer exists");
  if (how == How::Match && !listed) return Fail(peer, Protocol::NoMatch, "No room fits");
  if (how == How::Create && listed) return Fail(peer, Protocol::NameTaken, "A room of this name exists");
  std::optional<int64_t> scene = listed ? listed->scene : SceneOf(name, MatchOf(options.properties));
  RoomRights rights;
  if (scene) rights = ask_(peer.user, *scene);
  if (!scene || !rights.enter || (listed && IsAnothers(*listed, peer.user))) {
    peer.Charge(0.5);  // whoever tries one scene after the other gets ever slower answers
    return Fail(peer, Protocol::NotAllowed, "This scene is private or asks for its password");
  }
  // To those who may not edit, a resting room is as good as closed, also when they ask for it by
  // name. Match keeps the same rule.
  if (listed && listed->rests && !rights.edits) return Fail(peer, Protocol::NoRoom, "The room no longer exists");
  if (WasSentOut(peer.user, *scene, listed ? listed->match : std::string(MatchOf(options.properties)))) {
    return Fail(peer, Protocol::SentOut, "You were sent out of this room");
  }
  if (!listed) {
    // The name is looked up again because after a match without result nobody has yet tested
    // whether it is taken.
    if (name.empty() || name.size() > 300 || Find(name))
      return Fail(peer, Protocol::NameTaken, "A room needs a name of its own");
    // Rooms read back from the store have no opener and so count for nobody.
    const auto opened = std::ranges::count(rooms_, peer.user, [](const auto& room) { return room.second.opener; });
    if (opened >= static_cast<int64_t>(MostRooms))
      return Fail(peer, Protocol::Full, "You have opened too many rooms; wait until some are closed");
    auto state = std::make_unique<RoomState>(++lastRoom_, name, options, store_);
    state->SetAside(rights.isNew);
    listed = &Enlist(std::move(state), Choose());
    listed->opener = peer.user;
  }
  // Match passes over full rooms, but a room found by name may be full.
  if (listed->places >= listed->most) return Fail(peer, Protocol::Full, "The room is full");
  // Counted here in the lobby, before Enter runs on the other loop, so that two can't get the last
  // place: with 9 of 10 taken the first makes it 10, and the second is refused above.
  Count(*listed, 1);
  Note(listed->name, peer.user);
  // Besides stopping the timer, the 0 makes an answer that RestOrClose is still waiting for
  // invalid.
  if (listed->emptyTimer) lobby_.Cancel(std::exchange(listed->emptyTimer, 0));
  listed->rests = false;
  std::shared_ptr<Peer> self = visitors_.extract(&peer).mapped().peer;
  self->MoveTo(listed->room->loop(), [room = listed->room, self, nickname, properties, rights] {
    room->Enter(self, nickname, properties, rights);
  });
}

RoomServer::Listed* RoomServer::Find(std::string_view name) {
  for (auto& [id, listed] : rooms_) {
    if (listed.name == name) return &listed;
  }
  return nullptr;
}

// Nobody else comes into a room in which somebody practises alone.
bool RoomServer::IsAnothers(const Listed& room, const std::string& user) const {
  // A tour belongs to whoever opened it. One without an opener, as after a restart, goes on to the
  // test by name.
  if (room.scene == TourRoom && !room.opener.empty()) return room.opener != user;
  if (room.name.find("-solo-") == std::string::npos) return false;
  std::lock_guard counting(peopleLock_);
  // Whoever has been in the room once may return. As long as nobody has been noted there, it
  // belongs to nobody yet.
  const auto found = guests_.find(room.name);
  return found != guests_.end() && !found->second.empty() &&
         !found->second.contains(Numbers::ParseLong(user).value_or(0));
}

// Another room of the same people would be a way back.
bool RoomServer::WasSentOut(const std::string& user, int64_t scene, const std::string& match) const {
  // Scene 0 and an empty match are left out of the comparison, or else all rooms without them
  // would count as rooms of the same people.
  return std::ranges::any_of(rooms_, [&](const auto& entry) {
    const Listed& room = entry.second;
    return room.sentOut.contains(user) && ((scene && room.scene == scene) || (!match.empty() && room.match == match));
  });
}

// The oldest that has a place, so that people meet instead of spreading out. Only who may edit finds one that rests,
// and only if nobody is in another: a class begins with a fresh room, and its trainer comes to the class.
RoomServer::Listed* RoomServer::Match(const RoomTable& expected, const std::string& user) {
  // Each scene is asked about at most once per search, however many rooms it has. Scene 0 starts
  // with default rights, so ask_ isn't called for it.
  std::map<int64_t, RoomRights> rights{{0, {}}};  // by scene
  // Compares with what the room shows, not with all its properties. An empty table fits every
  // room.
  auto fits = [&](const Listed& listed) {
    return std::all_of(expected.begin(), expected.end(), [&](const RoomTable::Entry& entry) {
      const RoomValue* value = listed.shown.Find(entry.key);
      return value && *value == entry.value;
    });
  };
  Listed* resting = nullptr;
  for (auto& [id, listed] : rooms_) {
    // Runs from the lowest number to the highest, with the tests that need no ask_ first. If 3
    // rests and 5 has a place, 5 is the answer although 3 is older; 3 is taken only when the loop
    // ends without another.
    if (listed.places >= listed.most || !fits(listed)) continue;
    auto [known, fresh] = rights.try_emplace(listed.scene);
    if (fresh) known->second = ask_(user, listed.scene);
    if (!known->second.enter || IsAnothers(listed, user)) continue;
    if (!listed.rests) return &listed;
    if (!resting && known->second.edits) resting = &listed;
  }
  return resting;
}

RoomServer::Listed& RoomServer::Enlist(std::unique_ptr<RoomState> state, NetLoop& loop) {
  const int people = static_cast<int>(state->places().size());
  for (const auto& [actor, place] : state->places()) Note(state->name(), place.user);
  Listed listed{.name = state->name(), .most = state->options().players, .emptyKept = state->options().emptyKept};
  uint64_t id = state->id();
  for (auto& [key, value] : state->properties()) {
    // The rest of such a key is the banned user, so bans kept with the room hold again after a
    // restart.
    if (key.text() && key.text()->starts_with(Marks::Ban)) listed.sentOut.insert(key.text()->substr(Marks::Ban.size()));
  }
  listed.shown = Room::ShownOf(*state);
  listed.match = MatchOf(listed.shown);
  listed.scene = SceneOf(listed.name, listed.match).value_or(0);
  listed.room =
      std::make_shared<Room>(static_cast<Room::Front&>(*this), loop, clock_, rights_, listed.scene, std::move(state));
  // Must come after match is set, because people are booked under it. A restored room brings its
  // kept places along, a new one 0.
  Count(listed, people);
  // Put in the queue before Enlist returns, and so ahead of the first Enter or Return.
  loop.Do([room = listed.room] { room->Begin(); });
  return rooms_[id] = std::move(listed);
}

// Each room weighs 1 plus its places, so empty ones count too: rooms with 3 and 0 places make 5.
// The first loop below FewPlaces is filled up before the next is used; when none is left, the
// least busy one is taken.
NetLoop& RoomServer::Choose() {
  std::vector<size_t> busy(loops_.size());
  for (auto& [id, listed] : rooms_) {
    for (size_t i = 0; i < loops_.size(); ++i) {
      if (loops_[i].get() == &listed.room->loop()) busy[i] += 1 + listed.places;
    }
  }
  // Few rooms share one loop, which then wakes once for all of them.
  auto first = std::find_if(busy.begin(), busy.end(), [](size_t places) { return places < FewPlaces; });
  if (first == busy.end()) first = std::min_element(busy.begin(), busy.end());
  return *loops_[static_cast<size_t>(first - busy.begin())];
}

void RoomServer::Fail(Peer& peer, int code, const char* message) {
  peer.Tell(Tell::JoinFailed, [&](WireWriter& to) { to.Int(code).Text(message); });
}

void RoomServer::TellOnline(Peer& peer) {
  peer.Tell(Tell::Lobby, [&](WireWriter& to) { to.Count(online_); });
}

// Once a second: who is silent or never said who he is, and now and then the news.
void RoomServer::Look() {
  lobby_.After(1, [this] { Look(); });
  double now = NetLoop::Now();
  // The time is written only while somebody is online, and at most once per NoteTime.
  if (online_ && now - notedAt_ >= NoteTime) {
    notedAt_ = now;
    store_.NoteTime(clock_.Now());
  }
  bool news = now - newsAt_ >= LobbyNews;
  if (news) newsAt_ = now;
  std::vector<std::shared_ptr<Peer>> gone;
  for (auto& [peer, visitor] : visitors_) {
    // Three reasons to part: nothing heard for too long, too much waiting to be sent, or no name
    // given in time. The last one counts from the arrival in the lobby.
    if (now - peer->heard() > Room::Silence || peer->Unsent() > MostUnsent ||
        (peer->user.empty() && now - visitor.since > HelloWithin)) {
      gone.push_back(visitor.peer);
    } else if (news && visitor.inLobby && !peer->Unsent()) {
      // A line that still has something unsent is passed over, so news doesn't pile up on a slow
      // one.
      TellOnline(*peer);
    }
  }
  for (auto& peer : gone) Dismiss(std::move(peer), Cause::ServerTimeout);
  constexpr double OnTheirWay = 60;  // seconds
  // The note is needed only for lines still on their way back from a room when their owner signed
  // out; without this the map would keep growing.
  std::erase_if(signedOut_, [&](const auto& one) { return now - one.second > OnTheirWay; });
}
