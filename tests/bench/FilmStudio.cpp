// Making a film of 200 clips.
#include "app/Start.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/interface/focus/EditMode.h"
#include "engine/interface/canvas/Layout.h"
#include "tests/bench/Furnished.h"

using namespace Quelt::Creator;

// One of them is changed, until the window is right.
MEASURE("cutscene.edit", "ms") {
  Stage stage(StartQuelt);
  EditMode::editors->Add([] { return true; });
  stage.Run(0.5);
  CutsceneBlock film;
  film.length = 300;
  // Spreads a lane's clips evenly over the film's length of 300. Of 60 shots, number 7 begins at
  // 300 * 7 / 60 = 35, and with a length of 2 it ends before the next one at 40.
  const auto add = [](auto& lane, const char* stem, int count) {
    for (int i = 0; i < count; ++i) {
      auto& clip = lane.emplace_back();
      clip.id = stem + std::to_string(i);
      clip.at = 300.0f * static_cast<float>(i) / static_cast<float>(count);
      clip.len = 2;
    }
  };
  add(film.shots, "s", 60);
  add(film.acts, "a", 60);
  for (size_t i = 0; i < film.acts.size(); ++i) film.acts[i].character = "person" + std::to_string(i % 4);
  add(film.narration, "n", 30);
  add(film.music, "m", 10);
  add(film.cards, "c", 20);
  add(film.fades, "f", 20);
  // The film must be in the scene before the editor opens, since the next line takes the first one
  // present.
  PutThing(stage, {}, {{QueltCutscene::Kind, Record::ToTree(film, Record::Blocks)}});
  CutsceneEditor::Open(*QueltCutscene::Present()[0]);
  stage.Run(0.5);
  int typed = 0;
  return 1000 * Quickest(30, [&] {
           // The counter gives the shot a new name in each run, so no run repeats the value
           // already there.
           CutsceneEditor::Current()->draft().Do(
               [&](CutsceneBlock& open) { open.shots[7].name = "Take " + std::to_string(++typed); });
           Layout::Update();
         });
}
