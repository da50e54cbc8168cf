#pragma once
#include <string>
#include <string_view>

#include "engine/interface/text/Face.h"

// The face of a label's text: a weight of the text face, or the icons. Never ends.
// "Inter", "Inter Medium", "Inter SemiBold", "Inter Bold", "Icons", "Icons Filled"
class Font {
 public:
  static const Font* Named(std::string_view name);  // none if there is no such font
  static const Font& Standard();                    // "Inter"
  static const Font& Icons(bool filled = false);

  const std::string& name() const { return name_; }
  // The cut drawn for a size, in units: large text has its own, and so have large icons. Bold asks for
  // semi-bold at least; a font that is as heavy stays what it is.
  Face::Id Cut(float size, bool bold = false, bool italic = false) const;

  // The face that draws a character which the text face lacks; none if no font has it.
  static Face::Id Other(char32_t character, bool bold);
  // The face that draws it as a small picture, as a variation selector behind it can ask for.
  static Face::Id Pictured(char32_t character);
  static constexpr const char* Emoji = "NotoColorEmoji.ttf";

 private:
  Font(std::string name, int weight) : name_(std::move(name)), weight_(weight) {}
  static const Font all_[6];

  std::string name_;
  int weight_;                      // 0 to 3; icons are below
  mutable Face::Id cuts_[16] = {};  // one more than the face's id, once known
};
