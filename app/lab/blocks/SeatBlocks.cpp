// Blocks for chairs and all other things on which people sit.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/seats/QueltSitting.h"
#include "app/lab/blocks/LabFlowBlocks.h"

namespace Quelt::Interactables {

using Creator::QueltSeat;
using Creator::QueltSitting;
using Creator::SeatPlaces;

namespace {

// One class serves both triggers: SitsDown is true for the block of sitting down and false for
// that of standing up.
template <bool SitsDown>
class SeatTrigger final : public Creator::FeatureTrigger {
 public:
  explicit SeatTrigger(BlockParameters& inputs) : seat_(inputs.GetDropdown("seat")) {}

 private:
  void Hook() override { Hear(*QueltSitting::Changed, &SeatTrigger::OnChanged); }
  void OnChanged(SeatPlaces& seat, int place) {
    // A place of 0 or more means sitting, a negative one standing: 2 can fire only the trigger
    // with SitsDown true, -1 only the other.
    if ((place >= 0) == SitsDown && seat.SeatId() == seat_) Fire();
  }
  std::string seat_;
};

float PeopleOn(ExecutableContext*, const std::string& id) {
  const QueltSeat* seat = QueltSeat::Find(id);
  int count = 0;
  // A place that is both taken and mine adds 1, not 2. Without a seat the loop does not run and
  // the count stays 0.
  for (int place = 0; seat && place < seat->PlaceCount(); ++place) count += seat->Taken(place) || seat->Mine(place);
  return static_cast<float>(count);
}

bool SitsOn(const RoomPlayer* who, const std::string& id) {
  const QueltSeat* seat = QueltSeat::Find(id);
  const SeatPlaces::Place place = SeatPlaces::Parse(Creator::QueltCreatorNet::Info(who, SeatPlaces::InfoKey));
  // The seat must be asked for first: with an unknown id and no seat parsed either, two nulls
  // would count as equal.
  return seat && place.seat == seat;
}

}  // namespace

void LabFlowBlocks::AddSeats() {
  BlockCommandRegistry::Register<SeatTrigger<true>>("trigger_lab_seat_sit");
  BlockCommandRegistry::Register<SeatTrigger<false>>("trigger_lab_seat_stand");
  ValueReporters::Register("reporter_lab_seat_count", &PeopleOn, "creator.seats");
  BoolReporters::Register("reporter_lab_seat_mine", &SitsOn, "creator.seats");
}

}  // namespace Quelt::Interactables
