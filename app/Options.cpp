#include "app/Options.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "base/Log.h"

std::string Options::Read(int count, const char* const* words) {
  for (int i = 1; i < count; ++i) {
    std::string_view name = words[i];
    if (name == "--help" || name == "--gallery" || name == "--hub") {
      (name == "--help" ? help : name == "--hub" ? hub : gallery) = true;
      continue;
    }
    if (name.starts_with("--param1=") || name.starts_with("--param2=")) {
      Log::Error(std::string("Param") + name[7] + ": " +
                 std::string(name.substr(9)));  // whoever starts the program may mark its log
      continue;
    }
    if (name.substr(std::min(name.find_first_not_of('"'), name.size())).starts_with("quelt://")) {
      link = name;
      continue;
    }
    std::string* text = name == "--device"    ? &device
                        : name == "--profile" ? &profile
                        : name == "--backend" ? &backend
                                              : nullptr;
    if (!text && name != "--window" && name != "--guests") return "unknown option " + std::string(name);
    if (i + 1 == count) return std::string(name) + " needs a value";
    std::string value = words[++i];
    if (text) {
      *text = value;
    } else if (name == "--guests") {
      guests = std::atoi(value.c_str());
      if (guests < 1 || guests > MostGuests)
        return "guests are 1 to " + std::to_string(MostGuests) + ", not \"" + value + "\"";
    } else if (std::sscanf(value.c_str(), "%dx%d", &width, &height) != 2 || width < 200 || height < 200) {
      return "a window is written like 1280x720, not \"" + value + "\"";
    }
  }
  if (!device.empty() && device != "desktop" && device != "phone" && device != "headset") {
    return "a device is desktop, phone or headset, not \"" + device + "\"";
  }
  if (profile.find_first_of("/.") != std::string::npos) return "a profile is named by letters and numbers";
  return "";
}
