/*
 * Each of the twenty guests writes a key of its own, "ct.0" to "ct.19", until everybody reads all
 * twenty. On and Off alternate between runs, so a value left from the run before never passes for
 * the new one.
 */
#include "tests/bench/Bench.h"
#include "tests/bench/Class.h"

// 20 people press 20 switches at once, until all see all of them.
MEASURE("controls.use", "ms") {
  Class here;
  if (!here.Come()) return 1e9;
  const auto key = [](size_t which) { return "ct." + std::to_string(which); };
  return here.Slowest(
      [&](int run) {
        for (size_t i = 0; i < here.guests.all.size(); ++i)
          here.guests.all[i]->client->SetRoomProperties({{key(i), run % 2 ? "On" : "Off"}});
      },
      [&](Guest& guest, int run) {
        for (size_t i = 0; i < here.guests.all.size(); ++i) {
          const std::string* now = guest.client->room()->properties.Get<std::string>(key(i));
          if (!now || *now != (run % 2 ? "On" : "Off")) return false;
        }
        return true;
      });
}
