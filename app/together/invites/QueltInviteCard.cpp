/*
 * Puts a single card on the screen that asks for an answer to a scene invitation or a friend
 * request; a sceneId of zero means the latter. Show copies the item, builds the layout for a room
 * or for the home screen and sets a deadline. OnFrame then moves that deadline, locks the buttons
 * while an answer is under way and takes the card away when time is up. Send gives the answer to
 * the list that the item belongs to and decides whether the card goes or stays. A new language or
 * changed invitation builds the card again without giving it more time.
 */
#include "app/together/invites/QueltInviteCard.h"

#include "app/files/pictures/CreatorPicture.h"
#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/network/Multiplayer.h"
#include "base/Text.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"

namespace Quelt::Invites {

using namespace Creator;
using Social::SocialViews;
using Factory = UI::QueltUIFactory;

namespace {
// The card that Make built last, through which the static Waits can ask about it.
Only<QueltInviteCard> latest;
}

QueltInviteCard& QueltInviteCard::Make() {
  latest = CreatorUI::Canvas("QueltInviteCard", Order).node().Add<QueltInviteCard>();
  QueltLoc::Changed().Listen(latest.Get(), &QueltInviteCard::ShowAgain);
  QueltInvites::List().Changed.Listen(latest.Get(), &QueltInviteCard::HearList);
  return *latest;
}

// A card that is held doesn't count, but one that OnFrame holds back for Quiet still does.
bool QueltInviteCard::Waits() { return latest && latest->IsShown() && !latest->held_; }

AskedList& QueltInviteCard::List() const {
  return item_.sceneId ? QueltInvites::List() : Social::QueltFriends::Requests();
}

std::string QueltInviteCard::SceneLine(const SceneInvitation& invitation) {
  return QueltLoc::Get("invites.card.scene", {invitation.SceneName()}) + " · " +
         QueltLoc::Get(invitation.IsTraining() ? "invites.mode.training" : "invites.mode.learning");
}

// A ready-made space is known by its own picture.
void QueltInviteCard::ScenePicture(Node& parent, const SceneInvitation& invitation, Vector2 size, float radius) {
  // The catalogue's picture goes before the one sent with the invitation; where neither has a
  // link, an icon stands in the frame.
  const QueltSpaceScene* space =
      QueltSpaceCatalog::FindByScene(QueltSpaceCatalog::Instance().Spaces(), invitation.sceneId);
  const std::string link = space && !space->imageUrl.empty() ? space->imageUrl : invitation.sceneImage;
  Image& frame = Factory::Panel(parent, "ScenePicture", ColorRole::SurfaceSunken, radius);
  // A negative width leaves the width open and takes a share of the free room instead, as the card
  // in a room asks for with -1.
  Factory::Size(frame, size.x, size.y, size.x < 0 ? 1 : 0);
  if (link.empty()) {
    // The icon takes 40% of the height, up to 40: a frame 64 high gets 25.6, one 150 high would
    // get 60 and is cut to 40.
    Image& icon = CreatorUI::Icon(frame, "landscape_lg", std::min(size.y * 0.4f, 40.0f), ColorRole::TextMuted);
    CreatorUI::Loose(icon);
    icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  } else {
    CreatorPicture::Show(frame.node(), link, {.icon = std::min(size.y * 0.4f, 40.0f), .covers = true});
  }
}

void QueltInviteCard::Show(const Social::Asked& item) {
  if (card_) Destroy(card_->node());
  item_ = item;
  until_ = Clock::RealTime() + ShownSeconds;
  // Cleared before building, because BuildInRoom alone sets it and ShareAtHome takes a missing
  // hint for the home layout.
  hint_ = nullptr;
  Box& card = Multiplayer::InRoom() ? BuildInRoom() : BuildAtHome();
  CreatorUI::Edge(card, CreatorUI::Alpha(CreatorUI::C(ColorRole::Accent), 0.55f));
  card.node().Add<UI::QueltAppear>();
  // It comes by itself, and may come under a finger that is about to press what lay there.
  constexpr double Unread = 0.8;  // seconds
  // The pause counts from this build, so a rebuild by ShowAgain starts it anew.
  for (::Button* answer : {join_.Get(), decline_.Get()}) answer->restsUntil = Clock::RealTime() + Unread;
  card_ = card;
  card.node().Add<UI::ScreenMessage>().Begin({.weight = UI::ScreenMessage::Others, .asks = true});
  // Run once now, so that the hint, the locked buttons and the holding back are right from the
  // start and not a frame later.
  OnFrame();
}

// Acts when the shown item is still in the list with another scene title or message. Other news is
// passed over, since a rebuild would make the card appear again and its buttons rest again.
void QueltInviteCard::HearList() {
  const std::vector<Social::Asked>& all = QueltInvites::List().received;
  const auto now = card_ ? std::ranges::find(all, item_.id, &Social::Asked::id) : all.end();
  if (now == all.end() || (now->sceneTitle == item_.sceneTitle && now->message == item_.message)) return;
  item_ = *now;
  ShowAgain();
}

// Show sets a full new time, so the old deadline is put back after it: a card with 10 seconds left
// still has 10. The copy keeps the argument apart from item_, which Show overwrites.
void QueltInviteCard::ShowAgain() {
  if (!card_) return;
  const double until = until_;
  Show(Social::Asked(item_));
  until_ = until;
}

// The brief form, for the strip at home, gives each text one line and includes the message. The
// other one wraps to two lines and leaves the message to the quote that BuildInRoom adds.
Box& QueltInviteCard::BuildHead(Node& parent, bool brief) {
  const bool leads = item_.sceneId > 0;
  Box& head = CreatorUI::Row(parent, "Head", 12, -1, brief ? Align::MiddleLeft : Align::UpperLeft);
  SocialViews::Avatar(head, item_.SenderName(), SocialViews::PictureOf(item_.fromUserId, item_.fromImage), 44);
  Box& words = CreatorUI::Column(head, "Words", 2);
  Factory::Size(words, 0, -1, 1);
  if (!brief) CreatorUI::Overline(words, leads ? "invites.card.kicker" : "friends.card.kicker");
  auto line = [&](const std::string& text, TextRole role, ColorRole colour) {
    if (Text::IsBlank(text)) return;
    Label& label = CreatorUI::Words(words, text, role, colour);
    label.SetWrap(!brief).SetMaxLines(brief ? 1 : 2).SetOverflow(Overflow::Ellipsis);
  };
  line(QueltLoc::Get(leads ? "invites.card.title" : "friends.card.title", {item_.SenderName()}), TextRole::BodyStrong,
       ColorRole::TextPrimary);
  line(leads ? SceneLine(item_) : Social::QueltPresence::Ago(item_.createdAt), TextRole::BodySmall,
       ColorRole::TextSecondary);
  if (brief) line(Text::Trim(item_.message), TextRole::BodySmall, ColorRole::TextPrimary);
  return head;
}

// Both buttons are kept, because Show lets them rest, OnFrame locks them and Send changes the
// label of the accepting one.
void QueltInviteCard::BuildAnswers(Node& parent) {
  const bool leads = item_.sceneId > 0;
  decline_ = CreatorUI::Button(parent, "invites.refuse", ButtonVariant::Ghost, "",
                               {this, [this] { Answer(AskedList::Answering::Refuse); }});
  join_ =
      CreatorUI::Button(parent, leads ? "invites.join" : "friends.accept", ButtonVariant::Primary,
                        leads ? "arrow_forward" : "check", {this, [this] { Answer(AskedList::Answering::Accept); }});
}

// This hides the card and sends no answer.
void QueltInviteCard::BuildLater(Node& parent) {
  CreatorUI::IconButton(parent, "Later", "close", "invites.card.later", {this, &QueltInviteCard::Hide},
                        ControlSize::Small);
}

// A strip at the foot of the screen, for which the lists above it make room.
Box& QueltInviteCard::BuildAtHome() {
  constexpr float Side = 32, Widest = 1100;
  Box& card = Factory::Panel(node(), "Card", ColorRole::Surface, 18).box();
  CreatorUI::Loose(Factory::Outline(card, "Edge", ColorRole::Border, 18));
  Factory::Row(card, 16, {16, 12, 0, 0}, Align::MiddleLeft);
  card.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, HomeGap});
  // The width leaves 32 free on both sides, up to 1100: a canvas of 1000 gives 936, one of 1920
  // gives 1100.
  card.SetSize({std::min(node().Get<Box>()->width() - 2 * Side, Widest), HomeHeight});
  UI::ScreenPieces::Add(card);
  if (item_.sceneId > 0) ScenePicture(card, item_, {110, HomeHeight - 24}, 10);
  BuildHead(card, true);
  BuildAnswers(CreatorUI::Row(card, "Buttons", 10, 40));
  Factory::Size(*card.node().Child("Buttons"), -1, -1, 0);
  BuildLater(card);
  return card;
}

Box& QueltInviteCard::BuildInRoom() {
  const bool phone = DeviceManager::IsMobile();
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 18, 18, 12);
  // The height follows the content, so the 200 in the next line is no fixed height.
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  card.SetSize({phone ? 620.0f : 440.0f, 200});
  if (phone) card.node().SetLocalScale(One * 1.15f);  // as the bars above it are larger too
  const UI::ScreenSpot top{.corner = {0.5f, 1}, .inwards = {0, 111}, .aside = 500, .down = 400};
  const UI::ScreenSpot belowMap{.corner = {1, 1}, .inwards = {40, 344}, .aside = 700, .down = 500, .up = 244};
  UI::ScreenPieces::Add(card, {.rank = UI::ScreenRank::Invitation, .spots = {phone ? top : belowMap}});
  // In small windows and on phones, those who play need the room more than a picture.
  constexpr float RoomForPicture = 860;
  if (item_.sceneId > 0 && node().Get<Box>()->height() >= RoomForPicture)
    ScenePicture(card, item_, {-1, phone ? 200.0f : 150.0f}, 12);
  BuildLater(BuildHead(card, false));
  SocialViews::Quote(card, item_.message, 4);
  Label& hint = CreatorUI::Words(card, "", TextRole::BodySmall, ColorRole::TextMuted);
  // Hidden while it is empty; OnFrame fills and shows it once Hint has something to say.
  hint.SetWrap(true).node().SetActive(false);
  hint_ = hint;
  Box& buttons = CreatorUI::Row(card, "Buttons", 10, 40);
  CreatorUI::Spring(buttons);
  BuildAnswers(buttons);
  return card;
}

// The strip and a gap above and below it take 2 * 20 + 88 = 128, which is about 0.12 of a canvas
// 1080 high. A card in a room, a held one or none takes nothing.
float QueltInviteCard::ShareAtHome() const {
  return card_ && !hint_ && !held_ ? (2 * HomeGap + HomeHeight) / node().Get<Box>()->height() : 0;
}

// Emptying item_ also tells a Send that is still waiting that its item is no longer the one shown.
void QueltInviteCard::Hide() {
  if (card_) Destroy(card_->node());
  card_ = nullptr;
  item_ = {};
}

// The captured cursor comes first, since without a free one the buttons can't be pressed; the
// notice about leaving concerns invitations alone.
std::string QueltInviteCard::Hint() const {
  if (DeviceManager::IsDesktop() && !QueltPointerMode::IsCursorFree()) return QueltLoc::Get("invites.card.cursor");
  return item_.sceneId && Multiplayer::InRoom() ? QueltLoc::Get("invites.card.leave") : "";
}

void QueltInviteCard::OnFrame() {
  if (!card_) return;
  auto& message = *card_->node().Get<UI::ScreenMessage>();
  message.HoldBack(held_ || Quiet::Now());  // a film has the screen
  // The deadline moves along with the clock here, so time spent out of sight isn't lost.
  if (message.Waits() || UI::ScreenPieces::Waits(*card_)) until_ += Clock::RealDelta();
  if (const std::string hint = Hint(); hint_ && hint != hint_->text()) {
    hint_->SetText(hint);
    hint_->node().SetActive(!hint.empty());
  }
  // It doesn't go away under somebody's hand.
  constexpr double AfterAiming = 5;  // seconds
  message.isHeld = UI::QueltScreen::HasHoverPointer() && UI::QueltScreen::PointerOver(card_.Get());
  // At least 5 seconds remain under a pointer: 2 left become 5, while 30 left stay 30.
  if (message.isHeld) until_ = std::max(until_, Clock::RealTime() + AfterAiming);
  const bool busy = List().IsBusy(item_.id);
  for (UI::QueltButton* button : {join_.Get(), decline_.Get()}) {
    if (button->interactable() == busy) button->SetInteractable(!busy);
  }
  // A request under way keeps the card past its deadline, so that its result still finds it.
  if (!busy && Clock::RealTime() > until_) Hide();
}

Task<> QueltInviteCard::Send(AskedList::Answering how) {
  constexpr double Unwanted = 0.6;  // a press that was meant for what lay there before
  // The deadline less ShownSeconds is the moment of showing, later by any time spent waiting. For
  // a card shown at 100 the deadline is 145, and presses before 100.6 are dropped.
  if (Clock::RealTime() < until_ - ShownSeconds + Unwanted) co_return;
  // A copy, because item_ may be emptied or replaced during the wait below.
  const Social::Asked item = item_;
  const bool leads = item.sceneId > 0, accepts = how == AskedList::Answering::Accept;
  // A refusal takes the card away without waiting for the reply; if it fails, a toast tells.
  if (!accepts) Hide();
  if (accepts && leads) UI::LocalizedText::Say(join_->label.Get(), "invites.joining");
  const SocialResult result = leads ? co_await QueltInvites::Instance->Answer(item, how)
                                    : co_await Social::QueltFriends::Requests().Answer(item, how);
  if (!result.ok || (accepts && !leads)) SocialViews::Toast(result, UI::ToastKind::Success);
  // During the wait the card may have been closed or given to another item, which this result must
  // not touch.
  if (Ended() || !card_ || item_.id != item.id) co_return;
  // An item that is no longer pending has nothing left to answer, so the card goes as after a
  // success. After other failures it stays for another try, with its first label back.
  if (result.ok || result.reason == "not_pending") co_return Hide();
  if (leads) UI::LocalizedText::Say(join_->label.Get(), "invites.join");
}

}  // namespace Quelt::Invites
