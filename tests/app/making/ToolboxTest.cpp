// What is put into a space from the toolbox.
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/network/BundleSpawner.h"
#include "app/space/elements/EditBounds.h"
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

}  // namespace
