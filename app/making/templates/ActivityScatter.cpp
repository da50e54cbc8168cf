/*
 * Searches a room for a place and a heading for each group of an activity, and keeps the
 * arrangement with the fewest faults. Finds sets the distances and the heading for a try, Spread
 * puts down one group after the other, and Put takes the cheapest way from WaysToPut that fits and
 * keeps the earlier fronts within reach. The tries work directly on share_, start_ and groups_ of
 * the activity, so these change while the search runs. finds_ belongs to one pass of Spread,
 * whereas seen_ outlasts the tries and counts on the person's place staying the same.
 */
#include "app/making/templates/ActivityScatter.h"

#include <numeric>

#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/FreeFloor.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

ActivityFloor::Scatter::Scatter(ActivityFloor& activity, RoomFloor::Ends ends) : activity_(activity), ends_(ends) {}

// The floor of the room, with what was there before.
RoomFloor ActivityFloor::Scatter::Room() const {
  RoomFloor room(activity_.start_.place, ends_);
  const SpawnManager* entrance = SpawnManager::Instance.Get();
  // Where entrances are known, Spread keeps them reachable instead, so the spawn position is only
  // reserved without them.
  if (entrance && activity_.entrances_.empty())
    room.Put({entrance->spawnPosition.position, {EarlierThings::PersonWide, EarlierThings::PersonWide}, 0, true});
  if (!activity_.doors_.empty()) {
    for (const Vector3 place : activity_.earlier_.places)
      room.Put({place, {EarlierThings::PlaceWide, EarlierThings::PlaceWide}, 0, true});
  }
  for (const Vector3 area : activity_.earlier_.areas)
    room.Put({area, {EarlierThings::AreaWide, EarlierThings::AreaWide}, 0, true});
  return room;
}

// Two rounds, first with half the distances, then with 0.35 of them. The second only runs if the
// first found nothing at all: an arrangement with faults is still preferred to a cramped one.
bool ActivityFloor::Scatter::Finds() {
  constexpr int Tries = 16;
  if (!FreeFloor::UnderRoof(activity_.start_.place)) return false;
  const RoomFloor room = Room();
  const CreatorEdit::Spot person = activity_.start_;
  std::optional<Groups> best;
  std::pair<int, int> least;
  for (const bool isCramped : {false, true}) {
    activity_.share_ = isCramped ? 0.35f : Half;
    RoomFloor floor = room;
    // Only the roomier round keeps the 2 by 2 metres at the first door free.
    if (!isCramped && !activity_.doors_.empty()) floor.Put({activity_.doors_[0], {FromDoor, FromDoor}, 0, true});
    for (int i = 0; i < Tries && !(best && least == std::pair(0, 0)); ++i) {
      // Four quarter turns for each shuffle: a person's heading of 100 gives 90, 180, 270 and 360
      // for i from 0 to 3.
      activity_.start_.heading =
          std::round(person.heading / 90 + static_cast<float>(i % 4)) * 90;  // along the walls is most room
      Found found = Spread(floor, {.isCramped = isCramped, .shuffled = i / 4});
      // Another heading or shuffle mostly reorders the same places and quarter turns, so more
      // tries in this round would not help.
      if (found.isHopeless) break;
      if (!found.groups) continue;
      activity_.groups_ = *found.groups;
      // Compared in order: one crossing less outweighs any number of backs. The counts need the
      // groups in the activity, which is emptied again before the next try.
      const std::pair faults(activity_.Crossings(), activity_.Backs());
      activity_.groups_ = {};
      if (best && faults >= least) continue;
      best = std::move(found.groups);
      least = faults;
    }
    if (best) break;
  }
  if (!best) return false;
  activity_.groups_ = std::move(*best);
  Vector3 ahead;  // where most of it is
  for (const Group& group : activity_.groups_.all) {
    for (const Spot* spot : group.spots) {
      // Unit vectors, so that a far thing pulls the view no more than a near one: one straight
      // ahead and one to the right give 45 degrees.
      if (spot->room != Vector2{}) ahead += (activity_.PlaceIn(group, *spot) - person.place).Unit();
    }
  }
  activity_.start_ = {person.place, std::atan2(ahead.x, ahead.z) * ToDegrees};
  // What needs no floor, as the film of the beginning, shows it from there, or from nearer.
  const auto hasPlace = [](const Spot* spot) { return spot->room != Vector2{} || spot->reaches || spot->found > 0; };
  // Needs the final groups and the new heading, so it comes after both are set.
  const Vector3 before = NearestView();
  for (Group& group : activity_.groups_.all) {
    if (std::ranges::any_of(group.spots, hasPlace)) continue;
    group.heading = activity_.start_.heading;
    // With a share of 0.5, an `at` 4 metres ahead ends up 2 metres ahead of the viewpoint.
    const Vector2 at = group.at * activity_.share_;
    group.place = before + Quaternion::Around(Up, group.heading) * Vector3{at.x, 0, at.y};
  }
  return true;
}

// Straight ahead of the person, as long as all of it stays in view.
Vector3 ActivityFloor::Scatter::NearestView() const {
  constexpr float Nearest = 3, Farthest = 8, Step = 0.5f;  // metres
  constexpr float InView = 0.9f;                           // the cosine of 25 degrees
  const Vector3 ahead = Quaternion::Around(Up, activity_.start_.heading) * Forward;
  const auto showsAll = [&](Vector3 from) {
    return std::ranges::all_of(activity_.spots_, [&](const Spot& spot) {
      const Vector3 way = activity_.Flat(spot) - from;
      return spot.room == Vector2{} || (way.Length() > Nearest && Dot(way.Unit(), ahead) > InView);
    });
  };
  Vector3 place = activity_.start_.place;
  // Goes at most 8 metres and stops before the first step that fails. With a single thing 5 metres
  // straight ahead it stops after 1.5, as the next step would leave exactly 3, which is not more
  // than Nearest.
  for (float gone = 0; gone < Farthest; gone += Step) {
    const Vector3 next = place + ahead * Step;
    if (!showsAll(next) || !FreeFloor::OpenBetween(place, next)) break;
    place = next;
  }
  return place;
}

bool ActivityFloor::Scatter::IsSeen(Vector3 place) {
  // The first place asked about in a cell answers for the whole cell, which saves a test against
  // the walls for each further try.
  const auto [known, fresh] = seen_.try_emplace(CellOf(place));
  if (fresh) known->second = FreeFloor::OpenBetween(activity_.start_.place, place);
  return known->second;
}

// The largest first. Whatever finds no place any more comes before the others the next time.
ActivityFloor::Scatter::Found ActivityFloor::Scatter::Spread(const RoomFloor& room, Try how) {
  const Groups planned = activity_.Planned();
  std::vector<size_t> order(planned.all.size());
  std::iota(order.begin(), order.end(), 0);
  // Groups that need no floor count as zero and come last; equal ones keep their planned order.
  std::ranges::stable_sort(order, std::greater(), [&](size_t group) {
    float floor = 0;
    for (const Spot* spot : planned.all[group].spots) floor += spot->room.x * spot->room.y;
    return floor;
  });
  std::vector<Vector3> doors;  // nobody is shut in
  for (const CreatorEdit::Spot& entrance : activity_.entrances_) {
    // An entrance that can't be reached even now is left out, or else every Put would fail because
    // of it.
    if (room.Reaches({&entrance.place, 1})) doors.push_back(entrance.place);
  }
  for (size_t tries = 0; tries < order.size(); ++tries) {
    // Each pass starts from fresh copies, since Put changes the group, the floor, the fronts and
    // finds_ when it succeeds.
    Groups groups = planned;
    RoomFloor floor = room;
    finds_.clear();
    std::vector<Vector3> fronts = doors;
    // The search itself does the placing: it calls Put in order and stops at the first group that
    // doesn't fit.
    const auto left =
        std::ranges::find_if(order, [&](size_t group) { return !Put(groups.all[group], floor, fronts, how); });
    if (left == order.end()) return {.groups = std::move(groups)};
    if (left == order.begin()) return {.isHopeless = true};
    // With the order A, B, C, D and no place for C, the next pass goes C, A, B, D.
    std::rotate(order.begin(), left, left + 1);
  }
  return {};
}

// Metres by which a place counts as further away in later tries: always the same for it, and another for each try.
float ActivityFloor::Scatter::Shuffle(Vector3 place, Vector2 group, int shuffled) {
  constexpr float Farthest = 4;  // metres
  if (!shuffled) return 0;
  const float key = place.x * 12.9898f + place.z * 78.233f + group.x * 37.719f + group.y * 4.581f;
  // The key counts in steps of 8, so 17 and 23 get the same noise. Its fraction is below 1, so
  // less than 4 metres are added.
  const float noise = std::sin(std::floor(key / 8) + static_cast<float>(shuffled) * 9.17f) * 43758.547f;
  return (noise - std::floor(noise)) * Farthest;
}

// Along the walls, and so that a long thing lies along a wall, too.
std::vector<float> ActivityFloor::Scatter::TurnsOf(const Group& group) {
  std::vector<float> turns{0, 90, -90, 180};
  const auto line = std::ranges::find_if(group.spots, [](const Spot* spot) { return spot->reaches.has_value(); });
  if (line == group.spots.end()) return turns;
  const Vector2 way = *(*line)->reaches - (*line)->at;
  const float aslant = std::atan2(way.x, way.y) * ToDegrees;
  // A line to (1, 1) runs at 45 degrees and adds the turns -45, 45, -135 and 135. One within a
  // degree of a quarter turn is covered by the first four.
  if (std::abs(std::remainder(aslant, 90.0f)) > 1)
    turns.insert(turns.end(), {-aslant, 90 - aslant, -90 - aslant, 180 - aslant});
  return turns;
}

// The best first: near to where it was planned, turned as little as possible, and rather neither right before its
// maker's camera, nor in line with an earlier sign, nor with its back or side to people who come in.
std::vector<ActivityFloor::Scatter::Way> ActivityFloor::Scatter::WaysToPut(const Group& group, const RoomFloor& room,
                                                                           int shuffled) {
  constexpr float TurnCosts = 1.5f, BeforeEye = 3.2f, EyeCosts = 6, SignCosts = 4, AreaCosts = 6, HiddenCosts = 4,
                  BackCosts = 4, FoundCosts = 6;  // metres
  const Camera* camera = Camera::Main();
  const auto& entrances = activity_.entrances_;
  // The checks below read this copy, so its place and heading have to be set before they are
  // asked.
  Group there = group;
  const auto isThing = [](const Spot* spot) { return spot->room != Vector2{} && !spot->keepsApart; };
  const auto hidesRoom = [&](const Spot* spot) {
    if (!camera || !isThing(spot)) return false;
    return FlatDistance(activity_.PlaceIn(there, *spot), camera->node().position()) < BeforeEye;
  };
  const auto isBehindSign = [&](const Spot* spot) {
    return isThing(spot) && !entrances.empty() &&
           activity_.earlier_.HasSignInLine(activity_.PlaceIn(there, *spot), spot->room.x, entrances.front().place);
  };
  const auto showsBack = [&](const Spot* spot) {
    if (!isThing(spot)) return false;
    const Vector3 way =
        activity_.PlaceIn(there, *spot) - (entrances.empty() ? activity_.start_ : entrances.front()).place;
    // The heading is that of somebody who looks at the thing, so 1 means seen straight from the
    // front and negative values mean from behind.
    return Dot(way.Unit(), Quaternion::Around(Up, there.heading + spot->turn) * Forward) < ShowsFront;
  };
  // Whoever finds one thing shouldn't have found the next one by that.
  const auto isFoundWithOther = [&](const Spot* spot) {
    if (spot->found <= 0) return false;
    const Vector3 middle = activity_.PlaceIn(there, *spot);
    return std::ranges::any_of(
        finds_, [&](const Find& one) { return FlatDistance(one.place, middle) < one.radius + spot->found; });
  };
  const bool isStep = std::ranges::any_of(group.spots, [](const Spot* spot) { return spot->found > 0; });
  const bool isArea = std::ranges::any_of(group.spots, &Spot::keepsApart);
  const std::vector<float> turns = TurnsOf(group);
  std::vector<Way> ways;
  for (const Vector3 place : room.Places()) {
    float away = FlatDistance(place, group.place) + Shuffle(place, group.at, shuffled);
    if (!IsSeen(place)) away += HiddenCosts;
    if ((isStep || isArea) && activity_.earlier_.HasAreaOnWay(activity_.start_.place, place)) away += AreaCosts;
    if (isArea && activity_.earlier_.WaysThrough(place, activity_.doors_)) away += AreaCosts;
    there.place = place;
    for (const float turn : turns) {
      there.heading = activity_.start_.heading + turn;
      const bool hides = std::ranges::any_of(group.spots, hidesRoom),
                 isBehind = std::ranges::any_of(group.spots, isBehindSign),
                 isTurned = std::ranges::any_of(group.spots, showsBack),
                 isFound = std::ranges::any_of(group.spots, isFoundWithOther);
      // Each fault counts once per group, however many things have it. A seen place 2 metres from
      // the plan, turned by 90 degrees and with a back showing, costs 2 + 1.5 + 4 = 7.5.
      ways.push_back({place, there.heading,
                      away + TurnCosts * std::abs(WrapDegrees(turn)) / 90 + (hides ? EyeCosts : 0) +
                          (isBehind ? SignCosts : 0) + (isTurned ? BackCosts : 0) + (isFound ? FoundCosts : 0)});
    }
  }
  std::ranges::stable_sort(ways, {}, &Way::cost);
  return ways;
}

// Changes its arguments and finds_ only when it returns true. A group that needs no floor succeeds
// as it is.
bool ActivityFloor::Scatter::Put(Group& group, RoomFloor& room, std::vector<Vector3>& fronts, Try how) {
  constexpr float Before = 0.6f;  // metres

  const float between = how.isCramped ? 0.2f : 0.4f, areaShare = how.isCramped ? 0.7f : 1;  // people can still step in
  if (std::ranges::all_of(group.spots, [](const Spot* spot) { return spot->room == Vector2{}; })) return true;
  const bool isOne = std::ranges::any_of(group.spots, [](const Spot* spot) { return spot->reaches.has_value(); });
  Group there = group;
  for (const Way& way : WaysToPut(group, room, how.shuffled)) {
    there.place = way.place;
    there.heading = way.heading;
    std::vector<RoomFloor::Area> areas;
    std::vector<Vector3> before;  // where people stand to see or use what is there
    const bool isFree = std::ranges::all_of(group.spots, [&](const Spot* spot) {
      const Vector3 middle = activity_.PlaceIn(there, *spot);
      if (activity_.IsFoundOnArrival(*spot, middle)) return false;
      if (spot->reaches) {  // people walk along it
        const Vector3 end = activity_.PlaceIn(there, {.at = *spot->reaches, .by = spot->by}), along = end - middle;
        // A strip 0.3 metres wide from end to end, centred halfway between them.
        const RoomFloor::Area line{
            middle + along / 2, {0.3f, along.Length()}, std::atan2(along.x, along.z) * ToDegrees, true};
        if (!room.IsFree(line)) return false;
      }
      if (spot->room == Vector2{}) return true;
      // The area below keeps the group's heading without the thing's turn, so for a thing turned
      // sideways the depth towards its viewer is room.x. One 0.8 deep has its viewer 0.4 + 0.6 = 1
      // metre from its middle.
      const float deep = (spot->turn == 0 ? spot->room.y : spot->room.x) / 2;
      const Vector3 front = Quaternion::Around(Up, way.heading + 180 + spot->turn) * Forward * (deep + Before);
      const Vector2 size = spot->keepsApart ? spot->room * areaShare : spot->room;
      areas.push_back({middle, size, way.heading, spot->keepsApart});
      // A line needs just one spot to start from; an area is used from its middle.
      if (!isOne || before.empty()) before.push_back(spot->keepsApart ? middle : middle + front);
      return room.IsFree(areas.back(), between);
    });
    if (!isFree || activity_.Covers(there)) continue;
    RoomFloor then = room;
    for (const RoomFloor::Area& area : areas) then.Put(area);
    // Of things one behind the other, people stand before the first.
    std::erase_if(before, [&](Vector3 place) { return room.IsOpen(place) && !then.IsOpen(place); });
    before.insert(before.end(), fronts.begin(), fronts.end());
    // Checked together with the fronts of earlier groups, so that a new group can't cut them off.
    if (!then.Reaches(before)) continue;
    group = std::move(there);
    for (const Spot* spot : group.spots) {
      if (spot->found > 0) finds_.push_back({activity_.PlaceIn(group, *spot), spot->found});
    }
    room = std::move(then);
    fronts = std::move(before);
    return true;
  }
  return false;
}

}  // namespace Quelt::Creator
