/*
 * Turns a library entry into a pose for a given moment. Load fetches recorded data or looks up a
 * gesture or gait by its clip, then fits the trim into the length. Around brings a running clock
 * into the trimmed part, and At asks the chosen source for the pose, mirroring last.
 */
#include "app/activity/motions/MotionPiece.h"

namespace Quelt::Creator {

Task<std::shared_ptr<const MotionPiece>> MotionPiece::Load(QueltAnimations::Entry entry) {
  if (!entry) co_return nullptr;
  MotionPiece piece{.entry = entry};
  if (entry->IsMotion()) {
    piece.data = co_await QueltAnimations::LoadMotion(entry);
    if (!piece.data) co_return nullptr;
    piece.length = piece.data->Length();
  } else {
    piece.gesture = Gesture::Named(entry->clip);
    piece.gait = GaitStyle::Named(entry->clip);
    piece.length = entry->length;
  }
  piece.start = std::clamp(entry->trimStart, 0.0f, piece.length);
  piece.end = piece.length;
  // A trimEnd up to 0.01 leaves the end alone. Otherwise 0.05 s stay where the length allows it:
  // start 2, trimEnd 1 and length 5 give 2.05.
  if (entry->trimEnd > 0.01f) piece.end = std::min(std::max(entry->trimEnd, piece.start + 0.05f), piece.length);
  co_return std::make_shared<const MotionPiece>(std::move(piece));
}

float MotionPiece::Around(float time) const {
  // With speed 2, start 1, end 3 and time 2.5 this gives 1 + 5 - 2 * 2 = 2. The least span avoids
  // dividing by zero.
  const float span = std::max(end - start, 0.01f), passed = time * entry->speed;
  return start + passed - span * std::floor(passed / span);
}

Posing MotionPiece::PosingAt(float time) const {
  const Posing posing = gesture->PosingAt(time);
  return entry->mirror ? posing.Mirrored() : posing;
}

HumanPose MotionPiece::At(float time, const Humanoid& body, bool onTheSpot) const {
  HumanPose pose;
  // A clip that names neither gesture nor gait falls through to idling.
  if (data)
    pose = data->At(time, onTheSpot || entry->inPlace);
  else if (gesture)
    pose = gesture->At(time, body);
  else if (gait)
    pose = Gait(entry->GaitPace() * std::sqrt(body.size / 0.92f), body.size, *gait).At(time / length).Finish(body);
  else
    pose = Idle(time).Finish(body);
  return entry->mirror ? pose.Mirrored() : pose;
}

float MotionPiece::Pace(float size) const {
  constexpr float Goes = 0.3f;  // sizes: less is swaying about
  if (gait) return entry->GaitPace();
  const float way = data ? data->Travel() : 0;
  return way > Goes ? way * size / std::max(length, 0.01f) : 0;
}

}  // namespace Quelt::Creator
