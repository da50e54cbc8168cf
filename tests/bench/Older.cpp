/*
 * Measures events in which a trigger on a thing hides a thing: what 500 stored ones add to opening
 * a scene, how long one takes to reach a room of twenty, and what 500 waiting ones cost in a calm
 * frame. The first saves its events as JSON through the backend and compares openings with and
 * without them. The other two build theirs with Hiding, pass them to Create and then call Start
 * with the id that comes back. A step that fails gives 1e9.
 */
#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/network/hub/HubRoom.h"
#include "app/older/events/LegacyEvents.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "engine/physics/Collider.h"
#include "rooms/net/NetLoop.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;

namespace {

// The same thing is the trigger and the target. A caller that needs them apart changes mainObject
// afterwards, as older.run does.
QueltEventTrigger Hiding(const std::string& thing, const char* trigger) {
  QueltEventTrigger event{.eventName = "Event", .description = "Hides it", .trigger = trigger, .mainObject = thing};
  event.targetObjects = {{true, "HideObject", thing}};
  event.isStarted = true;
  return event;
}

// How long it takes from the choice until people see the room, in milliseconds.
double Opening(OwnSpace& space, const Json& events) {
  // The events are saved before the clock starts, an empty array too, so that the opening without
  // events doesn't meet those of the run before.
  const Json request{{"sceneId", space.scene["Id"]}, {"events", events}};
  auto saving = QueltCreatorApi::Post<Json>("/unityevents/save", request);
  if (!space.Until([&] { return saving.Done(); }) || !saving.Result()) return 1e9;
  const double begun = NetLoop::Now();
  // Both sides being equal means a wrong opening: with events they must be enabled, without them
  // they must not be. Such a time would spoil the comparison.
  if (!space.Enter() || LegacyEvents::Enabled() == events.empty()) return 1e9;
  const double took = (NetLoop::Now() - begun) * 1000;
  // Left and forgotten, so that the next call has to open the room anew.
  space.GoHome();
  space.ForgetRooms();
  return took;
}

}  // namespace

// What 500 stored events add to opening a scene.
MEASURE("older.open", "ms") {
  OwnSpace space(OwnSpace::Texts(50));
  Json events = Json::array();
  // The events are spread over the 50 texts, ten on each: event 57 hangs on 10000007. All of them
  // hide 10000001.
  for (int i = 0; i < 500; ++i) {
    events.push_back({{"id", "event " + std::to_string(i)},
                      {"eventName", "Event"},
                      {"trigger", "ClickObject"},
                      {"mainObjectId", std::to_string(10000000 + i % 50)},
                      {"isEvent", {true}},
                      {"isStarted", true},
                      {"targetObjects", Json::array({{{"targetEvent", "HideObject"}, {"targetId", "10000001"}}})}});
  }
  double without = 1e9, with = 1e9;
  Opening(space, events);  // the first time, much else is new
  // The two kinds take turns, so a machine that slows down for a while touches both. The quickest
  // of six counts for each.
  for (int run = 0; run < 6; ++run) {
    without = std::min(without, Opening(space, Json::array()));
    with = std::min(with, Opening(space, events));
  }
  return with - without;
}

// One of 20 people clicks, until the thing is gone for all.
MEASURE("older.run", "ms") {
  Visitor jonas("jonas");
  jonas.Row(jonas.FindScene("The old reception")).startOnlineDirectly();
  if (!jonas.Arrive()) return 1e9;
  Learners learners(jonas);
  if (!learners.Come(19) || !jonas.Until([] { return LegacyEvents::Ready(); })) return 1e9;
  const RuntimeMadeObject& thing = *(*RuntimeMadeObject::All)[0];
  QueltEventTrigger event = Hiding(thing.objectApiID, "ClickObject");
  event.mainObject = (*RuntimeMadeObject::All)[1]->objectApiID;  // nobody clicks what is gone
  const std::string id = QueltTriggerEventManager::Create(event);
  QueltTriggerEventManager::Start(id);
  const int32_t view = thing.node().Get<NetView>()->id();
  int heard = 0;
  for (auto& guest : learners.guests) {
    // Counts for all guests together: a call adds one if its entry under key 0 is the view of the
    // thing to be hidden. A table without that key adds nothing.
    guest->client->filter = [&](const RoomEvent& event) {
      const RoomTable* of = event.code == RoomEvent::CallCode ? event.content.As<RoomTable>() : nullptr;
      const RoomValue* which = of ? of->Find(RoomKey(uint8_t{0})) : nullptr;
      heard += which && *which == RoomValue(view);
      return true;
    };
  }
  std::vector<double> took;
  for (int run = 0; run < 100; ++run) {
    heard = 0;
    const double start = NetLoop::Now();
    learners.guests.all[0]->client->post.Raise(HubRoom::RequestCode, RoomList{OlderRoom::AskFire, id},
                                               Protocol::To::Master);
    // One for each of the 19 guests, the one who asked included. What jonas himself sees isn't
    // counted.
    if (!learners.Until([&] { return heard >= 19; }, 10)) return 1e9;
    took.push_back((NetLoop::Now() - start) * 1000);
  }
  std::ranges::sort(took);
  // Of 100 sorted times only one lies behind index 98.
  return took[98];
}

// A calm frame with 500 events that could begin.
MEASURE("older.frame", "ms") {
  Stage stage{StartQuelt};
  // One high and centred at -0.5, so the top of the floor is at height 0.
  stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {400, 1, 400}); });
  SomebodyWhoWalks(stage, {-20, 0, -20});
  std::vector<std::string> things;
  for (int i = 0; i < 500; ++i) {
    RuntimeMadeObject& thing = PutThing(stage, InRows(i, 25, 2));
    thing.node().Add<Collider>([](Collider& box) { box.SetBox({}, One * 0.5f); });
    things.push_back(thing.objectApiID);
  }
  // The things stand before this call and the events are made inside it, so that CalmFrame has the
  // moment at which they are added in its own hands.
  const double took = CalmFrame(stage, [&] {
    constexpr const char* Triggers[]{"ClickObject", "EnterCollideWithPlayer", "ExitColliderWithPlayer"};
    QueltCreatorNet::SetRoomInfo({{OlderRoom::ReadKey, "1"}});
    // The triggers take turns by i % 3, which makes 167 clicks, 167 enters and 166 exits.
    for (size_t i = 0; i < things.size(); ++i)
      QueltTriggerEventManager::Start(QueltTriggerEventManager::Create(Hiding(things[i], Triggers[i % 3])));
  });
  // Thing 0 has a click trigger and must listen for clicks by now. If it doesn't, the events
  // didn't take hold and the time would mean nothing.
  const auto* listens = RuntimeMadeObject::WithId(things[0])->node().Get<WorldPointerListener>();
  return listens && listens->HasClick() ? took : 1e9;
}
