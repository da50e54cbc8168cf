#pragma once
#include <string_view>

namespace Quelt::HeadsetHub {

// How a trainer's device finds our program on a headset.
inline constexpr std::string_view AppPackage = "com.quelt.app";
inline constexpr std::string_view HubSocket = "localabstract:quelt-hub";
inline constexpr std::string_view PlayedProduct = "quelt";  // what a headset that is played in a window calls itself

}  // namespace Quelt::HeadsetHub
