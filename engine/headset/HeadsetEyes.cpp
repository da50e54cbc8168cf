#include "engine/headset/HeadsetEyes.h"

#include "base/PerRun.h"
#include "engine/headset/Headset.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/render/Blit.h"
#include "engine/render/Camera.h"
#include "engine/render/EyePictures.h"
#include "engine/scene/Loop.h"

namespace {

PerRun<bool> draws;  // in place of the window's own cameras

// In the shape of the eye's picture, cut to that of the window.
void ShowInWindow(const RenderTarget& eye) {
  if (!Device::Window()) return;
  RenderTarget& screen = Device::Screen();
  const float shape = static_cast<float>(eye.width()) / static_cast<float>(eye.height()),
              window = static_cast<float>(screen.width()) / static_cast<float>(screen.height());
  Blit(&eye, screen, nullptr, 0,
       Matrix4::Pose({}, {}, {std::max(shape / window, 1.0f), std::max(window / shape, 1.0f), 1}));
  const TargetScope scope(screen);
  Frames::overlay()(screen);
}

void Draw() {
  const std::span<const HeadsetEye> eyes = Headset::Eyes();
  const HeadsetOrigin* origin = HeadsetOrigin::Current.Get();
  if (eyes.empty() != !*draws) {
    draws = !eyes.empty();
    if (Device::Window()) Frames::SetDrawsScreen(!*draws);
  }
  if (eyes.empty()) return;
  if (origin && origin->head && origin->offset) {
    const Node& room = *origin->offset;
    std::vector<EyePicture> pictures;
    for (const HeadsetEye& eye : eyes) {
      pictures.push_back({room.world().Point(eye.pose.position), room.rotation() * eye.pose.rotation, eye.left,
                          eye.right, eye.below, eye.above, eye.target});
    }
    // Pictures of other cameras may be seen in the room, as on the headset's panel.
    for (Camera* camera : Camera::All()) {
      if (camera->target()) Device::CatchUp(*camera->target());
    }
    DrawEyes(*origin->head, pictures);
    ShowInWindow(*eyes[0].target);
  }
  Headset::Shown();
}

}  // namespace

void HeadsetEyes::Begin() { Loop::Now().draw.Listen(Action<>(&Draw)); }
