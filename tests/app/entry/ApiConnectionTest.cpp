/*
 * Checks what the backend client makes of well, broken, slow and refusing servers: the words its
 * callers get, the signal for an expired sign-in and the lines in the log. Requests start as tasks
 * through QueltCreatorApi or Login, and Await runs the stage until one is done. Some tests set a
 * mood on MoodyService; those that need exact replies start a SmallWeb and point api.Domain at it.
 * The Listener gathers log lines and counts signals, for effects that an answer alone doesn't
 * show.
 */
#include <gtest/gtest.h>
#include <netinet/in.h>

#include "app/Start.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/Login.h"
#include "app/backend/records/Replies.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"
#include "base/data/Files.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

namespace {

using Quelt::Creator::ApiRequest;

// Both subscriptions are made in the name of this object. Log lines are joined with line breaks
// into one string, so a test can search all of it at once or compare it whole.
struct Listener : Object {
  int expired = 0;
  std::string log;
  Listener() {
    ApiConnection::LoginExpired->Listen(this, [this] { ++expired; });
    Log::heard().Listen(this, [this](Log::Level, std::string_view line) { log.append(line).append("\n"); });
  }
};

// Members are built in the order they stand in. The api reference is taken from
// ApiConnection::Instance, so it has to come after the stage, which is made with StartQuelt.
struct ApiConnectionTest : testing::Test {
  MoodyService service;
  Stage stage{StartQuelt};
  Own<Listener> listener = Make<Listener>();
  ApiConnection& api = *ApiConnection::Instance.Get();

  // A task that doesn't finish in time is noted as a failure, but its result is still asked for,
  // as EXPECT_TRUE doesn't return.
  template <class T>
  T Await(Task<T> task) {
    EXPECT_TRUE(SmallWeb::Until(stage, [&] { return task.Done(); }));
    return task.Result();
  }
  User Person(const std::string& name) {
    User user;
    user.Username = name;
    user.Password = "secret of " + name;
    return user;
  }
};

}  // namespace

// What each fault on the way looks like to those who asked, and that the next try is none the worse for it.
TEST_F(ApiConnectionTest, FaultsBecomeWordsAndTheNextTryWorks) {
  service.AddPerson("lena");
  struct Case {
    MoodyService::Mood mood;
    const char *get, *post, *login;
    bool offline = false;
  };
  const char* unreadable = "Failed to parse data ";
  // The texts are beginnings, compared with starts_with. An empty login text means that the
  // sign-in gives no words of its own for a reply it can't read.
  for (const Case& one : {Case{MoodyService::Broken, "Something broke", "Something broke", "500 Internal Server Error"},
                          {MoodyService::Page, "502 Bad Gateway", "502 Bad Gateway", "502 Bad Gateway"},
                          {MoodyService::Portal, unreadable, unreadable, ""},
                          {MoodyService::Half, unreadable, unreadable, ""},
                          {MoodyService::Dropped, "network error", "network error", "network error", true},
                          {MoodyService::Silent, "timed out", "timed out", "timed out", true}}) {
    SCOPED_TRACE(one.get);
    service.When("/", one.mood);
    // The limit of one second keeps the silent server from holding up the test.
    Reading<Message> got = Await(QueltCreatorApi::Get<Message>("/tps/update", 1));
    Reading<Message> posted = Await(QueltCreatorApi::Post<Message>("/users/refreshTokenLogin", User{}, 1));
    EXPECT_FALSE(got);
    EXPECT_FALSE(posted);
    EXPECT_TRUE(got.why.starts_with(one.get)) << got.why;
    EXPECT_TRUE(posted.why.starts_with(one.post)) << posted.why;
    EXPECT_EQ(ApiConnection::LooksOffline(got.why), one.offline);
    if (one.mood != MoodyService::Silent) {  // it would wait for 20 seconds
      Login login = Await(Login::Ask("/users/connect", Person("lena")));
      // Neither a user nor a refusal: a fault on the way mustn't look as if the backend had turned
      // the person down.
      EXPECT_FALSE(login.user || login.refused);
      // Every string starts with an empty one, so the second half is needed. For an empty expected
      // text, !*one.login is true and the error must be empty too; for any other it must hold
      // something.
      EXPECT_TRUE(login.error.error.starts_with(one.login) && login.error.error.empty() == !*one.login)
          << login.error.error;
    }
    service.When("/", MoodyService::Well);
    EXPECT_TRUE(Await(QueltCreatorApi::Get<Message>("/tps/update")));
    EXPECT_TRUE(Await(Login::Ask("/users/connect", Person("lena"))).user);
  }
  // Now no server is there at all, unlike the moods above, where one still takes the request. This
  // has to count as offline as well.
  service.Leave();
  Reading<Message> gone = Await(QueltCreatorApi::Get<Message>("/tps/update"));
  EXPECT_TRUE(!gone && ApiConnection::LooksOffline(gone.why)) << gone.why;
  service.Return();
  EXPECT_TRUE(Await(QueltCreatorApi::Get<Message>("/tps/update")));
  // A good status without a body is a success, not a reply that failed to parse.
  service.When("/", MoodyService::Empty);
  EXPECT_TRUE(Await(QueltCreatorApi::Get<Message>("/tps/update")));
}

// Where the backend answers with a record, its own words count; each form of request reads them in its way.
TEST_F(ApiConnectionTest, ARefusalIsReadByTheRulesOfItsForm) {
  struct Case {
    std::string body;
    const char *get, *post;
  };
  // An error text is used by both forms. Without one, Get gives no words and Post hands on the raw
  // body; if the field isn't text, Get has a fixed phrase. A body that isn't a record leaves both
  // with the status line.
  static const Case cases[] = {{R"({"error":"It is full"})", "It is full", "It is full"},
                               {R"({"reason":"full"})", "", R"({"reason":"full"})"},
                               {R"({"error":[5]})", "Failed to get result", R"({"error":[5]})"},
                               {R"(["error"])", "400 Bad Request", "400 Bad Request"}};
  SmallWeb web([](const HttpRequest& request) -> HttpResponse {
    // The last character of the path picks the case: "/2" gives '2' - '0' = 2. That holds for up
    // to ten cases. The array is static, so the lambda can use it without a capture.
    return {.status = 400, .body = cases[request.path.back() - '0'].body};
  });
  api.Domain = web.Link("");
  for (const Case& one : cases) {
    std::string route = "/" + std::to_string(&one - cases);
    EXPECT_EQ(Await(QueltCreatorApi::Get<Message>(route)).why, one.get) << one.body;
    EXPECT_EQ(Await(QueltCreatorApi::Post<Message>(route, Message{})).why, one.post) << one.body;
  }
  // Get returned no words for this case, so the log is the place where the reason can still be
  // found.
  EXPECT_NE(listener->log.find("/1 failed: HTTP 400 — <no error field> | body: {\"reason\":\"full\"}"),
            std::string::npos);
}

// A server that answers with what it was sent.
TEST_F(ApiConnectionTest, EachFormGoesOutAsItIsMeant) {
  SmallWeb web([](const HttpRequest& request) -> HttpResponse {
    // Compared by its end, because the path arrives with a prefix such as /API/v1 before the
    // route.
    if (request.path.ends_with("/no")) return {.status = 401, .body = R"({"error":"Invalid or expired token"})"};
    std::string sent = request.method + " " + request.path;
    // The parts are joined with bars, so a missing header shows as nothing between two of them:
    // the GET below has no content type and gives "||".
    for (const char* header : {"content-type", "accept", "authorization"}) sent += "|" + request.Header(header);
    sent += "|" + request.body;
    return {.body = WriteJson({{"message", sent}})};
  });
  api.Domain = web.Link("");
  UserData::Instance->token = "key";
  const Message hello{"hi"};
  const auto ask = [&](ApiRequest request) {
    return Await(QueltCreatorApi::As<Message>(QueltCreatorApi::Ask(std::move(request))));
  };
  EXPECT_EQ(Await(QueltCreatorApi::Get<Message>("/a"))->message, "GET /API/v1/a||application/json|Bearer key|");
  EXPECT_EQ(Await(QueltCreatorApi::Post<Message>("/a", hello))->message,
            "POST /API/v1/a|application/x-www-form-urlencoded|application/json|Bearer key|"
            "json=%7B%22message%22%3A%22hi%22%7D");
  // An empty token given with the request wins over the one in UserData, so no authorization
  // header goes out.
  EXPECT_EQ(ask({.method = "PUT", .route = "/a", .json = "{}", .token = "", .accept = "*/*"})->message,
            "PUT /API/v1/a|application/json|*/*||{}");

  // Another server's word about the sign-in is none of the backend's.
  EXPECT_EQ(ask({.route = "/no", .base = web.Link("/next")}).why, "Invalid or expired token");
  // The words are the same in both requests. Only the base differs, and only the refusal that
  // comes from api.Domain may raise the signal.
  EXPECT_EQ(listener->expired, 0);
  EXPECT_EQ(Await(QueltCreatorApi::Post<Message>("/no", hello)).why, "Invalid or expired token");
  EXPECT_EQ(listener->expired, 1);
}

// A limit of 0 doesn't mean waiting for ever or giving up at once: it becomes 20 seconds, while 1
// is taken as it is. Web::Pace is static and would carry over to other tests, so it is set to 1
// again.
TEST_F(ApiConnectionTest, PatienceIsNeverNone) {
  service.When("/", MoodyService::Silent);
  Web::Pace = 200;
  Await(QueltCreatorApi::Get<Message>("/get", 0));
  Await(QueltCreatorApi::Post<Message>("/short", Message{}, 1));
  Web::Pace = 1;
  for (const char* line : {"/get timed out after 20s", "/short timed out after 1s"}) {
    EXPECT_NE(listener->log.find(line), std::string::npos) << line;
  }
}

// Minutes pass by the clock of the frames.
TEST_F(ApiConnectionTest, AnUploadEndsWhenNothingMovesAnyMore) {
  // The progress callback writes into the caller's variable, which therefore has to live until the
  // upload is over.
  auto upload = [&](size_t size, float& sent) {
    return QueltCreatorApi::As<Message>(
        QueltCreatorApi::Upload({.route = "/modele3ds/add",
                                 .parts = {{"file", std::string(size, 'g'), "chair.glb", "model/gltf-binary"}},
                                 .progress = Action<float>([&](float share) { sent = share; })}));
  };
  service.When("/modele3ds", MoodyService::Silent);
  float sent = 0;
  auto answer = upload(1000, sent);
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return sent == 1; }));
  // All is sent and only the answer is missing, for which 300 seconds are allowed. After 290 the
  // upload must still wait; 20 more make 310 and end it.
  stage.Frame(290);
  EXPECT_FALSE(SmallWeb::Until(stage, [&] { return answer.Done(); }, 0.05));
  stage.Frame(20);
  EXPECT_EQ(Await(answer).why, "aborted");
  EXPECT_NE(listener->log.find("nothing moved for 300s"), std::string::npos);

  // While there is still something to send, sooner. This one takes nothing.
  int closed = socket(AF_INET, SOCK_STREAM, 0);
  // No port is named, so the system picks a free one, and getsockname tells which. Connections are
  // never accepted, so nobody reads what is sent.
  sockaddr_in place{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof place;
  ASSERT_EQ(bind(closed, reinterpret_cast<sockaddr*>(&place), size) | listen(closed, 1) |
                getsockname(closed, reinterpret_cast<sockaddr*>(&place), &size),
            0);
  api.Domain = "http://127.0.0.1:" + std::to_string(ntohs(place.sin_port));
  // 8 << 20 is 8 MiB, enough that the upload can't all vanish into the buffers of a connection
  // nobody reads.
  answer = upload(8 << 20, sent);
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return answer.Done(); }, 10, 50));
  close(closed);
  // The variable still held 1 from the first upload, so this also shows that the second one
  // reported its own share.
  EXPECT_LT(sent, 1);
  EXPECT_NE(listener->log.find("nothing moved for 120s"), std::string::npos);
}

// Here refused is set, unlike after a fault on the way, and the complaints come field by field.
// The password was acceptable, so its field stays empty.
TEST_F(ApiConnectionTest, ARefusedFormSaysWhichFields) {
  User nobody = Person("no");
  Login answer = Await(Login::Ask("/users/register", nobody));
  EXPECT_TRUE(!answer.user && answer.refused);
  EXPECT_FALSE(answer.error.Username.empty());
  EXPECT_FALSE(answer.error.Email.empty());
  EXPECT_TRUE(answer.error.Password.empty());
}

TEST_F(ApiConnectionTest, AnExpiredSignInIsToldOnceForEachToken) {
  service.When("/scenes", MoodyService::Expired);
  struct Case {
    const char* token;
    int told;
  };
  // Without a token there is no sign-in to expire, so nothing is told. The second "first" adds
  // nothing to the count, and a new token is told again.
  for (const Case& one : {Case{"", 0}, {"first", 1}, {"first", 1}, {"second", 2}}) {
    UserData::Instance->token = one.token;
    Reading<Message> answer = Await(QueltCreatorApi::Post<Message>("/scenes/getAll", Message{}));
    EXPECT_EQ(answer.why, "Invalid or expired token");
    EXPECT_EQ(listener->expired, one.told) << one.token;
    EXPECT_EQ(ApiConnection::LoginRefused(), one.told > 0);
  }
  // The words and a new token aren't enough: with status 403 the count stays at 2.
  ApiConnection::NoteRefusal(403, "Invalid or expired token", "third");
  EXPECT_EQ(listener->expired, 2);
}

TEST_F(ApiConnectionTest, SecretsStayOutOfTheLog) {
  service.AddPerson("lena");
  api.debugMode = true;
  User user = *Await(Login::Ask("/users/connect", Person("lena"))).user;
  User again;
  again.refreshToken = user.refreshToken;
  Reading<User> renewed = Await(QueltCreatorApi::As<User>(Login::Send("/users/refreshTokenLogin", again)));
  UserData::Instance->token = *renewed->token;
  Await(QueltCreatorApi::Post<Json>("/tps/checkPassword", Json{{"password", "the space's own"}}));
  // A reply cut in half can't be parsed and takes the path for faults, which mustn't write out the
  // tokens or the password either.
  service.When("/users", MoodyService::Half);
  Await(Login::Ask("/users/connect", Person("lena")));
  Await(QueltCreatorApi::Get<Message>("/avatars/me"));
  // Shows that requests do reach the log; otherwise an empty log would pass all the checks below.
  EXPECT_NE(listener->log.find("/avatars/me"), std::string::npos);
  for (const std::string& secret : {std::string("secret of lena"), std::string("the space's own"), *user.token,
                                    *user.refreshToken, *renewed->token, *renewed->refreshToken}) {
    EXPECT_EQ(listener->log.find(secret), std::string::npos) << listener->log;
  }
}

TEST_F(ApiConnectionTest, WhatIsSaidForDebuggingIsCut) {
  api.DebugMessage("nobody asked");
  api.debugMode = true;
  api.DebugMessage(std::string(2000, 'x'));
  // The whole log is compared, so the message sent before debugMode was on must have left nothing.
  // Of 2000 characters 1500 stay, followed by the full length.
  EXPECT_EQ(listener->log, "[API_CONNECTION] : " + std::string(1500, 'x') + "… (2000 chars)\n");
}

TEST_F(ApiConnectionTest, FilesFollowTheRecordAndTellHowFarTheyAre) {
  const std::string path = Files::Temporary() + "/chair.glb";  // read while it is sent
  Files::Write(path, std::string(300000, 'g'));
  bool told = false;
  UserData::Instance->token = "token";
  Await(QueltCreatorApi::Upload({.route = "/modele3ds/add",
                                 .parts = {{"json", "a chair", "", ""},
                                           {"file", "", "chair.glb", "model/gltf-binary", path},
                                           {"image", "picture", "chair.png", "image/png"}},
                                 .progress = Action<float>([&](float) { told = true; })}));
  EXPECT_TRUE(told);
  HttpRequest sent = service.Last("/modele3ds/add");
  EXPECT_EQ(sent.Header("authorization"), "Bearer token");
  const std::string_view body = sent.Content();
  size_t record = body.find("a chair"), model = body.find("chair.glb"), picture = body.find("chair.png");
  // A text that isn't found gives npos, the largest size_t. With the order rising and the last one
  // not npos, all three must have been found.
  EXPECT_TRUE(record < model && model < picture && picture != std::string::npos);

  // Without a file it is a plain form.
  Await(QueltCreatorApi::Upload({.route = "/tps/Edit", .parts = {{"json", "\"\"", "", ""}}}));
  EXPECT_EQ(service.Last("/tps/Edit").body, "json=%22%22");
}

// Upper and lower case make no difference. A 401 counts at the start or after "HTTP", but not
// wherever it turns up: "Error 401" is no expired sign-in.
TEST(ApiConnectionWords, TellOfflineAndExpired) {
  for (const char* expired :
       {"401", "401 Unauthorized", "HTTP 401 UNAUTHORIZED", "{\"error\":\"invalid or expired TOKEN\"}"}) {
    EXPECT_TRUE(ApiConnection::LooksExpired(expired)) << expired;
  }
  for (const char* other : {"", "Error 401", "403 Forbidden"})
    EXPECT_FALSE(ApiConnection::LooksExpired(other)) << other;
}
