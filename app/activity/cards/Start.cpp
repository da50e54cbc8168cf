#include "app/activity/cards/InfoTab.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityCards(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltInfo>(QueltInfo::Kind);
    InfoTab::Register();
  });
  start.AfterFirstScene(&QueltInfo::Boot);
}
