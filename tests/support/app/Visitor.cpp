/*
 * Plays a person who uses the whole program: signs in, finds scenes, answers questions and moves
 * about by way of the interface. The backend comes before the stage, so the service is renewed and
 * chosen before the program starts. After that everything waits through Until or Run, which both
 * go through Frame. One service process is kept for all tests and put back to its first state when
 * a new test begins.
 */
#include "tests/support/app/Visitor.h"

#include <chrono>
#include <thread>

#include "app/backend/client/Login.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/FoldsForThing.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/together/QueltSocialUi.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "engine/scene/Clock.h"
#include "tests/support/Patience.h"
#include "tests/support/TestNumber.h"

namespace {
double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

std::filesystem::path FolderOf(const ServiceProcess& service) { return service.Certificate().parent_path(); }

// SQLite keeps recent changes in the -wal and -shm files beside a database. They have to go with
// it, or they would be left beside a fresh one that they don't belong to.
void Remove(const ServiceProcess& service, const std::string& database) {
  for (const char* part : {"", "-wal", "-shm"}) std::filesystem::remove(FolderOf(service) / (database + part));
}

// Rooms outlast their last guest: a day, if something in them isn't saved.
void ForgetRooms(ServiceProcess& service) {
  // The service is stopped first, since it would otherwise still hold the database that is being
  // removed.
  service.Kill();
  Remove(service, "rooms.db");
  service.Start();
}

// One that holds what it held at first whenever a test asks for it: no account, space or friend of another.
struct ServiceAsAtFirst {
  ServiceProcess service{true};
  // Beside the service's folder, not in it, or the copy would have to contain itself.
  const std::filesystem::path first = FolderOf(service).string() + "-first";
  int test = testNumber;

  ServiceAsAtFirst() {
    service.Kill();  // no file changes while it is copied
    std::filesystem::copy(FolderOf(service), first, std::filesystem::copy_options::recursive);
    service.Start();
  }
  ~ServiceAsAtFirst() { std::filesystem::remove_all(first); }
  void Renew() {
    // Only the first call in a test goes on. When the number goes from 3 to 4, exchange returns 3
    // and everything is renewed; the next call gets 4 and leaves the service running.
    if (std::exchange(test, testNumber) == testNumber) return;
    using std::filesystem::copy_options;
    service.Kill();
    Remove(service, "rooms.db");
    Remove(service, "quelt.db");
    // Only what is missing is copied, which brings the removed databases back and leaves the other
    // files as they are.
    std::filesystem::copy(first, FolderOf(service), copy_options::recursive | copy_options::skip_existing);
    service.Start();
  }
};
}  // namespace

ServiceProcess& Visitor::Service() {
  // Started when first asked for and kept until the program ends, so tests that use Elsewhere
  // don't start it here.
  static ServiceAsAtFirst kept;
  kept.Renew();
  return kept.service;
}

Visitor::Backend::Backend() {
  static int test = -1;
  // True for the first visitor of a test, for whom Service() renews everything. A second one in
  // the same test keeps accounts and spaces and loses only the rooms.
  const bool isFirst = std::exchange(test, testNumber) != testNumber;
  if (!isFirst && !Elsewhere) ForgetRooms(Service());  // an earlier visitor has been there
  Online::Use(Elsewhere ? *Elsewhere : Online::Place{Service().address(), Service().Certificate()});
}

Visitor::Visitor(const std::string& name) : stage(StartQuelt) {
  const bool known = name == "mila" || name == "jonas";
  Quelt::Social::QueltSocialUi::Instance->SetEnabled(false);  // no card comes over what is tested
  // Mila and Jonas are in the first run's data and only sign in. Another name is registered, which
  // works once per test, as the accounts are renewed only between tests.
  Task<Login> login = Login::Ask(
      known ? "/users/connect" : "/users/register",
      {.Nom = "Guest", .Prenom = name, .Username = name, .Password = "hello " + name, .Email = name + "@example.org"});
  Expect(Until([&] { return login.Done(); }) && login.Result().user, name + " can't sign in");
  UserData& user = *UserData::Instance.Get();
  user.isLoggedIn = true;
  user.username = name;
  user.tutorialPc = user.tutorialMobile = user.tutorialVr = 1;  // nobody wants to show them around
  Multiplayer::Client().me().nickname = name;
  user.token = login.Result().user->token.value_or("");
  user.refreshToken = login.Result().user->refreshToken.value_or("");
  user.id = login.Result().user->Id.value_or("");
  BundleLoader::Instance->LoadScene("HomeScene");
  Expect(Until([&] { return In("HomeScene") && Multiplayer::Client().ready(); }), "No way home");
}

void Visitor::Frame() {
  if (!Stage::real) return stage.LiveFrame();
  std::this_thread::sleep_for(std::chrono::milliseconds(1));  // as fast as it can
  const double now = Now();
  // The frame is as long as the time since the last one began. Until and Run set last_ anew, so
  // that a pause between them doesn't become one huge frame.
  stage.Frame(now - std::exchange(last_, now));
  longestFrame = std::max(longestFrame, Now() - now);
}

bool Visitor::Until(const std::function<bool()>& holds, double seconds) {
  last_ = Now();
  for (Patience patience(seconds); !holds() && patience.Lasts();) Frame();
  return holds();
}

void Visitor::Run(double seconds) {
  last_ = Now();
  for (double end = Clock::RealTime() + seconds; Clock::RealTime() < end;) Frame();
}

// The condition itself presses the button, once in each frame in which a popup is open and not
// busy. Such a frame never ends the wait, even if holds() is already true: the popup has to be
// gone first.
bool Visitor::Accept(const std::function<bool()>& holds) {
  return Until([&] {
    using Quelt::UI::QueltPopup;
    constexpr std::string_view Yes = "QueltPopup/Blocker/Panel/Buttons/ConfirmButton";
    const bool asks = QueltPopup::IsOpen() && !QueltPopup::IsBusy();
    if (asks) DeviceManager::IsHeadset() ? stage.Shown(Yes).Get<Button>()->Press() : stage.Click(Yes);
    return holds() && !asks;
  });
}

bool Visitor::Appear() {
  return Until([] { return PlayerNetworkSetup::Instance && PlayerNetworkSetup::Instance->avatarLoaded; });
}

void Visitor::AddThing(const std::string& tile, Vector2 to) {
  // A folded toolbox has no search field to click, so it is opened first, by whichever of the two
  // buttons is there.
  if (Quelt::Creator::FoldsForThing::IsFolded(stage.Find("ToolBox"))) {
    stage.Click(stage.Find("ToolBox/Folded").shown() ? "ToolBox/Folded" : "ToolsPanel/MoreModels");
    Run(0.5);
  }
  stage.Click(DeviceManager::IsMobile() ? "ToolBox/Card/Head/Search/Field/Box" : "ToolBox/Card/Search/Field/Box");
  // Selects what an earlier search left in the field, so that typing replaces it.
  stage.Press(Key::LeftControl, Key::A);
  const std::string name = Quelt::UI::QueltDefaultNames::Show(tile), tiles = "ToolBox/Card/Shelf/Viewport/Content/";
  stage.Type(name);
  // A tile's node may bear the tile's own name or the one shown to the user, so both are looked
  // for, here and when dragging.
  Until([&] { return stage.Has(tiles + tile) || stage.Has(tiles + name); });
  Run(0.3);
  stage.Drag(stage.Reach(stage.Shown(tiles + (stage.Has(tiles + tile) ? tile : name))), to);
  Run(2);
}

bool Visitor::GoHome() {
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  return Until([&] { return In("HomeScene") && Multiplayer::Client().ready(); });
}

bool Visitor::In(std::string_view scene) const {
  return Scenes::Active().name == scene && !PersistentLoadingCamera::CoverUp();
}

TPScene Visitor::FindScene(std::string_view title) {
  // Whoever reads French sees it by its French title.
  static const Json french = ReadJson(Assets::Read("lessons/spaces.fr.json").value_or("")).OrDefault();
  // Asks for the first page of up to 24 spaces, then for the scenes of one space after another,
  // until a title fits.
  Task<Reading<TpListPage>> spaces = QueltCreatorApi::Post<TpListPage>("/tps/list", TpListQuery{1, 24, ""});
  Expect(Until([&] { return spaces.Done(); }) && spaces.Result(), "No spaces");
  for (const SimpleTP& space : spaces.Result()->data.value_or(std::vector<SimpleTP>())) {
    TPScene question;
    question.Id = space.Id;
    Task<Reading<TPSceneTemplate>> scenes = QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", question);
    Expect(Until([&] { return scenes.Done(); }) && scenes.Result(), "No scenes");
    for (const TPScene& scene : scenes.Result()->data.value_or(std::vector<TPScene>())) {
      if (scene.Titre == title || scene.Titre == TextOf(french, title, title)) return scene;
    }
  }
  Expect(false, "There is no scene " + std::string(title));
  return {};
}

RoomJoinPhoton& Visitor::Row(const TPScene& scene) {
  Node& row = stage.Add("Row");
  row.Add<TPSceneDefiner>([&](TPSceneDefiner& definer) { definer.initMyRoom(scene); });
  return row.Add<RoomJoinPhoton>();
}

bool Visitor::EnterReadyMade(const std::string& space) {
  DeepLinkRequest request;
  request.rawUrl = "tests:" + space;
  request.action = DeepLinkRequest::OpenSceneAction;
  request.mode = DeepLinkRequest::QueltSpace;
  request.id = space;
  request.preConfirmed = true;
  DeepLinkRouter::Instance().Submit(std::move(request));
  // Scenes of ready-made spaces have names in lower case: "Studio" is reached when "studio" is
  // active, uncovered and has a player.
  return Accept([&] { return In(Text::Lower(space)) && PlayerMovement::Instance(); });
}
