#pragma once
#include <string>
#include <vector>

#include "base/Task.h"

namespace Quelt::Creator {

// Writes A4 pages as a PDF: lines of text in any script, rules and pictures, one below the other. It starts a new page
// where one is full. Lengths are points, 1/72 inch.
//
//   KitPdf pdf;
//   pdf.Text("Clues", 20, KitPdf::Bold);
//   pdf.Picture(jpeg, 1280, 720, 240, "The footprint");
//   const std::string file = co_await KitPdf::Write(std::move(pdf));   // beside the main thread
class KitPdf {
 public:
  static constexpr float Width = 595, Height = 842, Margin = 48;
  static constexpr bool Bold = true;

  void NewPage() { steps_.push_back({.kind = Step::Page}); }
  void Need(float height) { steps_.push_back({.kind = Step::Room, .size = height}); }  // or a new page
  void Gap(float points) { steps_.push_back({.kind = Step::Space, .size = points}); }
  // Breaks lines where needed. Grey: 0 is black, 1 white. An empty text takes no room.
  void Text(std::string words, float size, bool bold = false, float grey = 0, float indent = 0);
  void Rule() { steps_.push_back({.kind = Step::Line}); }
  // As wide as asked, but no larger than a page. The file keeps the JPEG as it is.
  void Picture(std::string jpeg, int pixelsWide, int pixelsHigh, float maxWidth, std::string caption = {});

  static std::pair<int, int> SizeOf(std::string_view jpeg);  // in pixels; 0, 0 if it is none

  // For tables: a new page of any size, on which each text and rule has its place, from the lower left corner.
  void Sheet(float width, float height) { steps_.push_back({.kind = Step::Blank, .size = width, .indent = height}); }
  void TextAt(float x, float y, std::string words, float size, bool bold = false, float grey = 0);  // one line
  void RuleAt(float fromX, float toX, float y) {
    steps_.push_back({.kind = Step::PlacedLine, .size = toX, .indent = fromX, .y = y});
  }

  std::string Bytes() const;  // from any thread; the same each time
  static Task<std::string> Write(KitPdf pdf);

 private:
  friend class PdfPages;
  struct Step {
    enum Kind { Page, Room, Space, Words, Line, Image, Blank, PlacedWords, PlacedLine } kind;
    std::string text{};  // or the JPEG
    float size = 0;      // of the words, or how much
    bool bold = false;
    float grey = 0, indent = 0, y = 0;
    int wide = 0, high = 0;
    std::string caption{};
  };
  std::vector<Step> steps_;
};

}  // namespace Quelt::Creator
