/*
 * Carries a wish to enter a room through the client's events until the world is loading.
 * OnEnterButtonClicked sets joiningRoom; from there the way leads out of the present room, if
 * there is one, through the lobby to JoinOrCreate, and OnJoined loads the scene that the room
 * names. joiningRoom says that somebody is waiting, asked_ that a request for this wish was sent;
 * the handlers need both to tell a wanted answer from a late one. Failures are tried again a few
 * times or end in a dialog. Without a wish, a lost line only leads back to the lobby.
 */
#include "app/network/RoomManager.h"

#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/InviteRules.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "base/Log.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;
using Quelt::UI::QueltToasts;

namespace {

struct Invitation {
  int scene = 0;
  std::string room;
};
PerRun<Invitation> preferred;

SceneData* Chosen() { return SceneData::instance.Get(); }
int SceneId() { return TPSaver::Instance.Get() ? TPSaver::Instance->sceneID : 0; }
bool Solo() { return Chosen() && Chosen()->roomMode == SceneData::Solo; }
void Warn(const std::string& text) { Log::Warning("[RoomManager] " + text); }

}  // namespace

void RoomManager::OnCreate() { Instance = this; }

void RoomManager::OnEnable() {
  RoomClient& client = Multiplayer::Client();
  client.Connected.Listen(this, &RoomManager::OnConnected);
  client.LobbyEntered.Listen(this, &RoomManager::OnLobby);
  client.RoomJoined.Listen(this, &RoomManager::OnJoined);
  client.RoomLeft.Listen(this, &RoomManager::OnLeft);
  client.JoinFailed.Listen(this, &RoomManager::OnJoinFailed);
  client.Disconnected.Listen(this, &RoomManager::OnDisconnected);
}

void RoomManager::OnDisable() {
  RoomClient& client = Multiplayer::Client();
  client.Connected.Stop(this);
  client.LobbyEntered.Stop(this);
  client.RoomJoined.Stop(this);
  client.RoomLeft.Stop(this);
  client.JoinFailed.Stop(this);
  client.Disconnected.Stop(this);
}

void RoomManager::OnStart() {
  RoomClient& client = Multiplayer::Client();
  if (client.room()) return;
  if (client.ready())
    client.EnterLobby();
  else
    QueltPhotonAuth::Connect();
}

// ---- what is asked for

void RoomManager::setMode(const std::string& label) {
  if (Chosen()) Chosen()->modeName = label;
}

std::string RoomManager::MatchKey() const {
  // A scene goes before a space: with scene 12 and space 7 the key is "scene:12". JoinOrCreate
  // looks for a room with an equal key. Alone, or with neither number, the room's name is the key.
  if (Solo()) return RoomName;
  if (SceneId() > 0) return "scene:" + std::to_string(SceneId());
  if (Chosen() && Chosen()->spaceApiId > 0) return "space:" + std::to_string(Chosen()->spaceApiId);
  return RoomName;
}

std::string RoomManager::NewGameId() {
  // The six characters at the end tell rooms for the same scene apart, as in
  // "scene-12-together-3fa09c".
  std::string mode = Solo() ? "solo" : "together", ending = Secure::HexId().substr(0, 6);
  int space = Chosen() ? Chosen()->spaceApiId : 0;
  std::string what = SceneId() == TPSaver::TourRoom ? "tour"
                     : SceneId() > 0                ? "scene-" + std::to_string(SceneId())
                     : space > 0                    ? "space-" + std::to_string(space)
                                                    : "room";
  return what + "-" + mode + "-" + ending;
}

RoomClient::Options RoomManager::NewRoomOptions() const {
  return {.players = 20,
          .placeKept = RejoinWindowMs,
          .emptyKept = EmptyRoomKeptMs,
          .properties = {{"RoomName", RoomName}, {"SceneName", SceneName}, {"MatchKey", MatchKey()}},
          .shown = {"RoomName", "SceneName", "MatchKey"}};
}

void RoomManager::PreferRoom(int sceneId, const std::string& room) {
  preferred = Quelt::Invites::InviteRules::IsRoomOf(room, sceneId) ? Invitation{sceneId, room} : Invitation{};
}

std::string RoomManager::TakePreferredRoom() {
  // Taken out whatever comes of it: an invitation that doesn't fit this join is gone for the next
  // one too.
  Invitation taken = std::exchange(preferred.Get(), {});
  return taken.scene > 0 && !Solo() && SceneId() == taken.scene ? taken.room : "";
}

void RoomManager::CancelJoin() {
  // If the room's answer still comes, OnJoined finds no wish and leaves.
  joiningRoom = false;
  tryingRoom_.clear();
  preferred = Invitation{};
  passedBy = RoomPassedBy{};
}

// ---- joining

void RoomManager::OnEnterButtonClicked(const std::string& room, const std::string& scene) {
  createRetries = 0;
  joiningRoom = true;
  // With this false, OnJoined leaves a room that was asked for earlier, and OnJoinFailed sends the
  // new request instead of reporting the old failure.
  asked_ = false;
  passedBy = RoomPassedBy{};
  SceneName = scene;
  RoomName = room;
  Quelt::UI::QueltLoadingCover::Show(scene == LoadingSceneName ? "loading.connecting" : "boot.switching");
  RoomClient& client = Multiplayer::Client();
  if (client.room()) {
    // A save under way is waited for before leaving. One routine is enough for several clicks,
    // since the names are read only when the join is sent.
    if (!VirtualWorldManager::RoomSaveUnderWay())
      LeaveForGood();
    else if (!leaveAfterRoomSave)
      leaveAfterRoomSave = Run(LeaveAfterRoomSave());
  } else if (client.ready()) {
    JoinOrCreate();
  } else if (client.state() == RoomClient::State::Idle) {
    // In a state that is neither ready nor idle nothing is started; OnLobby takes up the wish when
    // the client gets there.
    QueltPhotonAuth::Connect();
  }
}

void RoomManager::LeaveForGood() {
  if (VirtualWorldManager* keeper = VirtualWorldManager::Instance.Get()) keeper->MarkLeavingOnPurpose();
  Multiplayer::Client().Leave();
}

Routine RoomManager::LeaveAfterRoomSave() {
  if (VirtualWorldManager* keeper = VirtualWorldManager::Instance.Get()) keeper->MarkLeavingOnPurpose();
  co_await UnsavedWork::SavesEnd();
  // Cleared before leaving, so that a later click can start a new wait. If CancelJoin was called
  // meanwhile, the person stays in the room.
  leaveAfterRoomSave = nullptr;
  if (joiningRoom && Multiplayer::InRoom()) LeaveForGood();
}

void RoomManager::OnConnected() {
  Log::Info("Connected to server again ");
  Multiplayer::Client().EnterLobby();
}

void RoomManager::OnLobby() {
  lobbyRetries = 0;
  onJoinLobby();
  if (!joiningRoom) return;
  Log::Info("My scene name" + SceneName);
  JoinOrCreate();
}

void RoomManager::JoinOrCreate() {
  asked_ = true;
  tryingRoom_ = TakePreferredRoom();
  if (!tryingRoom_.empty())
    Multiplayer::Client().JoinByName(tryingRoom_);
  else
    Multiplayer::Client().JoinOrCreate({{"MatchKey", MatchKey()}}, NewGameId(), NewRoomOptions());
}

void RoomManager::CreateAndJoinRoom() {
  asked_ = true;
  Multiplayer::Client().Create(NewGameId(), NewRoomOptions());
}

void RoomManager::JoinRandomRoom() {
  asked_ = true;
  Multiplayer::Client().JoinMatch({});
}

// The next join begins in the lobby.
void RoomManager::OnLeft() {
  if (Multiplayer::Client().ready()) Multiplayer::Client().EnterLobby();
}

void RoomManager::OnJoined() {
  tryingRoom_.clear();
  RoomClient& client = Multiplayer::Client();
  // Nobody wants this room any more, or it answers an earlier wish. Leaving leads through OnLeft
  // to the lobby, where OnLobby asks for the right room if joiningRoom is still set.
  if (!joiningRoom || !asked_) return client.Leave();
  // The room's next messages belong to the world that is loaded now.
  client.Hold(true);
  joiningRoom = false;
  const std::string* named = client.room()->properties.Get<std::string>("SceneName");
  std::string scene = named ? *named : SceneName;
  // A loading scene is no place to end in, so the chosen scene takes its stead, and "GeneralScene"
  // if that has no name.
  if (scene == LoadingSceneName || scene == "LoadingScene") scene = Chosen() ? Chosen()->SceneToLoadName : "";
  LoadWorld(scene.empty() ? "GeneralScene" : scene);
}

void RoomManager::LoadWorld(const std::string& scene) {
  QueltEntryClock::Mark("room joined; loading scene " + scene);
  if (TPSaver* saver = TPSaver::Instance.Get()) saver->sceneToLoadAfterLoading = scene;
  BundleLoader& loader = *BundleLoader::Instance.Get();
  if (Chosen() && Chosen()->isDLC) {
    // The room's scene opens over the general one, and this component is gone by then.
    loader.LoadScene("QueltSpaceGeneralScene", Action<>([scene] {
                       // The name is copied into both actions, since neither may reach into this
                       // component.
                       BundleLoader::Instance->LoadScene(scene, Action<>([scene] {
                                                           Scene* opened = Scenes::Named(scene);
                                                           if (opened) Scenes::SetActive(*opened);
                                                           Log::Info("Set scene active " + scene);
                                                         }),
                                                         SceneMode::Added, &RoomManager::WorldFailedToLoad);
                     }),
                     SceneMode::Alone, &RoomManager::WorldFailedToLoad);
  } else {
    loader.LoadScene(scene, {}, SceneMode::Alone, &RoomManager::WorldFailedToLoad);
  }
  (*entryDone)();
}

// ---- what goes wrong

void RoomManager::OnJoinFailed(RoomClient::How how, int code, const std::string& message) {
  std::string what = "(" + std::to_string(code) + " " + message + ")";
  // A failure that comes before this wish was sent belongs to an earlier one, so it doesn't count
  // against the retries.
  if (joiningRoom && !asked_) return JoinOrCreate();
  if (how == RoomClient::How::ByName && !tryingRoom_.empty() && joiningRoom) {
    // The invitation was spent when it was taken, so JoinOrCreate now goes by MatchKey. passedBy
    // keeps the room and the code.
    passedBy = RoomPassedBy{std::exchange(tryingRoom_, {}), code};
    Log::Info("[RoomManager] The invitation's room could not be joined " + what +
              "; joining the scene's shared room instead.");
    return JoinOrCreate();
  }
  // Ahead of the retries: these two refusals end the wish at once.
  if (code == Protocol::NotAllowed || code == Protocol::SentOut) {
    return JoinFailed("room.joinFailed.title",
                      code == Protocol::SentOut ? "room.joinFailed.sentOut" : "room.joinFailed.notAllowed", code, "");
  }
  // Has to come before the next line: without a wish, a failed match must not make a room.
  if (how == RoomClient::How::Match && !joiningRoom) return;
  if (how == RoomClient::How::Match && code == Protocol::NoMatch) return CreateAndJoinRoom();
  if (how == RoomClient::How::Create || how == RoomClient::How::MatchOrCreate) {
    Warn("Create failed " + what);
    // The counter passes at 0 and 1, so one click gets two more tries, and the third failure
    // reaches the dialog.
    if (joiningRoom && createRetries++ < 2) return JoinOrCreate();
  }
  JoinFailed("room.joinFailed.title", "room.joinFailed.body", code, message);
}

void RoomManager::JoinFailed(const std::string& titleKey, const std::string& bodyKey, int code,
                             const std::string& message) {
  Warn("Could not enter the room (" + std::to_string(code) + " " + message + ")");
  // Clears the wish, so that it gets one dialog at most; without a wish the log is enough.
  if (!std::exchange(joiningRoom, false)) return;
  QueltConnectionTrouble::BackToMenu(titleKey, bodyKey, message, false);
}

void RoomManager::OnDisconnected(Cause cause) {
  // A refused log-in is left to QueltPhotonAuth, which listens to the client itself.
  if (cause == Cause::AuthenticationRefused || QueltConnectionTrouble::Expected(cause)) return;
  if (joiningRoom) return JoinFailed("photon.lost.title", "photon.lost.joining", 0, NameOf(cause));
  if (!BundleLoader::Instance->IsLoading) ReconnectLobby(cause);
}

void RoomManager::ReconnectLobby(Cause cause) {
  // Drops in a row wait 1, 3 and 8 seconds; the fourth shows the dialog. OnLobby sets the count
  // back to 0.
  if (VirtualWorldManager::CanRejoin(cause) && lobbyRetries < static_cast<int>(LobbyRetryWaits.size())) {
    Run(ConnectAfter(LobbyRetryWaits[static_cast<size_t>(lobbyRetries++)]));
    return;
  }
  Warn(std::string("The lobby could not reconnect (") + NameOf(cause) + ").");
  lobbyRetries = 0;
  QueltConnectionTrouble::BackToMenu("photon.lost.title", "photon.offline.body", "", true);
}

Routine RoomManager::ConnectAfter(float seconds) {
  co_await RealSeconds(seconds);
  // Looked at after the wait, as by then somebody may have clicked, signed out or connected.
  if (!joiningRoom && !VirtualWorldManager::SigningOut() && Multiplayer::Client().state() == RoomClient::State::Idle)
    QueltPhotonAuth::Connect();
}

void RoomManager::WorldFailedToLoad(const std::string& reason) {
  Warn("The world could not be loaded: " + reason);
  if ((*leftLoadingJustNow)()) return;
  (*QueltConnectionTrouble::leaveLoading)();
  QueltConnectionTrouble::BackToMenu("room.joinFailed.title", "world.error.download", "", false);
}
