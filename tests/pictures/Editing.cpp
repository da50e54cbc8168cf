#include "app/making/editing/EditGizmoView.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/EditBounds.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

// The handles on something in the studio, with each tool.
PICTURE("handles") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  const RuntimeMadeObject* thing = nullptr;
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    const auto box = EditBounds::TryMeasureWorld(element->node());
    if (box && box->size().Length() < 3 && !element->isSceneEnvironment) thing = element;
  }
  const Vector3 there = thing->node().position();
  PlayerMovement::Instance()->changeMyPosition({there.x + 1, 0, there.z + 2.5f});
  CameraOrbit::Current()->xDeg = 200;
  mila.stage.Run(1);
  EditGizmoView& handles = EditGizmoView::Build(mila.stage.Add("EditMode"));
  handles.Attach(QueltViewer::Camera(), thing->node());
  const std::pair<const char*, EditTool> tools[] = {
      {"move", EditTool::Move}, {"turn", EditTool::Rotate}, {"size", EditTool::Scale}, {"all", EditTool::All}};
  for (const auto& [name, tool] : tools) {
    handles.SetTool(tool);
    Picture::Save(mila.stage, std::string("handles-") + name);
  }
  handles.SetHeld(GizmoAxis::X);
  Picture::Save(mila.stage, "handles-held");
}
