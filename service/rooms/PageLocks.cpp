#include "service/rooms/PageLocks.h"

#include <algorithm>
#include <cstdlib>

#include "base/Json.h"

namespace {

struct Asker {
  const RoomState& room;
  int32_t actor;
  uint32_t now;

  bool IsTaken(const Json& record) const {
    const int32_t holder = IntOf(record, "actorNumber");
    const auto age = static_cast<int32_t>(now - static_cast<uint32_t>(IntOf(record, "heartbeat")));
    return holder != actor && room.places().contains(holder) && std::abs(int64_t{age}) <= PageLocks::Lasts;
  }
};

Json Records(const RoomValue* table) {  // none if they can't be read
  const std::string* text = table ? table->As<std::string>() : nullptr;
  Json records = text ? ReadJson(*text).OrDefault() : Json();
  return records.is_object() ? records : Json::object();
}

bool Same(const Json& a, const Json& b) {
  return IntOf(a, "actorNumber") == IntOf(b, "actorNumber") && IntOf(a, "heartbeat") == IntOf(b, "heartbeat");
}

}  // namespace

bool PageLocks::MayWrite(const RoomState& room, const RoomValue& table, int32_t actor, uint32_t now) {
  const Asker asker{room, actor, now};
  const Json before = Records(room.properties().Find(Property)), after = Records(&table);
  for (const auto& [page, record] : after.items()) {
    const Json& old = PartOf(before, page);
    if (!Same(old, record) && (IntOf(record, "actorNumber") != actor || asker.IsTaken(old))) return false;
  }
  for (const auto& [page, record] : before.items()) {
    if (!after.contains(page) && asker.IsTaken(record)) return false;
  }
  return true;
}

bool PageLocks::MayEdit(const RoomState& room, std::string_view edit, int32_t actor, uint32_t now) {
  const Json records = Records(room.properties().Find(Property));
  const Asker asker{room, actor, now};
  // Most of the time there is one author, and no need to read what he does.
  if (std::ranges::none_of(records, [&](const Json& record) { return asker.IsTaken(record); })) return true;
  return !asker.IsTaken(PartOf(records, TextOf(ReadJson(edit).OrDefault(), "pageId")));
}
