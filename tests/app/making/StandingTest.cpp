// Things stand where somebody has seen them last, whatever was done to them.
#include "app/activity/animations/AnimationSystem.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/seats/QueltSeat.h"
#include "app/activity/seats/SeatTab.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/ReplaceTab.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/interface/controls/Slider.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;
using namespace Quelt::Creator;

namespace {

using Thing = RuntimeMadeObject;

// Falls back to a default Bounds when nothing can be measured, so callers get numbers to compare
// instead of reading an empty optional.
Bounds Area(const Node& thing) { return EditBounds::TryMeasureWorld(thing).value_or(Bounds()); }

// Fixture around a space of its own. A test enters first, by Enter or Furnish, because Place and
// Tiles read ToolsGenerator::Instance.
struct StandingTest : testing::Test {
  OwnSpace space{TP()};

  // Lets time pass: the condition can't become true, so Until ends at its time limit.
  void Wait(double seconds) {
    space.Until([] { return false; }, seconds);
  }
  void Enter() {
    space.service.Stock();
    ASSERT_TRUE(space.Enter());
  }
  // The level is saved before entering, so that entering loads it. The ground is one unit high
  // with its middle at -0.5, which puts its top at y = 0, the height that feet are compared with.
  void Furnish() {
    Screen::Set({1920, 1080});
    space.Save(ElementsTest::Level());
    Enter();
    space.stage.Add("Ground").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
    Wait(1);
  }
  // A tile of that name has to exist and placing has to succeed, since the search result and the
  // reference are both dereferenced at once. The wait lets the thing load and settle before
  // anybody measures it.
  Thing& Place(std::string_view name) {
    const std::vector<ToolBoxBTN> tiles = Tiles();
    const Ref<Thing> made = Await(TileSpawner::Place(*std::ranges::find(tiles, name, &ToolBoxBTN::name)));
    Wait(1.5);
    return *made;
  }
  template <class T>
  T Await(const Task<T>& task) {
    // EXPECT and not ASSERT, because ASSERT returns without a value and can't be used in a
    // function that gives one back.
    EXPECT_TRUE(space.Until([&] { return task.Done(); }));
    return task.Result();
  }
  // Gives a copy, so an iterator found in it holds as long as the caller keeps that vector.
  static std::vector<ToolBoxBTN> Tiles() { return ToolsGenerator::Instance->ObjectsInSpawnlist; }
  // The file is kept in one of three places, depending on what data holds: OBJFile of a model,
  // Fichier of a document, or else the plain link. A model or document without a file gives an
  // empty string and not the link.
  static std::string FileOf(const ToolBoxBTN& tile) {
    const auto* model = std::get_if<EnvironementObject>(&tile.data);
    const auto* document = std::get_if<TPDocument>(&tile.data);
    return model ? model->OBJFile.value_or("") : document ? document->Fichier.value_or("") : tile.link;
  }
};

QueltEditTarget& Target(Thing& thing) { return *thing.node().Get<QueltEditTarget>(); }

// Takes the whole state, lets the caller change a part and applies all of it, so what the caller
// leaves alone is written back as it was read.
void Edit(Thing& thing, const std::function<void(EditObjectState&)>& change) {
  EditObjectState state = Target(thing).State();
  change(state);
  Target(thing).ApplyState(state);
}

// Where its middle is seen. Lamps, sounds and places have marks alone, which turn to the viewer.
Vector3 Seen(Thing& thing) {
  const bool isMark = thing.mytype == "mylight" || thing.mytype == "myaudio" || thing.node().Get<QueltPoint>();
  const auto box = EditBounds::TryMeasureWorld(thing.node());
  // Things without a measurable box are judged by their position too, so there is a place to
  // compare in each case.
  return isMark || !box ? thing.node().position() : box->center();
}

// Crosses one tile of each kind with each change, all in one room, and compares where things are
// seen before leaving and after coming back. The changes run in two rounds with a wait between
// them, so the later round meets things that had time to settle.
TEST_F(StandingTest, WhateverMakersChangeStandsThereWhenTheSpaceOpensAgain) {
  Enter();
  space.stage.Add("Ground").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {400, 1, 400}); });
  // first is run for each thing. later may be left out: it is then an empty function, which the
  // second round skips.
  struct Change {
    const char* name;
    std::function<void(Thing&)> first, later;
  };
  // Makes a change that switches gravity on or off. IsKinematic is cleared both times, so
  // UsesGravity alone decides whether the thing falls.
  const auto physics = [](bool falls) {
    return [falls](Thing& thing) {
      Edit(thing, [=](auto& state) {
        state.Physics.UsesGravity = falls;
        state.Physics.IsKinematic = false;
      });
    };
  };
  const Change changes[]{
      {"is moved",
       [](Thing& it) { Target(it).MoveTo({it.node().position() + Up, Quaternion::Euler({20, 50, 0}), One}); }},
      {"is stretched", [](Thing& it) { Target(it).MoveTo({it.node().position(), {}, it.node().localScale() * 1.5f}); }},
      {"gets another pivot",
       [](Thing& it) {
         Edit(it, [](auto& state) { state.Transform = state.Transform.WithPivot({-0.5f, -0.5f, 0}); });
       }},
      {"gets another body", [](Thing& it) { it.Tell("RPC_Set_Object_Colliders", false); }},
      {"becomes another kind",
       [](Thing& it) {
         // Lamps and texts are the two that have something to change here; other things pass
         // through this change untouched.
         if (it.mytype == "mylight") it.Tell("ChangeType", int32_t{1});
         if (it.mytype == "mytext") it.Tell("UpdateTextSize", 4.0f);
       }},
      {"falls no more", physics(true), physics(false)},
      {"is copied", [](Thing& it) { it.CloneObjectAt(it.node().position() + Up).Forget(); }},
      {"is moved and put back", [](Thing&) {},
       [](Thing& it) {
         // The move is recorded by hand as one command with the pose before and after. Undo has to
         // bring back before, although the thing has meanwhile stood one unit higher, unturned and
         // at scale 2.
         const EditPose before = Target(it).Pose(), after{before.Position + Up, {}, One * 2};
         QueltEditRecorder::Instance->Flush();
         Target(it).MoveTo(after);
         QueltEditPresenter::Ensure().Session().Record(
             Make<EditTransformCommand>(std::vector{EditTransformStep{&Target(it), before, after}}));
         QueltEditPresenter::Ensure().UndoOnce();
       }},
  };
  std::set<std::pair<ToolBoxBTN::mytype, size_t>> kinds;
  std::map<std::string, std::string> names;
  std::vector<std::pair<std::string, const Change*>> plan;
  for (const ToolBoxBTN& tile : Tiles()) {
    // A kind is the tile's type together with which alternative its data holds. insert gives false
    // for a pair that is there already, so the first tile of each kind is placed. Hills and tiles
    // of features are turned away before the insert runs and so don't use up a kind.
    if (tile.name == "Hills" || !tile.feature.empty() || !kinds.insert({tile.objtype, tile.data.index()}).second)
      continue;
    for (const Change& change : changes) {
      // Changes stand along x and kinds along z, 8 apart, to keep them out of each other's way.
      // The third change of the second kind is placed at x = 16, y = 3, z = 16.
      const Vector3 place{static_cast<float>(&change - changes) * 8, 3, static_cast<float>(kinds.size()) * 8};
      const auto record =
          TileSpawner::NewRecord(tile, {place, {}, One * (tile.objtype == ToolBoxBTN::myimage ? 0.1f : 1)});
      const Ref<RuntimeMadeObject> made = Await(SceneMaker::Instance->PlaceNew(record));
      ASSERT_TRUE(made) << tile.name;
      plan.emplace_back(made->objectApiID, &change);
      names[made->objectApiID] = tile.name + " that " + change.name;
    }
  }
  Wait(3);
  for (const auto& [id, change] : plan) change->first(space.Element(id));
  Wait(3);
  for (const auto& [id, change] : plan) {
    if (change->later) change->later(space.Element(id));
  }
  Wait(2);
  // Guards against a test that proves nothing: if gravity had no effect, "falls no more" would
  // pass as well. At least one thing placed at y = 3 must therefore be seen below 1.
  const auto hasFallen = [&](const auto& one) {
    return one.second->name == std::string("falls no more") && Seen(space.Element(one.first)).y < 1;
  };
  EXPECT_TRUE(std::ranges::any_of(plan, hasFallen));
  std::map<std::string, Vector3> seen;
  // Goes through all elements and not just the plan, so the copies made by "is copied" are
  // compared too. They have no entry in names, and a message about one begins with an empty name.
  for (Thing* thing : *RuntimeMadeObject::All) seen[thing->objectApiID] = Seen(*thing);
  ASSERT_TRUE(space.KeepAll());
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  Wait(3);
  // The loop below looks things up by id and wouldn't notice something that came back twice, so
  // the number is compared as well.
  EXPECT_EQ(RuntimeMadeObject::All->size(), seen.size());
  for (const auto& [id, place] : seen) {
    const Vector3 now = Seen(space.Element(id));
    EXPECT_LT(Distance(now, place), 0.01f) << names[id] << " " << id << ": " << place.x << " " << place.y << " "
                                           << place.z << " -> " << now.x << " " << now.y << " " << now.z;
  }
}

TEST_F(StandingTest, TheSecondPictureIsAboveTheGroundToo) {
  Screen::Set({1920, 1080});
  Enter();
  Wait(1);
  // The first picture stays where it is while the second is placed, so the second round tests the
  // height a picture gets when another is there already.
  for (int i = 0; i < 2; ++i) EXPECT_GT(Area(Place("Hills at dawn").node()).min.y, -0.1f) << i;
}

// An animation that holds a thing where it is, and a seat on it, show whether all that it knows of places went along.
struct ChangedThing : StandingTest {
  Ref<Thing> thing;

  // Gives the thing an animation whose one step begins and ends in its present pose, so playing it
  // may change nothing that is seen. If a later change moved the thing's origin and left the
  // animation behind, playing would shift the thing. The seat gets one place with default values.
  void Begin(std::string_view name) {
    Enter();
    thing = Ref(Place(name));
    const Node& node = thing->node();
    const AnimationTransform here{node.position(), node.rotation().ToEuler(), node.localScale()};
    CustomAnimation stands;
    stands.animationName = "Stands";
    stands.steps = {{"Step 1", here, here}};
    QueltRecords::Write(*thing, Keyframes::Kind, Record::ToTree(KeyframesBlock{{stands}}, Record::Blocks));
    SeatBlock seat;
    seat.Add({});
    QueltRecords::Write(*thing, QueltSeat::Kind, Record::ToTree(seat, Record::Blocks));
    Wait(0.5);
  }
  Bounds Area() const { return ::Area(thing->node()); }
  // A seat place is local to the thing. It is taken through the thing's world pose, because a new
  // pivot or model may change the local numbers while the place in the room has to stay.
  Vector3 Seat() const {
    return thing->node().world().Point(thing->node().Get<QueltSeat>()->block().places[0].Local());
  }
  // Compares middle and size, so both a shift and a wrong scale are noticed. Stopping and waiting
  // at the end leaves the thing at rest for the next change in the caller's loop.
  void PlaysWhereItStands() {
    const Bounds before = Area();
    thing->node().Get<AnimationSystem>()->Play("Stands");
    Wait(0.5);
    EXPECT_LT(Distance(Area().center(), before.center()), 0.01f);
    EXPECT_NEAR(Area().size().Length(), before.size().Length(), 0.01f);
    thing->node().Get<AnimationSystem>()->Stop();
    Wait(0.5);
  }
};

TEST_F(ChangedThing, KeepsItsPlaceWithAnotherPivot) {
  Begin("Cube");
  const Vector3 middle = Area().center(), seat = Seat();
  // The second pivot is set on top of the first, and both are compared with what was measured at
  // the start, so small shifts can't add up unnoticed.
  for (const Vector3 pivot : {Vector3{-0.5f, -0.5f, 0}, Vector3{0, 0.5f, 0.5f}}) {
    Edit(*thing, [&](auto& state) { state.Transform = state.Transform.WithPivot(pivot); });
    Wait(0.5);
    EXPECT_LT(Distance(Area().center(), middle), 0.01f);
    EXPECT_LT(Distance(Seat(), seat), 0.01f);
    PlaysWhereItStands();
  }
}

TEST_F(ChangedThing, KeepsItsFootWithAnotherModel) {
  Begin("Armchair");
  const std::vector<ToolBoxBTN> tiles = Tiles();
  const float foot = Area().min.y;
  const Vector3 seat = Seat();
  // Models differ in height, so their middle may move; foot and seat may not. The armchair comes
  // last again, which tests the way back to the first model.
  for (const char* name : {"Sphere", "Globe", "Armchair"}) {
    ASSERT_TRUE(Await(ReplaceTab::Replace(thing, FileOf(*std::ranges::find(tiles, name, &ToolBoxBTN::name))))) << name;
    Wait(1);
    EXPECT_NEAR(Area().min.y, foot, 0.01f) << name;
    EXPECT_LT(Distance(Seat(), seat), 0.01f) << name;
    PlaysWhereItStands();
  }
}

// Carries the cube twice and lets it go in the air: with drops set it has to come down to the
// ground, with drops cleared it has to stay up.
TEST_F(StandingTest, WhatCanBeTakenFallsOntoWhatIsBelow) {
  Furnish();
  Thing& thing = Place("Cube");
  const Node& cube = thing.node();
  QueltObjectRoles::Find("pickup")->make(thing, {});
  ASSERT_TRUE(space.Until([&] { return cube.Get<ApiObjectGrabbable>()->isGrabbable && thing.Props().drops; }, 5));
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  Wait(0.5);
  const Bounds before = Area(cube);
  for (const bool falls : {true, false}) {
    if (!falls) {
      QueltElementProps props = thing.Props();
      props.drops = false;  // as things from before this was asked
      thing.SetElementProps(props.Write());
      Wait(0.5);
    }
    QueltFlatGrab::Instance->Carry(thing);
    ASSERT_TRUE(space.Until([] { return QueltFlatGrab::Held() != nullptr; }));
    Wait(1);
    // The cube must be well off the ground before it is let go, or neither outcome below would
    // prove anything.
    ASSERT_GT(Area(cube).min.y, 0.2f);
    QueltFlatGrab::Instance->Drop();
    Wait(1.5);
    if (falls)
      EXPECT_NEAR(Area(cube).min.y, 0, 0.02f);
    else
      EXPECT_GT(Area(cube).min.y, 0.2f);
  }
  EXPECT_LT(before.min.y, 0.1f);
}

TEST_F(StandingTest, LargerWordsGrowFromTheirFoot) {
  Furnish();
  Node& words = space.Element("11").node();
  QueltEditPresenter::Ensure().Session().Select(words.Get<QueltEditTarget>(), Clock::RealTime());
  Wait(0.5);
  QueltInspectorTabs::Open("look");
  Wait(0.5);
  const Bounds before = Area(words);
  // The size is changed through the slider itself, so the change becomes a step that UndoOnce can
  // take back below.
  auto& size = *space.stage.Find("lookContainer/look.size").Below<Slider>();
  size.SetValue(size.value() * 1.5f);
  Wait(1.5);
  EXPECT_GT(Area(words).size().y, before.size().y * 1.2f);
  EXPECT_NEAR(Area(words).min.y, before.min.y, 0.03f);
  QueltEditPresenter::Ensure().UndoOnce();
  Wait(1);
  // Foot and top are both compared after the undo, so size and place must have come back together.
  EXPECT_NEAR(Area(words).min.y, before.min.y, 0.01f);
  EXPECT_NEAR(Area(words).max.y, before.max.y, 0.01f);
}

TEST_F(StandingTest, PeopleSitOnABoxAndNotInIt) {
  Furnish();
  const Node& cube = Place("Cube").node();
  SeatBlock seat;
  SeatTab::Spread(cube, seat, 2);
  for (const SeatPlace& place : seat.places) EXPECT_GT(cube.world().Point(place.Local()).y, Area(cube).max.y);
  const Node& chair = Place("Armchair").node();
  SeatTab::Spread(chair, seat, 1);
  // A chair isn't sat on at its highest point, so here the seat is measured from the foot and has
  // to lie less than 0.75 above it.
  EXPECT_LT(chair.world().Point(seat.places[0].Local()).y, Area(chair).min.y + 0.75f);
}

// Two people change the same lamp: a colleague its place, in what is saved, and this person its
// kind, in the room. Keeping must join the two, so place and kind are checked together, first at
// once and then after coming back.
TEST_F(StandingTest, ALampKeepsThePlaceThatAColleagueHasGivenIt) {
  Furnish();
  const Vector3 before = space.Element("12").node().position();
  // Taken from what is saved and written back with one number changed, so nothing but this x
  // differs from what the room has loaded.
  TP theirs = space.Saved();
  theirs.Lumieres[0].PositionX = "9";
  space.Save(theirs);
  space.Element("12").Tell("ChangeType", int32_t{1});
  Wait(1);
  ASSERT_TRUE(space.KeepAll());
  const auto isThere = [&] {
    const Node& lamp = space.Element("12").node();
    return Distance(lamp.position(), {9, before.y, before.z}) < 0.01f && lamp.Below<Light>()->kind == Light::Kind::Spot;
  };
  EXPECT_TRUE(space.Until(isThere, 5)) << space.Element("12").node().position().x;
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  Wait(1);
  EXPECT_TRUE(isThere()) << space.Element("12").node().position().x << " " << space.Element("12").node().position().y;
}

TEST(Copies, OfTwoThingsStayTogetherAndAreMovedTogether) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  QueltEditTarget *globe = QueltEditTarget::Find("10000158"), *words = QueltEditTarget::Find("10000167");
  ASSERT_TRUE(globe && words);
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.Select(globe, Clock::RealTime());
  mila.Run(1);
  session.ToggleSelect(words, Clock::RealTime());
  for (const Key key : {Key::C, Key::V}) {
    mila.stage.Press(Key::LeftControl, key);
    mila.Run(1);
  }
  for (const QueltEditTarget* thing : {globe, words}) {
    // The original counts itself, so 2 means exactly one copy in the same place.
    EXPECT_EQ(std::ranges::count_if(QueltEditTarget::All(),
                                    [&](const QueltEditTarget* one) {
                                      return one->element().myName == thing->element().myName &&
                                             Distance(one->Pose().Position, thing->Pose().Position) < 0.01f;
                                    }),
              2)
        << thing->element().myName;
  }
  // After pasting, the two copies are selected and the originals no longer are, so a move that
  // follows takes the copies and leaves the originals.
  EXPECT_EQ(session.Selections().size(), 2u);
  EXPECT_FALSE(session.IsSelected(*globe) || session.IsSelected(*words));
  session.Deselect();
}

}  // namespace
