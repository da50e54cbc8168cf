/*
 * Adds up what a person's work takes, from the registered queries plus the bytes of their uploads,
 * and weighs the sum against Most. The queries' part is remembered for a short while, so an answer
 * may lag behind a write, while the uploads are asked for each time.
 */
#include "service/routing/StorageUse.h"

#include "rooms/net/NetLoop.h"
#include "service/content/Uploads.h"
#include "service/net/Reply.h"
#include "service/storage/Storage.h"

int64_t StorageUse::BesideFiles(Storage& storage, int64_t person) {
  constexpr double Lasts = 5, LastsNearMost = 0.5;  // seconds
  const double now = NetLoop::Now();
  {
    const std::lock_guard hold(lock_);
    // From above 1,125,000,000 bytes, three quarters of Most, a sum lasts half a second instead of
    // five: near the limit an old one would mislead.
    std::erase_if(counted_, [&](const auto& one) {
      const auto& [counted, at] = one.second;
      return now - at > (counted > Most / 4 * 3 ? LastsNearMost : Lasts);
    });
    if (const auto known = counted_.find(person); known != counted_.end()) return known->second.bytes;
  }
  int64_t bytes = 0;
  storage.Read([&](Database& database) {
    for (const std::string& sql : counts_) {
      Rows rows = database.Ask(sql, person);
      if (rows.Next()) bytes += rows.Number(0);
    }
  });
  // The lock was free while the database counted, so two threads may count for one person; the
  // later sum stays.
  const std::lock_guard hold(lock_);
  counted_[person] = {bytes, now};
  return bytes;
}

int64_t StorageUse::All(Storage& storage, int64_t person) {
  return BesideFiles(storage, person) +
         storage.Read([&](Database& database) { return Uploads::BytesOf(database, person); });
}

bool StorageUse::IsFull(Storage& storage, int64_t person) { return All(storage, person) > Most; }

std::shared_ptr<void> StorageUse::LetIn(Storage& storage, int64_t person, size_t length) {
  const int64_t room = std::max(Most - All(storage, person), AlwaysComes);
  return coming_.Take(std::to_string(person), length, static_cast<size_t>(room));
}
