/*
 * Shows those who keep order in a room a window with a row for each person, to mute, freeze,
 * promote or send out people, or to go to them. Toggle makes the window and puts this component on
 * it. Each frame a text of names and states is compared with the last one, and only a difference
 * leads to a new count and new rows. The buttons therefore don't redraw anything themselves: they
 * tell the person's AdminstratedPlayer, and the changed state shows up in that text. Promotion can
 * also go to the backend, which keeps the right to edit the scene.
 */
#include "app/order/AdminstrateRoom.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/SmallestLetters.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/InLine.h"
#include "app/network/Multiplayer.h"
#include "app/people/moving/GoBeside.h"
#include "app/people/players/PlayerFace.h"
#include "app/people/voice/PlayerAudioRangeChanger.h"
#include "app/room/PlayerNotificationManager.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "base/Log.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Waits.h"

using namespace Quelt::Creator;
using Quelt::UI::Answer;
using Quelt::UI::QueltPhoneSize;
using Quelt::UI::QueltPopup;
using Quelt::UI::QueltToasts;
using Quelt::UI::SmallestLetters;
using Quelt::UI::ToastKind;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

constexpr float Width = 920, RowHeight = 44, HighestList = 480;
constexpr float Gap = 6;

// The headings and the buttons in the rows share this width, which keeps each button below its
// heading.
float ActionWidth() { return DeviceManager::IsHeadset() ? 104 : QueltPhoneSize::IsPhone() ? 88 : 74; }

PerRun<Own<CreatorModal>> shownPeople;

using QUELT::Notifications::PlayerNotificationManager;
using Severity = PlayerNotificationManager::Severity;

// Without a notification manager the message is dropped silently.
void Notify(const std::string& message, Severity severity) {
  if (auto* notifications = PlayerNotificationManager::Instance.Get()) notifications->ShowLocal(message, severity);
}

// Callers give only the scene and the user, so both rights keep their default and are sent as
// true.
struct ScenePermissionGrantRequest {
  int sceneId = 0, userId = 0;
  bool canEditScene = true, canEditScenarios = true;
  FIELDS(sceneId, userId, canEditScene, canEditScenarios)
};
struct ScenePermissionRevokeRequest {
  int sceneId = 0, userId = 0;
  FIELDS(sceneId, userId)
};
// success is optional because an answer that leaves it out is taken as a success.
struct ScenePermissionActionResponse {
  std::optional<bool> success;
  std::string message, error;
  FIELDS(success, message, error)
};

std::string NameOf(const AdminstratedPlayer& who) {
  const RoomPlayer* owner = who.player().owner();
  return owner && !owner->nickname.empty() ? owner->nickname : QueltLoc::Get("admin.someone");
}

// 0 stands for no account: atoi gives it for an empty userId or one that doesn't start with a
// number, while "57" gives 57.
int AccountOf(const RoomPlayer* person) { return person ? std::atoi(person->userId.c_str()) : 0; }

// Whether the person here can also say who edits the scene, which lasts longer than the room. A ready-made space has
// nothing to edit.
bool GivesEditing() { return ScenePermissionService::IsOwnerOrGlobalAdmin() && TPSaver::SceneId() > 0; }

// The owner of the scene and administrators: the service never sends them out.
bool Stays(const AdminstratedPlayer& who) {
  if (who.player().LoggedInTick && who.player().LoggedInTick->active()) return true;
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const int owner = maker && maker->myTP ? std::atoi(maker->myTP->OwnerId.value_or("").c_str()) : 0;
  // Without the test for owner > 0, a scene with no known owner would match a person with no
  // account, since both are 0.
  return owner > 0 && owner == AccountOf(who.player().owner());
}

// The right that the button gives and takes back. People who were given the right to edit keep it when the room has
// ended.
bool IsTrusted(const AdminstratedPlayer& who) {
  // Whoever can't give the right to edit sees only the promotion in the room. For the owner, a
  // person who may edit but isn't promoted counts as trusted as well, so the button offers to take
  // the right back.
  return who.isAdmin || (GivesEditing() && SceneMakers::Includes(who.player().owner()));
}

}  // namespace

// Toggle asks this before opening and OnFrame asks it again each frame, so the window closes once
// the right or the room is lost.
bool AdminstrateRoom::MayKeepOrder() {
  const AdminstratedPlayer* me = AdminstratedPlayer::Mine();
  return Multiplayer::InRoom() && (ScenePermissionService::IsOwnerOrGlobalAdmin() || (me && me->isAdmin));
}

CreatorModal* AdminstrateRoom::Modal() { return shownPeople->Get(); }
bool AdminstrateRoom::IsOpen() { return *shownPeople && (*shownPeople)->IsShown(); }
// shownPeople is emptied first and the window goes at the end of the function, so whatever asks
// IsOpen meanwhile hears no, and a second Close finds nothing to do.
void AdminstrateRoom::Close() { Own<CreatorModal> last = std::exchange(*shownPeople, nullptr); }

// Closing comes before the question of rights, so that an open window can be closed by anyone who
// has it.
void AdminstrateRoom::Toggle() {
  if (IsOpen()) return Close();
  if (!MayKeepOrder()) return;
  shownPeople = CreatorUI::MakeModal("QueltRoomPeople", "admin.title", Width);
  CreatorModal& modal = **shownPeople;
  modal.Closing.Listen(Action<>(&AdminstrateRoom::Close));
  // modal_ is set while the component is being added, because BuildHead builds into it right
  // afterwards.
  modal.canvas->node().Add<AdminstrateRoom>([&](AdminstrateRoom& list) { list.modal_ = modal; }).BuildHead();
  modal.Show(true);
}

void AdminstrateRoom::BuildHead() {
  headcount_ = Factory::Text(*modal_->title->node().parent(), "Headcount", Quelt::UI::TextRole::Caption);
  CreatorUI::Tone(*headcount_, ColorRole::TextMuted);
  Box& all = CreatorUI::Row(*modal_->body, "Everybody", 8, 40);
  const auto button = [&](std::string_view key, std::string_view icon, bool on) {
    return &CreatorUI::Button(all, key, ButtonVariant::Secondary, icon,
                              {this, [this, on] { ForOthers(AdminstratedPlayer::Mute, on); }}, ControlSize::Small);
  };
  everyone_.mute = button("admin.muteAll", "mic_off", true);
  everyone_.unmute = button("admin.unmuteAll", "mic", false);
  // -1 leaves both unselected until CountPeople knows the state. The first choice, 0, stands for
  // local and the second, 1, for global, in the order of the keys.
  const auto ranges = CreatorUI::Choice(
      *modal_->body, "Voices", {"admin.voiceAllLocal", "admin.voiceAllGlobal"}, -1,
      {this, [this](int chosen) { ForOthers(AdminstratedPlayer::Range, chosen == 1); }}, {"volume_up", "campaign"});
  everyone_.local = ranges[0];
  everyone_.global = ranges[1];
  // What the signs in the rows below are for.
  Box& heads = CreatorUI::Row(*modal_->body, "Heads", Gap, 22);
  CreatorUI::Spring(heads);
  // The order must be that of the buttons in AddRow: mute, range, freeze, promote, go to, ban.
  // Otherwise the headings would stand above the wrong signs.
  for (const char* key : {"admin.head.mute", "admin.head.range", "admin.head.freeze", "admin.head.promote",
                          "admin.head.teleport", "admin.head.ban"}) {
    Label& head = CreatorUI::Label(heads, key, Quelt::UI::TextRole::Caption, ColorRole::TextSecondary);
    SmallestLetters(head);
    Factory::Size(head.SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle), ActionWidth(), 22, 0);
  }
  CreatorUI::List people = CreatorUI::Scroll(*modal_->body, "People");
  people.content.node().Get<ColumnLayout>()->SetSpacing(6);
  people_ = people.content.node();
  scroll_ = people.view.node();
}

void AdminstrateRoom::OnFrame() {
  // This component lives on the window that Close lets go, so it returns at once and touches no
  // member afterwards. The check also makes sure of a room, which Shown and CountPeople use
  // without a test.
  if (!MayKeepOrder()) return Close();
  if (std::string now = Shown(); now != shown_) {
    shown_ = std::move(now);
    CountPeople();
    handleConnectedPlayers();
  }
}

// ---- the list

std::string AdminstrateRoom::Shown() {
  // The language is part of the text, so that a change of it redraws the rows. Person 3, Ann, who
  // is muted and nothing else, adds "|3Ann10000". A new sign in the rows needs its mark here, or
  // its change won't be drawn.
  std::string said = QueltLoc::Language();
  for (const auto& [actor, person] : Multiplayer::Client().room()->players) {
    if (person->inactive) continue;
    said += "|" + std::to_string(actor) + person->nickname;
    if (const AdminstratedPlayer* who = AdminstratedPlayer::Of(*person)) {
      for (bool one :
           {who->isMuted(), who->isFrozen(), who->isAdmin, who->isGlobalVoice, SceneMakers::Includes(person.Get())})
        said += one ? '1' : '0';
    }
  }
  return said;
}

// The person who mutes all goes on speaking, and doesn't count.
void AdminstrateRoom::CountPeople() {
  // A person who has no AdminstratedPlayer yet counts in people, but not in known, so someone
  // still joining doesn't affect the buttons.
  int people = 0, known = 0, others = 0, muted = 0, global = 0;
  for (const auto& [actor, person] : Multiplayer::Client().room()->players) {
    if (person->inactive) continue;
    ++people;
    const AdminstratedPlayer* who = AdminstratedPlayer::Of(*person);
    if (!who) continue;
    ++known;
    global += who->isGlobalVoice;
    others += !person->local;
    muted += !person->local && who->isMuted();
  }
  Quelt::UI::LocalizedText::Say(headcount_.Get(), people < 2 ? "admin.alone" : "admin.people", {people});
  // With two others of whom one is muted, 1 < 2 and 1 > 0 leave both buttons usable. Alone, both
  // counts are 0 and neither is.
  everyone_.mute->SetInteractable(muted < others);
  everyone_.unmute->SetInteractable(muted > 0);
  // If 2 of 3 have a global voice, neither choice is lit. The test for known > 0 keeps both from
  // being lit when nobody is known, as 0 would equal 0.
  everyone_.global->SetSelected(known > 0 && global == known);
  everyone_.local->SetSelected(known > 0 && global == 0);
}

void AdminstrateRoom::handleConnectedPlayers() { CreatorUI::Refill(*people_, {this, &AdminstrateRoom::ListPeople}); }

void AdminstrateRoom::ListPeople() {
  if (!Multiplayer::InRoom()) return;
  for (const auto& [actor, person] : Multiplayer::Client().room()->players) {
    if (!person->inactive) AddRow(*person);
  }
  Layout::Rebuild(*people_);
  // The list is as high as its rows, within limits: 300 stays 300, while 900 becomes 480 and the
  // rest is scrolled to. The rows are laid out first, so that the new ones are measured.
  Factory::Size(*scroll_, -1, std::clamp(Layout::Preferred(*people_->Get<Box>(), 1), RowHeight, HighestList), 1);
}

void AdminstrateRoom::AddRow(RoomPlayer& person) {
  // This is empty while the person is still joining. The row then appears with other words, and
  // its buttons can't be used.
  const Ref<AdminstratedPlayer> who(AdminstratedPlayer::Of(person));
  Box& row = CreatorUI::Row(*people_, "Person_" + person.nickname, Gap, RowHeight);
  PlayerFace::Add(row, person, 36);
  Label& name = CreatorUI::Words(row, who ? person.nickname : QueltLoc::Get("admin.joining", {person.nickname}));
  SmallestLetters(name);
  const bool phone = QueltPhoneSize::IsPhone();  // there, a long name takes two lines
  name.SetWrap(phone).SetMaxLines(phone ? 2 : 0).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, phone ? 0 : -1, phone ? RowHeight : 26, 1).SetMinWidth(0);
  if (person.local)
    SmallestLetters(CreatorUI::Words(row, QueltLoc::Get("admin.you"), TextRole::Caption, ColorRole::TextMuted));
  // press is a plain function pointer, so what is passed below can't capture anything and gets the
  // person as its argument. It thus reads the state at the moment of the press, not the one from
  // when the row was built.
  const auto button = [&](std::string id, std::string_view icon, std::string_view tip, bool lit, bool usable,
                          void (*press)(AdminstratedPlayer&)) {
    // The Ref is tested at the press, because the person may have gone since the row was built.
    QueltButton& made = CreatorUI::IconButton(row, std::move(id), icon, tip, {this, [who, press] {
                                                                                if (who) press(*who);
                                                                              }});
    DestroyNow(*made.node().Get<Quelt::UI::SignInLine>());  // it stands below its heading instead
    Factory::Size(made, ActionWidth(), -1, 0);
    made.SetSelected(lit);
    made.opens = true;
    made.SetInteractable(who && usable);
  };
  using Who = AdminstratedPlayer;
  // Each state is asked only if there is a who, so a person still joining shows every sign unlit.
  const bool muted = who && who->isMuted(), frozen = who && who->isFrozen(), global = who && who->isGlobalVoice,
             other = !person.local, stays = who && Stays(*who), both = GivesEditing(),
             promoted = who && IsTrusted(*who);
  // The first three buttons also work on one's own row. Promote, GoTo and Ban are for others only,
  // and Promote and Ban not for those who stay in any case.
  button("Mute", muted ? "mic_off" : "mic", muted ? "admin.unmute" : "admin.mute", muted, true,
         [](Who& one) { one.Tell(Who::Mute, !one.isMuted()); });
  button("Range", "campaign", global ? "admin.voiceLocal" : "admin.voiceGlobal", global, true,
         [](Who& one) { SetPlayerRange(one, !one.isGlobalVoice); });
  button("Freeze", "pause_circle", frozen ? "admin.unfreeze" : "admin.freeze", frozen, true,
         [](Who& one) { one.Tell(Who::Freeze, !one.isFrozen()); });
  button("Promote", "shield",
         both ? (promoted ? "admin.demoteBoth" : "admin.promoteBoth") : (promoted ? "admin.demote" : "admin.promote"),
         promoted, other && !stays, &onClickMakeAdmin);
  button("GoTo", "near_me", "admin.teleport", false, other, [](Who& one) { onClickTeleportTo(&one); });
  button("Ban", "logout", "admin.ban", false, other && !stays, [](Who& one) { onClickBan(Ref<Who>(&one)).Forget(); });
}

// ---- what one does

void AdminstrateRoom::ForOthers(std::string_view call, bool on) {
  if (!Multiplayer::InRoom()) return;
  for (const auto& [actor, person] : Multiplayer::Client().room()->players) {
    AdminstratedPlayer* who = AdminstratedPlayer::Of(*person);
    if (!who) continue;
    // The range is set for the person here too, while other calls skip them. CountPeople counts
    // the same way: global includes oneself, muted doesn't.
    if (call == AdminstratedPlayer::Range)
      SetPlayerRange(*who, on);
    else if (!person->local)
      who->Tell(call, on);
  }
}

// The row's button and ForOthers both come through here, so that changing the sound source and
// telling the person's AdminstratedPlayer always go together.
void AdminstrateRoom::SetPlayerRange(AdminstratedPlayer& who, bool global) {
  using Range = PlayerAudioRangeChanger;
  Range().ChangeAudioSourceRange(global ? Range::Everywhere : Range::Nearby, &who.view());
  who.Tell(AdminstratedPlayer::Range, global);
}

// A person who was promoted can promote others for this room alone: only the scene's owner gives rights that last.
void AdminstrateRoom::onClickMakeAdmin(AdminstratedPlayer& who) {
  const bool promote = !IsTrusted(who);
  // The room is told only when isAdmin would change. If the owner presses the button for someone
  // who may edit but isn't promoted, promote is false and isAdmin already is, so only the request
  // to the backend goes out.
  if (who.isAdmin != promote) who.Tell(AdminstratedPlayer::Promote, promote);
  if (GivesEditing()) ChangeScenePermission(Ref(&who), promote).Forget();
}

// who must be there when this is called, as it is used before the first wait; after the wait it is
// tested again.
Task<> AdminstrateRoom::ChangeScenePermission(Ref<AdminstratedPlayer> who, bool grant) {
  const int scene = TPSaver::SceneId(), account = AccountOf(who->player().owner());
  if (!account) {
    Log::Error("ScenePermission: could not resolve target user's backend id.");
    co_return Notify(QueltLoc::Get("admin.permission.noAccount"), Severity::Error);
  }
  // The name is taken now, since the person may have left by the time the answer comes.
  const std::string name = NameOf(*who);
  using Response = ScenePermissionActionResponse;
  Task<Reading<Response>> asked =
      grant ? QueltCreatorApi::Post<Response>("/ScenePermissions/grant", ScenePermissionGrantRequest{scene, account})
            : QueltCreatorApi::Post<Response>("/ScenePermissions/revoke", ScenePermissionRevokeRequest{scene, account});
  const Reading<Response> reply = co_await std::move(asked);
  // A reply that can't be read and one that says false both end here. The log gets the most exact
  // reason there is: why the reading failed, else error, else message. The person who pressed sees
  // only general words.
  if (!reply || !reply->success.value_or(true)) {
    const std::string why = !reply ? reply.why : reply->error.empty() ? reply->message : reply->error;
    Log::Error(std::string("ScenePermission ") + (grant ? "grant" : "revoke") + " failed: " + why);
    co_return Notify(QueltLoc::Get(grant ? "admin.permission.grantFailed" : "admin.permission.revokeFailed"),
                     Severity::Error);
  }
  Notify(QueltLoc::Get(grant ? "admin.permission.granted" : "admin.permission.revoked", {name}), Severity::Success);
  // Only the person concerned gets this call, and only if they are still in the room after the
  // request.
  if (who && who->player().owner()) who->view().view().CallOne(*who->player().owner(), AdminstratedPlayer::Refresh);
}

// No person and a failed GoBeside give the same warning and leave the window open, so that one can
// try again. It closes only once one has arrived.
void AdminstrateRoom::onClickTeleportTo(AdminstratedPlayer* who) {
  if (!who || !GoBeside(who->node())) return QueltToasts::ShowKey("admin.teleportFailed", ToastKind::Warning, 3);
  QueltToasts::Show(QueltLoc::Get("admin.teleportDone", {NameOf(*who)}), ToastKind::Success, 3);
  Close();
}

Task<> AdminstrateRoom::onClickBan(Ref<AdminstratedPlayer> who) {
  // The name is kept because the person may leave while the question stands, and the messages
  // after it still need it.
  const std::string name = NameOf(*who);
  const Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("admin.ban.title", {name}),
                                                  .message = QueltLoc::Get("admin.ban.body", {name}),
                                                  .confirm = QueltLoc::Get("admin.ban.confirm"),
                                                  .cancel = QueltLoc::Get("common.cancel"),
                                                  .destructive = true});
  if (answer != Answer::Yes) co_return;
  const auto refused = [&] { QueltToasts::Show(QueltLoc::Get("admin.ban.refused", {name}), ToastKind::Warning); };
  if (!Multiplayer::InRoom()) co_return refused();  // the connection is down: nobody would hear it
  // Whoever left while the question stood needs no sending out, so nothing is said.
  if (!who || !who->player().owner()) co_return;
  constexpr float Farewell = 4;  // seconds: by then the service has shown them out
  // The number and the room's name are copied, since who may be empty after the wait below.
  const int32_t actor = who->player().owner()->actor;
  const std::string room = Multiplayer::Client().room()->name;
  // Who is sent out doesn't come back to edit the scene.
  if (GivesEditing() && SceneMakers::Includes(who->player().owner())) ChangeScenePermission(who, false).Forget();
  // The request to take back the right to edit isn't awaited, so a slow or failed answer doesn't
  // hold up this call.
  who->view().view().Call(CallTo::Everyone, AdminstratedPlayer::Ban);
  co_await RealSeconds(Farewell);
  const JoinedRoom* now = Multiplayer::Client().room();
  // The number is looked up only in the room it was taken from. If one has since left or changed
  // rooms, nothing is said; if the person is still there, the service hasn't sent them out.
  if (now && now->name == room && now->Find(actor)) refused();
}
