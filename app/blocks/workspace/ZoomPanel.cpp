#include "app/blocks/workspace/ZoomPanel.h"

#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/making/panels/CreatorUI.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

void ZoomPanel::Build(Node& workspace) {
  Image& panel = Factory::Panel(workspace, "ZoomPanel", ColorRole::Surface, 10);
  CreatorUI::PlainEdge(panel);
  Factory::Column(panel, 5, {8, 8, 8, 8}, Align::MiddleCenter);
  panel.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  panel.box().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({-12, 12});
  auto add = [&](std::string name, std::string_view icon, std::string_view tipKey, Action<> press) {
    EditorParts::IconButton(panel, std::move(name), icon, tipKey, press);
  };
  if (!DeviceManager::IsMobile()) {  // fingers zoom by themselves
    add("Plus", "zoom_in", "flow.zoomIn.tip", {[] { Workspace::Instance->ZoomBy(1.2f); }});
    add("Minus", "zoom_out", "flow.zoomOut.tip", {[] { Workspace::Instance->ZoomBy(1 / 1.2f); }});
  }
  add("Reset", "fit_screen", "flow.fit.tip", {[] { Workspace::Instance->Fit(); }});
}
