#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "app/files/downloads/QueltObjectKinds.h"

namespace Quelt::Library {

// How the library names kinds of files and writes folders: "Trips/2024", never with a slash at an end.
struct LibraryNames {
  using Kind = UI::QueltObjectKinds::Kind;
  static constexpr std::array Kinds{Kind::Model, Kind::Image, Kind::Video, Kind::Audio, Kind::Document};

  static Kind KindOf(std::string_view type);
  static std::string_view TypeFor(Kind kind);
  static std::vector<std::string> TypesFor(Kind kind);  // older files may have another
  static Kind Guess(std::string_view fileName);         // by its ending; Other where the library takes no such file
  static std::string Mime(Kind kind, std::string_view fileName);
  static std::vector<std::string> Extensions(Kind kind = Kind::Other);  // of all kinds where it isn't one of them

  static std::string Normalize(std::string_view path);
  static std::string Leaf(std::string_view path);
  static std::string Parent(std::string_view path);
  static std::string Join(std::string_view parent, std::string_view name);
  static bool Within(std::string_view path, std::string_view folder);
  static bool Same(std::string_view a, std::string_view b);
  static std::string Moved(std::string_view path, std::string_view from, std::string_view to);  // of what is within
  static bool Internal(std::string_view folder);  // features keep files of their own there
  static bool Reserved(std::string_view folder) { return Same(folder, "quelt"); }  // what is put below it is hidden
};

}  // namespace Quelt::Library
