// The page that says how a thing looks, sounds and shines.
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/ObjectRows.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/nodes/ElementText.h"
#include "engine/device/Texture.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/Light.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// What the room is told, beside what is shown here at once.
struct Ear final : Object {
  // Ends up with the latest value at its back, which is what the slider test waits for.
  std::vector<float> values;
  void Hear(float value, const SentBy& by) {
    // A call marked as play is skipped, so the size of values counts just the others and can be
    // held against a limit.
    if (!by.play) values.push_back(value);
  }
};

// Tests call Open first, then Choose, which leaves the look tab open so that Control can find its
// rows. Things are named by id: "11" carries the words, "12" the light and "13" the picture.
struct LookTest : ElementsTest {
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    QueltEditPresenter::Ensure().Session().SetEditing(true);
  }
  // The id must belong to a thing that is there, for the result is dereferenced at once. The stage
  // runs after the selection and again after the tab opens, so the rows belong to this thing
  // before a test reaches for them. Called again, it moves the selection on, which is how a test
  // leaves one thing for another.
  RuntimeMadeObject& Choose(const char* id) {
    RuntimeMadeObject& element = *RuntimeMadeObject::WithId(id);
    QueltEditPresenter::Ensure().Session().Select(element.node().Get<QueltEditTarget>(), Clock::RealTime());
    stage.Run(0.5);
    Quelt::Creator::QueltInspectorTabs::Open("look");
    stage.Run(0.1);
    return element;
  }
  // The row is a path below lookContainer, and the control is found by its type beneath it. The
  // row has to exist, since nothing checks for null.
  template <class T>
  T& Control(std::string_view row) {
    return *stage.Find("lookContainer/" + std::string(row)).Below<T>();
  }
};

TEST_F(LookTest, FeaturesAddRowsThatLeadToWhatTheyMakeOfAThing) {
  std::string opened;
  // Added before Open, so the row is already known when the tab is built. The fits function
  // decides per thing: "11" gets no row, while "12", a "mylight", gets one, and pressing it hands
  // over that same thing.
  Quelt::Creator::ObjectRows::Add(
      {.name = "Animate",
       .icon = "animation",
       .key = "object.animate",
       .fits = [](const RuntimeMadeObject& object) { return object.mytype == "mylight"; },
       .press = Action<RuntimeMadeObject&>([&](RuntimeMadeObject& object) { opened = object.objectApiID; })});
  Open();
  Choose("11");
  EXPECT_FALSE(stage.Has("lookContainer/AmongFields/Animate"));
  Choose("12");
  stage.Click("lookContainer/AmongFields/Animate");
  EXPECT_EQ(opened, "12");
}

TEST_F(LookTest, LampsWithoutANameOfTheirOwnGoByTheirKind) {
  Open();
  RuntimeMadeObject& lamp = *RuntimeMadeObject::WithId("12");
  Light& light = *lamp.node().Below<Light>();
  struct Case {
    const char* name;
    Light::Kind kind;
    const char* shown;
  };
  // A name gives way to the light's present kind when it is empty, or when it is a kind's word,
  // even with spaces round it or from another kind: "Spotlight" on a Sun reads "Sun". "Desk lamp"
  // is a name of its own and stays.
  for (const Case& is : {Case{" Lampe ", Light::Kind::Sun, "Sun"}, Case{"", Light::Kind::Lamp, "Lamp"},
                         Case{"Lampe", Light::Kind::Spot, "Spotlight"}, Case{"Spotlight", Light::Kind::Sun, "Sun"},
                         Case{"Desk lamp", Light::Kind::Lamp, "Desk lamp"}}) {
    lamp.myName = is.name;
    light.kind = is.kind;
    EXPECT_EQ(Quelt::Creator::NameOf(lamp), is.shown) << is.name;
  }
}

TEST_F(LookTest, ASliderIsFollowedHereAtOnceAndInTheRoomAFewTimesASecond) {
  Open();
  RuntimeMadeObject& lamp = Choose("12");
  const Light& light = *lamp.node().Below<Light>();
  Own<Ear> ear = Make<Ear>();
  // The ear listens to the same call that carries the intensity to the room, so it hears what is
  // sent and not what is merely shown.
  lamp.node().Get<NetView>()->view().calls.Add("ChangeIntensity", ear.Get(), &Ear::Hear);
  Slider& bright = Control<Slider>("look.intensity");
  EXPECT_FLOAT_EQ(bright.value(), 2);
  // Sixty changes, one a frame, climb from 2.05 to 5; frame 20, for example, sets 3. The light is
  // compared before the frame runs, so it must follow within SetValue itself.
  for (int frame = 1; frame <= 60; ++frame) {
    bright.SetValue(2 + static_cast<float>(frame) / 20);
    EXPECT_FLOAT_EQ(light.intensity, bright.value());
    stage.Frame();
  }
  // The pacing may drop values on the way but not the last one: 5 has to arrive.
  ASSERT_TRUE(Until([&] { return !ear->values.empty() && ear->values.back() == 5; }, 3));
  // Sixty changes may cost seven calls at most.
  EXPECT_LE(ear->values.size(), 7u);
  EXPECT_FLOAT_EQ(light.intensity, 5);
  EXPECT_EQ(dynamic_cast<Lumiere&>(*lamp.objectData).Intensity, "5");

  lamp.Tell("ChangeIntensity", 1.0f);  // somebody else
  EXPECT_TRUE(Until([&] { return bright.value() == 1; }, 3));
}

// Whoever goes on to something else meant the first.
TEST_F(LookTest, WhatWaitsReachesTheThingItWasMeantFor) {
  Open();
  RuntimeMadeObject& picture = Choose("13");
  Slider& reach = Control<Slider>("look.reach");
  // Two changes with no frame between them: the later one, 12, is what must arrive.
  reach.SetValue(10);
  reach.SetValue(12);
  EXPECT_TRUE(PacedChanges::Waits(picture));
  // The selection moves on while the change still waits. It must land on the picture, and the
  // words must stay without props.
  RuntimeMadeObject& words = Choose("11");
  EXPECT_TRUE(Until([&] { return picture.Props().reach == 12; }, 3));
  EXPECT_EQ(words.CurrentProps(), "");
  Choose("13");
  // The fourth entry of the list stands for "1:1".
  Control<DropDown>("look.frame").SetValue(3);
  ASSERT_TRUE(Until([&] { return picture.Props().frame == "1:1"; }, 3));
  // A change to one prop keeps those set before it, and the undo below takes back the frame.
  EXPECT_EQ(picture.Props().reach, 12);
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(Until([&] { return picture.Props().frame.empty(); }, 3));
}

TEST_F(LookTest, WordsAreWrittenAndNoneIsTooLong) {
  Open();
  RuntimeMadeObject& words = Choose("11");
  TextField& field = Control<TextField>("Field");
  EXPECT_EQ(field.text(), "Welcome");
  stage.Click(field.node());
  field.SelectAll();
  // Far more than fits: of 100,000 letters 5,000 are kept, and Full is shown while the field is
  // still being typed in.
  field.Insert(std::string(100'000, 'a'));
  EXPECT_TRUE(stage.Find("lookContainer/Full").shown());
  field.StopTyping();
  const ElementText& shown = *words.node().Below<ElementText>();
  // The label, the stored record and the thing's name must all end with the same shortened text.
  EXPECT_TRUE(Until([&] { return shown.label->text() == std::string(5000, 'a'); }, 3));
  EXPECT_TRUE(Until([&] { return dynamic_cast<TPTexte&>(*words.objectData).Text == shown.label->text(); }, 3));
  EXPECT_TRUE(Until([&] { return words.myName == shown.label->text(); }, 3));
}

// A picture twice as large as it was made: its numbers are metres of the room.
TEST_F(LookTest, TheShapeThatOneBumpsIntoIsMeasuredAndTyped) {
  Open();
  RuntimeMadeObject& picture = *RuntimeMadeObject::WithId("13");
  // The picture needs a sprite with a size before it is chosen, since the box is measured from
  // what it shows.
  picture.node().Below<SpriteRenderer>()->SetSprite(Make<Sprite>(Make<Texture>(100, 100)));
  Choose("13");
  Quelt::Creator::QueltInspectorTabs::Open("collider");
  stage.Run(0.1);
  // The pointer argument is never read; it lets the compiler deduce T, which a lambda can't simply
  // be given in angle brackets.
  auto control = [&]<class T>(const char* path, T*) -> T& {
    return *stage.Find("colliderContainer/" + std::string(path)).template Below<T>();
  };
  control("object.hullShape", (DropDown*)nullptr).SetValue(1);
  ASSERT_TRUE(Until([&] { return picture.Props().hull == "box"; }, 3));
  const float wide = picture.Props().hullSx;
  EXPECT_GT(wide, 0.1f);
  // The fold must be opened before the number fields in its body can be clicked.
  stage.Click(stage.Find("colliderContainer/HullNumbers/Fold_hull"));
  stage.Run(0.1);
  TextField& x = control("HullNumbers/FoldBody_hull/object.hullSize/X", (TextField*)nullptr);
  // The prop holds the size before scaling, the field the size in the room, so the field shows
  // twice the prop.
  EXPECT_EQ(x.text(), Quelt::UI::QueltNumbers::Say(wide * 2, "0.###"));
  stage.Click(x.node());
  x.SelectAll();
  // A comma serves as the decimal point. 3.5 metres in the room, divided by the scale of 2, is
  // stored as 1.75.
  x.Insert("3,5");
  x.StopTyping();
  EXPECT_TRUE(Until([&] { return std::abs(picture.Props().hullSx - 1.75f) < 0.001f; }, 3));
  control("object.hullShape", (DropDown*)nullptr).SetValue(0);
  EXPECT_TRUE(Until([&] { return picture.Props().hull.empty(); }, 3));
  EXPECT_FLOAT_EQ(picture.Props().hullSx, 1.75f);  // for whoever goes back to it
}

}  // namespace
