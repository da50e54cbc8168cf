#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// The tools of a room that is being edited, and the panel of one of them.
PICTURE("tools") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    if (!mila.EnterStudio()) return;
    mila.Appear();
    Picture::Edit(mila);
    const std::string name = phone ? "tools-phone" : "tools";
    mila.Until([] { return false; }, 1);
    mila.stage.Click("ToolRail/Creator_tools");
    mila.Until([] { return false; }, 0.8);
    Picture::Shoot(name + "-list.png");
    mila.stage.Click("Tool_zones");
    mila.Until([] { return false; }, 0.8);
    Picture::Shoot(name + "-panel.png");
    mila.GoHome();
  }
}
