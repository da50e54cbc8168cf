#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// What isn't saved yet, in the studio and in the list.
PICTURE("saving") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  mila.stage.Click("ToolRail/Edit");
  const auto all = std::vector<RuntimeMadeObject*>(*RuntimeMadeObject::All);
  int changed = 0;
  for (RuntimeMadeObject* element : all) {
    if (!QueltSceneChanges::BelongsToScene(*element) || element->features.size()) continue;
    ++changed;
    if (changed == 1) element->CloneObjectAt(element->node().position() + Right).Forget();
    if (changed == 2) element->OnClickDelete();
    if (changed == 3) element->SetPhotonName("Something else");
    if (changed == 4) element->Tell("RPC_Set_Object_Mass", 7.0f);
  }
  mila.Run(2);
  mila.stage.Click("ToolsPanel/SceneState");
  mila.stage.Click("ShowInScene");
  mila.Run(1);
  Frames::Picture().SavePng(Picture::Path("saving.png"));
}
