/*
 * Twenty threads ask one PagePictures for the same page at once. The function that draws counts
 * its calls, and the second function names page 2 as the one after page 1, so a count of two means
 * one drawing for all readers and one ahead of them.
 */
#include <atomic>
#include <barrier>

#include "base/data/Files.h"
#include "service/content/PagePictures.h"
#include "tests/service/Visitor.h"

// A class turns a page at the same moment.
TEST(PagePictures, AreDrawnOnceForAllAndAheadOfTheReader) {
  const Place place;
  constexpr int Readers = 20;
  std::atomic<int> drawn = 0;
  std::barrier begin(Readers);
  PagePictures pictures(
      [&](const std::filesystem::path& picture) {
        ++drawn;
        return Files::Write(picture.string(), "a page");
      },
      [](const std::filesystem::path& picture) {
        return picture.stem() == "1" ? picture.parent_path() / "2" : std::filesystem::path();
      });
  std::atomic<int> seen = 0;
  {
    // The jthreads join where this block ends, so seen is complete before it is compared.
    std::vector<std::jthread> readers;
    for (int i = 0; i < Readers; ++i) {
      readers.emplace_back([&] {
        begin.arrive_and_wait();
        seen += pictures.Make(place.folder / "1");
      });
    }
  }
  EXPECT_EQ(seen, Readers);
  EXPECT_TRUE(pictures.Make(place.folder / "2"));  // being drawn already, or there
  EXPECT_EQ(drawn, 2);
}
