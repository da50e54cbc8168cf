/*
 * Follows a creator from the open block editor to a ready script added to the page, with a picture
 * at each step. Scripts are picked by node name, so the same steps work in English and French. The
 * window is opened again after each change of language, so that it is built with the new texts.
 */
#include "app/activity/ideas/ReadyScriptsWindow.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// A creator who has never seen a block picks a script, answers its questions, and it runs.
PICTURE("ready") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Picture::Edit(mila);
  mila.Run(1);
  CommandsManager::Toggle();
  Picture::Save(mila, "ready-editor");
  mila.stage.Click("ready.open");
  Picture::Save(mila, "ready-window");
  Picture::Press(mila, "Script_spin");
  Picture::Save(mila, "ready-spin");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  ReadyScriptsWindow::Open();
  mila.Run(0.5);
  Picture::Press(mila, "Script_clickInfo");
  Picture::Save(mila, "ready-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  ReadyScriptsWindow::Open();
  mila.Run(0.5);
  // The welcome group is chosen first, so that its script is in the list when it is pressed.
  mila.stage.Click("Filters/Group_welcome");
  mila.Run(0.3);
  Picture::Press(mila, "Script_welcome");
  mila.Run(0.5);
  mila.stage.Click("ready.add");
  // The window closes by itself once the script is added; the picture waits up to 5 seconds for
  // that, so the editor is not covered.
  mila.Until([] { return !ReadyScriptsWindow::IsOpen(); }, 5);
  Picture::Save(mila, "ready-added");
  mila.GoHome();
}
