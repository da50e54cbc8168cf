/*
 * Sends letters through the outbox to a small local web and checks which of them arrive, under
 * whose name and how they are gathered. One status decides the answers: with 503 or 413 a letter
 * is turned away, with 200 it is written down. The tests post, change the status and then take
 * what was heard, which empties the list for the next look. A new start carries the outbox folder
 * of a person over into the next run.
 */
#include <gmock/gmock.h>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/backend/client/Outbox.h"
#include "app/backend/session/UserData.h"
#include "base/data/Files.h"
#include "tests/support/app/SmallWeb.h"

using Quelt::Creator::Outbox;
using testing::ElementsAre;

namespace {

// A backend that writes down who told it what, while it can be reached.
struct OutboxTest : testing::Test {
  std::mutex lock;
  std::vector<std::string> heard;  // under the lock
  // The handler of the web reads this while a test changes it, so it is atomic.
  std::atomic<int> status = 503;
  SmallWeb web{[this](const HttpRequest& request) -> HttpResponse {
    if (status == 200 && request.method == "POST") {
      std::lock_guard hold(lock);
      // A header of "Bearer 7" loses seven characters and leaves "7", the path "/API/v1/reading/1"
      // leaves "/reading/1", and the body follows without its "json=".
      heard.push_back(request.Header("authorization").substr(7) + request.path.substr(strlen("/API/v1")) + " " +
                      request.body.substr(strlen("json=")));
    }
    return {.status = status, .body = status == 200 ? R"({"success":true})" : R"({"success":false})"};
  }};
  std::optional<Stage> stage;

  OutboxTest() { Online::Use({web.Link("")}); }
  // Each run has a folder of its own: what the last one left moves there.
  void Start(const std::string& who) {
    std::map<std::string, std::string> left;
    const std::string box = "/outbox/" + who + "/";
    if (stage && Files::Exists(Files::Data() + box)) {
      for (const std::string& name : Files::List(Files::Data() + box))
        left[name] = *Files::Read(Files::Data() + box + name);
    }
    // The letters had to be read before this, and they are written back before anybody signs in.
    stage.reset();
    stage.emplace(StartQuelt);
    for (const auto& [name, content] : left) Files::Write(Files::Data() + box + name, content);
    SignIn(who);
  }
  static void SignIn(const std::string& who) {
    UserData::Instance->ClearData();
    UserData::Instance->id = UserData::Instance->token = who;
  }
  std::vector<std::string> Heard(size_t count) {
    SmallWeb::Until(
        *stage,
        [&] {
          std::lock_guard hold(lock);
          return heard.size() >= count;
        },
        5, 0.5);
    // Runs on for a second, so that a letter too many shows up in the list as well.
    stage->Run(1);
    std::lock_guard hold(lock);
    return std::exchange(heard, {});
  }
};

TEST_F(OutboxTest, KeepsWhatOnePersonSaysThroughTheNextPersonAndARestart) {
  Start("7");
  Outbox::Post("reading/1", {{"page", 3}});
  for (int i = 1; i < 3; ++i) Outbox::Add("events/1", "events", i);
  // Waits until both were tried and refused; otherwise nothing would show that a refusal with 503
  // keeps them.
  ASSERT_TRUE(SmallWeb::Until(
      *stage, [&] { return web.Asked("POST /API/v1/reading/1") && web.Asked("POST /API/v1/events/1"); }));
  SignIn("8");
  Outbox::Post("reading/1", {{"page", 9}});
  status = 200;
  EXPECT_THAT(Heard(1), ElementsAre("8/reading/1 %7B%22page%22%3A9%7D"));

  Start("7");
  EXPECT_THAT(Heard(2), testing::UnorderedElementsAre("7/reading/1 %7B%22page%22%3A3%7D",
                                                      "7/events/1 %7B%22events%22%3A%5B1%2C2%5D%7D"));
}

TEST_F(OutboxTest, GathersWhatComesInAListAndDropsWhatIsRefused) {
  Start("7");
  status = 413;
  Outbox::Add("events/1", "events", "too much");
  stage->Run(0.5);
  ASSERT_TRUE(SmallWeb::Until(*stage, [&] { return web.Asked("POST /API/v1/events/1") == 1; }));
  stage->Run(1);
  status = 200;
  for (int i = 0; i < 3; ++i) Outbox::Add("events/1", "events", i);
  EXPECT_THAT(Heard(1), ElementsAre("7/events/1 %7B%22events%22%3A%5B0%2C1%2C2%5D%7D"));
}

TEST_F(OutboxTest, FindsOutWhereALetterGoesOnceThatIsKnown) {
  static PerRun<std::string> id;
  struct Search {
    static Task<std::optional<std::string>> Room(std::string what) {
      if (id->empty()) co_return std::nullopt;
      co_return what + *id;
    }
  };
  Start("7");
  status = 200;
  Outbox::Find("room", &Search::Room);
  Outbox::Post("say/{room:blue}", 1);
  // Room has no id yet, so the letter waits.
  EXPECT_THAT(Heard(1), ElementsAre());
  id = "5";
  EXPECT_THAT(Heard(1), ElementsAre("7/say/blue5 1"));
}

}  // namespace
