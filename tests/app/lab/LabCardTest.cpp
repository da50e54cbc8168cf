// The card of a lab object: what it offers to whom, and that it stays calm while figures change.
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/card/ILabContents.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCardPage.h"
#include "app/lab/core/LabLight.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabTurn.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"
#include "tests/app/lab/LabBench.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/PutLab.h"

using namespace Quelt::Interactables;
using Quelt::UI::QueltLoc;

namespace {

// The first tests check how values turn into words and steps, with no room entered. The later ones
// enter a room through LabBenchTest, put an object there, open its card and look at what the
// screen, the room's holder or a freshly built LabCardPage says. Time passes only through the
// stage, so a test runs it, or waits with Until, before it reads what needs layout or an answer.
// Param dereferences both lookups, so the kind and the key have to exist.
const ParamDef& Param(const char* kind, const char* key) { return *LabKinds::Get(kind)->Param(key); }

struct LabRowsTest : testing::Test {
  Stage stage{StartQuelt};
};

TEST_F(LabRowsTest, ValuesReadAsWords) {
  LabObject& lab = stage.Add("Lab").Add<LabObject>([](LabObject& made) { made.kind = "laser"; });
  ParamDef fine;
  fine.type = ParamType::Number;
  fine.step = 0.05f;
  // The numbers pin rounding of halves to the even neighbour: 2.5 reads "2" and 3.5 reads "4". The
  // text "true" is not a boolean and reads as off. An unknown colour keeps its own word but still
  // gets a wavelength, and both null and an empty list read as none. With a step of 0.05 two
  // decimals are written, so 1.5 becomes "1.50".
  const struct {
    ParamDef param;
    Json value;
    std::string words;
  } cases[]{{Param("laser", "on"), true, QueltLoc::Get("lab.value.on")},
            {Param("laser", "on"), "true", QueltLoc::Get("lab.value.off")},
            {Param("laser", "power"), 2.5, "2"},
            {Param("laser", "power"), 3.5, "4"},
            {Param("laser", "rate"), 2.5, "2.5 Hz"},
            {fine, 1.5, "1.50"},
            {Param("laser", "colour"), "green", "Green · 532 nm"},
            {Param("laser", "colour"), "pink", "pink · 650 nm"},
            {Param("beaker", "allowed"), Json::array(), QueltLoc::Get("lab.value.none")},
            {Param("laser", "power"), nullptr, QueltLoc::Get("lab.value.none")}};
  for (const auto& [param, value, words] : cases) EXPECT_EQ(LabRows::ValueWords(lab, param, value), words);
}

TEST_F(LabRowsTest, WhatACardSaysHasWords) {
  const auto expectWords = [](const std::string& key) { EXPECT_TRUE(QueltLoc::Exists(key)) << key; };
  // Going through the kinds themselves means that a newly added one is checked here without a
  // change to the test. A failure prints the key that has no words.
  for (const KindDef& kind : LabKinds::All()) {
    const LabObject& lab = PutLab(kind.id.c_str(), {});
    expectWords(kind.NameKey());
    for (const ILabReadout::Reading& reading : LabCardPage::ReadingsOf(lab)) expectWords(reading.key);
    for (const ActionDef& action : kind.actions) expectWords(action.LabelKey(kind.id));
    for (const ParamDef& param : kind.parameters) expectWords(param.LabelKey(kind.id));
  }
}

TEST(LabRows, NumbersFallOnSteps) {
  const struct {
    float step, number, taken;
  } cases[]{{0.5f, 1.25f, 1}, {0.5f, 1.75f, 2}, {5, 97, 95}, {0, 1.23456f, 1.235f}};
  for (const auto& [step, number, taken] : cases) {
    ParamDef param;
    param.step = step;
    EXPECT_FLOAT_EQ(LabRows::Round(param, number), taken) << number;
  }
}

// Tells how often it was read, and what is in it.
class Probe final : public Component, public ILabReadout, public ILabContents {
 public:
  int reads = 0;
  void Readouts(std::vector<Reading>& into) override {
    // The text is made when the closure is called, not when the readings are gathered, so each
    // look at the figure gives another number. It captures this, so it must not be called once the
    // component is gone.
    into.push_back({"lab.read.temp", [this] { return std::to_string(++reads) + " °C"; }});
  }
  std::string ContentsWords() const override { return "Water"; }
  // One danger is enough for a page to have something to show or to hold back, which the test of
  // hidden names relies on.
  std::vector<std::string> HazardCodes() const override { return {"corrosive"}; }
};

struct LabCardTest : LabBenchTest {
  LabObject& PutProbe(const std::string& kind, Vector3 at = {0, 0, 2}) {
    // Fill is a plain function pointer, so this lambda can't capture anything. Put makes the
    // template of a kind once per path: a second call for the same kind with another fill would
    // still build the first one.
    return Put(kind, at, [](Node& root) { root.Add<Probe>(); });
  }
  // Who only plays has its card open, on a phone.
  template <class Readout>
  LabObject& OpenOnPhone() {
    AsPhone(stage);
    Open();
    // Readout is added before the LabObject, because Put runs the fill first. A test that wants to
    // change the component later fetches it from the returned object's node.
    LabObject& laser = Put("laser", {0, 0, 2}, [](Node& root) { root.Add<Readout>(); });
    OnlyPlay();
    LabCard::Open(laser);
    stage.Run(0.5);
    return laser;
  }
  // Takes the first label below the node and dereferences it unchecked, so the name must belong to
  // something that contains text.
  std::string Words(std::string_view name) { return stage.Shown(name).Below<Label>()->text(); }
  bool Shows(std::string_view name) {
    Node* card = Scenes::Find("QueltLabCard/Card");
    Node* found = card ? card->Find(name) : nullptr;
    return found && found->shown();
  }
};

TEST_F(LabCardTest, OneUsesAnObjectAtATime) {
  Open();
  LabObject &laser = PutProbe("laser"), &mirror = PutProbe("mirror", {0.5f, 0, 2});
  OnlyPlay();
  LabCard::Open(laser);
  stage.Run(0.3);
  EXPECT_EQ(LabCard::Showing(), &laser);
  // Opening the card is what takes the object; the test never asks for it separately.
  EXPECT_EQ(LabNet::Holder(laser), LabNet::MyActor());
  stage.Click("lab.p.laser.on/Switch");
  ASSERT_TRUE(Until([&] { return laser.Bool("on"); }));

  LabCard::Open(mirror);
  EXPECT_EQ(LabCard::Showing(), &mirror);
  // The card switches at once, but the holders are kept by the room, so letting go of the laser
  // and taking the mirror are waited for together.
  ASSERT_TRUE(Until([&] { return LabNet::Holder(laser) == 0 && LabNet::Holder(mirror) == LabNet::MyActor(); }));
  stage.Press(Key::Escape);
  EXPECT_FALSE(LabCard::Showing());
  ASSERT_TRUE(Until([&] { return LabNet::Holder(mirror) == 0; }));

  LabCard::Open(mirror);
  stage.Run(0.1);
  // The node goes while its card is open. The card has to notice this by itself within the next
  // moments, as nobody closes it.
  DestroyNow(mirror.node());
  stage.Run(0.1);
  EXPECT_FALSE(LabCard::Showing()) << "the object is gone";
}

TEST_F(LabCardTest, FiguresChangeInPlace) {
  Open();
  LabObject& lab = PutProbe("laser");
  LabCard::Open(lab);
  stage.Run(0.3);
  // A Ref turns empty when its node is destroyed, so it tells whether the rows were rebuilt or
  // merely kept.
  const Ref<Node> row(stage.Shown("Params"));
  const std::string before = Words("Readings");
  stage.Run(0.6);
  EXPECT_NE(Words("Readings"), before);
  EXPECT_TRUE(row) << "the rows are still the same";
  lab.Force("power", 5);  // somebody else has changed it
  stage.Run(0.6);
  // A changed parameter does rebuild the rows, unlike a changed figure, so the old node is gone
  // now.
  EXPECT_FALSE(row);
}

// The card is a row at the foot of a phone, and has its lower half when it is unfolded.
TEST_F(LabCardTest, OnAPhoneOneReadsAndSetsItWithoutScrolling) {
  struct Meter final : Component, ILabReadout {
    void Readouts(std::vector<Reading>& into) override {
      into.push_back({"lab.read.temp", [] { return "20 °C"; }});
    }
  };
  LabObject& laser = OpenOnPhone<Meter>();
  EXPECT_LT(LabCard::ShareBelow(), 0.25f);
  EXPECT_TRUE(stage.Has("Readings"));
  stage.Click("lab.p.laser.on/Switch");
  stage.Run(0.5);
  EXPECT_TRUE(laser.Bool("on"));
  stage.Click("Head/Fold");
  stage.Run(0.5);
  // This is the lower edge of what the scroll view shows. A part whose lower corner is not beneath
  // it can be read without scrolling.
  const float foot = stage.Shown("QueltLabCard/Card").Below<ScrollView>()->viewport()->Corners()[0].y;
  for (const char* part : {"Readings", "colour"}) EXPECT_GE(stage.Shown(part).Get<Box>()->Corners()[0].y, foot) << part;
}

// The name of the thing gives way, and the figures are what one has come for.
TEST_F(LabCardTest, OnAPhoneEveryFigureIsWholeBesideALongNameAndManyDangers) {
  struct Meters final : Component, ILabReadout, ILabContents {
    void Readouts(std::vector<Reading>& into) override {
      // Three readings with the same long text, so each figure needs as much width as the others.
      for (const char* key : {"lab.read.volume", "lab.read.ph", "lab.read.temp"})
        into.push_back({key, [] { return "1024.0 mL"; }});
    }
    std::string ContentsWords() const override { return ""; }
    std::vector<std::string> HazardCodes() const override { return {"corrosive", "flammable", "toxic", "harmful"}; }
  };
  AsPhone(stage);
  Open();
  LabObject& laser = Put("laser", {0, 0, 2}, [](Node& root) { root.Add<Meters>(); });
  // The block is changed as a copy and takes effect with Save. This comes before OnlyPlay, while
  // the person may still set things up.
  LabBlock block = laser.Block();
  block.label = "The laser that we borrowed from the university";
  laser.Save(block);
  OnlyPlay();
  LabCard::Open(laser);
  stage.Run(0.5);
  const std::vector<Label*> words = stage.Shown("Readings").AllBelow<Label>();
  // Three readings with two labels each, the name and the figure.
  EXPECT_EQ(words.size(), 6u);
  // A label narrower than it prefers would cut its text or wrap it. Half a unit is left for
  // rounding.
  for (const Label* one : words) EXPECT_GE(one->box().width(), one->Preferred().x - 0.5f) << one->text();
}

TEST_F(LabCardTest, OnAPhoneAFigureStaysWholeWhenItGetsLonger) {
  struct Throws final : Component, ILabReadout {
    std::string last = "1";
    void Readouts(std::vector<Reading>& into) override {
      into.push_back({"lab.read.result", [this] { return last; }});
    }
  };
  LabObject& laser = OpenOnPhone<Throws>();
  laser.node().Get<Throws>()->last = "5 + 4 + 6 = 15";
  // The same label is held across the change, so it has to take the new text and widen from one
  // character to fourteen, rather than be replaced.
  const Label& figure = *stage.Shown("Readings").Below<Label>();
  stage.Run(0.5);
  EXPECT_EQ(figure.text(), "5 + 4 + 6 = 15");
  EXPECT_GE(figure.box().width(), figure.Preferred().x - 0.5f);
}

TEST_F(LabCardTest, OnAPhoneADeviceThatNeedsItHasAllOfIt) {
  int poured = 0;
  // The filler has to be there before the card opens. It puts its own button in the content and
  // returns true to say that it has filled it; the click below then works without unfolding the
  // card first.
  LabCard::filled->Add([&](Node& content, LabObject&) {
    Quelt::Creator::CreatorUI::Button(content, "lab.pour.hold", Quelt::UI::ButtonVariant::Primary, "",
                                      Action<>([&] { ++poured; }));
    return true;
  });
  OpenOnPhone<Probe>();
  stage.Click("lab.pour.hold");
  EXPECT_EQ(poured, 1);
}

// Whoever pours looks for the other glass in the same moment.
TEST_F(LabCardTest, OnAPhoneItTakesNoRoomOnceItHasClosed) {
  OpenOnPhone<Probe>();
  // Makes sure that the card took up room at all, as otherwise the zero below would prove nothing.
  EXPECT_GT(LabCard::ShareBelow(), 0.1f);
  LabCard::CloseCard();
  // The stage doesn't run in between, so the share has to drop with the closing itself and not
  // after some animation.
  EXPECT_EQ(LabCard::ShareBelow(), 0);
}

TEST_F(LabCardTest, OnATabletItStandsBesideTheThing) {
  AsPhone(stage);
  // Comes after AsPhone, so that this size is the one that counts.
  Screen::Set({1280, 960});
  Open();
  LabObject& laser = Put("laser", {0, 0, 2});
  OnlyPlay();
  LabCard::Open(laser);
  stage.Run(0.5);
  const auto corners = stage.Shown("QueltLabCard/Card").Get<Box>()->Corners();
  // Corner 0 is at the left and corner 2 at the right: the card begins beyond 768 of 1280 and ends
  // before the edge.
  EXPECT_GT(corners[0].x, 0.6f * 1280);
  EXPECT_LT(corners[2].x, 1280);
}

TEST_F(LabCardTest, WhatLearnersCantChangeIsFoldedAway) {
  Open();
  LabObject& laser = Put("laser", {0, 0, 2});
  OnlyPlay();
  LabCard::Open(laser);
  stage.Run(0.5);
  const Node& card = stage.Shown("QueltLabCard/Card");
  const Node* bounces = card.Find("bounces");
  // Find also gives nodes that are hidden, so a folded row exists and is merely not shown.
  ASSERT_TRUE(bounces);
  EXPECT_FALSE(bounces->shown());
  stage.Click("Fold_lab.details");
  EXPECT_TRUE(bounces->shown());
}

TEST_F(LabCardTest, WhoOnlyLooksOnChangesNothing) {
  Open();
  LabObject& lab = PutProbe("laser");
  OnlyPlay();
  Guest& ben = Come("ben");
  // Written by hand as a guest's device would send it: his first deed, called "take", on this one
  // object.
  const Json takes{{"number", 1}, {"name", "take"}, {"things", {lab.Id()}}, {"with", nullptr}};
  ben.client->Raise(70, RoomList{"lab.do", WriteJson(takes)}, RoomClient::To::Master);
  ASSERT_TRUE(Until([&] { return LabNet::TakenByOther(lab); }));
  // The page is worked out directly from the object, so no card needs to be open to see what it
  // would offer.
  const LabCardPage page = LabCardPage::Of(lab);
  EXPECT_FALSE(page.mayUse);
  EXPECT_EQ(page.status, QueltLoc::Get("lab.toast.inUse", {"ben"}));
  EXPECT_TRUE(page.deeds.empty());
  EXPECT_TRUE(std::ranges::none_of(page.rows, &LabCardPage::Row::mayChange));
}

// Nobody is told again and again that they may not do what they haven't tried.
TEST_F(LabCardTest, WhoMayNotUseItReadsTheCardInPeace) {
  Open();
  LabObject& laser = PutProbe("laser");
  LabBlock block = laser.Block();
  block.use = "role:assistant";
  laser.Save(block);
  // The saved rule has to arrive first, or the card might still open as for somebody who may use
  // it.
  ASSERT_TRUE(Until([&] { return !laser.MayUse(); }));
  LabCard::Open(laser);
  stage.Run(0.5);
  EXPECT_EQ(LabCardPage::Of(laser).status, QueltLoc::Get("lab.status.notForYou"));
  EXPECT_FALSE(stage.Has("Toast"));
}

TEST_F(LabCardTest, ItsMakerAlsoTurnsWhatLearnersCannot) {
  Open();
  LabObject& mirror = Put("mirror", {0, 0, 2}, [](Node& root) { root.Add<LabTurn>(); });
  LabBlock block = mirror.Block();
  block.movement = Movements::Fixed;
  mirror.Save(block);
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  LabCard::Open(mirror);
  stage.Run(0.5);
  // One press goes from 0 to 1, and it has to land in the set-up, although Fixed keeps learners
  // from turning the mirror.
  stage.Click("angle/More");
  ASSERT_TRUE(Until([&] { return mirror.SetupValue("angle") == 1; }));
  EXPECT_TRUE(mirror.LiveValues().empty()) << "for everybody, and for good";
}

TEST_F(LabCardTest, AHiddenNameKeepsItsSecret) {
  Open();
  LabObject& bottle = PutProbe("bottle");
  // Saves one label mode and tells what a page then gives away: first whether the substance has a
  // row, then whether dangers are named.
  auto names = [&](const char* mode) {
    LabBlock block = bottle.Block();
    block.labelMode = mode;
    bottle.Save(block);
    const LabCardPage page = LabCardPage::Of(bottle);
    const bool contents = std::ranges::count(page.rows, "substance", &LabCardPage::Row::param);
    return std::pair(contents, !page.hazards.empty());
  };
  EXPECT_EQ(names(LabBlock::Real), std::pair(true, true));
  // An own name hides the substance but still warns of its dangers; only Hidden holds back both.
  EXPECT_EQ(names(LabBlock::Custom), std::pair(false, true));
  EXPECT_EQ(names(LabBlock::Hidden), std::pair(false, false));
}

}  // namespace
