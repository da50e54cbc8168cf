#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "service/rooms/Marks.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"

using Protocol::Tell;

namespace {

constexpr std::string_view Before = Protocol::NumbersBefore;

bool IsForShow(const RoomTable& properties) {
  const bool* extra = properties.Get<bool>(Protocol::ForShow);
  return extra && *extra;
}

using Actors = std::set<int32_t>;

Actors NumbersIn(const RoomTable& values) {
  Actors numbers;
  const std::string* before = values.Get<std::string>(Before);
  for (const std::string& number : Text::Split(before ? *before : std::string(), ",")) {
    if (const auto actor = Numbers::ParseInt(number)) numbers.insert(*actor);
  }
  return numbers;
}

// The first one stays, and of the others the latest.
std::string InWords(Actors numbers) {
  constexpr size_t Most = 30;
  while (numbers.size() > Most) numbers.erase(std::next(numbers.begin()));
  std::string text;
  for (const int32_t number : numbers) text += (text.empty() ? "" : ",") + std::to_string(number);
  return text;
}

}  // namespace

void Room::Enter(std::shared_ptr<Peer> peer, std::string nickname, RoomTable properties, const RoomRights& rights) {
  if (!peer->connected()) return front_.PlaceFreed(id());
  if (!MakeRoomFor(peer->user)) {
    front_.PlaceFreed(id());
    return SendBack(std::move(peer), Tell::JoinFailed,
                    [](WireWriter& to) { to.Int(Protocol::Full).Text("You are here too often already"); });
  }
  // The device that he used before may have lost its line without a word.
  constexpr double SilentAfter = 5;  // seconds
  for (int32_t own : PlacesOf(peer->user)) EndIfSilent(own, SilentAfter);
  known_[peer->user] = rights;
  // Nobody brings along what others decide about him.
  RoomTable brought;
  for (auto& [key, value] : properties) {
    const std::string_view name = key.text() ? std::string_view(*key.text()) : std::string_view();
    if (rights_.Find(Rights::PlayerInfo, name).who & (Rights::Own | Rights::All)) brought[key] = std::move(value);
  }
  const bool isForShow = IsForShow(brought);
  // One sees who brings them along, and nobody takes them for somebody else.
  constexpr size_t Longest = 30;
  if (!rights.name.empty())
    nickname = isForShow ? Text::Cut(nickname, Longest) + " (" + rights.name + ")" : rights.name;
  RoomTable had = isForShow ? RoomTable() : state_->PickUp(peer->user);
  Actors numbers = NumbersIn(had);
  had.Remove(Before);
  const std::vector<int32_t> before = isForShow ? std::vector<int32_t>() : PlacesLeft(peer->user);
  for (int32_t old : before) {
    const RoomTable& theirs = state_->places().at(old).properties;
    had.Merge(LastingOf(theirs));
    numbers.merge(NumbersIn(theirs));
    numbers.insert(old);
  }
  if (had.size()) {
    for (auto& [key, value] : had) brought[key] = std::move(value);
    front_.Left(state_->name(), peer->user, {});
  }
  brought["uid"] = peer->user;
  if (!numbers.empty()) brought[Before] = InWords(std::move(numbers));
  for (const auto& [key, has] : ToldOf(rights)) {
    if (has) brought[std::string(key)] = true;
  }
  std::string secret = Secure::Bytes(32);  // lets him back to his place; only its hash is kept
  int32_t actor = state_->AddPlace(peer->user, std::move(nickname), Hash::Sha256(secret), std::move(brought));
  Member& member = members_[actor];
  member.peer = std::move(peer);
  for (int32_t old : before) state_->WaitElsewhere(old, actor);
  Arrive(member, actor, secret);
  for (int32_t old : before) {
    constexpr size_t MostMoved = 200;
    moved_[old] = {state_->places().at(old).secretHash, actor};
    if (moved_.size() > MostMoved) moved_.erase(moved_.begin());
    Lapse(old, false);
  }
}

// Ends a line on which nothing was heard for so long. Its place is kept.
bool Room::EndIfSilent(int32_t actor, double seconds) {
  const std::shared_ptr<Peer> peer = members_[actor].peer;
  if (!peer || NetLoop::Now() - peer->heard() < seconds) return false;
  Away(actor);
  peer->Close(7);
  return true;
}

std::vector<int32_t> Room::PlacesOf(const std::string& user) const {
  std::vector<int32_t> own;
  for (const auto& [actor, place] : state_->places()) {
    if (place.user == user) own.push_back(actor);
  }
  return own;
}

// Places that somebody left when his program ended. If he begins anew before they lapse, he goes on with what he had
// there.
std::vector<int32_t> Room::PlacesLeft(const std::string& user) const {
  std::vector<int32_t> left;
  for (const auto& [actor, place] : state_->places()) {
    const auto member = members_.find(actor);
    if (place.user == user && (member == members_.end() || !member->second.peer) && !IsForShow(place.properties))
      left.push_back(actor);
  }
  return left;
}

// What was said to somebody's old number, as they were about to come back, is for them.
int32_t Room::NumberNow(int32_t actor) const {
  for (auto moved = moved_.find(actor); moved != moved_.end() && !state_->places().contains(actor);
       moved = moved_.find(actor))
    actor = moved->second.to;
  return actor;
}

// Frees kept places of somebody who comes again and again. Answers whether there is room for one more.
bool Room::MakeRoomFor(const std::string& user) {
  const size_t most =
      std::max<size_t>(FewPlaces, state_->options().players / 2 + 1);  // oneself, and guests to try things out
  std::vector<int32_t> own = PlacesOf(user);
  for (int32_t actor : own) {
    if (own.size() < most) break;
    if (members_[actor].peer) continue;
    Lapse(actor);
    return true;
  }
  return own.size() < most;
}

void Room::Return(std::shared_ptr<Peer> peer, int32_t actor, std::string_view secret) {
  auto place = state_->places().find(actor);
  int problem = 0;
  if (place == state_->places().end() || !Hash::EqualInConstantTime(Hash::Sha256(secret), place->second.secretHash) ||
      state_->properties().Find(std::string_view(Marks::Banned(place->second.user)))) {
    const auto moved = moved_.find(actor);
    const bool elsewhere =
        moved != moved_.end() && Hash::EqualInConstantTime(Hash::Sha256(secret), moved->second.secretHash);
    problem = elsewhere ? Protocol::GoesOnElsewhere : Protocol::PlaceGone;
  } else if (members_[actor].peer) {
    // His old line may have died without a word. As long as it speaks, it is he.
    if (!EndIfSilent(actor, 2.5)) problem = Protocol::StillPresent;
    // In a room that keeps no places, his went with his line.
    place = state_->places().find(actor);
    if (place == state_->places().end()) problem = Protocol::PlaceGone;
  }
  if (problem) {
    return SendBack(std::move(peer), Tell::JoinFailed,
                    [&](WireWriter& to) { to.Int(problem).Text("The place is not free to return to"); });
  }
  peer->Trust(place->second.user);
  peer->Tell(Tell::Welcome, [&](WireWriter& to) { to.Text(peer->user).Fixed(clock_.Now()); });
  Member& member = members_[actor];
  member.peer = std::move(peer);
  Arrive(member, actor, std::string(secret));
}

void Room::Arrive(Member& member, int32_t actor, const std::string& secret) {
  Peer& peer = *member.peer;
  peer.actor = actor;
  peer.lagging = false;
  peer.movedAt = NetLoop::Now();
  constexpr double First = 10;  // seconds; after each further drop twice as long
  member.steadyAt = member.drops ? peer.movedAt + First * (1 << std::min(member.drops - 1, 6)) : 0;
  Weigh(actor);
  const RoomState::Place& own = state_->places().at(actor);
  front_.LineChanged(state_->name(), own.user, true);
  Announce(
      Tell::PlayerCame, [&](WireWriter& to) { to.Int(actor).Text(own.nickname).Text(own.user).Put(own.properties); },
      actor);
  const bool decides = !master_;
  if (decides) {
    master_ = actor;
    Announce(Tell::Master, [&](WireWriter& to) { to.Int(master_); }, actor);
  }
  peer.position = log_.end();
  if (decides) HandOver();

  std::string records;
  Protocol::Append(records, Tell::Joined, [&](WireWriter& to) {
    const Protocol::RoomOptions& options = state_->options();
    to.Text(state_->name()).Int(actor).Text(secret).Int(master_).Count(options.players).Put(state_->properties());
    to.Count(state_->places().size());
    for (auto& [number, place] : state_->places()) {
      to.Int(number).Text(place.nickname).Text(place.user).Byte(!members_[number].peer).Put(place.properties);
    }
    to.Count(state_->owners().given.size());
    for (auto [view, owner] : state_->owners().given) to.Int(view).Int(owner);
    to.Count(state_->owners().heirs.size());
    for (auto [gone, heir] : state_->owners().heirs) to.Int(gone).Int(heir);
    to.Count(own.taken);
  });
  member.welcome = std::move(records);
  member.keptFrom = 0;
  member.keptTo = state_->kept().empty() ? 0 : state_->kept().rbegin()->first + 1;
  member.waited.clear();
  for (const auto& [number, waiting] : state_->waitingFor(actor)) {
    Protocol::Append(member.waited, Tell::Waited, [&](WireWriter& to) { to.Count(number).Raw(waiting.event); });
  }
  peer.MoveIn(loop_, *this);
}

void Room::Lost(Peer& peer) {
  auto found = members_.find(peer.actor);
  if (found == members_.end()) return;
  Member& member = found->second;
  if (member.voice.get() == &peer) {
    loop_.Bury(std::move(member.voice));
  } else if (member.peer.get() == &peer) {
    Away(peer.actor);
  }
}

void Room::Away(int32_t actor) {
  Member& member = members_[actor];
  loop_.Bury(std::exchange(member.peer, nullptr));
  front_.LineChanged(state_->name(), state_->places().at(actor).user, false);
  std::erase_if(held_, [&](auto& one) { return one.second == actor; });
  uint32_t kept = state_->options().placeKept;
  if (kept == 0) return Lapse(actor);
  member.keptUntil = NetLoop::Now() + kept / 1000.0;
  ++member.drops;
  Announce(Tell::PlayerLeft, [&](WireWriter& to) { to.Int(actor).Byte(1).Int(0); });
  if (master_ == actor) ChooseMaster();
}

RoomTable Room::LastingOf(const RoomTable& values) const {
  RoomTable lasting;
  for (const auto& [key, value] : values) {
    const KeptValues::Row* row = key.text() ? KeptValues::Find(KeptValues::Person, *key.text()) : nullptr;
    if (row && row->ComesBack()) lasting[key] = value;
  }
  return lasting;
}

void Room::KeepLasting(int32_t actor) {
  constexpr size_t MostGone = 200;
  const auto place = state_->places().find(actor);
  if (place == state_->places().end()) return;
  const std::string& user = place->second.user;
  gone_[actor] = user;
  if (gone_.size() > MostGone) gone_.erase(gone_.begin());
  const RoomTable& theirs = place->second.properties;
  if (IsForShow(theirs)) return;
  const RoomTable lasting = LastingOf(theirs);
  RoomTable left = state_->PickUp(user);  // of another device
  Actors numbers = NumbersIn(left);
  numbers.merge(NumbersIn(theirs));
  numbers.insert(actor);
  if (!lasting.empty()) left = lasting;
  left[Before] = InWords(std::move(numbers));
  state_->LeaveBehind(user, left);
  if (lasting.empty()) return;
  front_.Left(state_->name(), user, lasting);
  for (const int32_t other : PlacesOf(user)) {
    if (other != actor) GoOnThere(other, theirs, lasting);
  }
}

// Somebody has come with another device before they closed the first one. They go on there with what they had, but for
// what they have there already, and for what a session has ended since.
void Room::GoOnThere(int32_t actor, const RoomTable& before, const RoomTable& lasting) {
  const RoomTable& has = state_->places().at(actor).properties;
  const auto differs = [&](std::string_view key) {
    const RoomValue *was = before.Find(key), *is = has.Find(key);
    return was && is ? *was != *is : was != is;
  };
  if (IsForShow(has) || differs("anew") || differs("scn")) return;
  RoomTable missing;
  for (const auto& [key, value] : lasting) {
    if (!has.Find(key)) missing[key] = value;
  }
  if (missing.empty() || !state_->SetProperties(actor, missing, {})) return;
  Announce(Tell::Properties, [&](WireWriter& to) { to.Int(actor).Put(missing); });
}

// Values that somebody was given just as he left: he finds them on his return, too.
void Room::GiveAfterwards(int32_t actor, const RoomTable& changes) {
  const auto gone = gone_.find(actor);
  const RoomTable lasting = LastingOf(changes);
  if (gone == gone_.end() || lasting.empty()) return;
  const std::string& user = gone->second;
  if (std::ranges::any_of(state_->places(), [&](const auto& place) { return place.second.user == user; })) return;
  RoomTable had = state_->PickUp(user);
  had.Merge(lasting);
  state_->LeaveBehind(user, had);
  had.Remove(Before);
  front_.Left(state_->name(), user, had);
}

void Room::Lapse(int32_t actor, bool keeps) {
  if (keeps) KeepLasting(actor);
  Member& member = members_[actor];
  if (member.peer) front_.LineChanged(state_->name(), state_->places().at(actor).user, false);
  loop_.Bury(member.peer);
  std::shared_ptr<Peer> voice = std::move(member.voice);
  members_.erase(actor);
  std::erase_if(held_, [&](auto& one) { return one.second == actor; });
  if (voice) SendBack(std::move(voice), Tell::Left, [](WireWriter&) {});
  int32_t before = master_;
  if (master_ == actor) {
    master_ = WhoShouldDecide();
    relieved_ = 0;
  }
  state_->RemovePlace(actor, master_);
  if (master_ != before) Announce(Tell::Master, [&](WireWriter& to) { to.Int(master_); });
  Announce(Tell::PlayerLeft, [&](WireWriter& to) { to.Int(actor).Byte(0).Int(master_); });
  if (master_ != before) HandOver();
  LiftOrders();
  front_.PlaceFreed(id());
}

// Whoever leads comes first, but not while their world still loads, nor soon after their line has dropped.
int Room::FitToDecide(int32_t actor) const {
  const auto member = members_.find(actor);
  if (member == members_.end() || !member->second.peer) return 0;
  const bool* isForShow = state_->places().at(actor).properties.Get<bool>("extra");
  if (state_->BodiesOf(actor).empty() || (isForShow && *isForShow)) return 1;
  return member->second.peer->may & Rights::Lead && NetLoop::Now() >= member->second.steadyAt ? Leading : 2;
}

// Of several the first that came.
int32_t Room::WhoShouldDecide() const {
  int32_t best = 0;
  for (const auto& [actor, member] : members_) {
    if (FitToDecide(actor) > FitToDecide(best)) best = actor;
  }
  return best;
}

// Somebody who leads takes over from somebody who doesn't. First the old master is told, and goes on until it has heard
// that: so what it has decided by then counts, and all else is left to the next one.
void Room::Relieve() {
  constexpr uint8_t Echo = 24;       // says nothing
  constexpr double HangsAfter = 15;  // seconds: a dead line has ended by then
  if (relieved_ && NetLoop::Now() - relievedAt_ > HangsAfter) return ChooseMaster();
  if (!master_ || relieved_ || FitToDecide(master_) == Leading) return;
  const int32_t next = WhoShouldDecide();
  if (FitToDecide(next) < Leading) return;
  std::string event;
  WireWriter(event).Int(0).Byte(Echo).Put(RoomValue());
  relieved_ = state_->Wait({master_}, event);
  if (!relieved_) return;
  relievedAt_ = NetLoop::Now();
  Announce(Tell::Master, [&](WireWriter& to) { to.Int(next); }, 0, master_);
  Announce(Tell::Waited, [&](WireWriter& to) { to.Count(relieved_).Raw(event); }, 0, master_);
}

void Room::ChooseMaster() {
  relieved_ = 0;
  master_ = WhoShouldDecide();
  Announce(Tell::Master, [&](WireWriter& to) { to.Int(master_); });
  HandOver();
}

// Gives the new master what the last one left undecided, after the news of who decides now.
void Room::HandOver() {
  if (!master_) return;
  front_.Decides(state_->name(), state_->places().at(master_).user);
  for (const auto& [number, asked] : state_->asked()) TellMaster(number, asked.event);
}

void Room::TellMaster(uint64_t number, std::string_view event) {
  if (relieved_) return;  // the next one gets it
  Announce(Tell::Asked, [&](WireWriter& to) { to.Count(number).Raw(event); }, 0, master_);
}

void Room::OnLeave(Peer& peer, bool stay) {
  std::shared_ptr<Peer> self = peer.shared_from_this();
  if (stay) {
    Away(peer.actor);
  } else {
    Lapse(peer.actor);
  }
  SendBack(std::move(self), Tell::Left, [](WireWriter&) {});
}
