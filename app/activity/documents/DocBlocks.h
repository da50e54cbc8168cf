#pragma once
#include "app/activity/documents/DocPages.h"
#include "engine/interface/graphics/Label.h"

class Image;

namespace Quelt::Creator {

// Draws the blocks of a sheet, one below the other.
class DocBlocks {
 public:
  enum Purpose : uint8_t {
    Read,     // a click opens pictures
    Picked,   // it chooses a block
    Measured  // pictures aren't fetched, and take no more than their own height
  };
  DocBlocks(std::string language, std::string highlight, Purpose purpose)
      : language_(std::move(language)), highlight_(std::move(highlight)), purpose_(purpose) {}
  Box* Draw(Node& column, const SheetBlock& block) const;  // none for what has no looks

 private:
  struct Style {
    float size = 21;
    Color colour = DocPages::Ink;
    bool bold = false, italic = false;
  };
  Label& Words(Node& parent, std::string_view words, const Style& style) const;
  std::string Say(const LocText& text, std::string_view fallback = {}) const {
    return DocPages::Say(text, language_, fallback);
  }
  Box& Heading(Node& column, const SheetBlock& block) const;
  Box& Paragraph(Node& column, const SheetBlock& block) const;
  Box& Picture(Node& column, const SheetBlock& block) const;
  Image& Art(Node& parent, const std::string& link, float height) const;
  static Task<> Show(std::string link, Ref<Image> art, bool opens);
  Box& Table(Node& column, const SheetBlock& block) const;
  Box& Steps(Node& column, const SheetBlock& block) const;
  Box& Callout(Node& column, const SheetBlock& block) const;
  Box& ItemProps(Node& column, const SheetBlock& block) const;

  std::string language_, highlight_;
  Purpose purpose_;
};

}  // namespace Quelt::Creator
