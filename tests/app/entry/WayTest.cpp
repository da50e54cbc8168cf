/*
 * Goes the way from the start screen into a room once for each pair of a step and a fault that can
 * happen there. The table Steps says how to reach a step, what to do, how to tell that it worked
 * and which sentence each fault must bring up, and Troubles makes the test parameters out of it.
 * The test spoils the step, acts, looks for that one sentence, repairs and then gets through. Way
 * holds the service, the stage and the fault in force, and offers the methods that the table
 * points to. Three more tests use Way directly.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "base/data/Settings.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

using Quelt::UI::QueltLoadingHome;
using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPopup;

// The whole way from the start screen into a room and back into it, with something wrong at one of its steps.
namespace {

// The order matters: these values index Names, the moods in Spoil, the causes in Join and the
// sentences in Stride::reads. Troubles runs from the first to the last, so a new fault needs its
// place in each of them.
enum Fault { Away, Slow, Error, Half, Page, SignedOut };
constexpr const char* Names[] = {"away", "slow", "an error", "half an answer", "a page of HTML", "signed out"};

class Way {
 public:
  MoodyService service;
  // The space as the service describes it. Enter reads the room from it, and two tests read its
  // list of files.
  Json scene;
  Stage stage{StartQuelt};

  Way() {
    service.AddPerson("lena");
    scene = service.AddSpace("The studio", "Morning", 3);
    service.AddSpace("Vault", "Gold", 0, "open sesame");
    service.AddWorld("Island");
    Settings::SetInt("AgreedTerms", 1);
    // Held by the test from the start. When the fault is Slow, the server elsewhere waits for it
    // and so gives no answer.
    patience_.lock();
  }
  ~Way() {
    // Pace isn't part of this object, so it would stay slow for the tests that follow.
    Web::Pace = 1;
    // Lets an answer that still waits go on, so that elsewhere_ can end; it also has to be
    // released before the mutex is destroyed.
    patience_.unlock();
  }

  // Whoever is asked whether files may be downloaded allows it.
  bool Until(const std::function<bool()>& holds, double seconds = 20) {
    // The question about downloads is answered at each look, before the condition is tried. A test
    // that wants to see whether a popup opens must not wait with this.
    return SmallWeb::Until(
        stage,
        [&] {
          if (Asks("download.title")) Confirm();
          return holds();
        },
        seconds, 0.1);
  }
  // A scene that is still behind the loading cover doesn't count as reached.
  static bool In(std::string_view name) { return Scenes::Active().name == name && !PersistentLoadingCamera::CoverUp(); }

  // ---- what people read

  // Everything that says that something went wrong, and is seen.
  std::set<std::string> Said() {
    // What Said can find at all. A sentence that a step should show has to be in this list, or its
    // test would never see it.
    constexpr const char* Sentences[] = {"common.offline",          "login.error.service",  "login.error.failed",
                                         "login.error.signInAgain", "photon.offline.body",  "photon.refused.body",
                                         "photon.session.body",     "photon.lost.joining",  "photon.lost.body",
                                         "room.joinFailed.body",    "world.error.download", "browse.scenesFailed",
                                         "browse.listFailed",       "download.failed",      "download.incomplete",
                                         "loading.serverGone",      "browse.wrongPassword", "forgot.error.notFound"};
    std::set<std::string> said;
    // Gets itself as an argument, which is how a lambda can call itself. A node that isn't active
    // ends the search for its whole branch, so hidden messages don't count.
    auto look = [&](auto& look, Node& node) -> void {
      if (!node.active()) return;
      if (auto* label = node.Get<Label>()) {
        for (const char* key : Sentences) {
          // Searched for as a part of the label, since the sentence may stand in a longer text.
          // The set holds it once even if several labels show it.
          if (label->text().find(QueltLoc::Get(key)) != std::string::npos) said.insert(key);
        }
      }
      for (Node* child : node.children()) look(look, *child);
    };
    for (Scene* scene : Scenes::All()) look(look, scene->top());
    look(look, Scenes::Kept().top());
    return said;
  }
  bool Asks(std::string_view key) {
    Node* title = QueltPopup::IsOpen() ? Scenes::Find("QueltPopup")->Child("Blocker/Panel/Title") : nullptr;
    return title && title->Get<Label>()->text() == QueltLoc::Get(key);
  }
  void Confirm() {
    // Does nothing without a popup, so the tests can call it whether or not a fault has opened
    // one.
    if (!QueltPopup::IsOpen()) return;
    stage.Run(1.1);  // it has come by itself: nobody can have read it before
    stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  }

  // ---- where a step begins

  void AtTheStart() { Scenes::Load("StartScene"); }
  void AtTheDoor() {
    Scenes::Load("LoginScene");
    Until([] { return LoginManager::Current.Get() != nullptr; });
    stage.Run(0.3);
  }
  void AtHome() {
    AtTheDoor();
    SignIn();
    ASSERT_TRUE(Until([this] { return Home() && Listed(); }));
  }
  void InTheRoom() {
    AtHome();
    Enter();
    ASSERT_TRUE(Until([this] { return Inside(); }));
  }

  // ---- what people do

  LoginManager& Login() { return *LoginManager::Current.Get(); }
  // The start scene asks for the version without being told to, so at first there is usually
  // nothing to do here. On the second try it presses the button that asks again.
  void Wait() {
    if (stage.Has("Again") && stage.Find("Again").shown()) stage.Click("Again");
  }
  void SignIn() {
    // Brings up the right page first, as the form may have been left on another one.
    Login().SetLoginUiActive();
    Login().username->SetValue("lena");
    Login().password->SetValue("secret of lena");
    Login().OnClickLogin();
  }
  void SignUp() {
    Login().SetRegisterUiActive();
    Login().firstName->SetValue("Jonas");
    Login().lastName->SetValue("Weber");
    Login().newUsername->SetValue("jonas");
    Login().email->SetValue("jonas@example.org");
    Login().newPassword->SetValue("a secret");
    Login().confirmPassword->SetValue("a secret");
    Login().OnClickCreateAccount();
  }
  void Recover() {
    Login().SetForgotUiActive();
    Login().recoveryEmail->SetValue("lena@example.org");
    Login().SendForgotPasswordEmail();
  }
  void List() {
    // Adds the space on the first call only. The step runs this twice, and ListedAnew looks for
    // "The attic" to know that the list is really new.
    if (!std::exchange(another_, true)) service.AddSpace("The attic", "Evening", 0);
    TPSLoader::Instance->ReloadScenesFromAPI();
  }
  void Open() {
    stage.Click("The studio");
    stage.Click("The studio");
  }
  void Enter() {
    // Goes straight to joining with a row of its own, so these steps don't depend on clicking
    // through the list.
    Node& row = stage.Add("Row");
    row.Add<TPSceneDefiner>([&](TPSceneDefiner& definer) { definer.initMyRoom(*Record::Read<TPScene>(scene.dump())); });
    row.Add<RoomJoinPhoton>().startOnlineDirectly();
  }

  void Worlds() {
    stage.Run(0.3);
    QueltSpaceManager* screen = QueltSpaceManager::instance.Get();
    // On the first try the panel isn't open and its tab is clicked. After a fault it is open
    // already, and the button in its message asks again.
    if (screen && screen->ActiveAndEnabled())
      stage.Click("WorldsPanel/QueltSpace/Message/Words/Again");
    else
      stage.Click("Tabs/WorldsPanel");
  }
  void Unlock() {
    TPSLoader& list = *TPSLoader::Instance.Get();
    // After a failed try the question for the password may still be open. Then only the field is
    // filled and sent again.
    if (!list.passwordPopUp->shown()) {
      stage.Click("Vault");
      stage.Click("Vault");
    }
    list.passwordField->SetText("open sesame");
    stage.Run(1);  // buttons rest for a moment
    stage.Click("Password/Card/Buttons/Open");
  }
  // The line drops while the rooms are asked, for the reason that it would give.
  void Join() {
    Enter();
    // Once Repair has cleared the fault, this is a plain Enter, which is what the second try
    // needs.
    if (!spoiled_) return;
    // Away, Slow, Error and Half pick their cause by position. The table has no sentence for Page
    // and SignedOut at this step, so Join isn't run with them.
    constexpr Cause Causes[] = {Cause::ExceptionOnConnect, Cause::ClientTimeout, Cause::ServerLogic, Cause::Exception};
    // Waits until the change of rooms has begun, so that the drop falls into the middle of it.
    ASSERT_TRUE(Until([] { return RoomManager::Switching(); }));
    Multiplayer::Client().Disconnect(Causes[*spoiled_]);
  }
  // Or in the room; then it is away for too long, or the room is gone when one comes back.
  void Return() {
    // Does nothing after Repair. The way back into the room has to come from confirming the popup.
    if (!spoiled_) return;
    service.Leave();
    // For Error the service comes back without its rooms. For Away it stays gone until Repair.
    if (*spoiled_ == Error) {
      service.ForgetRooms();
      service.Return();
    }
  }

  // ---- what comes of it

  // Whether people may go on: nothing covers the screen, and the form is theirs again.
  bool Free() {
    if (PersistentLoadingCamera::CoverUp() || QueltPopup::IsOpen()) return false;
    // On the login scene the message has to be gone as well.
    return !In("LoginScene") || Login().messages[0]->text().empty();
  }

  bool AskedToSignIn() { return In("LoginScene"); }
  bool Home() { return In("HomeScene") && Multiplayer::Client().ready(); }
  bool Told() { return Login().messages[0]->text() == QueltLoc::Get("forgot.sent"); }
  bool Listed() { return stage.Has("The studio") && !TPSLoader::Instance->Loading(); }
  bool ListedAnew() { return stage.Has("The attic") && Listed(); }
  bool Opened() { return TPSLoader::Instance->InScenes(); }
  bool WorldsListed() {
    QueltSpaceManager* screen = QueltSpaceManager::instance.Get();
    // The list can be there while something still covers it, so this also asks for Free.
    return screen && !screen->finalSpacesList.empty() && Free();
  }
  bool Inside() { return In("GeneralScene") && Multiplayer::InRoom(); }

  // ---- what goes wrong

  void Spoil(Fault fault, const std::string& route) {
    // Set before the act, because Join, Return and Elsewhere choose by it what goes wrong.
    spoiled_ = fault;
    constexpr MoodyService::Mood Moods[] = {MoodyService::Dropped, MoodyService::Silent, MoodyService::Broken,
                                            MoodyService::Half,    MoodyService::Portal, MoodyService::Expired};
    if (fault == Slow) Web::Pace = 10;
    // "rooms" isn't a path of the service but stands for the address of the rooms. An empty route
    // spoils nothing here: in those steps the act itself breaks the line.
    if (route == "rooms")
      SpoilRooms(fault);
    else if (!route.empty())
      service.When(route, Moods[fault]);
  }
  void Repair(const std::string& route) {
    spoiled_.reset();
    Web::Pace = 1;
    service.Return();
    service.refusesTickets = false;
    patience_.unlock();
    patience_.lock();
    // SpoilRooms may have pointed the app somewhere else; this brings it back to the service.
    Online::Use({service.address()});
    service.When(route, MoodyService::Well);
  }

 private:
  // Somebody else answers where the rooms should be.
  void SpoilRooms(Fault fault) {
    // Refusing tickets is up to the service itself. For the other faults the app gets another
    // address: for Away a local port where no server is expected, otherwise that of elsewhere_.
    if (fault == SignedOut)
      service.refusesTickets = true;
    else
      Online::Use({fault == Away ? "http://127.0.0.1:1" : elsewhere_.Link("")});
  }
  HttpResponse Elsewhere() {
    // The lock is let go at the end of this statement. It protects nothing and only makes the
    // answer wait for as long as the test holds the mutex; after that, the page below is sent.
    if (spoiled_ == Slow) std::lock_guard wait(patience_);
    if (spoiled_ == Error) return {.status = 500, .body = R"({"error":"Something broke"})"};
    return {.type = "text/html",
            .body = spoiled_ == Half ? "<html><bo" : "<html><body>Welcome to our hotel</body></html>"};
  }

  // Empty while nothing is wrong.
  std::optional<Fault> spoiled_;
  bool another_ = false;
  std::mutex patience_;
  // Stands last and is therefore destroyed first, while the fault and the mutex that its answers
  // use still exist.
  SmallWeb elsewhere_{[this](const HttpRequest&) { return Elsewhere(); }};
};

// One row of the table, with methods of Way to be called on the object that the test makes. The
// act is run again after the repair, so it has to work both from a fresh start and from what the
// fault has left behind. done is asked over and over while waiting and must change nothing.
struct Stride {
  const char *name, *route;
  void (Way::*begin)();
  void (Way::*act)();
  bool (Way::*done)();
  std::array<const char*, 6> reads;  // for each fault; none: it can't happen
};

// For each step and each fault, the one sentence that people read.
const Stride Steps[] = {
    {"version",
     "/tps/update",
     &Way::AtTheStart,
     &Way::Wait,
     &Way::AskedToSignIn,
     {"loading.serverGone", "loading.serverGone", "loading.serverGone", "loading.serverGone", "loading.serverGone",
      nullptr}},
    {"recovery",
     "/users/recoverPassword",
     &Way::AtTheDoor,
     &Way::Recover,
     &Way::Told,
     {"common.offline", "common.offline", "login.error.service", "common.offline", "common.offline", nullptr}},
    {"sign-up",
     "/users/register",
     &Way::AtTheDoor,
     &Way::SignUp,
     &Way::Home,
     {"common.offline", "common.offline", "login.error.service", "common.offline", "common.offline", nullptr}},
    {"sign-in",
     "/users/connect",
     &Way::AtTheDoor,
     &Way::SignIn,
     &Way::Home,
     {"common.offline", "common.offline", "login.error.service", "common.offline", "common.offline", nullptr}},
    {"ticket",
     "/photon/ticket",
     &Way::AtTheDoor,
     &Way::SignIn,
     &Way::Home,
     {"photon.offline.body", "photon.offline.body", "photon.offline.body", "photon.offline.body", "photon.offline.body",
      "photon.session.body"}},
    {"connection",
     "rooms",
     &Way::AtTheDoor,
     &Way::SignIn,
     &Way::Home,
     {"common.offline", "common.offline", "common.offline", "common.offline", "common.offline", "photon.refused.body"}},
    {"spaces",
     "/tps/list",
     &Way::AtHome,
     &Way::List,
     &Way::ListedAnew,
     {"common.offline", "common.offline", "login.error.service", "login.error.service", "login.error.service",
      "photon.session.body"}},
    {"scenes",
     "/scenes/getAll",
     &Way::AtHome,
     &Way::Open,
     &Way::Opened,
     {"browse.scenesFailed", "browse.scenesFailed", "browse.scenesFailed", "browse.scenesFailed", "browse.scenesFailed",
      "photon.session.body"}},
    {"password",
     "/tps/checkPassword",
     &Way::AtHome,
     &Way::Unlock,
     &Way::Opened,
     {"common.offline", "common.offline", "login.error.service", "login.error.service", "login.error.service",
      "photon.session.body"}},
    {"worlds",
     "/queltSpaces",
     &Way::AtHome,
     &Way::Worlds,
     &Way::WorldsListed,
     {"common.offline", "common.offline", "login.error.service", "login.error.service", "login.error.service",
      "photon.session.body"}},
    {"details",
     "/scenes/detailsScene",
     &Way::AtHome,
     &Way::Enter,
     &Way::Inside,
     {"room.joinFailed.body", "room.joinFailed.body", "room.joinFailed.body", "room.joinFailed.body",
      "room.joinFailed.body", "photon.session.body"}},
    {"files",
     "/files",
     &Way::AtHome,
     &Way::Enter,
     &Way::Inside,
     {"world.error.download", "room.joinFailed.body", "download.incomplete", "world.error.download",
      "download.incomplete", nullptr}},
    {"joining",
     "",
     &Way::AtHome,
     &Way::Join,
     &Way::Inside,
     {"photon.lost.joining", "photon.lost.joining", "photon.lost.joining", "photon.lost.joining", nullptr, nullptr}},
    {"return",
     "",
     &Way::InTheRoom,
     &Way::Return,
     &Way::Inside,
     {"photon.lost.body", nullptr, "photon.lost.body", nullptr, nullptr, nullptr}},
};

struct Trouble {
  const Stride* step;
  Fault fault;
};

std::vector<Trouble> Troubles() {
  std::vector<Trouble> all;
  for (const Stride& step : Steps) {
    for (int fault = Away; fault <= SignedOut; ++fault) {
      // Leaves out the pairs without a sentence. The step "return" has one for Away and one for
      // Error, so it gives two tests.
      if (step.reads[static_cast<size_t>(fault)]) all.push_back({&step, static_cast<Fault>(fault)});
    }
  }
  return all;
}

// GoogleTest finds this by its name and prints a parameter with it, such as "sign-in: slow".
void PrintTo(const Trouble& trouble, std::ostream* to) { *to << trouble.step->name << ": " << Names[trouble.fault]; }

class WayTest : public testing::TestWithParam<Trouble> {};

}  // namespace

TEST_P(WayTest, SaysWhatIsWrongAndTheNextTryWorks) {
  const auto& [step, fault] = GetParam();
  const char* expected = step->reads[static_cast<size_t>(fault)];
  Way way;
  auto done = [&] { return (way.*step->done)(); };
  (way.*step->begin)();
  // An ASSERT inside a method of Way leaves only that method. Without this line the test would go
  // on from a step that was never reached.
  if (testing::Test::HasFatalFailure()) return;
  // Spoiled only now, so that the way up to the step goes well.
  way.Spoil(fault, step->route);
  (way.*step->act)();
  EXPECT_TRUE(way.Until([&] { return way.Said().contains(expected); })) << testing::PrintToString(way.Said());
  // Together with the line before: the expected sentence and no other. Two messages for one fault
  // are a failure too.
  EXPECT_EQ(way.Said().size(), 1u) << testing::PrintToString(way.Said());
  EXPECT_FALSE(done());
  way.Repair(step->route);
  way.Confirm();
  // Whoever was signed out has to arrive at the login scene, sign in again and come home before
  // the step can be tried once more.
  if (fault == SignedOut) {
    ASSERT_TRUE(way.Until([&] { return Way::In("LoginScene") && !LogoutManager::SigningOut; }));
    way.SignIn();
    ASSERT_TRUE(way.Until([&] { return way.Home() && way.Listed(); }));
  } else {
    EXPECT_TRUE(way.Until([&] { return way.Free(); }));
  }
  // Some steps may finish by themselves once the fault is gone, so the act is repeated only if it
  // is still needed.
  if (!done()) (way.*step->act)();
  EXPECT_TRUE(way.Until(done)) << testing::PrintToString(way.Said());
}

TEST(Way, WhoHasLeftIsAskedNothingMore) {
  Way way;
  way.AtHome();
  way.service.When("/files", MoodyService::Silent);
  way.Enter();
  // Waits until the first file has really been asked for, so that leaving happens in the middle of
  // the download.
  ASSERT_TRUE(way.Until([&] { return way.service.Asked(way.scene["files"][0].get<std::string>()) > 0; }));
  QueltLoadingHome::Leave();
  // The service answers again after the person has left, and that must open nothing.
  way.Repair("/files");
  way.stage.Run(0.1);
  // Doesn't wait with way.Until, which would confirm a question about downloads and so hide the
  // very popup that must not come.
  EXPECT_FALSE(
      SmallWeb::Until(way.stage, [] { return QueltPopup::IsOpen() || PersistentLoadingCamera::CoverUp(); }, 1));
  way.Enter();
  EXPECT_TRUE(way.Until([&] { return way.Inside(); }));
}

TEST(Way, TheListComesByItselfOnceTheServiceIsBack) {
  Way way;
  way.AtHome();
  way.service.Leave();
  TPSLoader::Instance->ReloadScenesFromAPI();
  ASSERT_TRUE(way.Until([] { return TPSLoader::Instance->CouldNotLoad(); }, 60));
  way.service.Return();
  // Nothing is clicked or reloaded after the service returns; the list has to ask again by itself.
  EXPECT_TRUE(way.Until([] { return !TPSLoader::Instance->CouldNotLoad() && !TPSLoader::Instance->Loading(); }, 60));
}

// One of three files doesn't come at first.
TEST(Way, WhatWasFetchedIsKept) {
  Way way;
  way.AtHome();
  std::vector<std::string> files = way.scene["files"];
  // Only the second file fails; the first and the third can arrive.
  way.service.When(files[1], MoodyService::Dropped);
  way.Enter();
  ASSERT_TRUE(way.Until([&] { return way.Said().contains("world.error.download"); }));
  std::vector<int> asked;
  // Counted after the failure and before the repair, so any further request for a file shows up as
  // a higher number.
  for (const std::string& file : files) asked.push_back(way.service.Asked(file));
  way.Repair(files[1]);
  way.Confirm();
  ASSERT_TRUE(way.Until([&] { return way.Free(); }));
  way.Enter();
  ASSERT_TRUE(way.Until([&] { return way.Inside(); }));
  // The first and the third file were kept and aren't asked for again. Only the one that failed
  // is.
  for (size_t i : {0u, 2u}) EXPECT_EQ(way.service.Asked(files[i]), asked[i]);
  EXPECT_GT(way.service.Asked(files[1]), asked[1]);
}

// The empty first argument leaves the tests without a prefix. GoogleTest takes no spaces or
// hyphens in names, so "sign-in a page of HTML" becomes signinapageofHTML.
INSTANTIATE_TEST_SUITE_P(, WayTest, testing::ValuesIn(Troubles()), [](const auto& test) {
  std::string name = std::string(test.param.step->name) + " " + Names[test.param.fault];
  std::erase_if(name, [](char letter) { return letter == '-' || letter == ' '; });
  return name;
});
