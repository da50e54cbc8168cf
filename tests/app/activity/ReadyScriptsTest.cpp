// Ready-made scripts: what they write is what the blocks of this program read.
#include "app/Start.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/gates/QueltGates.h"
#include "app/activity/ideas/QueltReadyScripts.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/blocks/language/BlockCatalog.h"
#include "base/Text.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/engine/PressDigits.h"

using namespace Quelt::Creator;
using Ready = QueltReadyScripts;

namespace {

// Tries the ready-made scripts in two ways: first their blocks are built from answers and compared
// with the block catalog, then four scripts are played in a furnished room. Both ways take the
// same path: Start gives a first set of answers, the slots are filled in, and build turns the
// answers into root blocks. In the room, Open has to come before Play, because Play answers with
// whatever the room offers. The tests then press controls or complete tasks and wait for the gate,
// score or results to follow.
struct ReadyScripts : testing::Test {
  Stage stage{StartQuelt};
  static const Ready::Script& Of(std::string_view id) {
    return *std::ranges::find(Ready::All(), id, &Ready::Script::id);
  }
  // A slot takes the choice if it is in its own list, and otherwise keeps what Start gave it.
  // Whatever is still empty gets "17", so free inputs and picks count as answered without a room
  // to pick from.
  static Ready::Chosen Answers(const Ready::Script& script, const std::string& choice) {
    Ready::Chosen chosen = Ready::Start(script);
    for (const Ready::Slot& slot : script.slots) {
      if (std::ranges::count(slot.choices, choice)) chosen[slot.key] = choice;
      if (chosen[slot.key].empty()) chosen[slot.key] = "17";
    }
    return chosen;
  }
  // Checks a block, then the statements in its branches by recursion. An ASSERT leaves just the
  // current call, so an unknown block ends its own check while its siblings are still visited.
  static void Fits(const UnifiedBlock& block) {
    const BlockDefinition* known = BlockCatalog::Find(block.Type);
    ASSERT_TRUE(known) << block.Type;
    // Goes from the given arguments to the known parameters, so an input that the script leaves
    // out is not reported here.
    for (const auto& [name, value] : *block.Arguments) {
      const auto asked = std::ranges::find_if(known->parameters, [&](const ParameterDefinition& parameter) {
        return ::Text::EqualIgnoringCase(parameter.paramName, name);
      });
      ASSERT_NE(asked, known->parameters.end()) << block.Type << " has no input " << name;
      // Static dropdowns have a fixed list to compare with. Values of other input types pass with
      // a known name alone.
      if (asked->type == ParameterType::StaticDropdown)
        EXPECT_TRUE(std::ranges::count(asked->staticOptions, value.literal.get<std::string>()))
            << block.Type << ": " << name << " = " << value.literal;
    }
    for (const UnifiedBranch& branch : block.Body) {
      for (const UnifiedBlock& inner : branch.Statements) Fits(inner);
    }
  }
};

TEST_F(ReadyScripts, FillTheInputsThatTheirBlocksHave) {
  const auto offered = Ready::Offered();
  EXPECT_GE(offered.size(), 6u);
  for (const Ready::Script* script : offered) {
    // The empty choice makes the first run, with the answers from Start. After it comes one run
    // for each choice, not for each combination: slots with 3 and 4 choices give 1 + 3 + 4 = 8
    // builds, not 12.
    std::vector<std::string> choices{""};
    for (const Ready::Slot& slot : script->slots) {
      for (const std::string& choice : Ready::ChoicesOf(*script, slot)) choices.push_back(choice);
    }
    for (const std::string& choice : choices) {
      SCOPED_TRACE(script->id + " " + choice);
      const Ready::Chosen chosen = Answers(*script, choice);
      EXPECT_FALSE(Ready::Waiting(*script, chosen));
      for (const UnifiedBlock& root : script->build(chosen)) Fits(root);
    }
  }
}

TEST_F(ReadyScripts, ReadNumbersAsPeopleTypeThem) {
  const Ready::Script& spin = Of("spin");
  // A decimal comma is read as a point, -3 is raised to 0.1, and a word gives 4. A move splits its
  // time over two steps, so 4 becomes 2 and 2, and 0 becomes 0.1 and then 0.05 each. An empty
  // distance counts as 1.
  const struct {
    const char *how, *seconds, *distance;
    size_t steps;
    float lasts, up;
  } cases[]{{"spin", "2,5", "1", 1, 2.5f, 0},
            {"spin", "-3", "1", 1, 0.1f, 0},
            {"spin", "what", "1", 1, 4, 0},
            {"move", "4", "2", 2, 2, 2},
            {"move", "0", "", 2, 0.05f, 1}};
  for (const auto& [how, seconds, distance, steps, lasts, up] : cases) {
    SCOPED_TRACE(std::string(how) + " " + seconds);
    const Ready::Blocks roots =
        spin.build({{"object", "7"}, {"how", how}, {"seconds", seconds}, {"distance", distance}});
    // The steps lie two levels down: the root's first branch holds one outer block, and that
    // block's first branch holds the steps. With at(), a missing level throws instead of reading
    // past the end.
    const auto& done = roots.at(0).Body.at(0).Statements.at(0).Body.at(0).Statements;
    ASSERT_EQ(done.size(), steps);
    EXPECT_FLOAT_EQ(done[0].Find("dur")->literal.get<float>(), lasts);
    // Two steps go up and back down by the same distance, so the object ends where it began.
    if (steps == 2) {
      EXPECT_FLOAT_EQ(done[0].Find("y")->literal.get<float>(), up);
      EXPECT_FLOAT_EQ(done[1].Find("y")->literal.get<float>(), -up);
    }
  }
}

TEST_F(ReadyScripts, AskOnlyWhatTheAnswersCallFor) {
  const Ready::Script& info = Of("clickInfo");
  Ready::Chosen chosen = Ready::Start(info);
  EXPECT_EQ(Ready::Waiting(info, chosen)->key, "object");
  chosen["object"] = "7";
  EXPECT_FALSE(Ready::Waiting(info, chosen));
  // The answer to "show" decides which later slots count: with "doc" the document is asked for and
  // the text slot is no longer shown.
  chosen["show"] = "doc";
  EXPECT_EQ(Ready::Waiting(info, chosen)->key, "doc");
  EXPECT_FALSE(Ready::Shown(info, *info.Find("text"), chosen));
  const std::string sixty(60, 'a');
  // Sixty letters are cut to 46 and three dots, 49 in all. The 48 letters of the next case stay
  // whole, so a text is not cut for the sake of a letter or two.
  EXPECT_EQ(Ready::WordsOf(*info.Find("text"), sixty, {}), std::string(46, 'a') + "...");
  EXPECT_EQ(Ready::WordsOf(*info.Find("text"), sixty.substr(12), {}), sixty.substr(12));
}

// ---- in a room, answered with the first thing that each question offers

struct ReadyScriptsPlay : ElementsTest {
  TestPage page;

  void Open() {
    TP level = Level();
    level.Textes[0].properties = R"({"objectives":{"tasks":[{"id":"a"},{"id":"b"}]},
      "players":{"scoring":{"scores":[{"id":"points"}],"rules":[{"when":"hunt.done"}]}}})";
    level.Documents[0].properties = R"({"control":{"kind":"button"}})";
    TPTexte words = level.Textes[0];
    // The copy needs a number of its own, under which QueltGates finds the gate.
    words.randomNumber = words.Id = "31";
    words.properties = R"({"gate":{"kind":"barrier"}})";
    level.Textes.push_back(words);
    TPDocument picture = level.Documents[0];
    picture.randomNumber = "15";
    picture.properties =
        R"({"control":{"kind":"keypad","keypad":{"length":3,"hash":")" + KeypadRules::Fingerprint("458") + "\"}}}";
    level.Documents.push_back(picture);
    Enter();
    Furnish(level);
    // Both controls, the button and the keypad, must be present before Play asks for options.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltControl::Present().size() == 2; }));
    stage.Run(0.5);
    CatchUp();
  }
  void Play(std::string_view id) {
    const Ready::Script& script = *std::ranges::find(Ready::All(), id, &Ready::Script::id);
    Ready::Chosen chosen = Ready::Start(script);
    for (const Ready::Slot& slot : script.slots) {
      if (!slot.IsPick()) continue;
      // Options are asked for with the answers given so far, so slots are filled in their order.
      // Slots that are no picks keep their answer from Start.
      const auto options = Ready::OptionsOf(slot, chosen);
      ASSERT_FALSE(options.empty()) << id << " " << slot.key;
      chosen[slot.key] = options[0].id;
    }
    page.Run(script.build(chosen));
    stage.Run(0.2);
  }
  bool Opens() {
    return Until([] { return QueltGates::Get("31").IsOpenFor(); });
  }
};

TEST_F(ReadyScriptsPlay, DoorsOpenByButtonAndByCode) {
  Open();
  Play("buttonDoor");
  // Running the script must not open the gate by itself, or the press below would prove nothing.
  EXPECT_FALSE(QueltGates::Get("31").IsOpenFor());
  QueltControl::Get("13")->Pressed();
  EXPECT_TRUE(Opens());
  QueltGates::Get("31").Close();
  // The gate has to be shut again before the second script, or its opening by code could not be
  // told from the first.
  ASSERT_TRUE(Until([] { return !QueltGates::Get("31").IsOpenFor(); }));
  Play("codeDoor");
  QueltControl::Get("15")->Pressed();
  CatchUp();
  stage.Run(0.3);
  PressDigits(stage, "123");
  stage.Press(Key::Enter);
  CatchUp();
  // Gives a wrong code time to take effect, so that the gate is not found closed merely because it
  // was looked at too early.
  stage.Run(0.5);
  EXPECT_FALSE(QueltGates::Get("31").IsOpenFor());
  PressDigits(stage, "458");
  stage.Press(Key::Enter);
  EXPECT_TRUE(Opens());
}

TEST_F(ReadyScriptsPlay, ATaskEarnsPointsAndAListShowsTheResults) {
  Open();
  Play("taskPoints");
  QueltObjectives& list = *QueltObjectives::Present()[0];
  list.Complete("a");
  EXPECT_TRUE(Until([] { return QueltScore::Get("points") == 10; }));
  Play("listResults");
  EXPECT_FALSE(ScoreResults::IsOpen());
  // With "a" done earlier and the results still closed, it is the second and last task that opens
  // them.
  list.Complete("b");
  EXPECT_TRUE(Until([] { return ScoreResults::IsOpen(); }));
}

}  // namespace
