#pragma once
#include "app/interface/screen/DeviceManager.h"
#include "tests/support/engine/Stage.h"

// From now on, the program runs on a device with fingers.
inline void AsPhone(Stage& stage) { stage.Add("Device").Add<DeviceManager>().myDevice = DeviceManager::MOBILE; }
