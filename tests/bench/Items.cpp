#include <algorithm>
#include <cstdio>

#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Mila furnishes a room with items of so many kinds.
struct Shop {
  Visitor mila;
  std::vector<RuntimeMadeObject*> things;
  bool Open(int items, int kinds, const std::function<Json(int)>& blocks = {}) {
    if (!mila.EnterStudio() || !mila.Appear()) return false;
    for (int i = 0; i < items; ++i) {
      auto record = std::make_shared<TPDocument>();
      record->randomNumber = IQueltRecord::NewRandomNumber();
      record->Titre = "Thing";
      record->Type = "IMG";
      record->Added = "1";
      record->PositionX = std::to_string(i % 25 * 0.4 - 5);
      record->PositionZ = std::to_string(i / 25 * 0.4 - 4);
      Json block = blocks ? blocks(i) : Json();
      if (block.is_null()) block = {{"item", {{"type", "item_" + std::to_string(i % kinds)}}}};
      record->properties = WriteJson(block);
      SceneMaker::Instance->PlaceNew(record).Forget();
    }
    return mila.Until([&] { return QueltItem::Present().size() + 25 >= static_cast<size_t>(items); }, 120);
  }
};

}  // namespace

// 500 items, 100 of them on the floor, 20 drop spots and 5 hunts; nobody does anything.
MEASURE("items.frame", "ms") {
  Shop shop;
  const auto blocks = [](int i) -> Json {
    if (i < 20) return {{"dropSpot", {{"name", "Spot"}, {"goal", 3}}}};
    if (i < 25) return {{"hunt", {{"name", "Hunt"}, {"find", Json::array({{{"tag", "star"}, {"count", 3}}})}}}};
    return {};
  };
  if (!shop.Open(525, 50, blocks)) return 1e9;
  for (int i = 0; i < 100; ++i) {
    const QueltItem& item = *QueltItem::Present()[static_cast<size_t>(i)];
    ItemDecision().ToFloor(item.Unit(), {static_cast<float>(i % 10), 0, 3});
  }
  if (!shop.mila.Until([] { return QueltItemRoom::Lying().size() == 100; })) return 1e9;
  shop.mila.Until([] { return false; }, 3.5);
  Component& room = *Scenes::Kept().Find("QueltItemRoom")->Get<QueltItemRoom>();
  const auto frame = [&] {
    for (int i = 0; i < 100; ++i) {
      room.OnFrame();
      QueltHunt::LookAfterAll();
    }
  };
  frame();
  const size_t allocations = Allocations();
  const double seconds = Quickest(20, frame);
  if (Allocations() != allocations) std::fprintf(stderr, "%zu allocations\n", Allocations() - allocations);
  return Allocations() == allocations ? seconds * 10 : 1e9;
}

// Somebody who joins late sees 300 items of 50 kinds in hands, on the floor and in drop spots.
MEASURE("items.looks", "ms") {
  Shop shop;
  if (!shop.Open(50, 50)) return 1e9;
  return 1000 * Quickest(10, [] {
           Node& all = Scenes::Active().Add("Looks");
           for (int i = 0; i < 50; ++i) ItemVisuals::LookAgain("item_" + std::to_string(i));
           for (int i = 0; i < 300; ++i) ItemVisuals::Make("item_" + std::to_string(i % 50), 0.5f, &all);
           DestroyNow(all);
         });
}

// 20 people grab one thing at once: until all know whose it is, 99 of 100 times.
MEASURE("items.take", "ms") {
  Shop shop;
  if (!shop.Open(1, 1)) return 1e9;
  Learners learners(shop.mila);
  if (!learners.Come(19)) return 1e9;
  const std::string id = QueltItem::Present()[0]->Id(), key = "it." + id;
  std::vector<double> took;
  for (int run = 0; run < 100; ++run) {
    Net::SetRoomInfo(key, nullptr);
    const auto holder = [&](const Own<Guest>& guest) {
      return guest->client->room()->properties.Get<std::string>(key);
    };
    if (!learners.Until([&] { return std::ranges::none_of(learners.guests, holder); })) return 1e9;
    const double start = NetLoop::Now();
    for (auto& guest : learners.guests)
      guest->client->post.Raise(70, RoomList{ItemDesk::AskTake, R"({"id":")" + id + R"("})"}, Protocol::To::Master);
    if (!learners.Until([&] { return std::ranges::all_of(learners.guests, holder); })) return 1e9;
    took.push_back((NetLoop::Now() - start) * 1000);
  }
  std::ranges::sort(took);
  return took[98];
}
