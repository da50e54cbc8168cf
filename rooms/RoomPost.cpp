/*
 * Turns each event or change of properties into a numbered letter, which goes out at once if there
 * is a room and stays in letters_ until Taken drops it. Numbers only rise, so the queue is in
 * order and one number tells how far the room has got. After a return, Sort must first drop or
 * trim what no longer holds; then SendAgain repeats the rest. Decide puts its request into the
 * same queue without sending it.
 */
#include "rooms/RoomPost.h"

#include "rooms/RoomClient.h"
#include "rooms/values/KeptValues.h"
#include "rooms/wire/LateWords.h"

using Protocol::Say;

namespace {

// Others are decisions, which build on what the room said.
bool AnybodyMayWrite(const RoomTable& changes) {
  // One key that isn't text or has no row makes the whole set a decision. An empty table passes.
  return std::ranges::all_of(changes, [](const RoomTable::Entry& entry) {
    const std::string* key = entry.key.text();
    const KeptValues::Row* row = key ? KeptValues::Find(KeptValues::Room, *key) : nullptr;
    return row && row->who & KeptValues::All;
  });
}

}  // namespace

void RoomPost::Raise(uint8_t code, const RoomValue& content, Protocol::To to, Keep keep) {
  Letter letter{.what = Say::Event};
  WireWriter(letter.content).Byte(code).Byte(static_cast<uint8_t>(to)).Byte(static_cast<uint8_t>(keep)).Put(content);
  Write(std::move(letter));
}

void RoomPost::RaiseTo(int32_t actor, uint8_t code, const RoomValue& content, Keep keep) {
  Letter letter{.what = Say::Event};
  WireWriter to(letter.content);
  // Laid out as in Raise, but with the list of receivers, here a single one, between the kind of
  // receiver and the keeping.
  to.Byte(code).Byte(static_cast<uint8_t>(Protocol::To::Some)).Count(1).Int(actor);
  to.Byte(static_cast<uint8_t>(keep)).Put(content);
  Write(std::move(letter));
}

void RoomPost::Set(int32_t actor, const RoomTable& changes, const RoomTable& expected) {
  constexpr size_t AtOnce = 1000;  // the room refuses more
  const auto write = [&](const RoomTable& part) {
    Write({.what = Say::Properties, .actor = actor, .changes = part, .expected = expected});
  };
  // With expected values the set stays whole, because parts would be compared one by one and some
  // could pass while others fail. Otherwise 2500 changes become three letters of 1000, 1000 and
  // 500.
  if (changes.size() <= AtOnce || !expected.empty()) return write(changes);
  RoomTable part;
  for (const auto& [key, value] : changes) {
    part[key] = value;
    if (part.size() == AtOnce) write(std::exchange(part, {}));
  }
  if (!part.empty()) write(part);
}

void RoomPost::Decide(uint8_t code, const RoomValue& request, const std::function<void()>& decide) {
  // A request that comes up while another one is being decided belongs to that one.
  if (!client_.room() || client_.answering_ || deciding_) return decide();
  // Only queued, not sent: it goes out through SendAgain if the line drops first. Meanwhile
  // deciding_ makes Write mark all that decide() writes as a result of this request.
  Letter letter{.what = Say::Event};
  WireWriter(letter.content).Byte(code).Byte(static_cast<uint8_t>(Protocol::To::Master)).Byte(0).Put(request);
  letters_.push_back(std::move(letter));
  deciding_ = letters_.back().number = ++last_;
  decide();
  if (const uint64_t own = std::exchange(deciding_, 0); !letters_.empty() && letters_.back().number == own)
    letters_.pop_back();  // nothing came of it
}

void RoomPost::Write(Letter letter) {
  if (!client_.room() && !client_.MayReturn()) return;
  letter.number = ++last_;
  letter.answerTo = client_.answering_;
  letter.ownRequest = deciding_;
  // Sent before the time is put into the content, so only a repetition carries SaidAt.
  if (client_.room()) Send(letter);
  // Of what anybody may say the newest counts. If it has to go out again, its content says when that was.
  if (letter.what == Say::Properties && !letter.actor && letter.expected.empty() && AnybodyMayWrite(letter.changes))
    WireWriter(letter.content).Put(static_cast<double>(client_.Now()));
  letters_.push_back(std::move(letter));
}

void RoomPost::Send(const Letter& letter) {
  client_.awaited_ = true;
  client_.Say(Say::Sure, [&](WireWriter& to) {
    to.Count(letter.number).Byte(static_cast<uint8_t>(letter.what));
    if (letter.what != Say::Properties) {
      to.Raw(letter.content);
      return;
    }
    // A copy, so that the time doesn't get into the kept letter: Sort and EachChange take filled
    // expected values for a comparison that was asked for.
    RoomTable expected = letter.expected;
    if (!letter.content.empty()) expected[Protocol::SaidAt] = WireReader(letter.content).Get();
    to.Int(letter.actor).Put(letter.changes).Put(expected);
  });
}

void RoomPost::Taken(uint64_t number) {
  while (!letters_.empty() && letters_.front().number <= number) letters_.pop_front();
}

void RoomPost::Sort(uint64_t taken, const JoinedRoom& before, const JoinedRoom& now) {
  // A missing player or key gives an empty value, so missing before and missing now count as
  // equal.
  const auto find = [](const JoinedRoom& room, int32_t actor, const RoomKey& key) -> RoomValue {
    const RoomPlayer* player = actor ? room.Find(actor) : nullptr;
    const RoomValue* value = actor && !player ? nullptr : (player ? player->properties : room.properties).Find(key);
    return value ? *value : RoomValue();
  };
  // As each value would be now if nobody else had touched it.
  std::map<int32_t, RoomTable> ours;
  for (const Letter& letter : letters_) {
    // The letters that the room has form the front of the queue. This must be read before Taken
    // removes them.
    if (letter.number > taken) break;
    for (const auto& [key, value] : letter.changes) ours[letter.actor][key] = value;
  }
  Taken(taken);
  std::erase_if(letters_, [&](Letter& letter) {
    // Results of one's own request go while the request itself is still in the queue, as it will
    // be decided anew.
    if (letter.answerTo || letter.ownRequest > taken) return true;
    if (letter.what != Say::Properties || !letter.expected.empty()) return false;  // the room compares these itself
    RoomTable still;
    for (const auto& [key, value] : letter.changes) {
      const RoomValue* own = ours[letter.actor].Find(key);
      // If a value was 3 before and a taken letter of ours made it 5, a 5 now means that nobody
      // else touched it, and the waiting change stays. A 7 is somebody else's, and the change is
      // left out.
      if (find(now, letter.actor, key) == (own ? *own : find(before, letter.actor, key))) still[key] = value;
    }
    if (!letter.content.empty()) {  // the room knows who was the last
      if (still.size() < letter.changes.size()) letter.expected[Protocol::SeesTheirs] = true;
      return false;
    }
    letter.changes = std::move(still);
    return letter.changes.empty();
  });
}

void RoomPost::SendAgain() {
  for (const Letter& letter : letters_) Send(letter);
}
