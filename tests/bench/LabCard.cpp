#include "app/lab/card/LabCard.h"

#include "app/Start.h"
#include "tests/bench/Furnished.h"

using namespace Quelt::Interactables;

// Somebody opens the card of a laser among 500 lab objects: the whole frame in which it is built, laid out and drawn.
MEASURE("lab.card", "ms") {
  Stage stage{StartQuelt};
  std::vector<LabObject*> labs;
  for (int i = 0; i < 500; ++i) {
    Node& node = PutThing(stage, InRows(i, 25, 0.5f), nullptr).node();
    labs.push_back(&node.Add<LabObject>([](LabObject& lab) { lab.kind = "laser"; }));
  }
  stage.Run(1);
  double best = 1e30;
  for (int i = 0; i < 20; ++i) {
    LabObject& lab = *labs[static_cast<size_t>(i * 20)];
    best = std::min(best, Quickest(1, [&] {
                      LabCard::Open(lab);
                      stage.Frame();
                    }));
    Expect(LabCard::Showing() == &lab && stage.Has("Params"), "The card isn't there");
    LabCard::CloseCard();
    stage.Run(0.1);
  }
  return best * 1000;
}
