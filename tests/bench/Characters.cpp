/*
 * Measures what characters cost: until they are loaded, before and during the drawing of a frame,
 * and while the ways around a thousand boxes are worked out. The measures share Stage15 and call
 * it in a fixed order: Come enters the studio and brings the guests, WriteLibrary stores the
 * characters, and PlaceAll sets them down from that library. Adds then compares frames with and
 * without them. A failed step gives 1e9, which is why the result of PlaceAll is tested against 1e8
 * before frames are timed.
 */
#include <cstdio>

#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Random.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

using namespace Quelt::Creator;

namespace {

double SecondsNow() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Fifteen characters with five bodies stand among twenty people.
struct Stage15 {
  Visitor mila;
  Guests guests;
  std::vector<std::string> points, library;

  bool Come(int learners) {
    if (!mila.EnterStudio() || !mila.Appear()) return false;
    Screen::Set({1280, 720});
    ServiceProcess& service = Visitor::Service();
    guests.web.Trust(service.address(), service.Certificate());
    const std::string key = *Multiplayer::Client().room()->properties.Get<std::string>("MatchKey");
    for (int i = 0; i < learners; ++i) {
      Guest& guest = guests.Add("Learner");
      guest.Meet(key, Multiplayer::Client().room()->name);
      // Static, so that the names go on counting over all stages of this run: the first guest of a
      // second stage is not "watcher1" again.
      static int number = 0;
      guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "watcher" + std::to_string(++number)));
    }
    return Until([&] { return QueltCreatorNet::EveryoneNow().size() == static_cast<size_t>(learners) + 1; });
  }
  // The guests are pumped along with the visitor on each check, so that their lines are served
  // while it waits. With a condition that stays false, this simply lets the given seconds pass.
  bool Until(const std::function<bool()>& holds, double seconds = 60) {
    return mila.Until(
        [&] {
          guests.web.Pump();
          for (auto& guest : guests) guest->Pump();
          return holds();
        },
        seconds);
  }
  template <class T>
  T Wait(Task<T> task) {
    Until([&] { return task.Done(); });
    return task.Result();
  }
  void Place(const char* kind, const Json& block, Vector3 at) {
    Wait(QueltRecords::Create(kind, block, "One", at, Quaternion::Around(Up, 180)));
  }
  void WriteLibrary() {
    for (int look = 1; look <= 5; ++look) {
      CharacterDef one;
      one.name = LocText("Person");
      one.body.source = CharacterBody::Model;
      one.body.url = "quelt:visitor/" + std::to_string(100 + look);
      one.behaviour.idle.lookAt.radius = 40;
      CharacterPhrase& phrase = one.phrases.emplace_back();
      phrase.id = "long";
      phrase.variants.emplace_back().text = LocText(std::string(300, 'a'));
      const auto made = Wait(QueltCharacters::Library().Create(one));
      // Only characters that were stored are listed. PlaceAll takes its index modulo the length of
      // this list, so at least one must be in it.
      if (made.document) library.push_back(made.document->id);
    }
  }
  double PlaceAll() {  // seconds until they stand there
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    for (const Vector3 at : {Vector3{-3, 0, 1}, {3, 0, 1}, {-3, 0, 4}, {3, 0, 4}})
      Place(QueltPoint::Kind, {{"name", "Point"}}, at);
    for (const QueltPoint* point : QueltPoints::All()) points.push_back(point->Id());
    const double start = SecondsNow();
    for (int i = 0; i < 15; ++i) {
      // With five in the library, characters 0, 5 and 10 share a body.
      CharacterPlacement placed{.libraryId = library[static_cast<size_t>(i) % library.size()]};
      placed.idle.emplace().lookAt.radius = 40;
      // The first four walk between the points without a pause, so that finding ways and walking
      // are part of the load.
      if (i < 4) placed.idle->wander = {.on = true, .points = points, .pause = {0, 0}};
      // No single one is waited for here, so all fifteen load at once. They stand in three rows of
      // five: number 7 comes to x 0 and z 2.
      QueltRecords::Create(CharacterPlacement::Block, Record::ToTree(placed, Record::Blocks),
                           "Person " + std::to_string(i),
                           {static_cast<float>(i % 5) - 2, 0, 1 + static_cast<float>(i / 5)})
          .Forget();
    }
    const bool there = Until([] {
      const auto all = QueltCharacter::Present();
      return all.size() >= 15 && std::ranges::all_of(all, [](const auto* one) { return one->Body() != nullptr; });
    });
    return there ? SecondsNow() - start : 1e9;
  }
  void Speak() {
    const std::vector<QueltCharacter*> all = QueltCharacter::Present();
    for (size_t i = 5; i < 8; ++i) all[i]->Say("long");
  }
  static void ShowAll(bool shown) {
    // Remembers who was hidden, so that showing brings back exactly those. Calls come in pairs,
    // first false and then true.
    static std::vector<Ref<Node>> hidden;
    for (QueltCharacter* one : QueltCharacter::Present()) {
      if (!shown) hidden.emplace_back(one->node());
    }
    for (const Ref<Node>& node : hidden) node->SetActive(shown);
    if (shown) hidden.clear();
  }
  // The middle one of many frames.
  template <class F>
  double Frame(F frame) {
    std::vector<double> times;
    for (int i = 0; i < 90; ++i) {
      const double start = Worked();
      frame();
      times.push_back(Worked() - start);
    }
    // Puts the 46th smallest of the 90 times at index 45, so a few slow frames do not move the
    // result.
    std::ranges::nth_element(times, times.begin() + 45);
    return times[45] * 1000;
  }
  // The characters get a second to begin speaking, and the room half a second after they vanish,
  // so that neither change falls into the frames that are timed.
  template <class F>
  double Adds(F frame) {
    Speak();
    Until([] { return false; }, 1);
    const double with = Frame(frame);
    ShowAll(false);
    Until([] { return false; }, 0.5);
    const double without = Frame(frame);
    ShowAll(true);
    std::printf("  %.2f ms with them, %.2f without\n", with, without);
    return with - without;
  }
};

}  // namespace

MEASURE("characters.load", "s") {
  Stage15 stage;
  if (!stage.Come(0)) return 1e9;
  stage.WriteLibrary();
  return stage.PlaceAll();
}

// What they add to a frame before it is drawn.
MEASURE("characters.frame", "ms") {
  Stage15 stage;
  if (!stage.Come(19)) return 1e9;
  stage.WriteLibrary();
  if (stage.PlaceAll() > 1e8) return 1e9;
  // Only the visitor's own frame runs here; pumping the guests is left out of the time.
  return stage.Adds([&] { stage.mila.stage.Frame(); });
}

// Drawn in software, as a machine without a graphics chip draws them.
MEASURE("characters.draw", "ms", Alone) {
  Stage15 stage;
  if (!stage.Come(0)) return 1e9;
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  stage.WriteLibrary();
  if (stage.PlaceAll() > 1e8) return 1e9;
  PlayerMovement::Instance()->changeMyPosition({0, 0, -3});
  CameraOrbit::Current()->xDeg = 0;
  stage.Until([] { return false; }, 8);  // those far away are drawn with fewer triangles once that is worked out
  return stage.Adds([] { Frames::Picture(); });
}

// The longest frame while ways around a thousand things are worked out.
MEASURE("characters.mesh", "ms", Alone) {
  Stage15 stage;
  if (!stage.Come(0)) return 1e9;
  stage.WriteLibrary();
  stage.Place(CharacterPlacement::Block, {{"libraryId", stage.library[0]}}, {0, 0, 0});
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  Node& things = (*RuntimeMadeObject::All)[0]->node().AddChild("Things");
  // A fixed seed puts the boxes in the same places in each run.
  Random chance(1);
  for (int i = 0; i < 1000; ++i) {
    Node& thing = things.AddChild("Thing");
    thing.SetPosition({chance.Between(-60, 60), 0.5f, chance.Between(-60, 60)});
    thing.Add<Collider>([](Collider& made) { made.SetBox({}, One); });
  }
  if (!stage.Until([] { return QueltNavMesh::Ready(); })) return 1e9;
  // The mesh was ready once before this, so the eight seconds that follow show it being worked out
  // anew while frames go on.
  QueltNavMesh::Soon(0);
  double longest = 0;
  for (const double until = SecondsNow() + 8; SecondsNow() < until;) {
    const double start = Worked();
    stage.mila.stage.Frame();
    longest = std::max(longest, Worked() - start);
  }
  return longest * 1000;
}
