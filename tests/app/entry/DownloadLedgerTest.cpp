/*
 * Checks how the app remembers which content bundles were fetched, first as plain text and then
 * through real download calls. The ledger is text with one name|version|size line for each bundle,
 * kept in the settings. A plan turns a list of bundles into the same text and weighs it against an
 * earlier one. The last test joins both: a catalogue that can't tell what is here is fetched again
 * just when its version differs from the remembered one.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/DownloadPlan.h"
#include "app/files/downloads/QueltDownloadLedger.h"
#include "base/data/Settings.h"
#include "tests/support/app/SmallWeb.h"

namespace {

// Content that the system keeps somewhere, without a word on what is here.
struct Silent final : Catalogue {
  // A text in problem makes Missing throw it, which stands for a list that can't be read.
  std::string version = "1", problem;
  int fetched = 0;
  bool Has(std::string_view key) const override { return key == "Harbour"; }
  std::vector<std::string> Labelled(std::string_view) const override { return {}; }
  std::vector<Bundle> Missing(std::string_view) const override {
    if (!problem.empty()) throw std::runtime_error(problem);
    return {{"harbour", version, 1000}};
  }
  // Missing names the bundle even after a download, so only the ledger can tell that a second
  // fetch isn't needed.
  bool KnowsWhatIsHere() const override { return false; }
  Task<> Download(Bundle, Action<int64_t>, Cancel) override {
    ++fetched;
    co_return;
  }
  Task<Own<Object>> Load(std::string, const std::type_info*) override { co_return nullptr; }
};

}  // namespace

TEST(DownloadLedger, KeepsOneLineForEachBundle) {
  using Ledger = QueltDownloadLedger;
  Stage stage;
  // Of the four lines only the first has a name and two bars. The others drop out as the old
  // setting is taken over into the new one.
  Settings::SetText(Ledger::LegacyStartupPref, "rocks|1|10\none|bar\n|no name|1\n");
  EXPECT_EQ(Ledger::Manifest(), "rocks|1|10\n");
  EXPECT_EQ(Settings::Text(Ledger::Pref), "rocks|1|10\n");
  // The new rocks line replaces the old one by name, and cave goes before it because the lines are
  // kept sorted.
  Ledger::Remember("rocks|2|12\ncave|1|5\n");
  EXPECT_EQ(Ledger::Manifest(), "cave|1|5\nrocks|2|12\n");
  EXPECT_EQ(Ledger::Count(), 2u);
  // Any save would overwrite this marker, so it shows that a line already known causes no write.
  Settings::SetText(Ledger::Pref, "untouched");
  Ledger::Remember("cave|1|5\n");
  EXPECT_EQ(Settings::Text(Ledger::Pref), "untouched");
  Ledger::Forget();
  EXPECT_EQ(Ledger::Manifest(), "");
  EXPECT_FALSE(Settings::Has(Ledger::Pref) || Settings::Has(Ledger::LegacyStartupPref));
}

TEST(DownloadLedger, APlanCountsWhatAnEarlierOneLacks) {
  const DownloadPlan plan({{"rocks", "2", 20}, {"cave", "1", 10}}), other({{"rocks", "3", 20}, {"cave", "1", 10}});
  EXPECT_EQ(plan.manifest, "cave|1|10\nrocks|2|20\n");
  EXPECT_EQ(plan.bytes, 30);
  EXPECT_EQ(plan.signature.size(), 32u);
  EXPECT_NE(plan.signature, other.signature);
  // What counts is name and version: with cave|1 known, 30 - 10 leaves 20, and rocks at version 1
  // still costs its full 20. A different size, another order or a missing last line break changes
  // nothing.
  for (auto [earlier, beyond] :
       {std::pair("", 30), {"cave|1|10\n", 20}, {"cave|1|10\nrocks|1|20\n", 20}, {"rocks|2|7\ncave|1|10", 0}}) {
    EXPECT_EQ(plan.BytesBeyond(earlier), beyond) << earlier;
  }
}

TEST(DownloadLedger, SpeaksForContentThatNobodyCanTellOf) {
  Stage stage(StartQuelt);
  auto silent = Make<Silent>();
  Contents::Add(silent);
  CacheSystem& files = *CacheSystem::Instance.Get();
  std::string said;
  auto bring = [&] {
    files.DownloadAddressableWithoutQueue(
        "Harbour", false, [&said] { said = "here"; }, [&said](const std::string& why) { said = why; });
    SmallWeb::Until(stage, [&] { return !said.empty(); });
    // Emptying said here matters, as the next wait would otherwise end at once on the old answer.
    return std::exchange(said, "");
  };
  auto run = [&] {
    files.DownloadObject({.addressables = {"Harbour"}, .callback = [&said] { said = "here"; }});
    SmallWeb::Until(stage, [&] { return !said.empty(); });
    return std::exchange(said, "");
  };
  struct {
    const char* version;
    // A running total: it rises to 1 and then to 2, once for each new version, whichever of the
    // two calls asks.
    int fetched;
  } cases[] = {{"1", 1}, {"1", 1}, {"2", 2}, {"2", 2}};
  for (const auto& it : cases) {
    silent->version = it.version;
    EXPECT_EQ(it.version[0] == '1' ? bring() : run(), "here");
    EXPECT_EQ(silent->fetched, it.fetched);
  }
  EXPECT_EQ(QueltDownloadLedger::Manifest(), "harbour|2|1000\n");

  // Nobody is kept from going on because a list can't be read.
  silent->problem = "the list is torn";
  // Starts at 0 so that the wait below ends on any answer, including the -1 that means the size is
  // unknown.
  int64_t bytes = 0;
  files.MeasureAddressables({"Harbour"}, [&bytes](int64_t lacking, const std::string&) { bytes = lacking; });
  SmallWeb::Until(stage, [&] { return bytes != 0; });
  EXPECT_EQ(bytes, -1);
  EXPECT_EQ(bring(), "here");
  // Asked directly, the loader does report the unreadable list, unlike the call through files just
  // above.
  BundleLoader::Instance->Download(
      {"Harbour"}, {}, [&said] { said = "here"; }, [&said](const std::string& why) { said = why; });
  SmallWeb::Until(stage, [&] { return !said.empty(); });
  EXPECT_EQ(said, "the list is torn");
}
