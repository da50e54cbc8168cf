/*
 * Moves a node between its first pose and wherever a game sends it. The private pose is the goal,
 * not where the node is now, so asking again for the same glide leaves the running one alone.
 */
#include "app/worlds/ObjectReseter.h"

#include "engine/animation/Tween.h"

void ObjectReseter::OnCreate() {
  originalPosition = position_ = node().position();
  originalRotation = rotation_ = node().rotation();
  parent = node().parent();
}

void ObjectReseter::ResetObject() {
  if (parent && node().parent() != parent) node().SetParent(parent.Get());
  GoTo(originalPosition, originalRotation, 0);
}

void ObjectReseter::GoTo(Vector3 position, Quaternion rotation, float seconds, float delay) {
  const bool onItsWay = position == position_ && rotation == rotation_;
  if (seconds > 0 && onItsWay) return;
  position_ = position;
  rotation_ = rotation;
  // Belongs to the previous goal. Whoever wants to hear of this arrival must set Arrived after
  // calling GoTo.
  Arrived = {};
  Tween::StopAll(node());
  if (seconds <= 0) {
    node().SetPosition(position);
    node().SetRotation(rotation);
    return;
  }
  Tween::MoveTo(node(), position, seconds).SetDelay(delay);
  Tween::TurnTo(node(), rotation, seconds).SetDelay(delay).OnDone({this, [this] { Arrived(); }});
}
