#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatRemotePose.h"
#include "app/activity/seats/SeatTab.h"
#include "app/people/headset/QueltAvatarRig.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivitySeats(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltSeat>(QueltSeat::Kind);
    SeatTab::Register();
  });
  start.BeforeFirstScene([] {
    QueltAvatarRig::Sits->Add(
        [](const RoomPlayer& player) { return !QueltCreatorNet::Info(&player, SeatPlaces::InfoKey).empty(); });
  });
  start.AfterFirstScene(&QueltSitting::Boot);
  start.AfterFirstScene(&SeatRemotePose::Boot);
}
