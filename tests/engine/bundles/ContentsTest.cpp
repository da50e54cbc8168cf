/*
 * Checks how Contents finds, loads and downloads things by key or label. One test uses what is
 * registered in the program, where everything is done at once. The other adds a catalogue that
 * plays a server and hands out bundles in halves, so that the test can stop a download at an exact
 * byte.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/bundles/Contents.h"
#include "engine/bundles/LocalCatalogue.h"
#include "engine/bundles/Resources.h"
#include "tests/support/engine/Stage.h"

namespace {

struct Theme final : Object {};

// Plays a server: every bundle of 100 bytes comes in two halves, each when the test says so.
struct Elsewhere final : Catalogue {
  std::map<std::string, std::vector<std::string>, std::less<>> bundlesOf{{"cave", {"rocks", "cave"}},
                                                                         {"hill", {"rocks", "hill"}}};
  std::set<std::string> here;
  TaskSource<> half;

  bool Has(std::string_view key) const override { return bundlesOf.find(key) != bundlesOf.end(); }
  std::vector<std::string> Labelled(std::string_view label) const override {
    return label == "land" ? std::vector<std::string>{"cave", "hill"} : std::vector<std::string>();
  }
  // Needs a key that Has knows, since the entry found is used without a check.
  std::vector<Bundle> Missing(std::string_view key) const override {
    std::vector<Bundle> missing;
    for (const std::string& name : bundlesOf.find(key)->second) {
      if (!here.contains(name)) missing.push_back({name, "", 100});
    }
    return missing;
  }
  Task<> Download(Bundle bundle, Action<int64_t> came, Cancel cancel) override {
    for (int i = 0; i < 2; ++i) {
      // Taken anew in each round, because Send puts a fresh source in place for every half. A
      // cancelled wait leaves the loop, so the bundle is not noted as here.
      Task<> next = half.task();
      co_await next.Until(cancel);
      came(50);
    }
    here.insert(bundle.name);
  }
  Task<Own<Object>> Load(std::string key, const std::type_info*) override {
    // Thrown inside a coroutine, so it ends up in the task and not with the caller.
    if (!Missing(key).empty()) throw std::runtime_error(key + " isn't here");
    co_return Make<Theme>();
  }
  void Send(int halves) {
    // The fresh source must be in place before the old one completes: a download that wakes up at
    // once asks half for its next task and would otherwise get the finished one.
    for (int i = 0; i < halves; ++i) std::exchange(half, TaskSource<>()).Complete();
  }
};

}  // namespace

TEST(Contents, FindWhatComesWithTheProgram) {
  Stage stage;
  Templates::Add("NPC/Guard", [](Node& node) { node.AddChild("Hat"); });
  Resources::Add("Looks/Sand", [] { return Own<Object>(new Theme); });
  LocalCatalogue::Label("Looks", "Looks/Sand");
  auto guard = Contents::Load<Node>("NPC/Guard");
  ASSERT_TRUE(guard->Done() && guard->Get<Node>());
  EXPECT_TRUE(guard->Get<Node>()->Copy().Child("Hat"));
  EXPECT_TRUE(Contents::Load<Theme>("Looks/Sand")->Get<Theme>());
  EXPECT_EQ(Contents::Labelled("Looks"), std::vector<std::string>{"Looks/Sand"});
  EXPECT_TRUE(Contents::Has("Looks") && Contents::Has("Looks/Sand"));
  EXPECT_EQ(Contents::BytesToDownload({"NPC/Guard", "Looks/Sand"}), 0);
  EXPECT_TRUE(Contents::Download({"NPC/Guard"})->Done());
  auto missing = Contents::Load<Theme>("Looks/Moon");
  EXPECT_TRUE(missing->Done());
  EXPECT_EQ(missing->problem, "there is no such content");
  EXPECT_FALSE(Contents::Load<Theme>("NPC/Guard")->problem.empty());
}

TEST(Contents, ComeFromElsewhereInBundles) {
  Stage stage;
  auto elsewhere = Make<Elsewhere>();
  Contents::Add(elsewhere);
  EXPECT_TRUE(Contents::Has("land"));
  EXPECT_EQ(Contents::Load<Theme>("cave")->problem, "cave isn't here");
  EXPECT_EQ(Contents::BytesToDownload({"cave", "hill", "nowhere"}), 300) << "what both need counts once";
  auto download = Contents::Download(Contents::Labelled("land"));
  EXPECT_EQ(download->total, 300);
  // Bundles come one after the other, so three halves are one whole bundle and half of the second.
  elsewhere->Send(3);
  EXPECT_EQ(download->bytes, 150);
  download->Stop();
  EXPECT_TRUE(download->Done());
  EXPECT_FALSE(download->problem.empty());
  // Of three bundles only the finished one is kept. The half that came of the second doesn't
  // count, so 200 remain.
  EXPECT_EQ(Contents::BytesToDownload({"cave", "hill"}), 200) << "what came stays";
  download = Contents::Download({"cave"});
  // Two halves are enough, as "rocks" has already come and only the "cave" bundle is missing.
  elsewhere->Send(2);
  EXPECT_TRUE(download->Done());
  EXPECT_EQ(download->problem, "");
  EXPECT_TRUE(Contents::Load<Theme>("cave")->Get<Theme>());
  Contents::Remove(*elsewhere);
  EXPECT_FALSE(Contents::Has("cave"));
}
