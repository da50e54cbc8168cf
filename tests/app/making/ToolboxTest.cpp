// What is put into a space from the toolbox.
#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/EditSurfaceSnap.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/toolbox/ObjectsLister.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/network/BundleSpawner.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/EditBounds.h"
#include "app/space/elements/SavedElements.h"
#include "base/Files.h"
#include "base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/ElementsTest.h"

namespace {

using namespace Quelt::Editing;

struct ToolboxTest : ElementsTest {
  Ref<ToolsGenerator> box;
  void Open() {
    Enter();
    TP level = Level();
    level.Id = "42";
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    QueltEditPresenter::Ensure().Session().SetEditing(true);
    box = stage.Add("Room").AddHiddenChild("Toolbox").Add<ToolsGenerator>();
    box->InitDefaultModels();
  }
  const ToolBoxBTN& Tile(std::string_view name) {
    return *std::ranges::find(box->ObjectsInSpawnlist, name, &ToolBoxBTN::name);
  }
  RuntimeMadeObject* Place(const ToolBoxBTN& tile) {
    Task<Ref<RuntimeMadeObject>> made = TileSpawner::Place(tile);
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return made.Result().Get();
  }
  Vector3 SizeOf(const RuntimeMadeObject& element) {
    return EditBounds::TryMeasureWorld(element.node()).value_or(Bounds()).size();
  }
};

bool Heard(const Guest& guest, uint8_t code) {
  return std::ranges::any_of(guest.heard, [&](const RoomEvent& event) { return event.code == code; });
}

TEST_F(ToolboxTest, ACubeIsThereForEverybodyStandsOnTheFloorAndGoesWithUndo) {
  Guest& other = Meet("Other");
  ASSERT_TRUE(Until([&] { return other.In(); }));
  Open();
  RuntimeMadeObject* cube = Place(Tile("Cube"));
  ASSERT_TRUE(cube);
  // Whoever saves or copies it in this very moment has all of it.
  ASSERT_TRUE(cube->objectData);
  EXPECT_EQ(cube->objectData->RecordName(), "Cube");
  EXPECT_EQ(cube->objectApiID, cube->objectData->randomNumber);
  ASSERT_TRUE(Until([&] { return std::abs(SizeOf(*cube).x - 1) < 0.01f; }));
  stage.Run(0.5);
  EXPECT_NEAR(EditBounds::TryMeasureWorld(cube->node())->min.y, 0, 0.01f);
  EXPECT_EQ(QueltEditPresenter::Ensure().Session().Selection(), cube->node().Get<QueltEditTarget>());
  EXPECT_TRUE(Until([&] { return Heard(other, BundleSpawner::ManualInstantiationCodePhoton); }));

  ASSERT_TRUE(Until([&] { return QueltEditPresenter::Ensure().History().CanUndo(); }));
  const std::string id = cube->objectApiID;
  QueltEditPresenter::Ensure().UndoOnce();
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId(id); }));
  EXPECT_TRUE(Until([&] { return Heard(other, BundleSpawner::ManualDestroyCodePhoton); }));
  QueltEditPresenter::Ensure().RedoOnce();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId(id); }));
  EXPECT_TRUE(Until([&] { return std::abs(SizeOf(*RuntimeMadeObject::WithId(id)).x - 1) < 0.01f; }));
}

TEST_F(ToolboxTest, TheDockFindsTilesByKindAndWords) {
  Open();
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock& dock = QueltSpawnDock::Make();
  stage.Run(0.2);
  EXPECT_EQ(dock.Showing(), 6u);
  stage.TypeInto("ToolBox/Card/Search/Field/Box", " CAP ");
  stage.Run(0.1);
  EXPECT_EQ(dock.Showing(), 1u);
  stage.Click("ToolBox/Card/Kinds/Content/objects.type.light");  // a capsule is none
  EXPECT_EQ(dock.Showing(), 0u);
  stage.Click("ToolBox/Card/Kinds/Content/objects.type.light");
  box->GenerateUI({.name = "Landscape"});
  EXPECT_EQ(dock.Showing(), 2u);
  stage.Run(0.1);
  stage.Click("ToolBox/Card/Shelf/Viewport/Content/Capsule");
  EXPECT_TRUE(Until(
      [] { return std::ranges::any_of(*RuntimeMadeObject::All, [](auto* one) { return one->myName == "Capsule"; }); }));
}

TEST_F(ToolboxTest, TheListFollowsWhatStandsInTheRoom) {
  Open();
  ObjectsLister::Toggle();
  stage.Run(0.2);
  auto row = [](const std::string& name) { return "ObjectsLister/Card/List/Viewport/Content/" + name; };
  stage.Click(row("Lamp"));
  EXPECT_EQ(QueltEditPresenter::Ensure().Session().Selection(), QueltEditTarget::Find("12"));
  RuntimeMadeObject::WithId("12")->SetPhotonName("Sun");
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("12")->myName == "Sun"; }, 3));
  stage.Run(1);
  stage.Click(row("Sun/Delete"));
  ASSERT_TRUE(Until([] { return !RuntimeMadeObject::WithId("12"); }, 5));
  stage.Run(0.5);
  EXPECT_FALSE(ObjectsLister::Instance->Holds(ObjectsLister::Kind::Light));
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(Until([] { return ObjectsLister::Instance->Holds(ObjectsLister::Kind::Light); }, 5));
  // The toolbox has the same place.
  ToolsGenerator::Instance = box.Get();
  QueltSpawnDock::Make();
  stage.Run(0.1);
  EXPECT_FALSE(QueltSpawnDock::IsOpen());
  QueltSpawnDock::Toggle();
  EXPECT_TRUE(QueltSpawnDock::IsOpen());
  EXPECT_FALSE(ObjectsLister::IsOpen());
}

// Each comes where it was put, whichever is there first.
TEST_F(ToolboxTest, ThingsPlacedInQuickSuccessionKeepTheirPlacesAndSizes) {
  Open();
  std::vector<Task<Ref<RuntimeMadeObject>>> made;
  for (const char* name : {"Cube", "Text", "Capsule", "Sphere"}) {
    const auto at = static_cast<float>(made.size());
    SpawnSpot spot{.onFloor = Vector3{10 * at, 0, 5}, .size = 1 + at};
    made.push_back(TileSpawner::SpawnGameObject(Tile(name), spot));
  }
  ASSERT_TRUE(Until([&] { return std::ranges::all_of(made, [](auto& one) { return one.Done(); }); }));
  for (size_t i = 0; i < made.size(); ++i) {
    RuntimeMadeObject& thing = *made[i].Result();
    const float size = 1 + static_cast<float>(i);
    EXPECT_TRUE(Until([&] {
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
  for (int i = 0; i < 5; ++i) {
    RuntimeMadeObject* cube = Place(Tile("Cube"));
    ASSERT_TRUE(cube && Until([&] { return std::abs(SizeOf(*cube).x - 1) < 0.01f; }));
    const Vector3 seen = camera.ToScreen(EditBounds::TryMeasureWorld(cube->node())->center());
    EXPECT_TRUE(seen.z > 0 && seen.x > 0 && seen.x < Screen::Size().x) << i << ": " << seen.x;
    EXPECT_FALSE(EditPointerOverUi::Chrome({seen.x, seen.y})) << i << " stands behind the toolbox";
  }
}

TEST_F(ToolboxTest, WordsSettleOnWhatTheyArePlacedBefore) {
  Open();
  EditSurfaceSnap::SetEnabled(true);
  const Vector3 eye = QueltViewer::Eye()->position(), ahead = QueltViewer::Eye()->forward();
  Node& wall = stage.Add("Wall");
  wall.SetLocalPosition(eye + ahead * 3.4f);
  wall.SetLocalRotation(Quaternion::Looking(ahead));
  wall.Add<Collider>().SetBox({}, {8, 8, 0.2f});
  stage.Run(0.1);
  RuntimeMadeObject* words = Place(Tile("Text"));
  ASSERT_TRUE(words);
  EXPECT_TRUE(Until([&] { return std::abs(Distance(words->node().position(), eye) - 3.3f) < 0.05f; }, 5))
      << Distance(words->node().position(), eye);
}

TEST_F(ToolboxTest, WhatHasNothingToShowGoesAgain) {
  Open();
  const size_t before = RuntimeMadeObject::All->size();
  ToolBoxBTN model{.name = "Ghost", .link = Tile("Cube").link + "x.glb"}, picture = model;
  picture.objtype = ToolBoxBTN::myimage;
  // A picture of more pixels than anybody can hold, as far as its first bytes say.
  std::vector<uint8_t> vast = Pixels(1, 1).EncodePng();
  vast[18] = vast[22] = 0x37;  // 14,081 along each side
  picture.link = Text::Replace(picture.link, "shapes/cube.glbx.glb", "vast.png");
  ASSERT_TRUE(Files::Write((backend.service.Certificate().parent_path() / "assets/vast.png").string(),
                           {reinterpret_cast<const char*>(vast.data()), vast.size()}));
  for (const ToolBoxBTN& tile : {model, picture}) {
    ASSERT_TRUE(Place(tile));
    EXPECT_TRUE(Until([&] { return RuntimeMadeObject::All->size() == before; }, 10)) << tile.link;
    EXPECT_TRUE(stage.Has("Toast"));
  }
}

TEST_F(ToolboxTest, AClearedSpaceComesBackWithOneUndo) {
  Open();
  box->node().SetActive(true);
  box->ClearAllObjects();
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
  const std::string properties = R"({"painted":true,"paint":"#336699","door":{"opens":90}})";
  made->SetElementBlob(properties);
  ASSERT_TRUE(Until([&] { return made->objectData->RecordProps() == properties; }));
  const std::string text = SavedElement::Write(*made->objectData);
  EXPECT_EQ(SavedElement::Read("myenv", text)->RecordProps(), properties);
}

}  // namespace
