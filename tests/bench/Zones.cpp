#include "app/Start.h"
#include "app/activity/gates/QueltGate.h"
#include "app/activity/seats/QueltSeat.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Scene.h"
#include "tests/bench/Class.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;

// The deciding device looks through 200 zones for 1,000 things.
MEASURE("zones.step", "ms") {
  Stage stage{StartQuelt};
  for (int i = 0; i < 1000; ++i) {
    RuntimeMadeObject& thing = PutThing(stage, InRows(i, 32, 1));
    thing.node().Add<Collider>([](Collider& box) { box.SetBox({}, One * 0.5f); });
  }
  for (int i = 0; i < 200; ++i) PutThing(stage, InRows(i, 14, 2.3f), {{"zone", {{"notices", {"objects", "players"}}}}});
  stage.Run(0.5);
  QueltZonePresence* presence = Scenes::Find("QueltZonePresence")->Get<QueltZonePresence>();
  presence->LookForThings();
  if (QueltZonePresence::ObjectsIn(QueltZone::Present()[0]).empty()) return 1e9;
  return Quickest(50, [&] { presence->LookForThings(); }) * 1000;
}

// A calm frame with 100 gates, 200 zones and 50 seats: what all of them cost together.
MEASURE("gates.frame", "ms") {
  Stage stage{StartQuelt};
  stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {400, 1, 400}); });
  SomebodyWhoWalks(stage, {-20, 0, -20});
  return CalmFrame(stage, [&] {
    for (int i = 0; i < 100; ++i) PutThing(stage, InRows(i, 10, 5), {{"gate", {{"kind", "barrier"}}}});
    for (int i = 0; i < 200; ++i) PutThing(stage, InRows(i, 14, 4), {{"zone", Json::object()}});
    for (int i = 0; i < 50; ++i)
      PutThing(stage, InRows(i, 7, 6), {{"seat", {{"places", {Json::object(), Json::object()}}}}});
  });
}

// One of 20 people opens a door, until it is open for everybody.
MEASURE("gates.open", "ms") {
  Class here;
  if (!here.Come()) return 1e9;
  return here.Slowest([&](int run) { here.guests.all[0]->client->SetRoomProperties({{"gt.12", std::to_string(run)}}); },
                      [](Guest& guest, int run) {
                        const std::string* now = guest.client->room()->properties.Get<std::string>("gt.12");
                        return now && *now == std::to_string(run);
                      });
}

// 20 people want one place at once, until everybody knows who was first.
MEASURE("seats.claim", "ms") {
  Class here;
  if (!here.Come()) return 1e9;
  return here.Slowest(
      [&](int run) {
        for (auto& guest : here.guests.all)
          guest->client->SetProperties(guest->client->me(), {{"seat", "12:" + std::to_string(run)}});
      },
      [](Guest& guest, int run) {
        return std::ranges::all_of(guest.client->room()->players, [&](const auto& player) {
          const std::string* now = player.second->properties.template Get<std::string>("seat");
          return now && *now == "12:" + std::to_string(run);
        });
      });
}
