#pragma once
#include "base/data/Settings.h"

namespace Quelt::UI {

// Whether people want to read what is told to them. Kept on the device.
class QueltSubtitles {
 public:
  static constexpr std::string_view Key = "quelt.subtitles";
  static bool On() { return Settings::Int(Key, 1) == 1; }
  static void Set(bool on) { Settings::SetInt(Key, on); }
};

}  // namespace Quelt::UI
