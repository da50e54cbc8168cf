/*
 * Lets a person browse in a window and put that page on a screen of the room. One WebPage serves
 * the window, and its address changes run through Moved, which passes them to the chosen screen
 * while sharing is on. isSharing and curentSharedScreenID, an index into the list of screens,
 * change together. The screens come once the plan of the space is ready, the window when it is
 * first opened, so either may exist without the other.
 */
#include "app/classroom/props/WebViewPhotonReciever.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/NewSession.h"
#include "app/backend/client/Online.h"
#include "app/classroom/props/QueltWebBoard.h"
#include "app/classroom/props/WebViewManager.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FitsContent.h"
#include "app/interface/panels/ViewingFrame.h"
#include "app/network/FixedViews.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "engine/input/Keyboard.h"
#include "engine/render/Camera.h"
#include "engine/scene/System.h"
#include "rooms/web/UrlPart.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

void webViewPhotonReciever::AddScreens(Node& room, std::string space) {
  room.Add<webViewPhotonReciever>().Place(std::move(space)).Forget();
}

void webViewPhotonReciever::OnCreate() {
  Instance = this;
  page_ = node().AddChild("Browser").Add<WebPage>(
      [](WebPage& page) { page.trust = {Online::Backend().address, Online::Backend().certificate.string()}; });
  // Whoever doesn't host gives their screen back when a new session begins; a host's page stays.
  NewSession::Begins->Listen(this, [this] {
    if (isSharing && !QueltPlayers::HostsHere()) stopSharing();
  });
  page_->addressChanged.Listen(this, &webViewPhotonReciever::Moved);
  page_->failed.Listen(this, &webViewPhotonReciever::Failed);
  page_->loaded.Listen(this, [this] {
    if (notice_) notice_->node().SetActive(false);
  });
}

Task<> webViewPhotonReciever::Place(std::string space) {
  const std::shared_ptr<const FurnishedSpace> plan = co_await Surroundings::Prepare(std::move(space));
  // The wait may outlast this component, so this is asked before its members are touched.
  if (Ended() || !plan) co_return;
  for (const FurnishedSpace::Place& place : plan->Places("board")) {
    // The number is both the index in the list and the offset of the network view: the third board
    // gets index 2 and view WebScreens + 2. It must match the place that emplace_back gives it
    // below.
    const int number = static_cast<int>(screen.size());
    WebViewData& made = WebViewData::Build(node(), number, FixedViews::WebScreens + number, plan->Size("board"));
    made.node().SetLocalPose(place.position, Quaternion::Around(Up, place.heading), One);
    made.refused.Listen(this, [this, number] {
      // Sharing is switched on before the screen has agreed, so a refusal takes it back here. One
      // from another screen leaves the present sharing alone.
      if (curentSharedScreenID == number) isSharing = false;
      if (!isSharing) curentSharedScreenID = -1;
      Quelt::UI::QueltToasts::ShowKey("web.inUse", Quelt::UI::ToastKind::Warning);
      ShowState();
    });
    made.resumed.Listen(this, [this, number](const std::string& link) { Resume(number, link); });
    QueltWebBoard::Adopt(*made.node().Get<WebPage>());
    WebViewManager::Build(made, plan->Size("board"));
    screen.emplace_back(made);
  }
}

// ---- sharing

int webViewPhotonReciever::NearestScreen() const {
  const Camera* eye = Camera::Main();
  const Vector3 here = eye ? eye->node().position() : Vector3{};
  std::pair<bool, float> best;
  int nearest = -1;
  for (const Ref<WebViewData>& one : screen) {
    if (!one) continue;
    // Pairs compare their first part first, and false comes before true: a free screen 9 metres
    // away beats one in use by somebody else at 2. Such a screen is chosen only if there is no
    // free one.
    const std::pair rank{one->screenInUse() && !one->Mine(), Distance(here, one->node().position())};
    // The first candidate is taken unseen, since the empty rank of no use and no distance could
    // not be beaten.
    if (nearest >= 0 && rank >= best) continue;
    best = rank;
    // The index comes from the element's address, which works because the loop holds a reference
    // and not a copy. Without screens the result is -1, which startSharing turns away.
    nearest = static_cast<int>(&one - screen.data());
  }
  return nearest;
}

void webViewPhotonReciever::startSharing(int screenID) {
  if (screenID < 0 || screenID >= static_cast<int>(screen.size()) || !screen[static_cast<size_t>(screenID)]) return;
  // One page goes to one screen at a time, so the earlier one is freed before the new index
  // replaces it.
  if (isSharing) {
    Log::Info("User is already sharing...");
    stopSharing();
  }
  isSharing = true;
  curentSharedScreenID = screenID;
  Log::Info("started sharing");
  // A page that is already open is told at once. If there is none yet, the first web address to
  // arrive does it.
  Moved();
  ShowState();
}

// Said once more, so that the room keeps it as the word of somebody who is here.
void webViewPhotonReciever::Resume(int screenID, const std::string& link) {
  if (isSharing || link.empty()) return;
  // Set before the page opens, so that an address change this causes already finds its screen. A
  // sharing under way is not replaced by an older one.
  isSharing = true;
  curentSharedScreenID = screenID;
  page_->Open(link);
  screen[static_cast<size_t>(screenID)]->Tell(link, true);
  ShowState();
}

void webViewPhotonReciever::stopSharing(int screenID) {
  // Without an argument the present screen is meant. If there is none, this is -1 as well and the
  // next line returns.
  const int which = screenID < 0 ? curentSharedScreenID : screenID;
  if (which < 0 || which >= static_cast<int>(screen.size())) return;
  WebViewData* shown = screen[static_cast<size_t>(which)].Get();
  if (which == curentSharedScreenID) {
    isSharing = false;
    curentSharedScreenID = -1;
  }
  // The screen is freed only if it still belongs to the person here, so somebody else's page stays
  // up.
  if (shown && shown->Mine()) shown->Tell("", false);
  ShowState();
}

// Also when a link was followed. Before there is a page, nothing is said.
void webViewPhotonReciever::Moved() {
  const std::string& address = page_->address();
  // An address that changes while somebody types must not overwrite their words.
  if (searchBar_ && !address.empty() && !searchBar_->typing()) searchBar_->SetQuietly(address);
  // The index is used unchecked: while isSharing is true it has to point at a screen.
  if (isSharing && WebViewData::IsWebAddress(address))
    screen[static_cast<size_t>(curentSharedScreenID)]->Tell(address, true);
}

// ---- the address

std::string webViewPhotonReciever::AddressFor(std::string_view typed) {
  const std::string words = Text::Trim(std::string(typed));
  if (words.empty() || WebViewData::IsWebAddress(words)) return words;
  const bool place = words.find_first_of(" \t") == std::string::npos && words.find('.') != std::string::npos &&
                     words.find(':') == std::string::npos && !words.starts_with('.') && !words.ends_with('.');
  if (place) return "https://" + words;
  return Settings::Text(SearchKey, std::string(Search)) + "/search?q=" + UrlPart(words);
}

void webViewPhotonReciever::onClickSearch() {
  const std::string address = AddressFor(searchBar_->text());
  if (address.empty()) return;
  // Without a program for pages one reads it outside; the others may still see it on the board.
  if (!WebPage::Possible()) System::OpenLink(address);
  page_->Open(address);
  // Where pages can't run, this doesn't wait for the page to report its address; a shared screen
  // is told straight away.
  if (!WebPage::Possible()) Moved();
}

void webViewPhotonReciever::Failed(std::string why) {
  Log::Info("[webViewPhotonReciever] " + page_->address() + ": " + why);
  // Before the window has been built there is nowhere to show this, and the log is all that
  // remains.
  if (!notice_) return;
  notice_->node().SetActive(true);
  Quelt::UI::LocalizedText::Say(notice_.Get(), WebPage::Possible() ? "web.failed" : "web.outside");
}

// ---- the window

void webViewPhotonReciever::Build() {
  page_->Prepare();
  window_ = CreatorUI::MakeModal("WebBrowser", "web.title", 1240, 860);
  ViewingFrame::On(*window_);
  window_->InPlay();
  window_->FillWindow();
  FitsContent::Not(*window_);
  // Closing runs the same toggle as opening, so it relies on the window still being shown at that
  // moment.
  window_->Closing.Listen(Action<>(this, &webViewPhotonReciever::ShowCurrentWebView));
  Box& row = CreatorUI::Row(*window_->footer, "Bar", 8, 44);
  Factory::Size(row, -1, 44, 1);
  const auto icon = [&](const char* name, const char* picture, const char* tip, void (WebPage::*method)()) {
    CreatorUI::IconButton(row, name, picture, tip, {page_.Get(), method});
  };
  icon("Back", "arrow_back", "web.back", &WebPage::Back);
  icon("Forward", "arrow_forward", "web.forward", &WebPage::Forward);
  icon("Reload", "refresh", "web.reload", &WebPage::Reload);
  TextField& field = CreatorUI::Field(row, "web.address", "", {}, -1, false, 40);
  Factory::Size(CreatorUI::FieldBoxOf(field), 320, 40, 1);
  field.submitted.Listen(this, [this](const std::string&) { onClickSearch(); });
  searchBar_ = field;
  // Both the state and the nearest screen are looked up at the click, not when the button is made.
  share_ = CreatorUI::Button(row, "web.share", ButtonVariant::Primary, "cast",
                             {this, [this] { isSharing ? stopSharing() : startSharing(NearestScreen()); }});
  Box& page = Factory::Rect(*window_->body, "Page");
  Factory::Size(page, -1, -1, 1, 1);
  PageView::Build(Factory::Rect(page, "View").Fill(0, 0, 0, 0).node(), *page_);
  Label& notice = CreatorUI::Label(page.node(), "web.outside");
  notice.box().SetAnchors({0, 0.5f}, {1, 0.5f}).SetSize({0, 60});
  notice.SetAlign(AlignX::Center, AlignY::Middle);
  // Hidden until Failed shows it; the next page that loads hides it again.
  notice.node().SetActive(false);
  notice_ = notice;
  ShowState();
}

void webViewPhotonReciever::ShowState() {
  // Sharing can change before the window was ever opened. Build calls this at its end to catch up.
  if (!share_) return;
  Quelt::UI::LocalizedText::Say(share_->label.Get(), isSharing ? "web.unshare" : "web.share");
  share_->SetVariant(isSharing ? ButtonVariant::Secondary : ButtonVariant::Primary);
  share_->node().SetActive(!screen.empty());
}

void webViewPhotonReciever::ShowCurrentWebView() {
  if (!window_) Build();
  window_->Show(!window_->IsShown());
}

void webViewPhotonReciever::OnFrame() {
  if (Keyboard::WentDown(Key::F1)) ShowCurrentWebView();
}
