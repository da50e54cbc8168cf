#include "app/activity/screens/QueltScreenNotices.h"
#include "app/activity/screens/ScreenBlocks.h"
#include "app/activity/screens/ScreenDesk.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/activity/screens/ScreenTab.h"
#include "app/activity/screens/ScreenValues.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityScreens(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltObjectScreen>(QueltObjectScreen::Kind);
    ScreenValues::Boot();
    ScreenLists::Boot();
    ScreenTab::Register();
    RegisterScreenBlocks();
  });
  start.AfterFirstScene([] {
    ScreenDesk::Boot();
    QueltScreenNotices::Boot();
  });
}
