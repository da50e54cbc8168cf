// Scripts for the laboratory: they find its things, change them for everybody, and hear what happens.
#include "app/activity/seats/QueltSitting.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/workspace/canvas/BlockView.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/devices/LabCounter.h"
#include "app/lab/devices/LabDice.h"
#include "app/lab/glass/LabContainer.h"
#include "tests/app/lab/LabDevicesTest.h"
#include "tests/support/app/Blocks.h"

using namespace Quelt::Interactables;

namespace {

TEST(LabFlowBlocks, SettingsAreReadAsPeopleTypeThem) {
  const ParamDef number{.key = "target", .type = ParamType::Number, .def = 100, .min = 20, .max = 300},
      flag{.key = "on", .type = ParamType::Bool, .def = false}, choice{.key = "colour", .type = ParamType::Choice};
  // A comma counts as a decimal point and blanks around the text are dropped, so " 22,5 " gives
  // 22.5. "999" is cut to the maximum of 300, and "hot", which is no number, gives the default of
  // 100. Without a parameter the text comes back as it was typed.
  const struct {
    const ParamDef* parameter;
    const char* typed;
    Json read;
  } cases[]{{&number, "150", 150.0f}, {&number, " 22,5 ", 22.5f}, {&number, "999", 300.0f},
            {&number, "hot", 100},    {&flag, " Oui ", true},     {&flag, "no", false},
            {&flag, "", false},       {&choice, " blue", "blue"}, {nullptr, "5", "5"}};
  for (const auto& [parameter, typed, read] : cases) EXPECT_EQ(LabFlowBlocks::Parse(parameter, typed), read) << typed;
}

// Value finds a reporter by its name and calls it at once in the context of the page, so the name
// must be one that is registered. The target is the id of a thing, for some reporters with "|" and
// a substance behind it.
struct LabBlocksTest : LabDevicesTest {
  TestPage page;
  float Value(const char* reporter, const std::string& target) {
    return ValueReporters::Find(reporter)(page.context.Get(), target);
  }
};

TEST_F(LabBlocksTest, EachListOffersItsThingsByName) {
  Open();
  // Two counters with the same real name are needed here: the list tells the second one apart by
  // adding " 2".
  const std::string first = Put("CounterVariable").objectApiID, second = Put("CounterVariable").objectApiID,
                    die = Put("Dice").objectApiID;
  const DropdownList& counters = *DynamicDropdownRegistry::Get("creator.lab_counters");
  EXPECT_EQ(counters.options(), (DropdownList::Options{first, second}));
  EXPECT_EQ(counters.say(second, ""), LabObject::Find(second)->RealName() + " 2");
  EXPECT_EQ(DynamicDropdownRegistry::Get("creator.lab_dice")->say(die, ""), LabObject::Find(die)->RealName());
  // No thing has the id 99. A block may still hold such an id, so the list must have words for it
  // instead of failing.
  EXPECT_EQ(counters.say("99", ""), "something deleted");
  EXPECT_EQ(DynamicDropdownRegistry::Get("creator.lab_stations_any")->options(), DropdownList::Options{"any"});
  // Of a thing that is chosen already, only its own settings are offered.
  const DropdownList& settings = *DynamicDropdownRegistry::Get("creator.lab_settings");
  EXPECT_EQ(settings.optionsFor(die), (DropdownList::Options{"dice.sides", "dice.count", "dice.mode", "dice.total"}));
  EXPECT_GT(settings.options().size(), 50);
  // A new block fills itself in. It takes the first counter as its object, and its setting must
  // then be one of a counter, or the two inputs wouldn't fit together.
  const auto fresh = Make<BlockView>(*BlockCatalog::Find("lab_set"));
  EXPECT_EQ(fresh->Input("object")->value, first);
  EXPECT_TRUE(fresh->Input("setting")->value.starts_with("counter."));
}

TEST_F(LabBlocksTest, ScriptsCountAndHearOfIt) {
  Open();
  const std::string id = Put("CounterVariable").objectApiID;
  const auto* counter = LabObject::Find(id)->node().Get<LabCounter>();
  Variable& times = page.Add("times");
  stage.Run(0.3);
  // Set to 2.5 and raised by 10, the counter ends at 12 and not at 12.5: the fraction is lost on
  // the way. The script that waits for 12 must run once, as the jump from below ends right on its
  // number.
  page.Run({Script("trigger_lab_counter_reaches", {{"counter", id}, {"n", 12}},
                   {Block("variables_change_variable", {{"variable", "times"}, {"amount", "1"}})}),
            AtStart({Block("lab_counter_set", {{"counter", id}, {"n", 2.5}}),
                     Block("lab_counter_add", {{"counter", id}, {"n", 10}})})});
  CatchUp();
  EXPECT_EQ(counter->Value(), 12);
  EXPECT_EQ(Value("reporter_lab_counter", id), 12);
  EXPECT_EQ(times.Float(), 1);
  // A counter that doesn't exist reads as 0, so a script can go on calculating with it.
  EXPECT_EQ(Value("reporter_lab_counter", "99"), 0);
}

TEST_F(LabBlocksTest, SettingsChangeInPlayAlone) {
  Open();
  RuntimeMadeObject& thing = Put("Dice");
  const std::string id = thing.objectApiID;
  // The second block names a thing that doesn't exist. It must neither stop the script nor reach
  // the dice, which would then have 4 sides instead of 20.
  page.Run({AtStart({Block("lab_set", {{"setting", "dice.sides"}, {"object", id}, {"value", "20"}}),
                     Block("lab_set", {{"setting", "dice.sides"}, {"object", "99"}, {"value", "4"}})})});
  CatchUp();
  EXPECT_EQ(thing.node().Get<LabDice>()->Sides(), 20);
  // A script changes the value in play, while the set-up keeps its own "6". That is what lab_reset
  // below goes back to, so a block that wrote into the set-up would leave nothing to return to.
  EXPECT_EQ(Lab(thing).SetupValue("sides"), "6") << "the trainer's set-up stays";
  page.Run({AtStart({Block("lab_reset", {{"object", id}})})});
  CatchUp();
  EXPECT_EQ(thing.node().Get<LabDice>()->Sides(), 6);
}

TEST_F(LabBlocksTest, SettingsMayBeNamedAsTheirListsShowThem) {
  Open();
  RuntimeMadeObject& laser = Put("Interactables/Physics/Optics/Laser");
  // People may type what a list shows them, in another language, with blanks or in capitals, and
  // the stored key comes out. The map runs in the order of its keys, so " bleu" comes first; each
  // later colour differs from the one before it, and a block that did nothing would be noticed.
  for (const auto& [typed, colour] :
       std::map<std::string, std::string>{{"Green", "green"}, {" bleu", "blue"}, {"VIOLET", "violet"}}) {
    page.Run(
        {AtStart({Block("lab_set", {{"setting", "laser.colour"}, {"object", laser.objectApiID}, {"value", typed}})})});
    CatchUp();
    EXPECT_EQ(Lab(laser).Text("colour"), colour);
  }
}

TEST_F(LabBlocksTest, EachPersonHasTheResultOfTheirOwnDice) {
  Open();
  RuntimeMadeObject& thing = Put("Dice");
  const std::string id = thing.objectApiID;
  const auto& dice = *thing.node().Get<LabDice>();
  const SocketValue result(Block("reporter_lab_dice", {{"target", id}}));
  // The holder is obtained once and asked twice. Its answer must follow the mode of the dice at
  // the moment of asking: shared by the room at first, one for each person once the mode is
  // "personal".
  const auto holder = SharedValues::HolderOf(&result);
  EXPECT_EQ(holder(), HeldBy::Room);
  Lab(thing).SetSetup("mode", "personal");
  CatchUp();
  EXPECT_EQ(holder(), HeldBy::Person);
  int landed = 0;
  LabDice::Landed->Listen(Action<const LabDice::Landing&>([&](const LabDice::Landing&) { ++landed; }));
  thing.node().Get<LabDice>()->RollByHand();
  // A roll takes time, so the total may be read only after the landing has been heard. The wait is
  // bounded, and the assertion ends the test if the dice never land.
  ASSERT_TRUE(Until([&] { return landed == 1; }, 3));
  CatchUp();
  using Net = Quelt::Creator::QueltCreatorNet;
  // A personal result travels as a property of the person, under a key that ends in the id of the
  // dice. Whoever changes this prefix must change it for writing and reading alike.
  const std::string key = "pv.rolled." + id;
  EXPECT_EQ(Net::Info(Net::Me(), key), std::to_string(dice.Total())) << "others see it";
  Guest& lena = Come("lena");
  // The guest doesn't roll but writes 17 under the same key. This shows that the reporter reads
  // the properties of the person it is asked about, while without a person it still gives one's
  // own total.
  lena.client->SetProperties(lena.client->me(), {{key, "17"}});
  CatchUp();
  EXPECT_EQ(ValueReporters::Find("reporter_lab_dice")(nullptr, id, Net::Find(lena.actor())), 17);
  EXPECT_EQ(Value("reporter_lab_dice", id), static_cast<float>(dice.Total()));
}

TEST_F(LabBlocksTest, ScriptsDressPeople) {
  Open();
  const auto run = [&](const char* how, const char* what) {
    page.Run({AtStart({Block("lab_wear", {{"puton", how}, {"wear", what}, {"audience", "All users connected"}})})});
    CatchUp();
  };
  const BoolReporter wears = BoolReporters::Find("reporter_lab_wears");
  run("Put on", "goggles");
  // Putting the goggles on a second time must not add a second pair. After goggles, goggles and
  // coat the count is 2, and taking the goggles off once is enough to be without them.
  run("Put on", "goggles");
  run("Put on", "coat");
  EXPECT_TRUE(wears(nullptr, "goggles"));
  EXPECT_EQ(LabWear::Of().size(), 2);
  run("Take off", "goggles");
  EXPECT_FALSE(wears(nullptr, "goggles"));
  EXPECT_TRUE(wears(nullptr, "coat"));
}

TEST_F(LabBlocksTest, SittingDownAndGettingUpAreTwoThings) {
  Open();
  // The second chair has no script. It is there to show that sitting down on it doesn't count for
  // the first.
  const std::string first = Put("SittingChair").objectApiID, second = Put("SittingChair").objectApiID;
  Variable &sat = page.Add("sat"), &stood = page.Add("stood");
  const auto count = [](const char* variable) {
    return Blocks{Block("variables_change_variable", {{"variable", variable}, {"amount", "1"}})};
  };
  page.Run({Script("trigger_lab_seat_sit", {{"seat", first}}, count("sat")),
            Script("trigger_lab_seat_stand", {{"seat", first}}, count("stood"))});
  using Quelt::Creator::QueltSitting, Quelt::Creator::QueltSeat;
  // The event is raised by hand, so nobody really sits and the seat count below stays 0. A place
  // of 0 means that somebody has sat down, -1 that they have got up. The index relies on Present
  // listing the chairs in the order in which they were put down.
  const auto tell = [&](size_t seat, int place) {
    QueltSitting::Changed.Get()(*QueltSeat::Present()[seat], place);
    stage.Run(0.1);
  };
  tell(0, 0);
  tell(1, 0);
  EXPECT_EQ(sat.Float(), 1);
  EXPECT_EQ(stood.Float(), 0);
  tell(0, -1);
  EXPECT_EQ(sat.Float(), 1);
  EXPECT_EQ(stood.Float(), 1);
  EXPECT_EQ(Value("reporter_lab_seat_count", first), 0);
  EXPECT_EQ(DynamicDropdownRegistry::Get("creator.seats")->say("99", ""), "something deleted");
}

// ---- glasses

TEST_F(LabBlocksTest, ScriptsFillPourAndMeasure) {
  Open();
  const std::string beaker = Put("Interactables/Chemistry/Glassware/Beaker").objectApiID,
                    tube = Put("Interactables/Chemistry/Glassware/TestTube").objectApiID;
  // The beaker gets 50 + 10 = 60 mL and gives 15 to the tube, so 45 stay. Pouring into a glass
  // that doesn't exist must cost nothing, or only 30 would be left. What is poured keeps its
  // proportions: 15 × 50/60 = 12.5 mL of the acid reach the tube.
  page.Run({AtStart({Block("lab_fill", {{"container", beaker}, {"n", 50}, {"substance", "hcl"}}),
                     Block("lab_add", {{"substance", "water"}, {"n", 10}, {"container", beaker}}),
                     Block("lab_pour", {{"container", beaker}, {"into", tube}, {"n", 15}}),
                     Block("lab_pour", {{"container", beaker}, {"into", "99"}, {"n", 15}}),
                     Block("lab_heat", {{"container", tube}, {"n", 60}})})});
  CatchUp();
  EXPECT_NEAR(Value("reporter_lab_volume", beaker), 45, 0.01f);
  EXPECT_NEAR(Value("reporter_lab_volume", tube), 15, 0.01f);
  EXPECT_NEAR(Value("reporter_lab_temp", tube), 60, 2) << "it begins to cool at once";
  EXPECT_LT(Value("reporter_lab_ph", tube), 2);
  EXPECT_NEAR(Value("reporter_lab_amount", tube + "|hcl"), 12.5f, 0.01f);
  const BoolReporter contains = BoolReporters::Find("reporter_lab_contains");
  EXPECT_TRUE(contains(nullptr, tube + "|water"));
  EXPECT_FALSE(contains(nullptr, tube + "|naoh"));
  page.Run({AtStart({Block("lab_empty", {{"container", beaker}})})});
  CatchUp();
  EXPECT_EQ(Value("reporter_lab_volume", beaker), 0);
  // A glass that is gone reads as empty, neutral and as warm as the room.
  EXPECT_EQ(Value("reporter_lab_ph", "99"), 7);
  EXPECT_EQ(Value("reporter_lab_temp", "99"), 20);
}

// The last drop of a titration is one that reaches the value, not one that passes it.
TEST_F(LabBlocksTest, AValueThatIsReachedCounts) {
  Open();
  const std::string id = Put("Interactables/Chemistry/Glassware/Beaker").objectApiID;
  Variable &neutral = page.Add("neutral"), &half = page.Add("half");
  const auto count = [](const char* variable) {
    return Blocks{Block("variables_change_variable", {{"variable", variable}, {"amount", "1"}})};
  };
  // Fill starts the glass afresh, whereas Add puts something to what is there, marked as done by a
  // script. CatchUp comes last, so that the triggers have had their chance before a count is
  // checked.
  const auto change = [&](const char* substance, double ml, bool fresh) {
    auto& glass = *LabObject::Find(id)->node().Get<LabContainer>();
    if (fresh)
      glass.Fill(substance, ml);
    else
      glass.Add(substance, ml, LabContainer::As::Script);
    CatchUp();
  };
  // The acid is poured before the scripts start, so they begin with an acidic glass of 20 mL,
  // below both of their values.
  change("hcl", 20, true);
  page.Run({Script("trigger_lab_ph", {{"container", id}, {"n", 7}}, count("neutral")),
            Script("trigger_lab_volume", {{"container", id}, {"n", 40}}, count("half"))});
  change("naoh", 10, false);
  EXPECT_EQ(neutral.Float(), 0);
  // Now 20 mL of base meet 20 mL of acid. The pH lands on 7 and the volume on 40, and both scripts
  // must count although neither value is passed.
  change("naoh", 10, false);
  EXPECT_NEAR(Value("reporter_lab_ph", id), 7, 0.01f);
  EXPECT_EQ(neutral.Float(), 1) << "it is neutral";
  EXPECT_EQ(half.Float(), 1);
  change("naoh", 5, false);
  EXPECT_EQ(neutral.Float(), 1) << "it was before";
  EXPECT_EQ(half.Float(), 1);
  // The acid now stands at 30 mL against 25 of base, so the pH falls back through 7 and counts
  // again. The volume only grows from 45 to 55, beyond its mark.
  change("hcl", 10, false);
  EXPECT_EQ(neutral.Float(), 2) << "and passes it on the way back";

  // What a reset or somebody else has done meanwhile is no part of the next drop.
  LabObject& lab = *LabObject::Find(id);
  change("naoh", 20, false);
  ASSERT_EQ(neutral.Float(), 3);
  // Before the reset the glass held 75 mL and was alkaline. Were that still the state to compare
  // with, the next 1 mL of acid would seem to cross both 7 and 40, and both counts would be wrong.
  lab.ResetToSetup();
  CatchUp();
  change("hcl", 1, false);
  EXPECT_EQ(neutral.Float(), 3);
  EXPECT_EQ(half.Float(), 1);
  // The 60 mL take the glass from below 40 to above it without stopping there, and a jump like
  // that counts once.
  change("water", 60, false);
  EXPECT_EQ(half.Float(), 2) << "in one go";
}

// The plate becomes no hotter than 50 degrees, so the water never gets that far.
TEST_F(LabBlocksTest, AScriptHearsOfAnyTemperatureThatAGlassIsHeatedTo) {
  Open();
  RuntimeMadeObject &plate = Put("Interactables/Chemistry/Heat/Heater"),
                    &beaker = Put("Interactables/Chemistry/Glassware/Beaker");
  beaker.node().SetPosition(plate.node().position() + Vector3{0, 0.084f, 0.02f});
  auto& glass = *beaker.node().Get<LabContainer>();
  glass.Fill("water", 20);
  // The water starts at 40, below the 42 of the script, so that heating has to carry it across.
  glass.SetTemperature(40);
  Variable& warm = page.Add("warm");
  page.Run({Script("trigger_lab_temp", {{"container", beaker.objectApiID}, {"n", 42}},
                   {Block("variables_change_variable", {{"variable", "warm"}, {"amount", "1"}})})});
  // The map hands the settings over by key: "on" first, then "power", then "target". The plate
  // must therefore take a power and a target while it is already switched on.
  for (const auto& [key, value] : std::map<std::string, Json>{{"target", 50}, {"power", "high"}, {"on", true}})
    Lab(plate).SetSetup(key, value);
  // Waiting until 44 makes sure that 42 lies behind. The script must have run once by then, not
  // again with each further rise.
  EXPECT_TRUE(Until([&] { return glass.Temperature() > 44; }, 60));
  CatchUp();
  EXPECT_EQ(warm.Float(), 1);
}

TEST_F(LabBlocksTest, ContentsAreOfferedForEachGlass) {
  Open();
  const std::string id = Put("Interactables/Chemistry/Glassware/Beaker").objectApiID;
  const DropdownList &contents = *DynamicDropdownRegistry::Get("creator.lab_contents"),
                     &substances = *DynamicDropdownRegistry::Get("creator.lab_substances");
  // With one glass there is one entry for each substance, written as glass, "|" and substance. The
  // extra one at the end is the gas co2, which can be in a glass but isn't in the list of
  // substances.
  EXPECT_EQ(contents.options().size(), substances.options().size() + 1);
  EXPECT_EQ(contents.options().back(), id + "|co2");
  EXPECT_EQ(contents.say(id + "|water", "reporter_lab_contains"), LabObject::Find(id)->RealName() + " contains Water");
  EXPECT_EQ(DynamicDropdownRegistry::Get("creator.lab_reactions")->options()[0], "any");
}

}  // namespace
