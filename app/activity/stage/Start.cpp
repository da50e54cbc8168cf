/*
 * Once the first scene is there, lets the screen and world-click checks ask PresentStage whether a
 * card is in the way.
 */
#include "app/activity/stage/PresentStage.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityStage(Start& start) {
  start.AfterFirstScene([] {
    ScreenBusy::With->Add(&PresentStage::HasScreen);
    QueltWorldClicks::covered->Add(&PresentStage::TakesClicks);
  });
}
