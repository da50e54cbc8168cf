#pragma once
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/LetsNamesPast.h"
#include "app/people/pointing/StandsBefore.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

// Turns its node so that whoever looks can read it.
class CreatorBillboard final : public Component {
 public:
  // How high its letters, or what is as large as they should be, are in its units: then it has the size of words in the
  // room, and is smaller only where these would say nothing any more.
  float letters = 0;
  bool ofMakers = false;    // all such words are as large, from everywhere
  float fullFrom = 0;       // metres, in headsets: nearer than that it shrinks
  bool outOfFilms = false;  // a canvas that only players need: no post cuts it, behind a wall or somebody it is gone
  void OnLateFrame() override {
    Camera* camera = Camera::Main();
    if (outOfFilms) node().Get<Canvas>()->SetEnabled(!Quiet::Now() && (!camera || IsInSight(*camera)));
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
  bool IsInSight(const Camera& eye) {
    constexpr double Every = 0.3;                  // seconds
    constexpr float Aside = 0.25f, Before = 0.1f;  // metres: what is wider than a post hides it
    if (DeviceManager::IsHeadset()) return true;
    if (const double now = Clock::RealTime(); now >= nextLook_) {
      nextLook_ = now + Every;
      const Vector3 aside = eye.node().rotation() * Right * Aside;
      inSight_ = std::ranges::any_of(std::array{Vector3(), aside, -aside}, [&](Vector3 by) {
        return LetsNamesPast::Between(eye.node().position(), node().position() + by, Before);
      });
      inSight_ = inSight_ && !SomebodyStandsBefore(eye, node().position());
      OverWorld::Set(node(), inSight_);
    }
    return inSight_;
  }
  void KeepLetters(const Camera& eye, Vector3 away) {
    using UI::LettersInRoom;
    const float nearer = std::min(LettersInRoom::Farthest / LettersInRoom::SeemsAway(eye, away.Length()), 1.0f);
    const float around = node().parent() ? node().parent()->worldScale().y : 1;
    const float high = ofMakers ? LettersInRoom::OfNamesAt(eye, node().position())
                                : LettersInRoom::HeightAt(eye, eye.node().position() + away * nearer);
    const float size = high / (letters * around);
    if (std::abs(size - node().localScale().y) > 1e-4f * size) node().SetLocalScale(One * size);
  }

  double nextLook_ = 0;
  bool inSight_ = true;
};

}  // namespace Quelt::Creator
