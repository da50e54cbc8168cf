#pragma once
#include <array>
#include <string>

#include "app/interface/kit/QueltTheme.h"

struct ToolBoxBTN;

namespace Quelt::UI {

// The sorts of objects and files: the one vocabulary of every list, filter and card that shows them.
class QueltObjectKinds {
 public:
  enum class Kind : int32_t {
    Other,
    Model,
    Environment,
    Image,
    Video,
    Audio,
    Light,
    Camera,
    Text,
    Character,
    Effect,
    Document,
    Image360,
    Video360,
    Skybox,
    SpawnPoint,
    Point,
    Path
  };
  // As filters list them.
  static constexpr std::array<Kind, 18> All{
      Kind::Model,      Kind::Environment, Kind::Image,  Kind::Image360,  Kind::Video,    Kind::Video360,
      Kind::Audio,      Kind::Light,       Kind::Camera, Kind::Text,      Kind::Document, Kind::Skybox,
      Kind::SpawnPoint, Kind::Point,       Kind::Path,   Kind::Character, Kind::Effect,   Kind::Other};

  static Kind Of(std::string_view toolTypeName);  // of a placed element, such as "myimage"
  static Kind OfTool(int toolType);               // of a tile in the toolbox, by its mytype

  // Which of the plain shapes a tile places, if it does: they need no file. Otherwise a cube.
  enum class Shape : int32_t { Cube, Sphere, Capsule };
  static bool TryShape(const ToolBoxBTN* tile, Shape& shape);

  static Color Colour(Kind kind, const QueltTheme* theme);
  static std::string Glyph(Kind kind);     // a letter of the icon face
  static std::string_view Art(Kind kind);  // its large icon's name
  static std::string_view Key(Kind kind);  // of its name

  static bool NotAPicture(std::string_view address);  // but a model, a film, a sound ...
  static bool Undecodable(std::string_view address);  // a picture of a sort that can't be read here
};

}  // namespace Quelt::UI
