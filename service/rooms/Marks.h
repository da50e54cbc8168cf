#pragma once
#include <string>
#include <string_view>

// What a room remembers of people, by their accounts: whom those who keep order have sent out, promoted, muted and held
// still. It stands in the room's properties, where the service alone writes it.
namespace Marks {

inline constexpr std::string_view Ban = "ban:";
inline std::string Banned(std::string_view user) { return std::string(Ban).append(user); }
inline std::string Promoted(std::string_view user) { return std::string("promoted:").append(user); }
inline std::string Muted(std::string_view user) { return std::string("muted:").append(user); }
inline std::string Frozen(std::string_view user) { return std::string("frozen:").append(user); }

}  // namespace Marks
