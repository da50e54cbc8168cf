/*
 * Registers the lab's three inspector tabs once loading is done, and leaves LabLibrary::Boot until
 * after the first scene; StartLabStudio itself only hands over these two callbacks.
 */
#include "app/lab/studio/LabAccessTab.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/lab/studio/LabSettingsTab.h"
#include "app/lab/studio/LabStationTab.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;
using Quelt::Creator::QueltInspectorTabs;

void StartLabStudio(Start& start) {
  start.Loaded([] {
    QueltInspectorTabs::Register<LabSettingsTab>();
    QueltInspectorTabs::Register<LabAccessTab>();
    QueltInspectorTabs::Register<LabStationTab>();
  });
  start.AfterFirstScene(&LabLibrary::Boot);
}
