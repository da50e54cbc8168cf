// Whatever offers a maker's own documents offers them right after the program has started, though nobody has opened the
// library yet.
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/making/catalogue/QueltCatalogueTabs.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/interface/controls/DropDown.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltCatalogueTabs, Quelt::UI::QueltModelBrowser;

namespace {

struct OwnDocumentsTest : testing::Test {
  OwnSpace space{ElementsTest::Level()};

  // Made on another device. Answers the id.
  std::string Keep(const std::string& kind, const Json& content) {
    auto made = QueltCreatorApi::Post("Library/create/" + kind, {{"content", content}});
    EXPECT_TRUE(space.Until([&] { return made.Done(); }) && made.Result().ok) << kind;
    return TextOf(made.Result().data, "id");
  }
  void Show(const char* tab) {
    QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("13"); };
    space.stage.Run(0.5);
    QueltInspectorTabs::Open(tab);
  }
  void Give(const std::string& kind, const Json& block) {
    QueltRecords::Write(SpaceVisit::Element("13"), kind, block);
    space.stage.Run(0.3);
  }
  // Somewhere on the screen, or in a list that one can open there.
  static bool Offers(const std::string& words) {
    const auto has = [&](const std::string& text) { return text.find(words) != std::string::npos; };
    std::vector<Scene*> scenes = Scenes::All();
    scenes.push_back(&Scenes::Kept());
    for (const Scene* scene : scenes) {
      for (const Node* root : scene->roots()) {
        for (const DropDown* list : root->AllBelow<DropDown>(false)) {
          if (std::ranges::any_of(list->options(), has, &DropDown::Option::text)) return true;
        }
        for (const Label* label : root->AllBelow<Label>(false)) {
          if (has(label->text())) return true;
        }
      }
    }
    return false;
  }
};

TEST_F(OwnDocumentsTest, AreOfferedRightAfterTheStart) {
  const auto named = [](const char* field, const char* words) { return Json{{field, {{"en", words}}}}; };
  Keep("items", named("name", "Brass key"));
  const std::string person = Keep("characters", named("name", "Ada of the lab")),
                    talk = Keep("dialogues", named("title", "Warm welcome"));
  Keep("quizzes", named("title", "Fire drill"));
  Json rules = named("title", "House rules");
  rules["kind"] = "knowledge";
  Keep("documents", rules);
  Keep("kits", named("name", "Titration"));
  Json tea = named("name", "Green tea");
  tea["id"] = "sub_tea";
  Keep("substances", tea);
  ASSERT_TRUE(space.Enter());

  const struct {
    const char* words;
    std::function<void()> open;
  } pages[]{
      {"Brass key",
       [&] {
         Give(QueltControl::Kind, Json::object());
         Show("use");
       }},
      {"Warm welcome",
       [&] {
         const Json task{{"id", "a"}, {"done", {{"kind", "dialogue"}, {"target", talk}}}};
         Give(QueltObjectives::Kind, {{"tasks", Json::array({task})}});
         TaskWindow::Open(*SpaceVisit::Element("13").node().Get<QueltObjectives>(), "a");
       }},
      {"Fire drill",
       [&] {
         TaskWindow::Close();
         Draft<PlayersSetup> players = QueltPlayers::Edit();
         const Json rule{{"id", "r1"}, {"when", "quiz.finished"}};
         players->scoring = {{"rules", Json::array({rule})}};
         players->roles.emplace_back().id = "guide";
         QueltPlayers::SaveSetup(players);
         space.Until([] { return QueltPlayers::Setup().HasRoles(); });
         ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules);
         space.stage.Run(0.5);
         space.stage.Click("Rule_r1");
       }},
      {"House rules",
       [&] {
         QueltPlayerSetupPanel::Open();
         space.stage.Run(0.5);
         space.stage.Click("Role_guide");
         space.stage.Run(0.5);
         space.stage.Click("Tabs/Choice2");
       }},
      {"Titration",
       [&] {
         QueltPlayerSetupPanel::Close();
         QueltModelBrowser::Open(QueltCatalogueTabs::ParentName);
         space.stage.Run(0.5);
         QueltCatalogueTabs::live->Choose("Laboratory");
       }},
      {"Ada of the lab",
       [&] {
         QueltModelBrowser::Close();
         Give(CharacterPlacement::Block, {{"libraryId", person}});
         Show(CharacterPlacement::Block);
       }},
  };
  for (const auto& [words, open] : pages) {
    ASSERT_FALSE(Offers(words)) << words;
    open();
    EXPECT_TRUE(space.Until([&] { return Offers(words); }, 10)) << words;
  }
  EXPECT_TRUE(
      space.Until([&] { return space.stage.Find("characters.tab.edit").Get<QueltButton>()->interactable(); }, 5));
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
  const auto linked = [&] {
    const auto ada = QueltCharacters::Library().FindMine(person);
    return ada ? DialogueLibrary::FindMine(ada->behaviour.dialogue) : nullptr;
  };
  ASSERT_TRUE(space.Until([&] { return linked() && DialoguesSection::Current().studio(); }, 10));
  EXPECT_EQ(DialoguesSection::Current().studio()->document()->id, linked()->id);
  EXPECT_EQ(linked()->speakers[0].defaultCharacter, person);
}

TEST_F(OwnDocumentsTest, APanelSaysThatThereAreNoneOnceItIsKnown) {
  ASSERT_TRUE(space.Enter());
  QueltEditRail::OpenTool("characters");
  EXPECT_TRUE(space.Until([] { return Offers(QueltLoc::Get("characters.panel.none")); }, 5));
}

}  // namespace
