#include "engine/physics/Walk.h"

#include "base/AlongGround.h"

namespace {

// Hollow meshes stop nobody who comes from behind.
bool FromBehind(const Solid& solid, Vector3 normal) {
  return solid.core == Solid::Core::Triangle && Dot(normal, Cross(solid.axes[0], solid.axes[1]).Unit()) < -0.001f;
}

}  // namespace

Bounds Walk::Reach(Vector3 way) const {
  Bounds reach = Capsule().bounds();
  reach.Add({reach.min + way, reach.max + way});
  // Upwards for a step, downwards for the way back from it, and sideways for what pushes it away.
  Vector3 more{skin * 2 + 0.1f, std::max(step, 0.0f) + skin * 2 + 0.1f, skin * 2 + 0.1f};
  return {reach.min - more, reach.max + more};
}

void Walk::Move(std::span<const Obstacle> obstacles, Vector3 way) {
  obstacles_ = obstacles;
  hits_.clear();
  leastUp_ = std::cos(std::clamp(slope, 0.0f, 90.0f) * ToRadians) - 1e-4f;
  slack_ = std::min(1e-4f, skin / 4);
  Leave();
  if (way.y > 0) {
    Stop stop;
    Advance({0, way.y, 0}, stop);
  }
  Vector3 side = AlongGround(way), start = center;
  float climbed = 0;
  bool walking = side.LengthSquared() > 1e-10f;
  if (walking) {
    bool blocked = false;
    climbed = Slide(side, blocked);
    if (blocked && way.y <= 0 && step > 0 && StepUp(side, start)) climbed = 0;
  }
  if (way.y > 0) {
    onGround_ = false;
  } else {
    Descend(climbed - way.y, walking);
  }
  obstacles_ = {};
}

// Out of what has moved into it, or what it was put into. Between things that leave it too little room it stays where
// it is: pushed from one to the other, it would tremble, and with it the view of who wears a headset.
void Walk::Leave() {
  const Vector3 before = center;
  for (int round = 0; round < 24; ++round) {
    Solid capsule = Capsule();
    Bounds near = capsule.bounds();
    near = {near.min - One * skin, near.max + One * skin};
    SolidGap deepest{skin - 2 * slack_};
    for (const Obstacle& obstacle : obstacles_) {
      if (!near.Meets(obstacle.bounds)) continue;
      SolidGap gap = Between(capsule, obstacle.solid, skin);
      if (gap.deep) {
        gap = WayOut(capsule, obstacle.solid);
        if (obstacle.solid.core == Solid::Core::Triangle && Dot(center - obstacle.solid.center, gap.normal) < 0)
          continue;
      } else if (FromBehind(obstacle.solid, gap.normal)) {
        continue;
      }
      if (gap.distance < deepest.distance) deepest = gap;
    }
    if (deepest.normal == Vector3{}) return;
    center += deepest.normal * (skin - deepest.distance);
  }
  center = before;
}

void Walk::Note(const Obstacle& obstacle, const Stop& stop, Vector3 way) {
  if (!obstacle.collider) return;
  for (const Hit& hit : hits_) {
    if (hit.collider == obstacle.collider) return;
  }
  float length = way.Length();
  hits_.push_back({obstacle.collider, stop.point, stop.normal, way / length, length - stop.distance});
}

bool Walk::Advance(Vector3 way, Stop& stop, bool noted) {
  float length = way.Length();
  if (length < 1e-7f) return false;
  Vector3 along = way / length;
  Solid capsule = Capsule();
  Bounds reach = capsule.bounds();
  reach.Add({reach.min + way, reach.max + way});
  reach = {reach.min - One * skin, reach.max + One * skin};
  const Obstacle* nearest = nullptr;
  stop.distance = length;
  for (const Obstacle& obstacle : obstacles_) {
    if (!reach.Meets(obstacle.bounds)) continue;
    // A little farther than the nearest one: of two that are met together, the more level one counts.
    float ahead = std::min(stop.distance + 1e-4f, length);
    auto touch = Sweep(capsule, along * ahead, obstacle.solid, skin, slack_);
    if (!touch || FromBehind(obstacle.solid, touch->normal)) continue;
    if (!nearest || touch->distance < stop.distance - 1e-4f || touch->normal.y > stop.normal.y) {
      stop = {nearest ? std::min(stop.distance, touch->distance) : touch->distance, touch->point, touch->normal};
      nearest = &obstacle;
    }
  }
  center += along * stop.distance;
  if (nearest && noted) Note(*nearest, stop, way);
  return nearest;
}

// Whether the edge that was met belongs to a level surface, like that of a step.
bool Walk::FlatOnTop(const Stop& stop) const {
  Vector3 inward = -AlongGround(stop.normal).Unit();
  Ray down{stop.point + inward * 0.01f + Up * 0.03f, -Up};
  float length = 0.06f;
  bool flat = false;
  for (const Obstacle& obstacle : obstacles_) {
    const Bounds& box = obstacle.bounds;
    if (down.origin.x < box.min.x || down.origin.x > box.max.x || down.origin.z < box.min.z ||
        down.origin.z > box.max.z) {
      continue;
    }
    if (auto touch = obstacle.solid.Cast(down, length)) {
      length = touch->distance;
      flat = Walkable(touch->normal);
    }
  }
  return flat;
}

// Goes sideways as far as it can, up ramps and along walls. Answers how much it rose.
float Walk::Slide(Vector3 side, bool& blocked) {
  float from = center.y;
  Vector3 ramps[6], walls[6];
  int rampCount = 0, wallCount = 0;
  for (int round = 0; round < 6 && side.LengthSquared() > 1e-12f; ++round) {
    Vector3 way = side;
    for (int i = 0; i < rampCount; ++i) way.y = std::max(way.y, -Dot(side, ramps[i]) / ramps[i].y);
    Stop stop;
    if (!Advance(way, stop)) break;
    side *= 1 - stop.distance / way.Length();
    if (Walkable(stop.normal)) {
      ramps[rampCount++] = stop.normal;
      continue;
    }
    blocked = true;
    Vector3 wall = AlongGround(stop.normal).Unit();
    if (wall == Vector3{}) break;  // a ceiling over a ramp
    float into = Dot(side, wall);
    if (into < 0) side -= wall * into;
    for (int i = 0; i < wallCount; ++i) {
      if (Dot(side, walls[i]) < -1e-6f) return center.y - from;  // into a corner
    }
    walls[wallCount++] = wall;
  }
  return center.y - from;
}

// Tries the same way once more from a step higher, and keeps the result if it led farther onto firm ground.
bool Walk::StepUp(Vector3 side, Vector3 start) {
  Vector3 reached = center, ahead = side.Unit();
  center = start;
  float feet = Feet() - skin;
  Stop stop;
  Advance({0, step, 0}, stop, false);
  float raised = center.y - start.y;
  bool blocked = false;
  if (raised > 1e-4f) {
    size_t noted = hits_.size();
    float climbed = Slide(side, blocked);
    hits_.resize(noted);
    bool farther = Dot(center - reached, ahead) > 1e-4f;
    if (farther && Advance({0, -(raised + climbed), 0}, stop, false)) {
      bool low = stop.point.y - feet <= step + 1e-3f;
      if (low && (Walkable(stop.normal) || FlatOnTop(stop))) return true;
    }
  }
  center = reached;
  return false;
}

void Walk::Descend(float length, bool walking) {
  constexpr float Probe = 0.002f;  // without a way down it still has to know whether it stands
  if (length < Probe) {
    Vector3 before = center;
    Stop stop;
    onGround_ = Advance({0, -Probe, 0}, stop, false) && (Walkable(stop.normal) || FlatOnTop(stop));
    center.y = std::max(center.y, before.y - std::max(length, 0.0f));
    return;
  }
  Vector3 before = center, way{0, -length, 0}, first;
  onGround_ = false;
  for (int round = 0; round < 4; ++round) {
    Stop stop;
    float left = way.Length();
    if (!Advance(way, stop)) break;
    // Walkers are carried by the edge of a step until past it; others slide off beyond it.
    if (Walkable(stop.normal) || (walking && FlatOnTop(stop))) {
      onGround_ = true;
      return;
    }
    way *= 1 - stop.distance / left;
    way -= stop.normal * Dot(way, stop.normal);
    if (round > 0 && Dot(way, first) < 0) {
      Vector3 crease = Cross(first, stop.normal).Unit();
      way = crease * Dot(way, crease);
    }
    first = stop.normal;
    if (way.y > -1e-6f) break;
  }
  // Wedged between steep walls it stands as well.
  onGround_ = before.y - center.y < length * 0.1f;
}
