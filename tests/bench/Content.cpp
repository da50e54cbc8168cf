#include <unistd.h>

#include <cstdlib>

#include "app/entry/content/CacheIndex.h"
#include "base/Files.h"
#include "tests/bench/Bench.h"

// The list of a cache of 20,000 files, read and compared with what lies there.
MEASURE("cache.open", "ms") {
  std::string folder = Files::Temporary() + "/quelt-cache-bench-" + std::to_string(getpid()) + "/", list;
  for (int i = 0; i < 20'000; ++i) {
    std::string link = "https://files.example.org/objects/models/item-" + std::to_string(i) + ".glb", name = CacheIndex::NameFor(link);
    Files::Write(folder + name, "glTF");
    list += R"({"link":")" + link + R"(","clientName":")" + name + "\"}\n";
  }
  Files::Write(folder + "objects.json", list);
  double best = Quickest(5, [&] {
    if (CacheIndex(folder).Count() != 20'000) std::abort();
  });
  Files::Remove(folder);
  return 1000 * best;
}
