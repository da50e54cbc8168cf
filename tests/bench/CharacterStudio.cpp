// Making a character, and bringing motions for it.
#include "app/activity/characters/studio/CharacterStudio.h"

#include "app/Start.h"
#include "app/activity/characters/studio/PhrasesPage.h"
#include "app/activity/motions/MotionPicker.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/motions/files/QueltMotionImport.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Scene.h"
#include "tests/bench/Bench.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Forty phrases of four variants each give the studio 160 texts to hold. Odd numbers go to the set
// Hello and even ones to Goodbye, twenty in each.
CharacterDef Talkative() {
  CharacterDef character;
  character.id = "ada";
  character.name = LocText("Ada");
  character.thumb = "https://x/ada.png";
  for (int i = 0; i < 40; ++i) {
    CharacterPhrase& phrase = character.phrases.emplace_back();
    phrase.id = "Phrase " + std::to_string(i);
    phrase.set = i % 2 ? "Hello" : "Goodbye";
    phrase.variants.resize(4);
    for (PhraseVariant& variant : phrase.variants) variant.text.Set("en", "Good morning! What can I do for you?");
  }
  return character;
}

// The stage is declared before the studio and so outlives it, since members are destroyed in
// reverse order. Its half second of frames lets the app start before a studio opens.
struct Open {
  Stage stage{StartQuelt};
  Own<CharacterStudio> studio;
  Open() {
    stage.Run(0.5);
    studio = CharacterStudio::Open(Talkative());
  }
  bool Stands() {
    return SmallWeb::Until(stage, [&] { return studio->stage().support().has_value(); }, 30);
  }
};

}  // namespace

// From the click on its card until the body stands there.
MEASURE("studio.open", "s") {
  {
    // This first studio and its stage are both gone at the end of the block, before the measured
    // stage starts.
    Open before;  // its file is on this device
    // 1e9 stands for a measure that failed, so that it looks like a very slow result and not like
    // a fast one.
    if (!before.Stands()) return 1e9;
  }
  Stage stage(StartQuelt);
  stage.Run(0.5);
  const auto start = std::chrono::steady_clock::now();
  const Own<CharacterStudio> studio = CharacterStudio::Open(Talkative());
  if (!SmallWeb::Until(stage, [&] { return studio->stage().support().has_value(); }, 30)) return 1e9;
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The frame in which a switch or a tab changes, once each tab was looked at.
MEASURE("studio.change", "ms") {
  Open open;
  if (!open.Stands()) return 1e9;
  constexpr const char* Tabs[] = {CharacterStudio::Phrases, CharacterStudio::Motions, CharacterStudio::Behaviour,
                                  CharacterStudio::Body};
  double slowest = 0;
  for (int round = 0; round < 3; ++round) {
    // Each round starts from zero again, so the first two only see to it that the tabs have been
    // looked at, and the third gives the result.
    slowest = 0;
    // Counts the change together with the one frame after it, where the work it causes is done.
    // The 0.3 seconds that follow are not counted and keep leftovers out of the next change.
    const auto take = [&](const char* what, auto change) {
      const double start = Worked();
      change();
      open.stage.Frame();
      const double seconds = Worked() - start;
      std::fprintf(stderr, "%s %.1f ms\n", what, seconds * 1000);
      slowest = std::max(slowest, seconds);
      open.stage.Run(0.3);
    };
    take("frame", [] {});
    for (const char* tab : Tabs) take(tab, [&] { open.studio->window().OpenTab(tab); });
    take("switch", [&] { open.stage.Find("characters.nameTag/Switch").Get<Toggle>()->SetOn(round == 0); });
  }
  return slowest * 1000;
}

// A minute of 65 bones, while frames go on.
MEASURE("motion.import", "s") {
  Stage stage(StartQuelt);
  stage.Run(0.2);
  const auto start = std::chrono::steady_clock::now();
  const Task<ImportResult> read = QueltMotionImport::Read(Fixture("app/activity/files/minute.fbx"));
  if (!SmallWeb::Until(stage, [&] { return read.Done(); }, 60) || !read.Result().Ok()) return 1e9;
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// A thousand motions of one's own: from the click until the first cards stand there.
MEASURE("motions.list", "s") {
  constexpr int Many = 1000;
  Visitor mila;
  QueltAnimations::Store& library = QueltAnimations::Library();
  mila.Until([&] { return library.LoadMine().Done(); });
  std::vector<Task<QueltCreatorApi::Reply>> made;
  // Starts at the number already there, so only those short of a thousand are made: with 400 in
  // the library, 600 are sent, from "Motion 400" on.
  for (int i = static_cast<int>(library.Mine().size()); i < Many; ++i) {
    MotionDef motion = MotionsSection::CopyOf(QueltAnimations::BuiltIn()[static_cast<size_t>(i) % 60]);
    motion.name = LocText("Motion " + std::to_string(i));
    made.push_back(QueltCreatorApi::Post("Library/create/animations", {{"content", Record::ToTree(motion)}}));
    // Every twentieth motion waits for its own reply before more are sent, which keeps the
    // requests from piling up. Earlier ones may still be open, so all are awaited below.
    if (i % 20 == 19) mila.Until([&] { return made.back().Done(); });
  }
  mila.Until([&] { return std::ranges::all_of(made, [](const auto& one) { return one.Done(); }); });
  // The motions were posted past the store, so it has to load its list again.
  const auto again = library.LoadMine(true);
  mila.Until([&] { return again.Done(); });
  Expect(library.Mine().size() == Many, "Not all motions are there");
  const auto start = std::chrono::steady_clock::now();
  QueltLibrary::Open("animations");
  mila.Until([&] {
    Node* cards = Scenes::Kept().Find("Cards");
    const auto* grid = cards ? cards->Get<LazyGrid>() : nullptr;
    return grid && grid->Complete() && grid->CardOf(5);
  });
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
