/*
 * Checks how a ticket for the rooms is fetched, reused, asked for again and given up. Give lays
 * out the answers of a small web server, QueltPhotonAuth::Connect sets things going, and the tests
 * look at the number of requests, the ticket shown to the rooms or the popup. The server and the
 * test share the queue of answers, which a lock guards. QueltPhotonAuth holds on to a ticket
 * between connections, so a test calls Forget where it has to begin without one.
 */
#include <gtest/gtest.h>

#include <deque>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "base/data/Json.h"
#include "base/words/Dates.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/SmallWeb.h"

using namespace std::chrono_literals;

namespace {

// A backend that gives tickets as the test says, to rooms that are closed.
struct TicketsTest : testing::Test {
  struct Backend {
    Backend() { Online::Use({web.Link("")}); }
    HttpResponse Answer(const HttpRequest& request) {
      // Other requests get their 404 without using up an answer.
      if (!request.path.ends_with("/ticket")) return {.status = 404};
      std::lock_guard hold(lock);
      last = request;
      // Needs at least one answer in the queue, so Give comes before anything that asks for a
      // ticket.
      HttpResponse answer = answers.front();
      if (answers.size() > 1) answers.pop_front();
      return answer;
    }
    std::mutex lock;
    std::deque<HttpResponse> answers;  // the last one for good
    HttpRequest last;
    // Stands last, so the lock and the queue exist before the first request and outlive the server
    // at the end.
    SmallWeb web{[this](const HttpRequest& request) { return Answer(request); }};
  } backend;
  Stage stage{StartQuelt};

  TicketsTest() {
    UserData& user = *UserData::Instance.Get();
    // Set directly, so the tests have somebody signed in without any sign-in screen.
    user.id = "7";
    user.token = "signed in";
  }
  void Give(std::deque<HttpResponse> answers) {
    std::lock_guard hold(backend.lock);
    backend.answers = std::move(answers);
  }
  static HttpResponse Ticket(const Json& answer) { return {.body = answer.dump()}; }
  int Asked() { return backend.web.Asked("POST /API/v1/photon/ticket"); }
  bool Until(const std::function<bool()>& holds) { return SmallWeb::Until(stage, holds); }
  // Until the rooms have turned it down; answers the ticket that was shown to them.
  std::string Connect() {
    RoomClient& client = Multiplayer::Client();
    bool ended = false;
    // The listener is tied to this object, which goes at the end of the call, as does the local
    // variable that the listener writes to.
    Own<Object> ear = Make<Object>();
    client.Disconnected.Listen(ear.Get(), [&](Cause) { ended = true; });
    QueltPhotonAuth::Connect();
    EXPECT_TRUE(Until([&] { return ended; }));
    const std::string* ticket = client.identity().Get<std::string>("ticket");
    return ticket ? *ticket : "";
  }
};

TEST_F(TicketsTest, ATicketServesForAsLongAsItIsGood) {
  auto in = [](auto time) { return Dates::Utc(Dates::Now() + time); };
  struct Case {
    const char* what;
    Json answer;
    int asked;  // for two connections
    // Who connects the second time; unless a case says otherwise, the same person.
    const char* second = "7";
  };
  // Two connections for each case. With 61 minutes left the ticket serves both, so one request is
  // enough; with 59 it is fetched anew, which makes two. An end that is missing or can't be read
  // doesn't count against the ticket, but another person, "8", never gets the one fetched for "7".
  for (const Case& one : {Case{"for an hour and a minute", {{"ticket", "a"}, {"expiresAt", in(61min)}}, 1},
                          {"nearly over", {{"ticket", "a"}, {"expiresAt", in(59min)}}, 2},
                          {"without an end", {{"ticket", "a"}}, 1},
                          {"with an end that makes no sense", {{"ticket", "a"}, {"expiresAt", "soon"}}, 1},
                          {"in an envelope", {{"data", {{"ticket", "a"}, {"expiresAt", in(59min)}}}}, 2},
                          {"somebody else's", {{"ticket", "a"}, {"expiresAt", in(61min)}}, 2, "8"}}) {
    SCOPED_TRACE(one.what);
    QueltPhotonAuth::Forget();
    Give({Ticket(one.answer)});
    // The server counts through the whole test, so each case looks at the difference.
    int before = Asked();
    for (const char* person : {"7", one.second}) {
      UserData::Instance->id = person;
      EXPECT_EQ(Connect(), "a");
    }
    EXPECT_EQ(Asked() - before, one.asked);
  }
  EXPECT_EQ(backend.last.Header("authorization"), "Bearer signed in");
  EXPECT_EQ(backend.last.body, R"({"platform":"windows"})");
}

TEST_F(TicketsTest, TheBackendIsAskedThreeTimesAndNotWithoutAPause) {
  const HttpResponse broken{.status = 500, .body = R"({"error":"Something broke"})"}, empty = Ticket(Json::object());
  Give({broken, Ticket({{"ticket", "b"}})});
  double begun = Clock::RealTime();
  EXPECT_EQ(Connect(), "b");
  // One failed answer stands between begun and the ticket, and the pause after it takes at least
  // two seconds.
  EXPECT_GE(Clock::RealTime() - begun, 2);
  EXPECT_EQ(Asked(), 2);

  // People can have it tried once more.
  QueltPhotonAuth::Forget();
  // An answer without a ticket counts as a failure just like a 500. Three failures in a row use up
  // the tries and the popup opens; with the two requests from before, that makes five.
  Give({broken, empty, broken});
  QueltPhotonAuth::Connect();
  ASSERT_TRUE(Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  EXPECT_EQ(Asked(), 5);
  // Laid out before the click, because confirming asks for a ticket again at once.
  Give({Ticket({{"ticket", "c"}})});
  stage.Run(0.5);
  stage.Click("ConfirmButton");
  EXPECT_TRUE(Until([&] {
    return Multiplayer::Client().identity().Get<std::string>("ticket") &&
           *Multiplayer::Client().identity().Get<std::string>("ticket") == "c";
  }));
}

// Refused once, one comes with a new ticket. Where tickets aren't known at all, that wouldn't help.
TEST_F(TicketsTest, WhatTheRoomsAnswerIsShownUnlessItIsACode) {
  struct Case {
    const char* answer;
    int refusals;
    bool shown;
  };
  // The first answer opens the popup after a single refusal. The other two are refused once in
  // silence and shown at the second refusal, where "Not today, please" is quoted in brackets and
  // "Error_17" isn't.
  for (const Case& one : {Case{"Authentication: NONE CONFIGURED here", 1, true},
                          {"Not today, please", 2, true},
                          {"Error_17", 2, false}}) {
    SCOPED_TRACE(one.answer);
    Give({Ticket({{"ticket", "a"}})});
    Connect();
    for (int i = 1; i <= one.refusals; ++i) {
      EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
      Multiplayer::Client().Refused(one.answer);
    }
    ASSERT_TRUE(Quelt::UI::QueltPopup::IsOpen());
    std::string said = stage.Find("QueltPopup/Blocker/Panel/Message").Get<Label>()->text();
    EXPECT_EQ(said.ends_with("\n(" + std::string(one.answer) + ")"), one.shown) << said;
    stage.Run(0.5);
    stage.Click("CancelButton");
    stage.Run(0.5);
  }
}

TEST_F(TicketsTest, WhoSignsOutMeanwhileIsLeftAlone) {
  // The third answer would be a good ticket. It must never be asked for, since the person signs
  // out after the second request.
  Give({{.status = 500}, {.status = 500}, Ticket({{"ticket", "late"}})});
  QueltPhotonAuth::Connect();
  ASSERT_TRUE(Until([&] { return Asked() == 2; }));
  UserData::Instance->ClearData();
  QueltPhotonAuth::Forget();
  // The answer to the second is still on its way: real time goes on as well.
  Until([end = Clock::RealTime() + 10] { return Clock::RealTime() > end; });
  EXPECT_EQ(Asked(), 2);
  EXPECT_EQ(Multiplayer::Client().state(), RoomClient::State::Idle);
  EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());

  // Somebody else signs in while an old answer is on its way.
  UserData::Instance->id = "8";
  UserData::Instance->token = "somebody else";
  Give({Ticket({{"ticket", "old"}})});
  QueltPhotonAuth::Connect();
  // No frame has run since Connect, so "old" can only come in after it has been forgotten. The
  // next connection must show "new".
  QueltPhotonAuth::Forget();
  Give({Ticket({{"ticket", "new"}})});
  EXPECT_EQ(Connect(), "new");
}

}  // namespace
