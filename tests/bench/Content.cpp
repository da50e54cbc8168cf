/*
 * Measures the cache of downloaded files twice: how quickly its index opens on 20,000 entries, and
 * how long 200 downloads take while frames go on at a steady pace.
 */
#include <unistd.h>

#include <cstdlib>

#include "app/Start.h"
#include "app/files/downloads/CacheIndex.h"
#include "app/files/downloads/CacheSystem.h"
#include "base/data/Files.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/SmallWeb.h"

// The list of a cache of 20,000 files, read and compared with what lies there.
MEASURE("cache.open", "ms") {
  std::string folder = Files::Temporary() + "/quelt-cache-bench-" + std::to_string(getpid()) + "/", list;
  for (int i = 0; i < 20'000; ++i) {
    // The name comes from the index itself, so that the list and the files on disk agree.
    std::string link = "https://files.example.org/objects/models/item-" + std::to_string(i) + ".glb",
                name = CacheIndex::NameFor(link);
    Files::Write(folder + name, "glTF");
    list += R"({"link":")" + link + R"(","clientName":")" + name + "\"}\n";
  }
  Files::Write(folder + "objects.json", list);
  double best = Quickest(5, [&] {
    // An index that drops entries could be quicker, so a wrong count ends the program.
    if (CacheIndex(folder).Count() != 20'000) std::abort();
  });
  Files::Remove(folder);
  return 1000 * best;
}

// 200 files of 50 MB in all, from a server on this machine, at 60 frames a second.
MEASURE("cache.fetch", "s") {
  SmallWeb web(
      [](const HttpRequest&) -> HttpResponse { return {.type = "text/plain", .body = std::string(250'000, 'a')}; });
  Stage stage(StartQuelt);
  CacheSystem::Request files;
  for (int i = 0; i < 200; ++i) files.links.push_back(web.Link("/" + std::to_string(i)));
  bool done = false;
  files.callback = [&done] { done = true; };
  auto start = std::chrono::steady_clock::now();
  CacheSystem::Instance->DownloadObject(std::move(files));
  int frame = 0;
  while (!done) {
    ++frame;
    stage.Frame();
    // The end of each frame is reckoned from the start and not from the frame before, so a late
    // frame is caught up: frame 3 ends at about 50 ms.
    std::this_thread::sleep_until(start + frame * std::chrono::microseconds(16'667));
  }
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
