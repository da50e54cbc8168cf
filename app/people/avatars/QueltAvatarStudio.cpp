/*
 * Runs the avatar window from its opening to the search for a new link. Open builds it, and Begin
 * asks the backend for a studio page, whose answer arrives in Show or Failed. Show puts the page
 * into a web view, or hands the link to the system's browser where there is none; OnFrame does the
 * latter when the view doesn't start in time. An export heard from the page, or closing without
 * one, starts LookForNewAvatar, which outlives the window. closing_ silences answers that come
 * late, and before_ holds the link worn at the start.
 */
#include "app/people/avatars/QueltAvatarStudio.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/people/avatars/NirkStudioMessage.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/System.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Also empty while there is no UserData; Heard therefore asks for the Instance itself before it
// relies on this.
std::string Worn() { return UserData::Instance ? UserData::Instance->avatarLink : ""; }

}  // namespace

void QueltAvatarStudio::Open() {
  if (IsOpen()) return;
  if (!QueltAvatarAccount::SignedInNow()) return QueltToasts::ShowKey("web.mustSignIn", ToastKind::Warning);
  // Build and BuildStatus use the current theme without asking whether there is one.
  if (!QueltThemes::Current()) return;
  auto& studio = MakeOverlay("QueltAvatarStudio", SortingOrder).node().Add<QueltAvatarStudio>();
  live = studio;
  studio.Build();
  studio.Begin();
}

// ---- the window

void QueltAvatarStudio::Build() {
  // Both holds are taken in the name of this window, and OnDisable drops them under the same name.
  QueltMoveLock::Hold(this);
  QueltPointerMode::Hold(this);
  node().Add<QueltHoldsFocus>().escape = {this, &QueltAvatarStudio::Close};
  QueltPhoneSize::On(*node().Get<Canvas>());
  QueltDialogFrame::Veil(node(), "Scrim");
  Box& card = Factory::Rect(node(), "Card");
  card_ = card;
  Factory::Column(card, 0, {});
  const float radius = QueltThemes::Current()->metrics.radiusLarge;
  Image& plate = Factory::Panel(card, "Plate", ColorRole::Surface, radius);
  Factory::Stretch(plate.box());
  // The plate is stretched over the whole card. If the column counted it, it would take a place of
  // its own above the head; the same goes for the edge below.
  Factory::Size(plate).SetIgnored(true);
  Image& edge = Factory::Outline(card, "Edge", ColorRole::Border, radius);
  Factory::Stretch(edge.box());
  Factory::Size(edge).SetIgnored(true);
  Head(card.node());
  Factory::Divider(card);
  Body(card.node());
  QueltMotion::FadeIn(&node().Need<Group>());
  QueltMotion::Rise(&card, 18);
}

// For a page the anchors span a share of the screen: 0.94 by 0.92 gives 0.03 to 0.97 across and
// 0.04 to 0.96 upwards, with nothing added. For words both anchors meet in the middle and the size
// is fixed.
void QueltAvatarStudio::Fit(bool page) {
  constexpr Vector2 Words{780, 424}, Middle{0.5f, 0.5f};
  const Vector2 half = page ? Vector2{WidthShare, HeightShare} / 2 : Vector2{};
  card_->SetAnchors(Middle - half, Middle + half).SetSizeDelta(page ? Vector2{} : Words);
}

void QueltAvatarStudio::Head(Node& card) {
  constexpr char32_t CloseGlyph = 0xE5CD;
  Box& head = Factory::Rect(card, "Head");
  Factory::Row(head, 10, {20, 12, 0, 0});
  Factory::Size(head, -1, HeadHeight, 1);
  Label& title = Factory::Text(head, "Title", TextRole::Heading, "home.menu.avatar", "", Align::MiddleLeft);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(title, -1, -1, 1);
  QueltButton& close = Factory::IconButton(head, "Close", CloseGlyph, "common.close");
  Factory::Size(close, 38, 38);
  close.clicked.Listen(this, &QueltAvatarStudio::Close);
}

void QueltAvatarStudio::Body(Node& card) {
  Box& body = Factory::Rect(card, "Body");
  Factory::Size(body, -1, -1, 1, 1);
  page_ = Factory::Rect(body, "Page").Fill(PageInset, PageInset, PageInset, 0).node();
  BuildStatus();
}

// Builds every part that a message may need; Say then chooses which are shown. The row is 264 + 28
// + 436 = 728 wide and fits the small card, where 780 less two insets of 12 leaves 756.
void QueltAvatarStudio::BuildStatus() {
  constexpr float Height = 328, WornWidth = 264, WordsWidth = 436;
  const QueltTheme& theme = *QueltThemes::Current();
  Box& status = Factory::Rect(*page_, "Status");
  // With 12 below and nothing above, the middle of the page lies 6 higher than that of the body;
  // moving the row by -6 makes up for it.
  status.SetSize({WornWidth + 28 + WordsWidth, Height})
      .SetAnchoredPosition({0, -PageInset / 2});  // the page has no inset above
  Factory::Row(status, 28, {}, Align::MiddleLeft).SetExpand(false, false);
  statusRow_ = status.node();
  Image& worn = Factory::Panel(status, "Worn", ColorRole::SurfaceRaised, 12);
  Quelt::Creator::LitStage::Paint(worn);
  Factory::Size(worn, WornWidth, Height);
  // Without a function to draw the avatar the plate stays empty.
  if (*ShowWorn) (*ShowWorn)(worn.node());

  Box& words = Factory::Rect(status, "Words");
  Factory::Column(words, 18, {}, Align::MiddleLeft).SetExpand(false, false);
  Factory::Size(words, WordsWidth, Height);
  const auto icon = [&](const char* name, const char* picture, ColorRole role) -> Node& {
    Image& made = QueltIconSprites::Make(words, name, picture, 32, theme.Resolve(role));
    Factory::Size(made, 32, 32);
    return made.node();
  };
  spinner_ = icon("Spinner", "refresh", ColorRole::TextMuted);
  spinner_->Add<QueltSpinner>();
  elsewhere_ = icon("Elsewhere", "open_in_new", ColorRole::Accent);
  status_ = Factory::Text(words, "Text", TextRole::Body, "", "", Align::MiddleLeft);
  Factory::Size(*status_, WordsWidth, -1);
  Box& actions = Factory::Rect(words, "Actions");
  Factory::Row(actions, 12, {}, Align::MiddleLeft).SetExpand(false, false);
  Factory::Size(actions, WordsWidth, 44);
  const auto button = [&](const char* name, const char* key, ButtonVariant variant,
                          void (QueltAvatarStudio::*press)()) {
    QueltButton& made = Factory::Button(actions, name, key, variant);
    Factory::Size(made, 200, 44);
    made.clicked.Listen(this, press);
    return Ref<QueltButton>(made);
  };
  retry_ = button("Retry", "common.retry", ButtonVariant::Secondary, &QueltAvatarStudio::Retry);
  reopen_ = button("Reopen", "avatar.studio.reopen", ButtonVariant::Secondary, &QueltAvatarStudio::Reopen);
  finish_ = button("Done", "common.done", ButtonVariant::Primary, &QueltAvatarStudio::Close);
}

// Sets the whole state each time, and what the offer doesn't name is hidden. While a web view is
// on its way the card already has the size of the page, so it needn't jump when the page appears.
// The row of buttons goes too if none of them is offered.
void QueltAvatarStudio::Say(std::string_view key, Offer offer) {
  Fit(web_ && offer.busy);
  statusRow_->SetActive(true);
  spinner_->SetActive(offer.busy);
  LocalizedText::Say(status_.Get(), key);
  retry_->node().SetActive(offer.retry);
  retry_->node().parent()->SetActive(offer.retry || offer.finish);
  for (Node* one : {&reopen_->node(), &finish_->node(), elsewhere_.Get()}) one->SetActive(offer.finish);
}

// Leaves the size of the card alone: the busy Say before it has already made room for the page.
void QueltAvatarStudio::Hush() { statusRow_->SetActive(false); }

// ---- the page

void QueltAvatarStudio::Begin() {
  // Taken anew at each try, before anything can be made in the studio, so that Close can tell
  // whether the link has changed.
  before_ = Worn();
  // The program that shows it starts while the backend is asked for the page.
  if (WebPage::Possible()) {
    web_ = page_->AddChild("Web").Add<WebPage>([](WebPage& page) {
      page.trust = {Online::Backend().address, Online::Backend().certificate.string()};
      page.mayRecord = true;
      page.language = QueltLoc::Language();
    });
    web_->SetScripts({NirkStudioMessage::DirectRelayScript()});
    web_->Prepare();
  }
  Say(web_ ? "avatar.studio.opening" : "avatar.studio.toBrowser", {.busy = true});
  // The answer isn't waited for and may come after Close, which is why both receivers look at
  // closing_ first.
  QueltAvatarAccount::OpenStudioSession({this, &QueltAvatarStudio::Show}, {this, &QueltAvatarStudio::Failed}).Forget();
}

// Failed has dropped the old web view before it offers this button, so Begin can make a new one.
void QueltAvatarStudio::Retry() {
  if (!closing_) Begin();
}

void QueltAvatarStudio::Show(const std::string& link) {
  if (closing_) return;
  // Kept even when a web view shows the page, because OnFrame may still have to send the link to
  // the browser.
  browserUrl_ = link;
  if (!web_) return ShowInBrowser(link);
  web_->loaded.Listen(this, &QueltAvatarStudio::OnLoaded);
  web_->failed.Listen(this, [this](std::string why) { Failed("the studio page did not load: " + why); });
  web_->heard.Listen(this, [this](std::string json) { Heard(json); });
  Box& view = Factory::Rect(*page_, "View");
  Factory::Stretch(view);
  view.node().SetIndex(0);
  view_ = view.node();
  // Invisible until OnLoaded, so that the words of the status row can be read while the page
  // loads.
  view_->Need<Group>().SetAlpha(0);
  PageView::Build(view.node(), *web_);
  // Starts the wait that OnFrame measures against StartSeconds.
  startedAt_ = Clock::RealTime();
  web_->Open(link);
}

// The program for pages may hang without a word.
void QueltAvatarStudio::OnFrame() {
  if (startedAt_ == 0 || !web_) return;
  // The first picture proves that the program runs, and ends the watch. How long the page itself
  // takes to load no longer matters here.
  if (web_->picture()) {
    startedAt_ = 0;
  } else if (Clock::RealTime() - startedAt_ > StartSeconds) {
    Log::Warning("[QueltAvatarStudio] The web view did not start; opening the browser.");
    // Also sets startedAt_ to 0, without which the browser would be opened again in the next
    // frame.
    DropWebView();
    ShowInBrowser(browserUrl_);
  }
}

// Reached by the view's own event and by the page's "studio.ready", whichever comes first; the
// second call changes nothing.
void QueltAvatarStudio::OnLoaded() {
  if (view_) view_->Get<Group>()->SetAlpha(1);
  Hush();
}

// What can't be parsed, or names another source than the studio, is passed over.
void QueltAvatarStudio::Heard(const std::string& json) {
  const std::optional<NirkStudioMessage> message = NirkStudioMessage::Parse(json);
  if (closing_ || !message || message->Source != NirkStudioMessage::Studio) return;
  if (message->Type == "studio.ready") {
    OnLoaded();
  } else if (message->Type == "avatar.exported") {
    // Tells Close that a search has already been asked for.
    exported_ = true;
    const std::string made = message->Avatar ? QueltAvatarAccount::Resolve(message->Avatar->Url) : "";
    if (!made.empty() && made == Worn()) return;  // they took what they wear already: no new link will come
    // Measured against what is worn now, not at the opening: after a second export in one window,
    // before_ would differ from the link at once because of the first.
    LookForNewAvatar(UserData::Instance ? Worn() : before_, ExportedWaitSeconds, true);
  } else if (message->Type == "studio.closed") {
    Close();
  } else if (message->Type == "studio.error") {
    Log::Warning("[QueltAvatarStudio] Studio error " + message->ErrorCode + ": " + message->ErrorMessage);
  }
}

void QueltAvatarStudio::Failed(const std::string& why) {
  if (closing_) return;
  Log::Warning("[QueltAvatarStudio] The editor could not open: " + why);
  // Takes the listeners away as well, so the dropped page can't report another failure over these
  // words.
  DropWebView();
  Say("avatar.studio.failed", {.retry = true});
}

void QueltAvatarStudio::ShowInBrowser(const std::string& link) {
  browserUrl_ = link;
  if (!System::OpenLink(link)) return Failed("there is no browser either");
  // No messages come from a browser, so exported_ stays false and Close does the search when the
  // person is done.
  Say("avatar.studio.inBrowser", {.finish = true});
}

void QueltAvatarStudio::Reopen() {
  if (!closing_ && !browserUrl_.empty()) System::OpenLink(browserUrl_);
}

// Works at each stage: with no web view, with one that has no view yet, or with both. The
// listeners are stopped before the node is destroyed, so that its end isn't heard as a failure.
void QueltAvatarStudio::DropWebView() {
  startedAt_ = 0;
  if (view_) Destroy(*view_);
  if (!web_) return;
  for (Event<std::string>* event : {&web_->failed, &web_->heard}) event->Stop(this);
  web_->loaded.Stop(this);
  Destroy(web_->node());
  web_ = nullptr;
}

// ---- the end

void QueltAvatarStudio::Close() {
  // Escape, the buttons and the page's "studio.closed" can all lead here; only the first call
  // counts.
  if (std::exchange(closing_, true)) return;
  // An avatar saved in the browser is found as well, although no message came.
  if (!exported_) LookForNewAvatar(before_, ClosedWaitSeconds, false);
  Destroy(node());
}

// Here rather than in Close, so that the holds are given back however the window goes.
void QueltAvatarStudio::OnDisable() {
  QueltMoveLock::Drop(this);
  QueltPointerMode::Drop(this);
  if (live == this) live = nullptr;
}

// One search at a time for all windows: while one runs, another request is dropped. WatchForChange
// takes its own copy of the link, and the answer captures only a flag, so neither needs the window
// that asked.
void QueltAvatarStudio::LookForNewAvatar(const std::string& before, double seconds, bool saved) {
  if (std::exchange(*watching, true)) return;
  QueltAvatarAccount::WatchForChange(before, seconds, Action<bool>([saved](bool changed) {
                                       watching = false;
                                       // Without a change, words appear only if the page had
                                       // reported an export. Whoever just closed the window hears
                                       // nothing.
                                       if (changed)
                                         QueltToasts::ShowKey("avatar.studio.saved", ToastKind::Success);
                                       else if (saved)
                                         QueltToasts::ShowKey("avatar.studio.pending");
                                     }))
      .Forget();
}
