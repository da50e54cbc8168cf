// Ready-made arrangements of lab objects, and how they are placed.
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/kits/LabKits.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Interactables;

namespace {

TEST(LabKits, AreListedAndNamed) {
  std::vector<std::string> ids;
  for (const LabKits::Kit& kit : LabKits::All()) {
    ids.push_back(kit->id);
    // The key itself as a name would mean that the text for it is missing.
    EXPECT_NE(kit->Name(), "lab.kit." + kit->id);
    bool corrosive = false;
    for (const KitItem& item : kit->items) {
      const KindDef* kind = LabKinds::Get(item.kind);
      ASSERT_TRUE(kind) << item.kind;
      const Json block = item.block.value_or(Json::object());
      for (const auto& [key, value] : PartOf(block, "p").items()) {
        // A parameter has to be known to the kind and its value accepted, or the kit would set
        // something that its thing can't take.
        const ParamDef* param = kind->Param(key);
        EXPECT_TRUE(param && param->Accepts(value)) << kit->id << ": " << item.kind << " " << key;
        // Looks up each value as if it were a substance. Numbers and switches become an empty text
        // here.
        const SubstanceDef* liquid = LabSubstances::Get(AsText(value).value_or(""));
        corrosive |= liquid && liquid->Corrosive();
      }
    }
    // A kit with something corrosive in it has to bring goggles. One without passes either way.
    EXPECT_TRUE(!corrosive || std::ranges::count(kit->items, "goggles", &KitItem::kind)) << kit->id;
  }
  EXPECT_EQ(ids, (std::vector<std::string>{"acidbase", "lasermaze", "heating"}));
  EXPECT_FALSE(LabKits::Find("nothing"));
  EXPECT_TRUE(LabKits::IsKit("LabKit/heating"));
  EXPECT_FALSE(LabKits::IsKit("labkit/heating"));

  // A kit without any text for its name is still readable: it goes by its id, and into the general
  // category.
  const Reading<KitDef> empty = Record::Read<KitDef>(Json{{"id", "kit_1"}, {"name", Json::array()}});
  ASSERT_TRUE(empty) << empty.why;
  EXPECT_EQ(empty->Name(), "kit_1");
  EXPECT_EQ(empty->category, "general");
}

struct KitsTest : ElementsTest {
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  }
  // Gives back how many things were really placed, which can be fewer than the kit lists.
  int Place(const LabKits::Kit& kit, Vector3 at, float heading) {
    auto placed = LabKits::PlaceKit(kit, at, Quaternion::Around(Up, heading));
    EXPECT_TRUE(Until([&] { return placed.Done(); }));
    CatchUp();
    return placed.Result();
  }
  static std::vector<LabObject*> All(const char* kind) {
    std::vector<LabObject*> found;
    LabObject::OfKind(kind, found);
    return found;
  }
};

TEST_F(KitsTest, AMazeStandsBeforeWhoeverPlacesIt) {
  Open();
  EXPECT_EQ(Place(LabKits::Find("lasermaze"), {10, 0, 0}, 90), 9);
  // Seen from the west, what lies to the right is south, and what lies behind is east.
  const LabObject& laser = *All("laser").at(0);
  // Turned by 90 degrees, the right of the kit points to -z and its depth to +x. So 0.6 to the
  // left and 0.35 to the front become z 0.6 and x 10 - 0.35 = 9.65.
  EXPECT_LT(Distance(laser.node().position(), {9.65f, 0.9f, 0.6f}), 0.001f);
  EXPECT_NEAR(laser.node().forward().z, 1, 0.001f);
  EXPECT_EQ(laser.Movement(), Movements::Fixed);
  EXPECT_TRUE(laser.Bool("on"));
  EXPECT_EQ(All("mirror").size(), 3u);
  EXPECT_EQ(All("target").at(0)->Number("hold"), 2);
}

TEST_F(KitsTest, ASecondOneStandsBesideTheFirst) {
  Open();
  for (const size_t count : {1u, 2u}) {
    LabKits::Place("LabKit/lasermaze");
    // Waits for the first maze to be there before the second is placed, since the second has to
    // find the spot taken.
    ASSERT_TRUE(Until([&] { return All("target").size() == count; }));
    CatchUp();
  }
  EXPECT_GT(Distance(All("laser")[0]->node().position(), All("laser")[1]->node().position()), 1.6f);
  // An unknown kit adds nothing, and the two lasers remain.
  LabKits::Place("LabKit/nothing");
  CatchUp();
  EXPECT_EQ(All("laser").size(), 2u);
}

TEST_F(KitsTest, NothingPlacedIsNoSuccess) {
  Open();
  LabKits::AddOwn->Listen(Action<std::vector<LabKits::Kit>&>([](std::vector<LabKits::Kit>& all) {
    KitDef kit;
    kit.id = "kit_1";
    // The kit can be found, but its one item is of no known kind, so nothing comes of it and a
    // message has to say so.
    kit.items = {{.kind = "no such thing"}};
    all.push_back(std::make_shared<KitDef>(kit));
  }));
  LabKits::Place("LabKit/kit_1");
  ASSERT_TRUE(Until([&] {
    return std::ranges::any_of(stage.Find("QueltToasts").AllBelow<Label>(false), [](const Label* label) {
      return label->text() == Quelt::UI::QueltLoc::Get("lab.kit.notPlaced");
    });
  }));
}

TEST_F(KitsTest, AKitIsOneStepAndWhatIsUnknownIsLeftOut) {
  Open();
  QueltEditPresenter& editing = QueltEditPresenter::Ensure();
  // Switched on before placing, so that the placing is entered in the history.
  editing.Session().SetEditing(true);
  KitDef kit;
  kit.items = {{.kind = "mirror"}, {.kind = "no such thing"}, {.kind = "target", .x = 1}};
  // The unknown one in the middle is skipped without stopping what follows it: two of three are
  // placed.
  EXPECT_EQ(Place(std::make_shared<KitDef>(kit), {}, 0), 2);
  ASSERT_TRUE(Until([&] { return editing.History().CanUndo(); }));
  // A single undo has to take away both things.
  editing.History().Undo();
  ASSERT_TRUE(Until([&] { return All("mirror").empty() && All("target").empty(); }));
}

}  // namespace
