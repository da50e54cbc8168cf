// Makers type a word and press the next button at once. On no page may the one undo the other.
#include <map>

#include "app/activity/clues/KitSettings.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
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
#include "app/interface/kit/QueltThemed.h"
#include "app/lab/core/LabObject.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/settings/QueltSettingsPanel.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

// Types into each field of a page and presses the button after it.
struct Typist {
  Stage& stage;

  // Usable controls in the order in which they are found below the page. The other methods
  // remember a place in this list and not a pointer, since a page that is built anew has other
  // controls at the same places. That holds as long as the number of controls before it does not
  // change.
  std::vector<Control*> Controls(const char* page) {
    std::vector<Control*> usable;
    for (Control* control : stage.Shown(page).AllBelow<Control>(false)) {
      if (Quelt::UI::QueltTabKey::Usable(control)) usable.push_back(control);
    }
    return usable;
  }
  // Lists that arrive may build the page anew until somebody uses it.
  Vector2 PlaceOf(const char* page, size_t at) {
    // Scrolling comes first and gets a moment to finish; then the control is looked up again,
    // since the page may have been rebuilt in the meantime.
    Quelt::UI::QueltTabKey::ScrollIntoView(Controls(page).at(at)->node().Get<Box>(), 30);
    stage.Run(0.1);
    return Stage::Aim(Controls(page).at(at)->node());
  }
  // What is pressed must still be there when it is let go.
  int TryAll(const char* page) {
    int tried = 0;
    // Counted anew on each pass, as typing can add or remove controls. The last control is left
    // out, since no button can follow it.
    for (size_t at = 0; at + 1 < Controls(page).size(); ++at) {
      const std::vector<Control*> controls = Controls(page);
      if (!As<TextField>(*controls[at])) continue;
      const auto next = std::find_if(controls.begin() + static_cast<ptrdiff_t>(at), controls.end(),
                                     [](Control* control) { return As<Button>(*control); });
      // Without a button after this field there is none after a later one either.
      if (next == controls.end()) break;
      const auto button = static_cast<size_t>(next - controls.begin());
      // Copied now, since the button may be gone when the message is written.
      const std::string name = (*next)->node().name;
      stage.ClickAt(PlaceOf(page, at));
      // A click into a number selects it; End drops that, so the 7 is added to what is there and
      // 30 becomes 307.
      stage.Press(Key::End);
      stage.Type("7");
      stage.Run(0.4);  // another press so soon would count as a double click where the list has scrolled
      stage.MoveMouse({1, 1});
      stage.MoveMouse(PlaceOf(page, button));
      // Ref turns empty when its control is destroyed, so it tells a rebuilt page from a button
      // that is still held. The press takes the focus from the field, which hands on its text;
      // that is the moment in which a page could be rebuilt under the pointer.
      const Ref<Control> pressed(*Controls(page).at(button));
      stage.HoldMouse(true);
      stage.Run(0.7);
      EXPECT_TRUE(pressed && pressed->held()) << page << ", " << name << " after control " << at;
      // Let go beside the button, so that it is not clicked and the page stays as it is for the
      // next field.
      stage.MoveMouse({1, 1});
      stage.HoldMouse(false);
      stage.Run(0.7);
      ++tried;
    }
    return tried;
  }
  // Something typed into the first field, and a button clicked at once: that one, or the next. `kept` says what is
  // stored.
  void BothCount(const char* page, std::string_view named, const std::function<std::string()>& kept) {
    const std::vector<Control*> controls = Controls(page);
    const auto field = std::ranges::find_if(controls, [](Control* control) { return As<TextField>(*control); });
    // A named button is looked for on the whole page, also before the field; without a name it is
    // the first button after the field. If there is no field, the unnamed search starts at the end
    // and finds nothing, which the assertion reports.
    const auto button = std::find_if(named.empty() ? field : controls.begin(), controls.end(), [&](Control* control) {
      return As<Button>(*control) && (named.empty() || control->node().name == named);
    });
    ASSERT_TRUE(field != controls.end() && button != controls.end()) << page;
    // Fields for numbers would not take letters, so the text depends on what the field accepts.
    const bool words = As<TextField>(**field)->content() == TextField::Content::Standard;
    const std::string typed = words ? "Quokka" : "43";  // the click has selected the number that was there
    const auto at = static_cast<size_t>(button - controls.begin());
    stage.ClickAt(PlaceOf(page, static_cast<size_t>(field - controls.begin())));
    stage.Type(typed);
    const Vector2 place = PlaceOf(page, at);
    // Fetched after the typing, so that the listener hangs on the button that will really be
    // clicked.
    auto& next = *As<Button>(*Controls(page).at(at));
    const std::string name = next.node().name;
    // Shared, because the listener stays on the button when this method has returned.
    const auto clicks = std::make_shared<int>();
    next.clicked.Listen(Action<>([clicks] { ++*clicks; }));
    stage.ClickAt(place);
    stage.Run(0.7);
    EXPECT_EQ(*clicks, 1) << page << ", " << name;
    EXPECT_NE(kept().find(typed), std::string::npos) << page << ", " << name << "\n" << kept();
    const Hit there = Hits::First(place);
    if (there && !there.node->IsBelow(stage.Shown(page))) stage.Press(Key::Escape);  // the click has opened something
    stage.Run(0.7);
  }
};

struct TypeAndPress : ElementsTest {
  TypeAndPress() {
    EditMode::editors->Add([] { return true; });
    // The panel takes element 11 as the chosen one. It is looked up by its id at each call, so no
    // pointer to an element that has gone is kept.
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
  // Names and properties of all elements in one text: a field may end up in either, and BothCount
  // only searches for what it has typed.
  static std::string Kept() {
    std::string all;
    for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get())
      all += element->myName + element->CurrentProps() + "\n";
    return all;
  }
  void BothCount(const char* page, const char* button) { Typist{stage}.BothCount(page, button, &Kept); }
};

TEST_F(TypeAndPress, OnThePagesOfAThing) {
  // One row for each page and kind of content. An empty next leaves BothCount with the button
  // after the field; an empty first presses nothing.
  const struct {
    const char *tab, *properties, *first = "", *next = "";  // what is pressed there first, and after the typing
  } pages[] = {
      {"use", R"({"control":{"kind":"selector","states":[{"name":"A"},{"name":"B"},{"name":"C"}]}})"},
      {"use", R"({"control":{"kind":"dial","dial":{"hasRight":true}}})"},
      {"zone", R"({"zone":{}})"},
      {"path", R"({"path":{"stops":[{"pos":[0,0,0]},{"pos":[2,0,0]}]}})"},
      {"point", R"({"point":{"name":"Door"}})"},
      {"info", R"({"info":{}})"},
      {"info", R"({"info":{"clue":{"id":"a","title":{"en":"A"}}}})"},
      {"keyframes", R"({"keyframes":{"animations":[{"animationName":"Turn"}]}})", "Animation"},
      {"item", R"({"item":{}})", "", "Choice1"},
      {"hunt", R"({"hunt":{}})"},
      {"gate", R"({"gate":{}})"},
      {"objectives", R"({"objectives":{"tasks":[{"id":"a"}]}})"},
  };
  Open();
  for (const auto& [tab, properties, first, next] : pages) {
    SCOPED_TRACE(properties);
    Give(properties);
    QueltInspectorTabs::Open(tab);
    stage.Run(0.5);
    if (*first) stage.Click(*stage.Shown(first).Below<Control>());
    constexpr const char* Panel = "ObjectPanel/Card";  // some pages have a field in its heading
    // More than zero, or a page without fields would pass untested. It runs before BothCount,
    // whose click is a real one and may change the page.
    EXPECT_GT(TryAll(Panel), 0);
    BothCount(Panel, next);
  }
}

// Opens windows from a table and closes them by the head of their card. Its own Open has to come
// first: the functions in the table name the task, the card and the line by ids which that method
// creates.
struct WindowsOfMakers : TypeAndPress {
  struct Window {
    const char* name;
    std::function<void()> open;
    const char *first = "", *next = "";
  };
  // Functions, so that Present()[0] is looked up only when the window is shown; when the table is
  // made, the task has not been given yet.
  const std::vector<Window> all{
      {"QueltObjectiveTask", [] { TaskWindow::Open(*QueltObjectives::Present()[0], "a"); }},
      {"QueltCardWindow", [] { CardWindow::Open("card"); }},
      {"QueltLineWindow", [] { LineWindow::Open("line"); }},
      {"QueltScoreSetupUI", [] { ScoreSetupPanel::Open(); }, "AddSkill"},
      {"QueltScoreSetupUI", [] { ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules); }, "Add", "Add"},
      {"QueltScoreSetupUI", [] { ScoreSetupPanel::Open(ScoreSetupPanel::Page::Badges); }, "Add"},
      {"QueltPlayerSetup", [] { QueltPlayerSetupPanel::Open(); }, "players.setup.addRole", "Choice1"},
      {"QueltKitSettings", &KitSettingsPanel::Toggle, "kit.settings.addCategory"},
  };
  void Open() {
    TypeAndPress::Open();
    Give(R"({"objectives":{"tasks":[{"id":"a","hint":{"after":30},"time":{"limit":60}}]}})");
    QueltPresent::Change([](PresentBlock& pieces) {
      pieces.cards.emplace_back().id = "card";
      pieces.lines.emplace_back().id = "line";
    });
    Draft<KitSettings> kit = KitSettings::Edit();
    kit->tools = {std::string(KitSettings::Notebook)};
    KitSettings::Save(kit);
    stage.Run(1);
  }
  // Answers its card.
  std::string Show(const Window& window) {
    window.open();
    stage.Run(0.7);
    const std::string card = std::string(window.name) + "/Card";
    if (*window.first) {
      Node& first = *stage.Shown(card).Find(window.first);
      // In a list the button can lie outside the visible part, where a click would miss it.
      if (auto* list = first.Above<ScrollView>()) list->Show(*first.Get<Box>());
      stage.Run(0.1);
      stage.Click(first);
      stage.Run(0.7);
    }
    return card;
  }
  void Close(const std::string& card) {
    stage.Click(card + "/Head/Close");
    stage.Run(0.7);
  }
};

TEST_F(WindowsOfMakers, KeepWhatOneTypesBeforeOnePresses) {
  Open();
  for (const Window& window : all) {
    SCOPED_TRACE(std::string(window.name) + " " + window.first);
    const std::string card = Show(window);
    EXPECT_GT(TryAll(card.c_str()), 0);
    BothCount(card.c_str(), window.next);
    Close(card);
  }
}

TEST_F(WindowsOfMakers, HaveLettersOfOneSizeOnPhones) {
  Open();
  Screen::Set({1600, 720});
  AsPhone(stage);
  std::vector<Window> windows = all;
  windows.push_back({"QueltLibrary", [] { QueltLibrary::Open("documents"); }});
  windows.push_back({"QueltRecipesUI", &QueltRecipes::Open});
  windows.push_back({"QueltSettings", [] { Quelt::UI::QueltSettingsPanel::Open(); }});
  using Quelt::UI::QueltThemedText, Quelt::UI::TextRole;
  std::map<TextRole, float> usual;
  for (const Window& window : windows) {
    const std::string card = Show(window);
    int seen = 0;
    for (const QueltThemedText* text : stage.Shown(card).AllBelow<QueltThemedText>(false)) {
      const auto* words = text->node().Get<Label>();
      if (text->keepAuthoredSize || !words || words->text().empty()) continue;
      if (text->role != TextRole::Title && text->role != TextRole::Body && text->role != TextRole::Button) continue;
      // The size as it is seen: that of the layout times the scale of the node. A size of 20 at a
      // scale of 1.5 gives 30, and another window may then differ by 0.6.
      const float height = words->layout().size() * words->node().world().Direction({0, 1, 0}).y;
      // The first text of a role sets the measure, since emplace leaves an existing entry alone;
      // the texts after it are held to that, across the windows.
      const float expected = usual.emplace(text->role, height).first->second;
      EXPECT_NEAR(height, expected, 0.02f * expected) << window.name << ": " << words->text();
      ++seen;
    }
    EXPECT_GT(seen, 0) << window.name;
    Close(card);
  }
}

TEST_F(TypeAndPress, OnThePagesOfTheLaboratory) {
  using namespace Quelt::Interactables;
  Open();
  const auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get("heater")->prefab, "heater", {{0, 1, 2}, {}, One});
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  auto& heater = *made.Result()->node().Get<LabObject>();
  // Takes the place of element 11 from the fixture, for the panel is to show the heater.
  QueltInspectorTabs::chosen = [thing = made.Result()] { return thing.Get(); };
  stage.Run(0.5);
  QueltInspectorTabs::Open("labAccess");
  stage.Run(0.5);
  const auto kept = [&] { return Record::Write(heater.Block()); };
  Typist{stage}.BothCount("labAccessContainer", "Choice1", kept);

  // One can type where a slider stands, and the buttons beside it go on from there.
  QueltInspectorTabs::Open("lab");
  stage.Run(0.5);
  // The last label of the head shows the value and turns into a field when it is clicked.
  stage.Click(stage.Shown("targetHead").AllBelow<Label>(false).back()->node());
  stage.Press(Key::LeftControl, Key::A);
  stage.Type("50");
  // From the typed 50 one step of 5 leads to 55. A button that went on from the value before the
  // typing would end elsewhere.
  stage.Click("target/More");
  stage.Run(0.5);
  EXPECT_EQ(heater.SetupValue("target"), 55);
}

struct TypeAndPressInStudios : SignedIn {};

TEST_F(TypeAndPressInStudios, OfOwnDocuments) {
  // The names of the buttons do not always begin with the kind: the library is opened with
  // quizzes, but its button is quiz.new.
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

TEST_F(TypeAndPressInStudios, InTheDialogsOfADialogue) {
  QueltLibrary::Open("dialogues");
  ASSERT_TRUE(Until([] { return DialogueLibrary::MineRead(); }));
  DialogueDef blank = DialogueLibrary::Blank("A customer complains", "en");
  // The blank dialogue already has n1. A node with an action is added, so that Details is tried
  // with two types of node.
  DialogueNode& acts = blank.nodes.emplace_back();
  acts.id = "acts";
  acts.type = DialogueNode::Action;
  acts.actions.emplace_back().kind = DialogueAction::Event;
  DialoguesSection::Current().Open(*Wait(DialogueLibrary::Library().Create(blank)).document);
  DialogueStudio& studio = *DialoguesSection::Current().studio();
  stage->Run(0.6);
  const struct {
    const char* page;
    std::function<void()> open;
    const char* next = "";
  } pages[] = {
      {"QueltDialogueSettings/Card", [&] { studio.OpenSettings(); }},
      {"QueltDialogueLine/Card", [&] { studio.OpenLine("n1"); }},
      {"Details", [&] { studio.Select("acts"); }},
      {"Details", [&] { studio.Select("n1"); }},
      {"QueltClueWindow/Card",
       [&] {
         stage->Click("Clue");
         stage->Run(0.7);
         stage->Click("AddsClue/Switch");
       }},
  };
  for (const auto& [page, open, next] : pages) {
    SCOPED_TRACE(page);
    open();
    stage->Run(0.7);
    EXPECT_GT(Typist{*stage}.TryAll(page), 0);
    // Read from the studio and not from the library, so this says that the word has reached the
    // dialogue being edited, not that it is stored.
    Typist{*stage}.BothCount(page, next, [&] { return Record::Write(studio.dialogue()); });
    // Details stays where it is and changes with the selection; the other pages are closed by
    // their head before the next one opens.
    if (std::string_view(page) != "Details") stage->Click(std::string(page) + "/Head/Close");
    stage->Run(0.7);
  }
}

}  // namespace
