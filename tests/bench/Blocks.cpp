#include "tests/support/app/Blocks.h"

#include "app/Start.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/Guest.h"

namespace {
UnifiedBlock Change(const std::string& variable, Json amount) {
  return Block("variables_change_variable", {{"variable", variable}, {"amount", std::move(amount)}});
}
UnifiedBlock Below(const std::string& variable, Json limit) {
  return Block("operators_smaller_than", {{"left", VariableBlock(variable)}, {"right", std::move(limit)}});
}
}  // namespace

// Control, arithmetic and variables: one pass over a script of 10,000 blocks in each frame.
MEASURE("blocks.rate", "M/s") {
  Stage stage(StartQuelt);
  TestPage page;
  page.Add("score");
  page.Add("best");
  Blocks body;
  for (int i = 0; i < 2000; ++i) {  // five blocks each: if, the comparison, two changes, and the sum in the second
    body.push_back(Block("control_if", {{"condition", Below("score", 1e9)}}, {{Change("score", 1)}}));
    body.push_back(Block(
        "variables_set_variable",
        {{"variable", "best"}, {"value", Block("operators_sum", {{"left", VariableBlock("score")}, {"right", 5}})}}));
  }
  page.Run({AtStart({Block("control_forever", {}, {body})})});
  constexpr int Passes = 100;
  return 10000 * Passes / 1e6 / Quickest(50, [&] {
           for (int i = 0; i < Passes; ++i) {
             Clock::Advance(0.001);
             ScriptEngine::Frame();
           }
         });
}

// What 1,000 endless loops cost a frame, each with a comparison and a change.
MEASURE("blocks.loops", "ms") {
  Stage stage(StartQuelt);
  TestPage page;
  Blocks roots;
  for (int i = 0; i < 1000; ++i) {
    std::string key = "count " + std::to_string(i);
    page.Add(key);
    roots.push_back(AtStart(
        {Block("control_forever", {}, {{Block("control_if", {{"condition", Below(key, 1e9)}}, {{Change(key, 1)}})}})}));
  }
  page.Run(std::move(roots));
  return 1000 * Quickest(500, [&] {
           Clock::Advance(0.001);
           ScriptEngine::Frame();
         });
}

// What 1,000 triggers that wait for the player's touch cost a frame, among 20 people.
MEASURE("triggers.many", "ms") {
  Stage stage(StartQuelt);
  TestPage page;
  Blocks roots;
  for (int i = 0; i < 1000; ++i) {
    std::string name = "Thing " + std::to_string(i);
    Node& thing = stage.Add(name);
    thing.Add<ObjectSelectorItem>();
    thing.AddChild("Model").AddChild("Part").Add<Collider>([](Collider& box) { box.SetBox({}, One); });
    thing.SetPosition({static_cast<float>(i % 32) * 1.5f, 0, static_cast<float>(i / 32) * 1.5f});
    roots.push_back(Script("trigger_collision_on_player_collision", {{"target", name}, {"action", "Starts touching"}},
                           {Change("touched", 1)}));
  }
  page.Add("touched");
  for (int i = 0; i < 20; ++i) {
    Node& player = stage.Add("Player");
    player.Add<PlayerNetworkSetup>([&](PlayerNetworkSetup& setup) { setup.mine = i == 0; });
    player.SetPosition({static_cast<float>(i) * 2 + 0.7f, 0, 3});
  }
  page.Run(std::move(roots));
  stage.Run(1);
  constexpr int Frames = 60;
  return 1000 / static_cast<double>(Frames) * Quickest(5, [&] {
           for (int i = 0; i < Frames; ++i) {
             Clock::Advance(1.0 / 60);
             (*FrameMethods::UpdateEvent)();
           }
         });
}

// From a click on the globe of the studio until somebody else in the room sees it turn.
MEASURE("blocks.step", "ms") {
  Visitor mila;
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  Node* globe = nullptr;
  auto ready = [&] {
    globe = ObjectSelectorRegistry::GetObject("Globe");
    return PageExecutionRegistry::IsRunning("globe") && globe && globe->Get<WorldPointerListener>();
  };
  if (!mila.Arrive() || !mila.Until(ready)) return 1e9;
  Guests guests;
  ServiceProcess& service = Visitor::Service();
  guests.web.Trust(service.address(), service.Certificate());
  Guest& jonas = guests.Add("jonas");
  jonas.Connect(service.RoomAddress(), service.Ticket(guests.web, "watcher"));
  if (!guests.Until([&] { return jonas.client->ready(); })) return 1e9;
  jonas.client->JoinByName(Multiplayer::Client().room()->name);
  if (!guests.Until([&] { return jonas.In(); })) return 1e9;
  auto view = Make<RoomView>(*jonas.client);
  view->SetId(globe->Get<NetView>()->id());
  double seen = 0;
  view->Reading.Listen([&](StreamReader&, const SentBy&) {
    if (seen == 0) seen = NetLoop::Now();
  });
  auto watch = [&] {
    jonas.Pump();
    guests.web.Pump();
    return seen > 0;
  };
  // Until the globe stands still and nothing said of it is left to hear.
  auto calm = [&] {
    double until = Clock::Time() + 2;
    mila.Until([&] {
      watch();
      return Clock::Time() > until;
    });
  };
  calm();
  std::vector<double> times;
  for (int click = 0; click < 3; ++click) {
    seen = 0;
    double start = NetLoop::Now();
    globe->Get<WorldPointerListener>()->UseFromPrompt();
    if (!mila.Until(watch, 5)) return 1e9;
    times.push_back(seen - start);
    calm();
  }
  std::ranges::sort(times);
  return times[1] * 1000;
}

// From the start of a script that makes 50 copies of the globe until all 20 people in the room have them.
MEASURE("copies.room", "s") {
  Visitor mila;
  if (!mila.EnterStudio()) return 1e9;
  auto globe = [] { return ObjectSelectorRegistry::GetObject("Globe"); };
  if (!mila.Until([&] { return globe() && PageManager::Instance && !PageManager::Instance->Pages().empty(); }))
    return 1e9;
  Guests guests;
  ServiceProcess& service = Visitor::Service();
  guests.web.Trust(service.address(), service.Certificate());
  for (int i = 0; i < 19; ++i) {
    Guest& guest = guests.Add("watcher " + std::to_string(i));
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "watcher" + std::to_string(i)));
    if (!guests.Until([&] { return guest.client->ready(); })) return 1e9;
    guest.client->JoinByName(Multiplayer::Client().room()->name);
  }
  auto pump = [&] {
    for (const Own<Guest>& guest : guests) guest->Pump();
    guests.web.Pump();
  };
  auto in = [&] { return std::ranges::all_of(guests, [](const Own<Guest>& guest) { return guest->In(); }); };
  if (!guests.Until(in)) return 1e9;
  for (const Own<Guest>& guest : guests) guest->heard.clear();
  PageData& page = PageManager::Instance->CreatePageWithoutBroadcast("Copies");
  UnifiedPageDocument document = *PageManager::Instance->Document(page.Id);
  document.Roots = {
      AtStart({Block("control_repeat", {{"count", 50}}, {{Block("control_create_clone", {{"target", "Globe"}})}})})};
  PageManager::Instance->Take(document);
  const double start = NetLoop::Now();
  PageManager::Instance->ExecutePageWithoutBroadcast(page);
  auto all = [&] {
    pump();
    return std::ranges::all_of(guests, [](const Own<Guest>& guest) {
      return std::ranges::count(guest->heard, BundleSpawner::ManualInstantiationCodePhoton, &RoomEvent::code) >= 50;
    });
  };
  return mila.Until(all, 20) ? NetLoop::Now() - start : 1e9;
}

namespace {

// People with programs of their own in one room.
struct ScriptRoom {
  static constexpr int Scene = 42;
  ServiceProcess service;
  std::vector<std::unique_ptr<OtherDevice>> devices;
  ScriptRoom() { PlainWorld::AddPlaces(service); }
  OtherDevice& Add() {
    std::string name = "person" + std::to_string(devices.size());
    return *devices.emplace_back(std::make_unique<OtherDevice>(service, name, std::to_string(Scene)));
  }
  // The first decides; the others come together.
  void Fill(int people) {
    for (int i = 0; i < people; ++i) Add();
    devices[0]->Ask("enter");
    for (size_t i = 1; i < devices.size(); ++i) devices[i]->Tell("enter");
    for (size_t i = 1; i < devices.size(); ++i) devices[i]->Answer();
  }
};

// Counts all of its variables, ten times a second.
UnifiedPageDocument Counting(const std::string& name, int variables) {
  UnifiedPageDocument page;
  page.PageId = page.PageName = name;
  page.Version = 2;
  Blocks pass{Block("control_wait_seconds", {{"seconds", 0.1}})};
  for (int i = 0; i < variables; ++i) {
    std::string key = name + " " + std::to_string(i);
    page.Variables.push_back({key, "int", "0"});
    pass.push_back(Change(key, 1));
  }
  page.Roots = {AtStart({Block("control_forever", {}, {std::move(pass)})})};
  return page;
}

}  // namespace

// Somebody presses Run on a page that was just saved: until the last of 20 devices runs it. Each may read it once.
MEASURE("blocks.start", "s") {
  ScriptRoom room;
  UnifiedPageDocument page = Counting("page", 20);
  page.AutoStart = false;
  PlainWorld::KeepPage(room.service, ScriptRoom::Scene, page);
  room.Fill(20);
  page.Version = 3;
  PlainWorld::KeepPage(room.service, ScriptRoom::Scene, page);
  room.devices[0]->Ask("fetch page");
  double pressed = NetLoop::Now(), last = 0;
  room.devices[0]->Ask("run page");
  usleep(2000000);
  int reads = 0;
  for (auto& device : room.devices) {
    double started = std::stod(device->Ask("started page"));
    if (started < pressed) return 1e9;
    last = std::max(last, started);
    reads += std::stoi(device->Ask("reads"));
  }
  return reads > 20 ? 1e9 : last - pressed;
}

// Somebody comes into a room where 10 pages run with 200 variables: from the world to being in step.
MEASURE("join.running", "s") {
  ScriptRoom room;
  for (int i = 0; i < 10; ++i) {
    PlainWorld::KeepPage(room.service, ScriptRoom::Scene, Counting("page " + std::to_string(i), 20));
  }
  room.Add().Ask("enter");
  double longest = 0;
  for (int i = 0; i < 3; ++i) {
    OtherDevice& newcomer = room.Add();
    longest = std::max(longest, std::stod(newcomer.Ask("enter")));
    if (newcomer.Ask("running") != "10" || newcomer.Ask("value page 9 19") == "0") return 1e9;
  }
  return longest;
}

// ---- what happens once for the room: a task is closed, and a gate opens

namespace {

UnifiedPageDocument TaskAndGate() {
  UnifiedPageDocument page;
  page.PageId = page.PageName = "page";
  page.Version = 2;
  page.Variables = {{"done", "int", "0"}, {"open", "int", "0"}};
  const UnifiedBlock done = Block("operators_greater_than", {{"left", VariableBlock("done")}, {"right", 0}});
  page.Roots = {Script("events_when_condition", {{"condition", done}}, {Change("open", 1)})};
  return page;
}

// Each answers once a frame: all are asked together, or their frames would add up.
void WaitFor(std::vector<OtherDevice*> devices, const std::string& value) {
  while (!devices.empty()) {
    for (OtherDevice* device : devices) device->Tell("value open");
    std::erase_if(devices, [&](OtherDevice* device) { return device->Answer() == value; });
  }
}

}  // namespace

// One of 20 people closes it, until it is open for the last of them.
MEASURE("flow.once", "ms", Alone) {
  ScriptRoom room;
  PlainWorld::KeepPage(room.service, ScriptRoom::Scene, TaskAndGate());
  room.Fill(20);
  usleep(1000000);
  std::vector<OtherDevice*> all;
  for (auto& device : room.devices) all.push_back(device.get());
  const double closed = NetLoop::Now();
  room.devices[7]->Ask("add done");
  WaitFor(all, "1");
  return (NetLoop::Now() - closed) * 1000;
}

// The deciding device is killed as it is closed: until the next one has run the script. The longest of five times.
MEASURE("flow.takeover", "ms", Alone) {
  double longest = 0;
  for (int i = 0; i < 5; ++i) {
    ScriptRoom room;
    PlainWorld::KeepPage(room.service, ScriptRoom::Scene, TaskAndGate());
    room.Fill(3);
    usleep(500000);
    room.devices[0]->Freeze(true);
    room.devices[1]->Ask("add done");
    usleep(100000);
    const double killed = NetLoop::Now();
    room.devices[0]->Kill();
    WaitFor({room.devices[1].get()}, "1");
    longest = std::max(longest, NetLoop::Now() - killed);
    usleep(200000);
    if (room.devices[2]->Ask("value open") != "1") return 1e9;  // it ran twice
  }
  return longest * 1000;
}

// A calm frame with 500 triggers that listen or watch.
MEASURE("flow.frame", "ms") {
  Stage stage(StartQuelt);
  TestPage page;
  Blocks roots;
  for (int i = 0; i < 125; ++i) {
    const std::string key = "count " + std::to_string(i);
    page.Add(key);
    roots.push_back(Script("events_when_condition", {{"condition", Below(key, -1)}}, {Change(key, 1)}));
    roots.push_back(Script("events_when_condition",
                           {{"condition", Block("reporter_i_have_role", {{"target", "cook"}})}}, {Change(key, 1)}));
    roots.push_back(Script("trigger_player_gets_role", {{"role", "cook"}}, {Change(key, 1)}));
    roots.push_back(Script("trigger_everyone_has_role", {}, {Change(key, 1)}));
  }
  page.Run(std::move(roots));
  const auto frame = [] {
    (*FrameMethods::UpdateEvent)();
    ScriptEngine::Frame();
  };
  frame();
  const size_t before = Allocations();
  const double seconds = Quickest(200, frame);
  if (Allocations() != before) {
    std::fprintf(stderr, "%zu allocations\n", Allocations() - before);
    return 1e9;
  }
  return seconds * 1000;
}

// 9,000 questions in a drop-down: sorted, and each with its name.
MEASURE("flow.list", "ms") {
  Stage stage(StartQuelt);
  static std::vector<NamedRecord> all;
  for (int i = 0; i < 9000; ++i) all.push_back({std::to_string(i), "Question " + std::to_string(i * 7919 % 9000)});
  RecordLists::Add("bench.questions", [] { return RecordLists::Sorted(all); }, "flow.creator.pathGone");
  return 1000 * Quickest(5, [] {
           const DropdownList& list = *DynamicDropdownRegistry::Get("bench.questions");
           for (const std::string& id : list.options()) list.say(id, "");
         });
}
