/*
 * Puts an address field under a web screen and turns what is entered there into the page set for
 * the whole room. A submitted text is held back while somebody else shares on that screen;
 * otherwise it ends the sharing of the person here, becomes an address and goes to the screen.
 * While nobody types, each frame compares the field with the screen's page and shortens a new
 * address to its host.
 */
#include "app/classroom/props/WebViewManager.h"

#include "app/classroom/props/QueltWebWindow.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/HitTester.h"

using Quelt::Creator::CreatorUI;

WebViewManager& WebViewManager::Build(WebViewData& screen, Vector2 size) {
  constexpr float High = 44;
  const float growth = WebViewData::WordsGrowth(), unit = 0.0035f * growth, below = 0.2f * growth;
  Node& bar = screen.node().AddChild("Address");
  bar.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  bar.Add<PointerTester>();
  bar.Add<RayTester>();
  bar.Add<Quelt::UI::QueltPaper>();
  constexpr float Share = 0.6f;  // of the screen, so that it stays clear of what stands before that
  // Sizes are divided by the unit because the pose scales them down again: at a growth of 1, a
  // screen 4 wide gets 0.6 * 4 / 0.0035, about 686 units, which end up 2.4 wide.
  bar.Need<Box>().SetSize({Share * size.x / unit, High});
  bar.SetLocalPose(Forward * 0.06f - Up * (size.y / 2 + below), Quaternion::Around(Up, 180), One * unit);
  TextField& field = CreatorUI::Field(bar, "web.everybody", "", {}, -1, false, High);
  Quelt::UI::QueltUIFactory::Stretch(CreatorUI::FieldBoxOf(field).Need<Box>());
  auto& made = bar.Add<WebViewManager>([&](WebViewManager& manager) {
    manager.searchField = field;
    manager.webViewPrefab = screen;
  });
  field.submitted.Listen(&made, [&made](const std::string& typed) { made.OnSubmitSearch(typed); });
  return made;
}

bool WebViewManager::ShowsPlace() const {
  return webViewPrefab && searchField && searchField->text() == QueltWebWindow::Host(webViewPrefab->page().address());
}

void WebViewManager::OnSubmitSearch() {
  // The field may hold just the host, and submitting that would lose the rest of the address.
  OnSubmitSearch(ShowsPlace() ? webViewPrefab->page().address() : searchField->text());
}

void WebViewManager::OnSubmitSearch(const std::string& typed) {
  if (!webViewPrefab) return;
  if (webViewPrefab->screenInUse() && !webViewPrefab->Mine()) {
    if (searchField) searchField->SetQuietly(webViewPrefab->page().address());
    return Quelt::UI::QueltToasts::ShowKey("web.inUse", Quelt::UI::ToastKind::Warning);
  }
  if (webViewPrefab->Mine() && webViewPhotonReciever::Instance) webViewPhotonReciever::Instance->stopSharing();
  webViewPrefab->SetForAll(webViewPhotonReciever::AddressFor(typed));
}

// While nobody types, the field says where the page is from. All of an address means nothing to most.
void WebViewManager::OnFrame() {
  if (!webViewPrefab || !searchField) return;
  const std::string& address = webViewPrefab->page().address();
  const bool types = searchField->typing();
  if (std::exchange(typing_, types) != types) {
    if (types && ShowsPlace()) {
      searchField->SetQuietly(address);
      searchField->SelectAll();
    }
    // The full address was left as it was. Forgetting what was shown gets past the comparison
    // below, which would otherwise return early and leave the long form standing.
    if (!types && searchField->text() == address) shown_.reset();
  }
  if (types || shown_ == address) return;
  shown_ = address;
  searchField->SetQuietly(QueltWebWindow::Host(address));
}
