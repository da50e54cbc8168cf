/*
 * Draws a line between two nodes and keeps it on their positions. RPC_DrawLine finds the far end
 * by its network number and turns the line on or off. OnFrame then redraws it until an end is
 * missing, or until its owner has nothing selected and tells the room so.
 */
#include "app/making/editing/LineRendererManager.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/TransformGizmo.h"

namespace {

LineRenderer& MakeLine(Node& under) {
  auto* theme = Quelt::UI::QueltThemes::Current();
  Color color = theme ? theme->palette.accent : Color{1, 1, 1, 1};
  return under.AddChild("EditLine").Add<LineRenderer>([&](LineRenderer& line) {
    static PerRun<Own<Material>> shared;
    if (!shared.Get()) shared = Material::Of("Sprites/Default");
    line.SetMaterial(shared);
    line.SetLook(
        {.startWidth = 0.006f, .endWidth = 0.014f, .startColor = color.WithAlpha(0.25f), .endColor = color, .caps = 6});
  });
}

}  // namespace

void LineRendererManager::OnCreate() {
  if (!Instance.Get()) Instance = this;
  myView = Ref<NetView>(node().Get<NetView>());
  if (!lr) lr = MakeLine(node());
  Show(false);
  if (myView) myView->view().calls.Add(std::string(DrawLine), this, &LineRendererManager::RPC_DrawLine);
}

// To oneself it would only be in the way.
void LineRendererManager::Show(bool shown) {
  drawRenderer = shown;
  lr->SetEnabled(shown && !(myView && myView->IsMine() && QueltEditPresenter::IsEditing()));
  if (shown) lr->SetPoints({a->position(), b->position()});
}

void LineRendererManager::RPC_DrawLine(int32_t target, bool draw) {
  NetView* thing = draw ? NetView::Find(target) : nullptr;
  // Switching off and a number that isn't found here end the same way, with the line hidden.
  if (!thing) return Show(false);
  if (!useDefault) a = Ref<Node>(node());
  b = Ref<Node>(thing->node());
  Show(a && b);
}

void LineRendererManager::OnFrame() {
  if (!drawRenderer) return;
  Show(a && b);
  TransformGizmo* gizmo = TransformGizmo::Instance.Get();
  if (!myView || !myView->IsMine() || (gizmo && gizmo->mainTargetRoot)) return;
  drawRenderer = false;
  // The number doesn't matter with `false`: RPC_DrawLine looks nothing up then. As `drawRenderer`
  // is already off, this is sent once and not at each frame.
  myView->Keep(DrawLine, myView->id(), false);  // told later if the connection is down
}
