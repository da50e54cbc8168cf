#include "engine/render/Camera.h"
#include "headsets/pictures/FlatPicture.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/LedHeadset.h"
#include "tests/support/headsets/ChequeredWall.h"

using namespace Quelt::HeadsetHub;

namespace {

Pixels ToPixels(const VideoPicture& picture) {
  Pixels pixels(picture.width, picture.height);
  for (int y = 0; y < picture.height; ++y) {
    std::copy_n(&picture.rgba[static_cast<size_t>((picture.height - 1 - y) * picture.width) * 4], picture.width * 4,
                pixels.At(0, y));
  }
  return pixels;
}

}  // namespace

// What a wearer sees whom a trainer leads: the code while they pair, the pause, and the eye while somebody watches.
PICTURE("group") {
  TestHub hub;
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return Picture::Save(mila.stage, "group-stuck");
  std::vector<Pixels> moments;
  const auto show = [&] {
    mila.Run(1.2);
    mila.headset.ShowEyes(900, 900);
    for (int i = 0; i < 3; ++i) mila.stage.Frame();
    moments.push_back(Device::Read(*mila.headset.picture(0)));
    mila.headset.ShowEyes(0, 0);
  };
  hub.code = "004211";
  hub.pairer = "Mila";
  show();
  hub.code.reset();
  hub.orders.push_back(R"({"t":"quelt.pause","text":"Please look at me for a moment."})");
  show();
  hub.orders.push_back(R"({"t":"quelt.resume"})");
  hub.viewers = 1;
  show();
  Picture::SaveStrip("group.png", moments, 3);
}

// A wall of squares as a headset's display shows it, and as the trainer gets it.
PICTURE("group-lens") {
  const HeadsetLens& lens = HeadsetLens::Quest3;
  ToPixels(ChequeredWall::OnDisplay({lens.DisplayWidth, lens.DisplayHeight, 0, 0}, 3))
      .SavePng(Picture::Path("group-lens-raw.png"));
  const auto view =
      LensView::Build(&lens, FlatPicture::HFov, FlatPicture::VFov, FlatPicture::Yaw, FlatPicture::Pitch, false);
  ToPixels(FlatPicture(*view, 1280, 800).Draw(ChequeredWall::OnDisplay(view->Crop, 2)))
      .SavePng(Picture::Path("group-lens-flat.png"));
}
