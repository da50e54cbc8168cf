#pragma once
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

// Turns its node so that whoever looks can read it.
class CreatorBillboard final : public Component {
 public:
  // How high its letters, or what is as large as they should be, are in its units: then it has the size of words in the
  // room, and is smaller only where these would say nothing any more.
  float letters = 0;
  float fullFrom = 0;       // metres, in headsets: nearer than that it shrinks
  bool outOfFilms = false;  // a canvas that only players need
  void OnLateFrame() override {
    if (outOfFilms) node().Get<Canvas>()->SetEnabled(!Quiet::Now());
    Camera* camera = Camera::Main();
    if (!camera) return;
    const Vector3 away = node().position() - camera->node().position();
    const float distance = away.Length();
    if (distance < 0.01f) return;
    // On a screen, what is turned to the eye would lean near the edges.
    node().SetRotation(DeviceManager::IsHeadset() ? Quaternion::Looking(away) : camera->node().rotation());
    if (!DeviceManager::IsHeadset()) {
      if (letters > 0) KeepLetters(*camera, away);
    } else if (fullFrom > 0) {
      node().SetLocalScale(One * std::min(distance / fullFrom, 1.0f));
    }
  }

 private:
  void KeepLetters(const Camera& eye, Vector3 away) {
    using UI::LettersInRoom;
    const float nearer = std::min(LettersInRoom::Farthest / away.Length(), 1.0f);
    const float around = node().parent() ? node().parent()->worldScale().y : 1;
    const float size = LettersInRoom::HeightAt(eye, eye.node().position() + away * nearer) / (letters * around);
    if (std::abs(size - node().localScale().y) > 1e-4f * size) node().SetLocalScale(One * size);
  }
};

}  // namespace Quelt::Creator
