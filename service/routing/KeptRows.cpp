/*
 * Adds up a person's bytes with the statements that were handed to Count, and refuses above the
 * limit. A sum is used again for 5 seconds.
 */
#include "service/routing/KeptRows.h"

#include "rooms/net/NetLoop.h"
#include "service/routing/Routes.h"

void KeptRows::Check(Storage& storage, const Person& person) {
  if (person.admin) return;
  constexpr double Lasts = 5;  // seconds
  const double now = NetLoop::Now();
  Counted counted;
  {
    std::lock_guard hold(lock_);
    std::erase_if(counted_, [&](const auto& one) { return now - one.second.at > Lasts; });
    if (const auto known = counted_.find(person.id); known != counted_.end()) counted = known->second;
  }
  // `at` is still 0 when no recent sum was found.
  if (!counted.at) {
    storage.Read([&](Database& database) {
      for (const std::string& sql : counts_) {
        Rows rows = database.Ask(sql, person.id);
        if (rows.Next()) counted.bytes += rows.Number(0);
      }
    });
    counted.at = now;
    // The lock isn't held while the database counts, so two requests may count at once; the later
    // sum stays.
    std::lock_guard hold(lock_);
    counted_[person.id] = counted;
  }
  if (counted.bytes > Most)
    throw Refusal{413, "storage_full", "There is no room for more of your work. Please delete some first."};
}
