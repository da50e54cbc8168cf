#include "engine/scene/Scene.h"

#include "base/Event.h"
#include "engine/scene/Program.h"
#include "engine/scene/Waits.h"
#include "tests/bench/Bench.h"

namespace {

struct Runner : Component {
  Routine Step() { co_return; }
  Routine Steps(int count) {
    for (int i = 0; i < count; ++i) co_await Step();
  }
};

struct Plain : Component {
  float size = 1;
  Ref<Node> target;
};

}  // namespace

// As many labels as a full screen of lists has listen to one change of the theme.
MEASURE("event.many", "ms") {
  struct Listener : Object {
    void Hear() {}
  };
  std::vector<Own<Listener>> listeners;
  for (int i = 0; i < 10'000; ++i) listeners.push_back(Make<Listener>());
  Event<> event;
  return 1000 * Quickest(20, [&] {
           for (auto& listener : listeners) event.Listen(listener.Get(), &Listener::Hear);
           for (auto& listener : listeners) event.Stop(listener.Get(), &Listener::Hear);
         });
}

// Each turn of the loop resumes twice: the inner routine, and then the one that waits for it.
MEASURE("routine.steps", "M/s") {
  constexpr int Count = 5'000'000;
  Program program(nullptr, "");
  Runner& runner = Scenes::Active().Add("Runner").Add<Runner>();
  return 2 * Count / 1e6 / Quickest(5, [&] { runner.Run(runner.Steps(Count)); });
}

MEASURE("copy.tree", "ms") {
  Program program(nullptr, "");
  Node& tree = Scenes::Active().Add("Tree");
  for (int i = 0; i < 99; ++i) {
    Node& parent = i < 9 ? tree : *tree.children()[static_cast<size_t>(i) % 9];
    Node& node = parent.AddChild("Piece");
    node.Add<Plain>().target = parent;
    if (i % 2) node.Add<Runner>();
  }
  return 1000 * Quickest(200, [&] { DestroyNow(tree.Copy()); });
}
