#pragma once
#include <string>
#include <string_view>

// Marks that a room keeps for people, by their accounts: sent out, promoted, muted, or held still by those who keep
// order. They are in the room's properties, where only the service writes them.
namespace Marks {

inline constexpr std::string_view Ban = "ban:";
inline std::string Banned(std::string_view user) { return std::string(Ban).append(user); }
inline std::string Promoted(std::string_view user) { return std::string("promoted:").append(user); }
inline std::string Muted(std::string_view user) { return std::string("muted:").append(user); }
inline std::string Frozen(std::string_view user) { return std::string("frozen:").append(user); }

}  // namespace Marks
