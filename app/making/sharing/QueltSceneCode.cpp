/*
 * Reduces typed or pasted text to a bare scene code; length and alphabet are left to IsValid.
 */
#include "app/making/sharing/QueltSceneCode.h"

#include "base/Text.h"

namespace Quelt::Share {

std::string QueltSceneCode::Clean(std::string_view text) {
  std::string code;
  for (char32_t letter : Text::Characters(text)) {
    const bool dash = letter == '-' || letter == 0x2010 || letter == 0x2011 || letter == 0x2013;
    if (!dash && !Text::IsSpace(letter)) Text::Add(code, Text::Upper(letter));
  }
  return code;
}

std::string QueltSceneCode::Find(std::string_view text) {
  std::string pasted = Text::Trim(text);
  if (pasted.find("://") != std::string::npos) {
    // Query and fragment go first, since a slash inside them would pass for the last one:
    // "://x/ab-cd2345/?a=b/c" gives "ABCD2345".
    pasted = pasted.substr(0, pasted.find_first_of("?#"));
    while (pasted.ends_with('/')) pasted.pop_back();
    pasted = pasted.substr(pasted.rfind('/') + 1);
  }
  return Clean(pasted);
}

}  // namespace Quelt::Share
