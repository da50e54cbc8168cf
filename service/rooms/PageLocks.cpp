/*
 * Decides from the room's table of locks who may change that table and who may edit a page.
 * Records reads the stored table and remembers the result, and Asker judges whether a record keeps
 * somebody out; the public functions combine the two.
 */
#include "service/rooms/PageLocks.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/data/Json.h"

namespace {

// A lock counts against the asker only if its holder is somebody else, is still in the room and
// renewed it lately.
struct Asker {
  const RoomState& room;
  int32_t actor;
  uint32_t now;

  bool IsTaken(const Json& record) const {
    const int32_t holder = IntOf(record, "actorNumber");
    // Subtracted without sign, so it holds when the clock wraps: with now at 500 and a heartbeat
    // of -100, the age is 600. A heartbeat slightly ahead gives a negative age, hence the absolute
    // value, taken in 64 bits because the lowest 32-bit number has no positive twin.
    const auto age = static_cast<int32_t>(now - static_cast<uint32_t>(IntOf(record, "heartbeat")));
    return holder != actor && room.places().contains(holder) && std::abs(int64_t{age}) <= PageLocks::Lasts;
  }
};

constexpr size_t Largest = 64 << 10;  // of a table, which everybody reads at each edit

Json Read(const std::string* text) {  // none if they can't be read
  Json records = text && text->size() <= Largest ? ReadJson(*text).OrDefault() : Json();
  return records.is_object() ? records : Json::object();
}

// The room's table changes now and then, and is asked for at each edit.
const Json& Records(const RoomState& room) {
  struct Known {
    uint64_t room = 0;
    std::string text;
    Json records;
  };
  // One per thread, so it needs no lock. Rooms 3 and 19 share a place and push each other out,
  // which is why both id and text are compared. A returned reference holds only until another
  // table takes that place.
  static thread_local std::array<Known, 16> all;
  Known& known = all[room.id() % all.size()];
  const RoomValue* table = room.properties().Find(PageLocks::Property);
  const std::string* text = table ? table->As<std::string>() : nullptr;
  if (known.room != room.id() || known.text != (text ? *text : "")) known = {room.id(), text ? *text : "", Read(text)};
  return known.records;
}

// Other fields of a record are not compared.
bool Same(const Json& a, const Json& b) {
  return IntOf(a, "actorNumber") == IntOf(b, "actorNumber") && IntOf(a, "heartbeat") == IntOf(b, "heartbeat");
}

}  // namespace

bool PageLocks::MayWrite(const RoomState& room, const RoomValue& table, int32_t actor, uint32_t now) {
  const Asker asker{room, actor, now};
  const std::string* text = table.As<std::string>();
  // Refused here, since Read would take it for an empty table.
  if (text && text->size() > Largest) return false;
  const Json &before = Records(room), after = Read(text);
  for (const auto& [page, record] : after.items()) {
    const Json& old = PartOf(before, page);
    // An unchanged record may come from anybody. A changed one must carry the sender's own number,
    // and the page must not be held by another.
    if (!Same(old, record) && (IntOf(record, "actorNumber") != actor || asker.IsTaken(old))) return false;
  }
  // Leaving a record out takes the lock away, which is allowed for one's own and for those that
  // ran out.
  for (const auto& [page, record] : before.items()) {
    if (!after.contains(page) && asker.IsTaken(record)) return false;
  }
  return true;
}

int32_t PageLocks::HolderOf(const RoomState& room, std::string_view page, uint32_t now) {
  const Json& record = PartOf(Records(room), page);
  // Asks as actor 0, so that no holder with a real number is taken for the asker.
  return Asker{room, 0, now}.IsTaken(record) ? IntOf(record, "actorNumber") : 0;
}

bool PageLocks::MayEdit(const RoomState& room, std::string_view edit, int32_t actor, uint32_t now) {
  const Json& records = Records(room);
  const Asker asker{room, actor, now};
  // Most of the time there is one author, and no need to read what he does.
  if (std::ranges::none_of(records, [&](const Json& record) { return asker.IsTaken(record); })) return true;
  return !asker.IsTaken(PartOf(records, TextOf(ReadJson(edit).OrDefault(), "pageId")));
}
