/*
 * Measures the tracing of laser light and the placing of a laser maze that a second person sees.
 * The first two measures share the furniture of FurnishBench: one turns everything before each run
 * so that all lasers must be traced again, the other takes a calm frame in which nobody turns
 * anything. The third places the maze several times and reads in the notes of a companion when
 * each new thing was seen. Each of them checks that the work was really done before its time
 * counts.
 */
#include <cstdio>
#include <fstream>
#include <map>

#include "app/Start.h"
#include "app/lab/kits/LabKits.h"
#include "app/lab/optics/LabBeamTrace.h"
#include "app/lab/optics/LabLaser.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "tests/bench/Companion.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/PutLab.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Interactables;

namespace {

// Twenty lasers with five rays each, among a hundred mirrors and blocks.
std::vector<LabObject*> FurnishBench() {
  std::vector<LabObject*> all;
  for (int i = 0; i < 20; ++i)
    all.push_back(&PutLab("laser", InRows(i, 5, 0.6f) + Vector3{0.1f, 0, 0.1f}, static_cast<float>(i * 37),
                          {{"on", true}, {"rays", "5"}}));
  // Odd numbers are mirrors. Of the even ones, multiples of 4 are prisms and the others half,
  // which makes 50 mirrors, 25 prisms and 25 halves.
  for (int i = 0; i < 100; ++i) {
    const Vector3 place = InRows(i, 10, 0.3f);
    const auto heading = static_cast<float>(i * 61);
    all.push_back(&(i % 2 ? PutLab("mirror", place, heading)
                          : PutLab("refractor", place, heading, {{"shape", i % 4 ? "half" : "prism"}})));
  }
  return all;
}

}  // namespace

MEASURE("optics.trace", "ms") {
  Stage stage{StartQuelt};
  SomebodyWhoWalks(stage, {-5, 0, -5});
  const std::vector<LabObject*> all = FurnishBench();
  stage.Run(0.5);
  double best = 1e9;
  for (int run = 0; run < 100; ++run) {
    // Everything turns a little before each run, so that no laser can keep the path it had.
    for (LabObject* one : all) one->node().SetRotation(one->node().rotation() * Quaternion::Around(Up, 0.7f));
    const int before = LabBeamTrace::TracedLasers();
    // A single run for each turn: a second one would meet a scene that hasn't changed since the
    // first.
    best = std::min(best, Quickest(1, [] { LabBeamTrace::Run(); }));
    // The counter runs on from run to run, so the difference is what this one traced.
    Expect(LabBeamTrace::TracedLasers() - before == 20, "Not every laser was traced");
  }
  size_t pieces = 0;
  // Printed beside the time, as the cost depends on how many pieces the light breaks into.
  for (const LabLaser* laser : LabLaser::Present()) pieces += laser->paths->segments.size();
  std::fprintf(stderr, "%zu pieces of light\n", pieces);
  return best * 1000;
}

MEASURE("optics.calm", "ms") {
  Stage stage{StartQuelt};
  SomebodyWhoWalks(stage, {-5, 0, -5});
  const double took = CalmFrame(stage, [] { FurnishBench(); });
  // Counted after the frame was measured: without all 20 lasers the time would be that of another
  // scene.
  return LabLaser::Present().size() == 20 ? took : 1e9;
}

// From the click until a second person sees all of the maze.
MEASURE("lab.kit", "ms") {
  Companion witness("+witness", "");
  Visitor mila;
  // Times from the companion's notes are subtracted from this one, so both must come from the same
  // clock.
  const auto now = [] {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
  };
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Until([] { return PlayerNetworkSetup::Live->size() == 2; })) return 1e9;
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  mila.Until([] { return false; }, 2);
  double best = 1e9;
  for (int run = 0; run < 5; ++run) {
    const double begun = now();
    // The ids from before the placing. Whatever isn't among them afterwards belongs to this run's
    // maze.
    std::set<std::string> before;
    for (const RuntimeMadeObject* element : *RuntimeMadeObject::All) before.insert(element->objectApiID);
    // Each maze stands 3 further along x than the last, so that the five don't lie in each other.
    auto placed = LabKits::PlaceKit(LabKits::Find("lasermaze"), {static_cast<float>(run) * 3, 0, 7}, {});
    if (!mila.Until([&] { return placed.Done(); }) || placed.Result() != 9) {
      std::fprintf(stderr, "The maze isn't whole\n");
      return 1e9;
    }
    // This wait doesn't lengthen the result, which ends at the time written in the notes and not
    // when the loop below notices it.
    mila.Run(0.5);
    std::set<std::string> fresh;  // but for what is only a mark on the floor
    for (const RuntimeMadeObject* element : *RuntimeMadeObject::All)
      if (!before.contains(element->objectApiID) && EditBounds::TryMeasureWorld(element->node()))
        fresh.insert(element->objectApiID);
    double last = 0;
    const bool seen = mila.Until([&] {
      // Opened and read from the start at each try, since the companion goes on writing while this
      // waits.
      std::ifstream file(witness.notes());
      std::map<std::string, double> notes;
      std::string id;
      for (double at; file >> id >> at;) notes[id] = at;
      // Starts anew at each try, so that in the end it holds the latest time among the things of
      // this maze.
      last = 0;
      return std::ranges::all_of(fresh, [&](const std::string& one) {
        last = std::max(last, notes.contains(one) ? notes[one] : 0);
        return notes.contains(one);
      });
    });
    if (!seen) {
      std::fprintf(stderr, "Nobody else sees all %zu things\n", fresh.size());
      return 1e9;
    }
    best = std::min(best, last - begun);
  }
  return best * 1000;
}
