#pragma once
#include <algorithm>
#include <cstdio>

#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

// A thing that makers have put into a space, with the blocks of its features.
inline RuntimeMadeObject& PutThing(Stage& stage, Vector3 place, const Json& properties = {}) {
  static int number = 0;
  Node& node = stage.Add("Thing");
  node.SetPosition(place);
  RuntimeMadeObject& element = node.Add<RuntimeMadeObject>();
  element.objectApiID = std::to_string(10'000'000 + ++number);
  if (!properties.is_null()) QueltRecords::Adopt(element, WriteJson(properties));
  return element;
}

// Places in rows.
inline Vector3 InRows(int place, int row, float apart) {
  return {static_cast<float>(place % row) * apart, 0, static_cast<float>(place / row) * apart};
}

// How many milliseconds a calm frame takes longer with all that `furnish` puts there.
template <class F>
double CalmFrame(Stage& stage, F furnish) {
  const auto frame = [&] { return Quickest(300, [&] { stage.Frame(); }); };
  stage.Run(2);
  const double before = frame();
  furnish();
  stage.Run(5);
  size_t least = 1'000'000;
  for (int i = 0; i < 120; ++i) {
    const size_t asked = Allocations();
    stage.Frame();
    least = std::min(least, Allocations() - asked);
  }
  if (least > 0) std::fprintf(stderr, "%zu allocations in a calm frame\n", least);
  return (frame() - before) * 1000;
}
