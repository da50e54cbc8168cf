#pragma once
#include "engine/device/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Wearer.h"

// What both eyes of somebody with a headset see, side by side.
inline void SaveEyes(Wearer& who, const std::string& name) {
  who.Run(1.5);
  who.headset.ShowEyes(900, 900);
  for (int i = 0; i < 3; ++i) who.stage.Frame();
  std::vector<Pixels> both;
  for (int eye = 0; eye < 2; ++eye) both.push_back(Device::Read(*who.headset.picture(eye)));
  who.headset.ShowEyes(0, 0);
  Picture::SaveStrip("headset-" + name + ".png", both, 2);
}
