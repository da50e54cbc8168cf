#include "tests/support/app/Blocks.h"

#include "app/Start.h"
#include "app/blocks/language/ScriptEngine.h"
#include "engine/scene/Clock.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {
UnifiedBlock Change(const std::string& variable, Json amount) {
  return Block("variables_change_variable", {{"variable", variable}, {"amount", std::move(amount)}});
}
UnifiedBlock Compare(const std::string& variable, Json limit) {
  return Block("operators_smaller_than", {{"left", VariableBlock(variable)}, {"right", std::move(limit)}});
}
}  // namespace

// Control, arithmetic and variables: one pass over a script of 10,000 blocks in each frame.
MEASURE("blocks.rate", "M/s") {
  Stage stage(StartQuelt);
  TestPage page;
  page.Add("score");
  page.Add("best");
  Blocks body;
  for (int i = 0; i < 2000; ++i) {  // five blocks each: if, the comparison, two changes, and the sum in the second
    body.push_back(Block("control_if", {{"condition", Compare("score", 1e9)}}, {{Change("score", 1)}}));
    body.push_back(Block(
        "variables_set_variable",
        {{"variable", "best"}, {"value", Block("operators_sum", {{"left", VariableBlock("score")}, {"right", 5}})}}));
  }
  page.Run({AtStart({Block("control_forever", {}, {body})})});
  constexpr int Passes = 100;
  return 10000 * Passes / 1e6 / Quickest(50, [&] {
           for (int i = 0; i < Passes; ++i) {
             Clock::Advance(0.001);
             ScriptEngine::Frame();
           }
         });
}

// What 1,000 endless loops cost a frame, each with a comparison and a change.
MEASURE("blocks.loops", "ms") {
  Stage stage(StartQuelt);
  TestPage page;
  Blocks roots;
  for (int i = 0; i < 1000; ++i) {
    std::string key = "count " + std::to_string(i);
    page.Add(key);
    roots.push_back(AtStart({Block("control_forever", {},
                                   {{Block("control_if", {{"condition", Compare(key, 1e9)}}, {{Change(key, 1)}})}})}));
  }
  page.Run(std::move(roots));
  return 1000 * Quickest(500, [&] {
           Clock::Advance(0.001);
           ScriptEngine::Frame();
         });
}
