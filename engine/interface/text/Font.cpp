/*
 * Chooses the font file that draws a text: by weight, size and slant for the text and icon fonts,
 * by script for characters that these lack. Cut and Other turn the choice into file names, have
 * Face open them and keep the ids, even where nothing was found, so that later calls needn't
 * search. What they keep is written without a lock, so they belong to one thread.
 */
#include "engine/interface/text/Font.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <unordered_map>

namespace {

// Weights below 0 mark the icon fonts; Cut goes by the sign.
constexpr int OutlinedIcons = -2, FilledIcons = -1;
constexpr float LargeText = 28;  // from here on the display cut, drawn tighter and finer

Face::Id OpenText(int weight, bool italic, bool large) {
  static const char* const names[] = {"Regular", "Medium", "SemiBold", "Bold"};
  // "Regular" gives way to "Italic", while the other weights get it behind: weight 2, large and
  // italic, is InterDisplay-SemiBoldItalic.otf.
  std::string style = weight == 0 && italic ? "Italic" : names[weight];
  if (weight > 0 && italic) style += "Italic";
  return Face::Open((large ? "InterDisplay-" : "Inter-") + style + ".otf");
}

Face::Id OpenIcons(bool filled, int size) {
  const Face::Axis axes[] = {{"FILL", filled ? 1.0f : 0.0f}, {"opsz", static_cast<float>(size)}};
  return Face::Open("icons.ttf", axes);
}

// Named after their scripts: "Canadian_Aboriginal" is in NotoSansCanadianAboriginal.
void AddFacesOf(UScriptCode script, std::vector<std::string>& files) {
  std::string name = uscript_getName(script);
  std::erase(name, '_');
  if (script == USCRIPT_NKO) name = "NKo";
  if (script == USCRIPT_PHAGS_PA) name = "PhagsPa";
  // Either file may be absent; Other passes over those that don't exist.
  files.push_back("NotoSans" + name + "-Regular.ttf");
  files.push_back("NotoSerif" + name + "-Regular.ttf");
}

// The faces that may have a character, the likeliest first.
std::vector<std::string> Candidates(char32_t character) {
  UErrorCode error = U_ZERO_ERROR;
  const auto code = static_cast<UChar32>(character);
  UScriptCode script = uscript_getScript(code, &error);
  if (u_hasBinaryProperty(code, UCHAR_EMOJI_PRESENTATION)) return {Font::Emoji, "NotoSansSymbols2-Regular.ttf"};
  std::vector<std::string> files;
  switch (script) {
    case USCRIPT_HAN:
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA:
    case USCRIPT_HANGUL:
    case USCRIPT_BOPOMOFO: return {"wqy-microhei.ttc"};
    case USCRIPT_LATIN:
    case USCRIPT_GREEK:
    case USCRIPT_CYRILLIC: return {"NotoSans-Regular.ttf"};
    case USCRIPT_COMMON:
    case USCRIPT_INHERITED:
    case USCRIPT_UNKNOWN: {
      // The Arabic question mark serves several scripts, and looks right in a face of theirs.
      UScriptCode users[32];
      const int count = uscript_getScriptExtensions(code, users, std::size(users), &error);
      for (int i = 0; i < count && U_SUCCESS(error); ++i) {
        // The values up to USCRIPT_INHERITED stand for no script of their own, so no face is named
        // after them.
        if (users[i] > USCRIPT_INHERITED) AddFacesOf(users[i], files);
      }
      files.insert(files.end(), {"NotoSans-Regular.ttf", "NotoSansSymbols2-Regular.ttf", "NotoSansSymbols-Regular.ttf",
                                 "NotoSansMath-Regular.ttf", "wqy-microhei.ttc", Font::Emoji});
      return files;
    }
    default: AddFacesOf(script, files); return files;
  }
}

}  // namespace

// Standard and Icons rely on this order.
const Font Font::all_[6] = {{"Inter", 0},      {"Inter Medium", 1},      {"Inter SemiBold", 2},
                            {"Inter Bold", 3}, {"Icons", OutlinedIcons}, {"Icons Filled", FilledIcons}};

const Font* Font::Named(std::string_view name) {
  for (const Font& font : all_) {
    if (font.name_ == name) return &font;
  }
  return nullptr;
}

const Font& Font::Standard() { return all_[0]; }
const Font& Font::Icons(bool filled) { return all_[filled ? 5 : 4]; }

Face::Id Font::Cut(float size, bool bold, bool italic) const {
  int place;
  if (weight_ < 0) {
    // The limits lie halfway between the icon sizes: 27 still takes the cut for 24, 28 the one for
    // 32.
    place = size < 22 ? 0 : size < 28 ? 1 : size < 36 ? 2 : size < 44 ? 3 : 4;
  } else {
    // Large, bold and italic each add a bit: 30 units, bold and italic, give 1 + 2 + 4 = 7. From
    // weight 2 on, bold changes nothing and shares the place.
    place = (size >= LargeText ? 1 : 0) + (bold && weight_ < 2 ? 2 : 0) + (italic ? 4 : 0);
  }
  Face::Id& known = cuts_[place];
  if (known == 0) {
    static const int iconSizes[] = {20, 24, 32, 40, 48};
    Face::Id face = weight_ < 0 ? OpenIcons(weight_ == FilledIcons, iconSizes[place])
                                : OpenText(bold ? std::max(weight_, 2) : weight_, italic, size >= LargeText);
    // 0 means not asked yet, so ids are kept one higher. None would wrap to 0 that way; it is kept
    // as itself, so a missing file isn't tried again.
    known = static_cast<Face::Id>(face + 1);
    if (face == Face::None) known = Face::None;
  }
  return known == Face::None ? Face::None : static_cast<Face::Id>(known - 1);
}

Face::Id Font::Pictured(char32_t character) {
  static const Face::Id face = Face::Exists(Emoji) ? Face::Open(Emoji) : Face::None;
  // Without the file, Get gives the empty face, which has no character.
  return Face::Get(face).Has(character) ? face : Face::None;
}

// The first candidate that has the character wins. Its bold file is used only if it has the
// character too; otherwise bold text gets the regular face.
Face::Id Font::Other(char32_t character, bool bold) {
  static std::unordered_map<char32_t, std::pair<Face::Id, Face::Id>> known;
  auto found = known.find(character);
  if (found == known.end()) {
    std::pair<Face::Id, Face::Id> faces{Face::None, Face::None};
    for (const std::string& file : Candidates(character)) {
      if (!Face::Exists(file)) continue;
      Face::Id face = Face::Open(file);
      if (face == Face::None || !Face::Get(face).Has(character)) continue;
      faces = {face, face};
      std::string heavy = file;
      if (size_t at = heavy.rfind("-Regular"); at != std::string::npos) heavy.replace(at, 8, "-Bold");
      if (heavy != file && Face::Exists(heavy)) {
        Face::Id other = Face::Open(heavy);
        if (other != Face::None && Face::Get(other).Has(character)) faces.second = other;
      }
      break;
    }
    // Clearing ends all iterators into the map; found is set anew right after.
    if (known.size() > 50'000) known.clear();  // somebody sends everything there is
    found = known.emplace(character, faces).first;
  }
  return bold ? found->second.second : found->second.first;
}
