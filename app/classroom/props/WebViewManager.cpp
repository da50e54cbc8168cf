#include "app/classroom/props/WebViewManager.h"

#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/HitTester.h"

using Quelt::Creator::CreatorUI;

WebViewManager& WebViewManager::Build(WebViewData& screen, Vector2 size) {
  constexpr float Unit = 0.0035f, High = 44, Below = 0.2f;
  Node& bar = screen.node().AddChild("Address");
  bar.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  bar.Add<PointerTester>();
  bar.Add<RayTester>();
  bar.Add<Quelt::UI::QueltPaper>();
  bar.Need<Box>().SetSize({size.x / Unit, High});
  bar.SetLocalPose(Forward * 0.06f - Up * (size.y / 2 + Below), Quaternion::Around(Up, 180), One * Unit);
  TextField& field = CreatorUI::Field(bar, "web.everybody", "", {}, -1, false, High);
  Quelt::UI::QueltUIFactory::Stretch(CreatorUI::FieldBoxOf(field).Need<Box>());
  auto& made = bar.Add<WebViewManager>([&](WebViewManager& manager) {
    manager.searchField = field;
    manager.webViewPrefab = screen;
  });
  field.submitted.Listen(&made, [&made](const std::string& typed) { made.OnSubmitSearch(typed); });
  return made;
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

// The field says what the screen shows, while nobody types.
void WebViewManager::OnFrame() {
  if (!webViewPrefab || !searchField || searchField->typing()) return;
  if (std::exchange(shown_, webViewPrefab->page().address()) != webViewPrefab->page().address())
    searchField->SetQuietly(webViewPrefab->page().address());
}
