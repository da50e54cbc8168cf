/*
 * Drives cards, lists and the picture queue on a simulated stage and checks what a user would see
 * or set off. The CardsTest fixture starts the app and gives it a canvas root; a test builds cards
 * or rows below it, moves mouse, finger, scroll position or time, and reads back sizes, alpha,
 * scale or recorded calls. Page and the loader inside the last test stand at the receiving end:
 * they write down the calls that reach them, so order and number can be compared.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/cards/QueltAssetCard.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/cards/QueltLoadQueue.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Numbers.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Writes the calls of a gesture into one string, a space after each word, so that a whole gesture
// is compared at once. Carry steps leave no trace, since their number depends on how many moves
// the pointer makes.
struct Page final : QueltAssetPage {
  std::string told;
  bool carries = true;
  void Paint(QueltAssetCard&) override {}
  void Menu(QueltAssetCard&, Vector2 point) override { told += "menu" + std::to_string(int(point.x)) + " "; }
  void Pressed(QueltAssetCard&) override { told += "open "; }
  bool CanCarry(QueltAssetCard&) override { return carries; }
  void BeginCarry(QueltAssetCard&, PointerEvent&) override { told += "lift "; }
  void Carry(QueltAssetCard&, PointerEvent&) override {}
  void EndCarry(QueltAssetCard&, PointerEvent&) override { told += "drop "; }
  void Stale() override {}
};

struct CardsTest : testing::Test {
  // Must stay above root: members are initialised in this order, and root is made by the stage.
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  CardsTest() {
    root.Add<Canvas>();
    root.Add<PointerTester>();
  }
  QueltCardView& Card(Node& parent, float scale = 1) {
    QueltCardView& card = *QueltCardFactory::Build(parent, QueltThemes::Current(), scale, "common.ok", "common.close");
    card.node().Need<Box>().SetSize(Vector2{QueltCardFactory::CellWidth, QueltCardFactory::CellHeight} * scale);
    return card;
  }
  // The view is 300 high, so six rows of 50 fit into it, which the loading test counts on.
  ScrollView& List() {
    ScrollView& list = Factory::ScrollView(root, "List");
    list.node().Need<Box>().SetSize({300, 300});
    Factory::Column(*list.content(), 0);
    return list;
  }
};

TEST_F(CardsTest, ACardGrowsWithItsScale) {
  // The edge doesn't grow in proportion: half the scale gives 1, the double 3 and not 4. The mat,
  // the add button and the 10 in the outline's name do follow the scale.
  for (auto [scale, edge] : {std::pair{0.5f, 1}, {1.0f, 2}, {2.0f, 3}}) {
    QueltCardView& card = Card(root, scale);
    stage.Frame();
    EXPECT_EQ(card.mat->box().height(), 150 * scale);
    EXPECT_EQ(card.edge->sprite()->name, QueltSprites::OutlineName(Numbers::RoundToInt(10 * scale), edge));
    EXPECT_EQ(card.add->node().Get<Box>()->size(), (Vector2{36, 36} * scale));
    DestroyNow(card.node());
  }
}

TEST_F(CardsTest, ButtonsOfCardsCanBePressedAtOnceAgain) {
  QueltCardView& card = Card(root);
  struct Counter : Component {
    int count = 0;
    void Add() { ++count; }
  };
  auto& counter = root.Add<Counter>();
  card.more->clicked.Listen(&counter, &Counter::Add);
  // No time is run between the clicks, so a button that still rested after the first would leave
  // the count at 1.
  stage.Click("More");
  stage.Click("More");
  EXPECT_EQ(counter.count, 2);
}

TEST_F(CardsTest, AWideRowStaysInItsColumnUnderThePointer) {
  QueltCardView& card = Card(root);
  const Color rest = card.plate->color();
  QueltCardFeel::On(card, card.plate.Get(), nullptr);
  // At this width even two percent of growth would add 18 units, so the scale must stay exactly 1
  // and the answer shows in the colour.
  card.node().Get<Box>()->SetSize({900, 80});
  stage.Hover("Card");
  stage.Run(0.5);
  EXPECT_EQ(card.node().localScale().x, 1);
  EXPECT_GT(card.plate->color().g, rest.g) << "it answers all the same";
}

TEST_F(CardsTest, QuietPartsShowUnderThePointerAndAlwaysOnAPhone) {
  for (bool phone : {false, true}) {
    // Nothing in the loop turns the stage back from a phone, so the round with the mouse has to
    // come first.
    if (phone) AsPhone(stage);
    QueltCardView& card = Card(root);
    Group& quiet = card.more->node().Add<Group>();
    QueltCardFeel::On(card, card.plate.Get(), &quiet);
    // The bool is compared as a number: 0 with a mouse, 1 on a phone.
    EXPECT_EQ(quiet.alpha(), phone);
    stage.Hover("Card");
    stage.Run(0.5);
    EXPECT_EQ(quiet.alpha(), 1);
    EXPECT_NEAR(card.node().localScale().x, phone ? 1 : QueltCardFeel::Lift, 1e-4f);
    stage.HoldMouse(true);
    stage.Run(0.5);
    EXPECT_NEAR(card.node().localScale().x, QueltCardFeel::Give, 1e-4f);
    stage.HoldMouse(false);
    // Letting go leaves the pointer on the card; it has to move off before the quiet parts may
    // hide again.
    stage.MoveMouse({1, 1});
    stage.Run(0.5);
    EXPECT_EQ(quiet.alpha(), phone);
    // The next round finds its card by name, so this one must be gone by then.
    DestroyNow(card.node());
  }
}

TEST_F(CardsTest, ListsComeInOneAfterAnother) {
  std::vector<Node*> rows;
  for (int i = 0; i < 5; ++i) rows.push_back(&Factory::Rect(root, "Row").node());
  rows[1]->SetActive(false);
  // The hidden row 1 takes none of the three places: rows 0, 2 and 3 fade in, and row 4 is left
  // alone.
  QueltStagger::Play(&root, 3, 0.1f);
  stage.Run(0.2);
  // Gives -1 for a row without a Group, which means that Play didn't touch it.
  auto alpha = [&](int row) { return rows[row]->Get<Group>() ? rows[row]->Get<Group>()->alpha() : -1; };
  EXPECT_GT(alpha(0), alpha(2));
  EXPECT_GT(alpha(2), alpha(3));
  EXPECT_EQ(alpha(1), -1);
  EXPECT_EQ(alpha(4), -1);
  stage.Run(0.5);
  EXPECT_EQ(alpha(3), 1);
  QueltMotion::SetReduced(true);
  QueltStagger::Play(&root, 3, 0.1f);
  EXPECT_EQ(alpha(0), 1);
}

TEST_F(CardsTest, AFingerHoldsForTheMenuAMouseCarriesAtOnce) {
  ScrollView& list = List();
  auto& page = root.Add<Page>();
  QueltCardView& card = Card(*list.content());
  // Higher than the view by 220, so that the list has something to scroll.
  Factory::Size(card, 232, 520);
  card.node().Add<QueltAssetCard>([&](QueltAssetCard& asset) {
    static_cast<QueltCardParts&>(asset) = card;
    asset.page = page;
  });
  stage.Frame();
  Vector2 at = stage.Reach(stage.Find("Card"));
  std::string menu = "menu" + std::to_string(int(at.x)) + " ";
  // Somewhere between 0.3 and 0.6 seconds a hold becomes a menu. Movement after 0.2 seconds
  // scrolls the list, after 0.6 it carries the card.
  struct {
    const char* what;
    float held, moved;
    std::string told;
  } touches[] = {{"short", 0.3f, 0, "open "},
                 {"long", 0.6f, 0, menu},
                 {"moved early", 0.2f, 60, ""},
                 {"moved late", 0.6f, 60, "lift drop "}};
  for (const auto& touch : touches) {
    page.told.clear();
    float before = list.content()->anchoredPosition().y;
    stage.Touch(at);
    stage.Run(touch.held);
    for (int step = 1; touch.moved > 0 && step <= 4; ++step) {
      stage.Touch(at + Vector2{0, touch.moved * static_cast<float>(step) / 4});
      stage.Frame();
    }
    stage.LiftFinger();
    stage.Frame();
    EXPECT_EQ(page.told, touch.told) << touch.what;
    bool scrolled = list.content()->anchoredPosition().y > before + 10;
    // A gesture either scrolls the list or tells the page something, not both.
    EXPECT_EQ(scrolled, touch.told.empty()) << touch.what;
    // The point was taken with the list at its top, so it has to be back there, without gliding
    // on, for the next touch.
    list.Stop();
    list.SetPosition({0, 1});
  }
  page.told.clear();
  stage.Drag("Card", Vector2{0, 40});
  stage.Click("Card", Mouse::RightButton);
  stage.Click("Card");
  EXPECT_EQ(page.told, "lift drop " + menu + "open ");
  page.told.clear();
  page.carries = true;
  // Pressed 20 units beside the point and released on it: the menu gets the x of the release.
  stage.MoveMouse(at - Vector2{20, 0});
  stage.HoldMouse(true, PointerEvent::Right);
  stage.MoveMouse(at);
  stage.HoldMouse(false, PointerEvent::Right);
  EXPECT_EQ(page.told, menu) << "an unsteady right click";
}

TEST_F(CardsTest, PicturesInSightLoadFirstAndFourAtATime) {
  ScrollView& list = List();
  struct Loader : Component {
    std::vector<int> begun;
    std::vector<Action<>> ends;
  };
  auto& loader = root.Add<Loader>();
  std::vector<Box*> rows;
  for (int i = 0; i < 40; ++i) {
    rows.push_back(&Factory::Rect(*list.content(), "Row"));
    Factory::Size(*rows.back(), -1, 50);
  }
  Layout::Update();
  // Asked for from last to first, so that the order of asking can't pass for the order of sight.
  for (int i = 39; i >= 0; --i) {
    QueltLoadQueue::Request(rows[i], {&loader, [&loader, i](Action<> done) {
                                        // The loader keeps the end instead of calling it, so the
                                        // test decides when a picture is done.
                                        loader.begun.push_back(i);
                                        loader.ends.push_back(std::move(done));
                                      }});
  }
  stage.Frame();
  EXPECT_EQ(loader.begun.size(), 4);
  for (int row : loader.begun) EXPECT_LE(row, 6);
  loader.ends[0]();
  loader.ends[0]();  // counts once
  QueltLoadQueue::Forget(rows[1]);
  rows[0]->node().SetActive(false);
  list.SetPosition({0, 0});
  stage.Frame();
  // Four and the one freed place make five; counting the repeated end would give six.
  ASSERT_EQ(loader.begun.size(), 5);
  // At the end of the list rows 34 to 39 fill the view, and 33 may touch its edge.
  EXPECT_GE(loader.begun[4], 33);
  stage.Run(QueltLoadQueue::Patience + 0.1);  // the others never end
  EXPECT_GT(loader.begun.size(), 7);
  for (int i = 0; i < 40; ++i) {
    // Ends from earlier rounds are called again too, and the total must still come out right.
    for (size_t end = 0; end < loader.ends.size(); ++end) loader.ends[end]();
    stage.Frame();
  }
  // Of 40 rows, the hidden 0 and the forgotten 1 are not loaded.
  EXPECT_EQ(loader.begun.size(), 38);
  EXPECT_EQ(std::count(loader.begun.begin(), loader.begun.end(), 0), 0);
  EXPECT_EQ(std::count(loader.begun.begin(), loader.begun.end(), 1), 0);
}

}  // namespace
