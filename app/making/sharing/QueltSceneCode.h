#pragma once
#include <string>
#include <string_view>

namespace Quelt::Share {

// The short code that stands for a scene, as people type or paste it.
class QueltSceneCode {
 public:
  static constexpr size_t Length = 8;
  static constexpr std::string_view Alphabet = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";  // none looks like another
  static std::string Clean(std::string_view text);  // in capitals, without spaces and dashes
  static std::string Find(std::string_view text);   // also at the end of an address
  static bool IsValid(std::string_view code) { return code.size() == Length && !HasForeignCharacter(code); }
  static bool HasForeignCharacter(std::string_view code) {
    return code.find_first_not_of(Alphabet) != std::string_view::npos;
  }
};

}  // namespace Quelt::Share
