/*
 * Fills a cache folder past its limit of 4000 bytes and checks which file has to go, also for a
 * second cache that starts on the folder the first one left.
 */
#include "base/data/Files.h"
#include "service/content/CacheFolder.h"
#include "tests/service/Visitor.h"

TEST(CacheFolder, LosesWhatNobodyUsedForLongest) {
  const Place place;
  const std::filesystem::path folder = place.folder / "pages", draft = place.folder / "draft";
  const auto age = [&](const char* name, int hours) {
    last_write_time(folder / name, std::filesystem::file_time_type::clock::now() - std::chrono::hours(hours));
  };
  for (const int files : {3, 1}) {  // the second one begins with what the first has left
    CacheFolder cache(folder, 4000);
    EXPECT_FALSE(cache.Take(draft, folder / "none"));
    // Three files of 1200 bytes make 3600 and fit; a fourth would make 4800.
    for (int i = 0; i < files; ++i) {
      const std::string name = files == 1 ? "new/1" : std::to_string(i) + "/1";
      Files::Write(draft, std::string(1200, 'x'));
      EXPECT_TRUE(cache.Take(draft, folder / name));
    }
    if (files == 1) break;
    age("0/1", 3);
    age("1/1", 2);
    age("2/1", 1);
    // By age 0/1 would go first. Using it makes it the newest, so 1/1 goes instead, together with
    // its emptied folder.
    cache.Use(folder / "0/1");
    Files::Write(draft, std::string(1200, 'x'));
    EXPECT_TRUE(cache.Take(draft, folder / "3/1"));
  }
  EXPECT_FALSE(exists(folder / "1"));
  EXPECT_TRUE(exists(folder / "0/1"));
}
