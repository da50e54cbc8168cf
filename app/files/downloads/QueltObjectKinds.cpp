#include "app/files/downloads/QueltObjectKinds.h"

#include <algorithm>

#include "app/backend/records/ToolBoxBTN.h"
#include "base/Text.h"

namespace Quelt::UI {

namespace {

using Kind = QueltObjectKinds::Kind;

struct Look {
  std::string_view key;
  ColorRole role;  // none: a colour of its own
  Color color;
  char32_t glyph;
  std::string_view art;
};
constexpr std::array<Look, 18> Looks{{
    {"objects.type.other", ColorRole::TextMuted, {}, 0xE53B, "layers_lg"},
    {"objects.type.model", ColorRole::Accent, {}, 0xEFC9, "view_in_ar_lg"},
    {"objects.type.environment", ColorRole::Success, {}, 0xE80B, "public_lg"},
    {"objects.type.image", ColorRole::Info, {}, 0xE3F4, "image_lg"},
    {"objects.type.video", ColorRole::None, {0.73f, 0.55f, 0.98f}, 0xE404, "movie_lg"},
    {"objects.type.audio", ColorRole::None, {0.42f, 0.86f, 0.65f}, 0xE050, "music_note_lg"},
    {"objects.type.light", ColorRole::Warning, {}, 0xE518, "light_mode_lg"},
    {"objects.type.camera", ColorRole::None, {0.98f, 0.62f, 0.45f}, 0xE412, "photo_camera_lg"},
    {"objects.type.text", ColorRole::None, {0.63f, 0.78f, 0.95f}, 0xE262, "text_fields_lg"},
    {"objects.type.character", ColorRole::None, {0.98f, 0.49f, 0.62f}, 0xF0D3, "person_lg"},
    {"objects.type.effect", ColorRole::None, {0.55f, 0.92f, 0.98f}, 0xE65F, "auto_awesome_lg"},
    {"objects.type.document", ColorRole::None, {0.95f, 0.80f, 0.45f}, 0xE873, "description_lg"},
    {"objects.type.image360", ColorRole::None, {0.36f, 0.78f, 0.92f}, 0xE5D0, "panorama_photosphere_lg"},
    {"objects.type.video360", ColorRole::None, {0.58f, 0.44f, 0.94f}, 0xE5D0, "panorama_photosphere_lg"},
    {"objects.type.skybox", ColorRole::None, {0.45f, 0.70f, 0.98f}, 0xE51C, "landscape_lg"},
    {"objects.type.spawnpoint", ColorRole::Success, {}, 0xE55C, "person_pin_circle_lg"},
    {"objects.type.point", ColorRole::TextSecondary, {}, 0xE55C, "location_on_lg"},
    {"objects.type.path", ColorRole::Warning, {}, 0xE55C, "route_lg"},
}};

const Look& LookOf(Kind kind) {
  auto index = static_cast<uint32_t>(kind);
  return Looks[index < Looks.size() ? index : 0];
}

constexpr std::array Tools{Kind::Model,       Kind::Image,    Kind::Video, Kind::Audio,
                           Kind::Camera,      Kind::Light,    Kind::Text,  Kind::Character,
                           Kind::Environment, Kind::Document, Kind::Model, Kind::SpawnPoint};
constexpr std::pair<std::string_view, Kind> ToolNames[] = {
    {"myobject", Kind::Model},   {"myenv", Kind::Environment}, {"myimage", Kind::Image},   {"myvideo", Kind::Video},
    {"myaudio", Kind::Audio},    {"mylight", Kind::Light},     {"mycamera", Kind::Camera}, {"mytext", Kind::Text},
    {"mychar", Kind::Character}, {"myeffect", Kind::Effect},   {"mypdf", Kind::Document},  {"PDF", Kind::Document}};

constexpr std::string_view NoPictures[] = {".mp4", ".mp3", ".glb", ".webm", ".pdf",  ".gltf", ".wav",
                                           ".ogg", ".obj", ".zip", ".aac",  ".flac", ".m4a",  ".fbx",
                                           ".avi", ".m4v", ".mov", ".stl",  ".mkv"};
constexpr std::string_view Undecoded[] = {".bmp", ".ico",  ".psd", ".gif",  ".heic", ".heif",
                                          ".jxl", ".avif", ".svg", ".tiff", ".tif",  ".tga"};

template <size_t Count>
bool EndsWithOne(std::string_view address, const std::string_view (&endings)[Count]) {
  address = address.substr(0, address.find_first_of("?#"));
  address.remove_prefix(address.rfind('/') + 1);  // nothing to remove without one
  size_t dot = address.rfind('.');
  if (dot == address.npos) return false;
  std::string ending = Text::Lower(address.substr(dot));
  return std::find(std::begin(endings), std::end(endings), ending) != std::end(endings);
}

}  // namespace

Kind QueltObjectKinds::Of(std::string_view toolTypeName) {
  for (auto [name, kind] : ToolNames) {
    if (name == toolTypeName) return kind;
  }
  return Kind::Other;
}

Kind QueltObjectKinds::OfTool(int toolType) {
  auto index = static_cast<uint32_t>(toolType);
  return index < Tools.size() ? Tools[index] : Kind::Other;
}

bool QueltObjectKinds::TryShape(const ToolBoxBTN* tile, Shape& shape) {
  shape = Shape::Cube;
  if (!tile || tile->objtype != ToolBoxBTN::myobject || !tile->link.empty()) return false;
  if (tile->builtinIndex < 0 || tile->builtinIndex > static_cast<int>(Shape::Capsule)) return false;
  shape = static_cast<Shape>(tile->builtinIndex);
  return true;
}

Color QueltObjectKinds::Colour(Kind kind, const QueltTheme* theme) {
  if (!theme) return {0.5f, 0.5f, 0.5f, 1};
  const Look& look = LookOf(kind);
  return look.role == ColorRole::None ? look.color : theme->Resolve(look.role);
}

std::string QueltObjectKinds::Glyph(Kind kind) {
  std::string glyph;
  ::Text::Add(glyph, LookOf(kind).glyph);
  return glyph;
}
std::string_view QueltObjectKinds::Art(Kind kind) { return LookOf(kind).art; }
std::string_view QueltObjectKinds::Key(Kind kind) { return LookOf(kind).key; }

bool QueltObjectKinds::NotAPicture(std::string_view address) { return EndsWithOne(address, NoPictures); }
bool QueltObjectKinds::Undecodable(std::string_view address) { return EndsWithOne(address, Undecoded); }

}  // namespace Quelt::UI
