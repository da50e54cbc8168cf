#include "service/rooms/Room.h"

#include "base/Hash.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "rooms/Calls.h"
#include "service/rooms/Authoring.h"
#include "service/rooms/PageLocks.h"
#include "service/rooms/RoomClock.h"

using Protocol::Say;
using Protocol::Tell;
using Protocol::To;

Room::Room(Front& front, NetLoop& loop, const RoomClock& clock, int64_t scene, std::unique_ptr<RoomState> state)
    : front_(front), loop_(loop), clock_(clock), scene_(scene), state_(std::move(state)) {}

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
  // Those whom a restart interrupted have as long to come back as after any other drop.
  double until = NetLoop::Now() + state_->options().placeKept / 1000.0;
  for (auto& [actor, place] : state_->places()) members_[actor].keptUntil = until;
  Look();
}

void Room::End() {
  ended_ = true;
  state_->Forget();
}

template <class F>
void Room::Announce(Tell kind, F fill, int32_t except, int32_t only) {
  static thread_local std::string record;
  record.clear();
  Protocol::Append(record, kind, fill);
  log_.Add(record, except, only);
  Plan();
}

// The last record is told once he has left this loop: what he answers to it is for the lobby.
template <class F>
void Room::SendBack(std::shared_ptr<Peer> peer, Tell kind, F fill) {
  peer->actor = 0;
  std::string last;
  Protocol::Append(last, kind, fill);
  peer->MoveTo(loop_, [front = &front_, peer, last] {
    peer->Send(last);
    front->ComesBack(peer);
  });
}

// --- Coming and going

void Room::Enter(std::shared_ptr<Peer> peer, std::string nickname, RoomTable properties) {
  if (!peer->connected()) return front_.PlaceFreed(id());
  std::string secret = Secure::Bytes(32);  // lets him back to his place; only its hash is kept
  int32_t actor = state_->AddPlace(peer->user, std::move(nickname), Hash::Sha256(secret), std::move(properties));
  Member& member = members_[actor];
  member.peer = std::move(peer);
  Arrive(member, actor, secret);
}

void Room::Return(std::shared_ptr<Peer> peer, int32_t actor, std::string_view secret) {
  auto place = state_->places().find(actor);
  int problem = 0;
  if (place == state_->places().end() || !Hash::EqualInConstantTime(Hash::Sha256(secret), place->second.secretHash) ||
      state_->properties().Find(std::string_view(Moderation::BanKey(place->second.user)))) {
    problem = Protocol::PlaceGone;
  } else if (Member& member = members_[actor]; member.peer) {
    // His old line may have died without a word. As long as it speaks, it is he.
    if (NetLoop::Now() - member.peer->heard() < 2.5) {
      problem = Protocol::StillPresent;
    } else {
      std::shared_ptr<Peer> old = member.peer;
      Away(actor);
      old->Close(7);
      // In a room that keeps no places, his went with his line.
      place = state_->places().find(actor);
      if (place == state_->places().end()) problem = Protocol::PlaceGone;
    }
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
  peer.editsUntil = 0;
  peer.lagging = false;
  peer.movedAt = NetLoop::Now();
  const RoomState::Place& own = state_->places().at(actor);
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
  member.welcome.clear();
  for (auto& [number, kept] : state_->kept()) {
    records += kept.record;
    if (records.size() >= 256 << 10) member.welcome.push_back(std::exchange(records, {}));
  }
  member.welcome.push_back(std::move(records));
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
  std::erase_if(held_, [&](auto& one) { return one.second == actor; });
  uint32_t kept = state_->options().placeKept;
  if (kept == 0) return Lapse(actor);
  member.keptUntil = NetLoop::Now() + kept / 1000.0;
  Announce(Tell::PlayerLeft, [&](WireWriter& to) { to.Int(actor).Byte(1).Int(0); });
  if (master_ == actor) ChooseMaster();
}

void Room::Lapse(int32_t actor) {
  Member& member = members_[actor];
  loop_.Bury(member.peer);
  std::shared_ptr<Peer> voice = std::move(member.voice);
  members_.erase(actor);
  std::erase_if(held_, [&](auto& one) { return one.second == actor; });
  if (voice) SendBack(std::move(voice), Tell::Left, [](WireWriter&) {});
  int32_t before = master_;
  if (master_ == actor) {
    auto next = std::find_if(members_.begin(), members_.end(), [](auto& entry) { return bool(entry.second.peer); });
    master_ = next == members_.end() ? 0 : next->first;
  }
  state_->RemovePlace(actor, master_);
  Announce(Tell::PlayerLeft, [&](WireWriter& to) { to.Int(actor).Byte(0).Int(master_); });
  if (master_ != before) {
    Announce(Tell::Master, [&](WireWriter& to) { to.Int(master_); });
    HandOver();
  }
  front_.PlaceFreed(id());
}

void Room::ChooseMaster() {
  auto next = std::find_if(members_.begin(), members_.end(), [](auto& entry) { return bool(entry.second.peer); });
  master_ = next == members_.end() ? 0 : next->first;
  Announce(Tell::Master, [&](WireWriter& to) { to.Int(master_); });
  HandOver();
}

// What the last master left undecided, after the news of who decides now.
void Room::HandOver() {
  if (!master_) return;
  for (const auto& [number, event] : state_->asked()) TellMaster(number, event);
}

void Room::TellMaster(uint64_t number, std::string_view event) {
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

// --- What members say

void Room::Take(Peer& peer, Say what, WireReader& record) {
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
  switch (what) {
    case Say::Handled:
      if (peer.actor == master_) state_->Handled(record.Count());
      return;
    case Say::Stream: return OnStream(peer, record);
    case Say::Event: return OnEvent(peer, record);
    case Say::Call: return OnCall(peer, record);
    case Say::ForgetCalls: {
      int32_t view = record.Int();
      bool all = !record.Byte();
      std::string name(record.Text());
      if (!record.Whole()) return Refuse(peer, "a removal of calls that makes no sense");
      if (!all && Moderation::IsCall(name) && !KeepsOrder(peer.user)) return Refuse(peer, "an order that isn't his");
      if (!all && Authoring::ChangesElement(name) && !Edits(peer))
        return Refuse(peer, "a change to a scene that isn't his");
      if (all && !Decides(peer, view) && !state_->FreeForAll(view))
        return Refuse(peer, "the end of another player's object");
      return state_->ForgetCalls(view, all ? nullptr : &name);
    }
    case Say::Properties: return OnProperties(peer, record);
    case Say::AskOwner:
    case Say::GiveOwner:
    case Say::FreeForAll: return OnOwner(peer, what, record);
    case Say::Hold: return OnHold(peer, record);
    case Say::Leave: return OnLeave(peer, record.Byte());
    default: return Refuse(peer, "something that has no place in a room");
  }
}

void Room::Refuse(Peer& peer, const char* what) {
  // Said once, and then once in a thousand: somebody who sends rubbish must not fill the disk with it.
  if (peer.refused++ % 1000 == 0) {
    Log::Warning("[Room] Player " + std::to_string(peer.actor) + " sent " + what + "; refused.");
  }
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

// --- Who keeps order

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

// --- Who owns what

int32_t Room::ActingOwner(int32_t view) const {
  int32_t owner = state_->owners().Of(view);
  return members_.contains(owner) ? owner : master_;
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
      const bool may = ActingOwner(view) == peer.actor || (master_ == peer.actor && Decides(peer, view));
      if (record.ok() && may) state_->SetFreeForAll(view, free);
    }
    return;
  }
  view = record.Int();
  owner = ActingOwner(view);
  if (what == Say::GiveOwner) {
    int32_t to = record.Int();
    if (!record.Whole() || (to && !members_.contains(to))) return Refuse(peer, "an object for nobody");
    if (owner == peer.actor) return SetOwner(view, to);
    if (to == peer.actor && state_->FreeForAll(view)) {
      if (!HeldByAnother(view, peer.actor)) return SetOwner(view, to);
      // He didn't wait for the answer, so he has to hear whose it still is.
      return Announce(Tell::Owner, [&](WireWriter& writer) { writer.Int(view).Int(owner); }, 0, peer.actor);
    }
    return Refuse(peer, "another player's object away");
  }
  if (!record.Whole() || view <= 0) return Refuse(peer, "a request that makes no sense");
  const bool free = state_->FreeForAll(view), held = HeldByAnother(view, peer.actor);
  if (owner == peer.actor || (free && !held)) return SetOwner(view, peer.actor);
  auto found = members_.find(owner);
  if (held || found == members_.end() || !found->second.peer) {
    return Announce(Tell::OwnerRefused, [&](WireWriter& to) { to.Int(view); }, 0, peer.actor);
  }
  Announce(Tell::OwnerAsked, [&](WireWriter& to) { to.Int(view).Int(peer.actor); }, 0, owner);
}

// --- Voice

void Room::Follow(std::shared_ptr<Peer> voice, int32_t actor, std::string_view secret) {
  auto place = state_->places().find(actor);
  if (place == state_->places().end() || !Hash::EqualInConstantTime(Hash::Sha256(secret), place->second.secretHash)) {
    return SendBack(std::move(voice), Tell::JoinFailed,
                    [](WireWriter& to) { to.Int(Protocol::PlaceGone).Text("No such place"); });
  }
  Member& member = members_[actor];
  if (member.voice) member.voice->Close(17);
  member.voice = std::move(voice);
  member.voice->actor = actor;
  member.unheard.clear();
  member.voice->Tell(Tell::Following, [](WireWriter&) {});
  member.voice->MoveIn(loop_, *this);
}

void Room::OnVoice(Peer& peer, Say what, WireReader& record) {
  Member& speaker = members_[peer.actor];
  if (what == Say::Groups) {
    speaker.spokenGroup = record.Byte();
    speaker.hears = {true};  // nobody is deaf to group 0
    for (char group : record.Text()) speaker.hears[static_cast<uint8_t>(group)] = true;
    return;
  }
  uint32_t number = record.Small();
  std::string_view sound = record.Text();
  if (!record.Whole() || sound.size() > 1500) return Refuse(peer, "voice that makes no sense");
  std::string told;
  Protocol::Append(told, Tell::Voice, [&](WireWriter& to) { to.Int(peer.actor).Count(number).Text(sound); });
  for (auto& [actor, listener] : members_) {
    // Old voice is worse than none.
    if (actor == peer.actor || !listener.voice || !listener.hears[speaker.spokenGroup] || listener.voice->Unsent())
      continue;
    listener.unheard += told;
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
  static thread_local std::string records;
  for (auto& [actor, member] : members_) {
    if (!member.unheard.empty()) {
      if (member.voice) member.voice->Send(member.unheard);
      member.unheard.clear();
    }
    if (!member.peer) continue;
    Peer& peer = *member.peer;
    if (written >= peer.position) {
      for (const std::string& part : std::exchange(member.welcome, {})) peer.Send(part);
    }
    if (peer.Unsent()) {
      peer.lagging = true;
    } else if (peer.position < written) {
      records.clear();
      log_.Take(peer.position, written, actor, std::exchange(peer.lagging, false), records, 256 << 10);
      if (!records.empty()) peer.Send(records);
    }
    slowest = std::min(slowest, peer.position);
  }
  // Where something happened, more will: the next turn is planned, so that its loop looks in just before it.
  if (log_.Trim(slowest) || slowest != log_.end() || written != log_.end()) Plan();
}

// Once a second: who was silent, stuck or away for too long.
void Room::Look() {
  if (ended_) return;
  loop_.After(1, [self = weak_from_this()] {
    if (auto room = self.lock()) room->Look();
  });
  const bool unsaved = state_->properties().Find(std::string_view(Protocol::Unsaved));
  if (unsaved != state_->Failing()) Mark(Protocol::Unsaved, !unsaved);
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
    size_t unsent = peer.Unsent();
    if (unsent == 0 || unsent != peer.unsentThen) peer.movedAt = now;
    peer.unsentThen = unsent;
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
}
