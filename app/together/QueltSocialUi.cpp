/*
 * Turns what other people do into cards, toasts and a number on the home screen. The listeners
 * mostly just file the news in lists: live requests in queue_, older ones in found_, friends who
 * came online in online_. OnLateFrame looks at those lists every CheckSeconds and shows what is
 * due. The order of its steps counts: it first drops what the people window already shows or what
 * belongs to a signed-out user, then AnnounceFound may feed queue_, Next takes one card from it,
 * and MakeRoom fits the home lists to that card.
 */
#include "app/together/QueltSocialUi.h"

#include "app/home/entering/QueltEntry.h"
#include "app/home/lists/HomePanels.h"
#include "app/home/lists/HomeParts.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/making/portal/PortalForm.h"
#include "app/network/RoomManager.h"
#include "app/together/QueltPeopleHub.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "base/Text.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Social {

using Invites::QueltInviteCard, Invites::QueltInvites, Invites::QueltInviteSendSheet;
using UI::QueltLoc, UI::QueltToasts, UI::ToastKind;

// Signed out this is 0, even if the lists still hold something, so no badge asks for an answer
// that can't be given.
int QueltSocialUi::Waiting() {
  if (!QueltSocialRunner::SignedIn()) return 0;
  return static_cast<int>(QueltFriends::Requests().received.size() + QueltInvites::List().received.size());
}

bool QueltSocialUi::CanShow() {
  const std::string& scene = Scenes::Active().name;
  return !*UI::QueltLoadingCover::IsShowing && !*QueltEntry::IsEntering && !UI::QueltPopup::IsOpen() &&
         !RoomManager::Switching() && scene != "StartScene" && scene != "LoginScene";
}

void QueltSocialUi::OnCreate() {
  Instance = this;
  // Friend requests and invitations share the queue and the card, so both lists report to the same
  // two handlers. Their answers are worded differently and get one handler each.
  for (AskedList* list : {&QueltFriends::Requests(), &QueltInvites::List()}) {
    list->Received.Listen(this, &QueltSocialUi::OnReceived);
    list->Closed.Listen(this, &QueltSocialUi::Forget);
  }
  QueltInvites::List().Answered.Listen(this, &QueltSocialUi::OnInviteAnswered);
  QueltFriends::Requests().Answered.Listen(this, &QueltSocialUi::OnFriendAnswered);
  QueltFriends::CameOnline->Listen(this, &QueltSocialUi::OnOnline);
  HomeBuilt->Listen(this, &QueltSocialUi::AddToHome);
}

// ---- what others ask

void QueltSocialUi::OnReceived(const Asked& one, bool live) {
  std::vector<Asked>& list = live ? queue_ : found_;
  // The same request may be reported again. The newer copy replaces the older one and goes to the
  // end of the list.
  std::erase_if(list, [&](const Asked& other) { return other.id == one.id; });
  if (card_ && card_->shown() == one.id) return;
  list.push_back(one);
  // Each further find moves the moment on, so that a batch is counted as a whole. With finds at
  // 10.0, 10.1 and 10.3 seconds, nothing is told before 10.7.
  if (!live) catchUpAt_ = Clock::RealTime() + CatchUpWait;
}

void QueltSocialUi::Forget(const Asked& one) {
  for (std::vector<Asked>* list : {&queue_, &found_})
    std::erase_if(*list, [&](const Asked& other) { return other.id == one.id; });
  if (card_ && card_->shown() == one.id) card_->Hide();
}

// News that came while one was away: one is shown, several are counted.
void QueltSocialUi::AnnounceFound() {
  // A negative time means that nothing was found. While nothing can be shown, time and list stay
  // as they are and the next check tries again.
  if (catchUpAt_ < 0 || Clock::RealTime() < catchUpAt_ || !CanShow()) return;
  catchUpAt_ = -1;
  const std::vector<Asked> found = std::exchange(found_, {});
  // Requests and invitations are counted apart, told by sceneId. One invitation and three requests
  // give one card and one toast with the number 3.
  for (bool leads : {false, true}) {
    std::vector<Asked> own;
    std::ranges::copy_if(found, std::back_inserter(own), [&](const Asked& one) { return (one.sceneId > 0) == leads; });
    const int count = static_cast<int>(own.size());
    if (count == 1) queue_.push_back(own[0]);
    if (count > 1) QueltToasts::Show(QueltLoc::Plural(leads ? "invites.catchUp" : "friends.catchUp", count, {count}));
  }
}

void QueltSocialUi::Next() {
  if (queue_.empty() || (card_ && card_->IsShown()) || !CanShow()) return;
  const Asked next = queue_.front();
  // Taken out before it is looked at: one that was answered or has expired in the queue is dropped
  // without a card, and the next check goes on with the one behind it.
  queue_.erase(queue_.begin());
  if (!card_) card_ = QueltInviteCard::Make();
  if (next.IsPending() && !next.IsExpired()) card_->Show(next);
}

// ---- news

void QueltSocialUi::OnInviteAnswered(const Asked& one) {
  // Whatever isn't "accepted" is told as a refusal. For friend requests, OnFriendAnswered stays
  // silent in that case.
  const bool comes = one.status == "accepted";
  QueltToasts::Show(QueltLoc::Get(comes ? "invites.notice.accepted" : "invites.notice.refused", {one.RecipientName()}),
                    comes ? ToastKind::Success : ToastKind::Info);
}

void QueltSocialUi::OnFriendAnswered(const Asked& one) {
  if (one.status == "accepted")
    QueltToasts::Show(QueltLoc::Get("friends.notice.accepted", {one.RecipientName()}), ToastKind::Success);
}

void QueltSocialUi::OnOnline(const Friend& one) {
  const double now = Clock::RealTime();
  const auto last = noticed_.find(one.userId);
  if (QueltRoomPeople::IsHere(one.userId) || (last != noticed_.end() && now - last->second < OnlineNoticeSeconds))
    return;
  // Noted on arrival, not when the toast appears, so someone whose connection comes and goes is
  // listed once in OnlineNoticeSeconds.
  noticed_[one.userId] = now;
  // Only the first of a group sets the time; later ones join without delaying it. At second 100,
  // with the last toast at 95, that is the later of 103 and 155, so 155. onlineToldAt_ starts at
  // minus OnlinePause, which keeps the very first toast from waiting for the pause.
  if (online_.empty()) onlineAt_ = std::max(now + OnlineWait, onlineToldAt_ + OnlinePause);
  online_.push_back(one);
}

// When a whole class signs in, one line names them; who takes longer than the first comes with the next, a while later.
void QueltSocialUi::AnnounceOnline() {
  constexpr size_t Named = 2;
  if (online_.empty() || Clock::RealTime() < onlineAt_ || Quiet::Now()) return;  // not in the middle of a film
  std::vector<std::string> names;
  for (const Friend& one : std::exchange(online_, {})) {
    const Friend* now = QueltFriends::Find(one.userId);
    // Up to a minute may have passed, so each is checked again. Only a friend known to be offline
    // by now is left out; an unknown state counts as online.
    const bool gone = now && !now->online.value_or(true);
    if (!gone && !QueltRoomPeople::IsHere(one.userId)) names.push_back(one.DisplayName());
  }
  if (names.empty() || !CanShow()) return;
  onlineToldAt_ = Clock::RealTime();
  if (names.size() == 1) return QueltToasts::Show(QueltLoc::Get("friends.notice.online", {names[0]}));
  // There are at least two names here, so neither the range nor the subtraction below can run past
  // the end. Five names give two by name and 3 others.
  const std::vector<std::string> first(names.begin(), names.begin() + Named);
  const int others = static_cast<int>(names.size() - Named);
  QueltToasts::Show(others > 0
                        ? QueltLoc::Plural("friends.notice.onlineMany", others, {Text::Join(first, ", "), others})
                        : QueltLoc::Get("friends.notice.onlineTwo", {names[0], names[1]}));
}

// ---- the check

void QueltSocialUi::OnLateFrame() {
  const double now = Clock::RealTime();
  if (now < nextCheck_) return;
  nextCheck_ = now + CheckSeconds;
  const bool signedIn = QueltSocialRunner::SignedIn();
  if (!signedIn || QueltPeopleHub::IsOpen()) {  // which shows everything
    queue_.clear();
    found_.clear();
    online_.clear();
    catchUpAt_ = -1;
    if (card_ && card_->IsShown()) card_->Hide();
  }
  if (!signedIn) {
    QueltPeopleHub::Close();
    QueltInviteSendSheet::Close();
    // Whoever signs in next gets fresh news, not the silence left over from the last user.
    noticed_.clear();
  }
  // Cards that nobody answered at home don't follow into the room. The button with the number still leads to them.
  if (const bool entering = *QueltEntry::IsEntering; std::exchange(entering_, entering) != entering && entering) {
    // Runs only at the check where entering begins. What is still in found_ stays and is told
    // after the arrival.
    queue_.clear();
    if (card_) card_->Hide();
  }
  AnnounceFound();
  AnnounceOnline();
  Next();
  WatchSheet();
  MakeRoom();
  if (!home_) return;
  home_->node().SetActive(signedIn);
  UI::QueltCounts::Show(*home_, QueltPresence::OnlineCount(), Waiting());
  if (home_->selected() != QueltPeopleHub::IsOpen()) home_->SetSelected(QueltPeopleHub::IsOpen());
}

// Nothing that one may want to press lies below the card, or moves because of it: the lists end above it, and while one
// reads about a space or makes one it waits.
void QueltSocialUi::MakeRoom() {
  if (!menus_) return;
  // Checked anew each time, so the card is released by the first check after the form or the sheet
  // has closed.
  if (card_) {
    const Node& menus = menus_->node();
    card_->Hold(!menus.AllBelow<PortalForm>(false).empty() ||
                std::ranges::any_of(menus.AllBelow<RoomForSheet>(false),
                                    [](const RoomForSheet* sheet) { return sheet->IsOpen(); }));
  }
  // The card gives its height as a share of the screen part that holds the lists: 0.25 of a height
  // of 800 lifts their lower edge by 200. Without a card it goes back to 0.
  const float foot = card_ ? card_->ShareAtHome() * menus_->node().parent()->Get<Box>()->height() : 0;
  if (menus_->offsetMin().y != foot) menus_->SetOffsetMin({0, foot});
}

void QueltSocialUi::WatchSheet() {
  if (!QueltInviteSendSheet::IsOpen() || QueltInvites::CanInviteHere()) {
    // Negative means that inviting is possible or no sheet is open. Otherwise the time of the
    // first failed check is kept, and the sheet closes only if this lasts longer than
    // NotHereGrace; a short gap starts the count again.
    notHereSince_ = -1;
  } else if (notHereSince_ < 0) {
    notHereSince_ = Clock::RealTime();
  } else if (Clock::RealTime() - notHereSince_ > NotHereGrace) {
    QueltInviteSendSheet::Close();
  }
}

void QueltSocialUi::AddToHome(Node& menus, Node& bar) {
  menus_ = menus.Get<Box>();
  UI::QueltButton& button = UI::QueltUIFactory::IconButton(bar, "People", 0xE7EF, "people.home.tip");
  button.ShowPicture("group");
  button.clicked.Listen(Action<>(&QueltPeopleHub::Toggle));
  const Node* settings = bar.Child("Settings");
  // Takes the place of the settings button, which moves one on. Without one it becomes the second
  // in the bar.
  button.node().SetIndex(settings ? settings->index() : 1);
  home_ = button;
}

}  // namespace Quelt::Social
