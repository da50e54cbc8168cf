#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <set>
#include <sstream>

#include "app/interface/focus/EditMode.h"
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/interface/controls/TextField.h"
#include "tests/bench/Bench.h"
#include "tests/bench/Companion.h"
#include "tests/support/app/Visitor.h"

namespace {

double ClockNow() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

bool Enter(Visitor& visitor) {
  visitor.Row(visitor.FindScene("Morning in the studio")).startOnlineDirectly();
  return visitor.Arrive() && visitor.Until([] { return PlayerNetworkSetup::Live->size() == 2; });
}

}  // namespace

// The letter, and the whole frame that shows other tiles.
MEASURE("dock.search", "ms") {
  Stage stage(StartQuelt);
  EditMode::editors->Add([] { return true; });
  auto& box = stage.Add("Room").AddHiddenChild("Toolbox").Add<ToolsGenerator>();
  ToolsGenerator::Instance = box;
  for (int i = 0; i < 2000; ++i)
    box.ObjectsInSpawnlist.push_back({.name = "Thing of the catalogue " + std::to_string(i * 7919 % 2000)});
  QueltSpawnDock& dock = QueltSpawnDock::Make();
  stage.Run(1);
  auto& field = *stage.Find("ToolBox/Card/Search").Below<TextField>();
  auto& shelf = *stage.Find("ToolBox/Card/Shelf").Get<Quelt::Creator::CreatorShelf>();
  Expect(dock.Showing() == 2000, "Not all tiles are there");
  double worst = 0;
  for (const char* typed : {"1", "19", "199", "c", "", "thing of"}) {
    double best = 1e9;
    for (int run = 0; run < 5; ++run) {
      field.SetText("-");
      best = std::min(best, Quickest(1, [&] {
                        field.SetText(typed);
                        stage.Frame();
                      }));
    }
    Expect(dock.Showing() > 0 && shelf.CellOf(0)->active(), "No tile is shown");
    std::fprintf(stderr, "%s: %zu tiles, %.3f ms\n", typed, dock.Showing(), best * 1000);
    worst = std::max(worst, best);
  }
  return worst * 1000;
}

// Writes down when it first saw each thing.
MEASURE("+witness", "") {
  std::istringstream words(Companion::Words());
  std::string notes;
  words >> notes;
  Visitor jonas("jonas");
  if (!Enter(jonas)) return 0;
  std::ofstream file(notes);
  file.precision(16);
  std::set<std::string> seen;
  while (getppid() != 1) {
    jonas.Until([] { return false; }, 1.0 / 120);
    for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
      const std::string& id = element->objectApiID;  // comes a moment after its model
      if (id.empty() || seen.contains(id) || !EditBounds::TryMeasureWorld(element->node())) continue;
      seen.insert(id);
      file << id << ' ' << ClockNow() << std::endl;
    }
  }
  return 0;
}

// From the click on a tile whose model everybody has until a second person sees the thing.
MEASURE("place.seen", "ms") {
  Companion witness("+witness", "");
  Visitor mila;
  if (!Enter(mila)) return 1e9;
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  mila.Run(2);
  const auto& tiles = ToolsGenerator::Instance->ObjectsInSpawnlist;
  const auto chair = std::ranges::find(tiles, "Armchair", &ToolBoxBTN::name);
  Expect(chair != tiles.end(), "The catalogue has no armchair");
  std::vector<double> waits;
  for (int i = 0; i < 8; ++i) {
    const double start = ClockNow();
    Task<Ref<RuntimeMadeObject>> made = TileSpawner::Place(*chair);
    double seen = 0;
    mila.Until(
        [&] {
          if (!made.Done() || !made.Result()) return false;
          std::ifstream file(witness.notes());
          std::string id;
          for (double at; file >> id >> at;) {
            if (id == made.Result()->objectApiID) seen = at;
          }
          return seen > 0;
        },
        20);
    if (i) waits.push_back(seen > 0 ? seen - start : 1e6);  // the first time its file is fetched
    mila.Run(0.3);
  }
  std::ranges::sort(waits);
  std::fprintf(stderr, "Seen after %.0f to %.0f ms\n", waits.front() * 1000, waits.back() * 1000);
  return waits[waits.size() / 2] * 1000;
}
