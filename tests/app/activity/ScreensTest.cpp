// Screens on the faces of things: what they show, to whom, and what they fetch for that.
#include "app/activity/results/NewSession.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/screens/QueltScreenNotices.h"
#include "app/activity/screens/ScreenLinks.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/activity/screens/ScreenSurface.h"
#include "app/activity/screens/ScreenValues.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/files/Pixels.h"
#include "engine/film/FilmPlayer.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// A new value goes into the text of every language that is there, not just the one named: French
// gets {2} and {3} too, which shows after the removal. RemoveValue counts from 0 and placeholders
// from 1, so RemoveValue(0) takes {1} away, and {2} and {3} become {1} and {2}.
TEST(ScreenLine, PlaceholdersFollowTheirValues) {
  ScreenLine line;
  line.AddValue("players", "fr");
  EXPECT_EQ(line.text.ByLanguage.size(), 1);
  EXPECT_EQ(line.text.In("fr"), "{1}");
  line.text.Set("en", "In: {1}");
  for (const char* token : {"var:a", "var:b"}) line.AddValue(token, "en");
  EXPECT_EQ(line.text.In("en"), "In: {1} {2} {3}");
  line.RemoveValue(0);
  EXPECT_EQ(line.text.In("en"), "In: {1} {2}");
  EXPECT_EQ(line.text.In("fr"), "{1} {2}");
  EXPECT_EQ(line.values, (std::vector<std::string>{"var:a", "var:b"}));
}

// Only decimals are rounded, 2.504 to 2.5. A leading zero marks a code and stays, and 123456789
// must not lose digits, as it would in a float, which can't hold it exactly.
TEST(ScreenValues, RoundNumbersAndLeaveCodes) {
  for (const auto& [raw, words] : std::map<std::string, std::string>{
           {"0417", "0417"}, {"123456789", "123456789"}, {"-3", "-3"}, {"2.504", "2.5"}, {"red", "red"}})
    EXPECT_EQ(ScreenValues::Words(raw), words);
}

TEST(ScreenFace, LiesWhereItsBlockSays) {
  Stage stage;
  Node& thing = stage.Add("Board");
  thing.SetLocalScale({2, 2, 2});
  thing.SetRotation(Quaternion::Around(Up, 90));  // its front looks along x
  // The box is given by its size around the thing's centre, before the scale of 2 is applied.
  const auto face = [&](Vector3 size, const ScreenBlock& block) {
    return ScreenFace::Of(thing, {size * -0.5f, size * 0.5f}, block);
  };
  const ScreenFace wide = face({1, 0.5f, 0.1f}, {});
  // The depth 0.1 becomes 0.2 by the scale, and half of it is 0.1. InFront keeps the picture just
  // off the surface.
  EXPECT_NEAR(wide.place.x, 0.1f + ScreenFace::InFront, 1e-4f);
  EXPECT_NEAR((wide.size - Vector2{2, 1}).Length(), 0, 1e-4f);
  EXPECT_NEAR((wide.turn * Forward).x, -1, 1e-4f) << "it is read from outside";
  // Here the widest side faces the thing's own x, which the turn by 90 degrees points along -z:
  // 0.1 for half the depth and about 0.004 for InFront.
  EXPECT_NEAR(face({0.1f, 0.5f, 1}, {}).place.z, -0.104f, 1e-4f) << "the widest side of another shape";

  // Offsets are shares of the box: 0.25 of the width 2 moves it by 0.5 to the reader's right, and
  // 0.5 of the depth 0.2 takes it 0.1 inward. So only InFront is left of x.
  ScreenBlock moved{.picX = 0.25f, .picZ = 0.5f, .picSize = 0.5f};
  const ScreenFace inside = face({1, 0.5f, 0.1f}, moved);
  EXPECT_NEAR(inside.place.x, ScreenFace::InFront, 1e-4f);
  EXPECT_NEAR(inside.place.z, 0.5f, 1e-4f) << "to the right of who reads it";
  EXPECT_NEAR((inside.size - Vector2{1, 0.5f}).Length(), 0, 1e-4f);
  // The thing is 0.02 wide after scaling, less than a screen may be, so the width is raised to
  // Least.
  EXPECT_NEAR(face({0.01f, 0.01f, 0.01f}, {}).size.x, ScreenFace::Least, 1e-5f);
}

TEST(ScreenFace, ANewScreenLooksAtItsMaker) {
  Stage stage;
  struct Case {
    Vector3 size, eye;
    const char* face;
  };
  // For a cube, the direction in which the eye is farthest decides. A flat board gives its broad
  // side even if the eye is nearly beside it: from {5, 0, 0.1} it is still "front", not the narrow
  // "right".
  for (const Case& is :
       {Case{{1, 1, 1}, {3, 0, 1}, "right"}, Case{{1, 1, 1}, {-3, 0, 1}, "left"}, Case{{1, 1, 1}, {0, 0, -3}, "back"},
        Case{{2, 1, 0.1f}, {5, 0, 0.1f}, "front"}, Case{{0.1f, 1, 2}, {-0.1f, 0, 5}, "left"}}) {
    Node& thing = stage.Add("Thing");
    thing.Add<MeshRenderer>().SetMesh(Mesh::Box());
    thing.SetLocalScale(is.size);
    EXPECT_EQ(ScreenFace::FaceToward(thing, is.eye), std::string(is.face));
  }
}

// "13" is a picture with a screen on its face.
struct ScreensTest : LearnersTest {
  // The block is put into the record as it is written, so it must be valid JSON. The hunt lies on
  // the first text, which is "11" in the tests below. The wait ends only when the screen is there,
  // and the short run after it gives its surface time to be built.
  void Open(const std::string& block = "{}") {
    TP level = Level();
    level.Textes[0].properties = R"({"hunt":{"name":"Eggs","find":[{"tag":"egg","count":3}]}})";
    level.Documents[0].properties = R"({"screen":)" + block + "}";
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltObjectScreen::Find("13"); }));
    stage.Run(0.6);
  }
  // Looked up at each call, since a test may have the screen replaced. It must exist, or there is
  // nothing to refer to.
  static QueltObjectScreen& It() { return *QueltObjectScreen::Find("13"); }
  // What a reader would see: the text after layout, without the zero-width spaces in it. No
  // surface gives no words, so an empty result can mean a dark screen as well as an empty one.
  static std::vector<std::string> Read(const QueltObjectScreen& screen = It()) {
    std::vector<std::string> words;
    if (!screen.surface()) return words;
    for (const Label* label : screen.surface()->node().AllBelow<Label>(false)) {
      if (!label->text().empty()) words.push_back(Text::Replace(label->layout().text(), "\u200B", ""));
    }
    return words;
  }
  using Words = std::vector<std::string>;
};

TEST_F(ScreensTest, ShowsWhatIsLiveAndWhatOthersPutOnIt) {
  // Three placeholders but two values: {3} has nothing to show and stays as it is written.
  Open(R"({"content":{"lines":[{"text":"{1} of {2} {3}","values":["viewer.name","players"]}]}})");
  EXPECT_EQ(Read(), (Words{Net::NameOf(Net::Me()) + " of 1 {3}"}));

  // The text holds a backslash and an n, as somebody would type them, and that makes two lines.
  // The tag is shown letter by letter.
  It().ShowText("Big <size=900%>\\nsmall");
  CatchUp();
  EXPECT_EQ(Read(), (Words{"Big <size=900%>", "small"})) << "nothing that is typed is markup";
  EXPECT_EQ(It().Content().lines[0].size, std::string("l"));
  const auto shared = Net::RoomInfo("sc.13");
  EXPECT_NE(shared.find(R"("source":null)"), std::string_view::npos) << shared;

  // An empty list of people means nobody, while leaving the list out means everybody. "Nobody's"
  // must therefore not replace "Mine".
  const QueltObjectScreen::People me{Net::Me()}, nobody;
  It().ShowText("Mine", me);
  It().ShowText("Nobody's", nobody);
  EXPECT_EQ(Read(), Words{"Mine"});
  Net::SetRoomInfo("sc.13", "no record");  // by a program that is older, or broken
  // Empty content takes away what was shown to this person alone. What remains in the room can't
  // be read as a record, and the screen must bear that and show its one line.
  It().Show({}, me);
  CatchUp();
  EXPECT_EQ(Read().size(), 1);
  // Without people, this clears the room's entry, so the screen's own content returns.
  It().Show({});
  CatchUp();
  EXPECT_EQ(Read(), (Words{Net::NameOf(Net::Me()) + " of 1 {3}"}));
  EXPECT_EQ(Net::RoomInfo("sc.13"), "");
  for (bool shown : {false, true}) {  // with the thing itself
    It().element().SetMeshRenderer(shown);
    stage.Frame();
    EXPECT_EQ(It().surface() != nullptr, shown);
  }
}

// The long heading has to shrink to fit the width. Its size after layout is compared, and it must
// still exceed the "m" line, and that one the "s" line.
TEST_F(ScreensTest, AHeadingIsLargerThanWhatStandsBelowIt) {
  Open(R"({"content":{"lines":[{"text":"Short","size":"m"},{"text":"tiny","size":"s"},
      {"text":"A heading that is much too long for the width of this picture, whatever its letters","size":"l"}]}})");
  const auto lines = It().surface()->node().AllBelow<Label>(false);
  ASSERT_EQ(lines.size(), 3u);
  const auto size = [&](int line) { return lines[static_cast<size_t>(line)]->layout().size(); };
  EXPECT_GT(size(2), size(0));
  EXPECT_GT(size(0), size(1));
}

TEST_F(ScreensTest, WhoBeginsAnewReadsWhatEverybodyReads) {
  Open(R"({"content":{"lines":[{"text":"Welcome"}]}})");
  It().ShowText("For you alone", QueltObjectScreen::People{Net::Me()});
  ASSERT_EQ(Read(), Words{"For you alone"});
  NewSession::For(*Net::Me());
  EXPECT_TRUE(Until([] { return Read() == Words{"Welcome"}; }, 5));
}

TEST_F(ScreensTest, ListsRankPeople) {
  // The hunt is named "Eggs" and found as "eggs", so capitals don't matter.
  Open(R"({"content":{"kind":"list","source":"hunt","target":"eggs","top":2}})");
  const std::string me = Net::NameOf(Net::Me());
  EXPECT_EQ(Read(), (Words{"Eggs", "1.  " + me, "0 / 3"}));
  Guest* guest = nullptr;
  for (const char* name : {"ben", "lena"}) {
    guest = &Come(name);
  }
  // Two of three found puts lena first. With top 2 there is room for one more, and ben, who has
  // none either, is left out.
  guest->client->SetProperties(guest->client->me(), {{"hn.11", R"({"f":["tag:egg:1","tag:egg:2"]})"}});
  EXPECT_TRUE(Until([&] { return Read() == Words{"Eggs", "1.  lena", "2 / 3", "2.  " + me, "0 / 3"}; }));
  RoomPlayer* lena = Net::Find(guest->actor());
  QueltScore::Add("points", 5, {lena});
  CatchUp();
  const auto* board = ScreenLists::Get("leaderboard");
  ASSERT_TRUE(board);
  const ScreenLists::Rows rows = board->rows("points", 2);
  // The size is asserted before the rows are read by index.
  ASSERT_EQ(rows.size(), 2);
  EXPECT_EQ(rows[0], (ScreenLists::Row{"lena", "5"}));
  // Lena has 5, and the other two have 0 and share place 2. A third row doesn't make a third
  // place.
  EXPECT_EQ(board->rows("points", 3).back().place, 2u) << "both have none";
  EXPECT_TRUE(board->rows("gone", 2).empty());
}

TEST_F(ScreensTest, AListOfWhoIsInAZoneFollowsWhoReadsIt) {
  Open(R"({"content":{"kind":"list","source":"zone","target":"11"}})");
  RuntimeMadeObject& zone = *RuntimeMadeObject::WithId("11");
  // The element that held the hunt becomes a zone, and the next line moves it to the middle of the
  // floor. It reaches 2 to each side, so a walker at x = 9 is outside.
  zone.SetElementBlob(R"({"zone":{"name":"Hall","shape":{"size":[4,4,3]}}})");
  zone.node().SetLocalPose({}, {}, One);
  stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
  SomebodyWhoWalks(stage, {9, 0, 0});
  stage.Run(2);
  for (const bool in : {true, false}) {
    PlayerMovement::Instance()->changeMyPosition({in ? 0.0f : 9.0f, 0, 0});
    stage.Run(3);
    // A bool compared with a count: named once while inside, not at all after leaving.
    EXPECT_EQ(std::ranges::count(Read(), "1.  " + Net::NameOf(Net::Me())), in);
  }
}

TEST_F(ScreensTest, ScriptsShowThingsAndHearWhoHasSeenThem) {
  Open(R"({"content":{"lines":[{"text":"Own"}],"pictures":["a.png"]}})");
  TestPage page;
  const Variable& seen = page.Add("seen", VariableType::Int);
  // Each run starts both scripts, the one that shows something and the one that counts in "seen"
  // when a message has been seen.
  const auto run = [&](UnifiedBlock block) {
    page.Run({AtStart({std::move(block)}),
              Script("trigger_screen_message_seen", {{"screen", "13"}},
                     {Block("variables_change_variable", {{"variable", "seen"}, {"amount", 1}})})});
    CatchUp();
    stage.Run(0.1);
  };
  // The screen is named with capitals and spaces around it and is found all the same. The content
  // is returned as a copy, so it can be checked after the call.
  const auto show = [&](const char* content) {
    run(Block("screens_show", {{"content", content}, {"screen", " HILLS "}, {"audience", "All users connected"}}));
    return It().Content();
  };
  EXPECT_EQ(show("pic:a.png").pictures, std::vector<std::string>{"a.png"});
  EXPECT_EQ(show("list:hunt:11").target, "11");
  // "blank" shows an empty screen. It doesn't bring back the screen's own line, as "list:hunt"
  // does, which names no target.
  EXPECT_TRUE(show("blank").lines.empty());
  EXPECT_EQ(show("list:hunt").lines.size(), 1) << "its own, as nothing else is meant";
  // Meant for one person, so it is shown here and nothing is written to the room.
  run(Block("screens_show_text", {{"text", "Hello"}, {"screen", "13"}, {"audience", "User who triggered event"}}));
  EXPECT_EQ(Read(), Words{"Hello"});
  EXPECT_EQ(Net::RoomInfo("sc.13"), "");
  SomebodyWhoWalks(stage, {4, 0, 1});
  run(Block("screens_message", {{"title", "A"}, {"message", "B"}, {"screen", "13"}, {"audience", "All"}}));
  EXPECT_EQ(Read(), (Words{"A", "B"}));
  // Counted once for the message, now that somebody stands near. The contents shown before it add
  // nothing.
  EXPECT_EQ(seen.Int(), 1);
}

TEST_F(ScreensTest, ABellRingsForWhatEverybodyShallSee) {
  Open();
  Node& me = SomebodyWhoWalks(stage, {4, 0, -3});
  std::vector<std::string> seen;
  QueltScreenNotices::Seen->Listen(Action<const std::string&>([&](const std::string& id) { seen.push_back(id); }));
  It().ShowText("Mine", {{Net::Me()}});
  // A title of spaces counts as none, so only the message stands there, with its tags as typed.
  QueltScreenNotices::Send(It(), " ", "Come <b>here</b>");
  CatchUp();
  EXPECT_EQ(Read(), Words{"Come <b>here</b>"}) << "nobody is left out because they were shown something else";
  EXPECT_TRUE(stage.Has("ScreenBell"));
  // Sent and cleared before either has gone through: the later one wins, and no bell stays behind.
  QueltScreenNotices::Send(It(), "News", "Look");
  QueltScreenNotices::Clear(It());
  CatchUp();
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("ScreenBell"));
  QueltScreenNotices::Send(It(), "News", "Look");
  CatchUp();
  EXPECT_EQ(Read(), (Words{"News", "Look"}));
  // She could read it from a distance, but it counts as seen only once she has come closer. Then
  // the id is told once and the bell goes.
  EXPECT_TRUE(seen.empty());
  me.SetPosition({4, 0, 0.5f});
  stage.Run(0.1);
  EXPECT_EQ(seen, std::vector<std::string>{"13"});
  EXPECT_FALSE(stage.Has("ScreenBell"));
}

TEST_F(ScreensTest, OthersShowThingsHereOnlyWhereAScriptOrAHostMay) {
  Open();
  Guest& lena = Come("lena");
  const auto tell = [&] {
    // Sent straight to this device by a learner who is no host, so it must change nothing.
    lena.client->post.RaiseTo(Net::Me()->actor, 71,
                              RoomList{"screen.show", R"({"id":"13","content":{"lines":[{"text":"Hers"}]}})"});
    CatchUp();
  };
  tell();
  EXPECT_TRUE(Read().empty());
  // What scripts show for everybody, also to those who come later.
  lena.client->SetRoomProperties({{"sc.13", R"({"lines":[{"text":"For all"}]})"}});
  ASSERT_TRUE(Until([&] { return Read() == Words{"For all"}; }));
}

TEST_F(ScreensTest, AFilmRunsWhileSomebodyNoticesIt) {
  FilmPlayer::patient = true;
  Open(R"({"readFrom":5,"content":{"kind":"pictures","pictures":["films/rising.mp4"]}})");
  // The film is put into the cache first, so that showing it needs nothing from the service.
  ASSERT_TRUE(CacheSystem::Instance->Keep("films/rising.mp4", *Files::Read(Fixture("engine/film/rising.mp4"))));
  It().ShowPicture("films/rising.mp4");
  CatchUp();
  // The camera is added only if no eye is there yet, so there is never a second one.
  if (!QueltViewer::Eye()) {
    Node& camera = stage.Add("Eye");
    camera.tag = "MainCamera";
    camera.Add<Camera>();
  }
  Node& eye = *QueltViewer::Eye();
  const auto film = [] { return It().surface()->node().Below<FilmPlayer>(); };
  // The film is looked for anew each time and checked before it is asked, as it may not be built
  // yet.
  ASSERT_TRUE(Until([&] { return film() && film()->playing(); }));
  eye.SetPosition({4, 0, 32});  // it looks the other way
  EXPECT_TRUE(Until([&] { return !film()->playing(); }));
  // Same place, only turned around: it is the direction of view that stops the film and starts it
  // again.
  eye.SetRotation(Quaternion::Around(Up, 180));
  EXPECT_TRUE(Until([&] { return film()->playing(); }));
}

TEST_F(ScreensTest, APictureThatDidNotComeIsAskedForAgain) {
  Open(R"({"content":{"kind":"pictures","pictures":["files/late.png"]}})");
  CatchUp();
  stage.Run(1);
  ASSERT_FALSE(It().surface()->picture());
  const std::vector<uint8_t> file = Pixels(8, 8).EncodePng();
  // The file turns up only after a first try has left the screen without a picture. Nothing tells
  // the screen of it here, so it must ask again by itself.
  CreatorPictures::Keep("files/late.png", {file.begin(), file.end()});
  EXPECT_TRUE(Until([] { return It().surface()->picture(); }));
}

TEST_F(ScreensTest, IsWrittenOnceThePointerLetsGo) {
  Open();
  // Reads the stored record and not what the screen holds, with 0 where nothing is written yet.
  const auto saved = [] { return QueltRecords::Read(It().element(), "screen")->value("picX", 0.0f); };
  stage.HoldMouse(true);
  // While the button is down, Look() already shows the change, but the record stays as it was.
  It().ChangeSoon().picX = 0.2f;
  stage.Run(1);
  EXPECT_EQ(It().Look().picX, 0.2f);
  EXPECT_EQ(saved(), 0);
  // Comes between the change and its writing. Both must survive, so the late writing may touch
  // only picX and not put back the whole block as it was when dragging began.
  QueltRecords::Change(It(), [](ScreenBlock& block) { block.style = ScreenBlock::Paper; });  // by somebody else
  stage.HoldMouse(false);
  stage.Run(0.5);
  EXPECT_NEAR(saved(), 0.2f, 1e-5f);
  EXPECT_EQ(It().block().style, std::string("paper"));
}

// A plain picture is found as a screen but has no surface until something is shown, and loses it
// again afterwards.
TEST_F(ScreensTest, PicturesAreScreensAsSoonAsSomethingIsShownOnThem) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([] { return QueltObjectScreen::Find("13"); }));
  EXPECT_FALSE(It().surface());
  It().ShowText("Now");
  CatchUp();
  EXPECT_EQ(Read(), Words{"Now"});
  It().Show({});
  CatchUp();
  EXPECT_FALSE(It().surface());
  // It is made a real screen, and that is taken away again.
  QueltRecords::Write(It().element(), "screen", Json::object());
  ASSERT_TRUE(Until([] { return !It().IsMedia(); }));
  // The real screen takes the place of the one the picture had; two for one thing would both be
  // listed.
  EXPECT_EQ(QueltObjectScreen::Present().size(), 1);
  It().Remove();
  // Between the removal and the picture's return there may be no screen, so Find is checked before
  // IsMedia.
  EXPECT_TRUE(Until([] { return QueltObjectScreen::Find("13") && It().IsMedia(); }));
}

TEST_F(ScreensTest, FetchesOnlyWhatTheServiceKeepsOrTheSceneNames) {
  // The scene names a.png alone. That allows this one address, not others from the same host.
  Open(R"({"content":{"kind":"pictures","pictures":["https://museum.example/a.png"]}})");
  for (const auto& [link, may] : std::initializer_list<std::pair<const char*, bool>>{
           {"https://museum.example/a.png", true},
           {"https://museum.example/b.png", false},
           {"files/b.png", true},
           {"http:/elsewhere.example/a.mp4", false},
           {"//elsewhere.example/a.png", true},  // read as a file of the service
           {"", false}})
    EXPECT_EQ(ScreenLinks::MayFetch(link), may) << link;
  const std::string home = backend.service.address();
  EXPECT_TRUE(ScreenLinks::MayFetch(home + "/files/a.png"));
  // It begins with the same letters as the service's address but is another host, so comparing
  // beginnings isn't enough.
  EXPECT_FALSE(ScreenLinks::MayFetch(home + ".elsewhere.example/a.png"));
}

TEST_F(ScreensTest, AThingThatTurnsKeepsItsPicture) {
  Open(R"({"content":{"kind":"pictures","pictures":["a.png","b.png"],"every":5}})");
  const Node* frame = It().surface()->node().Find("Frame");
  // The reference turns false when the node is gone, which would show that the surface was built a
  // second time.
  Ref<Node> first(const_cast<Node*>(frame));
  const Vector3 before = It().surface()->node().position();
  for (int i = 0; i < 20; ++i) {
    It().node().SetRotation(Quaternion::Around(Up, static_cast<float>(i) * 31));
    stage.Run(0.1);
  }
  EXPECT_TRUE(first) << "nothing was built anew";
  EXPECT_GT(Distance(before, It().surface()->node().position()), 0.001f) << "it went with the thing";
  EXPECT_EQ(It().surface()->link(), "a.png");
  // Roughly 0.6 + 2 + 3.5 = 6.1 seconds since it opened, past the first change at 5. Another 5
  // pass the change at 10, and with two pictures the first comes round again. Turning must not
  // start that count anew.
  stage.Run(3.5);
  EXPECT_EQ(It().surface()->link(), "b.png");
  stage.Run(5);
  EXPECT_EQ(It().surface()->link(), "a.png");
}

}  // namespace
