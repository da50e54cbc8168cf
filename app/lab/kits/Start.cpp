/*
 * Hooks the lab's kits into the program's start: own kits on load, toolbox and catalogue tab
 * before the first scene.
 */
#include "app/lab/kits/LabMenu.h"
#include "app/lab/kits/OwnKits.h"
#include "app/making/catalogue/QueltCatalogueTabs.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

void StartLabKits(Start& start) {
  start.Loaded(&OwnKits::Boot);
  start.BeforeFirstScene(&LabMenu::AddToToolbox);
  start.BeforeFirstScene(
      [] { Quelt::UI::QueltCatalogueTabs::Add({"Laboratory", "lab.catalogue", 55, Action<Node&>(&LabMenu::Build)}); });
}
