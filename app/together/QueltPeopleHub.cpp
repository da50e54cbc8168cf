/*
 * Shows the window for people: who is in the room, friends, friend requests and invitations, one
 * tab each. Open replaces a window that is already there with a new hub, which builds its tabs
 * once. Each tab then turns its data into rows that Fill hands to ShowAll. Changes in the data are
 * only marked; the view on the canvas calls Flush late in the frame, which refreshes badges and
 * rows or, when one has entered or left a room, opens a new hub. Buttons start tasks, whose
 * results appear as toasts or in the form for adding friends.
 */
#include "app/together/QueltPeopleHub.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "app/together/invites/QueltInviteCard.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Social {

using namespace Creator;
using Invites::QueltInviteCard, Invites::QueltInvites;
using Factory = UI::QueltUIFactory;
using UI::ToastKind;

// Refreshes the window at most once a frame.
class PeopleHubView final : public Component {
 public:
  Ref<QueltPeopleHub> hub;
  void OnLateFrame() override {
    if (hub) hub->Flush();
  }
};

namespace {

// The one hub that is open; null when there is none.
PerRun<Own<QueltPeopleHub>> open;

// Both lists are indexed by the number of a Tab, so their order must be that of the enum.
constexpr std::string_view Keys[] = {"people.tab.here", "people.tab.friends", "people.tab.requests",
                                     "people.tab.invitations"},
                           Icons[] = {"location_on", "group", "person_add", "waving_hand"};

// Serves the badges and the choice of the first tab. Of requests and invitations only the received
// ones count, since those wait for an answer from here.
size_t Waiting(QueltPeopleHub::Tab tab) {
  switch (tab) {
    case QueltPeopleHub::Tab::Here: return QueltRoomPeople::People->size();
    case QueltPeopleHub::Tab::Friends: return QueltFriends::List().size();
    case QueltPeopleHub::Tab::Requests: return QueltFriends::Requests().received.size();
    case QueltPeopleHub::Tab::Invitations: return QueltInvites::List().received.size();
  }
  return 0;
}

// A row is a name, a text that gathers what its look depends on, and a function that draws it.
// What can change the drawing belongs in the text; here it is the count. The function keeps the
// key as a view, so callers must pass text that outlives the row, such as a literal.
SocialRow Heading(std::string_view key, size_t count) {
  return {"Section_" + std::string(key), std::to_string(count),
          [key, count](Node& list) { SocialViews::Section(list, key, count); }};
}

// The text is empty because the look depends on the key alone, and that is in the name.
SocialRow Remark(std::string_view key) {
  return {"Note_" + std::string(key), "", [key](Node& list) { SocialViews::Note(list, key); }};
}

SocialRow Nothing(std::string_view icon, std::string_view title, std::string_view line) {
  return {"Empty", std::string(title), [=](Node& list) { CreatorUI::EmptyState(list, icon, title, line, 300); }};
}

}  // namespace

bool QueltPeopleHub::IsOpen() { return *open && (*open)->modal_->IsShown(); }
Creator::CreatorModal* QueltPeopleHub::Modal() { return *open ? (*open)->modal_.Get() : nullptr; }
// Empties open before the modal is let go, so that a second call on the way finds nothing left to
// close.
void QueltPeopleHub::Close() { CreatorModal::LetGo(std::exchange(*open, nullptr), &QueltPeopleHub::modal_); }

void QueltPeopleHub::Open(std::optional<Tab> tab) {
  Close();
  auto hub = Make<QueltPeopleHub>();
  open = hub;
  // Decided once for the life of this hub, as title and tabs depend on it. Flush compares it with
  // the present state.
  hub->inRoom_ = QueltRoomPeople::Count() > 0;
  if (!tab) {
    // What waits for an answer goes first. With no requests and two invitations the window begins
    // at Invitations; with neither it begins at the people here or, outside a room, at the
    // friends.
    tab = Waiting(Tab::Requests)      ? Tab::Requests
          : Waiting(Tab::Invitations) ? Tab::Invitations
          : hub->inRoom_              ? Tab::Here
                                      : Tab::Friends;
  }
  hub->Build(*tab);
  hub->modal_->Show(true);
  // The window shows at once what is already known; fresh data arrives through the listeners.
  if (QueltSocialRunner::Instance) QueltSocialRunner::Instance->ReadNow();
}

void QueltPeopleHub::Build(Tab tab) {
  // Without a room there is no tab for it, so a place in shown_ is not the number of a Tab:
  // Friends is at 0 outside a room and at 1 in one. at_ and the tab buttons count in shown_.
  if (inRoom_) shown_.push_back(Tab::Here);
  for (Tab other : {Tab::Friends, Tab::Requests, Tab::Invitations}) shown_.push_back(other);
  modal_ = CreatorUI::MakeModal("QueltPeopleHub", inRoom_ ? "people.title.room" : "people.title", Width, Height, true,
                                CreatorUI::ModalOrder + 4);
  modal_->Closing.Listen(Action<>(&QueltPeopleHub::Close));
  modal_->canvas->node().Add<PeopleHubView>([this](PeopleHubView& view) { view.hub = Ref<QueltPeopleHub>(this); });

  auto found = std::ranges::find(shown_, tab);
  // A tab that isn't shown, such as Here outside a room, becomes Friends, which is in the list
  // either way.
  at_ = static_cast<int>((found == shown_.end() ? std::ranges::find(shown_, Tab::Friends) : found) - shown_.begin());
  std::vector<std::string_view> keys, icons;
  for (Tab one : shown_) {
    keys.push_back(Keys[static_cast<size_t>(one)]);
    icons.push_back(Icons[static_cast<size_t>(one)]);
  }
  tabs_ = CreatorUI::Tabs(*modal_->card, "Tabs", keys, at_, {this, [this](int index) { Show(index); }}, icons);
  // The bar was added to the card after the rest, so it is moved to right behind the head.
  tabs_[0]->node().parent()->SetIndex(modal_->head->node().index() + 1);
  for (UI::QueltButton* button : tabs_) {
    Box& pill = CreatorUI::Pill(*button, "", CreatorUI::Alpha(CreatorUI::C(ColorRole::TextSecondary), 0.2f),
                                CreatorUI::C(ColorRole::TextSecondary));
    // Filled in the order of the tabs, which is that of shown_; Counts relies on both having the
    // same places.
    counts_.emplace_back(*pill.node().Child("Text")->Get<Label>());
  }
  if (inRoom_ && QueltInvites::CanInviteHere()) {
    // Closes this window before the sheet opens. The function holds nothing of the hub, since
    // Close lets go of it.
    CreatorUI::Button(*modal_->footer, "invites.tool.label", ButtonVariant::Secondary, "person_add", Action<>([] {
      Close();
      Invites::QueltInviteSendSheet::Open();
    }));
  }
  CreatorUI::Spring(*modal_->footer);
  CloseButton(*modal_->footer, Action<>(&QueltPeopleHub::Close));
  // All four sources matter whichever tab is open, because the badges show every tab's count.
  QueltFriends::ListChanged->Listen(this, &QueltPeopleHub::MarkDirty);
  QueltFriends::Requests().Changed.Listen(this, &QueltPeopleHub::MarkDirty);
  QueltInvites::List().Changed.Listen(this, &QueltPeopleHub::MarkDirty);
  QueltRoomPeople::Changed->Listen(this, &QueltPeopleHub::MarkDirty);
  // Comes last, as it needs the modal, shown_ and counts_ to be complete.
  Show(at_);
}

void QueltPeopleHub::Show(int tab) {
  at_ = tab;
  // Takes the add form away as well. That is why the other methods check the form's parts before
  // they use them.
  CreatorUI::Clear(*modal_->body);
  if (ScrollView* view = modal_->body->node().Above<ScrollView>()) view->SetPosition({0, 1});
  // Added before the list, so that it stands above it. It lies outside the list, and filling the
  // rows again leaves what somebody is typing alone.
  if (Current() == Tab::Friends) BuildAddForm();
  list_ = CreatorUI::Column(*modal_->body, "List", 10).node();
  Counts();
  Fill();
}

void QueltPeopleHub::Flush() {
  // The mark is taken off before the work, so a change that comes during it counts for the next
  // frame.
  if (!std::exchange(dirty_, false)) return;
  if (inRoom_ != (QueltRoomPeople::Count() > 0)) {
    // Copied before Open replaces this hub. Afterwards the new one is reached through open, and
    // nothing of the old one is used. The text only returns where the new tab has the form:
    // somebody who was typing under Friends keeps the name when the room goes.
    const std::string typed = addField_ ? addField_->text() : "";
    Open(Current() == Tab::Here ? Tab::Friends : Current());
    const QueltPeopleHub& now = **open;
    if (now.addField_) now.addField_->SetText(typed);
    return;
  }
  Counts();
  Fill();
  if (addRow_ && QueltFriends::Find(asked_)) addRow_->SetActive(false);  // they have answered
  // An adding may have begun or ended without a change to the text.
  RefreshAddButton();
}

void QueltPeopleHub::Counts() {
  for (size_t i = 0; i < shown_.size(); ++i) {
    const size_t count = Waiting(shown_[i]);
    const bool alarms = shown_[i] == Tab::Requests || shown_[i] == Tab::Invitations;
    Label& label = *counts_[i];
    // Hides the whole pill, not only the number. With 0 there is none, 99 shows as it is, and 100
    // becomes "99+".
    label.node().parent()->SetActive(count > 0);
    label.SetText(count > 99 ? "99+" : std::to_string(count));
    const Color tone = CreatorUI::C(alarms ? ColorRole::Danger : ColorRole::TextSecondary);
    // Requests and invitations get white on the full danger colour; the other tabs get a quiet
    // tone on a faint shade of the same.
    label.SetColor(alarms ? Color{1, 1, 1, 1} : tone);
    label.node().parent()->Get<Image>()->SetColor(alarms ? tone : CreatorUI::Alpha(tone, 0.2f));
  }
}

void QueltPeopleHub::Fill() {
  const Tab tab = Current();
  // The button is found by its key, which is its node's name. It is only there if inviting was
  // possible when the window was built.
  if (const Node* invite = modal_->footer->node().Child("invites.tool.label")) {
    const bool alone = tab == Tab::Here && QueltRoomPeople::Count() == 1;  // then it is what one would do here
    invite->Get<UI::QueltButton>()->SetVariant(alone ? ButtonVariant::Primary : ButtonVariant::Secondary);
  }
  SocialRow::ShowAll(*list_, tab == Tab::Here       ? Here()
                             : tab == Tab::Friends  ? Friends()
                             : tab == Tab::Requests ? Requests()
                                                    : Invitations());
}

// ---- rows

Box& QueltPeopleHub::Card(Node& list, const Line& line) {
  // Gives back the inner line, not the card. Whoever wants to add something below it or fade the
  // whole goes through the line's parent.
  Box& card = CreatorUI::Card(list, "Row", ColorRole::SurfaceSunken, 14, 12, 10);
  Box& row = CreatorUI::Row(card, "Line", 12, 48);
  SocialViews::Avatar(row, line.name, line.image, 44, line.online);
  SocialViews::NameBlock(row, line.name, line.words, line.tone);
  return row;
}

void QueltPeopleHub::AnswerButtons(Node& row, const Asked& one, bool received) {
  // While an answer is on its way the buttons are locked, so that the same request isn't answered
  // twice.
  const bool busy = QueltFriends::Requests().IsBusy(one.id);
  auto button = [&](std::string_view key, ButtonVariant variant, std::string_view icon, Answering how) {
    // Keeps a copy of the request, as the list it came from may have changed by the time of the
    // click.
    CreatorUI::Button(row, key, variant, icon, {this, [this, one, how] { Answer(one, how).Forget(); }},
                      ControlSize::Small)
        .SetInteractable(!busy);
  };
  // What one has sent oneself can only be taken back; a received request can be refused or
  // accepted.
  if (!received) return button("common.cancel", ButtonVariant::Ghost, "", Answering::Cancel);
  button("invites.refuse", ButtonVariant::Ghost, "", Answering::Refuse);
  button("friends.accept", ButtonVariant::Primary, "check", Answering::Accept);
}

std::vector<SocialRow> QueltPeopleHub::Here() {
  const std::vector<RoomPerson>& people = *QueltRoomPeople::People;
  std::vector<SocialRow> rows{Heading("people.here.section", people.size())};
  for (const RoomPerson& one : people) rows.push_back(PersonRow(one));
  // The list includes oneself, so a single entry means that nobody else is here.
  if (people.size() == 1)
    rows.push_back(
        Nothing("groups", "people.here.alone", QueltInvites::CanInviteHere() ? "people.here.alone.invite" : ""));
  return rows;
}

SocialRow QueltPeopleHub::PersonRow(const RoomPerson& one) {
  const Friend* known = QueltFriends::Find(one.userId);
  const Asked *theirs = QueltFriends::ReceivedFrom(one.userId), *mine = QueltFriends::SentTo(one.userId);
  // Only a stranger gets buttons: not oneself, not a friend, and with a user id above 0, without
  // which nobody could be asked.
  const bool asking = QueltFriends::IsRequesting(one.userId), stranger = !one.isLocal && !known && one.userId > 0;
  Line line{one.name, known && QueltRest::IsPersonPicture(known->image) ? known->image : one.image, ""};
  auto say = [&](std::string_view key, ColorRole tone) {
    line.words = QueltLoc::Get(key);
    line.tone = tone;
  };
  // The order decides where several hold. If both sides have asked, their request wins over one's
  // own, here as in the buttons below, so that one can accept it.
  if (one.isLocal)
    say("people.here.you", ColorRole::TextMuted);
  else if (known)
    say("people.here.friend", ColorRole::Success);
  else if (theirs)
    say("people.here.asked", ColorRole::Accent);
  else if (mine)
    say("people.here.sent", ColorRole::TextMuted);
  // Copied out of the lists, because the row is drawn later, when these pointers may no longer
  // hold.
  const std::optional<Asked> asked = theirs ? std::optional(*theirs) : mine ? std::optional(*mine) : std::nullopt;
  const bool received = theirs != nullptr, busy = asked && QueltFriends::Requests().IsBusy(asked->id);
  // With user 17 and a request "a1" this gives "17/a1". A new request from the same person thus
  // changes the row's text, even where the words stay the same, and its buttons get the new
  // request.
  const std::string about = std::to_string(one.userId) + (asked ? "/" + asked->id : "");
  return {"Person_" + std::to_string(one.actor),
          line.name + line.words + line.image + about + (asking || busy ? "…" : ""), [=, this](Node& list) {
            Box& row = Card(list, line);
            if (!stranger) return;
            if (asked) return AnswerButtons(row, *asked, received);
            CreatorUI::Button(row, asking ? "friends.add.sending" : "people.here.add", ButtonVariant::Secondary,
                              "person_add", {this, [this, one] { AskPerson(one.userId, one.name).Forget(); }},
                              ControlSize::Small)
                .SetInteractable(!asking);
          }};
}

std::vector<SocialRow> QueltPeopleHub::Friends() {
  const std::vector<Friend>& all = QueltFriends::List();
  // An empty list means two things: not read yet, or really no friends. Only the second may say
  // so.
  if (all.empty() && !QueltFriends::Loaded()) return {Remark("friends.loading")};
  if (all.empty()) return {Nothing("group", "friends.empty.title", "friends.empty.line")};
  std::vector<const Friend*> online, others;
  // Two rounds, so that friends in this room come before those who are online elsewhere; within
  // each the order of the list stays.
  for (PresenceState state : {PresenceState::Here, PresenceState::Online}) {
    for (const Friend& one : all) {
      if (QueltPresence::Of(one) == state) online.push_back(&one);
    }
  }
  for (const Friend& one : all) {
    if (!QueltPresence::IsOnline(one)) others.push_back(&one);
  }
  // Who was seen last comes first. Stable, so friends with the same time keep the order of the
  // list.
  std::ranges::stable_sort(others, std::greater(), [](const Friend* one) { return one->lastSeenAt; });
  std::vector<SocialRow> rows;
  auto add = [&](std::string_view key, const std::vector<const Friend*>& list) {
    // A section without anybody gets no heading.
    if (!list.empty()) rows.push_back(Heading(key, list.size()));
    for (const Friend* one : list) rows.push_back(FriendRow(*one));
  };
  add("friends.section.online", online);
  add("friends.section.offline", others);
  if (!QueltInvites::CanInviteHere()) rows.push_back(Remark("friends.inviteHint"));
  return rows;
}

SocialRow QueltPeopleHub::FriendRow(const Friend& one) {
  const PresenceState state = QueltPresence::Of(one);
  // The comparison counts on the order of PresenceState: Online and whatever is above it pass for
  // online.
  const Line line{one.DisplayName(), one.image, QueltPresence::Line(one), SocialViews::PresenceTone(state),
                  state >= PresenceState::Online};
  // Somebody who is already in this room gets no button for an invitation.
  const bool removing = QueltFriends::IsRemoving(one.userId), sending = QueltInvites::IsSendingTo(one.userId),
             invited = QueltInvites::IsInvitedHere(one.userId),
             invites = QueltInvites::CanInviteHere() && state != PresenceState::Here;
  std::string looks = line.name + line.words + line.image;
  // Each flag changes a button or the shade of the card, so each goes into the text. Somebody who
  // can be invited and whose invitation is being sent gives "0101".
  for (bool flag : {removing, sending, invited, invites}) looks += flag ? '1' : '0';
  return {"Friend_" + std::to_string(one.userId), looks, [=, this](Node& list) {
            Box& row = Card(list, line);
            if (invites)
              SocialViews::InviteButton(row, sending, invited, {this, [this, one] { Invite(one).Forget(); }});
            const Action<> remove(this, [this, one] { Remove(one).Forget(); });
            // The button has words there instead. It is renamed so that the node is called
            // "Remove" in both cases.
            if (UI::QueltPhoneSize::IsPhone())  // nobody sees its tip there
              CreatorUI::Button(row, "friends.remove.confirm", ButtonVariant::Ghost, "person_remove", remove,
                                ControlSize::Small)
                  .node()
                  .name = "Remove";
            else
              CreatorUI::IconButton(row, "Remove", "person_remove", "friends.remove.tip", remove, ControlSize::Small);
            if (!removing) return;
            // Fades and locks the whole card, with its buttons, until the removal is through.
            Group& card = row.node().parent()->Need<Group>();
            card.SetAlpha(0.5f);
            card.SetInteractable(false);
          }};
}

std::vector<SocialRow> QueltPeopleHub::Requests() {
  const AskedList& all = QueltFriends::Requests();
  std::vector<SocialRow> rows, mine;
  for (const Asked& one : all.received) rows.push_back(RequestRow(one, true));
  for (const Asked& one : all.sent) {
    // Sent requests that are answered or expired are left out; received ones are all shown, as the
    // badge counts them.
    if (one.IsPending() && !one.IsExpired()) mine.push_back(RequestRow(one, false));
  }
  // The headings go in last, so that the size they show counts requests only: three received ones
  // give 3, and the list then has four rows.
  if (!rows.empty()) rows.insert(rows.begin(), Heading("friends.requests.received", rows.size()));
  if (!mine.empty()) mine.insert(mine.begin(), Heading("friends.requests.sent", mine.size()));
  rows.insert(rows.end(), mine.begin(), mine.end());
  if (rows.empty()) return {Nothing("person_add", "friends.requests.empty.title", "friends.requests.empty.line")};
  return rows;
}

SocialRow QueltPeopleHub::RequestRow(const Asked& one, bool received) {
  const int other = received ? one.fromUserId : one.toUserId;
  std::string words = QueltPresence::Ago(one.createdAt);
  // Put together from back to front: the time, before it the state, before that the presence. The
  // dot only comes between two parts, so a request without a time has no loose one at its end.
  if (!received) words = QueltLoc::Get("invites.status.pending") + (words.empty() ? "" : " · ") + words;
  if (QueltRoomPeople::IsHere(other)) words = QueltLoc::Get("presence.here") + (words.empty() ? "" : " · ") + words;
  const Line line{received ? one.SenderName() : one.RecipientName(),
                  SocialViews::PictureOf(other, received ? one.fromImage : one.toImage), words};
  const bool busy = QueltFriends::Requests().IsBusy(one.id);
  // The prefix keeps received and sent requests apart by name, whatever their ids are.
  return {(received ? "Received_" : "Sent_") + one.id, line.name + words + line.image + (busy ? "…" : ""),
          [=, this](Node& list) {
            Box& row = Card(list, line);
            AnswerButtons(row, one, received);
            if (received) SocialViews::Quote(*row.node().parent(), one.message, 3);
          }};
}

std::vector<SocialRow> QueltPeopleHub::Invitations() {
  const std::vector<Asked>& all = QueltInvites::List().received;
  if (all.empty()) return {Nothing("waving_hand", "invites.list.empty.title", "invites.list.empty.line")};
  std::vector<SocialRow> rows{Heading("people.tab.invitations", all.size())};
  for (const Asked& one : all) rows.push_back(InvitationRow(one));
  return rows;
}

SocialRow QueltPeopleHub::InvitationRow(const Asked& one) {
  const bool busy = QueltInvites::List().IsBusy(one.id);
  const std::string ago = QueltPresence::Ago(one.createdAt);
  const std::string scene = QueltInviteCard::SceneLine(one);
  // The picture isn't part of the text; time, scene, message and the state of the answer are.
  return {"Invitation_" + one.id, ago + scene + one.message + (busy ? "…" : ""), [=, this](Node& list) {
            Box& card = CreatorUI::Card(list, "Invitation", ColorRole::SurfaceSunken, 14, 14, 12);
            Box& head = CreatorUI::Row(card, "Head", 14, -1, Align::UpperLeft);
            QueltInviteCard::ScenePicture(head, one, {132, 84}, 10);
            Box& words = CreatorUI::Column(head, "Words", 4);
            Factory::Size(words, 0, -1, 1);
            SocialViews::NameBlock(words, one.SenderName(), ago);
            CreatorUI::Words(words, scene, TextRole::BodySmall, ColorRole::TextSecondary)
                .SetWrap(true)
                .SetMaxLines(2)
                .SetOverflow(Overflow::Ellipsis);
            SocialViews::Quote(card, one.message, 3);
            Box& buttons = CreatorUI::Row(card, "Buttons", 10, 38);
            CreatorUI::Spring(buttons);
            auto button = [&](std::string_view key, ButtonVariant variant, std::string_view icon, Answering how) {
              CreatorUI::Button(buttons, key, variant, icon,
                                {this, [this, one, how] { AnswerInvitation(one, how).Forget(); }}, ControlSize::Small)
                  .SetInteractable(!busy);
            };
            button("invites.refuse", ButtonVariant::Ghost, "", Answering::Refuse);
            button(busy ? "invites.joining" : "invites.join", ButtonVariant::Primary, "arrow_forward",
                   Answering::Accept);
          }};
}

// ---- becoming friends by name

void QueltPeopleHub::BuildAddForm() {
  Box& card = CreatorUI::Card(*modal_->body, "Add");
  CreatorUI::Label(card, "friends.add.title", TextRole::BodyStrong);
  Box& row = CreatorUI::Row(card, "Row", 10, 40);
  TextField& field = CreatorUI::Field(row, "friends.add.placeholder", "", {});
  field.limit = 254;
  field.changed.Listen(Action<const std::string&>(this, [this](const std::string&) { RefreshAddButton(); }));
  // Typing and submitting go through the same Add as the button, which checks again whether it may
  // begin.
  field.submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { Add().Forget(); }));
  addField_ = field;
  addButton_ = CreatorUI::Button(row, "friends.add.button", ButtonVariant::Primary, "person_add",
                                 {this, [this] { Add().Forget(); }});
  Box& result = CreatorUI::Row(card, "Result", 10, -1);
  // Hidden until there is a result to tell, else it would leave a gap in the card.
  result.node().SetActive(false);
  addRow_ = result.node();
  Label& status = CreatorUI::Words(result, "", TextRole::BodySmall);
  status.SetWrap(true);
  Factory::Size(status, 0, -1, 1);
  addStatus_ = status;
  addAction_ = CreatorUI::Row(result, "Action", 8, 34, Align::MiddleRight).node();
  RefreshAddButton();
}

void QueltPeopleHub::RefreshAddButton() {
  // There is no button while another tab is open. Where it exists, the field does too, as both are
  // made and cleared together.
  if (!addButton_) return;
  const bool adding = QueltFriends::IsAdding();
  addButton_->SetInteractable(!adding && !Text::IsBlank(addField_->text()));
  UI::LocalizedText::Say(addButton_->label.Get(), adding ? "friends.add.sending" : "friends.add.button");
}

void QueltPeopleHub::SayAdded(const SocialResult& result, const std::string& name) {
  // Another tab may have been opened during the wait, and the form is gone with the old one. The
  // result still has to be told, so it becomes a toast.
  if (!addStatus_) return SocialViews::Toast(result, ToastKind::Success);
  // The other person had asked first. That is no failure: the words keep a plain tone, and a
  // button to accept that request appears beside them.
  const bool theirs = result.reason == "alreadyPending" && result.asked;
  // A complaint about the name goes to the field itself, and the row below stays hidden, so that
  // it isn't said twice.
  if (result.IsAboutName()) UI::QueltField::Refuse(*addField_, result.words);
  addRow_->SetActive(!result.words.empty() && !result.IsAboutName());
  addStatus_->SetText(result.words);
  CreatorUI::Tone(*addStatus_, result.ok ? ColorRole::Success : theirs ? ColorRole::TextPrimary : ColorRole::Danger);
  // Remembered for Flush, which hides the message once this person is among the friends. 0 when
  // nobody was asked.
  asked_ = result.ok && result.asked ? result.asked->toUserId : 0;
  CreatorUI::Clear(*addAction_);
  addAction_->SetActive(theirs);  // else the words have its room
  // Somebody may have typed on during the wait. If "Ada" was sent and the field now has "Ben", it
  // is left alone; if it still has "Ada", it is emptied after a success and kept after a failure,
  // to be put right.
  const bool isNext = addField_->text() != name;
  if (result.ok && !isNext) addField_->SetQuietly("");
  if (theirs) {
    // Takes a copy of the request along, as the result only lasts for this call.
    CreatorUI::Button(*addAction_, "friends.acceptTheirs", ButtonVariant::Primary, "check",
                      {this, [this, asked = *result.asked] { AcceptTheirs(asked).Forget(); }}, ControlSize::Small);
  } else if (DeviceManager::IsDesktop()) {
    addField_->StartTyping();  // the next name, or the right one
  }
  RefreshAddButton();
}

Task<> QueltPeopleHub::Add() {
  // The enter key gets here even while the button is locked, so the same conditions are checked
  // once more.
  if (QueltFriends::IsAdding() || Text::IsBlank(addField_->text())) co_return;
  addRow_->SetActive(false);
  // Taken before the wait, so that SayAdded can compare it with what the field has by then.
  const std::string name = addField_->text();
  SayAdded(co_await QueltFriends::Instance->Add(name), name);
}

Task<> QueltPeopleHub::AcceptTheirs(Asked theirs) {
  CreatorUI::Clear(*addAction_);  // once
  // No name was sent this time; what the field has now stands in for it, so a success empties the
  // field unless somebody types on during the wait.
  const std::string name = addField_ ? addField_->text() : "";
  SayAdded(co_await QueltFriends::Requests().Answer(theirs, Answering::Accept), name);
}

// ---- what the rows do

Task<> QueltPeopleHub::Answer(Asked one, Answering how) {
  // Works on its own copy of the request, since rows and lists may be built anew during the wait.
  // The tasks below do the same.
  SocialViews::Toast(co_await QueltFriends::Requests().Answer(one, how), ToastKind::Success);
}

Task<> QueltPeopleHub::AskPerson(int userId, std::string name) {
  SocialViews::Toast(co_await QueltFriends::Instance->Request(userId, name), ToastKind::Success);
}

Task<> QueltPeopleHub::Invite(Friend one) {
  SocialViews::Toast(co_await QueltInvites::Instance->SendToUser(one.userId, one.DisplayName(), ""),
                     ToastKind::Success);
}

Task<> QueltPeopleHub::Remove(Friend one) {
  const UI::Answer answer =
      co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("friends.remove.title"),
                                    .message = QueltLoc::Get("friends.remove.body", {one.DisplayName()}),
                                    .confirm = QueltLoc::Get("friends.remove.confirm"),
                                    .cancel = QueltLoc::Get("common.cancel"),
                                    .destructive = true});
  // Every answer but Yes leaves the friend as is, without a toast.
  if (answer == UI::Answer::Yes) SocialViews::Toast(co_await QueltFriends::Instance->Remove(one), ToastKind::Info);
}

Task<> QueltPeopleHub::AnswerInvitation(Asked one, Answering how) {
  const SocialResult result = co_await QueltInvites::Instance->Answer(one, how);
  // Only failures are told, and the window stays open for another try. A refusal that worked needs
  // no words, and after accepting the window makes way.
  if (!result.ok) SocialViews::Toast(result, ToastKind::Success);
  if (result.ok && how == Answering::Accept) Close();
}

}  // namespace Quelt::Social
