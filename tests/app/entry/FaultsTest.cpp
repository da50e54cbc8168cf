/*
 * Puts the app before a service that answers badly on request and checks that each step of
 * starting and signing in recovers or says why it can't. A test sets a mood for one path, drives
 * the start or login scene, and compares the text shown and the number of requests made. A mood
 * given with a count wears off after that many requests, which is how a later attempt succeeds;
 * without a count it stays until changed.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "base/data/Credentials.h"
#include "base/data/Settings.h"
#include "engine/bundles/Contents.h"
#include "rooms/web/WebRequest.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPopup;

namespace {

// What the table of the whole way leaves out: impatience, being remembered, the first content, the letter.
struct FaultsTest : testing::Test {
  using Mood = MoodyService::Mood;
  // Members are built in this order and destroyed in reverse, so the service is there before the
  // app starts and outlives it.
  MoodyService service;
  Stage stage{StartQuelt};

  FaultsTest() {
    service.AddPerson("lena");
    // A bare scene stands in for the real home, so reaching it proves the sign-in without loading
    // the rest.
    Scenes::Add("HomeScene", [](Scene& scene) { scene.Add("Home"); });
  }
  bool Until(const std::function<bool()>& holds) { return SmallWeb::Until(stage, holds, 20); }
  bool In(std::string_view scene) {
    return Until([&] { return Scenes::Active().name == scene; });
  }
  LoginManager& Login() { return *LoginManager::Current.Get(); }
  // Gives an empty text once the login scene is gone, so it can be used in failure messages at any
  // time.
  std::string Said() { return LoginManager::Current.Get() ? Login().messages[0]->text() : ""; }
  bool Reads(std::string_view key) {
    // The text is looked up once, in the language set at the time of the call, and then compared
    // on each look.
    return Until([&, text = QueltLoc::Get(key)] { return Said() == text; });
  }
  void OpenSignIn() {
    Scenes::Load("LoginScene");
    Until([] { return LoginManager::Current.Get() != nullptr; });
    stage.Run(0.3);
  }

  void SignIn() {
    Login().username->SetValue("lena");
    Login().password->SetValue("secret of lena");
    Login().OnClickLogin();
  }
  void Recover() {
    Login().SetForgotUiActive();
    Login().recoveryEmail->SetValue("lena@example.org");
    Login().SendForgotPasswordEmail();
  }
};

}  // namespace

TEST_F(FaultsTest, ImpatienceAsksOnlyOnce) {
  OpenSignIn();
  // The first request gets no answer while Enter is pressed three times. Once the mood is Well it
  // goes through, and the count of 1 shows that the extra presses sent nothing.
  service.When("/users/connect", Mood::Silent);
  stage.Type("lena");
  stage.Press(Key::Tab);
  stage.Type("secret of lena");
  for (int i = 0; i < 3; ++i) stage.Press(Key::Enter);
  ASSERT_TRUE(Until([&] { return service.Asked("/users/connect") > 0; }));
  service.When("/users/connect", Mood::Well);
  ASSERT_TRUE(In("HomeScene")) << Said();
  EXPECT_EQ(service.Asked("/users/connect"), 1);
}

TEST_F(FaultsTest, WhoIsRememberedIsStillAfterAFault) {
  OpenSignIn();
  SignIn();
  ASSERT_TRUE(In("HomeScene"));
  for (Mood mood : {Mood::Page, Mood::Half, Mood::Dropped}) {
    // Only one request fails, so the second opening below gets in with the same stored token.
    service.When("/users/refreshTokenLogin", mood, 1);
    // Ends the session in memory and on the network but leaves the token, as if the app had been
    // started anew.
    UserData::Instance->ClearData();
    Multiplayer::Client().Disconnect();
    OpenSignIn();
    // A dropped line says nothing about the token, so the text speaks of being offline; an
    // unreadable answer asks for a new sign-in. The token must survive both.
    EXPECT_TRUE(Reads(mood == Mood::Dropped ? "common.offline" : "login.error.signInAgain")) << Said();
    EXPECT_NE(Credentials::Get("refreshtoken"), "");
    UserData::Instance->ClearData();
    OpenSignIn();
    ASSERT_TRUE(In("HomeScene")) << Said();
  }
  // A system that keeps no secrets: only the password is left to type.
  Credentials::Remove("refreshtoken");
  UserData::Instance->ClearData();
  Multiplayer::Client().Disconnect();
  OpenSignIn();
  // The name is already filled in and the password field has the focus, so the typing goes there
  // without a Tab.
  stage.Type("secret of lena");
  stage.Press(Key::Enter);
  EXPECT_TRUE(In("HomeScene")) << Said();
}

TEST_F(FaultsTest, TheVersionIsAskedAgainAndTheWayGoesOn) {
  Settings::SetInt("AgreedTerms", 1);
  for (Mood mood : {Mood::Broken, Mood::Portal, Mood::Half, Mood::Dropped, Mood::Empty}) {
    SCOPED_TRACE(mood);
    int before = service.Asked("/tps/update");
    // Two bad answers and then a good one make three requests, whatever the kind of fault.
    service.When("/tps/update", mood, 2);
    Scenes::Load("StartScene");
    ASSERT_TRUE(In("LoginScene"));
    EXPECT_EQ(service.Asked("/tps/update") - before, 3);
  }
  service.When("/tps/update", Mood::Page);
  int before = service.Asked("/tps/update");
  Scenes::Load("StartScene");
  ASSERT_TRUE(Until([&] {
    return stage.Has("Loading") &&
           stage.Find("Loading/Status").Get<Label>()->text() == QueltLoc::Get("loading.serverGone");
  }));
  // After the message the app gets twenty more seconds, and the total must still be 6, so the
  // asking has an end.
  stage.Run(20);
  EXPECT_EQ(service.Asked("/tps/update") - before, 6);
}

namespace {

// Content that isn't here yet, on a line that breaks at first.
struct BrokenContent final : Catalogue {
  bool broken = true, here = false;
  bool Has(std::string_view key) const override { return key == "Effects/BlackHole"; }
  std::vector<std::string> Labelled(std::string_view) const override { return {}; }
  std::vector<Bundle> Missing(std::string_view key) const override {
    // The 3 megabytes here are the 3 that the question must show.
    return here || !Has(key) ? std::vector<Bundle>{} : std::vector<Bundle>{{"effects", "1", 3 << 20}};
  }
  Task<> Download(Bundle, Action<int64_t>, Cancel) override {
    if (broken) throw std::runtime_error("the line broke");
    here = true;
    co_return;
  }
  Task<Own<Object>> Load(std::string, const std::type_info*) override { co_return nullptr; }
};

}  // namespace

TEST_F(FaultsTest, TheFirstContentIsAskedForAndFetchedAgain) {
  Settings::SetInt("AgreedTerms", 1);
  auto far = Make<BrokenContent>();
  Contents::Add(far);
  Scenes::Load("StartScene");
  auto asked = [&] { return stage.Has("Download") && stage.Find("Download").shown(); };
  auto says = [&] { return stage.Find("Download/Message").Get<Label>()->text(); };
  ASSERT_TRUE(Until(asked));
  EXPECT_NE(says().find("3"), std::string::npos) << says();
  stage.Run(0.3);
  stage.Click("Download/Accept");
  // The question closes with the click, so the wait below can only be met by a new one after the
  // failure.
  EXPECT_FALSE(asked());
  ASSERT_TRUE(Until(asked));
  // Only the first 12 bytes are compared, so the rest of the text may differ from the raw entry.
  EXPECT_EQ(says().find(QueltLoc::Get("download.failedDetail").substr(0, 12)), 0u) << says();
  EXPECT_EQ(stage.Find("Download/Title/Text").Get<Label>()->text(), QueltLoc::Get("loading.failed"));
  // The line is mended before the second Accept, which must start a new download instead of
  // repeating the old failure.
  far->broken = false;
  stage.Run(0.6);
  stage.Click("Download/Accept");
  EXPECT_TRUE(In("LoginScene"));
  EXPECT_TRUE(far->here);
}

// Recovery, from the forgotten password to the new one.
TEST_F(FaultsTest, TheLinkInTheMailLeadsToANewPassword) {
  // Set before anything is asked for, so that both the letter and the page behind its link come in
  // French.
  QueltLoc::SetLanguage("fr");
  OpenSignIn();
  Recover();
  ASSERT_TRUE(Reads("forgot.sent")) << Said();
  std::string letter = service.Mail(), begin = service.address() + "/API/v1/users/newPassword?";
  size_t link = letter.find(begin);
  ASSERT_NE(link, std::string::npos) << letter;
  EXPECT_NE(letter.find("Bonjour,\n"), std::string::npos) << letter;
  // The link runs from where the address begins to the end of its line: a start at 40 and a line
  // break at 130 give 90 characters.
  auto page = Make<WebRequest>("POST", letter.substr(link, letter.find('\n', link) - link));
  page->SetForm({{"password", "something new"}});
  Task<> sending = page->Send(Online::Way());
  ASSERT_TRUE(Until([&] { return sending.Done(); }));
  EXPECT_EQ(page->error, "");
  EXPECT_NE(page->body.find("Votre mot de passe a été changé"), std::string::npos) << page->body;
  Login().SetLoginUiActive();
  // Still types the old password, which must no longer work. The name stays in its field, so
  // afterwards only the password is replaced.
  SignIn();
  EXPECT_TRUE(Reads("login.error.failed")) << Said();
  Login().password->SetValue("something new");
  Login().OnClickLogin();
  EXPECT_TRUE(In("HomeScene")) << Said();
}
