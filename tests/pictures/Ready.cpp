#include "app/activity/ideas/ReadyScriptsWindow.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

void Save(Visitor& mila, const std::string& name) {
  mila.Run(0.8);
  Frames::Picture().SavePng(Picture::Path("ready-" + name + ".png"));
}

}  // namespace

// A creator who has never seen a block picks a script, answers its questions, and it runs.
PICTURE("ready") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  mila.stage.Click("ToolRail/Edit");
  mila.Run(1);
  CommandsManager::Toggle();
  Save(mila, "editor");
  mila.stage.Click("ready.open");
  Save(mila, "window");
  mila.stage.Click("Script_spin");
  Save(mila, "spin");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  ReadyScriptsWindow::Open();
  mila.Run(0.5);
  mila.stage.Click("Script_clickInfo");
  Save(mila, "french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  ReadyScriptsWindow::Open();
  mila.Run(0.5);
  mila.stage.Click("Filters/Group_welcome");
  mila.Run(0.3);
  mila.stage.Click("Script_welcome");
  mila.Run(0.5);
  mila.stage.Click("ready.add");
  mila.Until([] { return !ReadyScriptsWindow::IsOpen(); }, 5);
  Save(mila, "added");
  mila.GoHome();
}
