/*
 * Shows a web page over the whole screen, one window at a time. Open closes the one before, makes
 * a canvas and has Build set up frame, browser and notice. Opened points to the window from just
 * before Build until Close clears it. The notice belongs to the page area and follows the
 * browser's failed and loaded events.
 */
#include "app/classroom/props/QueltWebWindow.h"

#include "app/backend/client/Online.h"
#include "app/classroom/props/WebViewData.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LargeView.h"
#include "app/interface/panels/ViewingFrame.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/interface/widgets/QueltButton.h"
#include "base/Log.h"
#include "engine/scene/System.h"
#include "engine/web/PageView.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Quelt::Creator::CreatorUI, Quelt::Creator::ViewingFrame;

namespace {
// A page at a bare number has no site to name, such as one of this machine: it says itself what it is.
class NameOfPage final : public Component {
 public:
  Ref<WebPage> page;
  void OnFrame() override {
    // Looked at each frame, since a title may come late or change; the label is touched only when
    // it differs from the one shown.
    if (!page || page->title().empty() || page->title() == shown_) return;
    const std::string host = QueltWebWindow::Host(page->address());
    // Goes on for a host in brackets or one of digits and dots alone. A single other character, as
    // in a site's name, leaves the frame's title as it is.
    if (!host.starts_with('[') && host.find_first_not_of("0123456789.") != std::string::npos) return;
    shown_ = page->title();
    node().Get<Label>()->SetText(shown_);
  }

 private:
  std::string shown_;
};
}  // namespace

void QueltWebWindow::Open(const std::string& address) {
  CloseOpen();
  Canvas& canvas = MakeOverlay("QueltWebWindow", Order);
  QueltPhoneSize::On(canvas);
  // The address is set while the window is made, because Build reads it.
  auto& window = canvas.node().Add<QueltWebWindow>([&](QueltWebWindow& made) { made.url_ = address; });
  Opened = window;
  window.Build();
  canvas.node().Add<LargeView>([&](LargeView& view) { view.close = {&window, &QueltWebWindow::Close}; });
  QueltUISound::Play(QueltUICue::Open);
}

void QueltWebWindow::Build() {
  const Vector2 margin = QueltPhoneSize::IsPhone() ? Vector2{} : Vector2{48, 36};
  constexpr float Side = ViewingFrame::Side;
  const ViewingFrame frame = ViewingFrame::Build(node(), Host(url_), {this, &QueltWebWindow::Close});
  frame.card.Fill(margin.x, margin.y, margin.x, margin.y);
  Node& card = frame.card.node();
  CreatorUI::IconButton(frame.head, "Browser", "open_in_new", "web.openBrowser",
                        {this, [this] { System::OpenLink(Current()); }})
      .node()
      .SetIndex(1);

  Box& page = Factory::Rect(card, "Page");
  Factory::Size(page, -1, 400, 1, 1);
  browser_ = node().AddChild("Browser").Add<WebPage>(
      [](WebPage& made) { made.trust = {Online::Backend().address, Online::Backend().certificate.string()}; });
  PageView::Build(Factory::Rect(page, "View").Fill(Side, Side, Side, Side).node(), *browser_);
  BuildNotice(page.node());
  frame.title.node().Add<NameOfPage>([&](NameOfPage& name) { name.page = *browser_; });
  // Last, so that the notice already listens when the page fails or loads. Where pages aren't
  // possible, nothing is opened and the notice stays up.
  if (WebPage::Possible()) browser_->Open(url_);
}

// Also a page that crashes can be tried again.
void QueltWebWindow::BuildNotice(Node& page) {
  const bool possible = WebPage::Possible();
  Box& notice = Factory::Rect(page, "Notice");
  Factory::Stretch(notice);
  Factory::Column(notice, 16, {}, Align::MiddleCenter).SetExpand(false, false);
  Label& words = Factory::Text(notice, "Words", TextRole::Body, possible ? "web.window.failed" : "web.window.outside",
                               "", Align::MiddleCenter);
  Factory::Size(words, 600, 52);
  notice_ = notice.node();
  if (!possible) return;
  QueltButton& retry = Factory::Button(notice, "Retry", "common.retry", ButtonVariant::Secondary);
  Factory::Size(retry, 200, 44);
  retry.clicked.Listen(this, [this] {
    notice_->SetActive(false);
    // Tries the page one had got to, not the first one, if the browser has a web address by then.
    browser_->Open(Current());
  });
  notice_->SetActive(false);
  browser_->failed.Listen(this, [this](const std::string& why) {
    Log::Info("[QueltWebWindow] " + Current() + ": " + why);
    notice_->SetActive(true);
  });
  browser_->loaded.Listen(this, [this] { notice_->SetActive(false); });
}

std::string QueltWebWindow::Host(const std::string& address) {
  const size_t scheme = address.find("://");
  if (scheme == std::string::npos || scheme == 0) return address;
  const size_t from = scheme + 3;
  std::string host = address.substr(from, address.find_first_of("/?#", from) - from);
  if (const size_t user = host.rfind('@'); user != std::string::npos) host.erase(0, user + 1);
  // A colon with a closing bracket after it is part of the host: [1:2] stays whole, while [1:2]:81
  // loses :81.
  if (const size_t port = host.rfind(':'); port != std::string::npos && host.find(']', port) == std::string::npos)
    host.erase(port);
  return host.empty() ? address : host;
}

std::string QueltWebWindow::Current() const {
  return browser_ && WebViewData::IsWebAddress(browser_->address()) ? browser_->address() : url_;
}

void QueltWebWindow::CloseOpen() {
  if (Opened) Opened->Close();
}

void QueltWebWindow::Close() {
  // A window that is no longer the opened one must not clear its successor, and a second call
  // plays no second sound.
  if (Opened == this) {
    Opened = static_cast<QueltWebWindow*>(nullptr);
    QueltUISound::Play(QueltUICue::Close);
  }
  // Hidden at once, whenever Destroy takes effect.
  node().SetActive(false);
  Destroy(node());
}
