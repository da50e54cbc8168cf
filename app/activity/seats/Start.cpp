#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatRemotePose.h"
#include "app/activity/seats/SeatTab.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivitySeats(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltSeat>(QueltSeat::Kind);
    SeatTab::Register();
  });
  start.AfterFirstScene(&QueltSitting::Boot);
  start.AfterFirstScene(&SeatRemotePose::Boot);
}
