#include "engine/interface/text/TextLayout.h"
#include "tests/bench/Bench.h"

// Each run has texts of its own, as no two measure the same ones.
MEASURE("text.new", "ms") {
  static const char* const words[] = {"Save",  "Library", "Reading circle", "Question",
                                      "Élève", "Delete",  "Share",          "Water cycle"};
  TextLayout layout;
  int run = 0;
  return 1000 * Quickest(5, [&] {
           ++run;
           for (int i = 0; i < 1000; ++i) {
             layout.Set(std::string(words[i % 8]) + " " + std::to_string(run * 1000 + i) + " of " + words[(i / 8) % 8],
                        {});
             layout.Measure();
           }
         });
}

// A message as long as a book, in a label that shows two lines of it, and one letter more each time.
MEASURE("text.long", "ms") {
  std::string text;
  while (text.size() < 500'000) text += "The water <b>cycle</b> in five steps, and what follows from it. ";
  TextLayout layout;
  return 1000 * Quickest(5, [&] {
           layout.Set(text += 'x', {.overflow = Overflow::Ellipsis});
           layout.Arrange({300, 40});
         });
}
