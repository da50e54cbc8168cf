#include "service/rooms/Room.h"

#include "base/Log.h"
#include "rooms/wire/UnsavedChanges.h"
#include "service/rooms/RoomClock.h"
#include "service/storage/DocumentNames.h"

using Protocol::Say;
using Protocol::Tell;
using Protocol::To;

Room::Room(Front& front, NetLoop& loop, const RoomClock& clock, const Rights& rights, int64_t scene,
           std::unique_ptr<RoomState> state)
    : front_(front), loop_(loop), clock_(clock), rights_(rights), scene_(scene), state_(std::move(state)) {}

RoomTable Room::ShownOf(const RoomState& state) {
  RoomTable shown;
  for (const RoomValue& key : state.options().shown) {
    const std::string* name = key.As<std::string>();
    const RoomValue* value = name ? state.properties().Find(std::string_view(*name)) : nullptr;
    if (value) shown[*name] = *value;
  }
  return shown;
}

void Room::Begin() {
  // People whom a restart interrupted have as long to come back as after any other drop.
  double until = NetLoop::Now() + state_->options().placeKept / 1000.0;
  for (auto& [actor, place] : state_->places()) members_[actor].keptUntil = until;
  for (const auto& [number, kept] : state_->kept()) NoteDocuments(kept.user, kept.record);
  NoteOffers();
  Look();
}

void Room::NoteDocuments(const std::string& user, std::string_view said) {
  const std::set<std::string> documents = DocumentsIn(said);
  if (!documents.empty() && !user.empty()) front_.Named(state_->name(), user, documents);
}

bool Room::HoldsUnsavedWork() const {
  const RoomTable& info = state_->properties();
  if (info.Find(UnsavedChanges::LetGo)) return false;
  const auto *changed = info.Get<std::string>(UnsavedChanges::EventsChanged),
             *saved = info.Get<std::string>(UnsavedChanges::EventsSaved);
  if (changed && !(saved && *saved == *changed)) return true;
  return std::ranges::any_of(info.begin(), info.end(), [](const auto& entry) {
    return entry.key.text() && entry.key.text()->starts_with(UnsavedChanges::Before);
  });
}

void Room::End() {
  ended_ = true;
  state_->Forget();
}

// --- What members say

void Room::Take(Peer& peer, Say what, WireReader& record) {
  const uint64_t before = log_.bytes();
  const size_t size = record.rest().size();
  if (!std::exchange(peer.wasHeld, false) && BringsUnknown(peer, what, record)) {
    peer.Hold();  // it may have been saved since
    waitForOffers_.insert(peer.actor);
    return ReadOffers();
  }
  Handle(peer, what, record);
  // A few bytes for a few people cost nothing worth counting.
  if (const uint64_t more = (log_.bytes() - before) * members_.size(); more > size + 4096)
    peer.Charge(static_cast<double>(more) / OutPerSecond);
}

void Room::Handle(Peer& peer, Say what, WireReader& record) {
  if (Member& member = members_[peer.actor]; member.voice.get() == &peer) {
    if (what == Say::Voice || what == Say::Groups) return OnVoice(peer, what, record);
    if (what != Say::Leave) return Refuse(peer, "something that is no voice");
    return SendBack(std::exchange(member.voice, nullptr), Tell::Left, [](WireWriter&) {});
  }
  if (what == Say::Sure) {
    uint64_t number = record.Count();
    what = static_cast<Say>(record.Byte());
    if (what != Say::Event && what != Say::Properties) return Refuse(peer, "a record that needn't arrive for sure");
    if (!state_->TakeOnce(peer.actor, number)) return;
  }
  if (what == Say::Event || what == Say::Call) NoteDocuments(peer.user, record.rest());
  switch (what) {
    case Say::Handled:
      if (peer.actor == master_) state_->Handled(record.Count());
      return;
    case Say::Heard: {
      const uint64_t upTo = record.Count();
      state_->Heard(peer.actor, upTo);
      if (relieved_ && peer.actor == master_ && upTo >= relieved_) ChooseMaster();
      return;
    }
    case Say::Stream: return OnStream(peer, record);
    case Say::Event: return OnEvent(peer, record);
    case Say::Call: return OnCall(peer, record);
    case Say::ForgetCalls: return OnForgetCalls(peer, record);
    case Say::Properties: return OnProperties(peer, record);
    case Say::AskOwner:
    case Say::GiveOwner:
    case Say::FreeForAll: return OnOwner(peer, what, record);
    case Say::Hold: return OnHold(peer, record);
    case Say::Leave: return OnLeave(peer, record.Byte());
    default: return Refuse(peer, "something that has no place in a room");
  }
}

void Room::Refuse(Peer& peer, const char* what, std::string_view name) {
  // Said a few times, and then once in a thousand: somebody who sends rubbish must not fill the disk with it.
  if (peer.refused++ % 1000 > (peer.refused <= 1000 ? 10 : 0)) return;
  std::string shown;
  for (char c : name.substr(0, 60)) shown += c > 32 && c < 127 ? c : '?';
  if (!shown.empty()) shown = " \"" + shown + "\"";
  Log::Warning("[Room] Player " + std::to_string(peer.actor) + " sent " + what + shown + "; refused.");
}

// He hears of it, so that what he made doesn't seem to be there for all.
void Room::RefuseFull(Peer& peer, const char* what) {
  Refuse(peer, what);
  constexpr int Often = 20;
  if (peer.version < 2 || peer.toldFull >= Often) return;
  ++peer.toldFull;
  peer.Tell(Tell::NotTaken, [&](WireWriter& to) { to.Text(what); });
}

void Room::ToReceivers(std::string_view record, To to, const std::vector<int32_t>& some, int32_t sender) {
  switch (to) {
    case To::Others: log_.Add(record, sender, 0); break;
    case To::All: log_.Add(record, 0, 0); break;
    case To::Master:
      if (master_) log_.Add(record, 0, master_);
      break;
    case To::Some:
      for (size_t i = 0; i < some.size(); ++i) {
        if (i == 0) {
          log_.Add(record, 0, some[i]);
        } else {
          log_.AlsoTo(some[i]);
        }
      }
      break;
  }
  Plan();
}

// --- Turns

void Room::Plan() {
  if (planned_) return;
  planned_ = true;
  // Each room has a moment of its own within the turn, so that they don't all write at once.
  double now = NetLoop::Now(), own = static_cast<double>(id() % 6) * Turn / 6;
  double next = std::ceil((now - own) / Turn) * Turn + own;
  loop_.After(next - now, [self = weak_from_this()] {
    if (auto room = self.lock()) room->TakeTurn();
  });
}

uint64_t Room::Written() {
  for (int i = 0; i < 2 && state_->Written() >= markChange_; ++i) {
    written_ = mark_;
    mark_ = log_.end();
    markChange_ = state_->changed();
  }
  return written_;
}

void Room::TakeTurn() {
  planned_ = false;
  const uint64_t written = Written();
  uint64_t slowest = log_.end();
  bool waits = false;
  static thread_local std::string records;
  for (auto& [actor, member] : members_) {
    if (!member.unheard.empty()) {
      if (member.voice) member.voice->Send(member.unheard);
      member.unheard.clear();
    }
    if (!member.peer) continue;
    Peer& peer = *member.peer;
    if (member.IsNew() && (written < peer.position || !WelcomeOn(member))) {
      if (written >= peer.position) waits = true;
    } else if (peer.Unsent()) {
      peer.lagging = true;
    } else if (peer.position < written) {
      records.clear();
      log_.Take(peer.position, written, actor, std::exchange(peer.lagging, false), records, 256 << 10);
      if (!records.empty()) peer.Send(records);
    }
    slowest = std::min(slowest, peer.position);
  }
  // After some activity, more will come: plan the next turn, so that the loop looks in just before it.
  if (log_.Trim(slowest) || waits || slowest != log_.end() || written != log_.end()) Plan();
}

// Sends on what the room keeps, as fast as he takes it. Nothing is copied for him before: what has gone meanwhile he
// need not hear of, and what is new comes after it. Answers whether he has it all.
bool Room::WelcomeOn(Member& member) {
  constexpr size_t Part = 256 << 10;
  Peer& peer = *member.peer;
  if (!member.welcome.empty()) peer.Send(std::exchange(member.welcome, {}));
  static thread_local std::string records;
  while (member.keptFrom < member.keptTo && !peer.Unsent()) {
    records.clear();
    auto next = state_->kept().lower_bound(member.keptFrom);
    for (; next != state_->kept().end() && next->first < member.keptTo && records.size() < Part; ++next)
      records += next->second.record;
    member.keptFrom = next == state_->kept().end() ? member.keptTo : std::min(next->first, member.keptTo);
    if (!records.empty()) peer.Send(records);
  }
  if (member.keptFrom < member.keptTo) return false;
  if (!member.waited.empty()) peer.Send(std::exchange(member.waited, {}));
  return true;
}

// Once a second: who was silent, stuck or away for too long.
void Room::Look() {
  if (ended_) return;
  loop_.After(1, [self = weak_from_this()] {
    if (auto room = self.lock()) room->Look();
  });
  if (std::exchange(readings_, 0) > MostReadings) ReadRights();
  const bool unsaved = state_->properties().Find(std::string_view(Protocol::Unsaved));
  if (unsaved != state_->Failing()) Mark(Protocol::Unsaved, unsaved ? RoomValue() : RoomValue(true));
  double now = NetLoop::Now();
  std::vector<int32_t> lapsed;
  std::vector<std::shared_ptr<Peer>> silent;
  for (auto& [actor, member] : members_) {
    if (!member.peer) {
      if (now > member.keptUntil) lapsed.push_back(actor);
      continue;
    }
    if (uint64_t taken = state_->places().at(actor).taken; std::exchange(member.toldTaken, taken) != taken) {
      Announce(Tell::Taken, [&](WireWriter& to) { to.Count(taken); }, 0, actor);
    }
    Peer& peer = *member.peer;
    const uint64_t taken = peer.taken();
    if (!peer.Unsent() || taken != std::exchange(peer.takenThen, taken)) peer.movedAt = now;
    if (now - peer.heard() > Silence || now - peer.movedAt > Silence || log_.Behind(peer.position) > MostBehind) {
      silent.push_back(member.peer);
    }
    if (member.voice && now - member.voice->heard() > Silence) {
      member.voice->Close(7);
      loop_.Bury(std::move(member.voice));
    }
  }
  for (auto& peer : silent) {
    Away(peer->actor);
    peer->Close(7);
  }
  for (int32_t actor : lapsed) Lapse(actor);
  Relieve();
  // Whoever is away for longer doesn't come back to their place, and what they said may be as old as that.
  const uint64_t time = clock_.Now(), longest = 2ull * state_->options().placeKept;
  std::erase_if(lastWords_, [&](const auto& one) { return one.second.at + longest < time; });
}
