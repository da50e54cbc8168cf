// What a room's screen offers beside the room: the map, the card of tools, the microphone.
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/VisualArea.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PeopleBefore.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/map/MapBlip.h"
#include "app/room/map/QueltMiniMap.h"
#include "app/space/nodes/ElementText.h"
#include "base/Rects.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/RoomScreen.h"

namespace {

struct RoomScreenTest : RoomScreen {
  QueltMiniMap* map = nullptr;
  // The map hangs below the MainSceneUI, which is there only after Enter. Use this instead of
  // Enter wherever a test needs the map, and note that map is null until then.
  void Open(DeviceManager::device device = DeviceManager::PC) {
    Enter(device);
    map = &QueltMiniMap::Build(MainSceneUI::Instance->node());
    stage.Run(0.3);
  }
  // At a scale of 1/150 the plate of 240 by 28 is 1.6 by about 0.19 metres. Tests read from the
  // alpha of its Group whether the name is seen: 1 is whole, 0 is gone.
  Node& AddName() {  // as people and things have them
    Node& name = stage.Add("Name");
    name.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
    name.SetLocalScale(One / 150);
    name.Need<Box>().SetSize({240, 28});
    QueltTagFacing::On(&name, 28);
    return name;
  }
  int Marks() {
    int count = 0;
    // A mark may exist and be switched off, so only active ones count.
    for (const Node* mark : stage.Find("MapChrome").children()) count += mark->name == "Blip" && mark->active();
    return count;
  }
};

TEST_F(RoomScreenTest, TheMapMarksWhoIsNearAndKeepsItsBounds) {
  Open();
  ASSERT_TRUE(QueltMiniMap::Showing());
  Node& friendly = stage.Add("Friend");
  friendly.SetLocalPosition(player->position() + Right * 4);
  MapBlip::AddBlip(friendly);
  // 60 metres away lies beyond the edge even at the widest view of 34, so this one may not be
  // marked at any zoom.
  MapBlip::AddBlip(stage.Add("Far")).node().SetLocalPosition({60, 0, 0});
  stage.Run(0.2);
  EXPECT_EQ(Marks(), 1);
  const Box& mark = *stage.Find("MapChrome/Blip").Get<Box>();
  // Half the diameter stands for Across metres, so 4 metres to the right become 4 / Across of that
  // half.
  EXPECT_NEAR(mark.anchoredPosition().x, 4 * QueltMiniMap::Diameter / 2 / QueltMiniMap::Across, 1);
  // The third click changes nothing, as 6 is the lower bound. The 30 steps outwards below stop at
  // 34 in the same way.
  for (float size : {7.4f, 6.0f, 6.0f}) {
    stage.Click("MapControls/ZoomIn");
    EXPECT_NEAR(map->size(), size, 0.001f);
  }
  for (int i = 0; i < 30; ++i) map->ZoomOut();
  EXPECT_EQ(map->size(), 34);
  stage.Run(0.2);
  EXPECT_EQ(Marks(), 1);
  // Works for as long as it lives, here to the end of the test.
  const Presence::Limit hidden(friendly, Presence::Unseen);
  stage.Run(0.2);
  EXPECT_EQ(Marks(), 0);
}

TEST_F(RoomScreenTest, OnTheMapNobodyCoversSomebodyElse) {
  Open();
  // Just inside the upper edge of the map, where the letter for north stands. The three people are
  // only 0.1 metres apart, so without being spread their marks would lie on each other and on the
  // letter.
  const Vector3 there = player->position() + Forward * (QueltMiniMap::Across - 1.5f);  // below the letter
  for (int i = 0; i < 3; ++i) {
    Node& person = stage.Add("Friend");
    person.SetPosition(there + Right * (0.1f * static_cast<float>(i)));
    MapBlip::AddPerson(person, [](Node&, float) {});
  }
  stage.Run(0.3);
  std::vector<Rect> taken{PixelArea(stage.Find("MapChrome/North"), stage.Find("MapChrome/North").Get<Box>()->rect())};
  for (const Node* mark : stage.Find("MapChrome").children()) {
    if (mark->name != "Blip") continue;
    const Rect area = PixelArea(*mark, mark->Get<Box>()->rect());
    // Compares the distance of the middles with 0.9 of the mean width: two marks 20 wide have to
    // be more than 18 apart, so they may touch but hardly overlap.
    for (const Rect& other : taken)
      EXPECT_GT((area.center() - other.center()).Length(), 0.9f * (area.width + other.width) / 2);
    taken.push_back(area);
  }
  // The letter and three people. Without this, a map that simply left out a mark would pass.
  EXPECT_EQ(taken.size(), 4u);
}

// Its camera looks again and again. Where it sees something new, it also draws within the same frame.
struct MapDrawings : Object {
  int count = 0;
  int64_t lookedIn = -1;  // frame
  void Hear(Camera& camera) {
    // exchange stores the present frame and gives back the one before, so only a second look
    // within the same frame counts. With looks in frames 5, 7 and 7, only the last adds one. The
    // -1 at the start equals no frame.
    if (camera.node().name == "MapEye") count += std::exchange(lookedIn, Clock::Frame()) == Clock::Frame();
  }
};

TEST_F(RoomScreenTest, TheMapIsDrawnAnewOnlyWhenItShowsSomethingElse) {
  Open();
  Frames::SetDrawsScreen(true);
  const auto drawings = Make<MapDrawings>();
  Camera::beforeEach().Listen(drawings.Get(), &MapDrawings::Hear);
  // Starts again from zero, so each call tells only of its own time.
  const auto drawn = [&](double seconds) {
    drawings->count = 0;
    stage.Run(seconds);
    return drawings->count;
  };
  EXPECT_GT(drawn(1), 0);
  EXPECT_EQ(drawn(2), 0) << "nobody moves";
  // wide is the depth along z: 4 makes something like a wall, 0.5 a piece of furniture. The map
  // has to follow the first and pass over the second.
  const auto addBox = [&](float wide) -> Node& {
    Node& box = stage.Add("Box");
    box.SetPosition(player->position() + Right * 3);
    box.SetLocalScale({1, 1, wide});
    box.Add<MeshRenderer>([](MeshRenderer& made) {
      made.SetMesh(Mesh::Box());
      made.SetMaterial(Make<Material>(Shader::Lit()));
    });
    return box;
  };
  Node& wall = addBox(4);
  EXPECT_GT(drawn(0.5), 0);
  EXPECT_EQ(drawn(1), 0);
  wall.SetPosition(player->position() + Right * 4);
  EXPECT_GT(drawn(0.5), 0);
  EXPECT_EQ(drawn(1), 0);
  Node& chair = addBox(0.5f);
  // Whatever the map does when the chair is put there is over after this; only its being moved is
  // measured.
  stage.Run(2);
  chair.SetPosition(player->position() + Right * 2);
  EXPECT_EQ(drawn(1), 0) << "furniture isn't on it";
}

TEST_F(RoomScreenTest, TheMapGivesWayToPanelsAndComesBackAsItWas) {
  Open();
  // Folded first, since that isn't how the map begins here: so one can tell whether it comes back
  // as it was or merely starts afresh.
  stage.Click("MapControls/Fold");
  stage.Run(0.1);
  EXPECT_FALSE(stage.Find("Map/background").shown());
  stage.Click("ToolRail/Tools");
  stage.Run(0.1);
  EXPECT_FALSE(stage.Find("Map").shown());
  stage.Click("ToolsCard/Head/HideLeftMenu");
  stage.Run(0.1);
  EXPECT_TRUE(stage.Find("Map/MapControls/Fold").shown());
  EXPECT_FALSE(stage.Find("Map/background").shown());
  stage.Click("MapControls/Fold");
  EXPECT_TRUE(stage.Find("Map/background").shown());
}

TEST_F(RoomScreenTest, NamesStandBesideTheMapOrAreGone) {
  using Quelt::UI::ClearOfCards;
  Open();
  Node& name = AddName();
  // Puts the name on the ray through the pixel and gives it a second to step aside or fade. Only
  // full alpha counts as seen, so a name that is half gone fails.
  const auto isSeenAt = [&](Vector2 pixel) {
    name.SetPosition(Camera::Main()->Through(pixel).At(4));
    stage.Run(1);
    return name.Get<Group>()->alpha() == 1;
  };
  EXPECT_TRUE(isSeenAt(stage.Reach("MapControls/ZoomIn")));
  // Being seen isn't enough: the name was put right behind a button of the map, so the place where
  // it now stands has to be free of cards.
  EXPECT_TRUE(ClearOfCards::ShowsRoom(ClearOfCards::AreaOf(*name.Get<Box>(), *Camera::Main()).value_or(Rect())));
  EXPECT_FALSE(isSeenAt(Screen::Size() - Vector2{20, 20})) << "too far from any room for it";
  EXPECT_TRUE(isSeenAt(Screen::Size() / 2));
}

TEST_F(RoomScreenTest, TheBarsTurnFaintWhileNobodyNeedsThem) {
  Open();
  bool reads = false;
  // Plays words in the room that fill the middle of the screen, from 0.3 to 0.7 of its width. They
  // are there only while reads is true, so the test can switch them on in the middle.
  Quelt::UI::WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (reads) areas.push_back({0.3f * Screen::Size().x, 0, 0.4f * Screen::Size().x, 0.8f * Screen::Size().y});
  }));
  const auto strength = [&](const char* plate) {  // of what lies over its signs
    const Node& node = stage.Find(plate);
    const Image& veil = *node.Child("Rest")->Get<Image>();
    // The veil is what fades a bar. Switched off, it has no strength, whatever its colour says.
    return veil.enabled() ? veil.color().a : 0;
  };
  const auto areFaint = [&](double seconds) {
    stage.Run(seconds);
    const float bar = strength("TopBar");
    EXPECT_LT(bar, 0.5f) << "one still finds everything";
    return bar > 0;
  };
  const auto point = [&](Vector2 pixel) {
    stage.MoveMouse(pixel);
    return areFaint(0.5);
  };
  EXPECT_FALSE(areFaint(2));
  // Ten seconds in all without a touch. While there is something to read, the 4 seconds further
  // below are enough.
  EXPECT_TRUE(areFaint(8)) << "nobody has touched anything";
  EXPECT_FALSE(point(Screen::Size() / 2));
  reads = true;
  EXPECT_TRUE(areFaint(4));
  EXPECT_TRUE(point(Screen::Size() / 3)) << "a hand on the mouse doesn't disturb a reader";
  // While one reads, moving the mouse elsewhere leaves the bars faint; only pointing at a bar
  // itself brings it back.
  EXPECT_FALSE(point(stage.Reach("TopBar")));
}

TEST_F(RoomScreenTest, TheBarsStepBackForWhoPlaysAndCanBeReadOverAnyRoom) {
  Open();
  // Solid means two things: the group isn't see-through, and the plate has its full background
  // colour. Comparing one part of the colour is enough for a grey.
  const auto isSolid = [&](const char* name) {
    const Node& plate = stage.Find(name);
    const Color grey = plate.Get<Image>()->color(),
                full = Quelt::UI::QueltPaper::At(plate, Quelt::UI::ColorRole::Background);
    return Group::Of(plate).alpha > 0.99f && std::abs(grey.g - full.g) < 0.01f;
  };
  stage.MoveMouse(Screen::Size() / 2);
  stage.Run(12);
  for (const char* name : {"TopBar", "ToolRail", "UpperMenu"}) EXPECT_FALSE(isSolid(name)) << name;

  // Relative luminance, with the usual 0.05 added so that dividing two of them gives a contrast
  // ratio: white is 1.05, black 0.05, and their ratio 21.
  const auto light = [](const Color& colour) {
    const auto linear = [](float part) { return std::pow(part, 2.2f); };
    return 0.2126f * linear(colour.r) + 0.7152f * linear(colour.g) + 0.0722f * linear(colour.b) + 0.05f;
  };
  const Image &plate = *stage.Find("TopBar").Get<Image>(), &veil = *stage.Find("TopBar/Rest").Get<Image>();
  ASSERT_TRUE(veil.enabled()) << "nobody has touched anything: its words are faintest";
  const auto over = [](const Color& above, const Color& below) { return Lerp(below, above, above.a); };
  // Lays the colours over each other in the order in which they are seen: the room at the back,
  // then the plate, then the veil.
  const auto groundOver = [&](float room) { return over(veil.color(), over(plate.color(), {room, room, room, 1})); };
  EXPECT_LT(light(groundOver(1)) / light(groundOver(0)), 1.3f) << "a sign behind it isn't read between its letters";
  constexpr float Wall = 0.83f;
  // The wall has a light of about 0.71, so the bar's ground may not be darker than about 0.16.
  EXPECT_LT(light({Wall, Wall, Wall, 1}) / light(groundOver(Wall)), 4.5f) << "it doesn't draw the eye from the task";
  for (const float room : {0.0f, 1.0f}) {
    const Color ground = groundOver(room);
    const auto contrast = [&](const Color& a, const Color& b) {
      return std::max(light(a), light(b)) / std::min(light(a), light(b));
    };
    for (const Label* word : stage.Find("TopBar").AllBelow<Label>(false)) {
      // The veil lies over the words too, so their colour is mixed with it before the contrast is
      // taken. Both a black and a white room are tried, as the ground lets some of the room
      // through.
      if (!word->text().empty())
        EXPECT_GE(contrast(over(veil.color(), word->color()), ground), 4.5f) << word->text() << " over " << room;
    }
  }

  stage.MoveMouse(stage.Reach("TopBar"));
  stage.Run(1);
  EXPECT_TRUE(isSolid("TopBar"));
  EXPECT_FALSE(isSolid("ToolRail")) << "nobody needs it";
  stage.MoveMouse(Screen::Size() / 2);
  stage.Run(5);
  EXPECT_FALSE(isSolid("TopBar"));
  // Stands for editing for as long as it lives. The mouse is away from the bars, so only this can
  // make both of them solid.
  const Editing editing(true);
  stage.Run(1);
  EXPECT_TRUE(isSolid("TopBar") && isSolid("ToolRail"));
}

TEST_F(RoomScreenTest, NobodysNameLiesOverWhatOneReads) {
  Open();
  Node& name = AddName();
  name.SetPosition(Camera::Main()->Through(Screen::Size() / 2).At(4));
  Node& sign = stage.Add("Sign");
  ElementText& words = ElementText::Build(sign);
  words.SetText("Please wash your hands");
  words.SetSize(2);
  // The sign stands on the same ray as the name, which is 4 away, and faces the viewer at a turn
  // of 0. At 5 it is right behind the name and can be read, so the name has to give way.
  const auto seenWithSign = [&](float away, float turned) {
    const Node& eye = Camera::Main()->node();
    sign.SetLocalPose(Camera::Main()->Through(Screen::Size() / 2).At(away),
                      eye.rotation() * Quaternion::Around(Up, turned), One);
    stage.Run(1);
    return name.Get<Group>()->alpha();
  };
  EXPECT_EQ(seenWithSign(5, 0), 0);
  EXPECT_EQ(seenWithSign(5, 180), 1) << "from behind, one can't read it";
  EXPECT_EQ(seenWithSign(19, 0), 1) << "nor from so far away";
}

TEST_F(RoomScreenTest, NoNameLooksOutBehindAPrompt) {
  Open();
  const Ray way = Camera::Main()->Through(Screen::Size() * 0.65f);
  Node &name = AddName(), &board = stage.Add("Board");
  // Board and name share one ray, with the board 2 metres nearer. Hiding the prompt has to bring
  // the name back, so both states are tried in turn.
  name.SetPosition(way.At(6));
  board.SetPosition(way.At(4));
  QueltWorldPrompt& prompt =
      QueltWorldPrompt::Create(board, 0, "whiteboard.prompt.draw", "edit", "interact.hint.keyboard");
  for (const bool shown : {true, false}) {
    prompt.SetShown(shown);
    stage.Run(1);
    EXPECT_EQ(name.Get<Group>()->alpha(), shown ? 0 : 1);
  }
}

TEST_F(RoomScreenTest, NamesHaveOneSizeAndAreWholeOrGone) {
  Open();
  const Ray way = Camera::Main()->Through(Screen::Size() * 0.6f);
  Node &name = AddName(), &wall = stage.Add("Wall");
  Collider& solid = wall.Add<Collider>();
  // The wall stands a metre before the name. A width of 0 switches it off, so the same call serves
  // for a free view.
  const auto isSeen = [&](float away, float wallWidth = 0) {
    name.SetPosition(way.At(away));
    wall.SetLocalPose(way.At(away - 1), Camera::Main()->node().rotation(), One);
    solid.SetBox({}, {wallWidth, 8, 0.05f});
    solid.SetEnabled(wallWidth > 0);
    stage.Run(1.5);
    return name.Get<Group>()->alpha() == 1;
  };
  for (const float away : {2.5f, 5.0f, 8.5f}) {
    EXPECT_TRUE(isSeen(away)) << away;
    // 14 is half of the plate's 28, so this measures from its middle to its upper edge. Counted
    // for a screen 900 high, that has to stay between about 13 and 18 pixels, although the
    // farthest name is more than three times as far away as the nearest.
    const Vector3 place = name.position(), above = place + name.rotation() * Up * (14 * name.worldScale().y);
    const float letters = Camera::Main()->ToScreen(above).y - Camera::Main()->ToScreen(place).y;
    EXPECT_GE(letters / Screen::Size().y * 900, 12.9f) << away;
    EXPECT_LE(letters / Screen::Size().y * 900, 18.1f) << away;
  }
  EXPECT_TRUE(isSeen(7, 0.1f)) << "a post";
  EXPECT_FALSE(isSeen(7, 3)) << "a wall";
  // In the corner the mouse points at no name. At 14 metres a name shows only when one points near
  // it, here 20 pixels below.
  stage.MoveMouse({5, 5});
  EXPECT_FALSE(isSeen(14));
  stage.MoveMouse(Screen::Size() * 0.6f - Vector2{0, 20});
  EXPECT_TRUE(isSeen(14)) << "one points at them";
}

TEST_F(RoomScreenTest, NamesOfThingsAreAllAsLargeAndWhereTheyMeetOneSeesThatAtWhichSomebodyPoints) {
  Open();
  const Camera& eye = *Camera::Main();
  const auto add = [&](Vector2 share, float away) {
    Node& thing = stage.Add("Thing");
    thing.SetPosition(eye.Through(Screen::Size() * share).At(away));
    return &Quelt::Creator::CreatorMarkers::Name(thing, "Apples and pears", {}, 2);
  };
  // The first two are only 0.06 of the screen's width apart, so their words meet and the nearer
  // one wins. The third stands free at 14 metres, to compare its height with the one at 4.
  const ElementText *near = add({0.5f, 0.5f}, 4), *behind = add({0.56f, 0.5f}, 6), *alone = add({0.5f, 0.7f}, 14);
  stage.MoveMouse({5, 5});
  stage.Run(1.5);
  EXPECT_TRUE(near->Visible() && alone->Visible());
  EXPECT_FALSE(behind->Visible());
  const auto heightOf = [&](const ElementText& name) {
    const Vector3 at = name.node().position();
    return eye.ToScreen(at + eye.node().rotation() * Up * name.Size().y).y - eye.ToScreen(at).y;
  };
  EXPECT_NEAR(heightOf(*near), heightOf(*alone), 0.5f);
  // 0.45 of the width from its middle is just inside the right end of the farther name, out beyond
  // the nearer one. Pointing there has to turn the order round.
  const Vector3 end = eye.ToScreen(behind->node().world().Point({0.45f * behind->label->Preferred().x, 0, 0}));
  stage.MoveMouse({end.x, end.y});
  stage.Run(1);
  EXPECT_TRUE(behind->Visible());
  EXPECT_FALSE(near->Visible());
}

TEST_F(RoomScreenTest, WhoIsHiddenBeforeTheViewHasNoName) {
  Open();
  Node &name = AddName(), &person = stage.Add("Friend");
  name.SetPosition(Camera::Main()->Through(Screen::Size() * 0.6f).At(5));
  person.SetPosition(name.position() - Up * 1.8f);
  PeopleBefore::Add(person);
  PeopleBefore others;
  // The person is about 5 metres from the camera. With 7 between the view and the player they
  // stand in the way and are hidden, and their name has to go with them; with 0.5 both are left
  // alone.
  for (const float between : {7.0f, 0.5f}) {
    for (int frame = 0; frame < 60; ++frame) {
      others.Hide(Camera::Main()->node(), between);
      stage.Frame();
    }
    EXPECT_EQ(name.Get<Group>()->alpha(), between > 5 ? 0 : 1);
  }
}

TEST_F(RoomScreenTest, APromptTakesThePlaceOfTheNameOfWhomItIsAbout) {
  Open();
  Node &name = AddName(), &other = AddName();
  const Ray way = Camera::Main()->Through(Screen::Size() / 2);
  name.SetPosition(way.At(4));
  // 1.5 metres to the side at the same distance, so only nearness to the given place decides which
  // of the two names goes.
  other.SetPosition(way.At(4) + Camera::Main()->node().rotation() * Right * 1.5f);
  for (int frame = 0; frame < 60; ++frame) {
    // Has to be said in every frame. The place is a metre below the name, where a body would be.
    QueltTagFacing::Replace(name.position() - Up);
    stage.Frame();
  }
  EXPECT_EQ(name.Get<Group>()->alpha(), 0);
  EXPECT_EQ(other.Get<Group>()->alpha(), 1);
}

TEST_F(RoomScreenTest, OnPhonesWhoLooksAroundFromAPromptDoesntUseIt) {
  Open(DeviceManager::MOBILE);
  Node& chair = stage.Add("Chair");
  chair.SetPosition(Camera::Main()->Through(Screen::Size() * 0.55f).At(4));
  QueltWorldPrompt& prompt = QueltWorldPrompt::Create(chair, 0, "interact.use", "touch_app", "interact.hint.touch");
  prompt.SetShown(true);
  int used = 0;
  prompt.Pressed.Listen(Action<>([&] { ++used; }));
  stage.Run(1);
  const float before = CameraOrbit::Current()->xDeg;
  const Vector2 there = stage.Reach("QueltPrompt/Pill");
  // One finger goes down on the prompt and is dragged 60 pixels away. That has to turn the view
  // and not press the prompt, while the tap afterwards, which stays in place, does press it.
  for (const float aside : {0.0f, 20.0f, 60.0f}) stage.Touch(there + Vector2{aside, 0});
  stage.LiftFinger();
  stage.Run(0.5);
  EXPECT_EQ(used, 0);
  EXPECT_NE(CameraOrbit::Current()->xDeg, before);
  stage.Tap("QueltPrompt/Pill");
  EXPECT_EQ(used, 1);
}

TEST_F(RoomScreenTest, APromptStaysBesideItsThingWhereASignHangsOverThat) {
  Open();
  const Vector2 screen = Screen::Size();
  // Right above the middle of the screen, where the sheet is, so the usual room over the thing is
  // taken.
  const Rect sign{0.4f * screen.x, 0.54f * screen.y, 0.2f * screen.x, 0.1f * screen.y};
  Quelt::UI::WordsInRoom::Asked->Listen(
      Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) { areas.push_back(sign); }));
  Node& sheet = stage.Add("Sheet");
  sheet.SetPosition(Camera::Main()->Through(screen * 0.5f).At(4));
  const Bounds size{sheet.position() - One * 0.15f, sheet.position() + One * 0.15f};
  QueltWorldPrompt& prompt = QueltWorldPrompt::Create(sheet, 0.2f, "interact.use", "touch_app", "interact.hint.touch");
  prompt.thing = Action<Bounds&>([&](Bounds& area) { area = size; });
  prompt.SetShown(true);
  stage.Run(2);
  const Box& pill = *prompt.node().Child("Pill")->Get<Box>();
  const Rect share = Quelt::UI::ClearOfCards::AreaOf(pill, *Camera::Main()).value_or(Rect());
  // AreaOf gives shares of the screen, while the sign is in pixels; this turns the one into the
  // other.
  const Rect seen{share.x * screen.x, share.y * screen.y, share.width * screen.x, share.height * screen.y};
  EXPECT_FALSE(Overlap(seen, sign));
  EXPECT_LT(seen.top(), sign.top()) << "from above, its tail would run through the words";
  // The prompt may give way, but not wander off: the gap to the sheet stays below two of its own
  // heights.
  EXPECT_LT(GapBetween(seen, QueltSight::OnScreen(*Camera::Main(), size)).Length(), 2 * seen.height);
}

TEST_F(RoomScreenTest, NamesStandRightAboveTheirHeadsAndTheNearerOneStays) {
  Open();
  const Camera& eye = *Camera::Main();
  Node &near = AddName(), &far = AddName();
  const Ray way = eye.Through(Screen::Size() * Vector2{0.6f, 0.55f});
  // Both names are moved along one ray, each 0.34 above its head, and StandOver tells where that
  // head is. 90 frames give them time to settle.
  const auto meet = [&](float nearer, float farther) {
    for (int frame = 0; frame < 90; ++frame) {
      for (const auto& [name, away] : {std::pair(&near, nearer), std::pair(&far, farther)}) {
        name->SetPosition(way.At(away) + Up * 0.34f);
        name->Get<QueltTagFacing>()->StandOver(way.At(away));
      }
      stage.Frame();
    }
  };
  for (const float away : {2.5f, 5.0f}) {
    meet(away, 8);
    const Rect plate = Quelt::UI::ClearOfCards::AreaOf(*near.Get<Box>(), eye).value_or(Rect());
    const Rect head = ShareOf({eye.ToScreen(way.At(away)).x, eye.ToScreen(way.At(away)).y, 0, 0}, eye.Area());
    // The plate's lower edge has to stand 8 to 12 pixels above the head, on a screen 900 high,
    // whether the head is 2.5 or 5 metres away.
    EXPECT_NEAR((plate.y - head.y) * 900, 10, 2) << away;
    EXPECT_NEAR(plate.center().x, head.x, 0.002f) << away;
    EXPECT_EQ(near.Get<Group>()->alpha(), 1);
    EXPECT_EQ(far.Get<Group>()->alpha(), 0) << "it would lie on the nearer name, or above it";
  }
}

TEST_F(RoomScreenTest, ANameIsGoneWithItsHeadAndNeverLiesOnANearerFace) {
  Open();
  const Camera& eye = *Camera::Main();
  Node &name = AddName(), &other = AddName(), &post = stage.Add("Post");
  const Ray way = eye.Through(Screen::Size() * Vector2{0.5f, 0.6f});
  const Vector3 right = eye.node().rotation() * Right, head = way.At(6);
  Collider& solid = post.Add<Collider>();
  // The post stands a metre before the head and is 0.34 wide, enough to hide a head but hardly a
  // whole name.
  post.SetLocalPose(way.At(5), eye.node().rotation(), One);
  solid.SetBox({}, {0.34f, 8, 0.1f});
  const auto isSeen = [&](std::optional<Vector3> nearer, std::optional<Vector3> talker = {}) {
    for (int frame = 0; frame < 90; ++frame) {
      name.SetPosition(head + Up * 0.34f);
      name.Get<QueltTagFacing>()->StandOver(head);
      // Without somebody nearer, the other one is put 5 metres behind the camera, where they can't
      // cover or push anything.
      other.SetPosition(nearer.value_or(way.At(-5)) + Up * 0.34f);
      other.Get<QueltTagFacing>()->StandOver(nearer.value_or(way.At(-5)));
      if (talker) QueltTagFacing::NameOnly(*talker);
      stage.Frame();
    }
    return name.Get<Group>()->alpha() == 1;
  };
  EXPECT_FALSE(isSeen({})) << "the post hides their head";
  solid.SetEnabled(false);
  EXPECT_TRUE(isSeen({}));
  // The other head is close to the camera and a little higher, so the name of the farther person
  // would fall on that face.
  EXPECT_FALSE(isSeen(way.At(2) + Up * 0.17f)) << "it would lie on somebody's face";
  EXPECT_TRUE(isSeen(way.At(3) + right * 1.5f));
  // Standing 1.5 metres aside they cover nothing, as the line before shows, so only the talk can
  // make the name go. In the last case the talk is with the named person, and the other name has
  // to be gone.
  EXPECT_FALSE(isSeen(way.At(3) + right * 1.5f, way.At(3) + right * 1.5f)) << "somebody else talks with one";
  EXPECT_TRUE(isSeen(way.At(3) + right * 1.5f, head));
  EXPECT_EQ(other.Get<Group>()->alpha(), 0);
}

TEST_F(RoomScreenTest, OnPhonesNamesOfACrowdStayNearTheHeads) {
  Open(DeviceManager::MOBILE);
  std::vector<Node*> names;
  for (int i = 0; i < 5; ++i) {
    names.push_back(&AddName());
    // All five lie behind the same pixel, 0.1 metres apart in depth, with the first one nearest.
    names.back()->SetPosition(Camera::Main()->Through(Screen::Size() / 2).At(8 + 0.1f * static_cast<float>(i)));
  }
  stage.Run(2);
  for (const Node* name : names) {
    const Box& label = *name->Get<Box>();
    // A pivot below the middle lifts the plate. At the scale from AddName, a pivot of -1 would
    // raise it by 1.5 * 28 / 150 = 0.28 metres. The limit keeps names from being piled up high
    // above the crowd, so only the two nearest are shown.
    EXPECT_LT((0.5f - label.pivot().y) * label.height() * name->worldScale().y, 0.6f) << "metres";
    EXPECT_EQ(name->Get<Group>()->alpha(), name == names[0] || name == names[1] ? 1 : 0);
  }
}

TEST_F(RoomScreenTest, OnPhonesTheMapHasButtonsWhenWantedAndLeavesWordsFree) {
  Open(DeviceManager::MOBILE);
  stage.Run(1);
  EXPECT_FALSE(stage.Find("Map/background").shown()) << "it would take a third of the height";
  stage.Click("MapControls/Fold");
  const auto place = [&] { return stage.Reach("MapControls/Fold"); };
  // The place of the fold button is kept to compare it later: neither the buttons that come nor
  // the map's folding may move it.
  const Vector2 before = place();
  EXPECT_FALSE(stage.Find("MapControls/ZoomIn").shown());
  stage.Click("Map/background");
  stage.Run(0.5);
  EXPECT_TRUE(stage.Find("MapControls/ZoomIn").shown());
  EXPECT_EQ(place(), before) << "nothing moves from under a finger";
  const Rect map = PixelArea(stage.Find("Map"), stage.Find("Map").Get<Box>()->rect());
  bool reads = true;
  Quelt::UI::WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (reads) areas.push_back(map);
  }));
  const auto isShown = [&](double seconds = 3) {
    stage.Run(seconds);
    return stage.Find("Map/background").shown();
  };
  // 0.3 seconds of words behind the map don't fold it; the 3 seconds of the next call do.
  EXPECT_TRUE(isShown(0.3)) << "a sign may only pass as one looks around";
  EXPECT_FALSE(isShown());
  EXPECT_EQ(place(), before);
  // Opened by hand, the map stays although the words are still there. Looking around ends that
  // wish, and the words count again.
  stage.Click("MapControls/Fold");
  EXPECT_TRUE(isShown()) << "one wants it all the same";
  const Vector2 room = Screen::Size() / 2;
  stage.Touch(room);
  stage.Touch(room + Vector2{150, 0});
  stage.LiftFinger();
  EXPECT_FALSE(isShown()) << "one has looked around, and reads again";
  reads = false;
  EXPECT_FALSE(isShown()) << "nothing opens without a tap";
  stage.Click("MapControls/Fold");
  EXPECT_TRUE(isShown());
  Quelt::UI::ScreenCard& line = Quelt::UI::ScreenPlaces::Add(Quelt::UI::ScreenPlace::Narration, "Line");
  Quelt::UI::QueltUIFactory::Size(Quelt::UI::QueltUIFactory::Rect(line.body(), "Words"), 120, 60);
  // A line that is spoken folds the map at once, unlike words, and although it was opened by hand.
  EXPECT_FALSE(isShown(0.3)) << "one looks at who speaks";
}

TEST_F(RoomScreenTest, TheNameOfTheSpaceMakesWayForASignBehindIt) {
  Open();
  const Node& names = stage.Find("UpperMenu/Names");
  names.Child("Scene")->Get<Label>()->SetText("All the planets, and the moons around them");
  stage.Run(0.1);
  const Rect there = PixelArea(names, names.Get<Box>()->rect());
  bool reads = true;
  Quelt::UI::WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    // The place of the names and 60 pixels below it, measured while they still stand there.
    if (reads) areas.push_back({there.x, there.y - 60, there.width, there.height + 60});
  }));
  // Goes, comes back and goes again, so having made way once may not last. The way home stays in
  // all three.
  for (const bool now : {true, false, true}) {
    reads = now;
    stage.Run(3);
    EXPECT_EQ(names.shown(), !reads);
    EXPECT_TRUE(stage.Find("UpperMenu/Home").shown());
  }
}

TEST_F(RoomScreenTest, TheNameOfTheSpaceIsThereForWhoComesInOrPointsAtIt) {
  Open();
  const Node& names = stage.Find("UpperMenu/Names");
  names.Child("Scene")->Get<Label>()->SetText("All the planets");
  const auto isShown = [&](double seconds) {
    stage.Run(seconds);
    return names.shown();
  };
  EXPECT_TRUE(isShown(3));
  // Taken while the name is still shown: later it is gone, and one has to point at the place where
  // it was.
  const Vector2 there = stage.Reach("UpperMenu/Names/Scene");
  EXPECT_FALSE(isShown(8));
  stage.MoveMouse(there);
  EXPECT_TRUE(isShown(0.5));
  stage.MoveMouse(Screen::Size() / 2);
  EXPECT_FALSE(isShown(5));
}

TEST_F(RoomScreenTest, NobodysNameLiesOverTheFaceOfWhoSpeaks) {
  Open();
  Node& name = AddName();
  // A faceAway of 0 means that nobody speaks. The name stands at 4: a face at 6 is behind it and
  // one at 2 before it, and both send it away. One at 4.2 is so near that it has to be the name's
  // own.
  const auto seenWith = [&](float faceAway) {
    const Ray ahead = Camera::Main()->Through(Screen::Size() / 2);
    name.SetPosition(ahead.At(4));
    for (int frame = 0; frame < 60; ++frame) {
      // The wish lasts only if it is repeated in each frame, so the name may return once nobody
      // speaks.
      if (faceAway > 0) QueltTagFacing::KeepClear(ahead.At(faceAway));
      stage.Frame();
    }
    return name.Get<Group>()->alpha();
  };
  EXPECT_EQ(seenWith(6), 0);
  EXPECT_EQ(seenWith(2), 0) << "it would seem to be theirs";
  EXPECT_EQ(seenWith(0), 1) << "nobody speaks any more";
  EXPECT_EQ(seenWith(4.2f), 1) << "it is their own";
}

TEST_F(RoomScreenTest, OnePanelIsOpenAtATime) {
  Open();
  std::set<std::string> open{"First"};
  for (const char* name : {"First", "Second", "Third"}) {
    // The set is what says which panels are open, and closing one takes it out. So the test opens
    // a panel by putting its name in.
    QueltOnePanel::Add(
        {name, [&open, name] { return open.contains(name); }, Action<>([&open, name] { open.erase(name); })});
  }
  stage.Frame();
  EXPECT_EQ(open.size(), 1u) << "none has opened since";
  open.insert("Second");
  stage.Frame();
  EXPECT_EQ(open, std::set<std::string>{"Second"});
  // Second is open already, so First and Third are the new ones; of these Third stands later in
  // the list and stays.
  open = {"First", "Second", "Third"};  // the later in the list counts
  stage.Frame();
  EXPECT_EQ(open, std::set<std::string>{"Third"});
  stage.Press(Key::Escape);
  EXPECT_TRUE(open.empty());
}

TEST_F(RoomScreenTest, AToolIsUsedFromTheCardWhichThenCloses) {
  bool offered = false, pressed = false;
  RoomTools::Add({.id = "Browser",
                  .icon = "public",
                  .label = "tools.title",
                  .press = [&] { pressed = true; },
                  .shown = [&] { return offered; }});
  Open();
  stage.Click("ToolRail/Tools");
  stage.Run(0.5);
  EXPECT_FALSE(stage.Has("ToolsCard/Scroll View/Viewport/Content/Browser"));
  // Offered while the card is open: the tool has to appear in it without the card being opened
  // again.
  offered = true;
  stage.Run(0.1);
  stage.Click("ToolsCard/Scroll View/Viewport/Content/Browser");
  EXPECT_TRUE(pressed);
  EXPECT_FALSE(QueltToolsPanel::IsOpen());
  stage.Click("ToolRail/Tools");
  stage.Run(0.5);
  const float before = CameraOrbit::Current()->DesiredDistance();
  stage.Click("ToolsCard/Scroll View/Viewport/Content/ZoomIn");
  stage.Run(0.1);
  EXPECT_LT(CameraOrbit::Current()->DesiredDistance(), before);
}

TEST_F(RoomScreenTest, TheCardOfToolsIsAsLightAsTheBarsAndCanBeRead) {
  Open();
  QueltToolsPanel::Toggle();
  stage.Run(0.5);
  const Node& card = stage.Find("ToolsCard");
  const bool isLight = card.Get<Image>()->color().g > 0.5f;
  EXPECT_EQ(isLight, stage.Find("ToolRail").Get<Image>()->color().g > 0.5f);
  // Counts a colour as light above 0.5; each word has to lie on the other side of that than the
  // card.
  for (const Label* word : card.AllBelow<Label>(false)) {
    if (!word->text().empty()) EXPECT_NE(word->color().g > 0.5f, isLight) << word->text();
  }
}

TEST_F(RoomScreenTest, OnPhonesWhatOneNeedsInClassIsOneTapAway) {
  Open(DeviceManager::MOBILE);
  stage.Run(8);
  for (const char* tool : {"Tools", "Chat"}) EXPECT_TRUE(stage.Find(std::string("ToolRail/") + tool).shown()) << tool;
  stage.Click("ToolRail/Animations");
  EXPECT_TRUE(MainSceneUI::Instance->reactions->shown());
}

TEST_F(RoomScreenTest, AfterWorkFromCloseByAFoldedRailIsBack) {
  Open(DeviceManager::MOBILE);
  using Quelt::UI::MeantInRoom;
  bool works = false;
  // Only adds to the answer: with |= a yes from another listener is kept while works is false.
  MeantInRoom::Asked->Listen(Action<MeantInRoom&>([&](MeantInRoom& meant) { meant.isCloseWork |= works; }));
  stage.Run(8);
  works = true;
  stage.Run(1);
  EXPECT_FALSE(stage.Find("ToolRail").shown());
  works = false;
  stage.Run(3);
  EXPECT_TRUE(stage.Find("ToolRail/Tools").shown());
}

TEST_F(RoomScreenTest, InTheCardWhatOneDoesOneselfComesFirstAndWhatOnlyMakersUseLast) {
  using Row = RoomTool::OnWrist::Row;
  bool later = false;
  const auto add = [](const char* id, RoomTool::Group group, Row row, std::function<bool()> shown) {
    RoomTools::Add({.id = id,
                    .group = group,
                    .icon = "flag",
                    .label = "tools.title",
                    .press = [] {},
                    .shown = std::move(shown),
                    .wrist = {.row = row}});
  };
  // Added in the reverse of the order expected below, so the card has to sort by group and row,
  // not by when a tool was added.
  add("Scripting", RoomTool::Group::Rail, Row::None, {});
  add("ForAll", RoomTool::Group::Card, Row::Leading, {});
  add("Mine", RoomTool::Group::Rail, Row::Talk, [&] { return later; });
  Open();
  stage.Click("ToolRail/Tools");
  stage.Run(0.3);
  later = true;  // it still finds its place
  stage.Run(0.3);
  // Heights fall from row to row down the card. Starting from the largest float lets the first row
  // pass, whatever its height.
  float above = std::numeric_limits<float>::max();
  for (const char* row : {"Mine", "tools.scene", "ForAll", "tools.making", "Scripting"}) {
    const Node& part = stage.Find(std::string("ToolsCard/Scroll View/Viewport/Content/") + row);
    EXPECT_TRUE(part.shown()) << row;
    const float height = part.Get<Box>()->anchoredPosition().y;
    EXPECT_LT(height, above) << row;
    above = height;
  }
}

TEST_F(RoomScreenTest, ToolsComeOutOfTheCardWhenTheyAreNeeded) {
  int waiting = 0, pressed = 0;
  bool tour = false;
  for (const auto group : {RoomTool::Group::Rail, RoomTool::Group::Top}) {
    RoomTools::Add({.id = group == RoomTool::Group::Top ? "Letters" : "Flags",
                    .group = group,
                    .icon = "flag",
                    .label = "tools.title",
                    .press = [&] { ++pressed; },
                    .badge = [&] { return waiting; }});
  }
  Quelt::UI::FaintFrame::IsPointedOut->Add([&] { return tour; });
  Open();
  // Both bars have to agree in each state; the answer for the top bar then stands for both.
  const auto areOut = [&] {
    stage.Run(0.5);
    const auto isOut = [&](const char* name) { return stage.Has(name) && stage.Find(name).shown(); };
    const bool out = isOut("TopBar/Letters");
    EXPECT_EQ(out, isOut("ToolRail/Flags"));
    return out;
  };
  EXPECT_FALSE(areOut());
  // While they aren't out on the bars, both tools can still be used from the card. It is opened
  // anew for each, as it closes after use.
  for (const char* name : {"Letters", "Flags"}) {
    stage.Click("ToolRail/Tools");
    stage.Run(0.5);
    stage.Click(std::string("ToolsCard/Scroll View/Viewport/Content/") + name);
  }
  EXPECT_EQ(pressed, 2);
  waiting = 1;
  EXPECT_TRUE(areOut()) << "there is something new";
  waiting = 0;
  EXPECT_FALSE(areOut());
  tour = true;
  EXPECT_TRUE(areOut()) << "it may point at them";
}

TEST_F(RoomScreenTest, WhoIsHeldStillDoesNotGetAwayToTheStart) {
  Open();
  // Switched off, so it brings no second body into the room; only its spawnPosition is wanted, as
  // the place to which the button leads.
  SpawnManager& start = stage.Add("Start").Add<SpawnManager>([](SpawnManager& made) { made.SetEnabled(false); });
  start.spawnPosition.position = {4, 0, 4};
  const auto moved = [&] {
    stage.Click("UpperMenu/Place");
    stage.Run(0.1);
    return Distance(player->position(), start.spawnPosition.position) < 0.5f;
  };
  // The two ways of being held are tried one at a time, so each has to stop the button alone.
  // heldByScript is static and has to be cleared again, or it would hold the player in what
  // follows.
  PlayerMovement::heldByScript = true;
  EXPECT_FALSE(moved());
  PlayerMovement::heldByScript = false;
  player->Get<PlayerNetworkSetup>()->isFrozen = true;
  EXPECT_FALSE(moved());
  player->Get<PlayerNetworkSetup>()->isFrozen = false;
  EXPECT_TRUE(moved());
}

}  // namespace
