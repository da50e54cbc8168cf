/*
 * Shuffles the substances of a station's unnamed bottles by a deed. Ask gathers the station and
 * its bottles on the asking device; Shuffle checks everything again, deals the contents out and
 * marks the station as shuffled, which makes Wanted refuse until that mark is gone.
 */
#include "app/lab/stations/LabShuffle.h"

#include <random>

#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/stations/LabStation.h"

namespace Quelt::Interactables {

namespace {

constexpr const char *ShuffleName = "station.shuffle", *Done = "shuffled";

bool Wanted(const LabObject& station) { return station.Bool("shuffle") && station.State(Done) != true; }

bool IsUnnamedBottle(const LabObject& lab) { return lab.kind == "bottle" && lab.Block().labelMode != LabBlock::Real; }

Json Shuffle(LabDeed& deed) {
  LabObject& station = deed.lab();
  // Asked again here, since two requests may be under way before the mark is set.
  if (!Wanted(station) || !LabClaims::Personal(station)) return nullptr;
  std::vector<LabObject*> bottles;
  std::vector<Json> contents;
  for (LabObject* thing : deed.things) {
    if (thing->Station != &station || !IsUnnamedBottle(*thing)) continue;
    bottles.push_back(thing);
    // The substance from the set-up, not what the bottle holds by now.
    contents.push_back(thing->SetupValue("substance"));
  }
  if (bottles.size() < 2) return nullptr;
  static std::mt19937 chance{std::random_device{}()};
  // Only the contents change order, so each substance is dealt out exactly once.
  std::ranges::shuffle(contents, chance);
  for (size_t i = 0; i < bottles.size(); ++i) bottles[i]->Force("substance", contents[i]);
  station.SetState(Done, true);
  return true;
}

}  // namespace

void LabShuffle::Ask(const LabStation& station) {
  if (!Wanted(station.Lab())) return;
  std::vector<LabObject*> things{&station.Lab()};
  for (const Ref<LabObject>& member : station.Members()) {
    if (member && IsUnnamedBottle(*member)) things.push_back(member.Get());
  }
  // More than two things means the station itself and at least two bottles.
  if (things.size() > 2) LabDeeds::Ask(things, ShuffleName);
}

void LabShuffle::Boot() { LabDeeds::Add(ShuffleName, &Shuffle, {.preview = false, .uses = false}); }

}  // namespace Quelt::Interactables
