#include "app/entry/backend/ApiConnection.h"

#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/entry/session/UserData.h"
#include "base/Log.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

namespace {

struct Listener : Object {
  int expired = 0;
  std::string log;
  Listener() {
    ApiConnection::LoginExpired->Listen(this, [this] { ++expired; });
    Log::heard().Listen(this, [this](Log::Level, std::string_view line) { log.append(line).append("\n"); });
  }
};

struct ApiConnectionTest : testing::Test {
  MoodyService service;
  Stage stage{StartQuelt};
  Own<Listener> listener = Make<Listener>();
  ApiConnection& api = *ApiConnection::Instance->Get();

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
  for (const Case& one : {Case{MoodyService::Broken, "Something broke", "Something broke", "500 Internal Server Error"},
                          {MoodyService::Page, "502 Bad Gateway", "502 Bad Gateway", "502 Bad Gateway"},
                          {MoodyService::Portal, unreadable, unreadable, ""},
                          {MoodyService::Half, unreadable, unreadable, ""},
                          {MoodyService::Dropped, "network error", "network error", "network error", true},
                          {MoodyService::Silent, "timed out", "timed out", "timed out", true}}) {
    SCOPED_TRACE(one.get);
    service.When("/", one.mood);
    Reading<Message> got = Await(api.ApiGet<Message>("/tps/update", "", 1));
    Reading<Message> posted = Await(api.ApiPostFormData<Message>("/users/refreshTokenLogin", User{}, "", 0.2));
    EXPECT_FALSE(got);
    EXPECT_FALSE(posted);
    EXPECT_TRUE(got.why.starts_with(one.get)) << got.why;
    EXPECT_TRUE(posted.why.starts_with(one.post)) << posted.why;
    EXPECT_EQ(ApiConnection::LooksOffline(got.why), one.offline);
    if (one.mood != MoodyService::Silent) {  // it would wait for 20 seconds
      ApiConnection::Login login = Await(api.ApiPostLogin("/users/connect", Person("lena")));
      EXPECT_FALSE(login.user || login.refused);
      EXPECT_TRUE(login.error.error.starts_with(one.login) && login.error.error.empty() == !*one.login) << login.error.error;
    }
    service.When("/", MoodyService::Well);
    EXPECT_TRUE(Await(api.ApiGet<Message>("/tps/update")));
    EXPECT_TRUE(Await(api.ApiPostLogin("/users/connect", Person("lena"))).user);
  }
  service.Leave();
  Reading<Message> gone = Await(api.ApiGet<Message>("/tps/update"));
  EXPECT_TRUE(!gone && ApiConnection::LooksOffline(gone.why)) << gone.why;
  service.Return();
  EXPECT_TRUE(Await(api.ApiGet<Message>("/tps/update")));
  service.When("/", MoodyService::Empty);
  EXPECT_TRUE(Await(api.ApiGet<Message>("/tps/update")));
}

TEST_F(ApiConnectionTest, ARefusedFormSaysWhichFields) {
  User nobody = Person("no");
  ApiConnection::Login answer = Await(api.ApiPostLogin("/users/register", nobody));
  EXPECT_TRUE(!answer.user && answer.refused);
  EXPECT_FALSE(answer.error.Username.empty());
  EXPECT_FALSE(answer.error.Email.empty());
  EXPECT_TRUE(answer.error.Password.empty());
}

TEST_F(ApiConnectionTest, AnExpiredSignInIsToldOnceForEachToken) {
  service.When("/scenes", MoodyService::Expired);
  UserData::Instance.Get()->token = "first";
  struct Case {
    const char* token;
    int told;
  };
  for (const Case& one : {Case{"", 0}, {"first", 1}, {"first", 1}, {"second", 2}}) {
    Reading<Message> answer = Await(api.ApiPostFormData<Message>("/scenes/getAll", Message{}, one.token));
    EXPECT_EQ(answer.why, "Invalid or expired token");
    EXPECT_EQ(listener->expired, one.told) << one.token;
    EXPECT_EQ(ApiConnection::LoginRefused(), std::string("first") == one.token);
  }
  Await(api.ApiDelete("/scenes/1", "third"));
  EXPECT_EQ(listener->expired, 3);
}

TEST_F(ApiConnectionTest, SecretsStayOutOfTheLog) {
  service.AddPerson("lena");
  api.debugMode = true;
  User user = *Await(api.ApiPostLogin("/users/connect", Person("lena"))).user;
  User again;
  again.refreshToken = user.refreshToken;
  Reading<User> renewed = Await(api.ApiPostFormData<User>("/users/refreshTokenLogin", again));
  service.When("/users", MoodyService::Half);
  Await(api.ApiPostLogin("/users/connect", Person("lena")));
  Await(api.ApiGet<Message>("/avatars/me", *renewed->token));
  EXPECT_NE(listener->log.find("/avatars/me"), std::string::npos);
  for (const std::string& secret : {std::string("secret of lena"), *user.token, *user.refreshToken, *renewed->token, *renewed->refreshToken}) {
    EXPECT_EQ(listener->log.find(secret), std::string::npos) << listener->log;
  }
}

TEST_F(ApiConnectionTest, FilesFollowTheRecordAndTellHowFarTheyAre) {
  std::vector<UploadFile> files{{"file", "chair.glb", "model/gltf-binary", std::string(300000, 'g')}, {"image", "chair.png", "image/png", "picture"}};
  uint64_t total = 0;
  Await(api.ApiPostFormData<Message>("/modele3ds/add", files, Message{"a chair"}, [&](float, uint64_t bytes) { total = bytes; }, "token"));
  EXPECT_EQ(total, 300007u);
  HttpRequest sent = service.Last("/modele3ds/add");
  EXPECT_EQ(sent.Header("authorization"), "Bearer token");
  size_t record = sent.body.find("a chair"), model = sent.body.find("chair.glb"), picture = sent.body.find("chair.png");
  EXPECT_TRUE(record < model && model < picture && picture != std::string::npos);

  // Without a file it is a plain form.
  Await(api.ApiPostFormData<Message>("/tps/Edit", std::vector<UploadFile>{}, std::string(), {}, ""));
  EXPECT_EQ(service.Last("/tps/Edit").body, "json=%22%22");
}

TEST(ApiConnectionWords, TellOfflineAndExpired) {
  for (const char* expired : {"401", "401 Unauthorized", "HTTP 401 UNAUTHORIZED", "{\"error\":\"invalid or expired TOKEN\"}"}) {
    EXPECT_TRUE(ApiConnection::LooksExpired(expired)) << expired;
  }
  for (const char* other : {"", "Error 401", "403 Forbidden"}) EXPECT_FALSE(ApiConnection::LooksExpired(other)) << other;
}
