/*
 * Takes a scene from its details to the point of joining, with a small web server in place of the
 * backend. Entering asks for the details page by page, asks the user before fetching files, and
 * then joins or returns home. The scene ID chosen in TPSaver decides which answer the server
 * gives, and failures_, failure_ and second_ let a test spoil those answers. The tests also follow
 * details fetched ahead of time, which entering can use and hand on.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/home/entering/LoadingManager.h"
#include "app/home/entering/QueltEntry.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Event.h"
#include "base/Log.h"
#include "tests/support/app/SmallWeb.h"

namespace {

using Quelt::UI::QueltPopup;

class LoadingManagerTest : public testing::Test {
 protected:
  // How many requests for details are still to fail. Each such request takes one off, and below
  // zero it has no further effect.
  std::atomic<int> failures_ = 0;
  std::string failure_ = "sorry";
  SmallWeb web_{[this](const HttpRequest& request) -> HttpResponse {
    if (!request.path.starts_with("/API")) return {.type = "text/plain", .body = std::string(3000, 'a')};
    // Answered before the failures are counted, so that a request from home does not use up one
    // that was meant for the details.
    if (request.path.ends_with("/tps/list")) return {.body = R"({"success":true,"data":[]})"};  // home asks
    // The old value is compared: with 6, six requests see 6 down to 1 and fail, and the seventh
    // sees 0 and is answered.
    if (failures_-- > 0) return {.status = 500, .body = R"({"error":")" + failure_ + "\"}"};
    // Scene 7 has an empty ID and no content. Scene 8 has no ID at all but one character with a
    // file, which is a different thing to the loader.
    if (request.path.ends_with("/7")) return {.body = R"({"success":true,"data":{"idTp":""}})"};
    if (request.path.ends_with("/8")) {
      return {.body = R"({"success":true,"data":{"Characters":[{"File":")" + web_.Link("/guide.txt") + "\"}]}}"};
    }
    // The body is URL-encoded; %22 is a quotation mark and %3A a colon, so this finds page 2.
    // Other scenes get two pages, of which the first announces the next.
    bool second = request.body.find("page%22%3A2") != std::string::npos;
    std::string file = second ? second_ : web_.Link("/one.txt");
    return {.body = R"({"success":true,"data":{"idTp":"4","Documents":[{"Type":"PDF","Fichier":")" +
                    web_.Link("/paper.pdf") + R"("},{"Type":"","Fichier":")" + file +
                    R"("}],"pagination":{"hasNext":)" + (second ? "false" : "true") + "}}}"};
  }};
  // Made from the server's address, so it has to be declared after web_. The server reads it at
  // each request, which lets a test send the second page's file elsewhere.
  std::string second_ = web_.Link("/two.txt");
  Stage stage_{StartQuelt};

  void SetUp() override {
    ApiConnection::Instance->Domain = web_.Link("");
    if (!TPSaver::Instance.Get()) Scenes::Kept().Add("Chosen").Add<TPSaver>();
    TPSaver::Instance->sceneID = 12;
  }
  LoadingManager& Loader() { return *LoadingManager::Instance.Get(); }
  bool Joined() {
    return SmallWeb::Until(stage_,
                           [] { return LoadingManager::Instance.Get() && LoadingManager::Instance->hasJoined; });
  }
  // Counts requests and not loads: a scene with two pages is asked for twice.
  int Asked(const std::string& path) { return web_.Asked("POST /API/v1/scenes/detailsScene/" + path); }
};

}  // namespace

TEST_F(LoadingManagerTest, BringsTheFilesOfAllPagesAndJoins) {
  // Warming and beginning are both doubled, yet only two requests may come of it, one for each
  // page.
  QueltSceneWarmer::Warm(12);
  QueltSceneWarmer::Warm(12);
  QueltEntry::Begin();
  QueltEntry::Begin();
  ASSERT_TRUE(SmallWeb::Until(stage_, [] { return QueltPopup::IsOpen(); }));
  // The question comes before the download, so nothing may have been fetched yet.
  EXPECT_EQ(web_.Asked("GET /one.txt"), 0);
  stage_.Run(0.5);
  stage_.Click("ConfirmButton");
  ASSERT_TRUE(Joined());
  EXPECT_EQ(Asked("12"), 2);
  // Two pages with two documents each. The PDF among them is listed but neither fetched nor asked
  // about.
  EXPECT_EQ(Loader().myTP->Documents.size(), 4u);
  EXPECT_TRUE(CacheSystem::Instance->doesModelExist(web_.Link("/two.txt")));
  EXPECT_EQ(web_.Asked("HEAD /paper.pdf") + web_.Asked("GET /paper.pdf"), 0);
  QueltEntry::Done();
  EXPECT_FALSE(LoadingManager::Instance.Get());
  // The details outlive the loader and are handed over once; a second taker gets nothing.
  EXPECT_EQ(QueltSceneWarmer::TakeHandOff(12)->Documents.size(), 4u);
  EXPECT_FALSE(QueltSceneWarmer::TakeHandOff(12));

  QueltEntry::Begin();  // everything is here: nothing to ask
  ASSERT_TRUE(Joined());
  EXPECT_EQ(web_.Asked("GET /one.txt"), 1);
}

TEST_F(LoadingManagerTest, WhatConsistsOfNothingIsJoinedAtOnce) {
  // One scene was never saved, the other comes back with an empty ID. Neither opens a question, so
  // no button is clicked here.
  for (int id : {TPSaver::NoSavedScene, 7}) {
    TPSaver::Instance->sceneID = id;
    QueltEntry::Begin();
    EXPECT_TRUE(Joined()) << id;
    QueltEntry::Done();
  }
}

TEST_F(LoadingManagerTest, TriesSixTimesMoreThanOnce) {
  TPSaver::Instance->sceneID = 7;
  struct Case {
    int failures;
    bool joins;
  };
  // One try and six more make seven. Six failures leave the last try to succeed; seven use them
  // all up and end in a popup.
  for (const Case& it : {Case{6, true}, Case{7, false}}) {
    failures_ = it.failures;
    QueltEntry::Begin();
    auto joined = [] { return LoadingManager::Instance.Get() && LoadingManager::Instance->hasJoined; };
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return joined() || QueltPopup::IsOpen(); }, 20, 0.1));
    EXPECT_EQ(joined(), it.joins);
    EXPECT_EQ(QueltPopup::IsOpen(), !it.joins);
    QueltEntry::Done();
  }
}

TEST_F(LoadingManagerTest, AnExpiredSignInIsNotTriedAgain) {
  // More failures than there are tries, so only the wording of the error can explain why a single
  // request is made.
  failures_ = 100;
  failure_ = "Invalid or expired token";
  QueltEntry::Begin();
  EXPECT_TRUE(SmallWeb::Until(stage_, [] { return QueltPopup::IsOpen(); }));
  stage_.Run(10);
  EXPECT_EQ(Asked("12"), 1);
}

TEST_F(LoadingManagerTest, OnlyAnEmptyIdMeansThatThereIsNothing) {
  TPSaver::Instance->sceneID = 8;
  QueltEntry::Begin();
  ASSERT_TRUE(SmallWeb::Until(stage_, [] { return QueltPopup::IsOpen(); }));
  stage_.Run(0.5);
  stage_.Click("ConfirmButton");
  ASSERT_TRUE(Joined());
  // The ID is absent and not empty, so the scene counts as having content, and its file is fetched
  // after the question is confirmed.
  EXPECT_EQ(web_.Asked("GET /guide.txt"), 1);
}

// Declined or failed: home says that the files are not here.
TEST_F(LoadingManagerTest, WithoutItsFilesTheWayLeadsHome) {
  // Looks at the popup's message itself, as the question about the download is a popup too.
  auto said = [] {
    auto* popup = Scenes::Find("QueltPopup");
    auto* message = popup ? popup->Find("Message") : nullptr;
    return QueltPopup::IsOpen() && message &&
           message->Get<Label>()->text() == Quelt::UI::QueltLoc::Get("world.error.download");
  };
  std::string errors;
  Own<Object> listener = Make<Object>();
  Log::heard().Listen(&*listener, [&](Log::Level level, std::string_view line) {
    if (level == Log::Level::Error) errors.append(line);
  });
  UserData::Instance->token = "a-token";
  for (const char* answer : {"CancelButton", "ConfirmButton"}) {
    // Looked at as each pass begins, so the second look covers the pass that declined. What the
    // failed download logs is not judged.
    EXPECT_EQ(errors, "");                   // to decline is no error
    second_ = "http://127.0.0.1:1/two.txt";  // nobody listens there
    QueltEntry::Begin();
    ASSERT_TRUE(SmallWeb::Until(stage_, [] { return QueltPopup::IsOpen(); }));
    stage_.Run(0.5);
    stage_.Click(answer);
    EXPECT_TRUE(SmallWeb::Until(stage_, said, 30, 0.1)) << answer;
    EXPECT_EQ(Scenes::Active().name, "HomeScene");
    EXPECT_FALSE(QueltEntry::IsEntering);
    QueltPopup::Close();
  }
}

TEST_F(LoadingManagerTest, WhatStillWaitedDoesNotBeginAtHome) {
  QueltEntry::Begin();
  stage_.Frame();
  CacheSystem& files = *CacheSystem::Instance.Get();
  // These take all the places for parallel downloads, so the next file has to wait its turn. Going
  // home must empty that queue as well.
  for (size_t i = 0; i < CacheSystem::ParallelObjects; ++i)
    files.DownloadObject({.links = {"http://127.0.0.1:1/" + std::to_string(i)}});
  files.DownloadObject({.links = {web_.Link("/later.txt")}});
  Loader().returnHome();
  EXPECT_FALSE(SmallWeb::Until(stage_, [this] { return web_.Asked("GET /later.txt") > 0; }, 1, 0.1));
  EXPECT_FALSE(files.isDownloading);
}

TEST_F(LoadingManagerTest, PrefetchedDetailsGrowOldAndAreFew) {
  for (int id : {1, 2, 3, 4}) {
    QueltSceneWarmer::Warm(id);
    // Two requests mean that both pages have been asked for; the half second then gives the answer
    // time to be taken in.
    SmallWeb::Until(stage_, [&] { return Asked(std::to_string(id)) == 2; });
    stage_.Run(0.5);
  }
  EXPECT_FALSE(QueltSceneWarmer::Take(1));  // the oldest had to go
  // The condition is never true, so this simply waits until the limit runs out.
  SmallWeb::Until(stage_, [] { return false; }, 0.2);
  EXPECT_TRUE(QueltSceneWarmer::Take(2));
  stage_.Run(80);
  // After 80 seconds the details of scene 3 are old enough to be fetched again. Scene 4 was not
  // renewed, and after 12 seconds more it is too old to be taken.
  QueltSceneWarmer::Warm(3);  // somebody may have saved it meanwhile
  EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return Asked("3") > 2; }));
  EXPECT_TRUE(QueltSceneWarmer::Take(3));
  stage_.Run(12);
  EXPECT_FALSE(QueltSceneWarmer::Take(4));
  // What was fetched for one person is not for the next one.
  QueltSceneWarmer::Warm(5);
  // The token changes between warming and taking, and that alone must make the details
  // unavailable.
  UserData::Instance->token = "somebody else";
  EXPECT_FALSE(QueltSceneWarmer::Take(5));
}
