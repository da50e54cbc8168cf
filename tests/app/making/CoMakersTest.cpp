// Two trainers make one scene. Ada wrote its documents, Lena works in the room.
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/studio/QueltDocsPanel.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/studio/CardWindow.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/LineWindow.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/activity/zones/ZoneWindows.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/lab/core/LabScene.h"
#include "app/making/documents/DocumentKinds.h"
#include "app/making/documents/NewDocument.h"
#include "app/making/documents/QueltFlowUses.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/CreatorPick.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/interface/controls/DropDown.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/rooms/Account.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

namespace {

// The fixture puts Ada, the space she may grant rights in, and Lena with the running app onto one
// service, so that a test can write as Ada over plain requests and then look at what Lena's screen
// shows. Its members depend on their order: the service has to exist before AdasSpace runs as the
// argument of lena, and that call adds the person as whom ada then signs in. Tests write documents
// first, then let Lena enter, give blocks to things in the room and poll with Until, as what they
// wait for comes some time later.
struct CoMakers : testing::Test {
  MoodyService service;
  SpaceVisit lena{AdasSpace()};
  Account ada = Account::SignIn(Online::Way(), service.address(), "ada", "secret of ada");

  // Runs while lena is being constructed, so it may touch service but neither lena nor ada, which
  // have no value yet.
  Json AdasSpace() {
    service.AddPerson("ada");
    Json space = service.AddSpace("The studio", "Morning", 0);
    service.AddPerson("lena");
    return space;
  }
  // The grant comes first, so that Lena already holds the right to edit when she saves the level.
  // It is Ada's account that gives it, and the receiver is whoever the app has signed in, read
  // from UserData.
  void SetUp() override {
    ada.Post("/ScenePermissions/grant", {{"sceneId", ToNumber(lena.scene["Id"].get<std::string>())},
                                         {"userId", ToNumber(UserData::Instance->id)},
                                         {"canEditScene", true}});
    lena.Save(ElementsTest::Level());
  }
  // Ids are text in the app but numbers in the grant. Text that doesn't begin with a number makes
  // stoll throw, which ends the test there.
  static int64_t ToNumber(const std::string& text) { return std::stoll(text); }

  // Creates the document in Ada's name and returns the id that the service gave it, not one from
  // the content. Tests need that id to name the document in a scene or to delete it.
  std::string Write(const std::string& kind, const Json& content) {
    return TextOf(ada.Post("/Library/create/" + kind, {{"content", content}})["data"], "id");
  }
  // Relies on a blank quiz having a first item already, which gets one question with two choices,
  // the first of them flagged true.
  static Json QuizContent(const std::string& title) {
    QuizDef quiz = QuizLibrary::Blank(title, QuizDef::Graded, "en");
    quiz.items[0].text.Set("en", "Which one?");
    QuestionTypes::SetWords(quiz.items[0].data, "choices",
                            {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
    return Record::ToTree(quiz);
  }
  std::string WriteQuiz(const char* title) { return Write("quizzes", QuizContent(title)); }
  // Writes the block and lets the stage run a little, so that the thing has taken it up before the
  // caller looks for its component. A null block is how the loops below take a kind off again
  // before the next round.
  void Give(const char* element, const std::string& kind, const Json& block) {
    QueltRecords::Write(SpaceVisit::Element(element), kind, block);
    lena.stage.Run(0.3);
  }
  static void PlayNow() { QueltEditPresenter::Ensure().Session().SetEditing(false); }
  // Finds the words as a part of any label. A page that is missing or hidden counts as not showing
  // them, so this can be polled before the window is there.
  static bool Shows(const char* page, const std::string& words) {
    const Node* node = Scenes::Find(page);
    return node && node->shown() && std::ranges::any_of(node->AllBelow<Label>(false), [&](const Label* label) {
             return label->text().find(words) != std::string::npos;
           });
  }
};

// A document of each kind that scenes can name, by each of the two. Kinds and places are asked of the program: new ones
// are in this test by themselves.
struct OfEachKind : CoMakers {
  using Words = std::set<std::string>;
  // The kind is the library that holds the document, and what tells the sort within it. They
  // differ for knowledge, which is kept under documents. Names are made from what, so "Ada's
  // knowledge" and "Ada's documents" can be told apart although both lie in one library.
  struct Written {
    std::string kind, what, hers, mine;
    std::string Hers() const { return "Ada's " + what; }
    std::string Mine() const { return "Lena's " + what; }
  };
  std::vector<Written> all;
  Words offered;   // what of Ada's was found anywhere
  int chosen = 0;  // how often one of hers was
  // Lena's own line to the service beside her running app: documents are written or deleted here
  // without the app having done it.
  Account me = Account::SignIn(Online::Way(), service.address(), "lena", "secret of lena");

  // What most kinds need, and what these few need beyond it.
  static Json ContentOf(const std::string& what, const std::string& name) {
    if (what == "quizzes") return QuizContent(name);
    if (what == "dialogues") return Record::ToTree(DialogueLibrary::Blank(name, "en"));
    Json content{{"title", {{"en", name}}}, {"name", {{"en", name}}}};
    if (what == "documents" || what == "knowledge") content["kind"] = what == "documents" ? "sheet" : "knowledge";
    if (what == "animations") {
      // The patch adds the three keys and leaves the title and name from above in place.
      content.merge_patch({{"category", "standing"},
                           {"source", {{"kind", "platform"}, {"anim", "idle_relaxed"}}},
                           {"settings", {{"loop", true}}}});
    }
    return content;
  }
  // Hides the function of the same name in CoMakers, hence the qualified call for Ada's copy.
  // Lena's goes through her own account, so that each document has its own author. A kind that no
  // scene can name is still written to the service, but stays out of the list and so out of the
  // loops.
  void Write(const std::string& kind, const std::string& what) {
    Written one{.kind = kind, .what = what};
    one.hers = CoMakers::Write(kind, ContentOf(what, one.Hers()));
    one.mine = TextOf(me.Post("/Library/create/" + kind, {{"content", ContentOf(what, one.Mine())}})["data"], "id");
    if (!NameOf(one).empty()) all.push_back(std::move(one));
  }
  // As scenes name it; empty where none can.
  static std::string NameOf(const Written& one, bool hers = true) {
    // Tries both spellings and keeps the one that the program itself reads back as this document.
    // With kind quizzes and id 7 these are "7" and "lib:7", and the one for which UseIn answers
    // "quizzes:7" is returned.
    const std::string& id = hers ? one.hers : one.mine;
    for (const std::string& name : {id, "lib:" + id}) {
      if (QueltFlowUses::UseIn(name) == one.kind + ":" + id) return name;
    }
    return {};
  }
  void SetUp() override {
    CoMakers::SetUp();
    // Documents are written before Lena enters, and the scene can name them only once their ids
    // are known.
    for (const DocumentKind& kind : DocumentKinds) Write(std::string(kind.id), std::string(kind.id));
    Write("documents", "knowledge");
    ASSERT_TRUE(lena.Enter());
    // One block on thing 12 names the documents of both. This makes them used by the scene, on
    // which the refused deletions at the end of the long test rest.
    Json names = Json::array();
    for (const Written& one : all) names.insert(names.end(), {NameOf(one), NameOf(one, false)});
    Give("12", "named", {{"by", names}});
  }

  // ---- what one reads on a page, and in the lists that it opens
  static Words Labels(Node& page) {
    Words words;
    for (const Label* label : page.AllBelow<Label>(false)) words.insert(label->text());
    return words;
  }
  // Drop-downs come first, then the buttons that open a list. Choose addresses fields by their
  // index here, so the order has to be the same from one call to the next.
  static std::vector<Ref<Node>> Fields(Node& page) {
    std::vector<Ref<Node>> fields;
    for (const DropDown* list : page.AllBelow<DropDown>(false)) fields.emplace_back(list->node());
    for (const QueltButton* button : page.AllBelow<QueltButton>(false)) {
      if (button->node().name == "PickField") fields.emplace_back(button->node());
    }
    return fields;
  }
  // An opened list doesn't lie below its field but directly below the root of the canvas, so it is
  // looked for there by name. Null means that the press opened neither sort of list. Whoever opens
  // one has to close it, or the next search could find the old one.
  static Node* OpenList(Node& field) {
    field.Get<QueltButton>()->clicked();
    for (Node* node : Canvas::Of(field)->Root().node().children()) {
      if (node->active() && (node->name == "CreatorPick" || node->name == "Picker")) return node;
    }
    return nullptr;
  }
  static void CloseList() {
    CreatorPick::Close();
    Picker::Close();
  }
  // Collects what stands on the page and also what its lists would offer. Drop-downs are read
  // without being opened; the others are opened, read and closed one at a time.
  static Words Read(Node& page) {
    Words words = Labels(page);
    for (const Ref<Node>& field : Fields(page)) {
      if (const auto* list = field->Get<DropDown>()) {
        for (const DropDown::Option& option : list->options()) words.insert(option.text);
      } else if (Node* list = OpenList(*field)) {
        words.merge(Labels(*list));
        CloseList();
      }
    }
    return words;
  }
  // Windows may lie in the kept scene or in a loaded one, so both are read.
  static Words Screen() {
    Words words = Read(Scenes::Kept().top());
    for (const Scene* scene : Scenes::All()) words.merge(Read(scene->top()));
    return words;
  }
  static bool Has(const Words& words, const std::string& name) {
    return std::ranges::any_of(words, [&](const std::string& one) { return one.find(name) != one.npos; });
  }

  // Where her own are offered, Ada's are too. `all`: both have to be.
  void Look(const std::string& place, const std::function<Words()>& read, const std::string& wanted = {}) {
    // Filled anew on each try, so that a failure names what was lacking at the last one.
    std::string missing;
    lena.stage.Run(0.4);
    const bool found = lena.Until(
        [&] {
          const Words words = read();
          missing.clear();
          for (const Written& one : all) {
            const bool hers = Has(words, one.Hers());
            // Noted even when the try as a whole fails; the long test checks at its end that each
            // sort was met somewhere.
            if (hers) offered.insert(one.what);
            // Lena's own document is the measure: a place that shows neither of the two doesn't
            // offer this sort, and passes. The wanted sort has no such excuse. With wanted
            // "quizzes", a missing "Ada's quizzes" counts even if Lena's is missing too, while
            // "Ada's dialogues" counts only where "Lena's dialogues" is read.
            if (!hers && (one.what == wanted || Has(words, one.Mine()))) missing += " " + one.what;
          }
          return missing.empty();
        },
        8);
    EXPECT_TRUE(found) << place << " lacks" << missing;
  }
  // In each field of a page that offers them: once one is chosen, the page says its name.
  void Choose(const char* page) {
    // Fields are counted afresh each round, since a choice can rebuild the page and change how
    // many there are.
    for (size_t at = 0; at < Fields(lena.stage.Find(page)).size(); ++at) {
      for (const Written& one : all) {
        // Found again for each document for the same reason: a field from before the last choice
        // may be gone, and its index may now lie past the end.
        const std::vector<Ref<Node>> fields = Fields(lena.stage.Find(page));
        if (at >= fields.size() || !Pick(*fields[at], one.Hers())) continue;
        ++chosen;
        lena.stage.Run(0.5);
        EXPECT_TRUE(Has(Labels(lena.stage.Find(page)), one.Hers())) << page << ": " << one.what;
      }
    }
  }
  // Returns false if the field doesn't offer the name, which Choose takes as a field for other
  // things and not as a failure. In a drop-down the value is the position of the option, in a list
  // the first fitting row is pressed.
  static bool Pick(Node& field, const std::string& name) {
    if (auto* list = field.Get<DropDown>()) {
      const auto option = std::ranges::find_if(
          list->options(), [&](const DropDown::Option& one) { return one.text.find(name) != one.text.npos; });
      if (option == list->options().end()) return false;
      list->SetValue(static_cast<int>(option - list->options().begin()));
      return true;
    }
    Node* list = OpenList(field);
    // A press that opened nothing gives an empty loop here and ends in false.
    for (Button* row : list ? list->AllBelow<Button>(false) : std::vector<Button*>()) {
      if (row->node().name != "Option" || !Has(Labels(row->node()), name)) continue;
      row->clicked();
      return true;
    }
    // Reached when no row fits; the list must not stay open over the page for the next field.
    CloseList();
    return false;
  }
};

// One long walk through the places that offer documents, because they share two results: offered
// gathers over all of them which sorts were met, and chosen counts the choices. The later steps
// also build on the earlier ones, as the refusals at the end need the names that SetUp put into
// the scene.
TEST_F(OfEachKind, AreOfferedNamedAndKeptWhicheverOfTheTwoWroteThem) {
  for (const Written& one : all) {
    // Kinds without a library of their own are passed over. The documents library is opened twice,
    // once wanting a sheet and once wanting knowledge.
    if (!QueltLibrary::Find(one.kind)) continue;
    QueltLibrary::Open(one.kind);
    Look("the library of " + one.kind, &Screen, one.what);
  }
  QueltLibrary::Close();
  (*ToolboxTiles::Wanted)();
  Look("the toolbox", [] {
    Words words;
    for (const ToolBoxBTN& tile : ToolboxTiles::All()) words.insert(tile.name);
    return words;
  });

  for (const bool faults : {true, false}) {
    Look("what isn't finished", [&] {
      Words words;
      for (const QueltSceneCheck::Problem& problem : QueltSceneCheck::Find(faults)) words.insert(problem.name);
      return words;
    });
  }

  // ---- scripts
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    for (const ParameterDefinition& input : block->parameters) {
      const DropdownList* list = DynamicDropdownRegistry::Get(input.dynamicProviderKey);
      // Leaves out lists that are empty of a provider, that have optionsFor set or that are of
      // objects; the rest can be read without any argument.
      if (!list || !list->options || list->optionsFor || list->ofObjects) continue;
      Look(input.dynamicProviderKey, [&] {
        Words words;
        // A list without say shows its values as they are.
        for (const std::string& value : list->options()) words.insert(list->say ? list->say(value, "") : value);
        return words;
      });
    }
  }

  // ---- tasks
  auto give = [&](const Json& done) {
    // Thing 13 has to carry the list of tasks before its component can be handed to the window.
    // Its single task "a" is ended by the condition under test.
    Give("13", QueltObjectives::Kind, {{"tasks", Json::array({{{"id", "a"}, {"done", done}}})}});
    TaskWindow::Open(*SpaceVisit::Element("13").node().Get<QueltObjectives>(), "a");
  };
  const auto kinds = TaskConditions::All();
  // The index is needed later as well: the button of a condition is named by its place, so the
  // third in this order is "Choice2".
  for (size_t lit = 0; lit < kinds.size(); ++lit) {
    const std::string id(kinds[lit]->Id());
    SCOPED_TRACE("a task: " + id);
    give({{"kind", id}});
    Look(id, [&] { return Read(lena.stage.Find("QueltObjectiveTask")); });
    Choose("QueltObjectiveTask");
    // This local function hides the counter of the same name until the end of the round. It reads
    // the condition from the thing each time, so it sees what was really written and not what the
    // window shows.
    const auto chosen = [] {
      const TaskCondition& done = SpaceVisit::Element("13").node().Get<QueltObjectives>()->block().Find("a")->done;
      return TaskConditions::Get(done.kind).Summary(done);
    };
    const std::string before = chosen();
    // Presses the condition that is already set. Were it treated as a change, the document chosen
    // just before would be lost, and the summary would differ.
    lena.stage.Find("Conditions").Find("Choice" + std::to_string(lit))->Get<QueltButton>()->clicked();
    lena.stage.Run(0.5);
    EXPECT_EQ(chosen(), before) << "what is lit is pressed again";
    TaskWindow::Close();
  }

  // ---- whatever a thing can be
  QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("13"); };
  std::vector<std::string> tabs;
  // Tabs are taken from the names of their pages, so new ones are covered without a change here:
  // "zoneContainer" gives "zone", 13 letters less the 9 of the ending.
  for (const Box* page : lena.stage.Find("ObjectPanel").AllBelow<Box>()) {
    constexpr std::string_view End = "Container";
    const std::string& name = page->node().name;
    if (name.ends_with(End)) tabs.push_back(name.substr(0, name.size() - End.size()));
  }
  // Guards the loop below, which would pass without having looked at anything if the pages were
  // named otherwise.
  EXPECT_GT(tabs.size(), 10u);
  // Asked before the tabs are walked, as Choose adds to the same counter there.
  EXPECT_GE(chosen, 5) << "by tasks";
  for (const std::string& tab : tabs) {
    if (QueltBlob::IsInspectorKey(tab)) continue;
    SCOPED_TRACE("a thing: " + tab);
    // An empty block makes the thing of this sort, so that its page has something to show; the
    // null at the end of the round takes it off again.
    Give("13", tab, Json::object());
    QueltInspectorTabs::Open(tab);
    const std::string page = tab + "Container";
    Look(tab, [&] { return Read(lena.stage.Find(page)); });
    Choose(page.c_str());
    Give("13", tab, nullptr);
  }

  // ---- tools
  for (const KeptTool& tool : RoomTools::List(QueltEditRail::Tools().begin(), QueltEditRail::Tools().end())) {
    RoomTools::Press(tool);
    Look("the tool " + tool->id, &Screen);
    // A tool that is no longer lit, or has nothing to close with, is left alone. The library is
    // closed in either case, so that its names aren't read as those of the next tool.
    if (tool->IsLit() && tool->close) tool->close();
    QueltLibrary::Close();
  }

  // ---- what earns points: a rule for each, which is called by its name
  Json rules = Json::array();
  Words named;
  // Takes an event with its targets, checks them like any other place and makes rules from them.
  // Events without targets have nothing to choose and are skipped.
  const auto gather = [&](const std::string& event, const auto& targets) {
    if (!targets) return;
    Look("points for " + event, [&] {
      Words words;
      for (const ScoreEventDef::Choice& one : targets()) words.insert(one.label);
      return words;
    });
    for (const ScoreEventDef::Choice& choice : targets()) {
      for (const Written& one : all) {
        // The insertion happens only once the name has been found, and says whether it is new. The
        // first event that offers "Ada's quizzes" thus gets the rule with id "quizzes"; a later
        // one offering it again adds none, which keeps the ids of the rules distinct.
        if (choice.label.find(one.Hers()) == choice.label.npos || !named.insert(one.Hers()).second) continue;
        rules.push_back({{"id", one.what}, {"when", event}, {"target", choice.id}});
      }
    }
  };
  for (const ScoreEventDef& event : ScoreEvents::All()) gather(event.id, event.targets);
  for (const BadgeCondition& badge : *ScoreEvents::Conditions) gather(badge.when, badge.targets);
  EXPECT_GE(rules.size(), 3u);
  Draft<PlayersSetup> players = QueltPlayers::Edit();
  players->scoring = {{"rules", rules}};
  QueltPlayers::SaveSetup(players);
  // The panel is opened only after the saved setup has come back, as it has to show these rules.
  ASSERT_TRUE(lena.Until([] { return QueltPlayers::Setup().scoring.is_object(); }, 10));
  ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules);
  for (const std::string& name : named)
    EXPECT_TRUE(lena.Until([&] { return Shows("QueltScoreSetupUI", name); }, 10)) << name;
  ScoreSetupPanel::Close();

  // The scene can't lose any of them, neither before nor after it is saved.
  const std::string quiz = std::ranges::find(all, "quizzes", &Written::kind)->mine;
  // Not saved yet, so this asks the app's own way of deleting, with a quiz that is Lena's: being
  // its author isn't enough while the scene names it.
  const Task<bool> erasing = NewDocument::Erase("quiz", Ref<LibraryStore>(QuizLibrary::Library()), quiz);
  ASSERT_TRUE(lena.Until([&] { return erasing.Done(); }));
  EXPECT_FALSE(erasing.Result());
  for (const Written& one : all) EXPECT_TRUE(offered.contains(one.what)) << "nothing offers " << one.what;
  // From here the service can know what the scene names, and the deletions below go directly to
  // it. A refusal arrives there as an exception.
  ASSERT_TRUE(lena.KeepAll());
  for (const Written& one : all)
    EXPECT_THROW(ada.Post("/Library/delete/" + one.kind + "/" + one.hers, Json::object()), std::runtime_error)
        << one.what;
}

// A scene carries what its laboratory needs: names and reactions stay when their author deletes them.
TEST_F(CoMakers, ShareWhatTheLaboratoryNeeds) {
  const auto content = [](const char* id, const char* name) { return Json{{"id", id}, {"name", {{"en", name}}}}; };
  const Json tea = content("sub_tea", "Green tea"), brewing = content("rx_tea", "Brewing");
  const std::string kept = Write("substances", tea), other = Write("reactions", brewing);
  ASSERT_TRUE(lena.Enter());
  // The scene carries whole entries and not references. They go by the id within their content,
  // "sub_tea", while the deletions below use the ids that the library gave.
  Give("12", Quelt::Interactables::LabSceneSettings::Block,
       {{"carry", {{"subs", Json::array({tea})}, {"reactions", Json::array({brewing})}}}});
  ada.Post("/Library/delete/substances/" + kept, Json::object());
  ada.Post("/Library/delete/reactions/" + other, Json::object());
  for (const auto& [id, value, name] :
       {std::tuple("creator.lab_substances", "sub_tea", "Green tea"), {"creator.lab_reactions", "rx_tea", "Brewing"}}) {
    const DropdownList* list = DynamicDropdownRegistry::Get(id);
    // Exactly one: the entry is neither lost with its document nor listed twice.
    EXPECT_TRUE(lena.Until([&] { return std::ranges::count(list->options(), value) == 1; }, 10)) << id;
    EXPECT_EQ(list->say(value, ""), name);
  }
}

// A window that has such a button.
struct WindowWith {
  Stage& stage;
  const char* button;
  // Climbs from the button to the nearest "Card", or to the root if there is none, and looks for a
  // label that equals the words in full. Without the button the answer is false, so it can be
  // polled until the window opens.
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
  // The board in the room shows Ada's sheet, so it is in use here while Lena makes her copy.
  Give("13", DocBoardBlock::Block, {{"doc", "sheet:" + rules}});
  QueltLibrary::Open("documents");
  ASSERT_TRUE(lena.Until([] { return Shows("Cards", "House rules"); }, 10));
  lena.stage.Run(0.5);
  lena.stage.Click(*lena.stage.Find("Cards").children().front()->Child("Document"));
  ASSERT_TRUE(lena.Until(&Quelt::UI::QueltPopup::IsOpen, 10));
  lena.stage.Run(0.5);
  lena.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  // The only sheet written before was Ada's, so the one that now counts as Lena's is the copy.
  EXPECT_TRUE(lena.Until([] { return std::ranges::distance(QueltDocs::Library().Mine()) == 1; }, 10));
  EXPECT_TRUE(lena.Until([&] { return lena.stage.Has("QueltSheetStudio"); }, 10));
}

TEST_F(CoMakers, LeadWhatTheOtherWrote) {
  const std::string quiz = WriteQuiz("Ships of old");
  const std::string talk = Write("dialogues", Record::ToTree(DialogueLibrary::Blank("Harbour talk", "en")));
  ASSERT_TRUE(lena.Enter());
  // The kind serves as the id too, which keeps the two tasks apart.
  const auto task = [](const char* kind, const std::string& target) {
    return Json{{"id", kind}, {"done", {{"kind", kind}, {"target", target}, {"extra", "host"}}}};
  };
  Give("13", QueltObjectives::Kind, {{"tasks", {task("quiz", quiz), task("dialogue", talk)}}});
  PlayNow();
  DialogueStart::Open();
  ASSERT_TRUE(lena.Until([&] { return WindowWith{lena.stage, "dialogues.start.go"}.Says("Harbour talk"); }, 10));
  lena.stage.Run(0.5);
  lena.stage.Click("dialogues.start.go");
  // Compares the id and not the title, so it is Ada's very dialogue that runs. The first half
  // guards against there being none yet.
  ASSERT_TRUE(lena.Until([&] { return QueltDialogues::Current() && QueltDialogues::Current()->Def->id == talk; }, 10));
  // The talk is ended here so that the quiz can have its turn.
  QueltDialogues::Current()->Stop();
  lena.stage.Run(1);  // her next task is told first
  ASSERT_TRUE(lena.Until([&] { return lena.stage.Has("Open"); }, 10)) << "her task";
  lena.stage.Run(0.5);
  lena.stage.Click(lena.stage.Shown("Open"));
  ASSERT_TRUE(lena.Until([&] { return WindowWith{lena.stage, "quiz.launch.go"}.Says("Ships of old"); }, 10));
  lena.stage.Run(0.5);
  lena.stage.Click("quiz.launch.go");
  EXPECT_TRUE(lena.Until([&] { return std::ranges::count(QueltQuizzes::Runs(), quiz, &QuizRunState::quiz) == 1; }, 10));
}

TEST_F(CoMakers, KnowWhoseWorkTheySaveOrDiscard) {
  ASSERT_TRUE(lena.Enter());
  OtherDevice hers(service.address(), lena.scene, "ada");
  ASSERT_EQ(hers.Ask("enter", lena), "there");
  // Ada's change to 11 and Lena's to 12 are both unsaved when the panel opens, so it has two
  // authors to tell apart.
  hers.Ask("write 11 Hello", lena);
  lena.Move("12", {5, 1, 0});
  QueltSceneChangesPanel::Open();
  const auto whose = [](const char* name) { return Shows("QueltSceneChangesPanel", name); };
  EXPECT_TRUE(lena.Until([&] { return whose("ada"); }, 10));
  // Means something only after the wait above: by then the panel has its names, and an empty one
  // can't pass.
  EXPECT_FALSE(whose("lena")) << "that is she herself";
  EXPECT_EQ(hers.Ask("save", lena), "saved");
  // Once Ada has saved, nothing of others is left open at 11 on Lena's side.
  EXPECT_TRUE(lena.Until([] { return RoomBaseline::OthersAt("11").empty(); }, 10));
}

// Each of them has made a list of tasks, and both begin at once.
TEST_F(CoMakers, NoQuizOfOneListLiesOverTheTasksOfTheOther) {
  const std::string quiz = WriteQuiz("Ships of old");
  ASSERT_TRUE(lena.Enter());
  // One list begins with a quiz, the other with a task that waits for a script and opens nothing.
  const Json take{{"id", "take"}, {"done", {{"kind", "quiz"}, {"target", quiz}}}},
      wait{{"id", "wait"}, {"done", {{"kind", "script"}}}};
  Give("13", QueltObjectives::Kind, {{"tasks", Json::array({take})}});
  Give("12", QueltObjectives::Kind, {{"tasks", Json::array({wait})}});
  PlayNow();
  // The wait is used the other way round: the full time has to pass without a quiz coming up.
  EXPECT_FALSE(lena.Until([] { return QueltQuizzes::Playing(); }, 8));
  ASSERT_TRUE(QueltObjectives::Pinned());
  EXPECT_EQ(HostWork::Of(*QueltCreatorNet::Me()).list, QueltObjectives::Pinned()->Id()) << "what she reads herself";
  // Turning to the other list is what makes its quiz reachable; the work told to others has to
  // follow before the button is pressed.
  QueltObjectives::Pin("13");
  EXPECT_TRUE(lena.Until([] { return HostWork::Of(*QueltCreatorNet::Me()).list == "13"; }, 5)) << "to which she turns";
  lena.stage.Run(1);
  lena.stage.Click(lena.stage.Shown("Open"));
  EXPECT_TRUE(lena.Until([] { return QueltQuizzes::Playing(); }, 10));
}

// Whether a window in which one works says that this is saved. Without words: that anything is.
bool IsSavedIn(const std::string& words = {}) {
  // Both texts have to stand in the same shown window, though not in the same label. A canvas
  // without a guard, or whose modal is hidden, doesn't count.
  return std::ranges::any_of(Canvas::Sorted(), [&](const Canvas* canvas) {
    const auto* guard = canvas->node().Get<CreatorModalGuard>();
    if (!guard || !guard->modal || !guard->modal->IsShown()) return false;
    const auto labels = canvas->node().AllBelow<Label>(false);
    const auto says = [&](const std::string& part) {
      return std::ranges::any_of(labels, [&](const Label* label) { return label->text().find(part) != part.npos; });
    };
    return says("Saved") && says(words);
  });
}

// Of a colleague's deed, with a way back.
struct Offer {
  std::string words;
  bool Stands() const { return Toast(); }
  // Call only while Stands() is true, as the toast is looked up again and used without a check.
  void Take() const { Toast()->Press(); }
  Quelt::UI::QueltToastItem* Toast() const {
    for (Node* root : Scenes::Kept().roots()) {
      for (auto* toast : root->AllBelow<Quelt::UI::QueltToastItem>()) {
        // The message has to match in full, and a toast that can't be pressed offers no way back.
        if (toast->message == words && toast->press) return toast;
      }
    }
    return nullptr;
  }
};

// Copies a tree and leaves out, at any depth, the objects with this id. From
// {"tasks":[{"id":"a"},{"id":"b"}]} without "a" stays {"tasks":[{"id":"b"}]}; a list that loses
// its last entry stays as an empty one. The outermost value itself is never left out.
Json Without(const Json& tree, const std::string& id) {
  if (!tree.is_structured()) return tree;
  Json rest = tree.is_array() ? Json::array() : Json::object();
  for (const auto& [key, part] : tree.items()) {
    if (part.is_object() && TextOf(part, "id") == id) continue;
    if (tree.is_array())
      rest.push_back(Without(part, id));
    else
      rest[key] = Without(part, id);
  }
  return rest;
}

// What one has open closes when the other deletes it. One reads who it was, and has it back as it stood there.
TEST_F(CoMakers, NoWindowShowsWhatTheOtherHasDeleted) {
  ASSERT_TRUE(lena.Enter());
  OtherDevice hers(service.address(), lena.scene, "ada");
  ASSERT_EQ(hers.Ask("enter", lena), "there");
  // Returns a function that looks the thing up when called, since it doesn't carry its block yet
  // when the table is built and is deleted in some of the rounds.
  const auto task = [](const char* id) {
    return [id] { TaskWindow::Open(*SpaceVisit::Element("13").node().Get<QueltObjectives>(), id); };
  };
  const auto ofPlayers = [&](const char* button) {
    return [&, button] {
      QueltPlayerSetupPanel::Open();
      lena.stage.Find(button).Below<Button>()->clicked();
    };
  };
  const struct {
    const char *kind, *block, *entry, *name;  // without an entry, all of the thing is deleted
    std::function<void()> open;
  } cases[]{
      {"objectives", R"({"tasks":[{"id":"a","title":"Find it"},{"id":"b"}]})", "a", "Find it", task("a")},
      {"objectives", R"({"tasks":[{"id":"a","steps":[{"id":"s","title":"Look"}]}]})", "s", "Look", task("s")},
      {"presentation", R"({"cards":[{"id":"c","title":"Welcome"}]})", "c", "Welcome", [] { CardWindow::Open("c"); }},
      {"presentation", R"({"lines":[{"id":"l","text":"Hello"}]})", "l", "Hello", [] { LineWindow::Open("l"); }},
      {"players", R"({"roles":[{"id":"r","name":"Nightwatch"}]})", "r", "Nightwatch", ofPlayers("Role_r")},
      {"players", R"({"roles":[{"id":"r"}],"teams":[{"id":"t","name":"Reds"}]})", "t", "Reds", ofPlayers("Team_t")},
      {"zone", "{}", "", "", [] { ZoneWindows::Open(*SpaceVisit::Element("13").node().Get<QueltZone>(), "message"); }},
      {"cutscene", "{}", "", "", [] { CutsceneEditor::Open(*SpaceVisit::Element("13").node().Get<QueltCutscene>()); }},
      {"a panel", "{}", "", "",
       [] {
         QueltEditPresenter::Ensure().Session().Select(SpaceVisit::Element("13").node().Get<QueltEditTarget>(), 0);
       }},
  };
  for (const auto& [kind, block, entry, name, open] : cases) {
    SCOPED_TRACE(std::string(kind) + " " + entry);
    Give("13", kind, *ReadJson(block));
    // Taken while the thing is whole: it is the base of Ada's change as well as what has to be
    // there again afterwards.
    const std::string before = SpaceVisit::Element("13").CurrentProps();
    // The first character of the entry; for an empty text that is the closing zero, hence false.
    const bool isPart = *entry;
    // The name of the thing has to be read now, as there is none to ask once it is deleted.
    const Offer offer{"ada has deleted “" + (isPart ? name : NameOf(SpaceVisit::Element("13"))) + "”."};
    open();
    // The panel is exempt, as selecting a thing isn't expected to bring up a window that says it
    // is saved.
    ASSERT_TRUE(kind == std::string_view("a panel") || lena.Until([&] { return IsSavedIn(name); }, 20));
    // A part is deleted by sending the blocks without it. For the step "s" the task "a" stays,
    // with an empty list of steps.
    hers.Ask(isPart ? "blocks 13 " + WriteJson(Without(*ReadJson(before), entry)) : "delete 13", lena);
    ASSERT_TRUE(lena.Until([&] { return offer.Stands(); }, 20));
    EXPECT_TRUE(lena.Until([&] { return !IsSavedIn(name); }, 5));
    offer.Take();
    // Matters where the whole thing was deleted: its properties can't be read until it is back.
    ASSERT_TRUE(lena.Until([] { return RuntimeMadeObject::WithId("13"); }, 20));
    // Compared as trees, so the way the text is written makes no difference.
    EXPECT_TRUE(lena.Until([&] { return *ReadJson(SpaceVisit::Element("13").CurrentProps()) == *ReadJson(before); }, 5))
        << SpaceVisit::Element("13").CurrentProps();
    // The roles and teams were opened from this panel, which would otherwise remain for the next
    // round.
    QueltPlayerSetupPanel::Close();
    Give("13", kind, nullptr);
  }
}

TEST_F(CoMakers, NeedNotSayWhenOneCanReadWhatTheOtherHasTakenAway) {
  const std::string base = Write("documents", {{"kind", DocDef::Knowledge}, {"title", {{"en", "House rules"}}}});
  ASSERT_TRUE(lena.Enter());
  OtherDevice hers(service.address(), lena.scene, "ada");
  ASSERT_EQ(hers.Ask("enter", lena), "there");
  Give("13", SceneDocsBlock::Block, {{"kbs", {base}}});
  ASSERT_TRUE(lena.Until([&] { return bool(QueltDocs::Library().FindHere(base)); }, 20));
  QueltDocsPanel::OpenReveal(base);
  ASSERT_TRUE(lena.Until([] { return IsSavedIn(); }, 10));
  Json props = *ReadJson(SpaceVisit::Element("13").CurrentProps());
  // Only the scene's reference goes; the document stays in Ada's library, and the other blocks of
  // the thing are sent back unchanged.
  props[SceneDocsBlock::Block]["kbs"] = Json::array();
  hers.Ask("blocks 13 " + WriteJson(props), lena);
  const Offer offer{"ada has deleted “House rules”."};
  ASSERT_TRUE(lena.Until([&] { return offer.Stands(); }, 20));
  EXPECT_FALSE(IsSavedIn());
  offer.Take();
  // Exactly one: taking the offer puts the reference back and doesn't add a second.
  EXPECT_TRUE(lena.Until([&] { return std::ranges::count(QueltDocs::SceneKnowledge(), base) == 1; }, 5));
}

TEST_F(OfEachKind, CloseWhenTheyWereDeletedElsewhere) {
  ASSERT_TRUE(lena.Enter());
  OtherDevice hers(service.address(), lena.scene, "ada");
  ASSERT_EQ(hers.Ask("enter", lena), "there");
  std::string studios;
  for (const Written& one : all) {
    SCOPED_TRACE(one.what);
    if (!QueltLibrary::Find(one.kind)) continue;
    QueltLibrary::Open(one.kind);
    // Finds the label with Lena's document in a window with a guard, or null. It is asked again
    // for each use, as the library is closed and opened in between.
    const auto card = [&]() -> Node* {
      for (const Canvas* canvas : Canvas::Sorted()) {
        for (const Label* label : canvas->node().AllBelow<Label>(false)) {
          if (canvas->node().Get<CreatorModalGuard>() && label->text().find(one.Mine()) != std::string::npos)
            return &label->node();
        }
      }
      return nullptr;
    };
    // A kind whose card doesn't appear, or whose press below opens no window that says it is
    // saved, is skipped; the count at the end keeps this from hiding too many.
    if (!lena.Until(card, 5)) continue;
    lena.stage.Run(0.5);
    lena.stage.Click(*card());
    if (!lena.Until([&] { return IsSavedIn(one.Mine()); }, 5)) continue;
    studios += one.kind + " ";
    if (one.kind == "dialogues") lena.stage.Click("Clue");  // its window lies over the studio, and says "Saved" as well
    // Goes around the app, which therefore learns of the deletion only from the message that Ada's
    // device sends next. That is also why the toast names Ada.
    me.Post("/Library/delete/" + one.kind + "/" + one.mine, Json::object());
    const bool isOlder = one.kind == "characters" || one.kind == "items";  // these are announced as one
    // The flag counts as one letter to cut: "characters" is announced as "character.changed",
    // while "quizzes" stays whole.
    hers.Ask("tell " + one.kind.substr(0, one.kind.size() - isOlder) + ".changed " + one.mine, lena);
    const Offer offer{"ada has deleted “" + one.Mine() + "”."};
    ASSERT_TRUE(lena.Until([&] { return offer.Stands(); }, 20));
    EXPECT_TRUE(lena.Until([] { return !IsSavedIn(); }, 5));
    offer.Take();
    QueltLibrary::Open(one.kind);
    EXPECT_TRUE(lena.Until(card, 10)) << "it is back";
  }
  // One blank was added per studio that opened, so the blanks count them.
  EXPECT_GE(std::ranges::count(studios, ' '), 4) << studios;
}

}  // namespace
