/*
 * Collects things and script pages in memory, then puts them into the open scene in one go. Ids
 * are given out as things are added, so scripts can name elements that do not stand yet. Place
 * turns the collected spots into poses, has each thing make its record there, and passes records
 * and pages as one SceneTemplate to QueltSceneTemplates::Place.
 */
#include "app/making/templates/NewActivity.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/templates/QueltSceneTemplates.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/physics/Physics.h"

namespace Quelt::Creator {

namespace {
constexpr std::string_view Zone = "zone";

// Over the shoulder of whoever begins there. In a small room, the wall behind them is near.
void LookFrom(const CreatorEdit::Spot& start) {
  constexpr float Eyes = 2, Back = 2.5f, Air = 0.3f, Down = 12;  // metres; degrees
  QueltEditPresenter* editor = QueltEditPresenter::Instance.Get();
  if (!editor || !QueltEditPresenter::IsEditing()) return;
  const Vector3 above = start.place + Up * Eyes, back = Quaternion::Around(Up, start.heading) * -Forward;
  Physics::Hit wall;
  // Stops Air short of a wall: one 1.5 m behind leaves 1.2 m, one 0.2 m behind leaves 0 and not a
  // negative distance. The cast is longer than Back by Air, so a wall just beyond the camera's
  // place still counts.
  const float room = Physics::Cast({above, back}, wall, Back + Air) ? std::max(wall.distance - Air, 0.0f) : Back;
  editor->CameraDriver().GoTo(above + back * room, Quaternion::Euler({Down, start.heading, 0}));
}

}  // namespace

std::string NewActivity::NewId() { return QueltObjectRecord::FreshNumber(); }

std::string NewActivity::Add(std::string_view kind, const std::string& name, Json block, ActivityFloor::Spot spot) {
  block["name"] = name;
  kinds_.emplace_back(kind);
  Thing thing{.spot = spot};
  // Runs only in Place, when the pose is known, so it owns copies of all it needs.
  thing.make = [kind = std::string(kind), name, block = std::move(block)](const Pose& pose) {
    return QueltRecords::New(kind, block, name, pose.Position, pose.Rotation);
  };
  Put(thing);
  return thing.id;
}

std::string NewActivity::AddArea(const std::string& page, UnifiedBlock starts) {
  const std::string zone =
      Add(Zone, NameOfNext(Zone), Json::object(), {.at = {0, 5}, .room = {4, 4}, .keepsApart = true});
  AddPage({.PageName = page, .AutoStart = true, .Roots = {QueltFlowWriter::WhenEntersZone(zone, {std::move(starts)})}});
  return zone;
}

void NewActivity::AddPage(UnifiedPageDocument page) { pages_.push_back(std::move(page)); }

std::string NewActivity::NameOfNext(std::string_view kind) const {
  // Those added here do not stand in the scene yet, so they are counted apart: with two known to
  // QueltRecords and one added, the next is number 4.
  const auto made = std::ranges::count(kinds_, kind);
  return UI::QueltLoc::Get("ready.new." + std::string(kind),
                           {static_cast<int>(QueltRecords::All(kind).size()) + static_cast<int>(made) + 1});
}

NewActivity::Next NewActivity::SeeScripts() { return {"ideas.next.seeFlow", "bolt", Action<>(&CreatorLinks::Flow)}; }

NewActivity::Next NewActivity::TryIt() {
  return {"ideas.next.try", "visibility", Action<>(&QueltSceneCheck::Try), "check.try", "visibility"};
}

NewActivity::Next NewActivity::Show(std::string key, std::string icon, std::string element) {
  return {std::move(key), std::move(icon), Action<>([id = std::move(element)] {
            // Looked up at the press, not before: if the element is gone by then, nothing happens.
            if (RuntimeMadeObject* made = RuntimeMadeObject::WithId(id))
              CreatorEdit::SelectNew(*made, {}, true).Forget();
          })};
}

std::vector<ActivityFloor::Spot> NewActivity::Spots() const {
  std::vector<ActivityFloor::Spot> spots;
  for (const Thing& thing : things_) {
    spots.push_back(thing.spot);
    spots.back().turn = thing.turn;
    if (thing.to) spots.back().reaches = thing.to->at;
  }
  return spots;
}

Task<bool> NewActivity::Place(std::string name) {
  const std::vector<ActivityFloor::Spot> spots = Spots();
  const ActivityFloor floor(from_, spots);
  tight_ = floor.isTight();
  SceneTemplate scene;
  scene.env = SceneTemplate::Place();
  for (const Thing& thing : things_) {
    Pose pose{floor.PlaceOf(thing.spot), Quaternion::Around(Up, floor.HeadingOf(thing.spot) + 180 + thing.turn)};
    if (thing.to) {
      // What reaches between two spots stands at the middle, with its x axis along the line and
      // its x scale as the length. If the other end is 3 away in x and 4 in z, it moves by 1.5 and
      // 2 and gets a scale of 5.
      const Vector3 way = floor.PlaceOf(*thing.to) - pose.Position;
      pose.Position = pose.Position + way / 2;
      pose.Rotation = Quaternion::Around(Up, std::atan2(way.x, way.z) * ToDegrees - 90);
      pose.Scale.x = std::hypot(way.x, way.z);
    }
    pose.Position.y += thing.up;
    const std::shared_ptr<IQueltRecord> record = thing.make(pose);
    // Scripts already name the element by this id, so it replaces the one the record was made
    // with.
    record->randomNumber = thing.id;
    scene.objects.push_back(SceneTemplate::Element::Of(*record));
  }
  for (const UnifiedPageDocument& page : pages_) scene.pages.push_back(Record::ToTree(page));
  const bool there = co_await QueltSceneTemplates::Place(std::make_shared<const SceneTemplate>(scene), std::move(name));
  // After a failure the camera and the place where a try begins stay as they were.
  if (!there) co_return false;
  const CreatorEdit::Spot& start = floor.start();
  QueltSceneCheck::StartFrom(start);
  LookFrom(start);
  co_return true;
}

}  // namespace Quelt::Creator
