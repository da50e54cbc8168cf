/*
 * Holds the state of one room in memory and hands what must last to the recorder as rows of a
 * part, a key and a value, from which Restore builds the room again. Sizes are counted for the
 * room as a whole and, in shares_, for the account that caused them, which also feeds the
 * recorder's budget. ChangeProperties, Ask and Wait check their limits before they store anything,
 * so a refusal leaves no half-made change. Kept events, calls and strokes lie in one map by rising
 * number, and the indexes by code, view and board must name the same numbers.
 */
#include "service/rooms/RoomState.h"

#include "rooms/wire/Drawing.h"

namespace {
using Part = RoomRecorder::Part;

// The highest byte comes first: 258 becomes six zero bytes, then 1 and 2. Keys of rows rely on the
// fixed length of 8, since Restore cuts them apart by position.
std::string Number(uint64_t value) {  // its order as text is its order as a number
  std::string key(8, '\0');
  for (int i = 8; i-- > 0; value >>= 8) key[static_cast<size_t>(i)] = static_cast<char>(value);
  return key;
}

// Reads back what the other Number wrote. An empty key gives 0, and of more than 8 bytes just the
// last 8 would count, so longer keys have to be cut first.
uint64_t Number(std::string_view key) {
  uint64_t value = 0;
  for (char c : key) value = value << 8 | static_cast<uint8_t>(c);
  return value;
}

// Eight bytes of the actor, one for the kind of key, then the name; actor 0 stands for the room
// itself. The kind keeps the byte 65 apart from the text "A". The cast to 32 bits keeps a negative
// actor from filling the upper half of the number.
std::string PropertyKey(int32_t actor, const RoomKey& key) {
  std::string all = Number(static_cast<uint32_t>(actor));
  all += key.byte() ? 'b' : 't';
  if (key.byte()) {
    all += static_cast<char>(*key.byte());
  } else {
    all += *key.text();
  }
  return all;
}

// A filter that is null fits everything. If both are tables, the content may have more entries
// than the filter, so an empty table fits any table; otherwise the two must be equal.
bool Holds(const RoomValue& content, const RoomValue& filter) {
  if (filter.IsNull()) return true;
  const RoomTable *wanted = filter.As<RoomTable>(), *has = content.As<RoomTable>();
  if (!wanted || !has) return content == filter;
  return std::all_of(wanted->begin(), wanted->end(), [&](const RoomTable::Entry& entry) {
    const RoomValue* value = has->Find(entry.key);
    return value && *value == entry.value;
  });
}

// The encoded value plus the name, where a byte key counts as 1. Restore adds up the same sum from
// the stored row, so both have to change together. The buffer is kept per thread to spare an
// allocation at each call.
size_t SizeOf(const RoomKey& key, const RoomValue& value) {
  static thread_local std::string bytes;
  bytes.clear();
  WireWriter(bytes).Put(value);
  return bytes.size() + (key.text() ? key.text()->size() : 1);
}

// 16 bytes, the receiver first, so that the events of one receiver stand together in the order of
// their numbers.
std::string WaitingKey(int32_t actor, uint64_t number) { return Number(static_cast<uint32_t>(actor)) + Number(number); }
int32_t SenderOf(std::string_view record) {
  WireReader outer(record), inner(outer.Text());
  inner.Byte();  // the kind of record
  return inner.Int();
}

// The content of an event, out of its record.
RoomValue ContentOf(std::string_view record) {
  // An event has its code right after the sender, whereas a call has its time there. This must
  // therefore not be used on the record of a call.
  WireReader outer(record), inner(outer.Text());
  inner.Byte();  // the kind of record
  inner.Int();   // the sender
  const uint8_t code = inner.Byte();
  RoomValue content = inner.Get();
  // Its points are in the record.
  if (code == Drawing::Stroke) const_cast<RoomTable*>(content.As<RoomTable>())->Remove(Drawing::DataKey);
  return content;
}

// Content that isn't a table, or names no board, belongs to board 0.
int32_t BoardOf(const RoomValue& content) {
  const RoomTable* table = content.As<RoomTable>();
  const int32_t* board = table ? table->Get<int32_t>(Drawing::BoardKey) : nullptr;
  return board ? *board : 0;
}
}  // namespace

RoomState::RoomState(uint64_t id, std::string name, Protocol::RoomOptions options, RoomRecorder& recorder)
    : id_(id), name_(std::move(name)), options_(std::move(options)), recorder_(&recorder) {
  // The properties are taken out of the options, so that they live in properties_ alone, where
  // they are counted and saved one by one; the head doesn't contain them.
  RoomTable first = std::exchange(options_.properties, {});
  SaveHead();
  SetProperties(0, first, {});
}

// The budget goes on after the room is gone, so all that was booked for its accounts, and the
// room's own part, is handed back here.
RoomState::~RoomState() {
  for (const auto& [user, share] : shares_) recorder_->budget.Change(user, share.isNew, share.All(), 0);
  if (ownPart_) recorder_->budget.GiveBack(*ownPart_);
}

// Takes the part at most once. ownPart_ also remembers under which kind it was booked, because the
// destructor must give it back under the same one; a false in it still means that there is a part.
void RoomState::SetAside(bool isNew) {
  if (!ownPart_ && recorder_->budget.SetAside(isNew)) ownPart_ = isNew;
}

// Moves all that the account has here from one kind to the other. It has to be booked out under
// the old kind before the flag changes, or later returns would go to the wrong side.
void RoomState::SetNew(const std::string& user, bool isNew) {
  Share& own = shares_[user];
  if (own.isNew == isNew) return;
  recorder_->budget.Change(user, own.isNew, own.All(), 0);
  own.isNew = isNew;
  recorder_->budget.Change(user, isNew, 0, own.All());
}

// One account can't take the room's own part alone.
bool RoomState::HasRoomFor(const std::string& user, size_t bytes) const {
  // This only asks and reserves nothing. An account without a share is looked at as an empty one,
  // without making an entry for it.
  const auto found = shares_.find(user);
  const Share own = found == shares_.end() ? Share() : found->second;
  bytes += Share::Each;
  const bool fits =
      ownPart_ && taken_ + bytes <= RoomBudget::OfRoom && own.All() + bytes <= RoomBudget::OfRoom / Shares;
  return recorder_->budget.HasRoomFor(user, bytes, own.isNew, fits);
}

void RoomState::NoteChange(const std::string& user, const Share& own, size_t before) {
  const size_t now = own.All();
  // The difference may be below zero, and then the unsigned sum wraps around to the right result:
  // from 300 to 100 adds 2^64 - 200, which takes 200 off.
  taken_ += now - before;
  recorder_->budget.Change(user, own.isNew, before, now);
}

// Counts one record of the given sort for an account; `what` picks the field. Nothing is checked
// here, so callers that may refuse ask HasRoomFor first. Zero bytes make no record, which Return
// mirrors.
void RoomState::Take(const std::string& user, size_t Share::* what, size_t bytes) {
  if (!bytes) return;
  Share& own = shares_[user];
  const size_t before = own.All();
  own.*what += bytes;
  ++own.records;
  NoteChange(user, own, before);
}

void RoomState::Return(const std::string& user, size_t Share::* what, size_t bytes) {
  if (!bytes) return;
  Share& own = shares_[user];
  const size_t before = own.All();
  // Both counts stop at 0 instead of wrapping around. One call takes off one record, however many
  // bytes it returns, so it should match one Take.
  own.*what -= std::min(own.*what, bytes);
  own.records -= std::min<size_t>(own.records, 1);
  NoteChange(user, own, before);
}

bool RoomState::Remember(const std::string& user, size_t bytes) {
  if (!HasRoomFor(user, bytes)) return false;
  Take(user, &Share::otherBytes, bytes);
  return true;
}

void RoomState::Put(Part part, std::string key, std::string value) {
  // All rows are written through here or Drop, so that changed_ holds the recorder's answer for
  // the latest change.
  changed_ = recorder_->Put(id_, part, std::move(key), std::move(value));
}

void RoomState::Drop(Part part, std::string key) { changed_ = recorder_->Drop(id_, part, std::move(key)); }

// The order of the fields is the one in which Restore reads them. The key is empty because a room
// has one head. It must be saved again whenever lastActor_ or the heirs change.
void RoomState::SaveHead() {
  std::string head;
  WireWriter writer(head);
  writer.Text(name_).Count(options_.players).Count(options_.placeKept).Count(options_.emptyKept).Put(options_.shown);
  writer.Int(lastActor_).Count(owners_.heirs.size());
  for (auto [actor, heir] : owners_.heirs) writer.Int(actor).Int(heir);
  Put(Part::Head, {}, std::move(head));
}

void RoomState::SavePlace(const Place& place) {
  std::string value;
  WireWriter(value).Text(place.user).Text(place.nickname).Text(place.secretHash).Count(place.taken);
  Put(Part::Place, Number(static_cast<uint32_t>(place.actor)), std::move(value));
}

// One row tells both things about a view: whether it is free for all, and who was given it. -1
// means that nobody was; Restore takes any actor from 0 up as an owner.
void RoomState::SaveOwner(int32_t view) {
  std::string value;
  auto found = owners_.given.find(view);
  WireWriter(value).Byte(freeForAll_.contains(view)).Int(found == owners_.given.end() ? -1 : found->second);
  Put(Part::Owner, Number(static_cast<uint32_t>(view)), std::move(value));
}

// Gives nothing if a row has a newer format, can't be read to its end, or if there is no head.
// Places have to come before the asked and waiting events, and before kept ones of version 1,
// since their accounts are looked up by place.
std::unique_ptr<RoomState> RoomState::Restore(uint64_t id, const Rows& rows, RoomRecorder& recorder) {
  std::unique_ptr<RoomState> state(new RoomState(id, recorder));
  bool hasHead = false;
  for (auto& [part, key, value, version] : rows) {
    if (version > Format) return nullptr;
    WireReader reader(value);
    switch (part) {
      case Part::Head: {
        state->name_ = reader.Text();
        state->options_.players = reader.Small();
        state->options_.placeKept = reader.Small();
        state->options_.emptyKept = reader.Small();
        state->options_.shown = reader.GetList();
        state->lastActor_ = reader.Int();
        for (uint64_t count = reader.Count(); count > 0 && reader.ok(); --count) {
          int32_t actor = reader.Int();
          state->owners_.heirs[actor] = reader.Int();
        }
        hasHead = reader.Whole();
        break;
      }
      case Part::Place: {
        Place place{.actor = static_cast<int32_t>(Number(key))};
        place.user = reader.Text();
        place.nickname = reader.Text();
        place.secretHash = reader.Text();
        place.taken = reader.Count();
        // Rows of properties may have come before their place and made a bare entry for it; what
        // they brought is carried over.
        place.properties = std::move(state->places_[place.actor].properties);
        state->places_[place.actor] = std::move(place);
        break;
      }
      case Part::Property: {
        // Eight bytes of the actor and one for the kind are the least; the name after them may be
        // empty if it is text.
        if (key.size() < 9) return nullptr;
        auto actor = static_cast<int32_t>(Number(std::string_view(key).substr(0, 8)));
        std::string_view name = std::string_view(key).substr(9);
        RoomKey property = key[8] == 'b' && !name.empty() ? RoomKey(static_cast<uint8_t>(name[0])) : RoomKey(name);
        (actor ? state->places_[actor].properties : state->properties_)[property] = reader.Get();
        state->propertyBytes_ += value.size() + name.size();
        break;
      }
      case Part::Kept: {
        Kept kept;
        kept.code = reader.Int();
        kept.view = reader.Int();
        kept.name = reader.Text();
        // Version 1 had no account in the row, so it is found through the sender's place, and is
        // empty if that place is gone.
        if (version >= 2) kept.user = reader.Text();
        kept.record = reader.rest();
        if (version < 2) kept.user = state->UserOf(SenderOf(kept.record));
        if (kept.code >= 0) kept.content = ContentOf(kept.record);
        if (!reader.ok()) return nullptr;
        state->lastKept_ = std::max(state->lastKept_, Number(key));
        state->Index(Number(key), kept);
        state->kept_.emplace(Number(key), std::move(kept));
        // The record was taken as the unread rest, so the check below that the reader is at its
        // end would fail here. The next two cases skip it for the same reason: they read the value
        // apart from this reader.
        continue;
      }
      case Part::Asked:
        state->lastAsked_ = std::max(state->lastAsked_, Number(key));
        state->AddAsked(Number(key), value);
        continue;
      case Part::Waiting: {
        if (key.size() != 16) return nullptr;
        const uint64_t number = Number(std::string_view(key).substr(8));
        state->lastWaiting_ = std::max(state->lastWaiting_, number);
        const std::string user = state->UserOf(WireReader(value).Int());
        state->Take(user, &Share::waitingBytes, value.size());
        state->waitingBytes_ += value.size();
        ++state->waitingCount_;
        state->waiting_[static_cast<int32_t>(Number(std::string_view(key).substr(0, 8)))][number] = {value, user};
        continue;
      }
      case Part::Left:
        // The account itself is the key, so there is one row for each.
        state->left_[key] = reader.GetTable();
        state->Take(key, &Share::leftBytes, value.size());
        break;
      case Part::Owner: {
        auto view = static_cast<int32_t>(Number(key));
        if (reader.Byte()) state->freeForAll_.insert(view);
        if (int32_t actor = reader.Int(); actor >= 0) state->owners_.given[view] = actor;
        break;
      }
    }
    if (!reader.Whole()) return nullptr;
  }
  // This waits until all rows are read, because a place's account may come after its properties.
  // Who wrote a property isn't stored: after a restart it counts for the account of the place it
  // belongs to. The room's own properties count for nobody then.
  for (const auto& [actor, place] : state->places_) {
    for (const auto& [key, value] : place.properties) {
      state->Take(place.user, &Share::propertyBytes, SizeOf(key, value));
      state->writers_[PropertyKey(actor, key)] = place.user;
    }
  }
  return hasHead ? std::move(state) : nullptr;
}

int32_t RoomState::AddPlace(std::string user, std::string nickname, std::string secretHash, RoomTable properties) {
  // Numbers only rise, and the head is saved with the new one, so that somebody who comes after a
  // restart doesn't get the number of somebody before him.
  Place& place = places_[++lastActor_];
  place = {lastActor_, std::move(user), std::move(nickname), std::move(secretHash), {}};
  SaveHead();
  SavePlace(place);
  Bring(lastActor_, properties);
  return lastActor_;
}

// What people bring along counts for them. Who has no room left still comes in, with what is short.
void RoomState::Bring(int32_t actor, const RoomTable& properties) {
  constexpr size_t Short = 200, Many = 50;
  const std::string user = places_.at(actor).user;
  // A refusal has changed nothing, so the second attempt starts afresh. It brings at most 50
  // entries of up to 200 bytes each, thus no more than 10,000 bytes.
  if (ChangeProperties(actor, properties, {}, user) == Outcome::Done) return;
  RoomTable some;
  for (const auto& [key, value] : properties) {
    if (some.size() < Many && SizeOf(key, value) <= Short) some[key] = value;
  }
  SetProperties(actor, some, {});
}

void RoomState::RemovePlace(int32_t actor, int32_t heir) {
  auto found = places_.find(actor);
  if (found == places_.end()) return;
  for (auto& [key, value] : found->second.properties) {
    const size_t size = SizeOf(key, value);
    propertyBytes_ -= size;
    // The bytes go back to the account that wrote the property, which may be another one than that
    // of the place.
    if (auto writer = writers_.extract(PropertyKey(actor, key))) Return(writer.mapped(), &Share::propertyBytes, size);
    Drop(Part::Property, PropertyKey(actor, key));
  }
  // Has to come before the erase: Heard drops the rows and takes the events off the counts and the
  // senders' shares.
  Heard(actor, lastWaiting_);
  waiting_.erase(actor);
  Drop(Part::Place, Number(static_cast<uint32_t>(actor)));
  places_.erase(found);
  // Whoever had left things to this actor now leaves them to his heir, so that no chain has to be
  // followed. If 3 went to 5, and 5 now goes to 8, both 3 and 5 point to 8.
  for (auto& [gone, next] : owners_.heirs) {
    if (next == actor) next = heir;
  }
  owners_.heirs[actor] = heir;
  if (owners_.heirs.size() > ManyHeirs) ForgetHeirs();
  SaveHead();
}

// Forgets people who left nothing behind. Otherwise a room remembers everybody who ever looked in.
void RoomState::ForgetHeirs() {
  std::set<int32_t> left;  // something
  // An actor still matters if he was given a view, or if he created a view that has kept calls or
  // an object that is still there.
  for (auto& [view, owner] : owners_.given) left.insert(owner);
  for (auto& [view, calls] : callsOf_) left.insert(Protocol::Creator(view));
  if (auto spawned = eventsOf_.find(Protocol::Spawned); spawned != eventsOf_.end()) {
    for (uint64_t number : spawned->second) {
      const RoomTable* table = kept_.at(number).content.As<RoomTable>();
      const int32_t* view = table ? table->Get<int32_t>("photonviewid") : nullptr;
      if (view) left.insert(Protocol::Creator(*view));
    }
  }
  std::erase_if(owners_.heirs, [&](const auto& heir) { return !left.contains(heir.first); });
}

// Replaces what the account had left before. Values that are too large are not taken, and then the
// earlier ones stay.
void RoomState::LeaveBehind(const std::string& user, const RoomTable& values) {
  std::string bytes;
  WireWriter(bytes).Put(values);
  if (bytes.size() > MostPropertyBytes / Shares) return;
  Return(user, &Share::leftBytes, shares_[user].leftBytes);
  Take(user, &Share::leftBytes, bytes.size());
  Put(Part::Left, user, std::move(bytes));
  left_[user] = values;
}

// Hands the values over once; a second call gets an empty table, as does an account that left
// nothing.
RoomTable RoomState::PickUp(const std::string& user) {
  auto found = left_.extract(user);
  if (!found) return {};
  Return(user, &Share::leftBytes, shares_[user].leftBytes);
  Drop(Part::Left, user);
  return std::move(found.mapped());
}

void RoomState::ForgetLeft() {
  for (const auto& [user, values] : left_) {
    Return(user, &Share::leftBytes, shares_[user].leftBytes);
    Drop(Part::Left, user);
  }
  left_.clear();
}

// Accepts rising numbers only. After 7, both 7 and 5 are refused, while 9 is taken and 8 is then
// too late. The number is saved with the place, so a repeat is also noticed after a restart.
bool RoomState::TakeOnce(int32_t actor, uint64_t number) {
  auto place = places_.find(actor);
  if (place == places_.end() || number <= place->second.taken) return false;
  place->second.taken = number;
  SavePlace(place->second);
  return true;
}

bool RoomState::Ask(std::string event) {
  if (asked_.size() >= MostAsked || askedBytes_ + event.size() > MostAskedBytes) return false;
  const std::string user = UserOf(WireReader(event).Int());
  // One account gets just a fraction of what the room may have open, so that it can't use up the
  // whole queue. An event begins with the actor who sent it.
  const Share& own = shares_[user];
  if (own.asked >= MostAsked / Shares || own.askedBytes + event.size() > MostAskedBytes / Shares ||
      !HasRoomFor(user, event.size()))
    return false;
  uint64_t number = ++lastAsked_;
  Put(Part::Asked, Number(number), event);
  AddAsked(number, std::move(event));
  return true;
}

// Used by Ask and Restore alike, so it neither checks limits nor writes a row. The account is
// stored with the event, because the sender's place may be gone by the time it is handled.
void RoomState::AddAsked(uint64_t number, std::string event) {
  const std::string user = UserOf(WireReader(event).Int());
  ++shares_[user].asked;
  Take(user, &Share::askedBytes, event.size());
  askedBytes_ += event.size();
  asked_.insert_or_assign(number, Asked{std::move(event), user});
}

std::string RoomState::UserOf(int32_t actor) const {
  auto place = places_.find(actor);
  return place == places_.end() ? std::string() : place->second.user;
}

// Includes upTo itself. The share and the sums are settled before the erase, as `asked` refers to
// the entry in the map.
void RoomState::Handled(uint64_t upTo) {
  while (!asked_.empty() && asked_.begin()->first <= upTo) {
    Drop(Part::Asked, Number(asked_.begin()->first));
    const Asked& asked = asked_.begin()->second;
    --shares_[asked.user].asked;
    Return(asked.user, &Share::askedBytes, asked.event.size());
    askedBytes_ -= asked.event.size();
    asked_.erase(asked_.begin());
  }
}

// Stores an event for each receiver under one common number, which is returned; 0 means that there
// was no room. Three receivers of 200 bytes need 600, since each has his own copy.
uint64_t RoomState::Wait(const std::vector<int32_t>& receivers, const std::string& event) {
  if (waitingCount_ + receivers.size() > MostWaiting ||
      waitingBytes_ + receivers.size() * event.size() > MostWaitingBytes)
    return 0;
  const std::string user = UserOf(WireReader(event).Int());
  if (!HasRoomFor(user, receivers.size() * event.size())) return 0;
  ++lastWaiting_;
  for (int32_t actor : receivers) {
    // Actors without a place are passed over before waiting_ would make a queue for them, and one
    // who is named twice gets the event once.
    if (!places_.contains(actor) || !waiting_[actor].emplace(lastWaiting_, Waiting{event, user}).second) continue;
    Take(user, &Share::waitingBytes, event.size());
    Put(Part::Waiting, WaitingKey(actor, lastWaiting_), event);
    ++waitingCount_;
    waitingBytes_ += event.size();
  }
  return lastWaiting_;
}

// The receiver has everything up to and including this number, so it needn't wait any longer.
void RoomState::Heard(int32_t actor, uint64_t upTo) {
  auto& events = waiting_[actor];
  while (!events.empty() && events.begin()->first <= upTo) {
    Drop(Part::Waiting, WaitingKey(actor, events.begin()->first));
    --waitingCount_;
    const auto& [event, user] = events.begin()->second;
    waitingBytes_ -= event.size();
    Return(user, &Share::waitingBytes, event.size());
    events.erase(events.begin());
  }
}

// The numbers stay the same, so the order does too, and no count changes: the events are moved,
// with the same senders and sizes. What was for both places stays with the old one, until
// RemovePlace or Heard drops it.
void RoomState::WaitElsewhere(int32_t from, int32_t to) {
  auto &left = waiting_[from], &now = waiting_[to];
  for (const auto& [number, waiting] : left) {
    if (now.contains(number)) continue;  // it was for both places
    Drop(Part::Waiting, WaitingKey(from, number));
    Put(Part::Waiting, WaitingKey(to, number), waiting.event);
  }
  now.merge(left);
}

// Changes all or nothing. Without a user, the limits of accounts don't apply and the new values
// count for no account.
RoomState::Outcome RoomState::ChangeProperties(int32_t actor, const RoomTable& changes, const RoomTable& expected,
                                               const std::string& user) {
  auto place = places_.find(actor);
  if (actor != 0 && place == places_.end()) return Outcome::NotAsExpected;
  RoomTable& table = actor ? place->second.properties : properties_;
  for (auto& [key, value] : expected) {
    const RoomValue* now = table.Find(key);
    // An expected null means that the key must not be there yet.
    if (now ? *now != value : !value.IsNull()) return Outcome::NotAsExpected;
  }
  if (changes.size() > 1000 || table.size() + changes.size() > MostProperties) return Outcome::NoRoom;
  Share* own = user.empty() ? nullptr : &shares_[user];
  size_t added = 0, replaced = 0;
  for (auto& [key, value] : changes) {
    if (key.text() && key.text()->size() > LongestName) return Outcome::NoRoom;
    added += value.IsNull() ? 0 : SizeOf(key, value);
    const RoomValue* now = table.Find(key);
    // Only what the user wrote himself is set against the new size, as another's bytes go back to
    // that other account.
    if (own && now && WriterOf(actor, key) == user) replaced += SizeOf(key, *now);
  }
  if (added && propertyBytes_ + added > MostPropertyBytes) return Outcome::NoRoom;
  // With 120 bytes added and 100 of his own replaced, just 20 need room. The first comparison also
  // keeps the unsigned difference from wrapping around when the values shrink.
  if (own && added > replaced &&
      (own->propertyBytes + added - replaced > MostPropertyBytes / Shares || !HasRoomFor(user, added - replaced)))
    return Outcome::NoRoom;
  for (auto& [key, value] : changes) {
    std::string name = PropertyKey(actor, key);
    if (const RoomValue* now = table.Find(key)) {
      const size_t size = SizeOf(key, *now);
      propertyBytes_ -= size;
      // The old writer is settled before the new one is charged, so that a key never counts for
      // two accounts.
      if (auto writer = writers_.extract(name)) Return(writer.mapped(), &Share::propertyBytes, size);
    }
    if (own && !value.IsNull()) {
      Take(user, &Share::propertyBytes, SizeOf(key, value));
      writers_[name] = user;
    }
    if (value.IsNull()) {
      table.Remove(key);
      Drop(Part::Property, std::move(name));
      continue;
    }
    table[key] = value;
    propertyBytes_ += SizeOf(key, value);
    std::string bytes;
    WireWriter(bytes).Put(value);
    Put(Part::Property, std::move(name), std::move(bytes));
  }
  return Outcome::Done;
}

std::string RoomState::WriterOf(int32_t actor, const RoomKey& key) const {
  auto writer = writers_.find(PropertyKey(actor, key));
  return writer == writers_.end() ? std::string() : writer->second;
}

size_t RoomState::ThingsOf(const std::string& user) const {
  auto share = shares_.find(user);
  return share == shares_.end() ? 0 : share->second.things;
}

bool RoomState::KeepEvent(uint8_t code, std::string record) {
  // Must be decoded before the record is moved away.
  RoomValue content = ContentOf(record);
  return Keep({.record = std::move(record), .code = code, .content = std::move(content)});
}

int32_t RoomState::Kept::Sender() const { return SenderOf(record); }

// Only for calls, whose time comes right after the sender; in an event the code is there.
uint32_t RoomState::Kept::SaidAt() const {
  WireReader outer(record), inner(outer.Text());
  inner.Byte();  // the kind of record
  inner.Int();   // the sender
  return inner.Fixed<uint32_t>();
}

RoomValue RoomState::Kept::Arguments() const {
  WireReader outer(record), inner(outer.Text());
  inner.Byte();             // the kind of record
  inner.Int();              // the sender
  inner.Fixed<uint32_t>();  // the time
  inner.Int();              // the view
  inner.Text();             // the name of the call
  // Decoded anew at each use, since calls are kept without content. The fields before it have to
  // be read in this order to get there.
  return inner.Get();
}

// With `most` at 3 and three calls kept for the view, the oldest goes and the new one is the
// third. 0 sets no limit. The number is taken out of the index here, as ForgetKept leaves the
// indexes alone.
bool RoomState::KeepCall(int32_t view, std::string name, std::string record, size_t most) {
  for (auto calls = callsOf_.find(view); most && calls != callsOf_.end() && calls->second.size() >= most;)
    ForgetKept(calls->second.extract(calls->second.begin()).value());
  return Keep({.record = std::move(record), .view = view, .name = std::move(name)});
}

bool RoomState::Keep(Kept kept) {
  // The account is stored with the record, since the sender may leave while what he did stays.
  kept.user = UserOf(SenderOf(kept.record));
  if (!HasRoomFor(kept)) return false;
  uint64_t number = ++lastKept_;
  std::string value;
  // The record comes last and without a length, because Restore takes all the rest of the row for
  // it.
  WireWriter(value).Int(kept.code).Int(kept.view).Text(kept.name).Text(kept.user).Raw(kept.record);
  Put(Part::Kept, Number(number), std::move(value));
  Index(number, kept);
  kept_.emplace_hint(kept_.end(), number, std::move(kept));
  return true;
}

bool RoomState::HasRoomFor(const Kept& kept) {
  const size_t size = kept.record.size();
  if (!HasRoomFor(kept.user, size)) return false;
  const Share& own = shares_[kept.user];
  // Strokes have limits of their own, for the board, the room and the account, so that drawing
  // can't crowd out other events and calls.
  if (kept.code == Drawing::Stroke) {
    const auto board = strokesOn_.find(BoardOf(kept.content));
    return (board == strokesOn_.end() || board->second.size() < MostOnBoard) && strokes_ < MostStrokes &&
           strokeBytes_ + size <= MostStrokeBytes && own.strokes < MostStrokes / Shares &&
           own.strokeBytes + size <= MostStrokeBytes / Shares;
  }
  // kept_ holds strokes as well: with 500 entries, 450 of them strokes, 50 count here.
  if (kept_.size() - strokes_ >= MostKept || keptBytes_ + size > MostKeptBytes) return false;
  return own.kept < MostKept / Shares && own.bytes + size <= MostKeptBytes / Shares;
}

// Adds a record to the sums and to one index; Keep and Restore both use it. ForgetKept undoes the
// sums, so what is counted here must be taken off there.
void RoomState::Index(uint64_t number, const Kept& kept) {
  const bool isStroke = kept.code == Drawing::Stroke;
  Take(kept.user, isStroke ? &Share::strokeBytes : &Share::bytes, kept.record.size());
  Share& own = shares_[kept.user];
  if (isStroke) {
    ++own.strokes;
    strokesOn_[BoardOf(kept.content)].insert(number);
    ++strokes_;
    strokeBytes_ += kept.record.size();
    // Strokes are in strokesOn_ alone, so ForgetEvents doesn't find them by their code.
    return;
  }
  if (kept.code < 0) {
    callsOf_[kept.view].insert(number);
  } else {
    eventsOf_[static_cast<uint8_t>(kept.code)].insert(number);
  }
  keptBytes_ += kept.record.size();
  NoteObject(kept, true);
  ++own.kept;
  own.things += kept.code == Protocol::Spawned;
}

// The number must exist. Callers take it out of strokesOn_, callsOf_ or eventsOf_ themselves,
// because they are often just walking through that very set.
void RoomState::ForgetKept(uint64_t number) {
  auto found = kept_.find(number);
  const size_t size = found->second.record.size();
  const bool isStroke = found->second.code == Drawing::Stroke;
  Return(found->second.user, isStroke ? &Share::strokeBytes : &Share::bytes, size);
  Share& own = shares_[found->second.user];
  if (isStroke) {
    --own.strokes;
    --strokes_;
    strokeBytes_ -= size;
    kept_.erase(found);
    return Drop(Part::Kept, Number(number));
  }
  keptBytes_ -= size;
  --own.kept;
  own.things -= found->second.code == Protocol::Spawned;
  // Needs the content, so it comes before the erase.
  NoteObject(found->second, false);
  kept_.erase(found);
  Drop(Part::Kept, Number(number));
}

void RoomState::ForgetEvents(uint8_t code, const RoomValue& filter) {
  auto events = eventsOf_.find(code);
  if (events == eventsOf_.end()) return;
  std::erase_if(events->second, [&](uint64_t number) {
    // The content is looked at before ForgetKept destroys it; returning true then takes the number
    // out of the index, which keeps both in step.
    if (!Holds(kept_.at(number).content, filter)) return false;
    ForgetKept(number);
    return true;
  });
}

// `which` is asked with the account, the actor who drew the stroke and its group, 0 if it has
// none. It must not forget strokes itself while the set is being walked through.
void RoomState::ForgetStrokes(
    int32_t board, const std::function<bool(const std::string& user, int32_t author, int32_t group)>& which) {
  const auto strokes = strokesOn_.find(board);
  if (strokes == strokesOn_.end()) return;
  std::erase_if(strokes->second, [&](uint64_t number) {
    const Kept& kept = kept_.at(number);
    const RoomTable* table = kept.content.As<RoomTable>();
    const int32_t* its = table ? table->Get<int32_t>(Drawing::GroupKey) : nullptr;
    if (!which(kept.user, SenderOf(kept.record), its ? *its : 0)) return false;
    ForgetKept(number);
    return true;
  });
  if (strokes->second.empty()) strokesOn_.erase(strokes);
}

// The pointers lead into kept_ and are good until the call in question is forgotten.
std::vector<const RoomState::Kept*> RoomState::CallsOf(int32_t view) const {
  std::vector<const Kept*> all;
  const auto calls = callsOf_.find(view);
  if (calls == callsOf_.end()) return all;
  for (const uint64_t number : calls->second) all.push_back(&kept_.at(number));
  return all;
}

void RoomState::ForgetCalls(int32_t view, const std::function<bool(const Kept&)>& which) {
  auto calls = callsOf_.find(view);
  if (calls == callsOf_.end()) return;
  std::erase_if(calls->second, [&](uint64_t number) {
    if (!which(kept_.at(number))) return false;
    ForgetKept(number);
    return true;
  });
  if (calls->second.empty()) callsOf_.erase(calls);
}

// ---- the objects that there are

void RoomState::NoteObject(const Kept& kept, bool exists) {
  const RoomTable* table = kept.code == Protocol::Spawned ? kept.content.As<RoomTable>() : nullptr;
  if (!table) return;
  auto note = [&](int32_t view, bool body) {
    if (exists) {
      objects_.insert(view);
      // A view number may have been free for all before; a person's body must not start out like
      // that.
      if (body) SetFreeForAll(view, false);
    } else {
      objects_.erase(view);
    }
    if (exists && body)
      bodies_.insert(view);
    else
      bodies_.erase(view);
  };
  const std::string* made = table->Get<std::string>("prefabname");
  if (const int32_t* view = table->Get<int32_t>("photonviewid")) note(*view, made && *made == Person);
  // Parts are objects too, but never bodies.
  if (const Ints* parts = table->Get<Ints>("childsIds")) {
    for (int32_t part : *parts) note(part, false);
  }
}

std::vector<int32_t> RoomState::BodiesOf(int32_t actor) const {
  std::vector<int32_t> bodies;
  // The views of one creator are numbered in a row from actor * ViewsPerPlayer on, so the search
  // starts there and ends at the first view of somebody else.
  for (auto body = bodies_.lower_bound(actor * Protocol::ViewsPerPlayer);
       body != bodies_.end() && Protocol::Creator(*body) == actor; ++body)
    bodies.push_back(*body);
  return bodies;
}

// Each takes some memory, and there are many numbers.
bool RoomState::HasRoomForView(const std::string& user) {
  constexpr size_t Bytes = 100;
  const size_t now = owners_.given.size() + freeForAll_.size();
  // mostViews_ is how many have been paid for. If it is 10 and three views go, the next three cost
  // nothing, and the one after them charges its user 100 bytes and raises the mark to 11. Without
  // a user nothing is charged.
  if (now < mostViews_ || user.empty()) return true;
  if (!Remember(user, Bytes)) return false;
  mostViews_ = now + 1;
  return true;
}

bool RoomState::SetOwner(int32_t view, int32_t actor) {
  // A view that already has an owner can change hands even when the limit is reached, as it needs
  // no new entry. Otherwise the new owner's account pays.
  if (!owners_.given.contains(view) && (owners_.given.size() >= MostViews || !HasRoomForView(UserOf(actor))))
    return false;
  owners_.given[view] = actor;
  SaveOwner(view);
  return true;
}

// True means that the view now is as wanted, even if nothing had to change. Ending the freedom is
// never refused; `by` is the account that pays when a view becomes free.
bool RoomState::SetFreeForAll(int32_t view, bool free, const std::string& by) {
  if (FreeForAll(view) == free) return true;
  if (free && (freeForAll_.size() >= MostViews || !HasRoomForView(by))) return false;
  if (free) {
    freeForAll_.insert(view);
  } else {
    freeForAll_.erase(view);
  }
  SaveOwner(view);
  return true;
}
