// What is put into a space from the toolbox.
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/activity/screens/ScreenSurface.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/VisualArea.h"
#include "app/making/editing/EditGroupMove.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/handles/EditSurfaceSnap.h"
#include "app/making/editing/state/QueltKeptObject.h"
#include "app/making/library/preview/QueltThumbnails.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/ObjectsLister.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/QueltSpawnDrag.h"
#include "app/making/toolbox/QueltSpawnGhost.h"
#include "app/making/toolbox/QueltSpawnLanding.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/making/topview/QueltTopView.h"
#include "app/network/BundleSpawner.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/AlongGround.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "content/people/PersonModel.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/Visitor.h"

namespace {

using namespace Quelt::Editing;

// Fixture for tests in a furnished room with a toolbox of its own. Open doesn't make the dock. A
// test that needs it sets ToolsGenerator::Instance to this toolbox first and calls
// QueltSpawnDock::Make after that, so the dock finds the right tiles.
struct ToolboxTest : ElementsTest {
  Ref<ToolsGenerator> box;
  void Open() {
    Enter();
    TP level = Level();
    level.Id = "42";
    Furnish(level);
    // Editing is switched on after the level is there, so that its elements, such as 11 and 12,
    // can be found and selected by the tests.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    QueltEditPresenter::Ensure().Session().SetEditing(true);
    // The toolbox sits on a hidden node and has its tiles filled in by a direct call. A test that
    // needs the node active switches it on itself.
    box = stage.Add("Room").AddHiddenChild("Toolbox").Add<ToolsGenerator>();
    box->InitDefaultModels();
  }
  void OpenOnPhone() {
    Open();
    // The phone is set up before the dock is made, so the dock is laid out for it from the start.
    AsPhone(stage);
    ScenePermissionService::Instance().allowForMobile = true;
    ToolsGenerator::Instance = box.Get();
    QueltSpawnDock::Make();
  }
  // Gives a reference into the toolbox's list. It holds until the list changes, since GenerateUI
  // may make the list grow and move its tiles. The name has to be in the list.
  const ToolBoxBTN& Tile(std::string_view name) {
    return *std::ranges::find(box->ObjectsInSpawnlist, name, &ToolBoxBTN::name);
  }
  // Gives null when placing came to nothing, which some tests expect. Whoever calls it doesn't own
  // the thing.
  RuntimeMadeObject* Place(const ToolBoxBTN& tile) {
    Task<Ref<RuntimeMadeObject>> made = TileSpawner::Place(tile);
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return made.Result().Get();
  }
  // Where nothing else is.
  RuntimeMadeObject* PlaceAt(const char* tile, Vector3 floor) {
    // Unlike Place, this names the spot: the foot comes to the given floor and the longest side
    // becomes 1.
    Task<Ref<RuntimeMadeObject>> made = TileSpawner::SpawnGameObject(Tile(tile), {.onFloor = floor, .size = 1});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return made.Result().Get();
  }
  // While a model is still loading there may be nothing to measure. The fallback then differs from
  // the size that a test waits for, so its Until goes on.
  Vector3 SizeOf(const RuntimeMadeObject& element) {
    return EditBounds::TryMeasureWorld(element.node()).value_or(Bounds()).size();
  }
};

// A guest keeps what it has heard, so an event from before the call is found too. A second event
// with the same code can't be told from the first.
bool Heard(const Guest& guest, uint8_t code) {
  return std::ranges::any_of(guest.heard, [&](const RoomEvent& event) { return event.code == code; });
}

TEST_F(ToolboxTest, ACubeIsThereForEverybodyStandsOnTheFloorAndGoesWithUndo) {
  Guest& other = Come("Other");
  Open();
  RuntimeMadeObject* cube = Place(Tile("Cube"));
  ASSERT_TRUE(cube);
  // Whoever saves or copies it in this very moment has all of it.
  ASSERT_TRUE(cube->objectData);
  EXPECT_EQ(cube->objectData->RecordName(), "Cube");
  EXPECT_EQ(cube->objectApiID, cube->objectData->randomNumber);
  ASSERT_TRUE(Until([&] { return std::abs(SizeOf(*cube).x - 1) < 0.01f; }));
  stage.Run(0.5);
  // The foot is measured half a second after the size is right, because a thing can have its size
  // and still be settling.
  EXPECT_NEAR(EditBounds::TryMeasureWorld(cube->node())->min.y, 0, 0.01f);
  EXPECT_EQ(QueltEditPresenter::Ensure().Session().Selection(), cube->node().Get<QueltEditTarget>());
  EXPECT_TRUE(Until([&] { return Heard(other, BundleSpawner::ManualInstantiationCodePhoton); }));

  // The placing may become a step of the history somewhat later than the cube appears, so the test
  // waits until there is something to undo.
  ASSERT_TRUE(Until([&] { return QueltEditPresenter::Ensure().History().CanUndo(); }));
  // Undo removes the object that cube points to, and redo brings back a thing with the same id, so
  // from here on it is looked up by id.
  const std::string id = cube->objectApiID;
  QueltEditPresenter::Ensure().UndoOnce();
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId(id); }));
  EXPECT_TRUE(Until([&] { return Heard(other, BundleSpawner::ManualDestroyCodePhoton); }));
  QueltEditPresenter::Ensure().RedoOnce();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId(id); }));
  EXPECT_TRUE(Until([&] { return std::abs(SizeOf(*RuntimeMadeObject::WithId(id)).x - 1) < 0.01f; }));
}

// Others wouldn't see it, and would save it all the same.
TEST_F(ToolboxTest, WhoMayNoLongerEditPlacesNothing) {
  Open();
  RuntimeMadeObject* cube = Place(Tile("Cube"));
  ASSERT_TRUE(cube);
  std::optional<QueltKeptObject> kept;
  // What is kept has to be taken while editing is still allowed; it is needed below to try a
  // restore without the right to it.
  ASSERT_TRUE(Until([&] { return (kept = QueltKeptObject::Of(*cube)).has_value(); }));
  const size_t things = RuntimeMadeObject::All->size();
  PlainWorld::LetOnlyPlay(backend.service, 42, "tester");
  // The right is taken away at the service and the room hears of it later. Without this wait the
  // next placing could still be allowed.
  ASSERT_TRUE(Until([] { return !SceneMakers::IncludesMe(); }));
  EXPECT_FALSE(Place(Tile("Cube")));
  // Together with the tile above, these are three ways to a new thing: placing, copying and
  // restoring. Each task must finish, and with nothing in it.
  for (const Task<Ref<Node>>& placing : {cube->CloneObjectAt({1, 0, 1}), QueltKeptObject::Restore(*kept)}) {
    ASSERT_TRUE(Until([&] { return placing.Done(); }));
    EXPECT_FALSE(placing.Result());
  }
  EXPECT_EQ(RuntimeMadeObject::All->size(), things);
}

TEST_F(ToolboxTest, AFeaturePlacesWhatItsTileOffers) {
  Open();
  const RuntimeMadeObject* point = Place(Tile("Place"));
  ASSERT_TRUE(point);
  EXPECT_TRUE(point->node().Get<Quelt::Creator::QueltPoint>());
}

TEST_F(ToolboxTest, TheDockFindsTilesByKindAndWords) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock& dock = QueltSpawnDock::Make();
  stage.Run(0.2);
  EXPECT_GE(dock.Showing(), 7u) << "those of features come to it";
  // Blanks around the word and capital letters must not matter: this finds Capsule and nothing
  // else.
  stage.TypeInto("ToolBox/Card/Search/Field/Box", " CAP ");
  stage.Run(0.1);
  EXPECT_EQ(dock.Showing(), 1u);
  stage.Click("ToolBox/Card/Kinds/objects.type.light");  // a capsule is none
  EXPECT_EQ(dock.Showing(), 0u);
  // A second click on the same kind takes the filter away again, and the search for "cap" still
  // holds. Landscape contains it too, so two tiles show.
  stage.Click("ToolBox/Card/Kinds/objects.type.light");
  box->GenerateUI({.name = "Landscape"});
  EXPECT_EQ(dock.Showing(), 2u);
  // Films are told apart by what they show.
  const std::vector<uint8_t> still = Pixels(8, 8).EncodePng();
  // Puts a small still picture where the thumbnail of the film is looked for. The film's name,
  // "The cape", lets its tile through the search that is still in the field.
  Files::Write(QueltThumbnails::File("films/rising.mp4", true), std::string(still.begin(), still.end()));
  box->GenerateUI({.objtype = ToolBoxBTN::myvideo, .name = "The cape", .link = "films/rising.mp4"});
  EXPECT_TRUE(Until([&] {
    return std::ranges::any_of(stage.Find("Shelf").AllBelow<Image>(),
                               [](const Image* one) { return one->node().name == "Photo" && one->sprite(); });
  }));
}

TEST_F(ToolboxTest, TheDockKnowsWhatPeopleCallThings) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock& dock = QueltSpawnDock::Make();
  // Starts from an empty list, so that a count of 1 can mean nothing but the tile named in the
  // case.
  box->ObjectsInSpawnlist.clear();
  for (const char* name : {"Sofa", "Planter", "Bibliothèque", "Clock", "Sphere"}) box->GenerateUI({.name = name});
  box->GenerateUI({.objtype = ToolBoxBTN::myaudio, .name = "Waves"});
  stage.Run(0.2);
  // Names stay as they are in each language while people type their own words: "canape", without
  // its accent, finds Sofa, and "Sphère" finds Sphere. An empty found means that no tile may
  // answer.
  const struct {
    const char *language, *typed, *found;
  } cases[]{{"en", "couch", "Sofa"},         {"en", "Flower", "Planter"}, {"en", "music", "Waves"},
            {"fr", "livre", "Bibliothèque"}, {"fr", "canape", "Sofa"},    {"fr", "Sphère", "Sphere"},
            {"en", "xylophone", ""}};
  for (const auto& [language, typed, found] : cases) {
    Quelt::UI::QueltLoc::SetLanguage(language);
    // Empties the field first, since the next word would otherwise be typed after the last one.
    stage.Find("ToolBox").Below<TextField>()->SetQuietly("");
    stage.TypeInto("ToolBox/Card/Search/Field/Box", typed);
    stage.Run(0.1);
    EXPECT_EQ(dock.Showing(), *found ? 1u : 0u) << typed;
    if (*found) EXPECT_TRUE(stage.Find("Shelf").Find(found)) << typed;
  }
  // The language is set for the whole program and not for this fixture, so it goes back to English
  // for what follows.
  Quelt::UI::QueltLoc::SetLanguage("en");
  box->GenerateUI({.name = "Sign"});
  // Sign is found by its name and Text by what people call it, hence two. None of the tiles made
  // earlier may answer to the word.
  box->GenerateUI({.objtype = ToolBoxBTN::mytext, .name = "Text"});
  stage.Find("ToolBox").Below<TextField>()->SetQuietly("");
  stage.TypeInto("ToolBox/Card/Search/Field/Box", "sign");
  stage.Run(0.1);
  EXPECT_EQ(dock.Showing(), 2u) << "nobody can write on the board";
}

// There are too many to look around among them.
TEST_F(ToolboxTest, TheDockFindsTheLaboratoryByItsNames) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock& dock = QueltSpawnDock::Make();
  stage.Run(0.2);
  // Some tiles are in the list but stay off the shelf until somebody searches for them, so fewer
  // show than there are.
  EXPECT_LT(dock.Showing(), box->ObjectsInSpawnlist.size());
  for (const auto& [typed, found] : {std::pair{"burette", "Dropper bottle"},
                                     {"acid", "Dropper bottle"},
                                     {"drop", "Dropper bottle"},
                                     {"titration", "Beaker"},
                                     {"goggles", "Safety goggles"}}) {
    stage.Find("ToolBox").Below<TextField>()->SetQuietly("");
    stage.TypeInto("ToolBox/Card/Search/Field/Box", typed);
    stage.Run(0.1);
    EXPECT_TRUE(stage.Find("Shelf").Find(found)) << typed;
  }
  EXPECT_TRUE(Place(Tile("Dropper bottle")));

  // One word has to find both an ordinary thing and one from the laboratory, so neither group may
  // push the other out of the results.
  box->GenerateUI({.name = "Paper cup"});
  stage.Find("ToolBox").Below<TextField>()->SetQuietly("");
  stage.TypeInto("ToolBox/Card/Search/Field/Box", "glass");
  stage.Run(0.1);
  for (const char* found : {"Glass block", "Paper cup"}) EXPECT_TRUE(stage.Find("Shelf").Find(found)) << found;
}

// Its maker types its name and looks at a wall.
TEST_F(ToolboxTest, TheDockFindsOwnSheetsAndTheyHangAtTheWall) {
  using Quelt::Creator::QueltDocBoard, Quelt::Creator::QueltDocs;
  Open();
  Quelt::Creator::DocDef sheet;
  sheet.title.Set("en", "In case of fire");
  const auto kept = QueltDocs::Library().Create(sheet);
  ASSERT_TRUE(Until([&] { return kept.Done(); }));
  const Node& eye = *QueltViewer::Eye();
  // The eye may look up or down, so its direction is laid flat before the wall is put 3 ahead. The
  // collider's middle lies 0.5 behind this point and it is 1 deep, so wall is a point on its front
  // face.
  const Vector3 ahead = Vector3{eye.forward().x, 0, eye.forward().z}.Unit(), wall = eye.position() + ahead * 3;
  Node& body = stage.Add("Wall");
  body.SetLocalPose(wall, Quaternion::Looking(ahead), One);
  body.Add<Collider>().SetBox({0, 0, 0.5f}, {8, 8, 1});
  // Called after the sheet is in the library and before the dock is made, so the tiles that
  // features offer are in the list by then.
  box->TakeFeatures();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  stage.Run(0.2);
  // Own sheets don't lie on the shelf unasked: this one shows once a search matches it.
  EXPECT_FALSE(stage.Find("Shelf").Find("In case of fire"));
  stage.TypeInto("ToolBox/Card/Search/Field/Box", "fire");
  stage.Run(0.2);
  stage.Click("ToolBox/Card/Shelf/Viewport/Content/In case of fire");
  ASSERT_TRUE(Until([&] { return !QueltDocBoard::Present().empty(); }));
  const QueltDocBoard& board = *QueltDocBoard::Present()[0];
  EXPECT_EQ(board.Doc(), kept.Result().document->Ref());
  // Measures along ahead alone, so the board may hang higher or further to the side, but has to
  // lie within 0.02 of the wall's face.
  EXPECT_TRUE(Until([&] { return std::abs(Dot(board.node().position() - wall, ahead)) < 0.02f; }, 5))
      << Dot(board.node().position() - wall, ahead) << " " << eye.forward().y << " " << board.node().position().y;
  EXPECT_GT(Dot(board.node().forward(), ahead), 0.99f) << "one can read it";
}

TEST_F(ToolboxTest, WhatStandsOnATableGoesAlongWithItAndComesBackWithIt) {
  Open();
  const auto put = [&](const char* tile, Vector3 floor, float size) -> RuntimeMadeObject& {
    Task<Ref<RuntimeMadeObject>> made = TileSpawner::SpawnGameObject(Tile(tile), {.onFloor = floor, .size = size});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    Until([] { return false; }, 2);  // until others can stand on it
    return *made.Result();
  };
  RuntimeMadeObject& table = put("Cube", {0, 0, 5}, 0.6f);
  const Bounds top = *EditBounds::TryMeasureWorld(table.node());
  // The sphere's foot is put at the measured top of the cube, so it stands on it without the test
  // having to know that height.
  RuntimeMadeObject* cup = &put("Sphere", {0.1f, top.max.y, 5}, 0.2f);
  EXPECT_NEAR(EditBounds::TryMeasureWorld(cup->node())->min.y, top.max.y, 0.02f);

  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.Select(table.node().Get<QueltEditTarget>(), Clock::RealTime());
  stage.Run(2);
  const Vector3 before = cup->node().position(), stood = table.node().position();
  // Begin takes up the selected table, Follow gets the table's pose before and after the move and
  // takes along what stands on it, and Finish gives one command for all of it. One undo must
  // therefore bring back table and cup together.
  EditGroupMove group;
  EditPose now = table.node().Get<QueltEditTarget>()->Pose();
  const EditPose from = now;
  now.Position += Right * 0.5f;
  group.Begin(session);
  EXPECT_TRUE(group.Follow(*table.node().Get<QueltEditTarget>(), from, now));
  session.Record(group.Finish());
  EXPECT_LT(Distance(cup->node().position(), before + Right * 0.5f), 0.02f);
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_LT(Distance(cup->node().position(), before), 0.02f);
  EXPECT_LT(Distance(table.node().position(), stood), 0.02f);
}

TEST_F(ToolboxTest, TheListFollowsWhatStandsInTheRoom) {
  Open();
  ObjectsLister::Toggle();
  stage.Run(0.2);
  auto row = [](const std::string& name) { return "ObjectsLister/Card/List/Viewport/Content/" + name; };
  stage.Click(row("Lamp"));
  EXPECT_EQ(QueltEditPresenter::Ensure().Session().Selection(), QueltEditTarget::Find("12"));
  RuntimeMadeObject::WithId("12")->SetPhotonName("Desk");
  // The new name takes a while to arrive, and the row is called after it, so the test waits before
  // it looks for "Desk".
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("12")->myName == "Desk"; }, 3));
  stage.Run(1);
  stage.Hover(row("Desk"));
  stage.Run(0.5);
  stage.Click(row("Desk/Delete"));
  ASSERT_TRUE(Until([] { return !RuntimeMadeObject::WithId("12"); }, 5));
  stage.Run(0.5);
  // The lamp was the one light in the room, so its kind leaves the list together with it and comes
  // back with the undo.
  EXPECT_FALSE(ObjectsLister::Instance->Holds(ObjectsLister::Kind::Light));
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(Until([] { return ObjectsLister::Instance->Holds(ObjectsLister::Kind::Light); }, 5));
  // The toolbox has the same place.
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  stage.Run(0.1);
  // A dock made while the list is open stays closed. Opening it closes the list, so the two don't
  // lie over each other.
  EXPECT_FALSE(QueltSpawnDock::IsOpen());
  QueltSpawnDock::Toggle();
  EXPECT_TRUE(QueltSpawnDock::IsOpen());
  EXPECT_FALSE(ObjectsLister::IsOpen());
}

// Each comes where it was put, whichever is there first.
TEST_F(ToolboxTest, ThingsPlacedInQuickSuccessionKeepTheirPlacesAndSizes) {
  Open();
  // All four are begun before any of them is waited for, so their files may arrive in another
  // order than they were asked for.
  std::vector<Task<Ref<RuntimeMadeObject>>> made;
  for (const char* name : {"Cube", "Text", "Capsule", "Sphere"}) {
    const auto at = static_cast<float>(made.size());
    // Place and size both follow from the position in the row: Capsule, the third, is asked for at
    // x = 20 with size 3.
    SpawnSpot spot{.onFloor = Vector3{10 * at, 0, 5}, .size = 1 + at};
    made.push_back(TileSpawner::SpawnGameObject(Tile(name), spot));
  }
  ASSERT_TRUE(Until([&] { return std::ranges::all_of(made, [](auto& one) { return one.Done(); }); }));
  for (size_t i = 0; i < made.size(); ++i) {
    RuntimeMadeObject& thing = *made[i].Result();
    const float size = 1 + static_cast<float>(i);
    EXPECT_TRUE(Until([&] {
      // The size counts along the longest side, whichever that is. The tolerance grows with it:
      // 0.02 for size 1 and 0.08 for size 4.
      const Vector3 now = SizeOf(thing);
      return std::abs(std::max({now.x, now.y, now.z}) - size) < 0.02f * size;
    })) << i;
    const Bounds box = *EditBounds::TryMeasureWorld(thing.node());
    EXPECT_NEAR(box.center().x, 10 * static_cast<float>(i), 0.05f);
    EXPECT_NEAR(box.min.y, 0, 0.05f);
  }
}

TEST_F(ToolboxTest, NewThingsComeWhereOneSeesThem) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  stage.Run(0.2);
  ASSERT_TRUE(QueltSpawnDock::IsOpen());
  const Camera& camera = *QueltViewer::Camera();
  // The cubes stay where they are, so each further one has to find a place beside the others that
  // can still be seen.
  for (int i = 0; i < 5; ++i) {
    RuntimeMadeObject* cube = Place(Tile("Cube"));
    ASSERT_TRUE(cube && Until([&] { return std::abs(SizeOf(*cube).x - 1) < 0.01f; }));
    const Vector3 middle = EditBounds::TryMeasureWorld(cube->node())->center();
    // The view may still turn to it, and a notice lie over the room.
    for (const float aside : {-0.45f, 0.0f, 0.45f}) {
      // Tries the middle and a point 0.45 to either side as the camera sees it, just within half
      // of the cube's side of 1. A point with z of 0 or less isn't in front of the camera, and its
      // pixel would mean nothing.
      Vector3 seen;
      EXPECT_TRUE(Until([&] {
        seen = camera.ToScreen(middle + camera.node().rotation() * Right * aside);
        return seen.z > 0 && seen.x > 0 && seen.x < Screen::Size().x && !EditPointerOverUi::Chrome({seen.x, seen.y});
      })) << i
          << " stands behind the toolbox, at " << seen.x;
    }
  }
}

TEST_F(ToolboxTest, TheViewTurnsToAThingThatItsOwnPanelWouldHide) {
  Open();
  RuntimeMadeObject* cube = Place(Tile("Cube"));
  ASSERT_TRUE(cube && Until([&] { return std::abs(SizeOf(*cube).x - 1) < 0.01f; }));
  stage.Run(2);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  // Placing selects the new thing, so it is let go first: selecting it again is what should make
  // the view turn.
  session.Deselect();
  stage.Run(0.2);
  const Camera& camera = *QueltViewer::Camera();
  const Vector3 middle = EditBounds::TryMeasureWorld(cube->node())->center();
  const auto pixel = [&] {
    const Vector3 at = camera.ToScreen(middle);
    return Vector2{at.x, at.y};
  };
  Node& eye = camera.node();
  // Turns the view by one degree at a time until the cube is seen in the left fifth of the screen,
  // where its panel will open. It gives up after 90 steps, and the ASSERT below makes sure that
  // nothing covers the cube yet.
  for (int i = 0; i < 90 && pixel().x > Screen::Size().x * 0.2f; ++i)
    eye.SetRotation(Quaternion::Around(Up, 1) * eye.rotation());
  ASSERT_FALSE(EditPointerOverUi::Chrome(pixel()));
  session.Select(cube->node().Get<QueltEditTarget>(), Clock::RealTime());
  // The two waits belong together: after 0.3 seconds the panel is there and the view hasn't turned
  // far enough, and after 1.5 more the cube must be clear of it.
  stage.Run(0.3);
  EXPECT_TRUE(EditPointerOverUi::Chrome(pixel())) << "its panel opens before it";
  stage.Run(1.5);
  EXPECT_FALSE(EditPointerOverUi::Chrome(pixel()));
}

TEST_F(ToolboxTest, ThePanelOfWhatOneDragsOpensOnceItIsLetGo) {
  Open();
  RuntimeMadeObject* cube = PlaceAt("Cube", {0, 0, 4});
  ASSERT_TRUE(cube && Until([&] { return std::abs(SizeOf(*cube).x - 1) < 0.01f; }));
  stage.Run(2);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.Deselect();
  stage.Run(0.3);
  const Vector3 seen = QueltViewer::Camera()->ToScreen(EditBounds::TryMeasureWorld(cube->node())->center());
  // The goal lies at 0.15 of the width, beneath where the panel is going to open, and at the
  // height of the start, so the drag goes straight to the side.
  const Vector2 from{seen.x, seen.y}, to{Screen::Size().x * 0.15f, seen.y};
  stage.MoveMouse(from);
  stage.HoldMouse(true);
  // Goes there in steps, as a hand does: first a tenth of the way, then half, then all of it. The
  // button stays down while the panel is checked.
  for (const float share : {0.1f, 0.5f, 1.0f}) stage.MoveMouse(Lerp(from, to, share));
  stage.Run(1);
  EXPECT_EQ(session.Selection(), cube->node().Get<QueltEditTarget>());
  EXPECT_FALSE(EditPointerOverUi::Chrome(to)) << "one sees where it goes";
  stage.HoldMouse(false);
  stage.Run(0.3);
  EXPECT_TRUE(EditPointerOverUi::Chrome(to));
}

TEST_F(ToolboxTest, WhatIsPlacedOneAfterAnotherDoesNotStandInOneSpot) {
  Open();
  for (const char* name : {"Text", "Light"}) {
    std::vector<Vector3> places;
    for (int i = 0; i < 3; ++i) {
      RuntimeMadeObject* made = Place(Tile(name));
      ASSERT_TRUE(made);
      // While QueltSpawnLanding is on a thing, it is still being brought to its place. Its
      // position counts once the component is gone.
      EXPECT_TRUE(Until([&] { return !made->node().Get<QueltSpawnLanding>(); }, 5)) << name;
      for (const Vector3& other : places) EXPECT_GT(Distance(made->node().position(), other), 0.2f) << name << i;
      places.push_back(made->node().position());
    }
  }
}

TEST_F(ToolboxTest, NothingIsPlacedOnAWallThatNobodySees) {
  Open();
  const Vector3 place{3, 0, 3};
  // Looks down from 5 above the place, so a wall of height 4 begins below that point and its top
  // can be taken for the floor.
  const auto floor = [&] { return Quelt::Creator::CreatorEdit::Floor(place + Up * 5).y; };
  const float before = floor();
  Node& wall = stage.Add("Wall");
  wall.SetPosition(place);
  // The box has its middle 2 up and is 4 high, so its top is at 4, which is what the floor then
  // answers.
  wall.Add<Collider>([](Collider& made) { made.SetBox(Up * 2, {1, 4, 1}); });
  EXPECT_FLOAT_EQ(floor(), 4);
  // The collider stays as it is and is marked by UnseenWall alone; the floor must be found as if
  // the wall weren't there.
  wall.Add<UnseenWall>();
  EXPECT_FLOAT_EQ(floor(), before);
}

TEST_F(ToolboxTest, NewThingsStayOnThisSideOfAWall) {
  using Quelt::Creator::CreatorEdit;
  Open();
  const CreatorEdit::Spot here = CreatorEdit::Here();
  // Takes the heading without any tilt, so the wall stands upright across the way ahead.
  const Quaternion facing = Quaternion::Euler({0, here.heading, 0});
  stage.Add("Wall").Add<Collider>().SetBox({}, {8, 6, 0.2f});
  stage.Find("Wall").SetLocalPose(here.place + facing * Vector3{0, 1, 1.2f}, facing, One);
  // The wall's middle is 1.2 ahead and it is 0.2 thick, so its near face lies at 1.1. Both spots
  // have to come out between 0.2 and 1, also the one asked for with 2.2, which is more than the
  // wall leaves.
  for (const Vector3& place : {CreatorEdit::NewSpot().place, CreatorEdit::NewSpot(2.2f, 0).place}) {
    const float ahead = Dot(place - here.place, facing * Forward);
    EXPECT_TRUE(ahead > 0.2f && ahead < 1) << ahead;
  }
}

TEST_F(ToolboxTest, BesideATakenPlaceNewThingsStayOnThisSideOfAWall) {
  using Quelt::Creator::CreatorEdit;
  Open();
  const RuntimeMadeObject* cube = PlaceAt("Cube", {0, 0, 6});
  ASSERT_TRUE(cube);
  const Vector3 taken = CreatorEdit::Floor(cube->node().position());
  // Without a wall the free place is found to the right of the cube. The wall is then put there,
  // 1.2 to the right, and the search has to go to the left instead of through it.
  EXPECT_GT(CreatorEdit::Free(taken, 0).x, taken.x + 1);
  stage.Add("Wall").Add<Collider>().SetBox({}, {0.2f, 6, 8});
  stage.Find("Wall").SetPosition(taken + Vector3{1.2f, 1, 0});
  EXPECT_LT(CreatorEdit::Free(taken, 0).x, taken.x - 1);
}

// On the floor and at a wall, whatever its size and whatever hangs between; and not before it has left the dock.
TEST_F(ToolboxTest, ADraggedTileLandsWhereItsGhostStood) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  const Camera& camera = *QueltViewer::Camera();
  const Vector3 eye = camera.node().position();
  Vector3 ahead = camera.node().forward();
  ahead.y = 0;
  ahead = ahead.Unit();
  // The point 4 ahead of the eye and 1.6 below it. Ground is 1 high with its middle 0.5 lower, so
  // its top passes through this point.
  const Vector3 floor = eye + ahead * 4 - Up * 1.6f;
  auto put = [&](const char* name, Vector3 at, Vector3 size, bool trigger) {
    Node& node = stage.Add(name);
    node.SetLocalPose(at, Quaternion::Looking(ahead), One);
    auto& body = node.Add<Collider>();
    body.SetBox({}, size);
    body.SetTrigger(trigger);
  };
  put("Ground", floor - Up * 0.5f, {40, 1, 40}, false);
  // Hangs between the eye and where the tile is going. It is a trigger, so the aim has to pass
  // through it to the floor behind.
  put("Light", eye + ahead * 2, {3, 3, 0.1f}, true);
  stage.Run(0.2);
  const Vector2 tile = stage.Reach(stage.Shown("ToolBox/Card/Shelf/Viewport/Content/Cube"));
  // Drags the cube's tile to where the given point is seen, lets go and compares what is made with
  // the ghost as it stood last. The thing is deleted again at the end, so what comes back is where
  // it stood and not where something still is.
  auto drag = [&](Vector3 to) {
    const Vector3 there = camera.ToScreen(to);
    stage.MoveMouse(tile);
    stage.HoldMouse(true);
    stage.MoveMouse(tile + Vector2{0, 30});
    EXPECT_FALSE(stage.Has("QueltSpawnGhost")) << "it scrolls";
    for (float share : {0.5f, 0.8f, 1.0f}) stage.MoveMouse(Lerp(tile, {there.x, there.y}, share));
    Node& ghost = stage.Find("QueltSpawnGhost");
    // The ghost has nothing to show until its model is there. The pointer then moves by one pixel,
    // so the ghost is aimed once more with its true size before it is measured.
    Until([&] { return ghost.Below<Renderer>(); }, 5);
    stage.MoveMouse(Vector2{there.x, there.y} + Vector2{1, 0});
    const Bounds seen = EditBounds::TryMeasureWorld(ghost).value_or(Bounds());
    const size_t before = RuntimeMadeObject::All->size();
    stage.HoldMouse(false);
    EXPECT_TRUE(Until([&] { return RuntimeMadeObject::All->size() > before; }));
    EXPECT_FALSE(stage.Has("QueltSpawnGhost"));
    // New elements are added at the end of the list, so the last one is what this drag has made.
    RuntimeMadeObject& made = *RuntimeMadeObject::All->back();
    Bounds stands;
    EXPECT_TRUE(Until(
        [&] {
          stands = EditBounds::TryMeasureWorld(made.node()).value_or(Bounds());
          return !stands.Empty() && Distance(stands.center(), seen.center()) < 0.05f;
        },
        5))
        << stands.center().y << " " << seen.center().y;
    EXPECT_LT(Distance(stands.size(), seen.size()), 0.05f) << seen.size().x << " " << seen.size().y;
    made.OnClickDelete();  // the next one would stand on it
    EXPECT_TRUE(Until([&] { return RuntimeMadeObject::All->size() == before; }));
    return stands;
  };
  EXPECT_NEAR(drag(floor).min.y, floor.y, 0.02f);
  const Vector3 high = floor + ahead * 0.5f + Up * 1.5f;
  put("Hanging", high, {0.3f, 0.3f, 0.3f}, false);
  EXPECT_NEAR(drag(high).min.y, floor.y, 0.02f) << "it can't hold a cube";
  DestroyNow(stage.Find("Hanging"));
  put("Wall", floor + ahead * 2 + Up * 2, {40, 4, 0.2f}, false);
  stage.Frame();
  const Vector3 hung = drag(floor + ahead * 1.9f + Up * 1.5f).center();
  // The wall's middle is 2 ahead and it is 0.2 thick, so its near face is at 1.9. A cube with
  // sides of 1 and its back to that face has its middle at 1.9 - 0.5 = 1.4.
  EXPECT_NEAR(Dot(hung - floor, ahead), 1.4f, 0.05f);
  EXPECT_NEAR(hung.y - floor.y, 1.5f, 0.1f);
}

// Its file was still on the way, so the ghost had neither its size nor its foot.
TEST_F(ToolboxTest, WhatIsLetGoAtAWallEarlyStandsWithItsBackToIt) {
  Open();
  const std::vector<uint8_t> person = PersonModel(PersonLook{}).Glb();
  // The model is written among the service's assets, so the statue is fetched like the toolbox's
  // own shapes and is not at hand when placing begins.
  ASSERT_TRUE(Files::Write((backend.service.Certificate().parent_path() / "assets/statue.glb").string(),
                           std::string(person.begin(), person.end())));
  const Node& eye = QueltViewer::Camera()->node();
  Vector3 ahead = eye.forward();
  ahead.y = 0;
  ahead = ahead.Unit();
  // The eye gives the place and CreatorEdit::Here the height, so floor lies at the person's feet
  // and wall straight ahead of it, 4 away.
  const Vector3 floor{eye.position().x, Quelt::Creator::CreatorEdit::Here().place.y, eye.position().z},
      wall = floor + ahead * 4;
  const auto put = [&](const char* name, Vector3 at, Vector3 size) {
    Node& node = stage.Add(name);
    node.SetLocalPose(at, Quaternion::Looking(ahead), One);
    node.Add<Collider>().SetBox({}, size);
  };
  put("Ground", floor - Up * 0.5f, {40, 1, 40});
  // The box is 1 deep and its middle 0.5 behind wall, so wall is a point on the face that looks
  // into the room.
  put("Wall", wall + ahead * 0.5f + Up * 2, {40, 4, 1});
  stage.Run(0.2);
  const Vector3 let = wall + Up * 0.9f;
  // The link is made from that of the cube by changing the end of it, so it leads to the same
  // assets in which the file was written above.
  const ToolBoxBTN statue{.name = "Statue", .link = Text::Replace(Tile("Cube").link, "shapes/cube.glb", "statue.glb")};
  // The spot is what a ghost would hand over when it is let go 0.9 up on the wall: the pose it
  // had, the point it was aimed at and, as outwards, the direction from the wall into the room.
  Task<Ref<RuntimeMadeObject>> placed = TileSpawner::Place(
      statue, TileSpawner::As::Thing, SpawnSpot{.pose = EditPose{let, {}, One}, .onFloor = let, .outwards = -ahead});
  ASSERT_TRUE(Until([&] { return placed.Done(); }) && placed.Result());
  const Node& node = placed.Result()->node();
  ASSERT_TRUE(Until([&] { return !node.Get<QueltSpawnLanding>(); }, 10));
  const Bounds stands = EditBounds::TryMeasureWorld(node).value_or(Bounds());
  EXPECT_NEAR(stands.min.y, floor.y, 0.03f);
  EXPECT_GT(Dot(node.forward(), -ahead), 0.99f);
  // The middle has to be between 0.05 and 0.35 in front of the face, which keeps the statue's back
  // near the wall.
  EXPECT_NEAR(Dot(wall - stands.center(), ahead), 0.2f, 0.15f) << "close to the wall, and not in it";

  Task<Ref<RuntimeMadeObject>> small =
      TileSpawner::Place(Tile("Dropper bottle"), TileSpawner::As::Thing,
                         SpawnSpot{.pose = EditPose{let, {}, One}, .onFloor = let, .outwards = -ahead});
  ASSERT_TRUE(Until([&] { return small.Done(); }) && small.Result());
  EXPECT_NEAR(small.Result()->node().position().y, floor.y, 0.05f) << "it doesn't hang in the air either";

  put("Table", floor + ahead * 3 + Up * 0.75f, {2, 0.1f, 1});
  stage.Run(0.2);
  QueltSpawnGhost& ghost = QueltSpawnGhost::Make(Tile("Dropper bottle"), nullptr);
  // The table is 1 deep with its middle 3 ahead, so its front edge is at 2.5. Its board is 0.1
  // thick around 0.75, which puts the top at 0.8, and the ghost must stand there although the aim
  // is at 0.75.
  const Vector3 edge = QueltViewer::Camera()->ToScreen(floor + ahead * 2.5f + Up * 0.75f);
  ghost.Aim({edge.x, edge.y});
  EXPECT_NEAR(ghost.Spot().onFloor.value_or(Vector3()).y, floor.y + 0.8f, 0.02f) << "who meets the edge means the top";
  DestroyNow(ghost.node());
}

TEST_F(ToolboxTest, AFingerPlacesOneThingAfterAnotherOnAPhone) {
  OpenOnPhone();
  stage.Run(0.3);
  const size_t before = RuntimeMadeObject::All->size();
  for (size_t placed = 1; placed <= 5; ++placed) {
    ASSERT_TRUE(QueltSpawnDock::IsOpen()) << placed;
    // The goal moves on with each round, from 0.28 of the width for the first cube to 0.6 for the
    // fifth. The tile is looked up again each time, as the dock may have closed and opened since.
    const Vector2 tile = stage.Reach(stage.Shown("ToolBox/Card/Shelf/Viewport/Content/Cube")),
                  to = Screen::Size() * Vector2{0.2f + 0.08f * static_cast<float>(placed), 0.4f};
    // Begins with a share of 0, so the finger comes down on the tile itself and then takes it
    // along.
    for (float share : {0.0f, 0.1f, 0.5f, 0.8f, 1.0f}) stage.Touch(Lerp(tile, to, share));
    stage.LiftFinger();
    ASSERT_TRUE(Until([&] { return RuntimeMadeObject::All->size() == before + placed; }));
    Until([] { return false; }, 1);
  }
  ASSERT_TRUE(Place(Tile("Place")));
  Until([] { return false; }, 1);
  EXPECT_TRUE(QueltSpawnDock::IsOpen()) << "also after what a feature places";
}

// Also while the panel still arrives: it is a little smaller then.
TEST_F(ToolboxTest, OnAPhoneTheKindsOfThingsAreAsHighAsFingersNeed) {
  OpenOnPhone();
  stage.Run(1);
  const Node& models = stage.Shown("Kinds/View/Content/objects.type.model");
  // Taken as a share of the screen's height, so the number of pixels doesn't matter. On a phone 70
  // mm high, 0.085 is about 6 mm and 0.11 about 7.7 mm.
  const float high = PixelArea(models, models.Get<Box>()->rect()).height / Screen::Size().y;
  EXPECT_GT(high, 0.085f);  // a phone is about 70 mm high
  EXPECT_LT(high, 0.11f);
}

// From above there is nothing to be seen of them.
TEST_F(ToolboxTest, WordsThatStandUprightCanBeTakenOnTheMap) {
  Open();
  QueltEditTarget* words = QueltEditTarget::Find("11");
  // The words have no box until they are drawn, and their box is needed below to know where to
  // point.
  ASSERT_TRUE(Until([&] { return EditBounds::TryMeasureWorld(words->node()).has_value(); }));
  QueltTopView::Set(true);
  ASSERT_TRUE(QueltTopView::Active());
  QueltTopView::Instance->FitAll();
  stage.Run(1);
  const Camera& map = *QueltViewer::Camera();
  const Vector3 at = map.ToScreen(EditBounds::TryMeasureWorld(words->node())->center());
  EXPECT_EQ(EditPicker::Pick(map, {at.x, at.y}), words);
  QueltTopView::Set(false);
  stage.Frame();
  // The mark belongs to the map alone and has to be gone one frame after the map is closed.
  EXPECT_FALSE(words->node().Child("TopMark"));
}

// Who places things goes on; who turns to one sees it without a toolbox in the way.
TEST_F(ToolboxTest, TheToolboxFoldsBesideTheThingThatOneTurnsTo) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  stage.Run(0.5);
  const Vector2 title = stage.Reach("ToolBox/Card/Head"), tiles = stage.Reach("ToolBox/Card/Shelf"),
                space = Screen::Size() / 2;
  // Judged by whether anything of the interface lies where the tiles were. Both places on the
  // toolbox are measured before anything folds it.
  const auto isOpen = [&] { return EditPointerOverUi::Chrome(tiles); };
  // Moves the pointer somewhere, lets time pass and tells whether the toolbox is open then. The
  // lines below are one long story, and each depends on the state that the line before it has
  // left.
  const auto rest = [&](Vector2 at, double seconds) {
    stage.MoveMouse(at);
    stage.Run(seconds);
    return isOpen();
  };
  EditSession& session = QueltEditPresenter::Ensure().Session();
  // Clicks into the room before it selects, so the thing is turned to from outside the toolbox.
  const auto press = [&](const char* thing) {
    stage.ClickAt(space);
    session.Select(QueltEditTarget::Find(thing), Clock::RealTime());
  };
  EXPECT_TRUE(rest(tiles, 0.2));
  ASSERT_TRUE(Place(Tile("Cube")));
  EXPECT_TRUE(rest(tiles, 5)) << "never beneath the pointer";
  EXPECT_TRUE(rest(space, 8)) << "another thing may follow";
  press("11");
  EXPECT_FALSE(rest(space, 0.5));
  EXPECT_FALSE(rest(tiles, 1)) << "one works on what stands there";
  EXPECT_TRUE(rest(title, 0.5));
  press("12");
  EXPECT_FALSE(rest(space, 0.5));
  QueltSpawnDock::Toggle();
  EXPECT_TRUE(rest(space, 7)) << "it was asked for";
  press("11");
  EXPECT_FALSE(rest(tiles, 0.5));
  // With nothing selected the toolbox may unfold again, but not while the pointer rests where it
  // would open. Once the pointer is back in the room, it does.
  session.Deselect();
  EXPECT_FALSE(rest(tiles, 2)) << "it doesn't come under the pointer";
  EXPECT_TRUE(rest(space, 1.5));
}

TEST_F(ToolboxTest, AClickOnATileLooksAtItAndPlacesItFromThere) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  stage.Run(0.2);
  const size_t before = RuntimeMadeObject::All->size();
  stage.Click("ToolBox/Card/Shelf/Viewport/Content/Sphere");
  ASSERT_TRUE(Until([&] { return stage.Has("QueltModelPreview"); }, 5));
  stage.Run(1);
  // The click has opened the preview and nothing more: after a second the number of things is the
  // same. Placing is left to the button in the preview.
  EXPECT_EQ(RuntimeMadeObject::All->size(), before);
  stage.Click("QueltModelPreview/Card/Facts/Act");
  EXPECT_TRUE(Until([&] { return RuntimeMadeObject::All->size() > before; }));
}

TEST_F(ToolboxTest, WordsSettleOnWhatTheyArePlacedBefore) {
  Open();
  EditSurfaceSnap::SetEnabled(true);
  const Vector3 eye = QueltViewer::Eye()->position(), ahead = QueltViewer::Eye()->forward();
  Node& wall = stage.Add("Wall");
  // The wall's middle is 3.4 before the eye and it is 0.2 thick, so its near face is 3.3 away, the
  // distance at which the words have to come to rest.
  wall.SetLocalPosition(eye + ahead * 3.4f);
  wall.SetLocalRotation(Quaternion::Looking(ahead));
  wall.Add<Collider>().SetBox({}, {8, 8, 0.2f});
  stage.Run(0.1);
  RuntimeMadeObject* words = Place(Tile("Text"));
  ASSERT_TRUE(words);
  EXPECT_TRUE(Until([&] { return std::abs(Distance(words->node().position(), eye) - 3.3f) < 0.05f; }, 5))
      << Distance(words->node().position(), eye);
}

// One reads them from where one stands, and writes on at once.
TEST(NewWords, StandBeforeThePersonAndAreWrittenNext) {
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  const auto& tiles = ToolsGenerator::Instance->ObjectsInSpawnlist;
  // Looks for the first tile of type mytext, so the test doesn't depend on what that tile is
  // called.
  const auto tile = std::ranges::find(tiles, ToolBoxBTN::mytext, &ToolBoxBTN::objtype);
  ASSERT_NE(tile, tiles.end());
  Task<Ref<RuntimeMadeObject>> made = TileSpawner::Place(*tile);
  ASSERT_TRUE(space.Until([&] { return made.Done(); }) && made.Result());
  EXPECT_TRUE(space.Until([] { return EditTypingFocus::Active(); }, 5));
  const auto box = EditBounds::TryMeasureWorld(made.Result()->node());
  ASSERT_TRUE(box);
  // Large enough to be read from where one stands, and not so large that the words fill the view.
  EXPECT_GT(box->size().y, 0.05f);
  EXPECT_LT(box->size().y, 0.6f);
  EXPECT_GT(box->min.y, 0.5f) << "not in the floor";
}

TEST_F(ToolboxTest, WhatHasNothingToShowGoesAgain) {
  Open();
  const size_t before = RuntimeMadeObject::All->size();
  // With "x.glb" added, the link leads to no file. picture starts as a copy of it and gets its own
  // type and link below.
  ToolBoxBTN model{.name = "Ghost", .link = Tile("Cube").link + "x.glb"}, picture = model;
  picture.objtype = ToolBoxBTN::myimage;
  // A picture of more pixels than anybody can hold, as far as its first bytes say.
  std::vector<uint8_t> vast = Pixels(1, 1).EncodePng();
  // A PNG keeps its width in bytes 16 to 19 and its height in 20 to 23, highest byte first. The
  // picture is 1 by 1, so 0x37 in the third byte of each gives 55 * 256 + 1 = 14,081.
  vast[18] = vast[22] = 0x37;  // 14,081 along each side
  picture.link = Text::Replace(picture.link, "shapes/cube.glbx.glb", "vast.png");
  ASSERT_TRUE(Files::Write((backend.service.Certificate().parent_path() / "assets/vast.png").string(),
                           {reinterpret_cast<const char*>(vast.data()), vast.size()}));
  for (const ToolBoxBTN& tile : {model, picture}) {
    // Placing succeeds at first, because what is wrong with the file shows later. The thing must
    // then go by itself, and a notice must say so.
    ASSERT_TRUE(Place(tile));
    EXPECT_TRUE(Until([&] { return RuntimeMadeObject::All->size() == before; }, 10)) << tile.link;
    EXPECT_TRUE(stage.Has("Toast"));
  }
}

TEST_F(ToolboxTest, AClearedSpaceComesBackWithOneUndo) {
  Open();
  box->node().SetActive(true);
  box->ClearAllObjects();
  // The second call must not add a step of its own, or one undo would no longer bring everything
  // back. The count of 1 below checks that.
  box->ClearAllObjects();
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::All->empty(); }));
  stage.Run(0.2);
  EXPECT_EQ(QueltEditPresenter::Ensure().History().UndoCount(), 1u);
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(Until([] {
    return std::ranges::all_of(std::array{"11", "12", "13"},
                               [](const char* id) { return RuntimeMadeObject::WithId(id); });
  }));
}

TEST_F(ToolboxTest, AModelOfTheCatalogueKeepsItsSizeAndWhatIsSetOfIt) {
  Open();
  EnvironementObject chair;
  chair.Id = "7";
  chair.nom = "Chair";
  chair.OBJFile = Tile("Capsule").link;
  RuntimeMadeObject* made = Place({.name = "Chair", .link = *chair.OBJFile, .data = chair, .scale = 2});
  ASSERT_TRUE(made && Until([&] { return std::abs(SizeOf(*made).y - 2) < 0.01f; }));
  // The same tile is dragged as well: the ghost's pose has to carry the scale of 2, or a dragged
  // chair would come out in another size than a clicked one.
  QueltSpawnGhost& dragged =
      QueltSpawnGhost::Make({.name = "Chair", .link = *chair.OBJFile, .data = chair, .scale = 2}, nullptr);
  dragged.Aim(QueltViewer::Camera()->PixelSize() / 2);
  ASSERT_TRUE(dragged.Spot().pose);
  EXPECT_EQ(dragged.Spot().pose->Scale.x, 2);
  DestroyNow(dragged.node());
  const std::string properties = R"({"painted":true,"paint":"#336699","door":{"opens":90}})";
  made->SetElementBlob(properties);
  // Compared as text, so each key has to come back unchanged and in the same order, first from the
  // element and then from writing and reading its record.
  ASSERT_TRUE(Until([&] { return made->objectData->RecordProps() == properties; }));
  const std::string text = SavedElement::Write(*made->objectData);
  EXPECT_EQ(SavedElement::Read("myenv", text)->RecordProps(), properties);
}

TEST_F(ToolboxTest, FurnitureIsSolidAndSmallThingsAreInNobodysWay) {
  Open();
  for (const auto& [size, solid] : {std::pair(1.8f, true), {0.3f, false}}) {
    RuntimeMadeObject* made = Place({.name = "Thing", .link = Tile("Cube").link, .scale = size});
    ASSERT_TRUE(made && Until([&] { return !made->node().Get<QueltSpawnLanding>(); }, 10));
    // A trigger lets people pass, so the thing of 1.8 must not be one and that of 0.3 must. The
    // record is checked as well as the thing, or it would be different for who comes back.
    EXPECT_TRUE(Until([&] { return made->isTrigger != solid; }, 5)) << size;
    EXPECT_EQ(made->objectData->isTrigger, !solid) << "so it is saved";
  }
}

TEST(ToolboxOfTheStudio, HasOneTileForEachFile) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  std::set<std::pair<int, std::string>> files;
  for (const ToolBoxBTN& tile : ToolsGenerator::Instance->ObjectsInSpawnlist) {
    // emplace gives false for a pair that is in the set already, so a second tile with the same
    // type and file is reported by its name. Tiles without a link have no file to compare and are
    // passed over.
    if (!tile.link.empty()) EXPECT_TRUE(files.emplace(tile.objtype, tile.link).second) << tile.name;
  }
}

// By the buttons of two panels, around the tables, chairs and armchairs that stand there.
TEST(ToolboxOfTheStudio, NewThingsOfAKindKeepClearOfEachOtherAndOfTheFurniture) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  mila.PressPencil();
  const auto& tiles = ToolsGenerator::Instance->ObjectsInSpawnlist;
  const auto chair = std::ranges::find_if(tiles, [](const ToolBoxBTN& tile) {
    // The chair is found by the id of its own entry and not by the name on its tile. Tiles without
    // such an entry give null and are passed over.
    const ToolboxTiles::Tile* own = ToolboxTiles::Of(tile);
    return own && own->id == "chair";
  });
  ASSERT_NE(chair, tiles.end());
  std::vector<const RuntimeMadeObject*> made;
  // Runs one way of placing and finds what it made by comparing with a copy of the list from
  // before. A thing counts as new once it can be measured and has landed, so its box doesn't
  // change any more.
  const auto add = [&](const std::function<void()>& place) {
    const std::vector<RuntimeMadeObject*> before = *RuntimeMadeObject::All;
    place();
    const auto isNew = [&](const RuntimeMadeObject* one) {
      return std::ranges::find(before, one) == before.end() && EditBounds::TryMeasureWorld(one->node()) &&
             !one->node().Get<QueltSpawnLanding>();
    };
    // A failed ASSERT leaves this lambda and not the test. made then stays short, which the check
    // of its size after the loops notices before the results are compared.
    ASSERT_TRUE(mila.Until([&] { return std::ranges::any_of(*RuntimeMadeObject::All, isNew); }, 10)) << made.size();
    made.push_back(*std::ranges::find_if(*RuntimeMadeObject::All, isNew));
    mila.Run(1);
  };
  constexpr size_t Chairs = 6, Barriers = 2;  // the studio has room for hardly more
  for (size_t i = 0; i < Chairs; ++i) add([&] { TileSpawner::Place(*chair).Forget(); });
  for (const char* button : {"ToolRail/Creator_tools", "Tool_zones"}) {
    mila.stage.Click(button);
    mila.Run(0.5);
  }
  for (size_t i = 0; i < Barriers; ++i) add([&] { mila.stage.Click("gates.add.barrier"); });
  ASSERT_EQ(made.size(), Chairs + Barriers);
  const float floor = Quelt::Creator::CreatorEdit::Here().place.y;
  for (size_t i = 0; i < made.size(); ++i) {
    const Node& thing = made[i]->node();
    const Bounds box = *EditBounds::TryMeasureWorld(thing);
    EXPECT_NEAR(box.min.y, floor, 0.05f) << i;
    for (size_t j = 0; j < i; ++j) EXPECT_FALSE(box.Meets(*EditBounds::TryMeasureWorld(made[j]->node()))) << i << j;
    // The width that has to be free: 0.46 for a chair and 2 for a barrier. Two rays start 0.6 up
    // in the thing's middle and go half of it to either side, 0.23 or 1, and own lets them pass
    // the thing's own parts.
    const float wide = i < Chairs ? 0.46f : 2;
    for (const float side : {-0.5f, 0.5f}) {
      const auto own = [&](const Node& part) { return part.IsBelow(thing); };
      const Ray along{thing.position() + Up * 0.6f, thing.rotation() * Right * (2 * side)};
      EXPECT_FALSE(Quelt::Creator::CreatorEdit::See(along, wide / 2, own)) << i << " stands in something";
    }
  }
}

TEST(ToolboxOfTheStudio, WhatButtonsMakeComesNearAndStandsInNoFurniture) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  mila.PressPencil();
  Node& eye = Camera::Main()->node();
  const Quaternion before = eye.rotation();
  for (const float turned : {-15.0f, 0.0f, 15.0f}) {  // across the room, past its tables
    eye.SetRotation(Quaternion::Around(Up, turned) * before);
    // One size is that of a person; the other is something 2 wide, 1.2 high and 0.3 deep, which is
    // harder to fit between tables.
    for (const Vector3& size : {RoomyFloor::Person, Vector3{2, 1.2f, 0.3f}}) {
      const auto [place, heading] = RoomyFloor::NewSpot(size);
      EXPECT_LT(FlatDistance(place, eye.position()), 6.5f) << turned;
      EXPECT_TRUE(RoomyFloor::IsSeen(place, size)) << turned;
      // A point before the thing on the viewer's side, half its depth and 0.5 more from its
      // middle: 0.65 for the one that is 0.3 deep. The interface may not cover it.
      const Vector3 handle = place + HeadingOf(eye.position() - place) * (size.z / 2 + 0.5f);
      EXPECT_TRUE(EditPointerOverUi::ShowsWorld(Camera::Main()->ToScreen(handle))) << "behind the edit bar " << turned;
      // Looks straight down at the middle and near both ends, from 1.2 above the spot and for a
      // length of 1. A table top in between is met, while the floor, 0.2 further down, isn't
      // reached.
      for (const float side : {-0.45f, 0.0f, 0.45f}) {
        const Vector3 part = place + Quaternion::Around(Up, heading) * Right * (side * size.x);
        EXPECT_FALSE(Quelt::Creator::CreatorEdit::See({part + Up * 1.2f, -Up}, 1)) << turned << " " << side;
      }
    }
  }
}

TEST(ToolboxOfTheStudio, WhoLeavesWhileItsListStillGlidesGetsHome) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1280, 720}));
  const Vector2 from = mila.stage.Reach("ToolBox/Card/Shelf") - Vector2{0, 150};
  mila.stage.HoldMouse(true);
  // Five moves without a pause and then letting go, so that the list is still gliding when the
  // room is left.
  for (int step = 1; step < 6; ++step) mila.stage.MoveMouse(from + Vector2{0, 100.0f * static_cast<float>(step)});
  mila.stage.HoldMouse(false);
  EXPECT_TRUE(mila.GoHome());
  // Runs on for a second after leaving: a glide that still went on would now reach for a list that
  // is gone.
  mila.Run(1);
}

TEST(ToolboxOfTheStudio, ANewSignShowsItsFaceAndIsWrittenOnNext) {
  using Quelt::Creator::QueltObjectScreen;
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  mila.PressPencil();
  const size_t before = RuntimeMadeObject::All->size();
  mila.AddThing("Sign", Screen::Size() * Vector2{0.4f, 0.3f});
  ASSERT_EQ(RuntimeMadeObject::All->size(), before + 1);
  const Node& sign = RuntimeMadeObject::All->back()->node();
  const auto* screen = sign.Get<QueltObjectScreen>();
  // The surface comes some time after the sign itself, and everything below is measured at its
  // glass.
  ASSERT_TRUE(screen && mila.Until([&] { return screen->surface(); }, 5));
  const Node& glass = screen->surface()->node();
  // The face looks against the glass's own forward, hence the minus. The limit of 0.65 below
  // allows a little less than 50 degrees between where it looks and where the viewer is.
  const Vector3 looks = HeadingOf(glass.rotation() * -Forward);
  EXPECT_GT(Dot(looks, HeadingOf(QueltViewer::Eye()->position() - glass.position())), 0.65f);
  EXPECT_NEAR(glass.position().y - sign.position().y, 1.4f, 0.02f) << "on its board, not on its post";

  const std::string field = "ObjectPanel/Card/ModifyUI/Pages/Viewport/Content/screenContainer/Line/Head/Field/Box";
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has(field); }, 5));
  EXPECT_EQ(mila.stage.Find(field).Below<TextField>()->text(), "Write something here");
  mila.stage.Click(field);
  // The field already holds the sample words, so they are all selected first and typing replaces
  // them; otherwise the new word would be added to them.
  mila.stage.Press(Key::LeftControl, Key::A);
  mila.stage.Type("Welcome");
  mila.stage.Press(Key::Enter);
  // Asks the sign's content and not the field, so the word must have arrived where it is shown and
  // kept.
  EXPECT_TRUE(mila.Until([&] { return screen->Content().lines.at(0).text.In("en") == "Welcome"; }, 5));
}

}  // namespace
