#pragma once
#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

#include "engine/device/Device.h"
#include "engine/headset/OpenXrHeadset.h"
#include "tests/openxr/StandIn.h"

// A real headset, as the program sees it: its runtime is a stand-in.
struct StandInRuntime {
  StandInRuntime() {
    const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    setenv("XR_RUNTIME_JSON", (folder + "/openxr-stand-in.json").c_str(), 1);
    Device::Target();  // there is something to draw with
    headset = OpenXrHeadset::Find();
    library_ = dlopen((folder + "/libopenxr-stand-in.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
    now = library_ ? static_cast<StandIn*>(dlsym(library_, "standInNow")) : nullptr;
    if (now) *now = {.handsThere = true};
  }
  ~StandInRuntime() {
    Headset::SetDevice(nullptr);
    headset.reset();
    if (library_) dlclose(library_);
  }
  std::unique_ptr<OpenXrHeadset> headset;
  StandIn* now = nullptr;  // none: it wasn't found

 private:
  void* library_ = nullptr;
};
