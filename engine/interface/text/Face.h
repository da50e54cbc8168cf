#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

typedef struct FT_FaceRec_* FT_Face;
struct hb_font_t;

// A glyph as pixels, the top row first: one byte each, or four with the colours multiplied by the alpha. `left` and
// `top` say where its first pixel lies from the glyph's origin, `top` upwards.
struct GlyphPixels {
  int left = 0, top = 0, width = 0, height = 0;
  bool colored = false;
  std::vector<uint8_t> bytes;
};

// One cut of a font file, ready to shape and to draw. Lengths are shares of the font size. Opened ones stay for as
// long as the process; the main thread uses them.
class Face {
 public:
  Face() = default;
  Face(const Face&) = delete;
  ~Face();

  struct Axis {
    char tag[5];
    float value;
  };
  using Id = uint16_t;
  static constexpr Id None = 0xFFFF;

  // From the fonts that come with the program; the same file and axes give the same face. None, with a line in
  // the log, if the file is missing or damaged.
  static Id Open(const std::string& file, std::span<const Axis> axes = {});
  // The bytes must outlive the face. None if they are damaged.
  static std::unique_ptr<Face> Read(const std::string& name, std::span<const uint8_t> bytes,
                                    std::span<const Axis> axes = {});
  static bool Exists(const std::string& file);
  static const Face& Get(Id id);

  float ascent = 0.97f, descent = 0.24f;  // both upwards from nothing: descent is how far it hangs below
  float capHeight = 0.73f, xHeight = 0.55f;
  float underline = 0.12f, ruleHeight = 0.07f;  // the underline's middle below the baseline; any rule's thickness

  bool Has(char32_t character) const;
  // At a size in pixels, moved right by a share of a pixel. False if there is nothing to see.
  bool Draw(uint16_t glyph, float pixels, float shift, GlyphPixels& into) const;
  hb_font_t* shaping() const { return shaping_; }

 private:
  bool DrawColored(uint16_t glyph, float pixels, GlyphPixels& into) const;
  FT_Face face_ = nullptr;
  hb_font_t* shaping_ = nullptr;
  std::string name_;
};
