#pragma once
#include <string>
#include <string_view>

namespace Secrets {

std::string RandomWord(size_t bytes);        // in letters that fit into addresses
std::string Hash(std::string_view key);      // for keys that are random already
std::string Locked(std::string_view password);  // slow on purpose, with its own salt
// As slow for a stored text that is empty, so that time doesn't tell who exists.
bool Opens(std::string_view password, const std::string& locked);

}  // namespace Secrets
