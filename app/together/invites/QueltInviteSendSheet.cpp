/*
 * Runs the dialog that invites people to the scene where the user is, by a typed name or from the
 * list of friends. Open makes a new sheet, and Build lays out its controls and listens to the
 * shared lists, whose changes lead to Fill or FillFriends. The typed form goes through Send, the
 * buttons in the rows through Invite and Cancel, and what Say gets from them lands in the sheet or
 * in a toast. Requests may outlast the sheet, so the code after a wait compares itself with the
 * sheet that is open now.
 */
#include "app/together/invites/QueltInviteSendSheet.h"

#include "app/backend/session/SceneData.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Invites {

using namespace Creator;
using Social::Friend, Social::PresenceState, Social::QueltFriends, Social::QueltPresence, Social::SocialRow,
    Social::SocialViews;
using Factory = UI::QueltUIFactory;

namespace {

// Holds the one open sheet. Say and Send compare it with themselves to learn whether they were
// closed or replaced during a wait.
PerRun<Own<QueltInviteSendSheet>> open;

}  // namespace

// An earlier sheet is closed first, even if no new one follows. Where WhereIAm finds no place to
// invite to, a warning is all that appears.
void QueltInviteSendSheet::Open() {
  Close();
  const std::optional<QueltInvites::Here> here = QueltInvites::WhereIAm();
  if (!here) return UI::QueltToasts::ShowKey("invites.error.notHere", UI::ToastKind::Warning);
  auto sheet = Make<QueltInviteSendSheet>();
  open = sheet;
  // Set before Build, which ends by filling the lists: FillRecent passes over invitations to any
  // scene but this one.
  sheet->scene_ = here->scene;
  sheet->Build();
  sheet->modal_->Show(true);
  if (DeviceManager::IsDesktop()) sheet->to_->StartTyping();
  if (Social::QueltSocialRunner::Instance) Social::QueltSocialRunner::Instance->ReadNow();
}

void QueltInviteSendSheet::Build() {
  modal_ = CreatorUI::MakeModal("QueltInviteSend", "invites.send.title", Width, 0, true, CreatorUI::ModalOrder + 5);
  modal_->Closing.Listen(Action<>(&QueltInviteSendSheet::Close));
  modal_->About(SceneData::instance->sceneName);
  Node& body = modal_->body->node();
  CreatorUI::Label(body, "invites.send.line", TextRole::BodySmall, ColorRole::TextMuted).SetWrap(true);

  const Halves halves = Halves::In(body);
  Box& friends = CreatorUI::Column(halves.first, "Friends", 8);
  friendsBox_ = friends.node();
  friendsTitle_ = SocialViews::Section(friends, "invites.send.friends", 0);
  CreatorUI::List list = CreatorUI::Scroll(friends, "Scroll");
  list.content.node().Get<ColumnLayout>()->SetSpacing(6);
  friends_ = list.content.node();

  auto titled = [&](Node& half, std::string name, std::string_view key) -> Node& {
    Box& column = CreatorUI::Column(half, std::move(name), 8);
    FieldName(column, key);
    return column.node();
  };
  TextField& to =
      CreatorUI::Field(titled(halves.first, "To", "invites.send.to"), "invites.send.to.placeholder", "", {});
  to.limit = QueltInvites::MaxTarget;
  // The button depends on whether a name is there, so it is looked at again with each change of
  // the text.
  to.changed.Listen(Action<const std::string&>(this, [this](const std::string&) { RefreshButton(); }));
  to.submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { Submit(); }));
  to_ = to;
  message_ = CreatorUI::Area(titled(halves.second, "Message", "invites.send.message"),
                             "invites.send.message.placeholder", "", {}, 88);
  message_->limit = QueltInvites::MaxMessage;
  Label& status = CreatorUI::Words(halves.second, "", TextRole::BodySmall);
  status.SetWrap(true);
  Factory::Size(status, -1, StatusHeight, 1);
  status_ = status;
  Box& recent = CreatorUI::Column(halves.second, "Recent", 6);
  CreatorUI::Overline(recent, "invites.send.recent");
  // It has its room before there is anybody: "Close" must not come under the pointer that has just pressed "Invite".
  CreatorUI::List sent = CreatorUI::Scroll(recent, "Scroll");
  sent_ = sent.view;
  // Must come after status_ and sent_ are set, since it changes both: the empty status line is
  // hidden and the list gets its room.
  ShowStatus("");
  sent.content.node().Get<ColumnLayout>()->SetSpacing(6);
  // The hint and the list of rows share one scroll view; FillRecent shows one of them at a time.
  nobody_ = CreatorUI::Hint(sent.content, "invites.send.recent.none").node();
  recent_ = CreatorUI::Column(sent.content, "List", 6).node();

  CreatorUI::Spring(*modal_->footer);
  CloseButton(*modal_->footer, Action<>(&QueltInviteSendSheet::Close));
  button_ = CreatorUI::Button(*modal_->footer, "invites.send.button", ButtonVariant::Primary, "person_add",
                              {this, &QueltInviteSendSheet::Submit});
  // A change of the invitations renews the friends too, because their buttons show who is being
  // invited or already is. People coming to the room or leaving it also change both lists, while
  // news of friends concerns their own list alone.
  QueltInvites::List().Changed.Listen(this, &QueltInviteSendSheet::Fill);
  QueltFriends::ListChanged->Listen(this, &QueltInviteSendSheet::FillFriends);
  Social::QueltRoomPeople::Changed->Listen(this, &QueltInviteSendSheet::Fill);
  Fill();
  RefreshButton();
}

// The pointer is emptied before the sheet is let go, so that whatever runs meanwhile finds no open
// sheet.
void QueltInviteSendSheet::Close() {
  CreatorModal::LetGo(std::exchange(*open, nullptr), &QueltInviteSendSheet::modal_);
}
bool QueltInviteSendSheet::IsOpen() { return *open && (*open)->modal_->IsShown(); }

void QueltInviteSendSheet::RefreshButton() {
  button_->SetInteractable(!sending_ && !Text::IsBlank(to_->text()));
  UI::LocalizedText::Say(button_->label.Get(), sending_ ? "invites.send.sending" : "invites.send.button");
}

// A result that comes after closing becomes a toast. One about a typed name is shown at the name
// field, and the others go to the status line.
void QueltInviteSendSheet::Say(const SocialResult& result, bool typed) {
  if (open->Get() != this) return SocialViews::Toast(result, UI::ToastKind::Success);
  if (typed && result.IsAboutName()) {
    ShowStatus("");
    return UI::QueltField::Refuse(*to_, result.words);
  }
  ShowStatus(result.words);
  CreatorUI::Tone(*status_, result.ok ? ColorRole::Success : ColorRole::Danger);
}

// It takes its room from the free one at the end of the list.
void QueltInviteSendSheet::ShowStatus(const std::string& words) {
  status_->SetText(words);
  status_->node().SetActive(!words.empty());
  const float spacing = status_->node().parent()->Get<ColumnLayout>()->spacing();
  // The hidden status line gives up its 22 and the gap beside it, so the list grows from 92 to 114
  // plus that gap and the total height stays.
  Factory::Size(*sent_, -1, RecentHeight + (words.empty() ? StatusHeight + spacing : 0), 1);
}

Task<> QueltInviteSendSheet::Send() {
  // Submitting from the name field comes here without the button, so the button's conditions are
  // checked again.
  if (sending_ || Text::IsBlank(to_->text())) co_return;
  sending_ = true;
  RefreshButton();
  // Copies, because the user can go on typing during the wait; the fields are compared with them
  // afterwards.
  const std::string to = to_->text(), message = message_->text();
  const SocialResult result = co_await QueltInvites::Instance->Send(to, message);
  // Say comes before the check for a closed sheet, because it has a toast for that case; the lines
  // after the check touch the controls.
  Say(result, true);
  if (open->Get() != this) co_return;
  sending_ = false;
  if (result.ok && to_->text() == to) {  // else it is the next one already
    to_->SetQuietly("");
    // A message that was changed meanwhile belongs to the next invitation and stays.
    if (message_->text() == message) message_->SetQuietly("");
    if (DeviceManager::IsDesktop() && !message_->typing()) to_->StartTyping();
  }
  RefreshButton();
}

// The friend comes by value, because sending changes the list and may replace the row that was
// pressed. The text in the message field goes along and isn't cleared, so it serves for the next
// friend too.
Task<> QueltInviteSendSheet::Invite(Friend whom) {
  Say(co_await QueltInvites::Instance->SendToUser(whom.userId, whom.DisplayName(), message_->text()));
}

Task<> QueltInviteSendSheet::Cancel(SceneInvitation invitation) {
  const SocialResult result = co_await QueltInvites::Instance->Answer(invitation, AskedList::Answering::Cancel);
  // Only a failure is told.
  if (!result.ok) Say(result);
}

// ---- friends, and what was sent before

void QueltInviteSendSheet::Fill() {
  FillFriends();
  FillRecent();
}

void QueltInviteSendSheet::FillFriends() {
  std::vector<Friend> all = QueltFriends::List();
  // Friends who are online elsewhere come first, as the ones to invite; those already here stay
  // among the rest. Both groups keep the order of the list.
  std::ranges::stable_partition(all, [](const Friend& one) { return QueltPresence::Of(one) == PresenceState::Online; });
  friendsBox_->SetActive(!all.empty());
  friendsTitle_->SetText(Text::Upper(QueltLoc::Get("invites.send.friends")) + " · " + std::to_string(all.size()));
  std::vector<SocialRow> rows;
  for (const Friend& one : all) {
    const PresenceState state = QueltPresence::Of(one);
    const bool sending = QueltInvites::IsSendingTo(one.userId), invited = QueltInvites::IsInvitedHere(one.userId);
    const std::string line = QueltPresence::Line(one);
    // The second string must hold everything that the row shows, because a row with the same
    // string is kept as it is. Without the "s" and "i" a button would go on showing its old state.
    rows.push_back({"Friend_" + std::to_string(one.userId),
                    one.DisplayName() + line + one.image +
                        (sending   ? "s"
                         : invited ? "i"
                                   : ""),
                    [=, this](Node& list) {
                      Box& row = CreatorUI::Row(list, "Friend", 10, 44);
                      SocialViews::Avatar(row, one.DisplayName(), one.image, 34, state >= PresenceState::Online);
                      SocialViews::NameBlock(row, one.DisplayName(), line, SocialViews::PresenceTone(state));
                      // Whoever is here already gets no button.
                      if (state == PresenceState::Here) return;
                      SocialViews::InviteButton(row, sending, invited, {this, [this, one] { Invite(one).Forget(); }});
                    }});
  }
  SocialRow::ShowAll(*friends_, rows);
  // The layout is brought up to date first, so that the height measured next counts the new rows.
  Layout::Rebuild(*friends_);
  const float height = std::min(Layout::Preferred(*friends_->Get<Box>(), 1), FriendsBoxHeight);
  // The box is as high as its rows, up to 236. Three rows of 44 with gaps of 6 need 144, padding
  // aside, and get it; seven need 344 and scroll.
  Factory::Size(*friendsBox_->Child("Scroll"), -1, height, 1);
}

void QueltInviteSendSheet::FillRecent() {
  std::vector<SocialRow> rows;
  for (const SceneInvitation& one : QueltInvites::List().sent) {
    // Takes the first five for this scene, in the order of the list.
    if (one.sceneId != scene_ || rows.size() == RecentShown) continue;
    const bool busy = QueltInvites::List().IsBusy(one.id);
    const bool here = one.status == "accepted" && Social::QueltRoomPeople::IsHere(one.toUserId);
    // Still open to an answer; the button to cancel depends on it.
    const bool waits = one.IsPending() && !one.IsExpired();
    // An accepted guest who is in the room counts as "here", and a pending invitation past its
    // time as "expired"; otherwise the status stands as sent.
    const std::string status = here ? "here" : one.IsPending() && !waits ? "expired" : one.status;
    const std::string ago = QueltPresence::Ago(one.createdAt);
    // The age is part of the string too, so a row is built again once its wording changes, such as
    // after some minutes.
    rows.push_back({"Sent_" + one.id, status + ago + (busy ? "b" : ""), [=, this](Node& list) {
                      Box& row = CreatorUI::Row(list, "Sent", 10, 40);
                      SocialViews::Avatar(row, one.RecipientName(), one.toImage, 30);
                      SocialViews::NameBlock(row, one.RecipientName(), ago);
                      SocialViews::StatusPill(row, status);
                      if (!waits) return;
                      CreatorUI::IconButton(row, "Cancel", "close", "invites.cancel.tip",
                                            {this, [this, one] { Cancel(one).Forget(); }}, ControlSize::Small)
                          .SetInteractable(!busy);
                    }});
  }
  SocialRow::ShowAll(*recent_, rows);
  recent_->SetActive(!rows.empty());
  nobody_->SetActive(rows.empty());
}

}  // namespace Quelt::Invites
