// Items in a room: who gets them, what becomes of them when lines drop and people leave, and what hunts and drop spots
// count.
#include "app/activity/cards/InfoCard.h"
#include "app/activity/cards/QueltInfoInput.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/hands/ItemGiving.h"
#include "app/activity/hands/QueltItemInput.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/spots/SpotLabel.h"
#include "app/activity/spots/TakenItem.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/classroom/boards/QueltWhiteboard.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/nodes/ElementText.h"
#include "base/Rects.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// This device decides. A key "13" and a globe "12" stand in the space; lena and ben are there.
struct ItemsRoomTest : LearnersTest {
  // The ids of the two kinds, key and apple, known once Open has made them.
  std::string type, other;
  Guest *lena = nullptr, *ben = nullptr;

  // Makes a kind with one tag and a price of 2.5, which is what the totals of drop spots add up.
  // Gives "" if nothing was kept.
  std::string MakeType(const char* name, const char* tag) {
    ItemDef def;
    def.name.Set("en", name);
    def.tags = {tag};
    def.properties = {{.key = "price", .kind = ItemProperty::Money, .value = 2.5}};
    auto made = QueltItems::Library().Create(def);
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return made.Result().document ? made.Result().document->id : "";
  }
  // `settings` is pasted in right behind the kind, inside the item's braces, so it has to begin
  // with a comma: `,"return":10` gives {"item":{"type":"...","return":10}}. The kinds come first
  // because the key names one of them, and the key's blob waits until the scene is loaded. On
  // return the key's kind is known here and both guests have come.
  void Open(const std::string& settings = "") {
    type = MakeType("Key", "metal");
    other = MakeType("Apple", "fruit");
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    Give("13", R"({"item":{"type":")" + type + "\"" + settings + "}}");
    lena = &Come("lena");
    ben = &Come("ben");
    ASSERT_TRUE(Until([] { return Key().Def() != nullptr; }));
  }
  static void Give(const char* id, const std::string& blocks) { RuntimeMadeObject::WithId(id)->SetElementBlob(blocks); }
  static QueltItem& Key() { return *QueltItem::Find("13"); }
  // In place of the globe.
  Node& PutApple() {
    // The new blob replaces what the element had, and the apple can be used once its kind is
    // known, which takes a moment.
    Give("12", R"({"item":{"type":")" + other + R"("}})");
    EXPECT_TRUE(Until([] { return QueltItem::Find("12") && QueltItem::Find("12")->Def(); }));
    return RuntimeMadeObject::WithId("12")->node();
  }
  bool IsOffered(const std::string& kind) {
    return Until([&] { return QueltItemInput::LookedAt() && QueltItemInput::LookedAt()->type == kind; }, 5);
  }
  // Sends a wish to the device that decides, which is this one, and lets it be dealt with before
  // going on. The text goes out as it stands, so a test can also send what an honest program
  // wouldn't.
  void Ask(Guest& guest, const char* kind, const std::string& wish) {
    guest.client->post.Raise(70, RoomList{kind, wish}, Protocol::To::Master);
    CatchUp();
  }
  // What the room has noted for a thing: the number of the actor who has it, "w:" and an id while
  // it lies on the floor, "d:" and the spot's element while it lies in a spot, or "" when it is at
  // its own place.
  std::string Holder(const char* id = "13") { return std::string(Net::RoomInfo(std::string("it.") + id)); }
  // What is on its way to somebody, and its id.
  std::pair<std::string, ItemOnWay> WayTo(const Guest& guest) {
    // Gives the first entry meant for this guest. When there is none, the id is empty and the rest
    // is a blank ItemOnWay, so an empty `first` is the way to ask whether nothing is coming.
    for (const auto& [key, text] : Net::RoomInfoStartingWith(ItemOnWay::Key)) {
      const auto way = Record::Read<ItemOnWay>(text, Record::Blocks);
      if (way && way->to == guest.client->me().actor) return {key.substr(ItemOnWay::Key.size()), *way};
    }
    return {};
  }
  // Both halves of taking: the wish, and then the word that the thing has arrived, which clears it
  // from what is on its way. If the wish is refused there is no entry, and no word is sent.
  void Take(Guest& guest, const char* id = "13") {
    Ask(guest, "item.take", R"({"id":")" + std::string(id) + R"(","hand":true})");
    if (const std::string way = WayTo(guest).first; !way.empty()) Ask(guest, "item.got", R"({"id":")" + way + "\"}");
  }
  // The unit that the thing itself would hand out, with the thing's id as its src. That is how the
  // room ties a wish to this one key. Tests that write {"t":...} by hand mean a thing of the same
  // kind that comes from nowhere.
  std::string Unit(const char* id = "13") { return Record::Write(QueltItem::Find(id)->Unit(), Record::Blocks); }
  static std::string Number(const Guest& guest) { return std::to_string(guest.client->me().actor); }
};

TEST_F(ItemsRoomTest, OnlyOneGetsTheKeyAndItComesBackWhenTheyLeave) {
  Open();
  EXPECT_TRUE(Key().ShownForMe());
  // Both wishes are raised without Ask, which would settle the first before the second is sent.
  // Either guest may win the race, so the test finds out who did and goes on from there.
  lena->client->post.Raise(70, RoomList{"item.take", R"({"id":"13"})"}, Protocol::To::Master);
  ben->client->post.Raise(70, RoomList{"item.take", R"({"id":"13"})"}, Protocol::To::Master);
  CatchUp();
  const bool lenaHasIt = Holder() == Number(*lena);
  EXPECT_TRUE(lenaHasIt || Holder() == Number(*ben));
  EXPECT_FALSE(Key().ShownForMe());
  Guest &holder = lenaHasIt ? *lena : *ben, &other = lenaHasIt ? *ben : *lena;
  // The loser isn't sent anything, not even a refusal that looks like an item.
  EXPECT_TRUE(WayTo(other).first.empty());
  EXPECT_EQ(WayTo(holder).second.unit.src, "13");

  // Nobody else can put it down, hand it back or give it away.
  const std::string put = R"({"id":"x","u":)" + Unit() + R"(,"p":[1,0,2]})";
  // item.back takes the bare unit, the other two a wish with an id around it. All carry the true
  // unit, so they can fail only because of who sends them.
  for (const char* kind : {"item.put", "item.back", "item.give"})
    Ask(other, kind, std::string(kind) == "item.back" ? Unit() : put);
  EXPECT_EQ(Holder(), Number(holder));
  EXPECT_TRUE(QueltItemRoom::Lying().empty());

  // It was still on its way.
  const int32_t actor = holder.actor();
  // The holder has not sent item.got, so the room has two notes to clear when they leave: who has
  // the key, and what is on its way to them.
  holder.client->Leave();
  ASSERT_TRUE(Until([&] { return !Net::Find(actor); }));
  CatchUp();
  EXPECT_EQ(Holder(), "");
  EXPECT_TRUE(Key().ShownForMe());
  EXPECT_TRUE(Net::RoomInfoStartingWith(ItemOnWay::Key).empty());
}

TEST_F(ItemsRoomTest, WhatLiesOnTheFloorIsPickedUpOnceAndReturns) {
  Open(R"(,"return":10)");
  Take(*lena);
  // The id is chosen by whoever puts the thing down, and the room uses it as it is: the holder
  // becomes "w:x1".
  Ask(*lena, "item.put", R"({"id":"x1","u":)" + Unit() + R"(,"p":[1,0,2],"y":90})");
  ASSERT_EQ(QueltItemRoom::Lying().size(), 1u);
  EXPECT_EQ(Holder(), "w:x1");
  EXPECT_TRUE(QueltItemRoom::Lying()[0]->look);
  const auto place = GuideTargets::Resolve("object:13");
  ASSERT_TRUE(place) << "a task may ask for it";
  EXPECT_LT(Distance(place->position, {1, 0, 2}), 0.3f);
  // Ben's wish is dealt with first. When Lena asks, nothing lies there as x1 any more.
  Ask(*ben, "item.pick", R"({"id":"x1"})");
  Ask(*lena, "item.pick", R"({"id":"x1"})");
  EXPECT_EQ(Holder(), Number(*ben));
  EXPECT_TRUE(QueltItemRoom::Lying().empty());
  Ask(*ben, "item.put", R"({"id":"x2","u":)" + Unit() + R"(,"p":[1,0,2]})");
  // While it lies on the floor it must not stand at its own place as well, or there would be two
  // of it.
  EXPECT_FALSE(Key().ShownForMe());
  // Longer than the 10 after which the key is to return, counted from when Ben put it down.
  stage.Run(12);
  CatchUp();
  EXPECT_TRUE(Key().ShownForMe());
  EXPECT_TRUE(QueltItemRoom::Lying().empty());
}

TEST_F(ItemsRoomTest, AStockIsCountedAndItsLastOneGoesToOne) {
  Open(R"(,"supply":"stock","stock":2)");
  // Two are in stock, so Lena and Ben get one each and the third wish, Lena's second, is refused.
  // The count stops at 0, and the thing is no longer shown at its place.
  for (Guest* guest : {lena, ben, lena}) Take(*guest);
  EXPECT_EQ(Key().StockLeft(), 0);
  EXPECT_FALSE(Key().ShownForMe());
  // One handed back raises the stock from 0 to 1, and the other is still with Ben.
  Ask(*lena, "item.back", Unit());
  EXPECT_EQ(Key().StockLeft(), 1);
}

TEST_F(ItemsRoomTest, AGiftHasOneOwnerWhateverComesLate) {
  Open();
  Take(*lena);
  // The id is a parameter because the second half of the test needs a fresh one, and then uses it
  // twice on purpose.
  const auto give = [&](const char* id) {
    Ask(*lena, "item.give",
        R"({"id":")" + std::string(id) + R"(","unit":)" + Unit() + R"(,"to":)" + Number(*ben) + "}");
  };
  give("g1");
  EXPECT_TRUE(WayTo(*ben).second.asks);
  EXPECT_EQ(Holder(), Number(*lena)) << "until ben says yes";
  // Just past the end of the offer. Its entry is turned round and goes to Lena as something that
  // comes back, so Ben's yes finds nothing that is his to accept.
  stage.Run(ItemDesk::OfferSeconds + 2);
  CatchUp();
  EXPECT_EQ(WayTo(*lena).second.why, ItemOnWay::Back);
  Ask(*ben, "item.answer", R"({"id":"g1","ok":true})");
  EXPECT_TRUE(WayTo(*ben).first.empty()) << "too late";
  // Lena confirms that it arrived, which clears g1 before she offers the key anew.
  Ask(*lena, "item.got", R"({"id":"g1"})");

  // A program that reuses the number of what is on its way to somebody takes nothing from them.
  give("g2");
  // Ben sends an apple under the id of the key that is on offer to him. Were the entry
  // overwritten, the key would be lost, so his wish must leave it alone.
  Ask(*ben, "item.give", R"({"id":"g2","unit":{"t":")" + other + R"("},"to":)" + Number(*lena) + "}");
  EXPECT_EQ(WayTo(*ben).second.unit.type, type);
  // With his yes the room names Ben as the holder, and the entry changes from an offer into a
  // gift.
  Ask(*ben, "item.answer", R"({"id":"g2","ok":true})");
  EXPECT_EQ(Holder(), Number(*ben));
  EXPECT_EQ(WayTo(*ben).second.why, ItemOnWay::Gift);
}

// Lena's line drops while her gift waits for an answer, and she goes on with her phone.
TEST_F(ItemsRoomTest, AGiftStaysOneThoughItsGiverGoesOnElsewhere) {
  Open();
  Take(*lena);
  lena->client->SetProperties(lena->client->me(), {{"pv.photo", "1"}});
  Ask(*lena, "item.give", R"({"id":"g1","unit":)" + Unit() + R"(,"to":)" + Number(*ben) + "}");
  // Enough patience that her old actor stays in the room as inactive when the line breaks, rather
  // than leaving at once. Leaving would end the offer, which is another test.
  lena->patience = 1000;
  const int32_t before = lena->actor();
  lena->client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::Find(before)->inactive; }));
  // The same person comes in as a new actor, and the old one goes. What is noted under the old
  // number, the key and the offer, has to pass to the new one.
  Guest& phone = Come("lena");
  ASSERT_TRUE(Until([&] { return !Net::Find(before); }));
  CatchUp();
  EXPECT_TRUE(WayTo(phone).first.empty()) << "Ben may still say yes";
  // Ben's no sends the key to its giver, who by now is the phone and not the number that made the
  // offer.
  Ask(*ben, "item.answer", R"({"id":"g1","ok":false})");
  EXPECT_EQ(WayTo(phone).second.unit.src, "13");
  EXPECT_EQ(Holder(), Number(phone));
}

// An offer ends with either of the two: what was on offer is at its place again, or with its giver.
TEST_F(ItemsRoomTest, NobodyWaitsForAnOfferOfWhoHasLeft) {
  Open();
  // The receiver leaves first, since the second round ends with Lena gone. Zoe comes anew each
  // time.
  for (const bool giverLeaves : {false, true}) {
    SCOPED_TRACE(giverLeaves ? "giver" : "receiver");
    Take(*lena);
    Guest& zoe = Come("zoe");
    Ask(*lena, "item.give", R"({"id":"g1","unit":)" + Unit() + R"(,"to":)" + Number(zoe) + "}");
    ASSERT_TRUE(WayTo(zoe).second.asks);
    Guest& leaves = giverLeaves ? *lena : zoe;
    const int32_t actor = leaves.actor();
    leaves.client->Leave();
    ASSERT_TRUE(Until([&] { return !Net::Find(actor); }));
    CatchUp();
    // The key goes back to its place when its giver leaves. Zoe's late yes mustn't give her one
    // too, as there would then be two keys.
    if (giverLeaves) {
      EXPECT_TRUE(Key().ShownForMe());
      Ask(zoe, "item.answer", R"({"id":"g1","ok":true})");
      EXPECT_TRUE(WayTo(zoe).first.empty()) << "it lies there again, and there is only one";
      EXPECT_EQ(Holder(), "");
    } else {
      EXPECT_EQ(WayTo(*lena).second.why, ItemOnWay::Back);
      // Lena confirms the key and hands it back, so that it is at its place again when the next
      // round takes it.
      Ask(*lena, "item.got", R"({"id":")" + WayTo(*lena).first + "\"}");
      Ask(*lena, "item.back", Unit());
    }
  }
}

TEST_F(ItemsRoomTest, OneGivesWhatOneChoseThoughTheBagHasChanged) {
  Open();
  const ItemUnit apple{.type = other}, key{.type = type};
  // The apple goes in first and the key after it. Once the apple is gone, the key stands where the
  // apple was, and giving by slot would hand over the wrong thing.
  for (const ItemUnit& unit : {apple, key}) QueltBag::Add(unit);
  QueltBag::Remove(other, 1);  // as a script takes it, while one looks for somebody to have it
  // The apple is no longer there, so nothing is given. The key has to be untouched, and only the
  // second call sends it.
  ItemGiving::Give(apple, *Net::Find(lena->actor()));
  EXPECT_EQ(QueltBag::Count(type), 1);
  ItemGiving::Give(key, *Net::Find(lena->actor()));
  CatchUp();
  EXPECT_EQ(WayTo(*lena).second.unit.type, type);
  EXPECT_TRUE(QueltBag::All().empty());
}

TEST_F(ItemsRoomTest, ADropSpotTakesWhatBelongsThereAndGivesItBackWhenItGoes) {
  Open();
  // The tag is written in capitals here and in small letters in the kind, and they still match.
  // One place and a goal of 1 mean that a single key both fills the spot and completes it.
  Give("12", R"({"dropSpot":{"name":"Till","accepts":{"tags":["METAL"]},"holds":1,"goal":1,"total":"price"}})");
  // A spot is found by its name whatever the case and the spaces around it.
  ASSERT_TRUE(QueltDropSpot::Get(" till "));
  QueltDropSpot& till = *QueltDropSpot::Get("till");
  int completed = 0;
  QueltDropSpot::Completed->Listen(Action<QueltDropSpot&, bool>([&](QueltDropSpot&, bool) { ++completed; }));
  // `claimed` is what the guest's program says about whether the thing is right. The spot has to
  // judge for itself: e0 claims true and is refused, e2 claims false and counts as right.
  const auto put = [&](Guest& guest, const char* id, const std::string& unit, bool claimed) {
    Ask(guest, "spot.put",
        R"({"spot":"12","entry":{"id":")" + std::string(id) + R"(","r":)" + (claimed ? "true" : "false") + R"(,"u":)" +
            unit + "}}");
  };
  std::vector<int32_t> wrong;
  ScoreEvents::Happened->Listen(
      Action<const ScoreHappened&, RoomPlayer*>([&](const ScoreHappened& happened, RoomPlayer* player) {
        if (happened.id == "spot.wrong") wrong.push_back(player->actor);
      }));
  // Whatever a program claims, an apple is not of metal.
  auto apple = QueltItems::Resolve(other);
  // The kind of the apple is fetched first, so the refusal rests on its tags and not on a kind
  // that isn't known yet.
  ASSERT_TRUE(Until([&] { return apple.Done(); }));
  put(*ben, "e0", R"({"t":")" + other + R"("})", true);
  EXPECT_EQ(till.Count(), 0);
  EXPECT_EQ(WayTo(*ben).second.why, ItemOnWay::Back);
  ItemUnit mine;
  mine.type = other;
  ASSERT_TRUE(QueltBag::Hold(mine));
  // The same refusal on this device: the apple stays in the hand, but the try is reported as
  // wrong, just like Ben's before it.
  till.PutHand();
  EXPECT_TRUE(QueltBag::Hand());
  EXPECT_EQ(wrong, (std::vector<int32_t>{ben->actor(), Net::Me()->actor})) << "a try counts, though it is refused";
  Take(*lena);
  // The unit says that it is the key "13", but the room has Lena down for that one, so Ben can't
  // put it anywhere.
  put(*ben, "e1", Unit(), true);
  EXPECT_EQ(till.Count(), 0) << "lena has the key";
  // One right thing with a price of 2.5: the count is 1, the total 2.5, and the goal of 1 is
  // reached, once.
  put(*lena, "e2", Unit(), false);
  EXPECT_EQ(till.RightCount(), 1);
  EXPECT_EQ(till.Total(), 2.5f);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(Holder(), "d:12");
  stage.Run(0.2);
  const Node* lying = TakenItem::Seen(Key().node());
  ASSERT_TRUE(lying && lying != &Key().node()) << "who comes late can photograph it there";
  EXPECT_EQ(GuideTargets::Resolve("object:13")->shape, lying);
  // A second key without a src finds the one place taken. It can't return to a thing in the space,
  // so it goes back to Lena, who sent it.
  put(*lena, "e3", R"({"t":")" + type + R"("})", true);
  EXPECT_EQ(till.Count(), 1) << "full";
  EXPECT_EQ(WayTo(*lena).second.why, ItemOnWay::Back) << "it came from nowhere, and goes back to who had it";

  // Both ask for the same entry. Ben is first, and by Lena's turn the spot no longer has it.
  Ask(*ben, "spot.take", R"({"spot":"12","id":"e2"})");
  Ask(*lena, "spot.take", R"({"spot":"12","id":"e2"})");
  EXPECT_EQ(Holder(), Number(*ben));
  put(*ben, "e4", Unit(), true);
  till.node().SetActive(false);
  // The spot is only switched off, not gone. Tidying must tell the two apart, or what lies in a
  // spot would jump home whenever a script hides it.
  ItemDesk::TidySoon();
  stage.Run(0.2);
  EXPECT_EQ(Holder(), "d:12") << "a hidden spot keeps it";
  till.node().SetActive(true);
  const auto sign = [&] {
    stage.Run(0.2);
    return stage.Has("SpotLabel") && stage.Find("SpotLabel").shown();
  };
  EXPECT_TRUE(sign());
  till.element().SetMeshRenderer(false);
  EXPECT_FALSE(sign()) << "nothing stands there to be seen";
  till.element().SetMeshRenderer(true);
  // An empty blob takes the spot off its element. Now the key has nowhere to lie, and the room has
  // to let go of it.
  Give("12", "{}");
  CatchUp();
  stage.Run(0.2);
  CatchUp();
  EXPECT_EQ(Holder(), "") << "a spot that is removed gives back what it held";
}

TEST_F(ItemsRoomTest, ScriptsAskForWhatLiesInEachPersonsOwnSpot) {
  Open();
  // With personal contents, every person has their own things in the same spot. So the value
  // belongs to a person, and without the setting, at the end, to the room.
  Give("12", R"({"dropSpot":{"name":"Box","contents":"personal","total":"price"}})");
  const SocketValue things(Block("reporter_spot_items", {{"target", "12"}}));
  const auto holder = SharedValues::HolderOf(&things);
  EXPECT_EQ(holder(), HeldBy::Person);
  auto known = QueltItems::Resolve(type);
  ASSERT_TRUE(Until([&] { return known.Done(); }));
  ItemUnit mine;
  mine.type = type;
  ASSERT_TRUE(QueltBag::Hold(mine));
  QueltDropSpot::Find("12")->PutHand();
  // Lena's program says what lies in her spots: in "12" there are 3 things worth 7.5. The entry
  // for "13" can't be read as such a list and mustn't spoil the one beside it.
  lena->client->SetProperties(lena->client->me(), {{"dsp", R"({"12":[3,2,7.5],"13":"?"})"}});
  CatchUp();
  const auto ask = [](const char* block, const RoomPlayer* who) {
    return ValueReporters::Find(block)(nullptr, "12", who);
  };
  const RoomPlayer *her = Net::Find(lena->actor()), *him = Net::Find(ben->actor());
  // Without a person the question is about whoever sits here: one key, worth 2.5. Ben has said
  // nothing of his spot, so he has 0.
  EXPECT_EQ(ask("reporter_spot_items", nullptr), 1);
  EXPECT_EQ(ask("reporter_spot_total", nullptr), 2.5f);
  EXPECT_EQ(ask("reporter_spot_items", her), 3);
  EXPECT_EQ(ask("reporter_spot_total", her), 7.5f);
  EXPECT_EQ(ask("reporter_spot_items", him), 0);
  Give("12", R"({"dropSpot":{"name":"Box"}})");
  EXPECT_EQ(holder(), HeldBy::Room);
}

TEST_F(ItemsRoomTest, WhoIsTooLateForAPlaceKeepsTheirThing) {
  Open();
  Give("12", R"({"dropSpot":{"name":"Till","holds":1}})");
  Take(*lena);
  // An apple takes the only place, since this spot accepts whatever is brought.
  Ask(*ben, "spot.put", R"({"spot":"12","entry":{"id":"e1","u":{"t":")" + other + R"("}}})");
  Ask(*lena, "spot.put", R"({"spot":"12","entry":{"id":"e2","u":)" + Unit() + "}}");
  EXPECT_EQ(QueltDropSpot::Find("12")->Contents().size(), 1u);
  // The room must still have the key down as Lena's after the refusal, and the thing that goes
  // back is meant for her hand, where it was.
  EXPECT_EQ(Holder(), Number(*lena));
  ItemOnWay back = WayTo(*lena).second;
  EXPECT_TRUE(back.hand);

  // As her own program hears it.
  back.to = Net::Me()->actor;
  // The guests are bare clients without a bag to look into. So the entry meant for Lena is
  // addressed to this device instead, which then does what her app would.
  Net::SetRoomInfo("ig.x", Record::Write(back, Record::Blocks));
  ASSERT_TRUE(Until([] { return QueltBag::Hand(); }));
  EXPECT_TRUE(stage.Has("Toast")) << "and is told";
}

TEST_F(ItemsRoomTest, WhatAControlUsesUpIsNeverFoundAgain) {
  Open();
  Give("12", R"({"control":{"use":{"item":"tag:metal","useUp":true}}})");
  QueltItemRoom::Take(Key(), false);
  ASSERT_TRUE(Until([] { return QueltBag::Hand(); }));
  // The key has the tag that the control asks for, so pressing uses it up.
  QueltControl::Find("12")->Pressed();
  CatchUp();
  EXPECT_FALSE(QueltBag::Carries(type));
  // Unlike something handed back, what is used up doesn't appear at its place again, though nobody
  // carries it.
  EXPECT_FALSE(Key().ShownForMe());
}

// Somebody stands before the key, and has its script for clicks.
TEST_F(ItemsRoomTest, OneTakesAThingWithTheKeyThoughItHasAScriptForClicks) {
  Open();
  Node& key = Key().node();
  Node& body = PutBeforeEyes(key, {0, 1.2f, 1.2f}, 0.3f);
  // The body is made flat, so that the distance from the words is measured against a thing of
  // small height.
  body.SetLocalScale({1, 0.1f, 1});
  int clicks = 0;
  WorldPointerListener::Acquire(key).Clicked.Listen(Action<>([&] { ++clicks; }));
  ASSERT_TRUE(Until([] { return QueltItemInput::HasKey(); }, 5));
  stage.Run(0.5);
  // The area that a box covers on the screen: its eight corners are projected, and the least and
  // greatest x and y are kept. The bits of `corner` choose the side for x, y and z, so 5 means
  // greatest x, least y, greatest z.
  const auto areaOf = [](const Node& node, const Bounds& box) {  // on the screen
    Vector2 least{1e9f, 1e9f}, most{-1e9f, -1e9f};
    for (int corner = 0; corner < 8; ++corner) {
      const Vector3 point{corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                          corner & 4 ? box.max.z : box.min.z};
      const Vector3 at = Camera::Main()->ToScreen(node.world().Point(point));
      least = {std::min(least.x, at.x), std::min(least.y, at.y)};
      most = {std::max(most.x, at.x), std::max(most.y, at.y)};
    }
    return Rect{least.x, least.y, most.x - least.x, most.y - least.y};
  };
  const Node& words = *QueltInteractable::Focused()->PromptTransform()->Child("Pill");
  const Rect plate = words.Get<Box>()->rect();
  const Rect card = areaOf(words, {{plate.x, plate.y, 0}, {plate.right(), plate.top(), 0}});
  const Rect thing = areaOf(body, Mesh::Box()->bounds);
  // Of the four sides, the one where the two stand farthest apart. The gap is above 0 once they
  // are clear of each other on one side, and below 0 only if they overlap across and up alike.
  const float gap =
      std::max({card.x - thing.right(), thing.x - card.right(), card.y - thing.top(), thing.y - card.top()});
  const float floats = Screen::Size().y * 0.01f;  // up and down, by a centimetre
  EXPECT_GT(gap, -floats) << "the words hide nothing of it";
  EXPECT_LT(gap, Screen::Size().x * 0.03f) << "and stand right beside it";
  stage.Press(Key::E);
  ASSERT_TRUE(Until([] { return QueltBag::Hand(); }, 5));
  // E belongs to taking here. The script's listener hears of clicks with the pointer and mustn't
  // be set off by the key.
  EXPECT_EQ(clicks, 0);

  // Who may not pick things up puts down what they have, and leaves it there.
  Give("11", R"({"players":{"roles":[{"id":"guest","can":{"pickUp":false}}]}})");
  QueltPlayers::Assign(Net::Me(), "guest", std::nullopt, false);
  ASSERT_TRUE(Until([] { return QueltPlayers::RoleOf() == "guest"; }));
  stage.Run(0.5);
  // The role forbids picking up, not putting down, so the hand can still be emptied. Afterwards
  // the key lies right there and yet nothing is offered, since taking is all that would be left.
  EXPECT_EQ(QueltItemInput::Offered(), QueltItemInput::Offer::PutDown);
  QueltItemRoom::PutDownHand();
  stage.Run(0.5);
  EXPECT_EQ(QueltItemInput::Offered(), QueltItemInput::Offer::None);
}

// E talks to somebody there.
TEST_F(ItemsRoomTest, BesideSomebodyAButtonPutsDownWhatOneHolds) {
  Open();
  Node& hugo = RuntimeMadeObject::WithId("12")->node();
  PutBeforeEyes(hugo, {0, 1.2f, 1.2f}, 0.3f);
  // Something about a person stands in view, and it gets the key E. Items then have no key of
  // their own, and putting down is left to the button.
  hugo.Add<QueltInteractable>([](QueltInteractable& made) { made.about = QueltInteractable::About::Person; });
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  stage.Run(1);
  const auto isThere = [&] { return stage.Has("items.prompt.putDown") && stage.Find("items.prompt.putDown").shown(); };
  ASSERT_TRUE(Until(isThere, 5));
  EXPECT_FALSE(QueltItemInput::HasKey());
  stage.Run(1);
  stage.Click("items.prompt.putDown");
  EXPECT_TRUE(Until([] { return !QueltBag::Hand(); }, 5));
}

TEST_F(ItemsRoomTest, NothingIsOfferedToAPlaceThatIsFull) {
  Open();
  // The first thing fills the one place. With the next in hand the offer changes from putting it
  // on the stand to putting it down on the floor.
  Give("12", R"({"dropSpot":{"name":"Stand","holds":1}})");
  QueltDropSpot& stand = *QueltDropSpot::Find("12");
  PutBeforeEyes(stand.node(), {0, 1.2f, 1.2f}, 0.3f);
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  EXPECT_TRUE(Until([] { return QueltItemInput::Offered() == QueltItemInput::Offer::PutOn; }, 5));
  stand.PutHand();
  ASSERT_TRUE(Until([&] { return stand.Count() == 1; }));
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  EXPECT_TRUE(Until([] { return QueltItemInput::Offered() == QueltItemInput::Offer::PutDown; }, 5));
}

// Whoever brings what belongs there isn't made to look for the right step.
TEST_F(ItemsRoomTest, WhatAGuideLeadsHomeIsPutThereFromTwoStepsAway) {
  Open();
  Give("12", R"({"dropSpot":{"accepts":{"types":[")" + type + R"("],"tags":[]}}})");
  // Three metres away is too far for the usual reach, which the offer of PutDown shows before
  // there is a guide.
  PutBeforeEyes(QueltDropSpot::Find("12")->node(), {0, 1.2f, 3}, 0.3f);
  const auto offers = [&](QueltItemInput::Offer offer) {
    return Until([&] { return QueltItemInput::Offered() == offer; }, 5);
  };
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  EXPECT_TRUE(offers(QueltItemInput::Offer::PutDown));
  // The guide leads to this spot, and that lets it be reached from where one stands. The handle is
  // held to the end of the test, so the guide is still on when the apple is tried.
  const Own<GuideHandle> guide = QueltGuide::Show("object:12", {"beacon"}, {}, QueltGuide::Script);
  EXPECT_TRUE(offers(QueltItemInput::Offer::PutOn));
  QueltBag::Clear();
  ASSERT_TRUE(QueltBag::Hold({.type = other}));
  EXPECT_TRUE(offers(QueltItemInput::Offer::PutDown)) << "it belongs elsewhere";
}

// Both are used with the same key.
TEST_F(ItemsRoomTest, WhatOneHoldsIsPutAwayRatherThanABoardDrawnOn) {
  Open();
  Give("12", R"({"dropSpot":{"name":"Stand"}})");
  PutBeforeEyes(QueltDropSpot::Find("12")->node(), {0.5f, 1, 1}, 0.3f);
  Node& wall = stage.Add("Wall");
  wall.SetPosition({0, 1.5f, 1.5f});
  Quelt::Whiteboard::QueltWhiteboard::Build(wall, {2, 1.2f});
  // First the board must really have the key while the hand is empty. Otherwise the check after it
  // would hold even if holding something made no difference.
  EXPECT_TRUE(Until(
      [] {
        const auto* focus = QueltInteractable::Focused();
        return focus && focus->promptKey == "whiteboard.prompt.draw";
      },
      5));
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  EXPECT_TRUE(Until([] { return QueltItemInput::HasKey(); }, 5));
}

// Two things lie beside each other, and the one that a task leads to is a little farther from the middle of the view.
TEST_F(ItemsRoomTest, WhatAGuideLeadsToIsTakenBeforeWhatLiesBesideIt) {
  Open();
  PutBeforeEyes(PutApple(), {0, 1.2f, 1.2f}, 0.1f);
  PutBeforeEyes(Key().node(), {0.35f, 1.2f, 1.2f}, 0.1f);
  // Without a guide the apple wins, as it is in the middle of the view and the key 0.35 to the
  // side. That is the choice which the guide then has to turn round.
  EXPECT_TRUE(IsOffered(other));
  const Own<GuideHandle> guide = QueltGuide::Show("item:" + type, {"beacon"}, {}, QueltGuide::Task);
  EXPECT_TRUE(IsOffered(type));
}

// Of two things side by side, the pointer has chosen one, and leaves it for the button.
TEST_F(ItemsRoomTest, AButtonIsAboutTheThingThatOneHasPointedAt) {
  Open();
  PutBeforeEyes(PutApple(), {0, 1.2f, 1.2f}, 0.1f);
  PutBeforeEyes(Key().node(), {0.5f, 1.2f, 1.2f}, 0.1f);
  const Vector3 pixel = Camera::Main()->ToScreen(Key().node().position());
  // Pointing at the key picks it over the apple, which is nearer to the middle.
  stage.MoveMouse({pixel.x, pixel.y});
  ASSERT_TRUE(IsOffered(type));
  stage.Run(0.5);
  // The pointer goes off to a corner, as it must to reach a button. The choice has to outlast
  // that, or the button would put the apple into the bag.
  stage.MoveMouse({5, 5});
  stage.Run(0.5);
  stage.Click("QueltPrompt/Pill/Deeds/items.keys.toBag");
  ASSERT_TRUE(Until([] { return !QueltBag::Contents().empty(); }, 5));
  EXPECT_TRUE(QueltBag::Carries(type));
  EXPECT_FALSE(QueltBag::Hand());
}

// One looks over what lies on the floor right before one.
TEST_F(ItemsRoomTest, WhatLiesAtOnesFeetCanBeTaken) {
  Open();
  SomebodyWhoWalks(stage, {});
  // As near as it will be in front, but behind the walker, so distance alone isn't what decides.
  PutBeforeEyes(Key().node(), {0, 0.1f, -0.6f}, 0.12f);
  EXPECT_TRUE(Until([] { return QueltItemInput::Offered() == QueltItemInput::Offer::None; }, 5)) << "behind one's back";
  Key().node().SetPosition({0, 0.1f, 0.6f});
  QueltViewer::Eye()->SetPosition(Up * 1.6f);
  // The key is 1.5 below the eye and 0.6 ahead, about 68 degrees down, while the head is turned by
  // only 13. It has to be offered though it is far from the middle of the view.
  QueltViewer::Eye()->SetRotation(Quaternion::Euler({13, 0, 0}));
  EXPECT_TRUE(Until([] { return QueltItemInput::Offered() == QueltItemInput::Offer::Take; }, 5));
}

TEST_F(ItemsRoomTest, OneReadsACardWithAThingInTheHand) {
  Open();
  // The thing is a control and has a card, so there are several uses for it while something is in
  // the hand.
  Give("12", R"({"control":{"label":{"en":"Bell"}},"info":{"text":{"en":"Ring twice."}}})");
  PutBeforeEyes(RuntimeMadeObject::WithId("12")->node(), {0, 1.2f, 1.2f}, 0.3f);
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  ASSERT_TRUE(Until([] { return QueltInfoInput::Aiming(); }, 5));
  stage.Press(Key::R);
  stage.Run(0.5);
  EXPECT_TRUE(InfoCard::IsOpen());
  EXPECT_FALSE(stage.Has("QueltItemCloser")) << "the thing in the hand, over it";
}

TEST_F(ItemsRoomTest, OnAPhoneAThingGoesToThePlaceThatOneTaps) {
  Open();
  AsPhone(stage);
  // Two spots side by side, the first in the middle of the view and the second 0.7 to the right.
  for (const auto& [id, x] : {std::pair{"11", 0.0f}, std::pair{"12", 0.7f}}) {
    PutBeforeEyes(RuntimeMadeObject::WithId(id)->node(), {x, 1.2f, 1.2f}, 0.3f);
    Give(id, R"({"dropSpot":{}})");
  }
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  ASSERT_TRUE(Until([] { return QueltItemInput::Offered() == QueltItemInput::Offer::PutOn; }, 5));
  const QueltDropSpot& aside = *QueltDropSpot::Find("12");
  const Vector3 pixel = Camera::Main()->ToScreen(aside.node().position());
  // The tap falls on the spot aside, not on the one in the middle. The thing has to go where the
  // finger was.
  stage.Tap(Vector2{pixel.x, pixel.y});
  EXPECT_TRUE(Until([&] { return aside.Count() == 1; }, 5));
}

TEST_F(ItemsRoomTest, OnAPhoneOneLooksCloserAtTheThingInTheHand) {
  Open();
  AsPhone(stage);
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  const auto held = [] { return ItemLooks::HeldBy(QueltItemRoom::MyActor()); };
  ASSERT_TRUE(Until([&] { return held() && QueltItemInput::Offered() == QueltItemInput::Offer::PutDown; }, 5));
  // The held thing is set where its place on the screen is known. The offer at this moment is to
  // put it down, so a tap that isn't taken as meant for the thing would empty the hand.
  held()->SetPosition({0.3f, 1.2f, 1.2f});
  const Vector3 pixel = Camera::Main()->ToScreen(held()->position());
  stage.Tap(Vector2{pixel.x, pixel.y});
  EXPECT_TRUE(Until([&] { return stage.Has("QueltItemCloser"); }, 5));
  EXPECT_TRUE(QueltBag::Hand()) << "it isn't put down";
}

TEST_F(ItemsRoomTest, OnAPhoneATapTakesAThingOrSaysThatItIsTooFar) {
  Open();
  AsPhone(stage);
  Node& apple = PutApple();
  PutBeforeEyes(Key().node(), {0, 1.2f, 4}, 0.3f);
  const auto tap = [&](const Node& thing) {
    const Vector3 pixel = Camera::Main()->ToScreen(thing.position());
    stage.Tap(Vector2{pixel.x, pixel.y});
    stage.Run(0.5);
  };
  // Both distances are out of reach. A tap at either must say so and leave the hand empty.
  for (const float metres : {4.0f, 20.0f}) {
    Key().node().SetPosition({0, 1.2f, metres});
    tap(Key().node());
    EXPECT_TRUE(stage.Has("Toast")) << "one has to come closer";
    EXPECT_FALSE(QueltBag::Hand());
    // The notice has to be gone before the next round, or the old one would pass for the new one.
    EXPECT_TRUE(Until([&] { return !stage.Has("Toast"); }, 10));
  }
  // What is offered lies beside the thing that is meant.
  PutBeforeEyes(apple, {0, 1.2f, 1.2f}, 0.3f);
  Key().node().SetPosition({0.7f, 1.2f, 1.2f});
  // The apple is in the middle and is what the key or a button would take. The tap is on the key
  // beside it, and that is what must land in the hand.
  ASSERT_TRUE(IsOffered(other));
  tap(Key().node());
  ASSERT_TRUE(Until([] { return QueltBag::Hand() != nullptr; }));
  EXPECT_EQ(QueltBag::Hand()->type, type);
}

// From the side, one shelf stands behind the other.
TEST_F(ItemsRoomTest, ThePlatesOfShelvesNeverLieOverEachOther) {
  Open();
  const auto shelf = [&](const char* id, const std::string& name, float away) {
    PutBeforeEyes(RuntimeMadeObject::WithId(id)->node(), {0, 1, away}, 0.3f);
    Give(id, R"({"dropSpot":{"name":")" + name + "\"}}");
  };
  shelf("11", "Far", 2.2f);
  shelf("12", "Near", 1.4f);
  // Gives the first three letters of every plate that has words. Each plate's area on the screen
  // is held against those before it, so by the end every pair has been compared.
  const auto read = [&] {
    stage.Run(0.5);
    std::set<std::string> names;
    std::vector<Rect> plates;
    for (const SpotLabel* plate : Scenes::Active().top().AllBelow<SpotLabel>()) {
      const ::Label* words = plate->node().Below<::Label>(false);
      if (!words) continue;
      names.insert(words->text().substr(0, 3));
      const Rect area = *Quelt::UI::ClearOfCards::AreaOf(plate->node().Child("Plate")->Need<Box>(), *Camera::Main());
      EXPECT_TRUE(std::ranges::none_of(plates, [&](const Rect& other) { return Overlap(area, other); }))
          << words->text();
      plates.push_back(area);
    }
    return names;
  };
  // Both shelves are straight ahead, the far one 0.8 behind the near one. The near plate is sure
  // to stay, while the far one may be gone or moved, as long as read finds no overlap.
  EXPECT_TRUE(read().contains("Nea")) << "what stands behind it gives way";
  QueltDropSpot::Find("12")->node().SetPosition({1.5f, 1, 1.4f});
  EXPECT_EQ(read(), (std::set<std::string>{"Far", "Nea"}));
}

TEST_F(ItemsRoomTest, APlaceSpeaksToWhoCarriesSomethingOrStandsBesideIt) {
  Open();
  Node& thing = RuntimeMadeObject::WithId("12")->node();
  PutBeforeEyes(thing, {0, 1, 6}, 0.3f);
  Give("12", R"({"dropSpot":{"name":"Shelf","goal":2}})");
  // The pointer is put in a corner, so that pointing at the shelf isn't what makes it speak.
  stage.MoveMouse({5, 5});
  // A hidden plate gives 0. A shown one gives 1, and one more if there is a label below it.
  const auto looks = [&] {  // 0: nothing, 1: a sign, 2: words
    stage.Run(1);
    const Node& plate = stage.Find("SpotLabel/Plate");
    return plate.shown() ? 1 + (plate.Below<::Label>(false) != nullptr) : 0;
  };
  // Six metres away with empty hands there is just the sign. Holding something brings the words,
  // and letting go takes them away again.
  EXPECT_EQ(looks(), 1);
  ItemUnit mine;
  mine.type = type;
  ASSERT_TRUE(QueltBag::Hold(mine));
  EXPECT_EQ(looks(), 2);
  thing.SetPosition({0, -6, 6});
  EXPECT_EQ(looks(), 0) << "one doesn't see where it belongs";
  thing.SetPosition({0, 1, 6});
  EXPECT_EQ(looks(), 2);
  QueltBag::Release();
  EXPECT_EQ(looks(), 1);
  // Now it is near, and the words come though nothing is held.
  thing.SetPosition({0, 1, 1.8f});
  EXPECT_EQ(looks(), 2);
}

// A script hides the shelf, or the table that it hangs under.
TEST_F(ItemsRoomTest, NobodyPutsAnythingIntoAHiddenPlace) {
  Open();
  Give("12", R"({"dropSpot":{"name":"Shelf"}})");
  QueltDropSpot& shelf = *QueltDropSpot::Find("12");
  PutBeforeEyes(shelf.node(), {0, 1.2f, 1.2f}, 0.3f);
  RuntimeMadeObject& table = *RuntimeMadeObject::WithId("11");
  // The shelf becomes a child of the table, so hiding the table has to count for the shelf as
  // well.
  shelf.element().SetMyParent(&table.node());
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  // One thing lies on the shelf and another is held. So all that may vanish with the shelf is
  // there at first: the offer, the item, the label and the ghost.
  shelf.PutHand();
  ASSERT_TRUE(Until([&] { return shelf.Count() == 1; }));
  ASSERT_TRUE(QueltBag::Hold({.type = type}));
  // `expected` also serves as a number: one item when the shelf is seen, none when it is hidden.
  const auto seen = [&](bool expected, const char* which) {
    CatchUp();
    stage.Run(0.5);
    EXPECT_EQ(QueltItemInput::Offered() == QueltItemInput::Offer::PutOn, expected) << which;
    EXPECT_EQ(shelf.Items().size(), expected) << which;
    for (const char* look : {"SpotLabel", "SpotGhost"})
      EXPECT_EQ(stage.Has(look) && stage.Find(look).shown(), expected) << look << ", " << which;
  };
  seen(true, "at first");
  // Each is hidden and then shown again, so the second round starts with both visible and tests
  // the table alone.
  for (RuntimeMadeObject* hidden : {&shelf.element(), &table}) {
    hidden->Play("RPC_SetMeshRenderer", false);
    seen(false, hidden->objectApiID.c_str());
    hidden->Play("RPC_SetMeshRenderer", true);
    seen(true, hidden->objectApiID.c_str());
  }
}

TEST_F(ItemsRoomTest, KeysLeaveItemsAloneWhileSomethingCoversTheRoom) {
  Open();
  ASSERT_TRUE(QueltBag::Hold({.type = other}));
  SomebodyWhoWalks(stage, {});
  bool covered = true;
  // Adds a question that is asked anew each time, so changing `covered` is enough to cover and
  // uncover the room. The covered round has to come first, since the other one empties the hand.
  QueltWorldClicks::covered->Add([&] { return covered; });
  for (const bool now : {true, false}) {
    covered = now;
    stage.Press(Key::Q);
    EXPECT_EQ(QueltBag::Hand() != nullptr, covered);
  }
}

TEST_F(ItemsRoomTest, TheBagShowsAgainAfterEditing) {
  Open();
  ASSERT_TRUE(QueltBag::Hold({.type = other}));
  // Outside editing the bag is shown, while editing it isn't. The third round checks that it comes
  // back.
  auto& session = QueltEditPresenter::Ensure().Session();
  for (const bool editing : {false, true, false}) {
    session.SetEditing(editing);
    stage.Run(0.2);
    EXPECT_EQ(stage.Find("ItemBag").shown(), !editing);
  }
}

TEST_F(ItemsRoomTest, AHuntCountsEachTargetUpToItsNumber) {
  Open(R"(,"supply":"endless")");
  Give(
      "11",
      R"({"hunt":{"name":"Hunt","find":[{"tag":"metal","count":2},{"placed":"12"}],"scope":"room","means":"pickup"}})");
  ASSERT_EQ(QueltHunt::Present().size(), 1u);
  QueltHunt& hunt = *QueltHunt::Present()[0];
  // Two of metal and the globe make 3.
  EXPECT_EQ(hunt.Total(), 3);
  for (int i = 0; i < 4; ++i) {
    // Four finds with different names, n0 to n3, all for the target that wants two. The third and
    // fourth must not fill up the place of the globe, so the count stays at 2 of 3.
    Ask(*lena, "hunt.find",
        R"({"hunt":"11","key":"hn.11","find":"tag:metal:n)" + std::to_string(i) + R"(","u":{"t":")" + type + R"("}})");
  }
  EXPECT_EQ(hunt.FoundCount(), 2);
  EXPECT_FALSE(hunt.IsDone()) << "four keys are no keys and a globe";
  // The find names the globe, but the unit comes from "99". The claim has to fit the thing it is
  // made with.
  Ask(*ben, "hunt.find", R"({"hunt":"11","key":"hn.11","find":"12","u":{"t":"nothing","src":"99"}})");
  EXPECT_EQ(hunt.FoundCount(), 2) << "that isn't sought";
}

TEST_F(ItemsRoomTest, AHuntOffersWhatItSeeksUntilItIsFound) {
  Open(R"(,"supply":"endless","take":"asked")");
  // "asked" keeps the key from being taken just like that. The hunt that seeks it opens it up, and
  // closes it again once it has been found.
  EXPECT_FALSE(Key().TakeableNow());
  Give("11", R"({"hunt":{"name":"Hunt","find":[{"placed":"13"}],"means":"click"}})");
  ASSERT_TRUE(Key().TakeableNow());
  EXPECT_TRUE(QueltHunt::ClickFind(Key()));
  CatchUp();
  EXPECT_EQ(QueltHunt::Find("11")->FoundCount(), 1);
  EXPECT_FALSE(Key().TakeableNow());
}

// Everybody hunts alone, and there is only one.
TEST_F(ItemsRoomTest, ASecondClickTakesNothingFromOthersWhoHunt) {
  Open();
  Give("11", R"({"hunt":{"find":[{"placed":"13"}],"means":"click"}})");
  PutBeforeEyes(Key().node(), {0, 1.4f, 0.6f}, 0.25f);
  stage.Run(1);
  const Vector3 pixel = Camera::Main()->ToScreen(Key().node().position());
  stage.MoveMouse({pixel.x, pixel.y});
  stage.Run(0.5);
  // Two clicks in quick succession, as of somebody who double-clicks. The first finds the key. The
  // second comes when the hunt no longer wants it, and mustn't turn into an ordinary taking.
  for (int click = 0; click < 2; ++click) {
    stage.ClickAt({pixel.x, pixel.y});
    stage.Run(0.12);
  }
  CatchUp();
  EXPECT_EQ(QueltHunt::Find("11")->FoundCount(), 1);
  EXPECT_FALSE(QueltBag::Hand());
  EXPECT_TRUE(Key().ShownForMe());
}

TEST_F(ItemsRoomTest, WhatWasFoundIsCheckedUntilPeopleBeginAnew) {
  Open(R"(,"supply":"endless")");
  Give("11", R"({"hunt":{"name":"Hunt","find":[{"placed":"13"}],"means":"click"}})");
  const auto check = [] { return Scenes::Active().Find("HuntCheck"); };
  ASSERT_TRUE(QueltHunt::ClickFind(Key()));
  ASSERT_TRUE(Until([&] { return check() && check()->shown(); }));
  Key().node().SetPosition({30, 0, 2});
  EXPECT_TRUE(Until([&] { return std::abs(check()->position().x - 30) < 1; })) << "it goes where the thing goes";
  // A new session forgets the find, and the check goes with it.
  NewSession::For(*Net::Me());
  EXPECT_TRUE(Until([&] { return QueltHunt::Find("11")->FoundCount() == 0 && !check(); }));
  // There is no CatchUp between the find and the new session, so the find is still under way when
  // it is to be forgotten. It must not turn up afterwards.
  ASSERT_TRUE(QueltHunt::ClickFind(Key()));
  NewSession::For(*Net::Me());
  CatchUp();
  EXPECT_EQ(QueltHunt::Find("11")->FoundCount(), 0) << "the room hadn't heard of it yet";
}

TEST_F(ItemsRoomTest, WhatIsSaidToLieInASpotHasToLieThere) {
  Open(R"(,"supply":"endless")");
  Give("11", R"({"hunt":{"name":"Hunt","find":[{"placed":"13"}],"scope":"room","means":"drop"}})");
  Give("12", R"({"dropSpot":{"name":"Till"}})");  // there is no other that its makers could choose
  // The same claim is sent three times: before the key lies in the spot, by Ben after Lena has put
  // it there, and by Lena herself. Only the last is true. The supply is endless, so she can put a
  // key without having taken it first.
  const std::string find = R"({"hunt":"11","key":"hn.11","find":"13","u":)" + Unit() + "}";
  Ask(*lena, "hunt.find", find);
  EXPECT_EQ(QueltHunt::Find("11")->FoundCount(), 0);
  Ask(*lena, "spot.put", R"({"spot":"12","entry":{"id":"e1","u":)" + Unit() + "}}");
  Ask(*ben, "hunt.find", find);
  EXPECT_EQ(QueltHunt::Find("11")->FoundCount(), 0) << "lena put it there";
  Ask(*lena, "hunt.find", find);
  EXPECT_EQ(QueltHunt::Find("11")->FoundCount(), 1);
}

// The same script meets whoever comes later.
TEST_F(ItemsRoomTest, WhatAllGetWhenSomebodyComesIsntKeptForTheNext) {
  Open();
  const UnifiedBlock gift = Block("items_give", {{"n", 1}, {"item", other}, {"audience", "All users connected"}});
  const auto kept = [] { return !Net::RoomInfoStartingWith("told.").empty(); };
  TestPage page;
  page.Run({Script("events_player_joins_leaves", {{"action", "joins"}}, {gift})});
  (*RoomPlayerEvents::Arrived)(Net::Me()->actor, "");
  ASSERT_TRUE(Until([&] { return QueltBag::Count(other) == 1; }));
  CatchUp();
  // Entries under "told." are kept for those who come later. An arrival starts its script again
  // for the next person, so a kept gift would reach them twice. A script at the start runs once,
  // and there the entry is needed.
  EXPECT_FALSE(kept());
  page.Run({AtStart({gift})});
  EXPECT_TRUE(Until([&] { return QueltBag::Count(other) == 2 && kept(); }));
}

TEST_F(ItemsRoomTest, ADroppedLineLeavesPeopleWhatTheyCarry) {
  Open();
  QueltItemRoom::Take(Key(), false);
  ASSERT_TRUE(Until([] { return QueltBag::Hand(); }));
  QueltBag::Add({.type = other});
  bool back = false;
  // True only when this device is in a room again and has come back to its old one. While the line
  // is down it is false.
  Net::InRoomChanged->Listen(Action<bool>([&](bool in) { back = in && *Net::Rejoined; }));
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([&] { return back; }, 30));
  CatchUp();
  ASSERT_TRUE(QueltBag::Hand());
  EXPECT_EQ(QueltBag::Count(other), 1);
  // Compared with the number that one has now, after the return, since that is what the others
  // see.
  EXPECT_EQ(Holder(), std::to_string(Net::Me()->actor));
  EXPECT_FALSE(Key().ShownForMe());
}

TEST_F(ItemsRoomTest, WhatTheRoomSaysIsWhoseItIs) {
  Open();
  // A taken thing is neither seen nor in the way, and its makers' settings stay as they are.
  const std::string before = Key().element().CurrentProps();
  QueltItemRoom::Take(Key(), false);
  ASSERT_TRUE(Until([] { return QueltBag::Hand(); }));
  CatchUp();
  EXPECT_EQ(Holder(), std::to_string(Net::Me()->actor));
  EXPECT_EQ(Presence::Of(Key().node()), Presence::Away);
  EXPECT_EQ(Key().element().CurrentProps(), before);
  EXPECT_TRUE(Net::RoomInfoStartingWith(ItemOnWay::Key).empty()) << "it has arrived";
  // A learner's program writes that the key is his.
  ben->client->post.Set(0, {{"it.13", Number(*ben)}});
  CatchUp();
  EXPECT_EQ(Holder(), std::to_string(Net::Me()->actor));
  // What stops being an item is an ordinary thing again.
  Give("13", "{}");
  EXPECT_EQ(Presence::Of(RuntimeMadeObject::WithId("13")->node()), Presence::Here);
}

TEST_F(ItemsRoomTest, WhoDecidesDoesNotAnswerWithTheirOwnEyes) {
  Open();
  ElementCalls& looks = *Key().node().Get<ElementCalls>();
  // This hides the key on this device alone. Whether Lena may have it can't depend on that, even
  // though this device decides.
  looks.ShowHere(false);
  Take(*lena);
  EXPECT_EQ(Holder(), Number(*lena)) << "a script hides it for us alone";
  Ask(*lena, "item.back", Unit());
  // Now the other way round: the key is hidden for all, and then shown on this device alone. Ben
  // can't see it, so his wish is refused.
  Key().element().Play("RPC_SetMeshRenderer", false);
  CatchUp();
  looks.ShowHere(true);
  Take(*ben);
  EXPECT_EQ(Holder(), "") << "and shows it to us alone";
}

// Her program asks for a key that nobody has found yet.
TEST_F(ItemsRoomTest, AScriptThatHidesWallsGivesNoHiddenItemAway) {
  Open(R"(,"hidden":true)");
  const std::string& key = Key().element().objectApiID;
  // A hidden item counts as hidden for the blocks that ask, too.
  EXPECT_TRUE(BoolReporters::Find("reporter_is_hidden")(nullptr, key, nullptr));
  EXPECT_FALSE(BoolReporters::Find("reporter_is_visible")(nullptr, key, nullptr));
  // Keeps a page whose script uses the block on "12", under the block's name, so that the two
  // calls make two pages.
  const auto addPage = [](const char* block) {
    UnifiedPageDocument page;
    page.PageId = page.PageName = block;
    page.Roots = {AtStart({Block(block, {{"target", "12"}})})};
    ProjectRepository::Instance().UpsertPage(std::move(page));
  };
  addPage("appearance_set_visibility");
  // A script that changes how walls look is no reason to believe that Lena sees the key, so it
  // stays refused.
  Take(*lena);
  EXPECT_EQ(Holder(), "");
  // This block can show items to some people and not to others, and this device can't know what
  // Lena's shows. So she is believed, and gets the key.
  addPage("items_visibility");
  Take(*lena);
  EXPECT_EQ(Holder(), Number(*lena)) << "a script may have shown it to her";
}

TEST_F(ItemsRoomTest, ScriptsGiveTakeAndHearOfIt) {
  Open();
  Give("12", R"({"dropSpot":{"name":"Till","accepts":{"tags":["metal"]},"contents":"personal"}})");
  TestPage page;
  const Variable &taken = page.Add("taken", VariableType::Int), &wrong = page.Add("wrong", VariableType::Int),
                 &right = page.Add("right", VariableType::Int), &fruits = page.Add("fruits");
  const auto count = [](const char* variable) {
    return Block("variables_change_variable", {{"variable", variable}, {"amount", 1}});
  };
  const char* me = "User who triggered event";
  const auto hearPut = [&](const char* which, const char* variable) {
    return Script("trigger_item_put", {{"item", ""}, {"spot", "12"}, {"which", which}}, {count(variable)});
  };
  // Taking the key gives 2.5 apples, which makes 2, and `fruits` notes that number. Then -3 are
  // taken away, which counts as 1, so one apple is left. The second script listens for apples, but
  // being given something isn't taking it, so `taken` stays at 1.
  page.Run(
      {Script("trigger_item_taken", {{"item", "tag:Metal"}},
              {count("taken"), Block("items_give", {{"n", 2.5}, {"item", other}, {"audience", me}}),
               Block("variables_change_variable",
                     {{"variable", "fruits"}, {"amount", Block("reporter_item_count", {{"target", "tag:fruit"}})}}),
               Block("items_take", {{"n", -3}, {"item", "tag:fruit"}, {"audience", me}})}),
       Script("trigger_item_taken", {{"item", other}}, {count("taken")}), hearPut("Wrong", "wrong"),
       hearPut("right", "right")});
  QueltItemRoom::Take(Key(), false);
  ASSERT_TRUE(Until([&] { return taken.Int() > 0; }));
  CatchUp();
  EXPECT_EQ(taken.Int(), 1);
  EXPECT_EQ(fruits.Float(), 2);
  EXPECT_EQ(QueltBag::Count(other), 1) << "at least one is taken";
  QueltDropSpot& till = *QueltDropSpot::Find("12");
  ASSERT_TRUE(QueltBag::Hand());
  till.PutHand();
  CatchUp();
  // The key is of metal and so is right for this spot. Of the two scripts that hear of things put
  // there, just the one for right ones may count, however "right" is written.
  EXPECT_EQ(right.Int(), 1);
  EXPECT_EQ(wrong.Int(), 0);
}

TEST_F(ItemsRoomTest, WhatIsWrittenOnItIsReadInTheHand) {
  Open();
  Key().node().AddChild("Shape").Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Box());
    made.SetMaterial(Material::Of("Standard/Lit"));
  });
  ElementText::Build(Key().node()).SetText("Cellar");
  // The shape and the words were added after the kind's look may already have been made, so it has
  // to be made again.
  ItemVisuals::LookAgain(type);
  Take(*lena);
  // Lena's program says just which kind she holds. The look in her hand is built here from that.
  lena->client->SetProperties(lena->client->me(), {{"hold", type}});
  CatchUp();
  const Node* held = ItemLooks::HeldBy(lena->client->me().actor);
  ASSERT_TRUE(held);
  // The words of all labels are joined, hidden ones too, so a second copy of the text or a stray
  // label would show up as well.
  std::string words;
  for (const ::Label* label : held->AllBelow<::Label>(false)) words += label->text();
  EXPECT_EQ(words, "Cellar");
}

}  // namespace
