/*
 * Applies what is decided about a person in a room: mute, voice range, freeze, promotion, ban and
 * a fresh look at their rights. Tell keeps a call on that person's view together with the sender's
 * name, and OnSpawned ties the call names to the handlers. The handlers that carry a state store
 * it on whichever copy they reach, then go on only where player().mine holds, so notices and
 * screen changes stay with the person concerned. Rights take a longer way: the old answer is
 * remembered, the service is asked, and SayMayEdit compares the two.
 */
#include "app/order/AdminstratedPlayer.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/AlertSaver.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/order/AdminstrateRoom.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/MainSceneUI.h"
#include "app/room/QueltSharedHud.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "base/Text.h"

using namespace Quelt::UI;

namespace {

constexpr char32_t SilentGlyph = 0xE02B, HandGlyph = 0xE925;

// A name of nothing but spaces counts as none and gives way to a translated word; another is
// returned untrimmed.
std::string Name(const std::string& by) { return Text::Trim(by).empty() ? QueltLoc::Get("admin.someone") : by; }

void Say(std::string_view key, ToastKind kind, const std::string& by) {
  QueltToasts::Show(QueltLoc::Get(key, {Name(by)}), kind, 5);
}

// Raises or lowers a notice that stays, unlike the toast of Say. The closure has its own copies of
// the key and the name, so it doesn't lean on the caller's string_view or reference.
void Stand(std::string_view notice, bool on, char32_t glyph, std::string_view titleKey, const std::string& by) {
  if (!on) return QueltStandingNotice::Lower(notice);
  const auto say = [key = std::string(titleKey), by] {
    return QueltStandingNotice::Words{QueltLoc::Get(key), QueltLoc::Get("admin.standing.by", {Name(by)})};
  };
  QueltStandingNotice::Raise(notice, glyph, say, ColorRole::Warning, notice == QueltStandingNotice::Frozen);
}

}  // namespace

// Null until the local player exists, so callers have to check.
AdminstratedPlayer* AdminstratedPlayer::Mine() {
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  return me ? me->node().Get<AdminstratedPlayer>() : nullptr;
}

// Owners are compared by address: it must be the room's own RoomPlayer, as a copy would match
// nobody.
AdminstratedPlayer* AdminstratedPlayer::Of(const RoomPlayer& player) {
  for (const auto& one : PlayerNetworkSetup::Live.Get()) {
    if (one && one->owner() == &player) return one->node().Get<AdminstratedPlayer>();
  }
  return nullptr;
}

// The view is that of the person it is about, but the name is that of whoever plays here. A blank
// username falls back to the client's nickname.
void AdminstratedPlayer::Tell(std::string_view call, bool on) {
  const UserData* user = UserData::Instance.Get();
  const bool named = user && !Text::Trim(user->username).empty();
  view().Keep(call, on, named ? user->username : Multiplayer::Client().me().nickname);
}

// Each copy registers the handlers and listens for changed rights, also those of other people; the
// handlers themselves sort out whom it concerns.
void AdminstratedPlayer::OnSpawned(NetView& view) {
  Calls& calls = view.view().calls;
  calls.Add(std::string(Mute), this, &AdminstratedPlayer::RPC_SetMuted);
  calls.Add(std::string(Range), this, &AdminstratedPlayer::RPC_SetVoiceRange);
  calls.Add(std::string(Freeze), this, &AdminstratedPlayer::RPC_SetFrozen);
  calls.Add(std::string(Promote), this, &AdminstratedPlayer::RPC_SetAdmin);
  calls.Add(std::string(Ban), this, &AdminstratedPlayer::RPC_SetBanned);
  calls.Add(std::string(Refresh), this, &AdminstratedPlayer::RPC_RefreshScenePermissions);
  Quelt::Creator::QueltCreatorNet::PlayerChanged->Listen(this, &AdminstratedPlayer::HearRights);
}

// The standing notices are not part of this node, so they are taken down by hand. Without the test
// for mine, another person's leaving would lower the notices of who plays here.
void AdminstratedPlayer::OnDestroy() {
  auto* player = node().Get<PlayerNetworkSetup>();
  if (!player || !player->mine) return;
  QueltStandingNotice::Lower(QueltStandingNotice::Muted);
  QueltStandingNotice::Lower(QueltStandingNotice::Frozen);
}

// ---- what is done to who plays here

void AdminstratedPlayer::RPC_SetMuted(bool muted, const std::string& by) {
  PhotonRecorderManager* recorder = PhotonRecorderManager::Instance.Get();
  if (muted && player().mine && recorder) recorder->setStatus(false);    // before it refuses to be touched
  const bool changes = std::exchange(player().isMuted, muted) != muted;  // "Unmute all" is told to everybody
  // Up to here it runs on every copy, so that isMuted() is right for others too; the microphone
  // buttons below are those of the muted person's own screen.
  if (!player().mine) return;
  if (MainSceneUI* screen = MainSceneUI::Instance.Get()) {
    for (Node* button : {screen->micMute.Get(), screen->micUnmute.Get()}) {
      button->Get<QueltButton>()->SetInteractable(!muted);
    }
    screen->changeMicStatus();
  }
  // The toast needs a real change, but Stand is called either way: a second mute passes on the
  // name of whoever sent it last.
  if (!muted && changes) Say("admin.notice.unmuted", ToastKind::Info, by);
  Stand(QueltStandingNotice::Muted, muted, SilentGlyph, "admin.standing.muted", by);
}

void AdminstratedPlayer::RPC_SetVoiceRange(bool global, const std::string& by) {
  // The exchange comes first in the condition so that copies of other people store the flag as
  // well. The same value twice, such as global after global, ends here without a toast.
  if (std::exchange(isGlobalVoice, global) == global || !player().mine) return;
  Say(global ? "admin.notice.voiceGlobal" : "admin.notice.voiceLocal", global ? ToastKind::Warning : ToastKind::Info,
      by);
}

void AdminstratedPlayer::RPC_SetFrozen(bool frozen, const std::string& by) {
  const bool changes = std::exchange(player().isFrozen, frozen) != frozen;
  if (!player().mine) return;
  if (!frozen && changes) Say("admin.notice.unfrozen", ToastKind::Success, by);
  Stand(QueltStandingNotice::Frozen, frozen, HandGlyph, "admin.standing.frozen", by);
}

void AdminstratedPlayer::RPC_SetAdmin(bool promoted, const std::string& by) {
  // Storing comes before the test for mine, as the list on other screens reads isAdmin from their
  // copies.
  if (std::exchange(isAdmin, promoted) == promoted || !player().mine) return;  // two may say so at once
  AdminstrateRoom::Close();
  QueltSharedHud::Refresh();
  Say(promoted ? "admin.notice.promoted" : "admin.notice.demoted", promoted ? ToastKind::Success : ToastKind::Info, by);
}

// The service has written the ban, and lets nobody in who has one.
void AdminstratedPlayer::RPC_SetBanned() {
  // An owner or global administrator who gets this call stays in the room.
  if (!player().mine || ScenePermissionService::IsOwnerOrGlobalAdmin()) return;
  // Set before leaving, since the message is meant for the menu that comes after the room.
  AlertSaver::setAlertForMainMenu(true, QueltLoc::Get("admin.notice.banned"));
  if (VirtualWorldManager* keeper = VirtualWorldManager::Instance.Get()) keeper->LeaveRoomAtOnce();
}

void AdminstratedPlayer::RPC_RefreshScenePermissions() {
  if (!player().mine) return;
  ScenePermissionService& rights = ScenePermissionService::Instance();
  // Keeps the answer from before the question, to be compared in SayMayEdit. If nothing was loaded
  // yet, mayEdit_ stays as it was, at first false, so a first yes is announced and a first no is
  // not.
  if (rights.isLoaded) mayEdit_ = rights.MayEditScene();
  // Listens before it asks, so that an answer can't slip by.
  rights.OnPermissionsResolved.Listen(this, &AdminstratedPlayer::SayMayEdit);
  rights.FetchForCurrentScene();
}

// The scene's owner may be elsewhere when they give the right to edit it or take it back.
void AdminstratedPlayer::HearRights(RoomPlayer* who, const RoomTable& changes) {
  // Changes to other people, or to properties other than the right, don't lead to a question to
  // the service.
  if (player().mine && who == player().owner() && changes.Find(SceneMakers::Right)) RPC_RefreshScenePermissions();
}

// The tools for makers come or go with it.
void AdminstratedPlayer::SayMayEdit() {
  ScenePermissionService& rights = ScenePermissionService::Instance();
  // One answer for one question: later results that somebody else asked for are not announced
  // here.
  rights.OnPermissionsResolved.Stop(this);
  const bool now = rights.MayEditScene();
  if (std::exchange(mayEdit_, now) == now) return;
  QueltToasts::ShowKey(now ? "admin.notice.mayEdit" : "admin.notice.mayNotEdit",
                       now ? ToastKind::Success : ToastKind::Warning, 8);
}
