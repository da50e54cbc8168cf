/*
 * Holds the reading and editing side of a film's data: camera poses turned into and out of lists
 * of numbers, and clips looked up across six lanes of different types. All and Remove reach the
 * lanes through EachLane, and Find searches what All gathers, so a lane left out there is missed
 * by each of them.
 */
#include "app/activity/present/CutsceneBlock.h"

namespace Quelt::Creator {

namespace {

constexpr float AlmostOn = 0.0001f;  // seconds

template <class Block, class F>
void EachLane(Block& block, F visit) {
  visit(block.shots);
  visit(block.acts);
  visit(block.narration);
  visit(block.music);
  visit(block.cards);
  visit(block.fades);
}

}  // namespace

CameraPose CameraPose::Of(Vector3 position, Quaternion rotation) {
  const Vector3 angles = rotation.ToEuler();
  CameraPose pose;
  pose.p = {R(position.x), R(position.y), R(position.z)};
  pose.r = {R(angles.x), R(angles.y), R(angles.z)};
  return pose;
}

// Halves go to the even neighbour.
float CameraPose::R(float value) { return std::nearbyint(value * 1000.0f) / 1000.0f; }

Vector3 CameraPose::Position() const { return p.size() < 3 ? Vector3{} : Vector3{p[0], p[1], p[2]}; }

Quaternion CameraPose::Rotation() const {
  return r.size() < 3 ? Quaternion{} : Quaternion::Euler(Vector3{r[0], r[1], r[2]});
}

// Only the position counts: a camera that is merely turned on the default spot still reads as not
// set.
bool CameraPose::Set() const { return p.size() >= 3 && Position() != Vector3{0, 1.7f, 0}; }

float ShotClip::Fov() const { return lens == Wide ? 70 : lens == Close ? 30 : 50; }

std::vector<const Clip*> CutsceneBlock::All() const {
  std::vector<const Clip*> all;
  EachLane(*this, [&](const auto& lane) {
    for (const Clip& clip : lane) all.push_back(&clip);
  });
  return all;
}

const Clip* CutsceneBlock::Find(std::string_view id) const {
  const std::vector<const Clip*> all = All();
  const auto found = std::ranges::find(all, id, [](const Clip* clip) -> std::string_view { return clip->id; });
  return found == all.end() ? nullptr : *found;
}

const ShotClip* CutsceneBlock::ShotAt(float time) const {
  const ShotClip* on = nullptr;
  for (const ShotClip& shot : shots) {
    // The latest shot that has begun wins, and of two with the same start the one further on in
    // the list. With shots at 0 and 4, a time of 3.99995 already gives the second.
    if (shot.at <= time + AlmostOn && (!on || shot.at >= on->at)) on = &shot;
  }
  return on;
}

std::string CutsceneBlock::FreeId(std::string_view stem) const {
  // Takes the first free number: with "shot1" and "shot3" there, "shot" gives "shot2".
  for (int number = 1;; ++number) {
    std::string id = std::string(stem) + std::to_string(number);
    if (!Find(id)) return id;
  }
}

bool CutsceneBlock::Remove(const Clip& clip) {
  bool removed = false;
  EachLane(*this, [&](auto& lane) {
    // Compares addresses, so an equal copy isn't found; the caller's reference mustn't be used
    // after the erase.
    const auto found = std::ranges::find_if(lane, [&](const Clip& other) { return &other == &clip; });
    if (removed || found == lane.end()) return;
    lane.erase(found);
    removed = true;
  });
  return removed;
}

}  // namespace Quelt::Creator
