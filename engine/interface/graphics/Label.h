#pragma once
#include "base/Event.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/graphics/Graphic.h"
#include "engine/interface/text/TextLayout.h"

// Changes a label's text each time the label sets it, while the label keeps it as it was given.
class TextChanger : public Object {
 public:
  virtual std::string Change(const std::string& text) = 0;
};

// Writes a text into its box. It can be measured as soon as it is made, drawn or not, shown or hidden.
class Label : public Graphic, public Sizer {
 public:
  Label() = default;
  Event<> rewritten;  // it has another text
  const std::string& text() const { return text_; }
  const TextFormat& format() const { return format_; }
  struct Margins {
    float left = 0, bottom = 0, right = 0, top = 0;
    bool operator==(const Margins&) const = default;
  };
  const Margins& margins() const { return margins_; }

  Label& SetText(std::string_view text);
  Label& SetFormat(const TextFormat& format);  // its colour is the label's own
  Label& SetFont(const Font& font) { return Set(&TextFormat::font, &font); }
  Label& SetSize(float size) { return Set(&TextFormat::size, size); }
  Label& SetBold(bool bold) { return Set(&TextFormat::bold, bold); }
  Label& SetItalic(bool italic) { return Set(&TextFormat::italic, italic); }
  Label& SetUpperCase(bool upper) { return Set(&TextFormat::upperCase, upper); }
  Label& SetEvenDigits(bool even) { return Set(&TextFormat::evenDigits, even); }
  Label& SetTags(bool tags) { return Set(&TextFormat::tags, tags); }
  Label& SetWrap(bool wrap) { return Set(&TextFormat::wrap, wrap); }
  Label& SetOverflow(Overflow overflow) { return Set(&TextFormat::overflow, overflow); }
  Label& SetAlign(AlignX x, AlignY y) { return Set(&TextFormat::alignX, x).Set(&TextFormat::alignY, y); }
  Label& SetMaxLines(int lines) { return Set(&TextFormat::maxLines, lines); }
  Label& SetLetterSpacing(float hundredths) { return Set(&TextFormat::letterSpacing, hundredths); }
  Label& SetLineSpacing(float hundredths) { return Set(&TextFormat::lineSpacing, hundredths); }
  Label& SetAutoSize(float smallest, float largest) {
    return Set(&TextFormat::smallest, smallest).Set(&TextFormat::largest, largest);
  }
  Label& SetMargins(const Margins& margins);
  Label& SetVisibleCharacters(int count);  // below 0: all of them
  Label& SetChanger(const Own<TextChanger>& changer);
  const Own<TextChanger>& changer() const { return changer_; }
  int visibleCharacters() const { return visible_; }

  // With its margins. The height follows from the width if it wraps.
  Vector2 Preferred(float width = TextLayout::Unlimited) const;
  const TextLayout& layout() const;                // in its box, counted from `corner()`
  Vector2 corner() const;                          // of the area without margins, in units of the box
  const std::string* LinkAt(Vector2 point) const;  // in units of the box; none beside links

  Sizes Wants(int axis) override;
  void OnEnable() override;
  void OnDisable() override;
  void OnResized() override;
  const Own<Material>& CommonMaterial() const override;  // one for each font

 protected:
  void Paint(Brush& brush) override;

 private:
  template <class T>
  Label& Set(T TextFormat::* field, std::type_identity_t<T> value) {
    if (!(format_.*field == value)) {
      format_.*field = value;
      Changed();
    }
    return *this;
  }
  void Changed();
  Vector2 Area() const;
  void PaintRules(Brush& brush, bool marks) const;

  std::string text_;
  TextFormat format_;
  Margins margins_;
  int visible_ = -1;
  Own<TextChanger> changer_;

  struct Laid {
    TextLayout layout;
    bool set = false, arranged = false;
    struct {
      float width = -1;
      Vector2 size;
    } measured[2];  // free, and within the last width
  };
  mutable Live<Laid> laid_;
};
