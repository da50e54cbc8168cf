#include "app/activity/cards/QueltInfo.h"
#include "app/activity/controls/ControlBlocks.h"
#include "app/activity/controls/ControlDesk.h"
#include "app/activity/controls/ControlTab.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityControls(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltControl>(QueltControl::Kind);
    ControlTab::Register();
    RegisterControlBlocks();
  });
  start.AfterFirstScene(&ControlDesk::Boot);
  start.AfterFirstScene([] {
    QueltInfo::answersOtherwise->Add([](const QueltInfo& card) { return card.node().Get<QueltControl>() != nullptr; });
  });
}
