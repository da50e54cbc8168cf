/*
 * Times what two jobs add to the frames of a test space: changes that an applier takes in with
 * Receive and works off in Tick, and a map that is made while frames run. Both let the space
 * settle first, time calm frames, and subtract a calm frame from the busy ones. A result of -1
 * means that the space could not be entered or the job did not end well.
 */
#include <ctime>

#include "app/links/agents/QueltMcpApplier.h"
#include "app/links/agents/QueltMcpMapper.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Mcp;

namespace {

constexpr int Many = 500;

// By default Worked counts the processor time of this thread, so waiting and other programs stay
// out of the figure.
double FrameOf(OwnSpace& space, QueltMcpApplier& applier) {
  const double before = Worked();
  applier.Tick();
  space.stage.Frame();
  return (Worked() - before) * 1000;
}

}  // namespace

// The longest frame while as many things are moved, renamed and written anew, without what frames take anyhow.
MEASURE("agents.apply, 500 changes", "ms") {
  OwnSpace space(OwnSpace::Texts(Many));
  if (!space.Enter()) return -1;
  space.Until([] { return false; }, 3);
  const auto applier = Make<QueltMcpApplier>();
  // Words and numbers are made ready with the first change of a run, whoever makes it.
  applier->Receive({{"ops", {{{"op", "update"}, {"id", "10000000"}, {"text", "Before"}, {"pos", {0, 0, 0}}}}}});
  FrameOf(space, *applier);
  std::vector<double> calm;
  for (int i = 0; i < 200; ++i) calm.push_back(FrameOf(space, *applier));
  std::ranges::sort(calm);
  for (int batch = 0; batch < Many / 50; ++batch) {
    Json ops = Json::array();
    for (int i = batch * 50; i < (batch + 1) * 50; ++i)
      ops.push_back(
          {{"op", "update"}, {"id", std::to_string(10000000 + i)}, {"text", "After"}, {"pos", {i % 40, 1, i / 40}}});
    applier->Receive({{"seq", batch}, {"ops", std::move(ops)}});
  }
  const auto isDone = [] {
    return std::ranges::all_of(RuntimeMadeObject::All.Get(), [](const RuntimeMadeObject* element) {
      const auto* words = dynamic_cast<const TPTexte*>(element->objectData.get());
      return !words || words->Text == "After";
    });
  };
  double longest = 0;
  for (int frame = 0; frame < 5000 && !isDone(); ++frame) {
    longest = std::max(longest, FrameOf(space, *applier));
    space.Until([] { return true; });
  }
  // The sorted calm times are read at index 100 of 200, so a few odd frames don't shift what is
  // subtracted.
  return isDone() ? longest - calm[calm.size() / 2] : -1;
}

// All the work for it, in a scene of 80 x 80 m.
MEASURE("agents.map, 500 things", "s") {
  OwnSpace space(OwnSpace::Texts(1));
  if (!space.Enter()) return -1;
  for (int i = 0; i < Many; ++i) {
    Node& thing = PutThing(space.stage, InRows(i, 25, 3.25f) - Vector3{39, -0.5f, 39}).node();
    thing.Add<MeshRenderer>().SetMesh(Mesh::Box());
    thing.Add<Collider>().SetBox({}, One);
  }
  space.Until([] { return false; }, 2);
  const double calm = Quickest(100, [&] { space.stage.Frame(); });
  const Task<Json> map = QueltMcpMapper::Map({});
  // Sums what each frame takes beyond a calm one: with 2 ms calm, frames of 5 and 3 ms add 4 ms.
  double work = 0;
  while (!map.Done()) work += Quickest(1, [&] { space.stage.Frame(); }) - calm;
  return map.Result().contains("error") ? -1 : work;
}
