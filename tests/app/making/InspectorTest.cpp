// The object panel: a feature's page, and what an object can be made into.
#include "app/activity/paths/QueltPoint.h"
#include "app/blocks/pages/PageStore.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/inspector/QueltObjectParts.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/FeatureTab.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/nodes/ElementText.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;
using Quelt::Editing::EditSession;

namespace {

// Fields missing from a written record take these defaults, so {"sound":"late"} also means not
// loud.
struct BellBlock {
  std::string sound = "ding";
  bool loud = false;
  FIELDS(sound, loud)
};
class Bell final : public ElementFeature<BellBlock> {};

struct SignBlock {
  std::string name;
  FIELDS(name)
};
// Placed features can be looked up by their name with Sign::Get, which the renaming test relies
// on.
class Sign final : public PlacedFeature<Sign, SignBlock> {};

// Counts the runs of BellTab::Show, which tells a page that was rebuilt from one that was left
// standing.
int built = 0;

// The id "bell" ties things together: the role names it as its tabId, and the tests find the page
// as bellContainer and its tab as Chip_bell.
class BellTab final : public FeatureTab<Bell> {
 public:
  BellTab() : FeatureTab("bell", "bell.tab") {}
  void Show(Node& page, Bell& bell) override {
    ++built;
    // Each row's callback assigns its own member inside Edit, so a change somebody else made to
    // the other member survives. Writing back a whole block remembered from when the page was
    // built would undo it.
    CreatorUI::Field(page, "bell.sound", bell.block().sound, {this, [this](const std::string& typed) {
                                                                Edit([&](BellBlock& block) { block.sound = typed; });
                                                              }});
    CreatorUI::SwitchRow(page, "bell.loud", "", bell.block().loud,
                         {this, [this](bool on) { Edit([&](BellBlock& block) { block.loud = on; }); }});
  }
};

// The panel asks the hook set in the constructor for its object, so a test selects something by
// assigning chosen and deselects by setting it to null. The panel needs some stage time to follow.
struct InspectorTest : ElementsTest {
  Ref<RuntimeMadeObject> chosen;
  InspectorTest() {
    built = 0;
    QueltRecords::Add<Bell>("bell");
    QueltRecords::Add<Sign>("sign");
    QueltInspectorTabs::Register<BellTab>();
    // Offered to objects of type "mytext" only. Making one writes a block of defaults under "bell"
    // and reports success at once; nothing has to be loaded.
    QueltObjectRoles::Register({.id = "bell",
                                .icon = "notifications",
                                .titleKey = "bell.role",
                                .lineKey = "bell.role.line",
                                .tabId = "bell",
                                .can = [](const RuntimeMadeObject& object) { return object.mytype == "mytext"; },
                                .make =
                                    [](RuntimeMadeObject& object, ObjectRole::Done done) {
                                      QueltRecords::Write(object, "bell", Record::ToTree(BellBlock()));
                                      done(true);
                                    }});
    // Lets the tests count as an editor.
    EditMode::editors->Add([] { return true; });
    QueltInspectorTabs::chosen = [this] { return chosen.Get(); };
  }
  // Loads the level and selects the object with the given id. The properties always go to the
  // first text, "11", whichever object is selected, so a test can give "11" data and open "13".
  void Open(const char* id, const char* properties = "") {
    TP level = Level();
    level.Textes[0].properties = properties;
    Enter();
    Furnish(level);
    // An object can be found by its id only once it exists, so the scene has to be loaded before
    // the lookup.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    chosen = RuntimeMadeObject::WithId(id);
    stage.Run(0.5);
  }
  // Null when the object has no bell; chosen itself must be set.
  Bell* TheBell() { return chosen->node().Get<Bell>(); }
  // Has comes first so that Find is asked only for a node that is there.
  bool Shown(const char* name) { return stage.Has(name) && stage.Find(name).shown(); }
};

TEST_F(InspectorTest, AnObjectIsMadeIntoSomethingAndBack) {
  Open("11");
  stage.Click("Chip_roles");
  ASSERT_TRUE(Until([&] { return Shown("Role_bell"); }, 3));
  EXPECT_FALSE(Shown("Chip_bell"));
  stage.Click("Role_bell/Head/parts.add.button");
  // Adding the role also opens its page, with no further click.
  ASSERT_TRUE(Until([&] { return Shown("bellContainer"); }, 3));
  EXPECT_TRUE(TheBell());
  EXPECT_TRUE(Shown("Chip_bell"));
  stage.Click("Chip_roles");
  stage.Run(0.5);
  stage.Click("Has_bell/Row/Remove");  // no script uses it: no question
  ASSERT_TRUE(Until([&] { return !Shown("Chip_bell"); }, 3));
  // The feature has left the object, not just its tab the panel.
  EXPECT_FALSE(TheBell());
}

TEST_F(InspectorTest, TheCheckLeadsToThePageWhereAThingIsFinished) {
  Open("11");
  // Nothing is selected from here on, so the page can open only if the click on the problem
  // selects the bell through CreatorEdit::choose.
  Ref<RuntimeMadeObject> bell = std::exchange(chosen, nullptr);
  QueltRecords::Write(*bell, "bell", Record::ToTree(BellBlock()));
  *CreatorEdit::choose = Action<RuntimeMadeObject&, bool>([this](RuntimeMadeObject& object, bool) { chosen = object; });
  // The third value of the entry names the page to open.
  QueltSceneCheck::Add({"notifications", "bell.quiet",
                        [&] { return std::vector<QueltSceneCheck::Unfinished>{{"Bell", bell, "bell"}}; }});
  QueltSceneCheck::Open();
  stage.Run(0.5);
  stage.Click("Problem/check.go");
  EXPECT_TRUE(Until([&] { return Shown("bellContainer"); }, 3));
}

TEST_F(InspectorTest, HowAThingIsUsedStandsFirstOnItsPage) {
  Open("13");
  // The first element spells out std::pair so that the type of the list can be deduced from it;
  // the second may then be a bare pair of braces. The block "control" has its page under another
  // id, "use".
  for (const auto& [blocks, page] : {std::pair{R"({"control":{}})", "use"}, {R"({"docboard":{}})", "docboard"}}) {
    chosen->SetElementBlob(blocks);
    // The tab appears only some time after the block is written, and Open needs it to be there.
    ASSERT_TRUE(Until([&] { return Shown((std::string("Chip_") + page).c_str()); }, 3)) << page;
    QueltInspectorTabs::Open(page);
    stage.Run(0.5);
    Node& first = *stage.Shown(std::string(page) + "Container").children()[0];
    EXPECT_EQ(first.name, "use.with") << page;
  }
}

TEST_F(InspectorTest, AControlHasThePageOfItsKind) {
  Open("13");
  chosen->SetElementBlob(R"({"control":{}})");
  ASSERT_TRUE(Until([&] { return Shown("Chip_use"); }, 3));
  QueltInspectorTabs::Open("use");
  stage.Run(0.5);
  // A fresh control isn't a keypad yet, so there is no code to set.
  EXPECT_FALSE(Shown("objects.keypad.setCode"));
  stage.Click(*stage.Shown("Kind").Find("Choice3"));
  ASSERT_TRUE(Until([&] { return Shown("objects.keypad.setCode"); }, 3));
  // However one goes on.
  std::string code;
  // The type of the list is written out because three lambdas have three different types. The
  // click on Tab_look has to be the last way, since it leaves the page on which the next round
  // looks for its field.
  for (const std::function<void()>& go : std::initializer_list<std::function<void()>>{
           [&] { stage.Press(Key::Enter); }, [&] { stage.Click("objects.keypad.setCode"); },
           [&] { stage.Click("Tab_look"); }}) {
    stage.Run(0.5);
    stage.Click("useContainer/Code/Field");
    // The whole code is typed anew each round: "7", "77", "777". The length must match each time,
    // so the new code replaces the old one; adding to it would give 3 in the second round instead
    // of 2.
    stage.Type(code += "7");
    go();
    // Reads the record afresh on every poll, because the page writes it some time after the code
    // is sent off. The record is checked by the length of the code, not its digits.
    const auto length = [&] { return IntOf(QueltRecords::Read(*chosen, "control")->at("keypad"), "length"); };
    EXPECT_TRUE(Until([&] { return length() == static_cast<int>(code.size()); }, 3)) << code;
  }
}

TEST_F(InspectorTest, ThingsOfTheCatalogueBecomeWhatOthersDo) {
  TP level = Level();
  ElementsEnvironnement& key = level.ElementsEnvironnement.emplace_back();
  key.Nom = "Key";
  key.OBJFile = "https://example.org/key.glb";
  // This becomes the id under which the object is found below.
  key.randomNumber = "21";
  Enter();
  Furnish(std::move(level));
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("21"); }));
  chosen = RuntimeMadeObject::WithId("21");
  stage.Run(0.5);
  stage.Click("Chip_roles");
  // A thing from the catalogue has no blocks of its own here, and all four roles must still be
  // offered.
  for (const char* role : {"control", "item", "dropSpot", "gate"})
    EXPECT_TRUE(Until([&] { return Shown((std::string("Role_") + role).c_str()); }, 3)) << role;
}

// "11" knows the roles, "13" is a point.
TEST_F(InspectorTest, AMakerSaysWhoArrivesAtAPoint) {
  // The roles and teams land on "11", while the selected point is "13"; its page has to collect
  // them from the other object.
  Open("13", R"({"players":{"roles":[{"id":"cook"},{"id":"guest"}],"teams":[{"id":"red"}]}})");
  chosen->SetElementBlob(R"({"point":{"name":"Kitchen door","spawn":true}})");
  ASSERT_TRUE(Until([&] { return Shown("Chip_spawn"); }, 3));
  stage.Click("Chip_spawn");
  stage.Run(0.5);
  // A chip works as a switch: "guest" is clicked twice and so ends up off. "cook" and "red"
  // remain, each in the list of its own sort.
  for (const char* chip : {"cook", "guest", "red", "guest"}) {
    stage.Click(std::string("Chip_") + chip);
    stage.Run(0.3);
  }
  const PointBlock& point = chosen->node().Get<QueltPoint>()->block();
  EXPECT_EQ(point.roles, std::vector<std::string>{"cook"});
  EXPECT_EQ(point.teams, std::vector<std::string>{"red"});
}

// The scripts of the space, as the backend lists them.
struct Scripts final : Object, IPageStore {
  // How many script blocks name object "11". List reads it at each call, so a test can let scripts
  // appear while the panel is open.
  int blocks = 0;
  Task<Reading<UnifiedPageDocument>> Load(std::string, std::string) override { co_return UnifiedPageDocument(); }
  Task<Reading<UnifiedPageDocument>> Save(std::string, UnifiedPageDocument page) override { co_return page; }
  Task<Reading<bool>> Delete(std::string, std::string) override { co_return true; }
  Task<Reading<std::vector<PageMetadata>>> List(std::string) override {
    PageMetadata page;
    Json roots = Json::array();
    for (int i = 0; i < blocks; ++i) {
      // Each block has a guid of its own and therefore counts as a separate use.
      roots.push_back({{"guid", std::to_string(i)}, {"type", "motion_go_to"}, {"arguments", {{"target", "11"}}}});
    }
    page.Document = *UnifiedPageDocument::FromTree({{"pageId", "p"}, {"roots", std::move(roots)}});
    co_return std::vector{page};
  }
};

TEST_F(InspectorTest, APartIsAddedAndAsksBeforeItLeavesScriptsBehind) {
  // Adding the part sets gloss to 1 and removing it sets 0.5, so the value tells which of the two
  // ran last.
  QueltObjectParts::Define(
      {.id = "glow",
       .icon = "light",
       .titleKey = "glow.title",
       .fits = [](const RuntimeMadeObject&) { return true; },
       .turnOn =
           [](RuntimeMadeObject& object) { QueltObjectParts::Props(object, [](auto& props) { props.gloss = 1; }); },
       .reset =
           [](RuntimeMadeObject& object) { QueltObjectParts::Props(object, [](auto& props) { props.gloss = 0.5f; }); },
       .build = [](Node& page, RuntimeMadeObject&) { CreatorUI::Hint(page, "glow.hint"); }});
  // The test keeps its own pointer to the store so that it can change the number of blocks later.
  auto scripts = std::make_shared<Scripts>();
  IPageStore::Use(scripts);
  // Starts with a bell so that adding a part can be seen to leave existing blocks alone.
  Open("11", R"({"bell":{}})");
  stage.Click("Chip_roles");
  ASSERT_TRUE(Until([&] { return Shown("Role_glow"); }, 3));
  stage.Click("Role_glow/Head/parts.add.button");
  ASSERT_TRUE(Until([&] { return Shown("glowContainer"); }, 3));
  EXPECT_EQ(QueltObjectParts::Added(*chosen), std::vector<std::string>{"glow"});
  EXPECT_TRUE(Until([&] { return chosen->Props().gloss == 1; }, 3));
  EXPECT_TRUE(TheBell());  // blocks stay
  stage.Run(0.2);
  // The left edge as seen on screen, which makes nodes with different parents comparable.
  const auto left = [](const Node& node) { return SeenArea(node, node.Get<Box>()->rect()).x; };
  const auto& remove = *stage.Find("glowContainer/parts.remove.named").Get<Quelt::UI::QueltButton>();
  EXPECT_NEAR(left(remove.iconImage->node()), left(stage.Find("glowContainer/Label")), 3);  // as all in its page

  // From now on scripts use the object, so removing the part has to ask first.
  scripts->blocks = 2;
  stage.Click("glowContainer/parts.remove.named");
  ASSERT_TRUE(Until([&] { return Shown("CancelButton"); }, 3));
  stage.Click("CancelButton");
  // Gives a removal that ignored the answer time to show before the part is looked for.
  stage.Run(2);
  EXPECT_TRUE(QueltObjectParts::IsAdded(*chosen, "glow"));
  stage.Click("glowContainer/parts.remove.named");
  ASSERT_TRUE(Until([&] { return Shown("ConfirmButton"); }, 3));
  stage.Click("ConfirmButton");
  ASSERT_TRUE(Until([&] { return Shown("rolesContainer"); }, 3));
  // Once the last part is gone, the key goes too, rather than staying behind as an empty list.
  EXPECT_EQ(chosen->CurrentProps().find("parts"), std::string::npos);
  EXPECT_TRUE(Until([&] { return chosen->Props().gloss == 0.5f; }, 3));
}

// Needs no scene, since Count only walks a JSON tree.
TEST(ObjectParts, BlocksThatNameAThingCountOnceWhereverTheyStand) {
  struct Case {
    const char* pages;
    int uses;
  };
  // Something counts as a block if it has a guid or a type; without either, a matching argument is
  // no use. A block that names "7" in two arguments counts once, and a block nested in it counts
  // for itself, hence 2. The number 7 matches as well as the text, "77" doesn't, and JSON packed
  // into a string is searched too.
  for (const Case& it :
       {Case{R"({"guid":"a","arguments":{"target":"7","other":"7"}})", 1},
        {R"({"type":"a","arguments":{"target":7}})", 1},
        {R"({"arguments":{"target":"7"}})", 0},
        {R"({"type":"a","arguments":{"target":"77"}})", 0},
        {R"([{"guid":"a","arguments":{"target":"7"},"body":[{"guid":"b","arguments":{"x":"7"}}]}])", 2},
        {R"({"scenario_json":"[{\"guid\":\"a\",\"arguments\":{\"x\":\"7\"}}]"})", 1},
        {R"("7")", 0}})
    EXPECT_EQ(QueltObjectParts::Count(*ReadJson(it.pages), "7"), it.uses) << it.pages;
}

TEST_F(InspectorTest, APageFollowsOthersButNeverUnderAFieldInUse) {
  Open("11", R"({"bell":{"sound":"dong"}})");
  stage.Click("Chip_bell");
  ASSERT_TRUE(Until([&] { return Shown("bellContainer"); }, 3));
  EXPECT_EQ(built, 1);
  stage.Click("bell.loud/Switch");
  stage.Run(1);
  // Now loud is true, so the false expected further down can only come from the other writer.
  EXPECT_TRUE(TheBell()->block().loud);
  EXPECT_EQ(built, 1);  // it shows that already

  stage.Click("bellContainer/Field/Box");
  stage.Press(Key::End);
  stage.Type("g");
  // Somebody else writes while "dongg" stands unsent in the field. A rebuild now would throw the
  // typed text away, so the count has to stay at 1.
  QueltRecords::Write(*chosen, "bell", ReadJson(R"({"sound":"theirs","loud":false})").OrDefault());
  stage.Run(1);
  EXPECT_EQ(built, 1);
  stage.Type("!");
  stage.Press(Key::Enter);
  stage.Run(1);
  // Sending the field changes the sound alone: the typed text wins over "theirs", while loud keeps
  // the other's value.
  EXPECT_EQ(TheBell()->block().sound, "dongg!");
  EXPECT_FALSE(TheBell()->block().loud);  // theirs
  EXPECT_FALSE(stage.Find("bell.loud/Switch").Get<Toggle>()->isOn());
  // Who only looks into a field takes nothing back.
  stage.Click("bellContainer/Field/Box");
  // The field has the focus but nothing was typed, so leaving it must not write its old text over
  // "late".
  QueltRecords::Write(*chosen, "bell", ReadJson(R"({"sound":"late"})").OrDefault());
  stage.Press(Key::Tab);
  EXPECT_EQ(TheBell()->block().sound, "late");
  QueltRecords::Write(*chosen, "bell", ReadJson(R"({"sound":"new"})").OrDefault());
  stage.Run(1);
  // With the focus gone, the page follows changes from outside again.
  EXPECT_EQ(stage.Find("bellContainer/Field/Box").Get<TextField>()->text(), "new");
}

TEST_F(InspectorTest, TypedNumbersMoveAThingAndCanBeUndone) {
  Open("12");
  // Editing has to be on and the target selected before it can be written to, hence the wait for
  // CanWrite below.
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  auto* target = chosen->node().Get<QueltEditTarget>();
  QueltEditPresenter::Ensure().Session().Select(target, Clock::RealTime());
  ASSERT_TRUE(Until([&] { return target->CanWrite(); }, 3));
  const Vector3 before = target->Pose().Position;
  // Selects the old text first so that typing replaces it, then sends it with Enter. Each accepted
  // number becomes one step that can be undone.
  auto type = [&](const char* field, const char* text) {
    stage.Click(stage.Find(field).Below<TextField>()->node());
    stage.Find(field).Below<TextField>()->SelectAll();
    stage.Type(text);
    stage.Press(Key::Enter);
    stage.Run(0.5);
  };
  QueltInspectorTabs::Open("place");
  stage.Run(0.2);
  // A comma works as the decimal sign: "1,5" is 1.5.
  type("PositionController/Fields/X", "1,5");
  EXPECT_FLOAT_EQ(target->Pose().Position.x, 1.5f);
  EXPECT_FLOAT_EQ(target->Pose().Position.z, before.z);
  type("RotationController/Fields/Y", "90");
  EXPECT_NEAR(target->Pose().Rotation.ToEuler().y, 90, 0.01f);
  type("PositionController/Fields/Y", "-");  // no number
  EXPECT_FLOAT_EQ(target->Pose().Position.y, before.y);
  const Vector3 size = target->Pose().Scale;
  type("ScaleController/Fields/X", "2");
  // All axes grow by the same factor. A size of (0.5, 1, 1) with 2 typed for X would be multiplied
  // by 4 and give (2, 4, 4).
  EXPECT_LT(Distance(target->Pose().Scale, size * (2 / size.x)), 0.001f) << "it keeps its proportions";
  // Unlocks the proportions, so the next number changes X alone and the other axes keep the size
  // from the step before.
  stage.Click("ScaleController/Head/Keep");
  type("ScaleController/Fields/X", "3");
  EXPECT_LT(Distance(target->Pose().Scale, {3, size.y * 2 / size.x, size.z * 2 / size.x}), 0.001f);
  // Four steps for four accepted numbers: the two scales, the rotation and the position, undone
  // from last to first. The "-" must not have made a step, or the fourth undo would only reach the
  // rotation and leave the position changed.
  QueltEditPresenter::Ensure().UndoOnce();
  QueltEditPresenter::Ensure().UndoOnce();
  QueltEditPresenter::Ensure().UndoOnce();
  QueltEditPresenter::Ensure().UndoOnce();
  stage.Run(0.5);
  EXPECT_EQ(target->Pose().Position, before);
  // The field has to follow the undo as well, shown with at most three decimals.
  EXPECT_EQ(stage.Find("PositionController/Fields/X").Below<TextField>()->text(),
            Quelt::UI::QueltNumbers::Format(before.x, "0.###"));
  // Turning by 180 around X is the same rotation as (0, 180, 180), so angles worked out from the
  // stored rotation could differ from those typed.
  type("RotationController/Fields/X", "180");
  EXPECT_EQ(stage.Find("RotationController/Fields/X").Below<TextField>()->text(), "180") << "and not 0, 180 and 180";
}

TEST_F(InspectorTest, AToolPutsAThingSomewhereAsOneStep) {
  Open("12");
  const Vector3 before = chosen->node().position();
  // The move runs as a task over several frames, so its result may be read only once it is done.
  Task<bool> placing = (*CreatorEdit::move)(chosen, Vector3{1, 2, 3}, Quaternion());
  ASSERT_TRUE(Until([&] { return placing.Done(); }, 5));
  EXPECT_TRUE(placing.Result());
  EXPECT_EQ(chosen->node().position(), (Vector3{1, 2, 3}));
  // One undo has to bring the thing all the way back.
  QueltEditPresenter::Ensure().UndoOnce();
  stage.Run(0.5);
  EXPECT_EQ(chosen->node().position(), before);
}

// Where it stands, the arrows in the room show better.
TEST_F(InspectorTest, ThePanelOpensOnWhatAThingDoes) {
  // Selects another object and waits for the page that the panel picks by itself; no tab is
  // clicked.
  const auto opens = [&](const char* id, const char* page) {
    chosen = RuntimeMadeObject::WithId(id);
    stage.Run(0.2);
    return Until([&] { return Shown(page); }, 3);
  };
  Open("13");
  EXPECT_TRUE(Shown("lookContainer")) << "a picture shows something";
  chosen->SetElementBlob(R"({"control":{}})");
  ASSERT_TRUE(Until([&] { return Shown("Chip_use"); }, 3));
  // The order matters: "11" is selected first, so that coming back to "13" makes the panel choose
  // again, now with a control on it.
  EXPECT_TRUE(opens("11", "lookContainer") && opens("13", "useContainer")) << "and now it can be used";
  stage.Click("Tab_place");
  EXPECT_TRUE(opens("11", "placeContainer")) << "who looks at places goes on with that";
  // Selecting nothing ends the stay on places, and "13" opens on what it does again.
  chosen = nullptr;
  stage.Run(0.2);
  EXPECT_TRUE(opens("13", "useContainer"));
}

TEST_F(InspectorTest, TabsOfEveryObjectStandInOneRowAboveWhatWasAdded) {
  Open("13");
  const auto corner = [&](const char* tab) { return stage.Shown(tab).Get<Box>()->Corners()[1]; };
  // Taken before anything is added, as the position to compare with later.
  const Vector3 add = corner("Chip_roles");
  chosen->SetElementBlob(R"({"control":{},"docboard":{},"info":{},"item":{}})");
  ASSERT_TRUE(Until([&] { return Shown("Chip_use"); }, 3));
  stage.Run(0.5);
  EXPECT_EQ(corner("Chip_roles"), add) << "it stays where it was, however much the object is";
  // Titles differ in width from one language to the next, and the row has to hold for both.
  for (const char* language : {"en", "fr"}) {
    Quelt::UI::QueltLoc::SetLanguage(language);
    stage.Run(0.5);
    const float row = corner("Tab_place").y;
    float before = 0;
    for (const char* tab : {"Tab_place", "Tab_physics", "Tab_collider", "Tab_look"}) {
      EXPECT_EQ(corner(tab).y, row) << tab << language;
      // The exchange hands over the last tab's x and stores this one's, so each tab must stand
      // further right than the one before it.
      EXPECT_GT(corner(tab).x, std::exchange(before, corner(tab).x)) << tab << language;
    }
    EXPECT_EQ(corner("Chip_roles").y, row) << "there is no row for it alone" << language;
    // A smaller y is further down.
    for (const char* chip : {"Chip_use", "Chip_docboard"}) EXPECT_LT(corner(chip).y, row) << chip;
  }
}

TEST_F(InspectorTest, FewTabsShareOneRowAndAddKeepsItsPlace) {
  const auto corner = [&](const char* tab) { return stage.Shown(tab).Get<Box>()->Corners()[2]; };
  Open("13");
  const Vector3 add = corner("Chip_roles");
  for (const char* features : {R"({"zone":{}})", R"({"zone":{},"info":{}})"}) {
    chosen->SetElementBlob(features);
    // The tab expected last in the row: the zone's own tab, or the chip for info where that is
    // added.
    const char* last = std::string_view(features).find("info") != std::string_view::npos ? "Chip_info" : "Tab_zone";
    // A zone has no physics tab. Waiting for it to go keeps the old row from being measured.
    ASSERT_TRUE(Until([&] { return Shown(last) && !Shown("Tab_physics"); }, 3)) << features;
    stage.Run(0.5);
    EXPECT_EQ(corner(last).y, corner("Tab_place").y) << features;
    EXPECT_GT(corner(last).x, corner("Tab_place").x) << features;
    EXPECT_EQ(corner("Chip_roles"), add) << features;
  }
}

TEST_F(InspectorTest, ThePhysicsPageSaysFirstHowAThingBehaves) {
  // A page with a single line of its own, to see what the panel puts above it.
  struct Page final : InspectorTab {
    std::string_view Id() const override { return "physics"; }
    std::string_view TitleKey() const override { return "physics"; }
    bool Applies(const RuntimeMadeObject&) const override { return true; }
    void Build(Node& page, RuntimeMadeObject&) override { CreatorUI::Hint(page, "below"); }
  };
  QueltInspectorTabs::Register<Page>();
  Open("12");
  stage.Click("Tab_physics");
  stage.Run(0.5);
  // Index 0 puts the hub before the hint that Build adds.
  EXPECT_EQ(stage.Find("PhysicsHub").index(), 0);
  auto& target = *chosen->node().Get<QueltEditTarget>();
  // Passing through is told first; otherwise gravity decides between falling and standing still.
  for (auto [through, falls, key] :
       {std::tuple(true, false, "through"), {false, true, "falls"}, {false, false, "still"}}) {
    // Starts from the current state, so applying it changes nothing but the three physics values.
    auto state = target.State();
    state.Physics.IsTrigger = through;
    state.Physics.UsesGravity = falls;
    state.Physics.IsKinematic = !falls;
    target.ApplyState(state);
    const std::string words = Quelt::UI::QueltLoc::Get(std::string("parts.physics.") + key);
    EXPECT_TRUE(Until([&] { return stage.Find("PhysicsHub").Below<Label>()->text() == words; }, 3)) << key;
  }
}

TEST_F(InspectorTest, ALockedThingSaysSo) {
  Open("12", "");
  stage.Click("Tab_place");
  EXPECT_FALSE(Shown("LockedNote"));
  // The page is already open when the lock is set, so the note has to appear without a new
  // selection.
  QueltObjectParts::Props(*chosen, [](auto& props) { props.locked = true; });
  EXPECT_TRUE(Until([&] { return Shown("LockedNote"); }, 3));
}

TEST_F(InspectorTest, TheNameIsChangedInTheTitle) {
  Open("11");
  // The spaces around the name must be trimmed away. "Welcome" has to come last, because the next
  // loop starts from a thing of that name.
  for (const std::string name : {"Li", "Welcome"}) {
    stage.Click("RenameMark");
    stage.Type("  " + name + "  ");
    stage.Press(Key::Enter);
    EXPECT_TRUE(Until([&] { return chosen->myName == name; }, 3)) << name;
  }
  // What it is called by scripts follows, unless it has a name of its own.
  for (auto [own, after] : {std::pair("Welcome", "Entrance"), {"Way out", "Way out"}}) {
    QueltRecords::Write(*chosen, "sign", {{"name", own}});
    // The sign must be known under its old name first, or the later lookup would prove nothing
    // about the renaming.
    EXPECT_TRUE(Until([&] { return Sign::Get(own); }, 3));
    stage.Click("RenameMark");
    stage.Type("Entrance");
    stage.Press(Key::Enter);
    EXPECT_TRUE(Until([&] { return chosen->myName == "Entrance" && Sign::Get(after); }, 3)) << own;
    // Puts the title back so that the second round starts from the same name.
    chosen->ShowName("Welcome");
  }
  chosen = nullptr;
  stage.Run(0.1);
  EXPECT_FALSE(stage.Find("ObjectPanel").Get<Canvas>()->enabled());
}

TEST_F(InspectorTest, ANameTypedOnAPageIsThatOfTheThing) {
  Open("13");
  // Each word serves as the key of the block, the id of the page and part of the typed name.
  for (const std::string page : {"gate", "dropSpot", "character"}) {
    // The character is tried on the text "11", the other two on "13".
    if (page == "character") chosen = RuntimeMadeObject::WithId("11");
    chosen->SetElementBlob("{\"" + page + "\":{}}");
    stage.Run(0.5);
    QueltInspectorTabs::Open(page);
    ASSERT_TRUE(Until([&] { return Shown((page + "Container").c_str()); }, 3)) << page;
    stage.Run(0.5);
    stage.Click(stage.Shown("NameHead").Below<TextField>()->node());
    stage.Press(Key::LeftControl, Key::A);
    stage.Type("My " + page);
    stage.Press(Key::Enter);
    EXPECT_TRUE(Until([&] { return chosen->myName == "My " + page; }, 3)) << chosen->myName;
    // The name is kept twice, on the object and in the block, and both have to agree.
    EXPECT_EQ(TextOf(*QueltRecords::Read(*chosen, page), "name"), "My " + page);
  }
}

TEST_F(InspectorTest, ACharacterThatIsGoneSaysSo) {
  Open("11", R"({"character":{"libraryId":"deleted"}})");
  ASSERT_TRUE(Until([&] { return Shown("characterContainer"); }, 3));
  // Looks through the labels at any depth and again on each poll, since the page can say so only
  // after it has found the character missing.
  EXPECT_TRUE(Until([&] {
    return std::ranges::any_of(stage.Shown("characterContainer").AllBelow<::Label>(), [](const ::Label* label) {
      return label->text() == Quelt::UI::QueltLoc::Get("characters.tab.gone");
    });
  }));
}

TEST_F(InspectorTest, WhatShowsSomethingIsFoundUnderLook) {
  Open("13");
  stage.Click("Chip_roles");
  ASSERT_TRUE(Until([&] { return Shown("Filter_look"); }, 3));
  stage.Click("Filter_look");
  stage.Run(0.2);
  EXPECT_TRUE(Shown("Role_screen") && Shown("Role_document"));
  // The filter hides roles that don't show anything, such as the gate.
  EXPECT_FALSE(Shown("Role_gate"));
}

}  // namespace
