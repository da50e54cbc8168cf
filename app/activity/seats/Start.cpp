/*
 * Hooks sitting into startup in three stages: record kind, tab and remeasuring on load, the check
 * for who sits before the first scene, and the two Boot calls after it.
 */
#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatRemotePose.h"
#include "app/activity/seats/SeatTab.h"
#include "app/people/headset/QueltAvatarRig.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Moves the points of the places along with a new measure; properties without a seat record stay
// as they are.
void Remeasure(Json& properties, const NewMeasure& measure) {
  const auto found = properties.find(QueltSeat::Kind);
  if (found == properties.end()) return;
  SeatBlock block = Record::Read<SeatBlock>(*found, Record::Blocks).OrDefault();
  for (SeatPlace& place : block.places) place.SetLocal(measure.Point(place.Local()));
  *found = Record::ToTree(block, Record::Blocks);
}

}  // namespace

void StartActivitySeats(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltSeat>(QueltSeat::Kind);
    SeatTab::Register();
    PlacesInSettings::Remeasuring->Listen(Action<Json&, const NewMeasure&>(&Remeasure));
  });
  start.BeforeFirstScene([] {
    // Whoever has anything under this key counts as sitting.
    QueltAvatarRig::Sits->Add(
        [](const RoomPlayer& player) { return !QueltCreatorNet::Info(&player, SeatPlaces::InfoKey).empty(); });
  });
  start.AfterFirstScene(&QueltSitting::Boot);
  start.AfterFirstScene(&SeatRemotePose::Boot);
}
