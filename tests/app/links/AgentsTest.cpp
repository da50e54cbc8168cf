// An AI agent changes what is saved of the open space, and the room follows.
#include "app/activity/paths/QueltPath.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/Online.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/links/agents/AgentSight.h"
#include "app/links/agents/QueltMcpAnimationImport.h"
#include "app/links/agents/QueltMcpApplier.h"
#include "app/links/agents/QueltMcpMapper.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/nodes/ElementText.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/web/PublicFile.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Mcp;
using namespace Quelt::UI;

namespace {

// Hands an agent's operations straight to the applier and checks that the room follows while the
// user's own unsaved changes stay hers. The applier is ticked inside Until, so whatever depends on
// an operation has to be awaited there; letting the space run by itself doesn't move it on. Work
// plays the service and the agent in one, whereas Tell only sends the operations. Further tests
// cover maps and probes for agents, the import of motions, questions that come unasked, and which
// addresses count as public.
struct AgentsTest : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  QueltSceneChanges& changes = QueltSceneChanges::Ensure();
  Own<QueltMcpApplier> applier = Make<QueltMcpApplier>();  // the service here has no line for agents

  // As the service does: it saves first, and tells the room then.
  void Work(const TP& saved, Json ops) {
    space.Save(saved);
    Tell(std::move(ops));
  }
  void Tell(Json ops) { applier->Receive({{"seq", 1}, {"ops", std::move(ops)}}); }
  RuntimeMadeObject& Element(const char* id) { return OwnSpace::Element(id); }
  std::string Words(const char* id) { return Element(id).node().Below<ElementText>()->label->text(); }
  Vector3 Place(const char* id) { return QueltObjectRecord::AuthoredPose(Element(id)).Position; }
  bool Until(const std::function<bool()>& holds, double seconds = 30) {
    return Meanwhile(space, [&] { applier->Tick(); }, holds, seconds);
  }
  // It is satisfied the first moment the count matches, even if the count would move on. Where it
  // has to stay, the test lets time pass beforehand.
  bool Settles(size_t count) {
    return Until([&] { return changes.Count() == count; }, 20);
  }
  // The saved form keeps its id in randomNumber and its numbers as text. The same board goes into
  // the saved scene and, as JSON, into the spawn operation, so that both agree.
  static TPTexte Board(const char* id, const char* words) {
    TPTexte board;
    board.randomNumber = id;
    board.Text = words;
    board.PositionX = board.PositionY = board.PositionZ = "1";
    board.ScaleX = board.ScaleY = board.ScaleZ = "1";
    return board;
  }
};

TEST_F(AgentsTest, WhatAnAgentChangesIsNoChangeOfTheUser) {
  ASSERT_TRUE(space.Enter());
  // The count must be at zero first, or a change left from loading would be taken for one made by
  // the test.
  ASSERT_TRUE(Settles(0));
  space.Move("12", {1, 2, 3});
  ASSERT_TRUE(Settles(1));

  // Her move of the lamp isn't saved yet, so this copy still has the lamp in its old place. The
  // last check relies on that.
  TP saved = space.Saved();
  saved.Textes[0].Text = "Quiz corner";
  saved.Textes[0].PositionX = "8";
  saved.Textes.push_back(Board("70", "Question 1"));
  const Json board = Json::parse(Record::Write(saved.Textes.back()));
  // The last operation is "Spawn" with a capital and without an id. It must not keep the others
  // from being carried out.
  Work(saved, {{{"op", "update"}, {"id", "11"}, {"text", "Quiz corner"}, {"pos", {8, 0, 2}}},
               {{"op", "spawn"}, {"id", "70"}, {"type", "TPTexte"}, {"kind", "MYTEXT"}, {"data", board}},
               {{"op", "remove"}, {"id", "13"}},
               {{"op", "Spawn"}}});
  // The copy saved above still lists this element, so taking it out of what is saved needs a step
  // of its own.
  space.Delete("13");
  ASSERT_TRUE(Until([&] {
    return RuntimeMadeObject::WithId("70") && !RuntimeMadeObject::WithId("13") && Words("11") == "Quiz corner";
  }));
  EXPECT_TRUE(Until([&] { return std::abs(Place("11").x - 8) < 0.01f; }));
  EXPECT_TRUE(Until([&] { return Words("70") == "Question 1"; }));
  // The condition never holds, so this simply lets three seconds pass while the applier is ticked.
  // A change counted late would show up in the next line.
  Until([] { return false; }, 3);
  EXPECT_TRUE(Settles(1)) << "only the lamp that she has moved";

  // Her own step is the one that is undone, and what the agent did is still there when all is saved and read again.
  space.Move("12", {4, 2, 3});
  ASSERT_TRUE(space.KeepAll());
  EXPECT_TRUE(Settles(0));
  const TP now = space.Saved();
  // The text that was there and the one the agent placed. Her saving must neither drop the new one
  // nor double it.
  EXPECT_EQ(now.Textes.size(), 2u);
  EXPECT_EQ(std::ranges::count(now.Documents, "13", [](const TPDocument& one) { return *one.randomNumber; }), 0);
  ASSERT_EQ(now.Lumieres.size(), 1u);
  // The lamp is no longer where the earlier copy has it, so her own move was saved along with the
  // agent's work.
  EXPECT_NE(now.Lumieres[0].PositionX, saved.Lumieres[0].PositionX);
}

// Its changes come a few a frame. Until the last one is here, what is shown differs from what is saved.
TEST_F(AgentsTest, WhatIsOnItsWayIsNoChangeOfTheUserEither) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  TP saved = space.Saved();
  // Only the final text is saved, so each of the 39 steps before it shows something that differs
  // from the saved scene. A plain comparison of the two would count these as changes of hers.
  saved.Textes[0].Text = "Step 39";
  Json steps = Json::array();
  for (int i = 0; i < 40; ++i) steps.push_back({{"op", "update"}, {"id", "11"}, {"text", "Step " + std::to_string(i)}});
  Work(saved, steps);
  size_t most = 0;
  // Notes the highest count at every look, because a change that is counted for a few frames and
  // then vanishes would be missed at the end.
  const auto look = [&] {
    most = std::max(most, changes.Count());
    return Words("11") == "Step 39";
  };
  ASSERT_TRUE(Until(look));
  // Keeps looking for another second after the last step has arrived, in case the counter is
  // slower than the text.
  Until([&] { return !look(); }, 1);
  EXPECT_EQ(most, 0u);
}

// Its settings come as a whole. What somebody here has set meanwhile, and not saved yet, is none of the agent's.
TEST_F(AgentsTest, SettingsThatPeopleChangedMeanwhileStay) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  Element("11").SetElementBlob(R"({"locked":true})");
  ASSERT_TRUE(Settles(1));
  // The agent's settings leave out "locked". Replacing the whole blob would lose what was set here
  // a moment ago, so the two have to be joined key by key.
  Tell({{{"op", "update"}, {"id", "11"}, {"props", R"({"reach":4})"}}});
  ASSERT_TRUE(Until([&] { return Element("11").CurrentProps().find("reach") != std::string::npos; }));
  EXPECT_NE(Element("11").CurrentProps().find("locked"), std::string::npos);
}

TEST_F(AgentsTest, APathThatIsMovedTakesItsStopsAlong) {
  using Quelt::Creator::QueltPaths;
  ASSERT_TRUE(space.Enter());
  Element("11").SetElementBlob(R"({"path":{"name":"Round","stops":[{"pos":[0,1,0]},{"pos":[2,1,0]}]}})");
  ASSERT_TRUE(Until([] { return QueltPaths::Get("11") && QueltPaths::Get("11")->StopPositions().size() == 2; }));
  // The element must sit on its first stop before it is moved, since the shift of the path is
  // measured from there.
  QueltPaths::Get("11")->FollowFirstStop();
  ASSERT_TRUE(Until([&] { return Distance(Place("11"), {0, 1, 0}) < 0.01f; }));
  // From (0, 1, 0) to (3, 1, 4) is a shift of (3, 0, 4), which takes the second stop from (2, 1,
  // 0) to (5, 1, 4).
  Tell({{{"op", "update"}, {"id", "11"}, {"pos", {3, 1, 4}}}});
  EXPECT_TRUE(Until([] { return Distance(QueltPaths::Get("11")->StopPositions()[1], {5, 1, 4}) < 0.01f; }, 10));
  EXPECT_LT(Distance(Place("11"), {3, 1, 4}), 0.01f);
}

TEST_F(AgentsTest, HelpThoseWhoseDeviceHasNoToolsForEditing) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  // A device set to MOBILE can't edit, as the assertion below makes sure. Carrying out an agent's
  // work mustn't depend on the right to edit here.
  Scenes::Kept().Add("Device").Add<DeviceManager>(
      [](DeviceManager& device) { device.myDevice = DeviceManager::MOBILE; });
  ASSERT_FALSE(ScenePermissionService::Instance().CanEditScene());
  Tell({{{"op", "update"}, {"id", "11"}, {"text", "From afar"}}});
  EXPECT_TRUE(Until([&] { return Words("11") == "From afar"; }));
}

TEST_F(AgentsTest, UndoTakesBackWhatTheAgentDidAndLeavesTheRest) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  const TP before = space.Saved();
  TP after = before;
  after.Textes[0].Text = "Changed";
  after.Textes.push_back(Board("70", "New"));
  const Json board = Json::parse(Record::Write(after.Textes.back()));
  // The kind is a number here and a name in the first test, and both forms have to be understood.
  Work(after, {{{"op", "update"}, {"id", "11"}, {"text", "Changed"}},
               {{"op", "spawn"}, {"id", "70"}, {"type", "TPTexte"}, {"kind", 6}, {"data", board}},
               {{"op", "remove"}, {"id", "13"}}});
  ASSERT_TRUE(Until(
      [&] { return RuntimeMadeObject::WithId("70") && !RuntimeMadeObject::WithId("13") && Words("11") == "Changed"; }));
  // A change of her own, made after the agent's and not saved. The undo must leave it alone.
  space.Move("12", {1, 2, 3});

  // The picture was never taken out of what is saved here: it comes back as the service has it.
  space.Save(before);
  space.Delete("70");
  // The merge names no elements. The applier has to find out by comparing the room with what is
  // saved, which is why the saved scene is put back before this is sent.
  Tell({{{"op", "merge"}}});
  EXPECT_TRUE(Until([&] { return Words("11") == "Welcome"; }, 10));
  EXPECT_TRUE(Until([] { return !RuntimeMadeObject::WithId("70"); }, 10)) << "what it placed goes";
  EXPECT_TRUE(Until([] { return RuntimeMadeObject::WithId("13"); }, 10)) << "what it removed comes back";
  EXPECT_LT(Distance(Place("12"), {1, 2, 3}), 0.01f);
  // One change remains, her lamp. What the undo did in the room doesn't count as hers.
  EXPECT_TRUE(Settles(1));
}

TEST_F(AgentsTest, ABatchWaitsOnceForWhatIsMissing) {
  ASSERT_TRUE(space.Enter());
  Json ops = Json::array();
  // Forty updates for elements that don't exist stand before the one that can be carried out. If
  // each waited in turn, an eighth of a second apiece would already use up the five seconds
  // allowed below.
  for (int i = 0; i < 40; ++i) ops.push_back({{"op", "update"}, {"id", "gone" + std::to_string(i)}, {"name", "x"}});
  ops.push_back({{"op", "update"}, {"id", "11"}, {"text", "Last"}});
  Tell(ops);
  const double begun = Clock::RealTime();
  ASSERT_TRUE(Until([&] { return Words("11") == "Last"; }));
  EXPECT_LT(Clock::RealTime() - begun, 5);
}

// A table on a floor, as an agent sees it. Who plays here stands in the middle, and is no obstacle.
TEST_F(AgentsTest, AnAgentSeesWhereOneCanStand) {
  ASSERT_TRUE(space.Enter());
  // Mesh and collider are both a box of size one that the node's scale stretches, so what is drawn
  // and what is hit have the same extent.
  auto put = [&](const char* name, Vector3 middle, Vector3 size) -> Node& {
    Node& node = space.stage.Add(name);
    node.SetPosition(middle);
    node.SetLocalScale(size);
    node.Add<MeshRenderer>().SetMesh(Mesh::Box());
    node.Add<Collider>().SetBox({}, One);
    return node;
  };
  // The middle lies at -0.5 and the height is 1, which puts the floor's surface at 0. It reaches
  // from 45.5 to 54.5 along both x and z.
  put("Ground", {50, -0.5f, 50}, {9, 1, 9});
  // 0.7 plus half of the thickness of 0.1 puts the top at 0.75, the height that the map and the
  // probe below must find.
  Node& table = put("Table", {50, 0.7f, 50}, {1, 0.1f, 1});
  RuntimeMadeObject& element = table.Add<RuntimeMadeObject>();
  element.objectApiID = "table";
  space.stage.Run(0.1);

  const Task<Json> map = QueltMcpMapper::Map({});
  ASSERT_TRUE(Until([&] { return map.Done(); }));
  const Json drawn = map.Result();
  ASSERT_FALSE(drawn.contains("error")) << drawn;
  const std::vector<std::string> cells = Text::Split(drawn["cells"].get<std::string>(), ";");
  EXPECT_EQ(cells.size(), drawn["cols"].get<size_t>() * drawn["rows"].get<size_t>());
  // Cells are stored row by row from the origin, so the index is the row times the number of
  // columns, plus the column. The point must lie within the map, as nothing is clamped.
  const auto cell = [&](float x, float z) {
    const double size = drawn["cell"], column = std::floor((x - drawn["origin"][0].get<double>()) / size),
                 row = std::floor((z - drawn["origin"][1].get<double>()) / size);
    return cells[static_cast<size_t>(row * drawn["cols"].get<double>() + column)];
  };
  // The 75 is the table's top in hundredths. The person standing in the middle must not change
  // what this cell says.
  EXPECT_TRUE(cell(50, 50).starts_with("75,0eb")) << cell(50, 50);

  // The first probe gives no direction and goes straight down: from 5 to 0.75 makes 4.25. The
  // second starts beyond the floor and points upwards, so it hits nothing and yields null.
  const Json hits = AgentSight::Probe({{{"from", {50, 5, 50}}}, {{"from", {90, 5, 90}}, {"dir", {0, 1, 0}}}})["hits"];
  EXPECT_EQ(hits[0]["id"], "table");
  EXPECT_EQ(hits[0]["point"], Json({50.0, 0.75, 50.0}));
  EXPECT_EQ(hits[0]["distance"], 4.25);
  EXPECT_TRUE(hits[1].is_null());
  const Json things = AgentSight::Elements({{"near", {50, 0, 50}}, {"radius", 1}})["objects"];
  ASSERT_EQ(things.size(), 1u);
  // The box is given relative to the element's position: half of its size each way. In the space,
  // the same corner would be (50.5, 0.75, 50.5).
  EXPECT_EQ(things[0]["box"]["max"], Json({0.5, 0.05, 0.5}));
}

TEST_F(AgentsTest, MotionsAreOnlyFetchedFromPublicPlaces) {
  // Returns the error text of an import, or an empty one if it reports none.
  const auto import = [&](const std::string& url) {
    const Task<Json> done = QueltMcpAnimationImport::Run(url, "", "", "");
    EXPECT_TRUE(Until([&] { return done.Done(); }));
    return done.Done() ? TextOf(done.Result(), "error") : "";
  };
  EXPECT_EQ(import(""), "No file link.");
  // The ending is judged before anything is fetched. The link with .GLB further down gets past
  // this check, so capitals don't matter.
  EXPECT_EQ(import("https://example.org/walk.bvh"), "This app reads .fbx, .glb animations, not \".bvh\".");
  constexpr const char* Refused = "The file could not be downloaded: it is no public https address";
  EXPECT_EQ(import("http://example.org/walk.glb"), Refused);
  // Another service on this machine, with whatever certificate.
  EXPECT_TRUE(import("https://127.0.0.1:1/walk.GLB").starts_with("The file could not be downloaded"));
  // A 404 can only come from a server that was really asked. The app's own service is thus
  // allowed, although other places on this machine are refused.
  EXPECT_EQ(import(Online::Backend().address + "/outputs/nothing.glb"),
            "The file could not be downloaded: 404 Not Found");
}

}  // namespace

// ---- questions that come unasked

TEST(AgentConsentTest, IsNeverGivenByAccident) {
  Stage stage(StartQuelt);
  const char* Yes = "QueltPopup/Blocker/Panel/Buttons/ConfirmButton";
  auto ask = [] { return UnaskedQuestion::Ask({.title = "Open?", .confirm = "Yes", .cancel = "No"}); };
  // An ordinary question is already open when the agent's arrives. The Enter below must answer
  // this one and not touch the one in the queue.
  Task<Answer> other = QueltPopup::Ask({.title = "Save?", .confirm = "Yes", .cancel = "No"});
  Task<Answer> asked = ask();
  stage.Run(0.2);
  stage.Press(Key::Enter);
  EXPECT_EQ(other.Result(), Answer::Yes) << "it waits for its turn";
  stage.Run(0.2);
  ASSERT_TRUE(QueltPopup::IsOpen());
  // Somebody typing or clicking as the question appears hasn't read it. Neither key nor click may
  // settle it this early, while the same click counts a second later.
  stage.Press(Key::Enter);
  stage.Press(Key::Escape);
  stage.Click(Yes);
  stage.Run(0.2);
  EXPECT_FALSE(asked.Done());
  stage.Run(1);
  stage.Click(Yes);
  stage.Run(0.1);
  ASSERT_TRUE(asked.Done());
  EXPECT_EQ(asked.Result(), Answer::Yes);

  asked = ask();
  stage.Run(0.2);
  // An ordinary question pushes the unasked one aside. Its asker hears Replaced and not a no, so
  // it can tell that nobody has decided.
  other = QueltPopup::Ask({.title = "Save?", .confirm = "Yes", .cancel = "No"});
  stage.Run(0.2);
  EXPECT_EQ(asked.Result(), Answer::Replaced);
  stage.Press(Key::Enter);
  EXPECT_EQ(other.Result(), Answer::Yes) << "others take keys as before";
}

// ---- what an agent may have fetched

TEST(PublicFileTest, KeepsOutOfTheNetworkHere) {
  // The second one lies just past the private block that runs from 172.16 to 172.31. The list
  // below has an address from near each end of that block.
  for (const char* good : {"93.184.216.34", "172.32.0.1", "2606:2800:220:1::1"})
    EXPECT_TRUE(PublicFile::IsPublic(good));
  // Two of the IPv6 forms carry a private IPv4 address inside them: one behind ::ffff:, the other
  // behind 2002:, where a00:1 is the same address in hexadecimal. A look at the outer form alone
  // would miss them. A bare name such as "router" is no address and doesn't count as public
  // either.
  for (const char* bad : {"127.0.0.1", "10.1.2.3", "192.168.1.1", "172.16.0.1", "172.31.255.255", "169.254.169.254",
                          "100.64.0.1", "0.0.0.0", "224.0.0.1", "255.255.255.255", "::1", "fe80::1", "fd00::1",
                          "::ffff:10.0.0.1", "2002:a00:1::1", "router"})
    EXPECT_FALSE(PublicFile::IsPublic(bad)) << bad;
}
