// Makers type a word and press the next button at once. On no page may the one undo the other.
#include "app/activity/clues/KitSettings.h"
#include "app/activity/kit/KitSettingsPanel.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CardWindow.h"
#include "app/activity/present/studio/LineWindow.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

// Types into each field of a page and presses the button after it.
struct Typist {
  Stage& stage;

  std::vector<Control*> Controls(const char* page) {
    std::vector<Control*> usable;
    for (Control* control : stage.Shown(page).AllBelow<Control>(false)) {
      if (Quelt::UI::QueltTabKey::Usable(control)) usable.push_back(control);
    }
    return usable;
  }
  // Lists that arrive may build the page anew until somebody uses it.
  Vector2 PlaceOf(const char* page, size_t at) {
    Quelt::UI::QueltTabKey::ScrollIntoView(Controls(page).at(at)->node().Get<Box>(), 30);
    stage.Run(0.1);
    return stage.Reach(Controls(page).at(at)->node());
  }
  // What is pressed must still be there when it is let go.
  int TryAll(const char* page) {
    int tried = 0;
    for (size_t at = 0; at + 1 < Controls(page).size(); ++at) {
      const std::vector<Control*> controls = Controls(page);
      if (!As<TextField>(*controls[at])) continue;
      const auto next = std::find_if(controls.begin() + static_cast<ptrdiff_t>(at), controls.end(),
                                     [](Control* control) { return As<Button>(*control); });
      if (next == controls.end()) break;
      const auto button = static_cast<size_t>(next - controls.begin());
      const std::string name = (*next)->node().name;
      stage.ClickAt(PlaceOf(page, at));
      stage.Press(Key::End);
      stage.Type("7");
      stage.Run(0.4);  // another press so soon would count as a double click where the list has scrolled
      stage.MoveMouse(PlaceOf(page, button));
      const Ref<Control> pressed(*Controls(page).at(button));
      stage.HoldMouse(true);
      stage.Run(0.7);
      EXPECT_TRUE(pressed && pressed->held()) << page << ", " << name << " after control " << at;
      stage.MoveMouse({1, 1});
      stage.HoldMouse(false);
      stage.Run(0.7);
      ++tried;
    }
    return tried;
  }
};

struct TypeAndPress : ElementsTest {
  TypeAndPress() {
    EditMode::editors->Add([] { return true; });
    QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("11"); };
  }
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    stage.Run(0.5);
  }
  void Give(const std::string& properties) {
    RuntimeMadeObject::WithId("11")->SetElementBlob(properties);
    stage.Run(0.5);
  }
  int TryAll(const char* page) { return Typist{stage}.TryAll(page); }
};

TEST_F(TypeAndPress, OnThePagesOfAThing) {
  const struct {
    const char *tab, *properties;
  } pages[] = {
      {"use", R"({"control":{"kind":"selector","states":[{"name":"A"},{"name":"B"},{"name":"C"}]}})"},
      {"use", R"({"control":{"kind":"dial","dial":{"hasRight":true}}})"},
      {"zone", R"({"zone":{}})"},
      {"path", R"({"path":{"stops":[{"pos":[0,0,0]},{"pos":[2,0,0]}]}})"},
      {"point", R"({"point":{"name":"Door"}})"},
      {"info", R"({"info":{}})"},
      {"item", R"({"item":{}})"},
      {"hunt", R"({"hunt":{}})"},
      {"gate", R"({"gate":{}})"},
      {"objectives", R"({"objectives":{"tasks":[{"id":"a"}]}})"},
  };
  Open();
  for (const auto& [tab, properties] : pages) {
    SCOPED_TRACE(properties);
    Give(properties);
    QueltInspectorTabs::Open(tab);
    stage.Run(0.5);
    EXPECT_GT(TryAll((std::string(tab) + "Container").c_str()), 0);
  }
}

TEST_F(TypeAndPress, InTheWindowsOfMakers) {
  Open();
  Give(R"({"objectives":{"tasks":[{"id":"a","hint":{"after":30},"time":{"limit":60}}]}})");
  QueltPresent::Change([](PresentBlock& pieces) {
    pieces.cards.emplace_back().id = "card";
    pieces.lines.emplace_back().id = "line";
  });
  Draft<KitSettings> kit = KitSettings::Edit();
  kit->tools = {std::string(KitSettings::Notebook)};
  KitSettings::Save(kit);
  stage.Run(1);
  const struct {
    const char* window;
    std::function<void()> open;
    const char* first = "";  // what is pressed there first
  } windows[] = {
      {"QueltObjectiveTask", [] { TaskWindow::Open(*QueltObjectives::Present()[0], "a"); }},
      {"QueltCardWindow", [] { CardWindow::Open("card"); }},
      {"QueltLineWindow", [] { LineWindow::Open("line"); }},
      {"QueltScoreSetupUI", [] { ScoreSetupPanel::Open(); }, "AddSkill"},
      {"QueltScoreSetupUI", [] { ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules); }, "Add"},
      {"QueltScoreSetupUI", [] { ScoreSetupPanel::Open(ScoreSetupPanel::Page::Badges); }, "Add"},
      {"QueltPlayerSetup", [] { QueltPlayerSetupPanel::Open(); }, "players.setup.addRole"},
      {"QueltKitSettings", &KitSettingsPanel::Toggle, "kit.settings.addCategory"},
  };
  for (const auto& [window, open, first] : windows) {
    SCOPED_TRACE(std::string(window) + " " + first);
    open();
    stage.Run(0.7);
    const std::string card = std::string(window) + "/Card";
    if (*first) {
      stage.Click(*stage.Shown(card).Find(first));
      stage.Run(0.7);
    }
    EXPECT_GT(TryAll(card.c_str()), 0);
    stage.Click(card + "/Head/Close");
    stage.Run(0.7);
  }
}

struct TypeAndPressInStudios : SignedIn {};

TEST_F(TypeAndPressInStudios, OfOwnDocuments) {
  const struct {
    const char *kind, *texts, *studio;
  } studios[] = {{"quizzes", "quiz", "QueltQuizStudio"},
                 {"dialogues", "dialogues", "QueltDialogueStudio"},
                 {"characters", "characters", "QueltCharacterStudio"}};
  for (const auto& [kind, texts, studio] : studios) {
    SCOPED_TRACE(kind);
    QueltLibrary::Open(kind);
    ASSERT_TRUE(Until([&] { return stage->Has(std::string(texts) + ".new"); }));
    stage->Run(0.7);
    stage->Click(std::string(texts) + ".new");
    stage->Run(0.7);
    stage->Click(std::string(texts) + ".new.create");
    ASSERT_TRUE(Until([&] { return stage->Has(studio); }));
    stage->Run(1);
    EXPECT_GT(Typist{*stage}.TryAll((std::string(studio) + "/Card").c_str()), 0);
    stage->Click(std::string(studio) + "/Card/Bar/Left/Back");
    stage->Run(1);
  }
}

}  // namespace
