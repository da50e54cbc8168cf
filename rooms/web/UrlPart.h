#pragma once
#include <string>
#include <string_view>

// A text as it stands in a path or a query of an address: all but letters, digits and -._~ is written in percent.
inline std::string UrlPart(std::string_view text) {
  std::string part;
  for (char letter : text) {
    auto code = static_cast<unsigned char>(letter);
    bool plain = (code >= 'a' && code <= 'z') || (code >= 'A' && code <= 'Z') || (code >= '0' && code <= '9') ||
                 std::string_view("-._~").find(letter) != std::string_view::npos;
    if (plain)
      part += letter;
    else
      part += {'%', "0123456789ABCDEF"[code >> 4], "0123456789ABCDEF"[code & 15]};
  }
  return part;
}
