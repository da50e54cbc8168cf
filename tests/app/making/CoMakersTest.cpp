// Two trainers make one scene. Ada wrote its documents, Lena works in the room.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/gates/QueltGate.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/rooms/Account.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

namespace {

struct CoMakers : testing::Test {
  MoodyService service;
  SpaceVisit lena{AdasSpace()};
  Account ada = Account::SignIn(Online::Way(), service.address(), "ada", "secret of ada");

  Json AdasSpace() {
    service.AddPerson("ada");
    Json space = service.AddSpace("The studio", "Morning", 0);
    service.AddPerson("lena");
    return space;
  }
  void SetUp() override {
    ada.Post("/ScenePermissions/grant", {{"sceneId", ToNumber(lena.scene["Id"].get<std::string>())},
                                         {"userId", ToNumber(UserData::Instance->id)},
                                         {"canEditScene", true},
                                         {"canEditScenario", true},
                                         {"canHost", true}});
    lena.Save(ElementsTest::Level());
  }
  static int64_t ToNumber(const std::string& text) { return std::stoll(text); }

  std::string Write(const std::string& kind, const Json& content) {
    return TextOf(ada.Post("/Library/create/" + kind, {{"content", content}})["data"], "id");
  }
  std::string WriteQuiz(const char* title) {
    QuizDef quiz = QuizLibrary::Blank(title, QuizDef::Graded, "en");
    quiz.items[0].text.Set("en", "Which one?");
    QuestionTypes::SetWords(quiz.items[0].data, "choices",
                            {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
    return Write("quizzes", Record::ToTree(quiz));
  }
  void Give(const char* element, const std::string& kind, const Json& block) {
    QueltRecords::Write(SpaceVisit::Element(element), kind, block);
    lena.stage.Run(0.3);
  }
  static void PlayNow() { QueltEditPresenter::Ensure().Session().SetEditing(false); }
  static bool Shows(const char* page, const std::string& words) {
    const Node* node = Scenes::Find(page);
    return node && node->shown() && std::ranges::any_of(node->AllBelow<Label>(false), [&](const Label* label) {
             return label->text().find(words) != std::string::npos;
           });
  }
};

// Of each kind that a scene can name: one that she wrote, and all that names it here.
TEST_F(CoMakers, ReadAndKeepEachOthersDocuments) {
  const auto named = [](const char* field, const char* words) { return Json{{field, {{"en", words}}}}; };
  Json sheet = named("title", "House rules"), base = named("title", "Shelf of rules");
  sheet["kind"] = "sheet";
  base["kind"] = "knowledge";
  const std::string quiz = WriteQuiz("Ships of old"), talk = Write("dialogues", named("title", "Harbour talk")),
                    key = Write("items", named("name", "Brass key")), rules = Write("documents", sheet),
                    shelf = Write("documents", base), captain = Write("characters", named("name", "Old captain"));
  ASSERT_TRUE(lena.Enter());

  const struct {
    const char *kind, *name;
    std::string target, item = {};
  } tasks[]{{"quiz", "Ships of old", quiz}, {"dialogue", "Harbour talk", talk}, {"carry", "Brass key", "", key}};
  Json all = Json::array();
  for (const auto& [kind, name, target, item] : tasks) {
    Json done{{"kind", kind}};
    if (!target.empty()) done["target"] = target;
    if (!item.empty()) done["item"] = item;
    all.push_back({{"id", kind}, {"done", done}});
  }
  Give("13", QueltObjectives::Kind, {{"tasks", all}});
  Give("13", QueltControl::Kind, {{"use", {{"item", key}}}});
  Give("13", DocBoardBlock::Block, {{"doc", "sheet:" + rules}});
  Give("13", SceneDocsBlock::Block, {{"kbs", {shelf}}});
  Give("12", CharacterPlacement::Block, {{"libraryId", captain}});
  Give("12", QueltDropSpot::Kind, {{"accepts", {{"types", {key}}}}});
  Give("13", QueltGate::Kind, {{"kind", "door"}, {"key", key}});

  // What is chosen for a task stays when one presses its kind again.
  auto& list = *SpaceVisit::Element("13").node().Get<QueltObjectives>();
  for (const auto& [kind, name, target, item] : tasks) {
    SCOPED_TRACE(kind);
    const auto done = [&, id = std::string(kind)] { return list.block().Find(id)->done; };
    TaskWindow::Open(list, kind);
    EXPECT_TRUE(lena.Until([&] { return Shows("QueltObjectiveTask", name); }, 10));
    EXPECT_FALSE(Shows("QueltObjectiveTask", QueltLoc::Get("objectives.field.notChosen")));
    lena.stage.Run(0.5);
    const auto kinds = TaskConditions::All();
    const auto lit = std::ranges::find(kinds, kind, &ITaskCondition::Id) - kinds.begin();
    lena.stage.Click(*lena.stage.Shown("Conditions").Find("Choice" + std::to_string(lit)));
    lena.stage.Run(0.5);
    EXPECT_EQ(done().Target(), target);
    EXPECT_EQ(done().Item(), item);
    EXPECT_NE(TaskConditions::Get(kind).Summary(done()).find(name), std::string::npos);
    TaskWindow::Close();
  }

  const struct {
    const char *list, *name;
    std::string value;
  } lists[]{{"creator.quizzes", "Ships of old", quiz},
            {"creator.dialogues", "Harbour talk", talk},
            {"creator.items", "Brass key", key},
            {"creator.items_any", "Brass key", key},
            {"creator.docs", "House rules", "sheet:" + rules},
            {"creator.doc_kbs", "Shelf of rules", shelf}};
  for (const auto& [id, name, value] : lists) {
    SCOPED_TRACE(id);
    const DropdownList* offered = DynamicDropdownRegistry::Get(id);
    EXPECT_TRUE(lena.Until([&] { return std::ranges::count(offered->options(), value) == 1; }, 10));
    EXPECT_EQ(offered->say(value, ""), name);
  }
  for (const auto& [element, tab, page, name] :
       {std::tuple("13", "use", "useContainer", "Brass key"),
        {"13", DocBoardBlock::Block, "docboardContainer", "House rules"},
        {"13", QueltGate::Kind, "gateContainer", "Brass key"},
        {"12", QueltDropSpot::Kind, "dropSpotContainer", "Brass key"},
        {"12", CharacterPlacement::Block, "characterContainer", "Old captain"}}) {
    SCOPED_TRACE(tab);
    QueltInspectorTabs::chosen = [element] { return RuntimeMadeObject::WithId(element); };
    lena.stage.Run(0.5);
    QueltInspectorTabs::Open(tab);
    EXPECT_TRUE(lena.Until([&] { return Shows(page, name); }, 10));
  }

  // What earns points, by the names of what it goes by.
  Draft<PlayersSetup> players = QueltPlayers::Edit();
  players->scoring = {{"rules",
                       {{{"id", "a"}, {"when", "quiz.finished"}, {"target", quiz}},
                        {{"id", "b"}, {"when", "dialogue.end"}, {"target", talk}},
                        {{"id", "c"}, {"when", "doc.read"}, {"target", "sheet:" + rules}}}}};
  QueltPlayers::SaveSetup(players);
  ASSERT_TRUE(lena.Until([] { return QueltPlayers::Setup().scoring.is_object(); }, 10));
  ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules);
  for (const char* name : {"Ships of old", "Harbour talk", "House rules"})
    EXPECT_TRUE(lena.Until([&] { return Shows("QueltScoreSetupUI", name); }, 10)) << name;
  EXPECT_FALSE(Shows("QueltScoreSetupUI", QueltLoc::Get("library.name.deleted")));
  ScoreSetupPanel::Close();

  // The scene can't lose any of them.
  ASSERT_TRUE(lena.KeepAll());
  for (const std::string& document : {"quizzes/" + quiz, "dialogues/" + talk, "items/" + key, "documents/" + rules,
                                      "documents/" + shelf, "characters/" + captain})
    EXPECT_THROW(ada.Post("/Library/delete/" + document, Json::object()), std::runtime_error) << document;
}

// A window that has such a button.
struct WindowWith {
  Stage& stage;
  const char* button;
  bool Says(const std::string& words) const {
    if (!stage.Has(button)) return false;
    const Node* window = &stage.Shown(button);
    while (window->name != "Card" && window->parent()) window = window->parent();
    return std::ranges::any_of(window->AllBelow<Label>(false),
                               [&](const Label* label) { return label->text() == words; });
  }
};

TEST_F(CoMakers, FindEachOthersSheetsInTheLibraryAndWriteOnInACopy) {
  const Json sheet{{"kind", "sheet"}, {"title", {{"en", "House rules"}}}};
  const std::string rules = Write("documents", sheet);
  ASSERT_TRUE(lena.Enter());
  Give("13", DocBoardBlock::Block, {{"doc", "sheet:" + rules}});
  QueltLibrary::Open("documents");
  ASSERT_TRUE(lena.Until([] { return Shows("Cards", "House rules"); }, 10));
  lena.stage.Run(0.5);
  lena.stage.Click(*lena.stage.Find("Cards").children().front()->Child("Document"));
  ASSERT_TRUE(lena.Until(&Quelt::UI::QueltPopup::IsOpen, 10));
  lena.stage.Run(0.5);
  lena.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(lena.Until([] { return std::ranges::distance(QueltDocs::Library().Mine()) == 1; }, 10));
  EXPECT_TRUE(lena.Until([&] { return lena.stage.Has("QueltSheetStudio"); }, 10));
}

TEST_F(CoMakers, LeadWhatTheOtherWrote) {
  const std::string quiz = WriteQuiz("Ships of old");
  const std::string talk = Write("dialogues", Record::ToTree(DialogueLibrary::Blank("Harbour talk", "en")));
  ASSERT_TRUE(lena.Enter());
  const auto task = [](const char* kind, const std::string& target) {
    return Json{{"id", kind}, {"done", {{"kind", kind}, {"target", target}, {"extra", "host"}}}};
  };
  Give("13", QueltObjectives::Kind, {{"tasks", {task("quiz", quiz), task("dialogue", talk)}}});
  PlayNow();
  DialogueStart::Open();
  ASSERT_TRUE(lena.Until([&] { return WindowWith{lena.stage, "dialogues.start.go"}.Says("Harbour talk"); }, 10));
  lena.stage.Run(0.5);
  lena.stage.Click("dialogues.start.go");
  ASSERT_TRUE(lena.Until([&] { return QueltDialogues::Current() && QueltDialogues::Current()->Def->id == talk; }, 10));
  QueltDialogues::Current()->Stop();
  QuizLaunch::Open().Forget();
  ASSERT_TRUE(lena.Until([&] { return WindowWith{lena.stage, "quiz.launch.go"}.Says("Ships of old"); }, 10));
  lena.stage.Run(0.5);
  lena.stage.Click("quiz.launch.go");
  EXPECT_TRUE(lena.Until([&] { return std::ranges::count(QueltQuizzes::Runs(), quiz, &QuizRunState::quiz) == 1; }, 10));
}

// Each of them has made a list of tasks, and both begin at once.
TEST_F(CoMakers, NoQuizOfOneListLiesOverTheTasksOfTheOther) {
  const std::string quiz = WriteQuiz("Ships of old");
  ASSERT_TRUE(lena.Enter());
  const Json take{{"id", "take"}, {"done", {{"kind", "quiz"}, {"target", quiz}}}},
      wait{{"id", "wait"}, {"done", {{"kind", "script"}}}};
  Give("13", QueltObjectives::Kind, {{"tasks", Json::array({take})}});
  Give("12", QueltObjectives::Kind, {{"tasks", Json::array({wait})}});
  PlayNow();
  EXPECT_FALSE(lena.Until([] { return QueltQuizzes::Playing(); }, 8));
  ASSERT_TRUE(QueltObjectives::Pinned());
  EXPECT_EQ(HostWork::Of(*QueltCreatorNet::Me()).list, QueltObjectives::Pinned()->Id()) << "what she reads herself";
  QueltObjectives::Pin("13");
  lena.stage.Run(1);
  lena.stage.Click(lena.stage.Shown("Open"));
  EXPECT_TRUE(lena.Until([] { return QueltQuizzes::Playing(); }, 10));
}

}  // namespace
