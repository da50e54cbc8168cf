/*
 * Signs somebody in, brings the program to its home scene, and then drives one space through the
 * same calls as the app: saving, entering, moving and going home. Requests start as tasks, and
 * `Until` lets the stage's frames go on until they are done, so a result is read only after that.
 * A space must be entered before its elements can be found or moved. Steps that a test can't do
 * without end in `Expect`, while entering, leaving and `KeepAll` answer with a bool.
 */
#include "tests/support/app/OwnSpace.h"

#include "app/Start.h"
#include "app/backend/client/Login.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/spaces/TPScenesLoader.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/saving/SceneSaver.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "base/data/Settings.h"

namespace {
// The scene's name alone isn't enough, as the cover may still lie over it.
bool In(std::string_view name) { return Scenes::Active().name == name && !PersistentLoadingCamera::CoverUp(); }
}  // namespace

Json OwnSpace::Found(MoodyService& service) {
  service.AddPerson("lena");
  return service.AddSpace("The studio", "Morning", 0);
}

// `HasService` is the first base, so `service` is already built when `Found` uses it to make the
// space for `SpaceVisit`.
OwnSpace::OwnSpace(const TP& level) : SpaceVisit(Found(service)) { Save(level); }

SpaceVisit::SpaceVisit(Json found, const std::string& name) : scene(std::move(found)), stage(StartQuelt) {
  Settings::SetInt("AgreedTerms", 1);
  Task<Login> login = Login::Ask("/users/connect", {.Username = name, .Password = "secret of " + name});
  Expect(Until([&] { return login.Done(); }) && login.Result().user, name + " can't sign in");
  // The login is asked for directly, so its answer is put into the session here. A missing token
  // or id becomes an empty string.
  UserData& user = *UserData::Instance.Get();
  user.isLoggedIn = true;
  user.username = name;
  user.token = login.Result().user->token.value_or("");
  user.id = login.Result().user->Id.value_or("");
  Multiplayer::Client().me().nickname = name;
  BundleLoader::Instance->LoadScene("HomeScene");
  Expect(Until([] { return In("HomeScene") && Multiplayer::Client().ready(); }), "No way home");
}

bool SpaceVisit::Until(const std::function<bool()>& holds, double seconds) { return stage.Until(holds, seconds); }

void SpaceVisit::Save(const TP& level) {
  // A copy, because the level gets this space's id and the caller's must stay as it is.
  TP request = level;
  request.Id = scene["Id"].get<std::string>();
  auto saving = QueltCreatorApi::Post<TPTemplate>("/scenes/saveObjects", request);
  Expect(Until([&] { return saving.Done(); }) && saving.Result() && saving.Result()->success, "The level isn't saved");
}

void SpaceVisit::Delete(std::string id) {
  TP request;
  // The id is listed under both kinds, so the caller needn't say whether it belongs to a document
  // or a text.
  request.Documents.emplace_back().randomNumber = id;
  request.Textes.emplace_back().randomNumber = std::move(id);
  auto deleting = QueltCreatorApi::Post<TPTemplate>("/scenes/deleteObjects/" + scene["Id"].get<std::string>(), request);
  Expect(Until([&] { return deleting.Done(); }) && deleting.Result() && deleting.Result()->success,
         "Nothing is deleted");
}

TP SpaceVisit::Saved() {
  auto reading = QueltSceneWarmer::Fetch(std::stoi(scene["Id"].get<std::string>()));
  Expect(Until([&] { return reading.Done(); }) && reading.Result(), "The space can't be read");
  return *reading.Result();
}

bool SpaceVisit::Enter() {
  Node& row = stage.Add("Row");
  row.Add<TPSceneDefiner>([&](TPSceneDefiner& definer) { definer.initMyRoom(*Record::Read<TPScene>(scene.dump())); });
  row.Add<RoomJoinPhoton>().startOnlineDirectly();
  // The question is looked for in every round, since it may come up at any time on the way in.
  // Being in the scene and in a room isn't enough either: the elements must be fully loaded.
  const bool there = Until([this] {
    if (Quelt::UI::QueltPopup::IsOpen()) {  // whether files may be downloaded
      stage.Run(0.5);
      stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
    }
    return In("GeneralScene") && Multiplayer::InRoom() && SceneMaker::Instance &&
           SceneMaker::Instance->IsSceneFullyLoaded;
  });
  if (there) QueltEditPresenter::Ensure().Session().SetEditing(true);
  return there;
}

bool SpaceVisit::GoHome() {
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  return Until([] { return In("HomeScene") && Multiplayer::Client().ready(); });
}

TP OwnSpace::Texts(int count) {
  TP level;
  for (int i = 0; i < count; ++i) {
    TPTexte words;
    words.Text = "Step " + std::to_string(i);
    words.randomNumber = std::to_string(10000000 + i);
    // Rows of 40 along X, one behind the other along Z, so that no two texts share a place: number
    // 85 gets X 5, Z 2 and the id 10000085.
    words.PositionX = std::to_string(i % 40);
    words.PositionZ = std::to_string(i / 40);
    level.Textes.push_back(words);
  }
  return level;
}

void OwnSpace::ForgetRooms() {
  service.Leave();
  service.ForgetRooms();
  service.Return();
  // The line to the rooms has to be ready again before the next visit.
  Until([] { return Multiplayer::Client().ready(); });
}

RuntimeMadeObject& SpaceVisit::Element(std::string_view id) {
  RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
  Expect(element, "There is no element " + std::string(id));
  return *element;
}

bool SpaceVisit::KeepAll() {
  Task<bool> saving = SceneSaver::Instance->SaveNow();
  // False both when the time runs out and when the saving itself fails.
  return Until([&] { return saving.Done(); }) && saving.Result();
}

void SpaceVisit::Move(std::string_view id, Vector3 to) {
  auto& target = *Element(id).node().Get<QueltEditTarget>();
  target.Claim();
  // An element can be moved only once the claim has been granted, which may take some frames.
  Expect(Until([&] { return target.CanWrite(); }), "It isn't given away: " + std::string(id));
  // Turned and enlarged as well, so that one move changes place, rotation and scale.
  target.MoveTo({to, Quaternion::Euler({0, 30, 0}), One * 1.5f});
}
