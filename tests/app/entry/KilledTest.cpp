#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>

#include "app/Start.h"
#include "app/entry/content/CacheSystem.h"
#include "base/Files.h"
#include "tests/support/app/SmallWeb.h"

namespace {

// The program that is killed has the folder and the web of the one that goes on.
struct Shared {
  static constexpr const char *Folder = "QUELT_TEST_FOLDER", *Link = "QUELT_TEST_LINK";
  std::string own = Files::Data();
  explicit Shared(const std::string& link) {
    setenv(Folder, (own + "/killed").c_str(), 0);
    setenv(Link, link.c_str(), 0);
  }
  ~Shared() {
    setenv("QUELT_DATA", own.c_str(), 1);
    unsetenv(Folder);
    unsetenv(Link);
  }
  std::vector<std::string> links = {"a.txt", "b.txt", "slow.txt"};
  void Enter() {
    setenv("QUELT_DATA", getenv(Folder), 1);
    for (std::string& link : links) link = getenv(Link) + link;
  }
  void FetchUntilKilled() {
    std::filesystem::remove(own);
    Enter();
    Stage stage(StartQuelt);
    CacheSystem& files = *CacheSystem::Instance.Get();
    files.DownloadObject({.links = links});
    SmallWeb::Until(stage, [&] { return files.doesModelExist(links[0]) && files.doesModelExist(links[1]); });
    raise(SIGKILL);
  }
};

}  // namespace

TEST(KilledTest, WhatWasFetchedIsKeptAndTheRestComesNextTime) {
  std::mutex gate;
  SmallWeb web([&](const HttpRequest& request) {
    if (request.path == "/slow.txt") std::lock_guard wait(gate);
    return HttpResponse{.type = "text/plain", .body = std::string(1000, 'a')};
  });
  Shared shared(web.Link("/"));
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a program of its own, not half a copy of this one
  gate.lock();
  EXPECT_EXIT(shared.FetchUntilKilled(), testing::KilledBySignal(SIGKILL), "");
  gate.unlock();

  shared.Enter();
  Stage stage(StartQuelt);
  bool done = false;
  CacheSystem::Instance.Get()->DownloadObject({.links = shared.links, .callback = [&] { done = true; }});
  EXPECT_TRUE(SmallWeb::Until(stage, [&] { return done; }));
  EXPECT_EQ(web.Asked("GET /a.txt"), 1);
  EXPECT_EQ(web.Asked("GET /b.txt"), 1);
  EXPECT_TRUE(CacheSystem::Instance.Get()->doesModelExist(shared.links[2]));
}
