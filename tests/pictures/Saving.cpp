/*
 * Takes pictures of the list of unsaved changes at three window sizes. Each round starts a new
 * visitor in the studio, makes four kinds of changes to the scene, opens the list and shows the
 * changes in place. If the studio can't be entered or no globe is found, the remaining sizes are
 * left out as well.
 */
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

// What isn't saved yet, in the studio and in the list: in a large window, a small one and on a phone.
PICTURE("saving") {
  struct Device {
    const char* name;
    Vector2 size;
    bool phone;
  };
  for (const Device& device : {Device{"saving", {1920, 1080}, false},
                               {"saving-small", {1280, 720}, false},
                               {"saving-phone", {2400, 1080}, true}}) {
    Visitor mila;
    Picture::SetSize(device.size);
    if (!mila.EnterStudio()) return;
    Picture::Edit(mila);
    // A copy, because the loop below clones and deletes objects while it walks the list.
    const auto all = std::vector<RuntimeMadeObject*>(*RuntimeMadeObject::All);
    const auto globe =
        std::ranges::find_if(all, [](const RuntimeMadeObject* one) { return IsCalled(one->myName, "Globe"); });
    if (globe == all.end()) return;
    int changed = 0;
    for (RuntimeMadeObject* element : all) {
      if (!QueltSceneChanges::BelongsToScene(*element) || element->features.size()) continue;
      ++changed;
      // The first fitting element only triggers a clone of the globe; the next three are
      // themselves deleted, renamed and given another mass.
      if (changed == 1) (*globe)->CloneObjectAt(RoomyFloor::NewSpot().place).Forget();
      if (changed == 2) element->OnClickDelete();
      if (changed == 3) element->SetPhotonName("Something else");
      if (changed == 4) element->Tell("RPC_Set_Object_Mass", 7.0f);
    }
    mila.Run(2);
    mila.stage.Click("ToolsPanel/SceneState");
    mila.Run(0.5);
    mila.stage.Click("ShowInScene");
    mila.Run(1);
    Picture::Shoot(std::string(device.name) + ".png");
    // The second picture, of a search that should match nothing, is taken only in the windows.
    if (device.phone) continue;
    mila.stage.Click("ToolRail/Objects");
    mila.stage.TypeInto("ObjectsLister/Card/Search/Field/Box", "nothing like that");
    mila.Run(1);
    Picture::Shoot(std::string(device.name) + "-objects.png");
  }
}
