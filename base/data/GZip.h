#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace GZip {
std::string Pack(std::string_view bytes);
// None if it is damaged, or would become larger than the limit.
std::optional<std::string> Unpack(std::string_view bytes, size_t most = 256 << 20);
}  // namespace GZip
