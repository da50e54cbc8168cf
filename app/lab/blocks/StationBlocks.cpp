// Blocks for stations: whose they are, and a fresh start for all that stands on them.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/stations/LabReset.h"
#include "app/lab/stations/LabStation.h"

namespace Quelt::Interactables {

namespace {

void Reset(ScriptRun, Choice station) {
  const auto* found = LabFlowBlocks::Find<LabStation>(station, "station");
  if (!found) return;
  const std::vector<LabObject*> things = found->ToReset();
  // The answer may come later, when some of the things are gone: the callback therefore holds a
  // Ref to each, not the plain pointers of the list above.
  LabDeeds::AskByScript(things, "reset", {},
                        [home = std::vector<Ref<LabObject>>(things.begin(), things.end())](const Json& done) {
                          // The things go home only after the reset was answered, and not at all
                          // if the answer is null.
                          if (!done.is_null()) LabReset::BringHome(home);
                        });
}

void Free(ScriptRun, Choice station) {
  // A block whose station was left empty frees nothing.
  if (!station.empty()) LabClaims::Free(station);
}

class Claimed final : public Creator::FeatureTrigger {
 public:
  explicit Claimed(BlockParameters& inputs) : station_(inputs.GetDropdown("station")) {}

 private:
  void Hook() override { Hear(*LabEvents::Claimed, &Claimed::OnClaimed); }
  void OnClaimed(const std::string& claim, LabObject::Player) {
    // With Any chosen, every claim that is heard fires the trigger; otherwise the claim must be
    // the very id from the dropdown. Who claimed it plays no part.
    if (station_ == LabFlowBlocks::Any || claim == station_) Fire();
  }
  const std::string station_;
};

}  // namespace

void LabFlowBlocks::AddStations() {
  BlockCommandRegistry::Register("lab_station_reset", {"station"}, &Reset);
  BlockCommandRegistry::Register("lab_station_free", {"station"}, &Free);
  BlockCommandRegistry::Register<Claimed>("trigger_lab_claimed");
}

}  // namespace Quelt::Interactables
