/*
 * Takes the person through a dropped line back into the room, or out of it to the home scene.
 * OnDisconnected decides between the two. While Rejoin runs, it and the client's events talk
 * through attempt_: the routine sets Waiting, and the events write how the try ended. Leaving on
 * purpose sets leaveWanted_, which is not cleared again and keeps new attempts from starting.
 * LeaveNow mostly just begins the way out; the client's events carry it on through OnLeft and
 * OnDisconnected to GoHome, and LoadHome opens the scene.
 */
#include "app/network/VirtualWorldManager.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/files/downloads/AlertSaver.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/RoomManager.h"
#include "app/network/UnsavedWork.h"
#include "base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/web/WebRequest.h"
#include "rooms/wire/ShownOut.h"

using Quelt::UI::QueltLoc;
using Quelt::UI::QueltToasts;
using Quelt::UI::ToastKind;

namespace {

void LogWarning(const std::string& text) { Log::Warning("[VirtualWorldManager] " + text); }

// Asks again and again whether the service can be reached.
class ServiceWatch {
 public:
  // Meant to be called every frame: one request runs at a time, and they start at least 2 seconds
  // apart. Each finished one is judged once. A 404 counts as reachable, since something answered;
  // a 503 or a status of 0 doesn't.
  bool Answers() {
    constexpr double Pause = 2;  // seconds
    if (asked_ && !asked_->Done()) return false;
    const Own<WebRequest> answered = std::exchange(asked_, nullptr);
    if (answered && answered->status > 0 && answered->status < 500) return true;
    if (Clock::RealTime() < next_) return false;
    next_ = Clock::RealTime() + Pause;
    asked_ = Make<WebRequest>("GET", Online::Backend().address + "/");
    asked_->timeout = 5;
    asked_->Send(Online::Way()).Forget();
    return false;
  }

 private:
  Own<WebRequest> asked_;
  double next_ = 0;
};

}  // namespace

// A cause that isn't listed here, None among them, counts as final and starts no attempt.
bool VirtualWorldManager::CanRejoin(Cause cause) {
  switch (cause) {
    case Cause::ExceptionOnConnect:
    case Cause::NameLookUp:
    case Cause::Exception:
    case Cause::SendException:
    case Cause::ReceiveException:
    case Cause::ServerTimeout:
    case Cause::ClientTimeout:
    case Cause::ServerReasonUnknown: return true;
    default: return false;
  }
}

// Also true in the moment between the drop and StartRejoin, when the client is already idle but
// rejoining_ isn't set yet.
bool VirtualWorldManager::DropWillRejoin() {
  VirtualWorldManager* keeper = Instance.Get();
  if (!keeper || keeper->leaveWanted_ || RoomManager::Switching()) return false;
  RoomClient& client = Multiplayer::Client();
  return keeper->rejoining_ || (client.state() == RoomClient::State::Idle && CanRejoin(client.lastCause()));
}

bool VirtualWorldManager::Stays() { return Multiplayer::InRoom() || DropWillRejoin(); }

// ---- its life

void VirtualWorldManager::OnCreate() {
  // The first one stays. OnDestroy clears Instance only for the component it points to, so the end
  // of a second one doesn't unset it.
  if (Instance.Get()) return Destroy(node());
  Instance = this;
  wasInRoom_ = Multiplayer::InRoom();  // its line may end before the first frame
}

void VirtualWorldManager::OnEnable() {
  RoomClient& client = Multiplayer::Client();
  client.RoomJoined.Listen(this, &VirtualWorldManager::OnJoined);
  client.RoomLeft.Listen(this, &VirtualWorldManager::OnLeft);
  client.PlayerEntered.Listen(this, &VirtualWorldManager::OnEntered);
  client.RoomPropertiesChanged.Listen(this, &VirtualWorldManager::OnProperties);
  client.NotTaken.Listen(this, &VirtualWorldManager::OnNotTaken);
  client.JoinFailed.Listen(this, &VirtualWorldManager::OnJoinFailed);
  client.Disconnected.Listen(this, &VirtualWorldManager::OnDisconnected);
  Application::Now().focusChanged.Listen(this, &VirtualWorldManager::ComeBack);
  Application::Now().pauseChanged.Listen(this, &VirtualWorldManager::OnPause);
}

void VirtualWorldManager::OnDisable() {
  RoomClient& client = Multiplayer::Client();
  client.RoomJoined.Stop(this);
  client.RoomLeft.Stop(this);
  client.PlayerEntered.Stop(this);
  client.RoomPropertiesChanged.Stop(this);
  client.NotTaken.Stop(this);
  client.JoinFailed.Stop(this);
  client.Disconnected.Stop(this);
  Application::Now().focusChanged.Stop(this);
  Application::Now().pauseChanged.Stop(this);
}

void VirtualWorldManager::OnDestroy() {
  if (Instance.Get() == this) Instance = nullptr;
}

void VirtualWorldManager::OnStart() {
  // Must come before ComeBack: Rejoinable refuses while this is false, and a line that dropped
  // during loading would never be taken up again.
  wasInRoom_ = true;
  // The line may have dropped while the scene was loading.
  ComeBack(true);
  Cause cause = Multiplayer::Client().lastCause();
  // ComeBack may just have begun to rejoin. If it didn't, nothing else would bring the person out
  // of this scene.
  if (Lost() && !rejoining_ && !QueltConnectionTrouble::Expected(cause)) GoHome(cause);
}

bool VirtualWorldManager::Lost() {
  return Multiplayer::Client().state() == RoomClient::State::Idle && !Multiplayer::Client().room();
}

void VirtualWorldManager::ComeBack(bool here) {
  Cause cause = Multiplayer::Client().lastCause();
  // Runs on every return to the program too, so rejoining_ has to be checked, or each one would
  // start the attempts and their time limit afresh.
  if (here && Lost() && !rejoining_ && Rejoinable(cause)) StartRejoin(cause);
}

void VirtualWorldManager::OnProperties(const RoomTable& changes) {
  const auto* why = changes.Get<std::string>(Protocol::ShownOut::Key);
  if (why && !leaveWanted_)  // said at home
    AlertSaver::setAlertForMainMenu(
        true, QueltLoc::Get(*why == Protocol::ShownOut::Deleted ? "room.shownOut.deleted" : "room.shownOut.closed"));
  if (changes.Get<bool>(Protocol::Unsaved)) QueltToasts::Show(QueltLoc::Get("room.unsaved"), ToastKind::Warning, 20);
}

void VirtualWorldManager::OnNotTaken(const std::string&) {
  constexpr double Pause = 30;  // seconds; it may be many things at once
  // Zero means not told yet. Told at second 100, it stays quiet until 130 and then speaks again at
  // the next refusal.
  if (toldFullAt_ && Clock::RealTime() - toldFullAt_ < Pause) return;
  toldFullAt_ = Clock::RealTime();
  QueltToasts::Show(QueltLoc::Get("room.full.things"), ToastKind::Warning, 10);
}

void VirtualWorldManager::OnEntered(RoomPlayer& player) {
  Log::Info(player.nickname + " Player count : " + std::to_string(Multiplayer::Client().room()->players.size()));
}

// ---- leaving

void VirtualWorldManager::LeaveRoomAndLoadHomeScene() {
  if (VirtualWorldManager* keeper = Instance.Get()) return keeper->LeaveOnceSaved();
  if (Multiplayer::InRoom()) Multiplayer::Client().Leave();
  if (BundleLoader::Instance) BundleLoader::Instance->LoadScene("HomeScene");
}

void VirtualWorldManager::LeaveOnceSaved() {
  if (leaving_) return;
  if (!RoomSaveUnderWay() || !Multiplayer::InRoom()) return LeaveNow();
  // Set before the wait, so a line that drops during the save leads home and not into a rejoin.
  leaveWanted_ = true;
  StopRejoining();
  leaving_ = Run(LeaveAfterSave());
}

void VirtualWorldManager::LeaveRoomAtOnce() {
  // The waiting routine would otherwise call LeaveNow a second time once the save ends.
  if (leaving_) leaving_->Stop();
  leaving_ = nullptr;
  LeaveNow();
}

void VirtualWorldManager::MarkLeavingOnPurpose() {
  leaveWanted_ = true;
  StopRejoining();
}

Routine VirtualWorldManager::LeaveAfterSave() {
  co_await UnsavedWork::SavesEnd();
  // Cleared before LeaveNow, which may reach GoHome: that stops whatever leaving_ holds, and it
  // would be this very routine.
  leaving_ = nullptr;
  LeaveNow();
}

bool VirtualWorldManager::RoomSaveUnderWay() { return UnsavedWork::IsSaving(); }

// Each branch picks up where the client stands. In a room, RoomLeft follows and leads on. Between
// two rooms no such event is due, so OnLeft is called directly. With a line but no room, the
// disconnect leads home. With neither, there is nothing to wait for.
void VirtualWorldManager::LeaveNow() {
  MarkLeavingOnPurpose();
  RoomClient& client = Multiplayer::Client();
  if (client.room()) {
    (*leaving)();
    client.Leave();
    Run(LeaveUnheard(Own<JoinedRoom>(client.room())));
  } else if (RoomManager::Switching()) {
    OnLeft();
  } else if (client.state() != RoomClient::State::Idle) {
    client.Disconnect();
  } else {
    GoHome();
  }
}

// Nobody waits at the door for a service that doesn't answer.
Routine VirtualWorldManager::LeaveUnheard(Own<JoinedRoom> room) {
  co_await RealSeconds(2);
  // The routine owns the room, so no other can get its address meanwhile, and equal pointers mean
  // that the person is still in the one they wanted to leave.
  if (Multiplayer::Client().room() == room.Get()) Multiplayer::Client().Disconnect();
}

void VirtualWorldManager::OnLeft() {
  RoomClient& client = Multiplayer::Client();
  // Without a switch the line goes too, and OnDisconnected then brings the person home. A switch
  // keeps the line for the next room.
  if (!RoomManager::Switching()) return client.Disconnect();
  if (client.ready())
    client.EnterLobby();
  else
    QueltPhotonAuth::Connect();
}

// ---- home

void VirtualWorldManager::GoHome(Cause lost) {
  MarkLeavingOnPurpose();
  // Kept for a Disconnected that arrives later: OnDisconnected then passes this cause on, so the
  // message at home stays the same. After an ordinary leave it is None, and nothing is said.
  lost_ = lost;
  if (SigningOut()) return;
  if (leaving_) leaving_->Stop();
  leaving_ = Run(LoadHome(lost));
}

Routine VirtualWorldManager::LoadHome(Cause lost) {
  BundleLoader& loader = *BundleLoader::Instance.Get();
  while (loader.IsLoading) co_await NextFrame();
  // Asked again although GoHome did, because signing out may have begun while the loader was busy.
  if (SigningOut()) co_return;  // that opens the sign-in screen
  // This component goes with its scene: what is said at home is said by nobody in particular.
  Own<VirtualWorldManager> keep(this);
  loader.LoadScene("HomeScene", Action<>([keep, lost] { keep->Home(lost); }));
}

void VirtualWorldManager::Home(Cause lost) {
  onLeaveRoom();
  if (lost == Cause::None) return;
  if (!CanGoBackIn()) {
    const bool tour = TPSaver::Instance && TPSaver::Instance->sceneID == TPSaver::TourRoom;
    return QueltConnectionTrouble::BackToMenu("photon.lost.title", tour ? "photon.lost.tour" : "photon.lost.body",
                                              NameOf(lost), false);
  }
  const std::string words = elsewhere_ ? "photon.elsewhere" : "photon.lost";
  Quelt::UI::QueltPopup::Ask(QueltLoc::Get(words + ".title"), QueltLoc::Get(words + ".body"),
                             QueltLoc::Get("photon.lost.rejoin"), QueltLoc::Get("common.close"),
                             Action<>(&VirtualWorldManager::GoBackIn));
}

bool VirtualWorldManager::CanGoBackIn() {
  TPSaver* chosen = TPSaver::Instance.Get();
  // GoBackIn does no more than fire enterAgain, so going back is offered only if that event is
  // heard.
  return SceneData::instance.Get() && chosen && chosen->sceneID != TPSaver::TourRoom && enterAgain->Heard();
}

void VirtualWorldManager::GoBackIn() { (*enterAgain)(); }

// ---- coming back

void VirtualWorldManager::OnDisconnected(Cause cause) {
  Log::Info(std::string("[VirtualWorldManager] Disconnected: ") + NameOf(cause));
  // The order of these checks matters. A change of rooms is no loss. A drop during an attempt ends
  // just that try; starting over would renew the waits and keptUntil_ without end.
  if (RoomManager::Switching()) return;
  if (rejoining_)
    attempt_ = Attempt::Dropped;
  else if (Rejoinable(cause))
    StartRejoin(cause);
  else if (QueltConnectionTrouble::Expected(cause))
    GoHome();
  else
    GoHome(leaveWanted_ ? lost_ : cause);  // who is on the way out misses no line
}

void VirtualWorldManager::StartRejoin(Cause cause) {
  rejoining_ = true;
  attempt_ = Attempt::None;
  lost_ = cause;
  keptUntil_ = Clock::RealTime() + PlaceKept;
  LogWarning(std::string("Connection lost (") + NameOf(cause) + "); trying to rejoin the room.");
  QueltToasts::Show(QueltLoc::Get("photon.reconnecting"), ToastKind::Warning, 60);
  if (coming_) coming_->Stop();
  coming_ = Run(Rejoin());
}

Routine VirtualWorldManager::Rejoin() {
  constexpr float LongWait = 8;  // seconds
  RoomClient& client = Multiplayer::Client();
  ServiceWatch service;
  double until = 0;
  // A wait is taken from the list only when the last one is over. If the service answers 3 seconds
  // into the 8 and the try fails a second later, the remaining 4 are waited before the 16 begin.
  // The second condition lets the last wait be used up the same way. The waits add up to 31
  // seconds, but slow tries come on top, so keptUntil_ may end the loop first.
  for (size_t tries = 0; tries < RejoinWaits.size() || Clock::RealTime() < until;) {
    if (Clock::RealTime() >= until) until = Clock::RealTime() + RejoinWaits[tries++];
    // A long wait ends as soon as the service answers. If that try fails, the rest of the wait follows.
    while (Clock::RealTime() < until && !(RejoinWaits[tries - 1] >= LongWait && service.Answers()))
      co_await NextFrame();
    if (!rejoining_) co_return;
    if (Clock::RealTime() > keptUntil_) break;
    if (client.state() != RoomClient::State::Idle) client.Disconnect();
    for (double begun = Clock::RealTime(); client.state() != RoomClient::State::Idle && Clock::RealTime() < begun + 5;)
      co_await NextFrame();
    // Set only after the client is idle: the Disconnect above comes back through OnDisconnected as
    // Dropped, which would end this try at once.
    attempt_ = Attempt::Waiting;
    if (!client.ReconnectAndRejoin()) break;
    for (double begun = Clock::RealTime();
         rejoining_ && attempt_ == Attempt::Waiting && Clock::RealTime() < begun + 15;)
      co_await NextFrame();
    if (!rejoining_) co_return;
    // Only a refusal is final. After a drop, or 15 seconds without a result, the next round
    // disconnects what still hangs and tries again.
    if (attempt_ == Attempt::Refused) break;
  }
  // Cleared first, since GiveUp reaches StopRejoining, which would stop this routine in the middle
  // of going home.
  coming_ = nullptr;
  GiveUp();
}

// One way out may come through here several times, as LeaveNow and GoHome both do, and
// leftAfterDrop fires each time. Its listeners must bear that, and hear it even if nobody was
// rejoining.
void VirtualWorldManager::StopRejoining() {
  (*leftAfterDrop)();
  if (std::exchange(rejoining_, false)) QueltToasts::Dismiss(QueltLoc::Get("photon.reconnecting"));
  if (coming_) coming_->Stop();
  coming_ = nullptr;
}

void VirtualWorldManager::GiveUp() {
  rejoining_ = false;
  QueltToasts::DismissAll();
  LogWarning("Could not rejoin the room; back to the menu.");
  GoHome(lost_);
}

void VirtualWorldManager::OnJoined() {
  wasInRoom_ = true;
  // An ordinary join ends here. After a drop, clearing the flag also ends Rejoin at its next look.
  if (!std::exchange(rejoining_, false)) return;
  attempt_ = Attempt::Joined;
  lost_ = Cause::None;
  if (BundleSpawner* spawner = BundleSpawner::Instance.Get()) spawner->BeginReplayWindow();
  QueltToasts::DismissAll();
  QueltToasts::Success(QueltLoc::Get("photon.reconnected"));
  Log::Info("[VirtualWorldManager] Back in the room after a dropped connection (actor " +
            std::to_string(Multiplayer::Client().me().actor) + ").");
}

void VirtualWorldManager::OnJoinFailed(RoomClient::How, int code, const std::string& message) {
  if (!rejoining_) return;
  LogWarning("Rejoin refused (" + std::to_string(code) + " " + message + ").");
  elsewhere_ = code == Protocol::GoesOnElsewhere;
  // StillPresent is worth another try, so it counts like a dropped line; every other code ends the
  // attempts. elsewhere_ then picks the words that Home shows.
  attempt_ = code == Protocol::StillPresent ? Attempt::Dropped : Attempt::Refused;
}
