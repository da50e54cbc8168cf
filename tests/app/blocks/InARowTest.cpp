// Each block finds done what the one above it did, also where another device decides.
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/ChosenBlocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"
#include "tests/support/app/Talks.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

constexpr const char *Me = "User who triggered event", *All = "All users connected", *Bell = "12";

// Gives the space whatever the blocks below name by id: roles, teams, scores and the rest on the
// first text, a gate as "21" and tasks as "22". The added elements are copies of the first text
// with their own id and properties.
TP Level() {
  TP level = ElementsTest::Level();
  const auto add = [&](const char* id, const char* properties) {
    TPTexte words = level.Textes[0];
    words.randomNumber = id;
    words.properties = properties;
    level.Textes.push_back(words);
  };
  // Scores differ in who shares them: "mine" has no scope given, the others belong to a team or to
  // the room.
  level.Textes[0].properties = R"({"players":{"roles":[{"id":"cook"}],"teams":[{"id":"red"}],
      "assign":{"teams":"host","roles":"host"},"scoring":{"badges":[{"id":"star"}],"skills":[{"id":"care"}],
      "scores":[{"id":"mine"},{"id":"team","scope":"team"},{"id":"room","scope":"room"}]}}})";
  add("21", R"({"gate":{"kind":"barrier","admins":"same"}})");
  // A task is named by its element and its own id, so the first one is "22/ring" in the blocks.
  add("22", R"({"objectives":{"scope":"room","tasks":[{"id":"ring"},{"id":"wait"}]}})");
  return level;
}

// A click on the bell sets off one script for each row: it does something, asks at once whether
// that is so, and counts up if it is. As the other device decides, a script that didn't wait for
// its answer would still see the old state.
TEST(BlocksInARow, FindWhatTheDecidingDeviceHasJustDone) {
  // Turns a number into a condition: true from 1 up, which is what each of these rows adds to a
  // score or skill that starts at nothing.
  const auto value = [](const char* reporter, const char* of) {
    return Block("operators_at_least", {{"left", Block(reporter, {{"target", of}})}, {"right", 1}});
  };
  const auto truth = [](const char* reporter, const char* of) { return Block(reporter, {{"target", of}}); };
  const auto add = [](const char* score) { return Block("score_add", {{"n", 1}, {"score", score}, {"audience", Me}}); };
  const struct {
    const char* what;
    UnifiedBlock does, knows;
  } rows[]{
      {"points", add("mine"), value("reporter_score_mine", "mine")},
      {"points of all", add("room"), value("reporter_score_room", "room")},
      {"skill", Block("score_skill", {{"n", 1}, {"max", 1}, {"skill", "care"}, {"audience", Me}}),
       value("reporter_score_skill", "care")},
      {"badge", Block("score_badge", {{"badge", "star"}, {"audience", Me}}), truth("reporter_score_has_badge", "star")},
      {"role", Block("players_give_role", {{"role", "cook"}, {"audience", Me}}), truth("reporter_i_have_role", "cook")},
      {"team", Block("players_set_team", {{"team", "red"}, {"audience", Me}}), truth("reporter_i_am_in_team", "red")},
      {"gate", Block("zones_open_gate", {{"gate", "21"}, {"audience", Me}}), truth("reporter_gate_open_for_me", "21")},
      {"task", Block("objectives_complete", {{"action", "Complete"}, {"task", "22/ring"}, {"audience", All}}),
       truth("reporter_task_is_done", "22/ring")},
  };
  std::vector<std::string> counts{"clicks"};
  Blocks scripts;
  const auto clicked = [](Blocks below) {
    return Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", Bell}}, std::move(below));
  };
  // "clicks" goes up last, after the condition was asked, so its count tells how many scripts are
  // through, whether or not they found what they looked for.
  for (const auto& [what, does, knows] : rows) {
    counts.emplace_back(what);
    scripts.push_back(
        clicked({does, Block("control_if", {{"condition", knows}}, {{CountUp(what)}}), CountUp("clicks")}));
  }
  OwnSpace space(Level());
  space.service.AddPerson("noa");
  // The scripts are kept in the space before anybody enters, so they come with it to both devices.
  ASSERT_TRUE(SpaceScripts::Keep(space, counts, std::move(scripts)));
  OtherDevice noa(space.service.address(), space.scene, "noa");  // she comes first, so her device decides
  ASSERT_EQ(noa.Ask("enter", space), "there");
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  // Looked up afresh each time, because the element and its listener may not be there yet.
  const auto bell = [] { return SpaceVisit::Element(Bell).node().Get<WorldPointerListener>(); };
  ASSERT_TRUE(space.Until([&] { return bell() && bell()->HasClick(); }));
  // If this device decided, the rows would pass without an answer from elsewhere and prove nothing
  // about waiting.
  ASSERT_FALSE(Net::Decides());
  bell()->Clicked();
  ASSERT_TRUE(space.Until([&] { return SpaceScripts::Count("clicks") == static_cast<int>(std::size(rows)); }, 10));
  // Exactly 1: with 0 the script asked too early, and with more it ran more than once.
  for (const auto& row : rows) EXPECT_EQ(SpaceScripts::Count(row.what), 1) << row.what;
}

// What the room is told of a thing happens here, too, once the room tells it.
TEST(BlocksInARow, FindThingsAsTheyWereJustLeft) {
  constexpr const char *Globe = "10000158", *Lamp = "10000166", *Words = "10000159";
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  const auto put = [Lamp](float x) {
    return Block("action_transform_set_position", {{"target", Lamp}, {"x", x}, {"y", 1}, {"z", 0}});
  };
  UnifiedPageDocument like;
  like.PageId = like.PageName = "In a row";
  like.Variables = {{"seen", "int", "0"}, {"done", "int", "0"}};
  // The globe hangs on the lamp only while the lamp goes from 0 to 2, so it moves by 2. Were the
  // parent set late, it would miss that step; were it taken off late, it would also follow the
  // lamp on to 5. The hidden words must count as hidden in the very next block, which keeps "seen"
  // at 0.
  like.Roots = {AtStart(
      {put(0), Block("action_transform_set_parent", {{"target", Globe}, {"parent", Lamp}}), put(2),
       Block("action_transform_unparent", {{"target", Globe}}), put(5),
       Block("appearance_set_visibility", {{"action", "Hide"}, {"target", Words}, {"audience", All}}),
       Block("control_if", {{"condition", Block("reporter_is_visible", {{"target", Words}})}}, {{CountUp("seen")}}),
       CountUp("done")})};
  const auto at = [](const char* id) { return RuntimeMadeObject::WithId(id)->node().position().x; };
  // Has to be read before the page is added, since the page's start script moves the globe.
  const float before = at(Globe);
  const Ref<PageData> page = Quelt::Creator::QueltFlowWriter::AddPage(like, true);
  ASSERT_TRUE(page);
  const auto count = [&](const char* key) { return page->VariablesManager->GetVariableByKey(key)->Int(); };
  // "done" is the last block of the script, so the positions are final when it turns 1.
  ASSERT_TRUE(mila.Until([&] { return count("done") == 1; }));
  EXPECT_NEAR(at(Globe), before + 2, 0.01f) << "it went along once";
  EXPECT_NEAR(at(Lamp), 5, 0.01f);
  EXPECT_EQ(count("seen"), 0);
  mila.GoHome();
}

// One of each thing that blocks can name, in the library and in the scene.
void Furnish(OwnSpace& space) {
  // Waits for a library to finish and hands back the new document's id. It takes the task as auto
  // because each library returns a type of its own.
  const auto made = [&](auto task) {
    Expect(space.Until([&] { return task.Done(); }) && task.Result().document, "It isn't made");
    return task.Result().document->id;
  };
  CharacterDef ada;
  ada.name = LocText("Ada");
  ada.behaviour.idle.wander.on = false;
  ada.phrases.emplace_back().variants.emplace_back().text = LocText("Hello");
  ada.phrases[0].id = "hello";
  ItemDef shell;
  shell.name.Set("en", "Shell");
  // The id is kept because the element placed in the scene further down refers to the item by it.
  const std::string item = made(QueltItems::Library().Create(shell));
  QuizDef quiz = QuizLibrary::Blank("Bells", QuizDef::Graded, "en");
  quiz.items[0].text.Set("en", "Which one?");
  QuestionTypes::SetWords(quiz.items[0].data, "choices",
                          {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
  made(QueltQuizzes::Create(std::move(quiz)));
  made(QueltDialogues::Library().Create(Talk("").Line("hi", "Hello!", "end").End("end", "done").def));
  DocDef sheet;
  sheet.title = LocText("Rules");
  sheet.blocks.emplace_back().id = "b1";
  sheet.blocks[0].text = LocText("Never feed the keeper.");
  const std::string rules = DocRef::OfSheet(made(QueltDocs::Library().Create(sheet)));

  TP level = Level();
  // Adds a copy of the first text under a new id and returns that id, so that a later element can
  // name it, as the hunt does with the fruit.
  const auto add = [&](const std::string& properties) {
    TPTexte& words = level.Textes.emplace_back(level.Textes[0]);
    // Counted after adding: as the fifth text an element gets the id 35. These ids have to stay
    // below those of the lab things, which are counted from 60 in the same way.
    words.randomNumber = std::to_string(30 + level.Textes.size());
    words.properties = properties;
    // Moves each element one further along, so that they don't stand in the same spot.
    words.PositionX = std::to_string(level.Textes.size());
    return *words.randomNumber;
  };
  add(R"({"character":{"libraryId":")" + made(QueltCharacters::Library().Create(ada)) + "\"}}");
  const std::string fruit = add(R"({"item":{"type":")" + item + "\"}}");
  for (
      const char* properties :
      {R"({"point":{"name":"There"}})", R"({"path":{"stops":[{"pos":[0,0,0]},{"pos":[2,0,0]}]}})",
       R"({"zone":{"name":"Hall"}})", R"({"dropSpot":{"name":"Shelf"}})",
       R"({"screen":{"content":{"lines":[{"text":"Welcome"}]}}})",
       R"({"control":{"kind":"selector","states":[{"name":"Off"},{"name":"On"}]}})",
       R"({"control":{"kind":"dial","dial":{"from":1,"to":10}}})",
       R"({"info":{"title":{"en":"A letter"},"text":{"en":"Read me"},"clue":{"id":"letter","title":{"en":"Letter"}}}})",
       R"({"inspect":{}})", R"({"cutscene":{"name":"Morning","length":12,"shots":[{"id":"a"}]}})",
       R"({"present":{"cards":[{"id":"hello","title":{"en":"Hello"}}],"lines":[{"id":"hello","text":{"en":"Hello"}}],
            "tracks":[{"id":"song","name":"Song"}]}})",
       R"({"keyframes":{"animations":[{"animationName":"Turn"}]}})", R"({"seat":{}})"})
    add(properties);
  add(R"({"docboard":{"doc":")" + rules + "\"}}");
  // Must come after the fruit was added, whose id it looks for.
  add(R"({"hunt":{"name":"Eggs","find":[{"placed":")" + fruit + "\"}]}}");
  // A thing without settings of its own gets an empty object. There are two beakers, one with 100
  // ml of water and one with nothing, so that a block can name two different ones.
  const struct {
    const char *kind, *prefab, *more = "{}";
  } lab[]{{"laser", "Interactables/Physics/Optics/Laser"},
          {"mirror", "Interactables/Physics/Optics/FlatMirror", R"({"move":"rotate"})"},
          {"target", "Interactables/Physics/Optics/BeamTarget"},
          {"heater", "Interactables/Chemistry/Heat/Heater"},
          {"beaker", "Interactables/Chemistry/Glassware/Beaker", R"({"start":"water","startMl":100})"},
          {"beaker", "Interactables/Chemistry/Glassware/Beaker"},
          {"stopwatch", "Interactables/Measurement/Time/Stopwatch"},
          {"station", "Interactables/General/Stations/StationArea"},
          {"counter", "CounterVariable"},
          {"dice", "Dice"},
          {"whiteboard", "Object 2"}};
  for (const auto& [kind, prefab, more] : lab) {
    TPDocument& thing = level.Documents.emplace_back(level.Documents[0]);
    thing.randomNumber = std::to_string(60 + level.Documents.size());
    thing.Titre = kind;
    thing.Description = prefab;
    thing.Type = "UnityObject";
    // For the laser this makes {"lab":{"kind":"laser","p":{}}}; the mirror has {"move":"rotate"}
    // in place of the empty object.
    thing.properties = std::string(R"({"lab":{"kind":")") + kind + R"(","p":)" + more + "}}";
  }
  space.Save(level);
}

// Every block that does something, and then all that tell something, before and after a moment.
struct EveryBlockInARow : testing::TestWithParam<bool> {
  static std::string Name(const testing::TestParamInfo<bool>& one) { return one.param ? "Deciding" : "Asking"; }
};
// Runs the test twice, once where this device decides and once where it has to ask another.
INSTANTIATE_TEST_SUITE_P(Devices, EveryBlockInARow, testing::Bool(), &EveryBlockInARow::Name);

// Runs the commands one after the other and reads all values right after each, then again a moment
// later. A value that differs between the two readings was still on its way when the script went
// on.
TEST_P(EveryBlockInARow, LeavesNothingForLater) {
  OwnSpace space(Level());
  Furnish(space);
  // Declared outside the branch so that the other device stays in the space, and goes on deciding,
  // until the test ends.
  std::optional<OtherDevice> noa;
  if (!GetParam()) {
    space.service.AddPerson("noa");
    noa.emplace(space.service.address(), space.scene, "noa");
    ASSERT_EQ(noa->Ask("enter", space), "there");
  }
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  ASSERT_TRUE(space.Until([] { return PhotonCobblenewSync::Instance && PhotonCobblenewSync::Instance->IsInStep(); }));
  ASSERT_EQ(Net::Decides(), GetParam());
  space.stage.Run(1);  // its documents come

  TestPage page;
  const Blocks values = ChosenBlocks::Values();
  // A value that points at nothing would read the same both times and pass without having been
  // tested.
  for (const UnifiedBlock& value : values)
    EXPECT_TRUE(!value.Find("target") || !AsText(value.Find("target")->literal).value_or("").empty())
        << value.Type << " has nothing to tell of";
  Blocks atOnce, later;
  for (const UnifiedBlock& value : values) {
    // Each value gets two variables, such as "at once reporter_lab_plate" and "later
    // reporter_lab_plate", and each of the two rows of blocks fills one of them.
    for (auto [row, when] : {std::pair(&atOnce, "at once "), std::pair(&later, "later ")}) {
      page.Add(when + value.Type);
      row->push_back(Block("variables_set_variable", {{"variable", when + value.Type}, {"value", value}}));
    }
  }
  const auto read = [&](const char* when, const UnifiedBlock& value) {
    return page.context->PageVariables->GetVariableByKey(when + value.Type)->Float();
  };
  std::map<std::string, float> before;
  int count = 0, changes = 0;
  for (const UnifiedBlock& block : ChosenBlocks::Commands()) {
    SCOPED_TRACE(block.Type);
    // The command comes first, then all first readings, a tenth of a second, and all second
    // readings. They form one script, so nothing but the engine's own waiting lies between the
    // command and the first reading.
    Blocks row{block};
    row.insert(row.end(), atOnce.begin(), atOnce.end());
    row.push_back(Block("control_wait_seconds", {{"seconds", 0.1}}));
    row.insert(row.end(), later.begin(), later.end());
    // The script is set off in the name of this person, so that blocks for the user who triggered
    // the event have somebody to act on. The task is kept to see when the last reading is done.
    const Task<> all = page.SetOff(std::move(row), Net::Me()->actor);
    ASSERT_TRUE(space.Until([&] { return all.Done(); }, 5));
    ++count;
    for (const UnifiedBlock& value : values) {
      // What counts seconds or metres goes on meanwhile; a hot plate and a way are faster.
      const bool isFast = value.Type == "reporter_lab_plate" || value.Type == "reporter_path_progress";
      // The margin is below 1, so a single point, or a truth that turns from 0 to 1 too late,
      // fails, while a value that runs on with time may move a little.
      EXPECT_NEAR(read("at once ", value), read("later ", value), isFast ? 30 : 0.9f) << value.Type;
      // Stores the new reading and compares it with the one after the previous command. A value
      // not read before counts as 0.
      changes += std::exchange(before[value.Type], read("later ", value)) != read("later ", value);
    }
  }
  // Without these bounds the test would also pass with an empty list of commands, or with commands
  // that had no effect on what is read.
  EXPECT_GT(count, 100);
  EXPECT_GT(changes, 30);
}

}  // namespace
