/*
 * Turns text into placed glyphs with HarfBuzz and keeps the results for later calls. Shape looks
 * in the young generation, then in the old one, and otherwise has ShapeNow do the work. ShapeNow
 * walks the characters, picks a face and a script for each, and hands every stretch that shares
 * both to ShapeRun, which appends its glyphs in reading order. The cache, the large result and the
 * HarfBuzz buffer outlive the calls, which is why a returned reference holds only until the next
 * one.
 */
#include "engine/interface/text/Shaper.h"

#include <hb.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utf8.h>

#include <unordered_map>

#include "engine/interface/text/Font.h"

namespace {

struct ShapedKey {
  std::string text;
  uint32_t style;
};
struct KeyView {
  std::string_view text;
  uint32_t style;
};
// Both overloads must give the same value for the same text and style. Only then can a lookup by
// view find a stored key without building a string.
struct Hash {
  using is_transparent = void;
  size_t operator()(const KeyView& key) const {
    return std::hash<std::string_view>()(key.text) ^ key.style * 0x9E3779B97F4A7C15;
  }
  size_t operator()(const ShapedKey& key) const { return (*this)(KeyView{key.text, key.style}); }
};
struct Same {
  using is_transparent = void;
  template <class A, class B>
  bool operator()(const A& a, const B& b) const {
    return a.style == b.style && a.text == b.text;
  }
};
using Memory = std::unordered_map<ShapedKey, Shaped, Hash, Same>;

// Two generations: when the young one is full it becomes the old one, and what nobody asked for since goes.
constexpr size_t Room = 300'000;  // in glyphs
// The count covers the young generation alone and starts again when the generations change.
struct Cache {
  Memory young, old;
  size_t glyphs = 0;
  Shaped large;  // the last text that was too long to be kept
};

bool Unseen(UChar32 c) { return c < 32 || u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT); }

// Characters that take the face of the one before them.
bool Follows(UChar32 c) {
  // Combining marks start at U+0300. The early exit also keeps control characters and the soft
  // hyphen from following, although Unseen accepts them.
  if (c < 0x300) return false;
  int8_t kind = u_charType(c);
  return kind == U_NON_SPACING_MARK || kind == U_ENCLOSING_MARK || kind == U_COMBINING_SPACING_MARK || Unseen(c);
}

// Appends the glyphs of the bytes from "from" up to "to". HarfBuzz gets the whole text, so letters
// at the edge of a run still see their neighbours, and clusters are byte offsets into the whole
// text rather than into the run.
void ShapeRun(std::string_view text, size_t from, size_t to, Face::Id id, hb_script_t script,
              const Shaper::Style& style, Shaped& into) {
  static hb_buffer_t* buffer = hb_buffer_create();
  static const hb_language_t language = hb_language_from_string("en", -1);
  // Clearing also drops direction, script and language, so they have to be set after it.
  hb_buffer_clear_contents(buffer);
  hb_buffer_set_direction(buffer, style.back ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer, script);
  hb_buffer_set_language(buffer, language);
  // Glyphs of one grapheme share a cluster and clusters run in one direction, on which the
  // regrouping at the end relies.
  hb_buffer_set_cluster_level(buffer, HB_BUFFER_CLUSTER_LEVEL_MONOTONE_GRAPHEMES);
  hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()), static_cast<unsigned>(from),
                     static_cast<int>(to - from));
  // Contextual forms of the text face would turn "2x3" and "->" into other characters than were typed.
  static const hb_feature_t features[] = {{HB_TAG('c', 'a', 'l', 't'), 0, 0, HB_FEATURE_GLOBAL_END},
                                          {HB_TAG('t', 'n', 'u', 'm'), 1, 0, HB_FEATURE_GLOBAL_END}};
  // The pointer and the count select from the two features: plain text starts at the first, other
  // scripts skip it, and even digits add the second. With neither, the count is 0.
  bool plain = script == HB_SCRIPT_LATIN || script == HB_SCRIPT_COMMON;
  hb_shape(Face::Get(id).shaping(), buffer, plain ? features : features + 1,
           (plain ? 1u : 0u) + (style.evenDigits ? 1u : 0u));

  unsigned count = 0;
  const hb_glyph_info_t* info = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* place = hb_buffer_get_glyph_positions(buffer, nullptr);
  // Positions arrive as 16.16 fixed point, so 32768 becomes 0.5 of the font size.
  constexpr float Unit = 1.0f / 65536;
  auto add = [&](unsigned i) {
    float advance = static_cast<float>(place[i].x_advance) * Unit;
    if (text[info[i].cluster] == '\t') advance *= 4;
    into.glyphs.push_back({info[i].cluster, id, static_cast<uint16_t>(info[i].codepoint),
                           static_cast<float>(place[i].x_offset) * Unit, static_cast<float>(place[i].y_offset) * Unit,
                           advance});
    into.width += advance;
  };
  if (!style.back) {
    for (unsigned i = 0; i < count; ++i) add(i);
    return;
  }
  // Clusters are taken from the back, but glyphs within one keep their drawing order. With
  // clusters 4 2 2 0 the glyphs are added as 3, 1, 2, 0.
  for (unsigned end = count; end > 0;) {  // they come as they are drawn: the last letter first
    unsigned begin = end - 1;
    while (begin > 0 && info[begin - 1].cluster == info[end - 1].cluster) --begin;
    for (unsigned i = begin; i < end; ++i) add(i);
    end = begin;
  }
}

void ShapeNow(std::string_view text, const Shaper::Style& style, Shaped& into) {
  into.glyphs.clear();
  into.width = 0;
  Face::Id main = style.font->Cut(style.size, style.bold, style.italic);
  const Face& face = Face::Get(main);
  bool icons = style.font->name().starts_with("Icons");
  bool heavy = style.bold || style.font->name().ends_with("Bold");

  size_t from = 0;
  Face::Id id = main;
  hb_script_t script = HB_SCRIPT_LATIN;
  for (size_t at = 0; at < text.size();) {
    size_t start = at;
    // Plain ASCII in the main face just extends the run. A following 0xEF may begin the variation
    // selector, as after a digit that is meant as a picture, so that case takes the long way.
    if (static_cast<uint8_t>(text[at]) < 0x80 &&
        (at + 1 == text.size() || static_cast<uint8_t>(text[at + 1]) != 0xEF) && id == main &&
        script == HB_SCRIPT_LATIN && !icons) {
      ++at;
      continue;
    }
    UChar32 c;
    U8_NEXT_UNSAFE(text.data(), at, c);
    Face::Id wanted = id;
    hb_script_t written = script;
    bool pictured = text.substr(at).starts_with("\xEF\xB8\x8F");  // the variation selector for small pictures
    Face::Id picture = pictured ? Font::Pictured(static_cast<char32_t>(c)) : Face::None;
    if (picture != Face::None) {
      // A mark stays with the face before it if that face has it, and an unseen character stays in
      // any case. Thus a selector or joiner does not cut the run of its picture.
      wanted = picture;
    } else if (!(Follows(c) && (start == 0 || Unseen(c) || Face::Get(id).Has(static_cast<char32_t>(c))))) {
      wanted = main;
      if (!face.Has(static_cast<char32_t>(c))) {
        // The icons have no letters: those come from the text face.
        Face::Id text = icons ? Font::Standard().Cut(style.size, style.bold) : Face::None;
        wanted = text != Face::None && Face::Get(text).Has(static_cast<char32_t>(c))
                     ? text
                     : Font::Other(static_cast<char32_t>(c), heavy);
        // When no face has the character, the main one shapes it all the same.
        if (wanted == Face::None) wanted = main;
      }
      UErrorCode error = U_ZERO_ERROR;
      UScriptCode code = uscript_getScript(c, &error);
      // Common and inherited characters keep the script of the text before them. Below U+0250 all
      // count as Latin, so an ASCII space between two Arabic words starts a run of its own.
      if (code > USCRIPT_INHERITED) written = hb_script_from_string(uscript_getShortName(code), 4);
      if (c < 0x250) written = HB_SCRIPT_LATIN;
    }
    if (wanted == id && written == script) continue;
    if (start > from) ShapeRun(text, from, start, id, script, style, into);
    from = start;
    id = wanted;
    script = written;
  }
  if (from < text.size()) ShapeRun(text, from, text.size(), id, script, style, into);
}

}  // namespace

const Shaped& Shaper::Shape(std::string_view text, const Style& style) {
  static Cache cache;
  // Bold has its own bit because it also steers the choice of substitute faces, not just the cut.
  // Cut 5 in bold gives 5 * 8 + 2 = 42.
  uint32_t key = static_cast<uint32_t>(style.font->Cut(style.size, style.bold, style.italic)) << 3 |
                 (style.back ? 4u : 0u) | (style.bold ? 2u : 0u) | (style.evenDigits ? 1u : 0u);
  if (auto found = cache.young.find(KeyView{text, key}); found != cache.young.end()) return found->second;
  if (text.size() > 1000) {
    ShapeNow(text, style, cache.large);
    return cache.large;
  }
  Shaped shaped;
  // A hit in the old generation moves to the young one. It must be taken out before the
  // generations change, since that discards the old map.
  if (auto found = cache.old.find(KeyView{text, key}); found != cache.old.end()) {
    shaped = std::move(found->second);
    cache.old.erase(found);
  } else {
    ShapeNow(text, style, shaped);
  }
  // The 8 stands for the cost of an entry itself, so that many tiny or empty texts fill the cache
  // too. A label of 5 glyphs counts as 13.
  cache.glyphs += shaped.glyphs.size() + 8;
  if (cache.glyphs > Room) {
    cache.old = std::move(cache.young);
    cache.young.clear();
    cache.glyphs = shaped.glyphs.size() + 8;
  }
  return cache.young.emplace(ShapedKey{std::string(text), key}, std::move(shaped)).first->second;
}
