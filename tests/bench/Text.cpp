#include "engine/interface/text/TextLayout.h"
#include "tests/bench/Bench.h"

// Each run has texts of its own, as no two measure the same ones.
MEASURE("text.new", "ms") {
  static const char* const words[] = {"Save", "Library", "Reading circle", "Question", "Élève", "Delete", "Share", "Water cycle"};
  TextLayout layout;
  int run = 0;
  return 1000 * Quickest(5, [&] {
    ++run;
    for (int i = 0; i < 1000; ++i) {
      layout.Set(std::string(words[i % 8]) + " " + std::to_string(run * 1000 + i) + " of " + words[(i / 8) % 8], {});
      layout.Measure();
    }
  });
}
