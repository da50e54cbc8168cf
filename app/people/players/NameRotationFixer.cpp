/*
 * On each late frame, points a label along the line from the main camera to it; without a camera,
 * or within 0.01 of it, nothing turns.
 */
#include "app/people/players/NameRotationFixer.h"

#include "app/network/NetView.h"
#include "engine/render/Camera.h"

Node& NameRotationFixer::turned() const {
  return node().Get<NetView>() && !node().children().empty() ? *node().children()[0] : node();
}

void NameRotationFixer::OnLateFrame() {
  Camera* eye = Camera::Main();
  if (!eye) return;
  Node& label = turned();
  Vector3 away = label.position() - eye->node().position();
  if (away.LengthSquared() > 1e-4f) label.SetRotation(Quaternion::Looking(away));
}
