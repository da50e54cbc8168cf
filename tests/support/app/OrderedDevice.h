#pragma once
#include "app/interface/screen/DeviceManager.h"

// While one lives, the program takes the device for such a one, also for what it builds at its start.
struct OrderedDevice {
  explicit OrderedDevice(DeviceManager::device device) { DeviceManager::Ordered = device; }
  ~OrderedDevice() { DeviceManager::Ordered = DeviceManager::AUTO; }
  OrderedDevice(const OrderedDevice&) = delete;
  OrderedDevice& operator=(const OrderedDevice&) = delete;
};
