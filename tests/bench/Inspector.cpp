#include "app/Start.h"
#include "app/activity/cards/QueltInfo.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/TextField.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

// Another thing is selected: the whole frame in which its page is built, laid out and drawn. The page is that of a card
// with all that a card can have.
MEASURE("inspector.select", "ms") {
  Stage stage{StartQuelt};
  std::vector<RuntimeMadeObject*> things;
  for (int i = 0; i < 20; ++i) {
    Node& node = stage.Add("Thing");
    node.Add<NetView>();
    things.push_back(&node.Add<RuntimeMadeObject>());
    InfoBlock card;
    card.title.Set("Thing " + std::to_string(i));
    for (int word = 0; word < 100; ++word) card.text.Set(card.text.Get() + std::to_string(i * 1000 + word * 7) + " ");
    card.pictures = {"a.png", "b.png", "c.png", "d.png"};
    card.hint = "always";
    node.Get<NetView>()->view().calls.Run("RPC_Set_Element_Props",
                                          {WriteJson({{"info", Record::ToTree(card, Record::Blocks)}})}, {.at = 1});
  }
  size_t chosen = 0;
  EditMode::editors->Add([] { return true; });
  QueltInspectorTabs::chosen = [&] { return things[chosen]; };
  stage.Run(0.5);
  QueltInspectorTabs::Open("info");
  stage.Run(0.5);
  double best = 1e30;
  while (++chosen < things.size()) {  // none was seen before
    best = std::min(best, Quickest(1, [&] { stage.Frame(); }));
    const std::string shown = stage.Find("infoContainer").Below<TextField>()->text();
    Expect(shown == "Thing " + std::to_string(chosen), "The page is that of another thing");
    stage.Run(0.2);
  }
  return best * 1000;
}
