/*
 * Builds the column of three buttons at the lower right of the workspace. Elsewhere than on phones
 * they zoom in, zoom out and fit the page; on phones undo and redo take the place of the first
 * two.
 */
#include "app/blocks/workspace/ZoomPanel.h"

#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/StepButtons.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltSwitch.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

// Must agree with what Build adds: three buttons, two gaps and the padding. With buttons 44 high
// that is 132 + 10 + 16 = 158.
float ZoomPanel::Height() {
  constexpr float Buttons = 3;
  return Buttons * EditorParts::PressHeight() + (Buttons - 1) * Between + 2 * Pad;
}

void ZoomPanel::Build(const Workspace& workspace) {
  Image& panel = Factory::Panel(workspace.node(), "ZoomPanel", ColorRole::Surface, 10);
  CreatorUI::PlainEdge(panel);
  constexpr float FromEdge = 12, Air = 12;
  Factory::Column(panel, Between, {Pad, Pad, Pad, Pad}, Align::MiddleCenter);
  panel.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  panel.box().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({-FromEdge, FromEdge});
  // The strip that the panel takes at the side, with air around it: 84 for buttons of 44.
  workspace.board().side = FromEdge + EditorParts::PressHeight() + 2 * Pad + Air;
  auto add = [&](std::string name, std::string_view icon, std::string_view tipKey, Action<> press) -> QueltButton& {
    QueltButton& button = Quelt::Creator::ToolButton(panel, std::move(name), icon, tipKey, press);
    if (auto* lock = button.node().Get<QueltPressLock>()) lock->cooldown = 0;  // one presses them again and again
    return button;
  };
  if (QueltPhoneSize::IsPhone()) {  // the bar has no room left there
    StepButtons::Add(panel, add);
  } else {
    add("Plus", "zoom_in", "flow.zoomIn.tip", {[] { Workspace::Instance->board().ZoomBy(1.2f); }});
    // The inverse of the step above, so one press of each leads back to the same zoom.
    add("Minus", "zoom_out", "flow.zoomOut.tip", {[] { Workspace::Instance->board().ZoomBy(1 / 1.2f); }});
  }
  add("Reset", "fit_screen", "flow.fit.tip", {[] { Workspace::Instance->board().Fit(); }});
}
