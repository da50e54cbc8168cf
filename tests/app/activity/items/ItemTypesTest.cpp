// What items say of themselves, the library that keeps their kinds, and the bag.
#include <gmock/gmock.h>

#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/looks/CanvasCopies.h"
#include "engine/interface/canvas/Canvas.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;
using testing::ElementsAre;

namespace {

// A key is the name in lower case without accents, where a run of other characters becomes one
// underscore and none is left at either end. So the three characters between a and b in "a - b"
// give "a_b". When nothing remains, as with "!!!", the key is "prop".
TEST(ItemProperty, KeysComeFromNames) {
  const struct {
    const char *name, *key;
  } cases[]{{"Énergie (kJ)", "energie_kj"},
            {"  Prix unitaire ", "prix_unitaire"},
            {"a - b", "a_b"},
            {"!!!", "prop"},
            {"", "prop"},
            {"__x__", "x"}};
  for (const auto& [name, key] : cases) EXPECT_EQ(ItemProperty::KeyOf(name), key) << name;
  ItemDef def;
  def.properties = {{.key = "PRICE"}, {.key = "price2"}};
  // The name gives "price", which "PRICE" already takes whatever its case. "price2" is taken too,
  // so the next number is 3.
  EXPECT_EQ(def.FreeKey("Price"), "price3");
}

struct ItemsLibraryTest : SignedIn {
  // Gives the kept document, whose id the library has set. If keeping fails, the expectation
  // reports the reason and the unsaved def comes back, so the test can go on to its next line.
  ItemDef Create(const char* name, std::vector<std::string> tags = {}, int stack = 10) {
    ItemDef def;
    def.name.Set("en", name);
    def.tags = std::move(tags);
    def.stack = stack;
    const auto made = Wait(QueltItems::Library().Create(def));
    EXPECT_TRUE(made.document) << made.reply.reason;
    return made.document ? *made.document : def;
  }
  // Writes the bag as one line in the order of its slots, each as name and number, and the hand at
  // the end: "A3 A1 hand B". Comparing that line checks order, stacks and hand at once.
  static std::string Slots() {
    std::string all;
    for (const BagSlot& slot : QueltBag::Contents())
      all += QueltItems::NameOf(slot.back().type) + std::to_string(slot.size()) + " ";
    return all + (QueltBag::Hand() ? "hand " + QueltBag::Hand()->Name() : "");
  }
};

TEST_F(ItemsLibraryTest, ValuesReadAsPeopleWriteThem) {
  // Numbers are read with a point or a comma and written as the language has it. 1.004 is rounded
  // to "1", and what can't be read counts as 0. For yesno, "Oui" means yes in either language,
  // while "y" means no.
  const struct {
    const char* kind;
    Json value;
    const char *unit, *english, *french;
  } cases[]{{"number", 3, "m", "3 m", "3 m"},
            {"number", "2,5", "kg", "2.5 kg", "2,5 kg"},
            {"number", 1.004, "", "1", "1"},
            {"number", "abc", "", "0", "0"},
            {"money", 12.5, "", "€12.50", "12,50 €"},
            {"yesno", "Oui", "", "Yes", "Oui"},
            {"yesno", "y", "", "No", "Non"},
            {"text", nullptr, "", "", ""},
            {"text", "Sterile", "", "Sterile", "Sterile"}};
  for (const auto& [kind, value, unit, english, french] : cases) {
    // One property serves both languages, so Words has to look up the language when it is called
    // and not when the property is made.
    const ItemProperty property{.kind = kind, .unit = unit};
    Quelt::UI::QueltLoc::SetLanguage("en");
    EXPECT_EQ(property.Words(value), english);
    Quelt::UI::QueltLoc::SetLanguage("fr");
    EXPECT_EQ(property.Words(value), french);
  }
}

TEST_F(ItemsLibraryTest, AnItemIsOfItsKindAndHasItsTagsAndValues) {
  ItemDef def = Create("Apple", {"Fruit", " ", "red"});
  Create("Pear", {"fruit"});
  // The blank tag is dropped, and "Fruit" and "fruit" are one tag, in lower case.
  EXPECT_THAT(QueltItems::AllTags(), ElementsAre("fruit", "red"));
  def.properties = {{.key = "price", .kind = ItemProperty::Money, .value = 2}};
  std::vector<std::string> changed;
  // Listening begins after both kinds are made, so `changed` holds just what Resolve and Save
  // cause.
  QueltItems::TypeChanged->Listen(Action<const std::string&>([&](const std::string& id) { changed.push_back(id); }));
  Wait(QueltItems::Resolve(def.id));
  Wait(QueltItems::Library().Save(def));
  EXPECT_THAT(changed, ElementsAre(def.id, def.id)) << "known, and then changed";

  ItemUnit apple{.type = def.id};
  // A unit answers to the id of its kind or to "tag:" and a tag in whatever case. The empty text
  // matches nothing, and an unknown kind has no tags.
  EXPECT_TRUE(apple.Is(def.id) && apple.Is("tag:FRUIT"));
  EXPECT_FALSE(apple.Is("") || apple.Is("tag:green") || ItemUnit{.type = "item_none"}.Is("tag:fruit"));
  EXPECT_EQ(apple.Value("PRICE"), Json(2));
  ItemUnit cheap = apple;
  cheap.src = "12";
  EXPECT_TRUE(apple.SameAs(cheap)) << "wherever it comes from";
  // An override finds its key whatever the case: "Price" covers "price". Unlike src, it makes the
  // unit a different one, so the two would no longer stack as the same.
  cheap.overrides = {{"Price", nullptr}};
  EXPECT_EQ(cheap.Value("price"), Json()) << "a null hides the value of its kind";
  EXPECT_FALSE(apple.SameAs(cheap));
  EXPECT_FALSE(apple.Value("weight"));
}

TEST_F(ItemsLibraryTest, WhatOthersHoldHasItsPictureOnceItsKindIsKnown) {
  const ItemDef ticket = Create("Ticket");
  service.AddPerson("ben");
  // The old stage has to go before another starts. `service` stays, so the ticket is still kept
  // there, but the new start hasn't heard of its kind.
  stage.reset();
  stage.emplace(StartQuelt);
  SignIn("ben");
  ASSERT_EQ(QueltItems::Known(ticket.id), nullptr);
  Node& held = ItemVisuals::Make(ticket.id, 1);
  // The reference tells when this very card is gone. A look by name alone couldn't tell the plain
  // card from the one that replaces it.
  const Ref<Node> plain = held.Child("Card");
  ASSERT_TRUE(plain);
  EXPECT_TRUE(Until([&] { return QueltItems::Known(ticket.id) != nullptr; })) << "nobody else asks for it";
  EXPECT_FALSE(plain);
  EXPECT_TRUE(held.Child("Card"));
}

TEST(ItemPicture, LeavesOutWhatOnlyItsMakersRead) {
  Stage stage{StartQuelt};
  Node &thing = stage.Add("Cube"), &picture = stage.Add("Picture");
  for (const char* name : {"Words", "ItemTag"}) {
    Node& part = thing.AddChild(name);
    // The two parts differ in this mark alone, so it decides which of them is copied.
    if (part.name == "ItemTag") part.Add<EditExcludeFromBounds>();
    part.AddChild(name).Add<Canvas>([](Canvas& made) { made.SetKind(Canvas::Kind::World); });
  }
  CanvasCopies::Add(thing, picture, {});
  ASSERT_EQ(picture.children().size(), 1u);
  EXPECT_EQ(picture.children()[0]->name, "Words");
}

TEST_F(ItemsLibraryTest, TheBagStacksAndSorts) {
  // Apples stack to 3 and the others to 10, so seven apples need three slots.
  const ItemDef apple = Create("A", {}, 3), bolt = Create("B", {"metal"}), coin = Create("C", {"metal"});
  const ItemUnit a{.type = apple.id}, b{.type = bolt.id}, c{.type = coin.id};
  for (int i = 0; i < 7; ++i) EXPECT_TRUE(QueltBag::Add(a));
  EXPECT_EQ(Slots(), "A3 A3 A1 ");
  for (int i = 0; i < 3; ++i) QueltBag::Add(b);
  // What is held counts apart from the slots: three bolts lie in the bag and this is a fourth. The
  // hand has room for one, so the coin is refused.
  EXPECT_TRUE(QueltBag::Hold(b));
  EXPECT_FALSE(QueltBag::Hold(c));
  // Slot 0 has three apples and slot 2 has one. Two fit, so slot 2 becomes full and one apple
  // stays behind.
  EXPECT_TRUE(QueltBag::Move(0, 2));
  EXPECT_EQ(Slots(), "A1 A3 A3 B3 hand B") << "as many as fit";
  // A target past the last slot means the end of the bag. A source that doesn't exist, or a slot
  // moved onto itself, is refused below.
  EXPECT_TRUE(QueltBag::Move(0, 9));
  EXPECT_EQ(Slots(), "A3 A3 B3 A1 hand B");
  EXPECT_FALSE(QueltBag::Move(4, 0) || QueltBag::Move(1, 1) || QueltBag::Move(-1, 0));

  *QueltBag::Slots = 4;
  // All four slots are in use, so a coin finds no place. An apple does, because the slot with one
  // apple has room for two more.
  EXPECT_TRUE(QueltBag::Full(c));
  EXPECT_FALSE(QueltBag::Full(a));
  EXPECT_FALSE(QueltBag::Add(c));
  EXPECT_TRUE(QueltBag::TakeOut(2, true)) << "it comes out of the slot into which the hand's goes";
  EXPECT_EQ(Slots(), "A3 A3 B3 A1 hand B");
  EXPECT_FALSE(QueltBag::TakeOut(7, false));

  // Three in the bag and the one in the hand. Removing takes from the bag first: two go from B3,
  // and the hand keeps its bolt.
  EXPECT_EQ(QueltBag::Count("tag:metal"), 4);
  EXPECT_EQ(QueltBag::Remove("tag:metal", 2).size(), 2u);
  EXPECT_EQ(Slots(), "A3 A3 B1 A1 hand B");
  // Five are asked for, but only the last in the bag and the one in the hand are left.
  EXPECT_EQ(QueltBag::Remove(bolt.id, 5).size(), 2u);
  EXPECT_EQ(Slots(), "A3 A3 A1 ");
  // Stowing the coin fills the fourth slot. Of the three apples given next, two complete the slot
  // that has one, and the third finds no place.
  EXPECT_TRUE(QueltBag::Hold(c) && QueltBag::Stow());
  QueltItems::Give({nullptr}, apple.id, 3);
  EXPECT_EQ(Slots(), "A3 A3 A3 C1 ") << "what doesn't fit is left";
}

}  // namespace
