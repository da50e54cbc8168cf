/*
 * Opens font files with chosen axis values and gives out ids for them; through an id come
 * measures, a HarfBuzz font to shape with and glyphs as pixels. Open maps the file, Read builds a
 * FreeType face and a HarfBuzz font over the same bytes, and Get finds the result again. Both
 * libraries read the bytes in place, so the mapping is never undone. Drawing uses the glyph slot
 * of the FreeType face, so one face can't draw on two threads at once.
 */
#include "engine/interface/text/Face.h"

#include <fcntl.h>
#include <ft2build.h>
#include <hb-ot.h>
#include <hb.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include "base/Log.h"

// For a program at /a/bin/x this is /a/fonts. If the link can't be read, its path is empty and the
// folder becomes the relative "fonts".
const std::string& FontFolder() {
  static const std::string folder = [] {
    std::error_code error;
    return (std::filesystem::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "fonts").string();
  }();
  return folder;
}

namespace {

FT_Library Library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    Expect(FT_Init_FreeType(&made) == 0, "FreeType doesn't start");
    return made;
  }();
  return library;
}

// What Open was asked for and what came of it. None is kept too, so a missing or damaged file is
// tried and logged once.
struct Known {
  std::string key;
  Face::Id id;
};

// An id is a place in faces, so none may be removed or moved. The pointers keep references from
// Get valid while the list grows.
struct All {
  std::vector<std::unique_ptr<Face>> faces;
  std::vector<Known> known;
};

All& LoadedFaces() {
  static All all;
  return all;
}

// The pages are read when they are needed, and stay.
std::span<const uint8_t> Map(const std::string& path) {
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return {};
  struct stat about{};
  void* memory = MAP_FAILED;
  // An empty file can't be mapped, and ends as an empty span like a missing one.
  if (fstat(file, &about) == 0 && about.st_size > 0) {
    memory = mmap(nullptr, static_cast<size_t>(about.st_size), PROT_READ, MAP_PRIVATE, file, 0);
  }
  // The mapping outlasts the descriptor.
  close(file);
  if (memory == MAP_FAILED) return {};
  return {static_cast<const uint8_t*>(memory), static_cast<size_t>(about.st_size)};
}

// Makes keys like "icons.ttf FILL1.000000 opsz24.000000". The order of the axes counts: the same
// ones in another order open a second face.
std::string KeyOf(const std::string& name, std::span<const Face::Axis> axes) {
  std::string key = name;
  for (const Face::Axis& axis : axes) key += ' ' + std::string(axis.tag) + std::to_string(axis.value);
  return key;
}

}  // namespace

bool Face::Exists(const std::string& file) { return access((FontFolder() + "/" + file).c_str(), R_OK) == 0; }

// None and unknown ids get a face without glyphs, so callers can use Has, Draw and shaping without
// testing the id.
const Face& Face::Get(Id id) {
  static const Face& empty = *[] {
    auto* face = new Face;
    face->shaping_ = hb_font_get_empty();
    return face;
  }();
  All& all = LoadedFaces();
  return id < all.faces.size() ? *all.faces[id] : empty;
}

Face::Id Face::Open(const std::string& file, std::span<const Axis> axes) {
  All& all = LoadedFaces();
  std::string key = KeyOf(file, axes);
  for (const Known& known : all.known) {
    if (known.key == key) return known.id;
  }
  std::string path = FontFolder() + "/" + file;
  std::span<const uint8_t> bytes = Map(path);
  Id id = None;
  if (bytes.empty()) {
    Log::Error("[Fonts] Missing: " + path);
  } else if (auto face = Read(file, bytes, axes)) {
    id = static_cast<Id>(all.faces.size());
    all.faces.push_back(std::move(face));
  }
  all.known.push_back({std::move(key), id});
  return id;
}

Face::~Face() {
  hb_font_destroy(shaping_);
  if (face_) FT_Done_Face(face_);
}

std::unique_ptr<Face> Face::Read(const std::string& name, std::span<const uint8_t> bytes, std::span<const Axis> axes) {
  FT_Face opened = nullptr;
  FT_Error error = FT_New_Memory_Face(Library(), bytes.data(), static_cast<FT_Long>(bytes.size()), 0, &opened);
  // A scalable font needs units_per_EM above 0, as it is divided by below; a font of pictures
  // needs at least one size to start from.
  bool drawable = !error && (FT_IS_SCALABLE(opened) ? opened->units_per_EM > 0
                                                    : FT_HAS_COLOR(opened) && opened->num_fixed_sizes > 0);
  if (!drawable) {
    if (opened) FT_Done_Face(opened);
    Log::Error("[Fonts] " + name + " is damaged, or no font that can be drawn at any size");
    return nullptr;
  }
  auto face = std::make_unique<Face>();
  face->face_ = opened;
  face->name_ = name;
  if (!axes.empty()) {
    FT_MM_Var* variations = nullptr;
    if (FT_Get_MM_Var(opened, &variations) == 0) {
      std::vector<FT_Fixed> values;
      // FreeType wants a value for each axis of the font, in the font's order, so those not asked
      // for get their default. The values are 16.16: 24 becomes 1572864.
      for (FT_UInt i = 0; i < variations->num_axis; ++i) {
        FT_Fixed value = variations->axis[i].def;
        for (const Axis& axis : axes) {
          if (variations->axis[i].tag == FT_MAKE_TAG(axis.tag[0], axis.tag[1], axis.tag[2], axis.tag[3])) {
            value = static_cast<FT_Fixed>(axis.value * 65536);
          }
        }
        values.push_back(value);
      }
      FT_Set_Var_Design_Coordinates(opened, static_cast<FT_UInt>(values.size()), values.data());
      FT_Done_MM_Var(Library(), variations);
    }
  }

  // Each object holds its own reference to the one it was made from, so ours is dropped as soon as
  // the next exists.
  hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(bytes.data()), static_cast<unsigned>(bytes.size()),
                                   HB_MEMORY_MODE_READONLY, nullptr, nullptr);
  hb_face_t* tables = hb_face_create(blob, 0);
  hb_blob_destroy(blob);
  face->shaping_ = hb_font_create(tables);
  hb_face_destroy(tables);
  hb_font_set_scale(face->shaping_, 65536, 65536);  // positions come as 16.16 shares of the font size
  std::vector<hb_variation_t> variations;
  // Shaping needs the same axis values as drawing, or the widths wouldn't fit the outlines.
  for (const Axis& axis : axes) variations.push_back({hb_tag_from_string(axis.tag, 4), axis.value});
  if (!variations.empty()) {
    hb_font_set_variations(face->shaping_, variations.data(), static_cast<unsigned>(variations.size()));
  }
  hb_font_make_immutable(face->shaping_);

  // Fonts of pictures keep the default measures, and so does a scalable font where its tables give
  // no usable value.
  if (!FT_IS_SCALABLE(opened)) return face;
  float unit = 1.0f / opened->units_per_EM;
  if (opened->ascender > 0) {
    // FreeType's descender is negative below the baseline: -512 of 2048 units become a descent of
    // 0.25.
    face->ascent = opened->ascender * unit;
    face->descent = -opened->descender * unit;
  }
  if (opened->underline_thickness > 0) {
    face->underline = -opened->underline_position * unit;
    face->ruleHeight = opened->underline_thickness * unit;
  }
  if (auto* more = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(opened, FT_SFNT_OS2)); more && more->sCapHeight > 0) {
    face->capHeight = more->sCapHeight * unit;
    face->xHeight = more->sxHeight * unit;
  }
  return face;
}

bool Face::Has(char32_t character) const {
  hb_codepoint_t glyph;
  // Glyph 0 stands for missing characters, so it doesn't count.
  return hb_font_get_nominal_glyph(shaping_, character, &glyph) && glyph != 0;
}

bool Face::Draw(uint16_t glyph, float pixels, float shift, GlyphPixels& into) const {
  // Set first, so that a glyph which fails below has no width or height.
  into.width = into.height = 0;
  into.colored = false;
  if (face_ && !FT_IS_SCALABLE(face_)) return DrawColored(glyph, pixels, into);
  if (!face_ || !(pixels > 0) || pixels > 2000) return false;
  // Sizes are in 64ths of a point, and at 72 dpi a point is a pixel: 13.5 pixels are 864.
  if (FT_Set_Char_Size(face_, 0, static_cast<FT_F26Dot6>(std::lround(pixels * 64)), 72, 72)) return false;
  // Hints would pull stems to whole pixels, each by another amount: uneven letters at every size but a few.
  if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) return false;
  FT_GlyphSlot slot = face_->glyph;
  if (slot->format != FT_GLYPH_FORMAT_OUTLINE || slot->outline.n_points == 0) return false;
  // Moved before it is rendered, so that the smoothing shows the share of a pixel: 0.25 is 16 of
  // 64.
  FT_Outline_Translate(&slot->outline, static_cast<FT_Pos>(std::lround(shift * 64)), 0);
  FT_BBox box;
  FT_Outline_Get_CBox(&slot->outline, &box);
  if (box.xMax - box.xMin > 4096 * 64 || box.yMax - box.yMin > 4096 * 64) return false;  // only broken fonts ask that
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return false;
  const FT_Bitmap& bitmap = slot->bitmap;
  into.left = slot->bitmap_left;
  into.top = slot->bitmap_top;
  into.width = static_cast<int>(bitmap.width);
  into.height = static_cast<int>(bitmap.rows);
  into.bytes.resize(bitmap.width * bitmap.rows);
  if (into.bytes.empty()) return false;
  // Copied row by row, since a row of FreeType's may take more bytes than it has pixels.
  for (unsigned row = 0; row < bitmap.rows; ++row) {
    std::memcpy(into.bytes.data() + row * bitmap.width, bitmap.buffer + static_cast<ptrdiff_t>(row) * bitmap.pitch,
                bitmap.width);
  }
  return true;
}

// Such glyphs are pictures of one size, which shrink to the one wanted: each pixel is the mean of what it covers.
bool Face::DrawColored(uint16_t glyph, float pixels, GlyphPixels& into) const {
  // The first of the font's sizes is taken, whatever size is wanted.
  if (!(pixels > 0) || pixels > 2000 || FT_Select_Size(face_, 0) || FT_Load_Glyph(face_, glyph, FT_LOAD_COLOR))
    return false;
  const FT_GlyphSlot slot = face_->glyph;
  const FT_Bitmap& picture = slot->bitmap;
  int wide = static_cast<int>(picture.width), high = static_cast<int>(picture.rows);
  if (slot->format != FT_GLYPH_FORMAT_BITMAP || picture.pixel_mode != FT_PIXEL_MODE_BGRA || wide <= 0 || high <= 0 ||
      wide > 1000 || high > 1000)
    return false;
  // A picture made for 100 pixels and wanted at 20 shrinks by 0.2. The second bound keeps the
  // longer side within 1000.
  float scale = std::min(pixels / std::max<float>(face_->size->metrics.y_ppem, 1),
                         1000.0f / static_cast<float>(std::max(wide, high)));
  into.colored = true;
  into.width = std::max(static_cast<int>(std::lround(static_cast<float>(wide) * scale)), 1);
  into.height = std::max(static_cast<int>(std::lround(static_cast<float>(high) * scale)), 1);
  into.left = static_cast<int>(std::lround(static_cast<float>(slot->bitmap_left) * scale));
  into.top = static_cast<int>(std::lround(static_cast<float>(slot->bitmap_top) * scale));
  into.bytes.assign(static_cast<size_t>(into.width * into.height) * 4, 0);
  for (int y = 0; y < into.height; ++y) {
    // From 100 rows to 20, row 3 covers 15 up to 20. When a picture grows, the span could be
    // empty; top + 1 keeps one row in it, and so count above 0.
    int top = y * high / into.height, bottom = std::max((y + 1) * high / into.height, top + 1);
    for (int x = 0; x < into.width; ++x) {
      int left = x * wide / into.width, right = std::max((x + 1) * wide / into.width, left + 1);
      int sum[4] = {}, count = (right - left) * (bottom - top);
      for (int row = top; row < bottom; ++row) {
        const uint8_t* from =
            picture.buffer + static_cast<ptrdiff_t>(row) * picture.pitch + static_cast<ptrdiff_t>(left) * 4;
        // Even 1000 * 1000 pixels of 255 fit into an int. The colours are already multiplied by
        // the alpha, so their plain mean is right.
        for (int i = 0; i < (right - left) * 4; ++i) sum[i & 3] += from[i];
      }
      uint8_t* to = &into.bytes[static_cast<size_t>(y * into.width + x) * 4];
      for (int i = 0; i < 4; ++i) to[i] = static_cast<uint8_t>(sum[i == 3 ? 3 : 2 - i] / count);  // blue came first
    }
  }
  return true;
}
