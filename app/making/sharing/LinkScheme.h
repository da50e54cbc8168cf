#pragma once
#include <string>

// Tells the desktop of this person that links of Quelt, wherever they click one, are opened by this program.
class LinkScheme {
 public:
  static constexpr const char *File = "quelt.desktop", *Kind = "x-scheme-handler/quelt";
  static void Register(const std::string& program);
  // The desktop's list of who opens what, with us in it. Somebody else's choice stays.
  static std::string WithUs(std::string_view list);
};
