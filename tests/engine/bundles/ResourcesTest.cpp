/*
 * Checks how resources are loaded, shared, dropped and looked up by path, with a small text kind
 * that counts how often it is made. ReadWords doesn't make the object itself but hands back a
 * function that does, so a load can be asked for first and finished later. The tests that read
 * files as Words register the kind for the file's ending before they ask for one.
 */
#include <gtest/gtest.h>

#include "base/Workers.h"
#include "engine/bundles/Resources.h"
#include "tests/support/engine/Stage.h"

namespace {

struct Words final : Object {
  explicit Words(std::string text) : text(std::move(text)) { ++count; }
  std::string text;
  static inline int count = 0;
};

Resources::Finish ReadWords(std::string, std::string bytes) {
  return [bytes]() -> Own<Object> { return Make<Words>(bytes); };
}

struct Style final : Object {
  int radius = 8;
};

struct Texts {
  std::string kilobytes;
  FIELDS(Named("unit.kb", kilobytes))
};

}  // namespace

TEST(Resources, AreMadeOnceAndShared) {
  Stage stage;
  Words::count = 0;
  Resources::AddKind<Words>(".json", ReadWords);
  Own<Words> words = Resources::Get<Words>("text/en/common");
  ASSERT_TRUE(words);
  EXPECT_EQ(Resources::Get<Words>("text/en/common"), words);
  EXPECT_EQ(words->text, Resources::ReadText("text/en/common"));
  // Both loads are asked for before either has finished and must still share one object. The count
  // is 2 afterwards, one for each language.
  auto first = Resources::Load<Words>("text/fr/common"), second = Resources::Load<Words>("text/fr/common");
  EXPECT_FALSE(first.Done());
  Workers::Finish();
  ASSERT_TRUE(second.Done());
  EXPECT_EQ(first.Result(), second.Result());
  EXPECT_EQ(Words::count, 2);
  // These two hold the French words as well, so they let go before the sweep. `words` keeps the
  // English ones, and only the French are made again, from 2 to 3.
  first = second = {};
  Resources::Sweep();
  EXPECT_EQ(Resources::Get<Words>("text/en/common"), words) << "someone uses it";
  Resources::Get<Words>("text/fr/common");
  EXPECT_EQ(Words::count, 3) << "nobody used it";
}

TEST(Resources, AreFilesOrMadeInCode) {
  Stage stage;
  Resources::Add("text/en/zz", [] { return Own<Object>(new Style); });
  EXPECT_EQ(Resources::Get<Style>("text/en/zz")->radius, 8);
  EXPECT_FALSE(Resources::Get<Words>("text/en/zz")) << "of another sort";
  auto paths = Resources::Paths("text/en");
  EXPECT_TRUE(std::is_sorted(paths.begin(), paths.end()));
  EXPECT_EQ(paths.back(), "text/en/zz");
  EXPECT_EQ(Resources::All<Style>("text/en").size(), 1u);
  EXPECT_EQ(Resources::ReadRecord<Texts>("text/en/common")->kilobytes, "KB");
}

TEST(Resources, StayInTheirFolder) {
  Stage stage;
  Resources::AddKind<Words>(".txt", ReadWords);
  ASSERT_TRUE(Resources::Get<Words>("fonts/icons"));
  // The first path would lead back to the resource just found and is refused all the same. The
  // last is the folder itself.
  for (const char* path : {"fonts/../fonts/icons", "/etc/hostname", "", "..", "missing", "fonts"}) {
    EXPECT_FALSE(Resources::Get<Words>(path)) << path;
    EXPECT_FALSE(Resources::ReadText(path)) << path;
    EXPECT_FALSE(Resources::Has(path)) << path;
  }
}
