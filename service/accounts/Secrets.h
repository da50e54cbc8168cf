#pragma once
#include <string>
#include <string_view>

// Passwords, which are kept locked: slow to try, each with its own salt.
namespace Secrets {

inline constexpr size_t Shortest = 3, Longest = 128;  // characters; texts name them, too
std::string Locked(std::string_view password);
// As slow for a stored text that is empty, so that time doesn't tell who exists.
bool Opens(std::string_view password, const std::string& locked);

}  // namespace Secrets
