#pragma once
#include <string_view>

namespace Quelt::HeadsetHub {

// How a trainer's device finds our program on a headset.
inline constexpr std::string_view AppPackage = "com.quelt.app";
inline constexpr std::string_view HubSocket = "localabstract:quelt-hub";

}  // namespace Quelt::HeadsetHub
