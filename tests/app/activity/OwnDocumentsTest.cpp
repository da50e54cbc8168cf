// Whatever offers a maker's own documents offers them right after the program has started, though nobody has opened the
// library yet.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/gates/QueltGate.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/kits/OwnKits.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/making/catalogue/QueltCatalogueTabs.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/interface/controls/DropDown.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltCatalogueTabs, Quelt::UI::QueltModelBrowser;

namespace {

// These tests press the app's real panels on a simulated stage and wait for text or objects to
// turn up. A test first posts the content it needs through the creator API, then enters the space,
// and only then writes blocks on element 13 and opens pages for it. Answers arrive over later
// frames, so results are polled with Until instead of being read at once. The libraries are
// reached through static accessors, so what one page has had read is there for the next until it
// is reset.
struct OwnDocumentsTest : testing::Test {
  OwnSpace space{ElementsTest::Level()};

  // Made on another device. Answers the id.
  std::string Keep(const std::string& kind, const Json& content) {
    // Until keeps the stage running while the request is under way, and the && makes sure the
    // result is read only after Done has held.
    auto made = QueltCreatorApi::Post("Library/create/" + kind, {{"content", content}});
    EXPECT_TRUE(space.Until([&] { return made.Done(); }) && made.Result().ok) << kind;
    return TextOf(made.Result().data, "id");
  }
  void Press(const char* button) {
    EXPECT_TRUE(space.Until([&] { return space.stage.Has(button); }, 10)) << button;
    // A button can exist while its window is still opening, so the stage runs on a little before
    // the click.
    space.stage.Run(0.5);
    space.stage.Click(button);
  }
  void Show(const char* tab) {
    // Stands in for selecting the object by hand. It has to be set before Open, and being static
    // it stays set for later calls.
    QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("13"); };
    space.stage.Run(0.5);
    QueltInspectorTabs::Open(tab);
  }
  void Give(const std::string& kind, const Json& block) {
    QueltRecords::Write(SpaceVisit::Element("13"), kind, block);
    // The run gives the block time to become a component on the node. openTask dereferences that
    // component straight after Give.
    space.stage.Run(0.3);
  }
  // On a page, or in a list that one can open there.
  bool Offers(const char* page, const std::string& words) {
    const Node* node = Scenes::Find(page);
    // A missing or hidden page counts as offering nothing, so this can be polled before the page
    // exists.
    if (!node || !node->shown()) return false;
    // Part of a text is enough: "Brass key" is also found in a label that puts a number or a type
    // around it.
    const auto has = [&](const std::string& text) { return text.find(words) != std::string::npos; };
    return std::ranges::any_of(node->AllBelow<Label>(false), [&](const Label* label) { return has(label->text()); }) ||
           std::ranges::any_of(node->AllBelow<DropDown>(false), [&](const DropDown* list) {
             return std::ranges::any_of(list->options(), has, &DropDown::Option::text);
           });
  }
};

// As after a start: no page before this one has had anything read.
void ForgetAll() {
  // One reset for each kind of content the first test keeps. A kind added there needs its line
  // here, or a page could pass on what an earlier page had read.
  QueltItems::Library().Reset();
  QueltCharacters::Library().Reset();
  DialogueLibrary::Library().Reset();
  QuizLibrary::Library().Reset();
  QueltDocs::Library().Reset();
  Quelt::Interactables::OwnKits::Library().Reset();
  Quelt::Interactables::LabLibrary::Substances().Reset();
}

TEST_F(OwnDocumentsTest, AreOfferedRightAfterTheStart) {
  // named("name", "Brass key") gives {"name": {"en": "Brass key"}}. Dialogues, quizzes and
  // documents carry "title" instead of "name".
  const auto named = [](const char* field, const char* words) { return Json{{field, {{"en", words}}}}; };
  const std::string key = Keep("items", named("name", "Brass key")), lamp = Keep("items", named("name", "Oil lamp"));
  const std::string person = Keep("characters", named("name", "Ada of the lab")),
                    talk = Keep("dialogues", named("title", "Warm welcome"));
  const std::string drill = Keep("quizzes", named("title", "Fire drill"));
  Json rules = named("title", "House rules");
  rules["kind"] = "knowledge";
  Keep("documents", rules);
  Keep("kits", named("name", "Titration"));
  Json tea = named("name", "Green tea");
  tea["id"] = "sub_tea";
  Keep("substances", tea);
  ASSERT_TRUE(space.Enter());

  // What a task waits for, in the window of the task.
  const auto openTask = [&](const char* kind, const std::string& of) {
    // The id goes into both target and item, so the same task shape serves carry, dialogue and
    // quiz.
    const Json task{{"id", "a"}, {"done", {{"kind", kind}, {"target", of}, {"item", of}}}};
    Give(QueltObjectives::Kind, {{"tasks", Json::array({task})}});
    TaskWindow::Open(*SpaceVisit::Element("13").node().Get<QueltObjectives>(), "a");
  };
  // The order of the rows matters. The objectivesContainer row writes nothing and shows the quiz
  // task left by the row before it, and the QueltPlayerSetup row clicks the role that the score
  // row saved.
  const struct {
    const char *page, *words;
    // Rows that give no close leave their page open.
    std::function<void()> open, close = [] {};
  } pages[]{
      {"useContainer", "Brass key",
       [&] {
         Give(QueltControl::Kind, Json::object());
         Show("use");
       }},
      {"gateContainer", "Brass key",
       [&] {
         Give(QueltGate::Kind, {{"kind", "door"}});
         Show(QueltGate::Kind);
       }},
      {"itemContainer", "Brass key",
       [&] {
         // The element itself is the oil lamp, so "Brass key" can only come from the choice of
         // other items.
         Give(QueltItem::Kind, {{"type", lamp}});
         Show(QueltItem::Kind);
       }},
      {"QueltObjectiveTask", "Brass key", [&] { openTask("carry", key); }, &TaskWindow::Close},
      {"QueltObjectiveTask", "Warm welcome", [&] { openTask("dialogue", talk); }, &TaskWindow::Close},
      {"QueltObjectiveTask", "Fire drill", [&] { openTask("quiz", drill); }, &TaskWindow::Close},
      {"objectivesContainer", "Fire drill", [&] { Show(QueltObjectives::Kind); }},
      {"QueltScoreSetupUI", "Fire drill",
       [&] {
         Draft<PlayersSetup> players = QueltPlayers::Edit();
         // The id returns in the name of the button, "Rule_r1", just as the role "guide" becomes
         // "Role_guide".
         const Json rule{{"id", "r1"}, {"when", "quiz.finished"}};
         players->scoring = {{"rules", Json::array({rule})}};
         players->roles.emplace_back().id = "guide";
         QueltPlayers::SaveSetup(players);
         // The panel is opened only after the saved setup can be read back with its role.
         space.Until([] { return QueltPlayers::Setup().HasRoles(); });
         ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules);
         space.Until([&] { return space.stage.Has("Rule_r1"); });
         space.stage.Run(0.5);  // the window has opened
         space.stage.Click("Rule_r1");
       }},
      {"QueltPlayerSetup", "House rules",
       [&] {
         QueltPlayerSetupPanel::Open();
         space.stage.Run(0.5);
         space.stage.Click("Role_guide");
         space.stage.Run(0.5);
         space.stage.Click("Tabs/Choice2");
       },
       &QueltPlayerSetupPanel::Close},
      {"LabCatalogue", "Titration",
       [&] {
         QueltModelBrowser::Open(QueltCatalogueTabs::ParentName);
         // live is dereferenced next, so the browser needs this time to build its tabs.
         space.stage.Run(0.5);
         QueltCatalogueTabs::live->Choose("Laboratory");
       },
       &QueltModelBrowser::Close},
      {"ObjectPanel", "Ada of the lab",
       [&] {
         Give(CharacterPlacement::Block, {{"libraryId", person}});
         Show(CharacterPlacement::Block);
       }},
      {"Quelt_characters_panel", "Ada of the lab", [&] { QueltEditRail::OpenTool("characters"); }},
  };
  for (const auto& [page, words, open, close] : pages) {
    // Several rows share a page, so a failure names the words as well.
    SCOPED_TRACE(std::string(page) + ", " + words);
    ForgetAll();
    // Proves that the words come from opening the page and were not standing there already.
    EXPECT_FALSE(Offers(page, words));
    open();
    EXPECT_TRUE(space.Until([&] { return Offers(page, words); }, 10));
    close();
  }
  // The last row has no close, so the characters panel is still open here.
  EXPECT_TRUE(
      space.Until([&] { return space.stage.Find("characters.tab.edit").Get<QueltButton>()->interactable(); }, 5));
  // Substances have no row of their own, so they are asked for directly. The last ForgetAll
  // emptied them, which means they must have been read again.
  EXPECT_TRUE(space.Until(
      [] {
        return std::ranges::any_of(Quelt::Interactables::LabSubstances::Offered(),
                                   [](const auto* one) { return one->Name() == "Green tea"; });
      },
      5));
}

TEST_F(OwnDocumentsTest, ACharacterGetsANewDialogueWhereItStands) {
  const std::string person = Keep("characters", {{"name", {{"en", "Ada"}}}});
  ASSERT_TRUE(space.Enter());
  Give(CharacterPlacement::Block, {{"libraryId", person}});
  Show(CharacterPlacement::Block);
  ASSERT_TRUE(space.Until([&] { return space.stage.Has("NewDialogue"); }, 10));
  space.stage.Click("NewDialogue");
  // Looks both up afresh on each call: the character by its id, then the dialogue its behaviour
  // names. Null until both are there.
  const auto linked = [&] {
    const auto ada = QueltCharacters::Library().FindMine(person);
    return ada ? DialogueLibrary::FindMine(ada->behaviour.dialogue) : nullptr;
  };
  // Waits for the link and the studio together, since the lines below dereference both.
  ASSERT_TRUE(space.Until([&] { return linked() && DialoguesSection::Current().studio(); }, 10));
  EXPECT_EQ(DialoguesSection::Current().studio()->document()->id, linked()->id);
  // The new dialogue already has the character it was made from as its first speaker.
  EXPECT_EQ(linked()->speakers[0].defaultCharacter, person);
}

TEST_F(OwnDocumentsTest, ANewCharacterStandsInTheSpaceOnceItsWindowIsClosed) {
  ASSERT_TRUE(space.Enter());
  QueltEditRail::OpenTool("characters");
  Press("characters.panel.new");
  Press("QueltNewCharacter/Card/Footer/common.cancel");
  EXPECT_FALSE(QueltLibrary::IsOpen()) << "whoever gives it up is where they were";
  QueltEditRail::OpenTool("characters");
  Press("characters.panel.new");
  Press("characters.new.create");
  ASSERT_TRUE(space.Until([] { return CharactersSection::Current().studio(); }, 10));
  // Creating opens the studio but places nothing yet; closing the studio does that.
  EXPECT_TRUE(QueltCharacter::Present().empty());
  CharactersSection::Current().studio()->Close();
  // Exactly one also shows that the attempt given up earlier left no character behind.
  EXPECT_TRUE(space.Until([] { return QueltCharacter::Present().size() == 1 && !QueltLibrary::IsOpen(); }, 10));
  EXPECT_EQ(KindOf(QueltCharacter::Present()[0]->element()), Quelt::UI::QueltObjectKinds::Kind::Character);
}

TEST_F(OwnDocumentsTest, AFilmWaitsUntilItsNewCharacterIsMade) {
  ASSERT_TRUE(space.Enter());
  Give(QueltCutscene::Kind, Json::object());
  CutsceneEditor::Open(*SpaceVisit::Element("13").node().Get<QueltCutscene>());
  // Answers -1 while the editor is closed, which keeps that apart from an open film with an empty
  // cast.
  const auto cast = [] { return CutsceneEditor::IsOpen() ? std::ssize(CutsceneEditor::Current()->film().cast) : -1; };
  // Giving up comes first, so the cast is still empty when the second round adds to it.
  for (const bool isMade : {false, true}) {
    Press("AddCharacter");
    Press("QueltCastPicker/Card/Body/characters.new");
    // The editor has made way for the window of the new character.
    EXPECT_EQ(cast(), -1);
    Press(isMade ? "characters.new.create" : "QueltNewCharacter/Card/Footer/common.cancel");
    if (isMade) {
      ASSERT_TRUE(space.Until([] { return CharactersSection::Current().studio(); }, 10));
      CharactersSection::Current().studio()->Close();
    }
    // isMade counts as a number here: the editor must be back with 0 in the cast after cancelling
    // and 1 after creating.
    EXPECT_TRUE(space.Until([&] { return cast() == isMade && !QueltLibrary::IsOpen(); }, 10)) << cast();
  }
  EXPECT_EQ(CutsceneEditor::Current()->film().cast[0], QueltCharacter::Present()[0]->Id());
}

TEST_F(OwnDocumentsTest, APanelSaysThatThereAreNoneOnceItIsKnown) {
  ASSERT_TRUE(space.Enter());
  QueltEditRail::OpenTool("characters");
  // Nothing is kept in this test, so the panel has no character to list. The text is looked up by
  // its key, so rewording it does not break the check.
  EXPECT_TRUE(space.Until([&] { return Offers("Quelt_characters_panel", QueltLoc::Get("characters.panel.none")); }, 5));
}

}  // namespace
