/*
 * Plays signing up, signing in and signing out on the app's own screens, against a service that
 * the fixture starts for each test. The fixture points Online at that service and then opens a
 * stage, through which the tests click, type and press keys. Scenes, requests and the room
 * connection finish some frames later, so nearly every act is followed by a wait on Until. What is
 * stored and what the service knows lasts through a test, and later steps build on the account
 * that SignUp made. The tests at the end that have no fixture cover the question for updates, with
 * a small web server, and the form of email addresses.
 */
#include <gtest/gtest.h>

#include <thread>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/network/Multiplayer.h"
#include "base/data/Credentials.h"
#include "base/data/Settings.h"
#include "engine/scene/Application.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/ServiceProcess.h"

using namespace Quelt::UI;

namespace {

struct SigningInTest : testing::Test {
  struct Backend {
    // Built before the body of Backend() runs, which needs its address and certificate.
    ServiceProcess service;
    Backend() { Online::Use({service.address(), service.Certificate()}); }
  } backend;
  // Members are built in the order in which they stand, so Online already has the address of the
  // service when the stage is given StartQuelt. Moving this above backend would turn that round.
  Stage stage{StartQuelt};
  SigningInTest() {
    Scenes::Add("HomeScene", [](Scene& scene) { scene.Add("Home"); });  // what stands there is not asked here
  }

  // The condition is tried once before any frame runs, so one that holds already costs no time.
  // False means that the seconds ran out first.
  bool Until(const std::function<bool()>& holds, double seconds = 15) { return holds() || stage.Until(holds, seconds); }
  bool In(std::string_view scene) {
    return Until([&] { return Scenes::Active().name == scene; });
  }
  // Looked up anew on each call, because a test can come to the login scene more than once and a
  // reference from an earlier visit may be out of date. Nothing is checked here: call it only once
  // the login scene stands.
  LoginManager& Login() { return *LoginManager::Current.Get(); }
  // Mostly streamed behind an assertion. GoogleTest evaluates that part only on failure, so a test
  // that did reach HomeScene doesn't ask for a login manager there.
  std::string Said() { return Login().messages[0]->text(); }
  // Returns void because ASSERT_TRUE leaves the function it stands in without a value. A failure
  // ends this helper alone; the test that called it goes on to its own checks.
  void OpenSignIn() {
    Scenes::Load("LoginScene");
    ASSERT_TRUE(Until([] { return LoginManager::Current.Get() != nullptr; }));
    stage.Run(0.3);
  }
  // The click moves the focus, then the text goes wherever the focus is. A suggested username
  // gives way to what is typed, so "zo" replaces "zoe.delacour", whereas ".uk" goes behind an
  // email address that was typed before.
  void Fill(LoginManager::Field& field, std::string_view text) {
    stage.Click(field.input->node());
    stage.Type(text);
  }
  // The username comes after both names, since those already suggest one that it has to replace.
  // confirmPassword comes last because Enter is pressed from there and sends the form.
  void SignUp(std::string_view secret = "a long secret") {
    Login().SetRegisterUiActive();
    stage.Run(0.3);
    Fill(*Login().firstName, "Li");
    Fill(*Login().lastName, "O");
    Fill(*Login().newUsername, "maya");
    Fill(*Login().email, "maya@example.org");
    Fill(*Login().newPassword, secret);
    Fill(*Login().confirmPassword, secret);
    stage.Press(Key::Enter);
  }
};

TEST_F(SigningInTest, ANewPersonGoesTheWholeWayAndIsKnownNextTime) {
  Scenes::Load("StartScene");
  // Has is asked first, so Find isn't called for a node that doesn't exist yet.
  ASSERT_TRUE(Until([&] { return stage.Has("Terms") && stage.Find("Terms").shown(); }));
  stage.Run(0.3);
  stage.Click("Terms/Accept");
  EXPECT_TRUE(stage.Find("Terms").shown());  // not read yet
  stage.Click("Terms/Agree/Read");
  stage.Click("Terms/Accept");
  ASSERT_TRUE(In("LoginScene"));
  stage.Run(0.5);
  SignUp();
  ASSERT_TRUE(In("HomeScene")) << Said();
  EXPECT_EQ(UserData::Instance->username, "maya");
  EXPECT_TRUE(Multiplayer::Client().ready());

  LogoutManager::SignOut();
  ASSERT_TRUE(In("LoginScene"));
  EXPECT_FALSE(LoginManager::SignedIn());
  // The three are joined, so one comparison shows that each of them is empty.
  EXPECT_EQ(Credentials::Get("refreshtoken") + Credentials::Get("token") + Settings::Text("username"), "");
  stage.Run(0.5);
  EXPECT_EQ(Login().username->Value(), "maya") << "her name is remembered, as the switch says";
  // Typed without a click: with the name filled in, the focus has to be in the password field
  // already.
  stage.Type("a long secret");
  stage.Click("Login/Main");
  ASSERT_TRUE(In("HomeScene")) << Said();
  // Checked before memory is cleared, because the last sign-in of this test has nothing but the
  // stored values to go by.
  EXPECT_NE(Credentials::Get("refreshtoken"), "");
  // As after a restart: nothing but what is stored.
  Multiplayer::Client().Disconnect();
  UserData::Instance->ClearData();
  // Nothing is typed after this. The login scene has to lead on to HomeScene by itself.
  OpenSignIn();
  ASSERT_TRUE(In("HomeScene")) << Said();
}

TEST_F(SigningInTest, OneCanTypeAtOnce) {
  OpenSignIn();
  stage.Type("maya");
  EXPECT_EQ(Login().username->Value(), "maya");
  // Leads from signing in to signing up. The focus has to move along, from username to firstName,
  // or the next word would land nowhere useful.
  stage.Click("Login/Foot/Link");
  stage.Type("Maya");
  EXPECT_EQ(Login().firstName->Value(), "Maya");
}

TEST_F(SigningInTest, AUsernameIsSuggestedUntilOneTypesAnother) {
  OpenSignIn();
  Login().SetRegisterUiActive();
  stage.Run(0.3);
  Fill(*Login().firstName, "Zoé");
  Fill(*Login().lastName, "de la Cour");
  // "Zoé" loses its accent and its capital, "de la Cour" its spaces and its capital, and a dot
  // joins the two: zoe.delacour.
  EXPECT_EQ(Login().newUsername->Value(), "zoe.delacour");
  // The first Tab goes from lastName into newUsername, the second out of it again, with nothing
  // typed in between.
  stage.Press(Key::Tab);
  stage.Press(Key::Tab);
  EXPECT_EQ(Login().newUsername->Value(), "zoe.delacour") << "passing by keeps it";
  Fill(*Login().newUsername, "zo");
  // A changed first name would give a new suggestion, but a username typed by hand must stay.
  Fill(*Login().firstName, "x");
  EXPECT_EQ(Login().newUsername->Value(), "zo");
}

TEST_F(SigningInTest, WhatIsWrongStandsWhereItIsWrong) {
  OpenSignIn();
  // One wrong entry for each case: a name of nothing but a space counts as none, an empty password
  // is reported at the password, and the two letters of "ma" are too few. atName says which of the
  // two fields has to carry the message.
  struct Case {
    const char *name, *secret, *key;
    bool atName;
  };
  for (const Case& it : {Case{" ", "secret", "login.error.noUsername", true},
                         {"maya", "", "login.error.noPassword", false},
                         {"ma", "secret", "form.error.tooShort", true}}) {
    Login().username->SetValue(it.name);
    Login().password->SetValue(it.secret);
    Login().OnClickLogin();
    LoginManager::Field& field = it.atName ? *Login().username : *Login().password;
    // Read straight after the click, with no frame in between, so these errors must come from the
    // form and not from an answer of the service.
    EXPECT_TRUE(field.HasError()) << it.key;
    EXPECT_EQ(field.errorLabel->text(), QueltLoc::Get(it.key, {QueltLoc::Get("login.username")}));
    field.ClearError();
  }
  Login().username->SetValue("nobody");
  Login().password->SetValue("secret");
  Login().OnClickLogin();
  ASSERT_TRUE(Until([&] { return Said() == QueltLoc::Get("login.error.failed"); })) << Said();
  // The service turned down the pair, so both fields are marked and neither is singled out.
  EXPECT_TRUE(Login().username->HasError() && Login().password->HasError());
  // The message goes away without anybody touching the form. The marks must be gone with it, and
  // the form must take input again.
  ASSERT_TRUE(Until([&] { return Said().empty(); }));
  EXPECT_FALSE(Login().username->HasError() || Login().password->HasError());
  EXPECT_TRUE(Login().loginUi->Get<Group>()->interactable());
}

TEST_F(SigningInTest, AllThatIsMissingIsSaidAtOnce) {
  OpenSignIn();
  stage.Click("Login/Foot/Link");
  LoginManager& login = Login();
  login.lastName->SetValue("Линд");  // of which no username can be made
  login.OnClickCreateAccount();
  // Only lastName was filled, and it suggests no username, so newUsername is among the missing
  // ones too.
  for (const auto* field : {&login.firstName, &login.newUsername, &login.email, &login.newPassword})
    EXPECT_TRUE((*field)->HasError());
  EXPECT_FALSE(login.lastName->HasError());
  stage.Type("Nora");
  EXPECT_EQ(login.firstName->Value(), "Nora") << "one goes on at the first of them";
}

TEST_F(SigningInTest, WhatIsTakenIsSaidAtItsField) {
  OpenSignIn();
  SignUp();
  ASSERT_TRUE(In("HomeScene")) << Said();
  LogoutManager::SignOut();
  ASSERT_TRUE(In("LoginScene"));
  stage.Run(0.5);
  SignUp("somebody else's");  // the first one's would open the account again
  ASSERT_TRUE(Until([&] { return Login().newUsername->HasError(); })) << Said();
  // Name and address are both taken, and one attempt has to report both, each at its own field.
  // The fields that have nothing to do with it stay unmarked.
  EXPECT_EQ(Login().newUsername->errorLabel->text(), QueltLoc::Get("register.error.username"));
  EXPECT_EQ(Login().email->errorLabel->text(), QueltLoc::Get("register.error.email"));
  EXPECT_FALSE(Login().firstName->HasError() || Login().lastName->HasError() || Login().newPassword->HasError());
  stage.Type("2");  // there already
  Fill(*Login().email, ".uk");
  stage.Run(1);  // buttons rest for a moment
  stage.Press(Key::Enter);
  EXPECT_TRUE(In("HomeScene")) << Said();
}

// Whoever drops out on the way home is brought back once.
TEST_F(SigningInTest, OneDroppedLineIsMendedQuietly) {
  // In the first round the line drops once and the way still ends at home. In the second it drops
  // twice: the first drop is mended again, the second leads to the offline message and signs the
  // person out.
  for (int drops : {1, 2}) {
    SCOPED_TRACE(drops);
    OpenSignIn();
    if (drops == 1) SignUp();  // the next time they are remembered
    for (int i = 0; i < drops; ++i) {
      // In the second round, the wait before the second drop is also what shows that the first one
      // was mended.
      ASSERT_TRUE(Until([] { return Multiplayer::Client().ready(); })) << Said();
      // The rooms are ready but home isn't open yet, so the drop falls between the two.
      stage.Run(1.9);
      EXPECT_EQ(Scenes::Active().name, "LoginScene");
      Multiplayer::Client().Disconnect(Cause::ClientTimeout);
    }
    if (drops == 2) {
      EXPECT_TRUE(Until([&] { return Said() == QueltLoc::Get("common.offline"); })) << Said();
      EXPECT_FALSE(LoginManager::SignedIn());
      continue;
    }
    ASSERT_TRUE(In("HomeScene")) << Said();
    EXPECT_TRUE(Multiplayer::Client().ready());
    // Closes the line on purpose and empties what is in memory. What is stored stays, and the next
    // round signs in with it.
    Multiplayer::Client().Disconnect();
    UserData::Instance->ClearData();
  }
}

TEST_F(SigningInTest, SigningOutWaitsForASceneThatLoads) {
  OpenSignIn();
  SignUp();
  ASSERT_TRUE(In("HomeScene")) << Said();
  Scenes::Add("Slow", [](Scene& scene) { scene.Add("Thing"); });
  BundleLoader::Activate activate;
  // Keeps the step that would open the scene instead of running it. "Slow" then stays loaded but
  // closed until the test calls activate.
  BundleLoader::SceneActivationGate = [&](BundleLoader::Activate ready) { activate = std::move(ready); };
  BundleLoader::Instance->LoadScene("Slow");
  ASSERT_TRUE(Until([&] { return static_cast<bool>(activate); }));
  LogoutManager::SignOut();
  // Taken away before the login scene has to open, as the gate would otherwise hold back that
  // scene too. It also refers to a local variable of this test.
  BundleLoader::SceneActivationGate = nullptr;
  stage.Run(1);
  EXPECT_TRUE(LogoutManager::SigningOut.Get());
  // Empties activate and calls what it held. Forget lets the task run on unattended; the waits
  // below see how it ends.
  std::exchange(activate, nullptr)().Forget();
  EXPECT_TRUE(In("LoginScene"));
  EXPECT_TRUE(Until([] { return !LogoutManager::SigningOut; }));
}

TEST_F(SigningInTest, WithoutAServiceOneIsToldAndTheNextTryWorks) {
  OpenSignIn();
  SignUp();
  ASSERT_TRUE(In("HomeScene"));
  LogoutManager::SignOut();
  ASSERT_TRUE(In("LoginScene"));
  stage.Run(0.5);
  backend.service.Kill();
  // Set once for both tries: after the service is back, OnClickLogin runs again with the same
  // entries.
  Login().username->SetValue("maya");
  Login().password->SetValue("a long secret");
  Login().OnClickLogin();
  ASSERT_TRUE(Until([&] { return Said() == QueltLoc::Get("common.offline"); })) << Said();
  // Online keeps the address it was given by the fixture, so the service has to be found there
  // again, and it must still know the account from before.
  backend.service.Start();
  ASSERT_TRUE(Until([&] { return Said().empty(); }));
  Login().OnClickLogin();
  EXPECT_TRUE(In("HomeScene")) << Said();
}

TEST_F(SigningInTest, AnAccountIsMadeWithoutTheMouse) {
  OpenSignIn();
  stage.Click("Login/Foot/Link");
  stage.Run(0.3);
  for (const char* word : {"Maya", "Delcourt", "maya", "maya@example.org", "a long secret"}) {
    stage.Type(word);
    stage.Press(Key::Tab);
    // Gives the focus a frame to move before the next word is typed. The last word stands outside
    // the loop because Enter follows it, not Tab.
    stage.Frame();
  }
  stage.Type("a long secret");
  stage.Press(Key::Enter);
  EXPECT_TRUE(In("HomeScene")) << Said();
}

// What is enlarged until it no longer fits is scrolled to; nothing lies on something else.
TEST_F(SigningInTest, TheLongestPageIsReadableAtTheLargestSize) {
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  OpenSignIn();
  Login().SetRegisterUiActive();
  Login().OnClickCreateAccount();  // an error makes it longer still
  stage.Run(0.5);
  auto corners = [&](std::string_view part) {
    return QueltScreen::ScreenCorners(*stage.Find("Register/" + std::string(part)).Get<Box>());
  };
  // Starts at the largest number, so the first part always fits. After that, the top of each part,
  // corner 1, may be at most half a unit above the bottom of the one before, corner 0: below a
  // bottom at 200, a top at 200.4 passes and one at 201 doesn't.
  float above = std::numeric_limits<float>::max();
  for (const char* part : {"Title/Text", "Title/Body", "Username/Label", "Username/Box", "Email/Label", "Email/Box",
                           "Main", "Foot/Link"}) {
    EXPECT_LE(corners(part)[1].y, above + 0.5f) << part;
    above = corners(part)[0].y;
  }
  // Heights count upwards from the lower edge of the screen. A bottom below 0 shows that the page
  // really is too long, without which the rest of the test would prove nothing.
  EXPECT_LT(above, 0);
  // Walks the focus down the page one frame at a time. The page has to scroll along until the link
  // at its foot is in sight.
  for (int i = 0; i < 7; ++i) {
    stage.Press(Key::Tab);
    stage.Frame();
  }
  stage.Run(0.5);
  EXPECT_GT(corners("Foot/Link")[0].y, 0);
}

// Who has the version that is asked for goes on; everybody else reads where it is.
TEST(SigningIn, AsksOnlyOlderVersionsToUpdate) {
  // The server reads this by reference at each request, so changing it in the second round changes
  // the answer.
  std::string wanted = "99";
  SmallWeb web([&](const HttpRequest&) -> HttpResponse {
    return {.body = R"({"isUpdates":true,"version":")" + wanted + R"(","linkPc":"https://example.org"})"};
  });
  for (const bool current : {false, true}) {
    Online::Use({web.Link("")});
    Stage stage(StartQuelt);
    // With the terms agreed to already, the start scene has no need to stop for them.
    Settings::SetInt("AgreedTerms", 1);
    if (current) wanted = Application::Now().version;
    Scenes::Load("StartScene");
    // The server outlives both stages and goes on counting: one request after the first round, two
    // after the second.
    ASSERT_TRUE(SmallWeb::Until(stage, [&] { return web.Asked("GET /API/v1/tps/update") == 1 + current; }, 10));
    const auto told = [&] { return stage.Has("Update") && stage.Find("Update").shown(); };
    // For an old version the notice must show within a second. For the current one the whole
    // second has to pass without it.
    EXPECT_EQ(SmallWeb::Until(stage, told, 1), !current);
  }
}

TEST(SigningIn, KnowsWhatAnAddressLooksLike) {
  for (const char* good : {"a@b.c", "maya.delcourt@example.org"})
    EXPECT_TRUE(LoginManager::LooksLikeEmail(good)) << good;
  // Between them these ask for exactly one @ with something before it, no spaces, and a dot after
  // it that is neither the first nor the last character of that part.
  for (const char* bad : {"", "a@.c", "@b.c", "a@b.", "a @b.c", "a@b@c.d", "a.b"})
    EXPECT_FALSE(LoginManager::LooksLikeEmail(bad)) << bad;
}

}  // namespace
