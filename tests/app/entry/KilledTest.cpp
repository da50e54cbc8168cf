#include <gtest/gtest.h>

#include <csignal>

#include "app/Start.h"
#include "app/files/downloads/CacheIndex.h"
#include "app/files/downloads/CacheSystem.h"
#include "base/data/Files.h"
#include "tests/support/app/SmallWeb.h"

namespace {

// Another program fetches three files, of which the last doesn't come, and is killed. It says where it keeps them.
void FetchUntilKilled(const std::vector<std::string>& links, const std::string& note) {
  Stage stage(StartQuelt);
  CacheSystem& files = *CacheSystem::Instance.Get();
  files.DownloadObject({.links = links});
  SmallWeb::Until(stage, [&] { return files.doesModelExist(links[0]) && files.doesModelExist(links[1]); });
  Files::Write(note, Files::Data());
  Files::Remove(getenv("QUELT_DATA"));
  raise(SIGKILL);
}

}  // namespace

TEST(KilledTest, WhatWasFetchedIsKept) {
  std::mutex gate;
  SmallWeb web([&](const HttpRequest& request) {
    if (request.path == "/slow.txt") std::lock_guard wait(gate);
    return HttpResponse{.type = "text/plain", .body = std::string(1000, 'a')};
  });
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a program of its own, not half a copy of this one
  // That one comes by here too, and takes what this one has set.
  setenv("QUELT_TEST_LINK", web.Link("/").c_str(), 0);
  setenv("QUELT_TEST_NOTE", (Files::Data() + "/killed").c_str(), 0);
  std::string link = getenv("QUELT_TEST_LINK"), note = getenv("QUELT_TEST_NOTE");
  gate.lock();
  EXPECT_EXIT(FetchUntilKilled({link + "a.txt", link + "b.txt", link + "slow.txt"}, note),
              testing::KilledBySignal(SIGKILL), "");
  gate.unlock();
  unsetenv("QUELT_TEST_LINK");
  unsetenv("QUELT_TEST_NOTE");

  std::string folder = Files::Read(note).value_or("nowhere");
  CacheIndex index(folder + "/objects/");
  for (const char* name : {"a.txt", "b.txt"}) EXPECT_EQ(Files::Size(index.FileOf(link + name)), 1000u) << name;
  EXPECT_EQ(index.FileOf(link + "slow.txt"), "");
  Files::Remove(folder);
}
