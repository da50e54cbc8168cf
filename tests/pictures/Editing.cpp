#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/EditBounds.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

// Something in the studio that is selected, with each tool.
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
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  session.Select(thing->node().Get<QueltEditTarget>(), Clock::RealTime());
  session.Focus();
  mila.stage.Run(1);
  const std::pair<const char*, EditTool> tools[] = {
      {"move", EditTool::Move}, {"turn", EditTool::Rotate}, {"size", EditTool::Scale}, {"all", EditTool::All}};
  for (const auto& [name, tool] : tools) {
    session.SetTool(tool);
    Picture::Save(mila.stage, std::string("handles-") + name);
  }
}

// A creator in the studio, with two things selected.
PICTURE("editing-room") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  mila.stage.Click("ToolRail/Edit");
  EditSession& session = QueltEditPresenter::Ensure().Session();
  for (QueltEditTarget* target : QueltEditTarget::All()) {
    if (!target->IsSurroundings() && session.SelectionCount() < 2) session.ToggleSelect(target, Clock::RealTime());
  }
  session.Focus();
  mila.Run(2);
  Frames::Picture().SavePng(Picture::Path("editing-room.png"));
}
