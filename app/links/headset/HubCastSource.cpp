/*
 * Films the wearer's view with a second, hidden camera and hands the pictures to the hub's service
 * as NV12. Begin makes the camera and its targets; OnLateFrame then draws at the set pace,
 * converts the picture and asks for it to be read; OnRead passes it on when it arrives. One
 * picture is read at a time, and the number in cast_ keeps those of an earlier cast out of a later
 * one.
 */
#include "app/links/headset/HubCastSource.h"

#include "app/links/headset/HubOverlay.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/device/Device.h"
#include "engine/render/Blit.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "headsets/worn/HubBridge.h"

void HubCastSource::Begin(int width, int height, int picturesPerSecond) {
  End();
  Camera* eyes = QueltViewer::Camera();
  if (width < 1 || height < 1 || !eyes) return;
  if (!Shader::Find("Hidden/QUELT/HeadsetHub/RgbToNv12")) {
    return Log::Warning("[HeadsetHub] RgbToNv12 shader missing from the build");
  }
  constexpr int Step = 16, Most = 4096;  // encoders work in such squares
  // Rounds down to whole squares: 1000 becomes 992, and 10 would become 0, so the clamp lifts it
  // to 16.
  width = std::clamp(width / Step * Step, Step, Most);
  height = std::clamp(height / Step * Step, Step, Most);
  rgb_ = Make<RenderTarget>(width, height);
  rgb_->name = "HubCast RGB";
  // Four bytes in each pixel: it can be read as it is.
  nv12_ = Make<RenderTarget>(width / 4, height * 3 / 2, TargetOptions{{.smooth = false}, false});
  nv12_->name = "HubCast NV12";
  Node& node = eyes->node().AddHiddenChild("HubCast Camera");
  camera_ = node.Add<Camera>([&](Camera& camera) {
    camera.CopyFrom(*eyes);
    camera.ownView = camera.ownProjection = camera.ownCulling = std::nullopt;
    camera.viewport = {0, 0, 1, 1};
    camera.fieldOfView = FieldOfView;
    camera.aspect = static_cast<float>(width) / static_cast<float>(height);
    camera.SetTarget(rgb_);
  });
  // The engine must not draw it each frame by itself; OnLateFrame calls Render when a picture is
  // due.
  camera_->SetEnabled(false);
  every_ = 1.0 / std::clamp(picturesPerSecond, 10, 60);
  begun_ = next_ = Clock::RealTime();
  ++cast_;
}

void HubCastSource::End() {
  if (camera_) Destroy(camera_->node());
  camera_ = nullptr;
  rgb_ = nv12_ = nullptr;
}

void HubCastSource::OnLateFrame() {
  const double now = Clock::RealTime();
  if (!Running() || reading_ || now < next_) return;
  // Counted from now, so a slow frame isn't followed by a burst of pictures to catch up.
  next_ = now + every_;
  if (const Camera* eyes = QueltViewer::Camera()) {  // films darken the room around their wearer for a while
    camera_->layers = eyes->layers;
    camera_->clear = eyes->clear;
    camera_->background = eyes->background;
  }
  {
    std::optional<HubOverlay::ForOthers> others;
    if (overlay) others.emplace(*overlay);
    camera_->Render();
  }
  static const Own<Material> convert = Material::Of("Hidden/QUELT/HeadsetHub/RgbToNv12");
  convert->Set("_Size", Vector4{static_cast<float>(rgb_->width()), static_cast<float>(rgb_->height()), 0, 0});
  Blit(rgb_.Get(), *nv12_, convert.Get());
  reading_ = true;
  readingOf_ = cast_;
  Device::ReadLater(*nv12_, {this, &HubCastSource::OnRead});
}

void HubCastSource::OnRead(Pixels& nv12, bool good) {
  reading_ = false;
  auto* service = Quelt::HeadsetHub::HubBridge::Service;
  // End or a new Begin may have come while the picture was being read.
  if (!good || !Running() || readingOf_ != cast_ || !service) return;
  service->pushFrame(nv12.rgba, static_cast<int64_t>((Clock::RealTime() - begun_) * 1e6));
}
