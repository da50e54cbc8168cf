// A titration as somebody new does it: with the mouse, a patient hand, and no more than the card says.
#include <gtest/gtest.h>

#include "app/interface/panels/QueltPointerMode.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/glass/LabContainer.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

// Pours by mouse and judges the result by what the card shows. The test places acid in a beaker
// with two bottles beside it, drips in indicator, then lets base run until the colour on the card
// begins to turn, and finishes drop by drop. All helpers drive the same visitor. Aim has to come
// before Hold or Drop, because the taps those two press belong to the glass that was chosen. Hue
// steers the pouring, and the card's words and the shared lab state are compared only at the end.
struct Titration : testing::Test {
  Visitor mila;

  // Placing takes a while, so the lab object is fetched only after the task is done, and its setup
  // is applied to the finished object, one key at a time.
  LabObject& Put(const char* kind, Vector3 at, std::initializer_list<std::pair<const char*, Json>> setup = {}) {
    auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get(kind)->prefab, kind, {at, {}, One});
    EXPECT_TRUE(mila.Until([&] { return made.Done(); }));
    auto& lab = *made.Result()->node().Get<LabObject>();
    for (const auto& [key, value] : setup) lab.SetSetup(key, value);
    return lab;
  }
  // The centre of the thing's bounds is projected through the viewer's camera to find the point to
  // click, so the thing must be in view when this is called.
  void Click(const LabObject& thing) {
    const Vector3 seen = QueltViewer::Camera()->ToScreen(LabParts::BoundsOf(thing.node()).center());
    mila.stage.ClickAt({seen.x, seen.y});
    mila.Run(2);  // the view has come there
  }
  // The tap stays open for half a second after the condition holds, as with a real hand. More is
  // poured than the condition asks for, so callers must pick a threshold well before their goal.
  void Hold(const char* tap, const std::function<bool()>& enough) {
    constexpr double Reaction = 0.5;  // seconds
    mila.stage.Hover(std::string("Pour/Taps/") + tap);
    mila.stage.HoldMouse(true);
    EXPECT_TRUE(mila.Until(enough, 90));
    mila.Run(Reaction);
    mila.stage.HoldMouse(false);
    mila.Run(Reaction);
  }
  void Drop() {
    mila.stage.Click("Pour/Taps/lab.pour.drop");
    mila.Run(0.5);
  }
  // Chooses the other glass, as the card asks for it.
  void Aim(const LabObject& bottle, const LabObject& into) {
    // The ASSERT macros return from the function they stand in, which is why this helper has to be
    // void.
    Click(bottle);
    ASSERT_EQ(LabCard::Showing(), &bottle);
    mila.stage.Click("Actions/lab.a.bottle.drop");
    mila.Run(2);
    Click(into);
    ASSERT_TRUE(mila.stage.Has("lab.pour.drop"));
  }

  // ---- what one reads on the card
  float Hue() {  // degrees: 0 is red, 120 green, 240 blue
    const Color colour = mila.stage.Shown("Pour/Colour/Dot").Get<Image>()->color();
    const float most = std::max({colour.r, colour.g, colour.b}), least = std::min({colour.r, colour.g, colour.b});
    // Greys end here, before the division by a difference near zero. For (0.2, 0.8, 0.3) green is
    // largest, which gives 120 + 60 * 0.1 / 0.6 = 130. A red with more blue than green comes out
    // negative: (0.9, 0.1, 0.4) gives -22.5.
    if (most - least < 0.1f) return -1;  // nobody would call that a colour
    if (most == colour.r) return 60 * (colour.g - colour.b) / (most - least);
    return most == colour.g ? 120 + 60 * (colour.b - colour.r) / (most - least)
                            : 240 + 60 * (colour.r - colour.g) / (most - least);
  }
  std::string Card() {
    std::string words;
    for (const Label* label : mila.stage.Shown("QueltLabCard/Card").AllBelow<Label>(false))
      words += label->text() + "\n";
    return words;
  }
};

TEST_F(Titration, EndsGreenInAPatientHand) {
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  PlayerMovement::Stand({0, 0.05f, -0.5f}, 0);
  Put("bench", {0, 0, 0.4f});
  LabObject &beaker = Put("beaker", {0, 0.9f, 0.3f}, {{"capacity", "50"}, {"start", "hcl"}, {"startMl", 10}}),
            &base = Put("bottle", {0.16f, 0.9f, 0.35f}, {{"substance", "naoh"}}),
            &indicator = Put("bottle", {-0.16f, 0.9f, 0.35f}, {{"substance", "indicator"}});
  LabWear::Set(LabWear::Goggles, true);
  QueltPointerMode::SetFreeCursor(true);
  mila.Run(2);

  Aim(indicator, beaker);
  // The card later sums these five drops up as 0.25 mL, which makes 0.05 mL a drop.
  for (int i = 0; i < 5; ++i) Drop();
  // The lower bound rules out both the -1 of a colourless dot and reds that lean towards blue.
  EXPECT_TRUE(Hue() >= 0 && Hue() < 12) << "red: " << Hue();
  mila.stage.Click("Last/lab.pour.done");
  LabCard::CloseCard();
  mila.Run(2);

  Aim(base, beaker);
  // 20 is still close to red, so what flows during the reaction time doesn't overshoot the green.
  Hold("lab.pour.quick", [this] { return Hue() > 20; });
  int drops = 0;
  // A colourless dot reads -1 and would keep this going, so the count of 40 ends it in any case.
  while (Hue() < 80 && drops < 40) {
    Drop();
    ++drops;
  }
  EXPECT_NEAR(Hue(), 126, 15) << "green, and neither blue nor violet";
  EXPECT_GT(drops, 2) << "there was time to slow down";
  EXPECT_LT(drops, 25);
  const std::string card = Card();
  // The beaker began with 10 mL of acid, and about as much base makes the 20 mL of salt water. The
  // total volume is asked of the container, because it depends on how many drops were needed.
  for (const std::string& words :
       {std::string("10.00 mL"), beaker.node().Get<LabContainer>()->VolumeWords(), std::string("7.0"),
        std::string("Salt water 20 mL"), std::string("Universal indicator 0.25 mL")})
    EXPECT_NE(card.find(words), std::string::npos) << words << " in\n" << card;
  // The room has the same, for whoever else reads it.
  EXPECT_NEAR(LabChem::Ph(LabMix::FromJson(LabNet::Read(beaker.Id())["s.mix"])), 7, 0.05f);
}

}  // namespace
