/*
 * Measures lists of tasks and the guide: what idle lists add to a frame, how long twenty people
 * wait to see each other's finished tasks, how soon a changed title is in its row, and how long a
 * search for a way takes. The first three build their block with ListOf and hand it to Place,
 * which returns once the lists are present. In each measure a visitor enters the studio first, and
 * editing is switched on or off before anything is placed. A step that doesn't come about in time
 * gives 1e9, so that a failure can't pass for a quick run.
 */
#include <algorithm>
#include <cstdio>

#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/guides/GuideRunner.h"
#include "app/activity/guides/GuideWay.h"
#include "app/activity/objectives/ObjectivesHud.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/physics/Collider.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Learners.h"

using namespace Quelt::Creator;

namespace {

// The tasks take turns: even numbers are of the kind "talk", odd ones "reach" with a zone as
// target. Their ids run t0, t1 and so on, and the measures below build the same ids to name a
// task.
ObjectiveBlock ListOf(int tasks, const char* scope, const char* show) {
  ObjectiveBlock block{.name = "Tasks", .show = show, .scope = scope};
  block.announce = ObjectiveBlock::AnnounceQuiet;
  for (int i = 0; i < tasks; ++i) {
    TaskDef task{.id = "t" + std::to_string(i)};
    task.title.Set("Task " + std::to_string(i));
    task.done = {.kind = i % 2 ? "reach" : "talk", .target = i % 2 ? "zone:12345678" : "12345678"};
    task.guide = {.target = "player:1", .aids = {"arrow", "line", "beacon"}};
    block.tasks.push_back(std::move(task));
  }
  return block;
}

// Puts the same block into each of the new texts, which differ in their random number. The count
// at the end takes in lists that were there before, so this expects a room without any.
bool Place(Visitor& mila, int lists, const ObjectiveBlock& block) {
  for (int i = 0; i < lists; ++i) {
    auto record = std::make_shared<TPTexte>();
    record->randomNumber = IQueltRecord::NewRandomNumber();
    record->Text = "Tasks";
    record->properties = WriteJson({{QueltObjectives::Kind, Record::ToTree(block, Record::Blocks)}});
    // The placing isn't awaited one by one. The wait below looks for the lists themselves and
    // gives false if they don't all appear.
    SceneMaker::Instance->PlaceNew(record).Forget();
  }
  return mila.Until([&] { return QueltObjectives::Present().size() >= static_cast<size_t>(lists); }, 60);
}

}  // namespace

// Fifty lists of twenty tasks and the way to one of them, while nobody does anything: what they add to a frame.
MEASURE("objectives.frame", "ms") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return 1e9;
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  if (!Place(mila, 50, ListOf(20, ObjectiveBlock::Each, ObjectiveBlock::Checklist))) return 1e9;
  // Without an active guide, the guide's part of the frame would have nothing to do and the number
  // would be too small.
  if (!mila.Until([] { return !QueltGuide::Active().empty(); }, 20)) return 1e9;
  // The condition is never true, so this is a plain wait in which the start settles down.
  mila.Until([] { return false; }, 10);
  Component &hud = *Scenes::Kept().Find("QueltObjectivesHud")->Get<ObjectivesHud>(),
            &guides = *Scenes::Kept().Find("QueltGuide")->Get<GuideRunner>();
  size_t allocations = 1'000'000;
  double seconds = 0;
  for (int frame = 0; frame < 60; ++frame) {
    // A whole frame runs outside the clock. After it, only the two OnFrame calls are timed, once
    // each.
    mila.stage.Frame();
    QueltObjectives::UpdateSoon();  // as many lists as a frame ever looks after
    const size_t before = Allocations();
    const double begun = NetLoop::Now();
    hud.OnFrame();
    guides.OnFrame();
    // A sixtieth of each frame is added, so the sum is the mean of all 60, not the quickest.
    seconds += (NetLoop::Now() - begun) / 60;
    // The smallest count of the 60 frames is kept. One frame without allocations is enough to
    // pass, while a steady one in every frame turns the result into 1e9.
    allocations = std::min(allocations, Allocations() - before);
  }
  if (allocations > 0) std::fprintf(stderr, "%zu allocations\n", allocations);
  return allocations > 0 ? 1e9 : seconds * 1000;
}

// Twenty people close a task each of one list at once, until all see all. The slowest of as many lists as a long lesson
// has. Whatever is closed stays in what the room knows of each of them: with hundreds of tasks, that is what takes
// time.
MEASURE("objectives.done", "ms") {
  // Tasks must match the number of people: the 19 guests close t0 to t18, and mila closes t19.
  constexpr int Lists = 5, Tasks = 20;
  Visitor mila;
  Learners learners(mila);
  if (!mila.EnterStudio() || !mila.Appear() || !learners.Come(19)) return 1e9;
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  if (!Place(mila, Lists, ListOf(Tasks, ObjectiveBlock::Room, ObjectiveBlock::Checklist))) return 1e9;
  const auto& lists = QueltObjectives::Present();
  if (!learners.Until(
          [&] { return std::ranges::all_of(lists, [](auto* list) { return list->Progress().Started(); }); }))
    return 1e9;
  std::vector<double> times;
  // Goes through a copy, since frames run inside the loop and the list of those present could
  // change while it is walked.
  for (QueltObjectives* list : std::vector(lists)) {
    const std::string key = "ob." + list->Id();
    const double begun = NetLoop::Now();
    int task = 0;
    for (auto& guest : learners.guests) {
      const Json wish{{"l", list->Id()}, {"k", key}, {"op", "done"}, {"t", "t" + std::to_string(task++)}};
      // The guests ask only the master. They learn the outcome from the room's property under the
      // key, which is read below.
      guest->client->post.Raise(70, RoomList{"objectives.op", WriteJson(wish)}, Protocol::To::Master);
    }
    list->Complete("t" + std::to_string(task));
    // A guest whose room has no such property yet counts as one who doesn't see it.
    const auto seesAll = [&](auto& guest) {
      const std::string* now = guest->client->room()->properties.template Get<std::string>(key);
      return now && ObjectiveProgress::Read(*now).finished > 0;
    };
    if (!learners.Until([&] { return std::ranges::all_of(learners.guests, seesAll); }, 10)) return 1e9;
    times.push_back((NetLoop::Now() - begun) * 1000);
    // A pause after the clock has stopped, so that what one list still sends doesn't fall into the
    // time of the next.
    learners.Until([] { return false; }, 1);
  }
  return *std::ranges::max_element(times);
}

// One of two hundred tasks is changed, until its row shows it.
MEASURE("objectives.edit", "ms") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return 1e9;
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  if (!Place(mila, 1, ListOf(200, ObjectiveBlock::Each, ObjectiveBlock::Checklist))) return 1e9;
  QueltObjectives& list = *QueltObjectives::Present()[0];
  (*CreatorEdit::choose)(list.element(), false);
  // The rows are named after the task ids, so this one is the 101st. The clock waits until it
  // exists.
  if (!mila.Until([] { return Scenes::Find("Task_t100"); }, 20)) return 1e9;
  mila.Run(1);
  int edits = 0;
  return Quickest(20,
                  [&] {
                    // A new title each time, or the loop below would end at once on the one from
                    // the run before.
                    const std::string title = "Edit " + std::to_string(++edits);
                    QueltRecords::Change(list, [&](ObjectiveBlock& block) { block.tasks[100].title.Set(title); });
                    while (mila.stage.Find("Task_t100").Child("Lines")->Below<Label>()->text() != title)
                      mila.stage.Frame();
                  }) *
         1000;
}

// The way through three floors, 100 m long.
MEASURE("guide.route", "ms") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return 1e9;
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  Node& house = (*RuntimeMadeObject::All)[0]->node().AddChild("House");
  house.SetPosition({100, 0, 0});
  house.SetRotation({});
  // Cancels the scale of the parent, so that the sizes below are in world units: under a parent
  // scaled by 2 the house gets 0.5. Only x is looked at, so the parent must be scaled evenly.
  house.SetLocalScale(One / house.worldScale().x);
  const auto box = [&](Vector3 center, Vector3 size, Quaternion turn = {}) {
    Node& part = house.AddChild("Part");
    part.SetLocalPose(center, turn, One);
    part.Add<Collider>([&](Collider& made) { made.SetBox({}, size); });
  };
  constexpr float Long = 30, High = 3, Wide = 3, Ramp = 8;
  for (int floor = 0; floor < 3; ++floor) {  // a ramp leads from the end of each to the next
    // The floors lie at heights 0, 3 and 6, with z at 0, 6 and 12, and the ramps fill the gaps at
    // z 3 and 9. The side changes, so the first ramp is at x 11 and the second at -11, and the way
    // has to cross each floor lengthwise.
    const float y = High * static_cast<float>(floor), side = floor % 2 ? -1.0f : 1.0f;
    box({0, y - 0.1f, Wide * 2 * static_cast<float>(floor)}, {Long, 0.2f, Wide});
    if (floor < 2) {
      // A rise of 3 over 8 gives about 20.6 degrees and a slope of 8.54. The extra 0.4 makes the
      // ramp reach 0.2 further at each end, so that it meets the floors without a gap.
      const float angle = std::atan2(High, Ramp) * 180 / Pi, length = std::hypot(High, Ramp) + 0.4f;
      box({side * (Long / 2 - Ramp / 2), y + High / 2 - 0.1f, Wide * (2 * static_cast<float>(floor) + 1)},
          {length, 0.2f, Wide}, Quaternion::Around(Forward, side * angle));
    }
  }
  const Own<GuideHandle> guide = QueltGuide::Show("player:1", {"line"}, {}, "bench");
  QueltNavMesh::Soon(0);
  const Vector3 from{100 - Long / 2 + 1, 0, 0}, to{100 + Long / 2 - 1, 2 * High, 4 * Wide};
  const auto length = [&] {
    float all = 0;
    const std::vector<Vector3> way = GuideWay::Find(from, to);
    for (size_t i = 1; i < way.size(); ++i) all += Distance(way[i - 1], way[i]);
    return all;
  };
  // The ends are about 31 apart in a straight line, so only a way over the ramps is longer than
  // 60. An empty way has length 0 and keeps the wait going.
  if (!mila.Until([&] { return QueltNavMesh::Ready() && length() > 60; }, 30)) {
    std::fprintf(stderr, "%.0f m\n", length());
    return 1e9;
  }
  std::fprintf(stderr, "%.0f m\n", length());
  return Quickest(50, [&] { GuideWay::Find(from, to); }) * 1000;
}
