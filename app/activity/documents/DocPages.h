#pragma once
#include "app/activity/documents/DocDef.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"

class Box;
class Node;

namespace Quelt::Creator {

struct ItemDef;
struct ItemProperty;

// Words in a sheet that become a clue for whoever reads them.
struct DocClue {
  std::string block, words;
};

// A part of a document that is read and found as a whole: what stands below a heading, or a page of a PDF.
struct DocSection {
  std::string id, title, text;
  int words = 0;  // that count for how long it takes to read
  std::vector<DocClue> clues;
  int page = 1;                                        // the first that holds some of it
  float top = 0, bottom = 0;                           // where it lies there: shares of the page, from above
  std::string key;                                     // what searches look through; see SearchText
  std::string Snippet(std::string_view needle) const;  // the words around it, in one line
};

// A document as pages that can be shown, in one language. Whoever has one reads it and changes nothing.
struct DocView {
  std::string reference, language, title;
  int version = 0;
  bool isPdf = false, landscape = false;
  std::vector<std::string> keywords;
  std::vector<DocSection> sections;
  QueltPdfLibrary::PageList pdfPages;

  std::shared_ptr<const DocDef> sheet;  // none for a PDF
  std::vector<std::vector<const SheetBlock*>> sheetPages;
  std::vector<float> heights;      // of the sheet's blocks
  std::vector<float> pageHeights;  // more than a sheet's where a text is longer

  int PageCount() const { return std::max(static_cast<int>(isPdf ? pdfPages.size() : sheetPages.size()), 1); }
  float PageHeight(int page) const;
  int PageOf(std::string_view block) const;                 // 0: on none
  int Percent(const std::vector<std::string>& read) const;  // of its sections
};

// Lays documents out once in each language, for all who show or search them, and draws their pages.
class DocPages {
 public:
  static constexpr float PageWidth = 640, Margin = 40, Gap = 12;
  static constexpr Color Paper{0.975f, 0.968f, 0.949f}, Ink{0.12f, 0.15f, 0.19f}, InkSoft{0.36f, 0.40f, 0.46f},
      Rule{0.85f, 0.83f, 0.79f};  // the same in every theme
  using View = std::shared_ptr<const DocView>;

  // None if it has no pages. The words of a PDF may be many: only who reads or searches it asks for them.
  enum Depth : uint8_t { Pages, Words };
  static Task<View> Load(std::string reference, std::string language, Depth depth = Pages);
  static Task<> Prepare(View view, int page);  // done once that page can be drawn at once
  // At once. What was the same in an earlier layout isn't measured again.
  static View Layout(const DocDef& sheet, const std::string& language, const View& before = nullptr);
  static void Drop(const std::string& reference);           // it has changed
  static inline PerRun<Event<const std::string&>> Dropped;  // whoever shows it loads it again
  static void Boot();

  struct Look {
    std::string highlight;           // words that are marked
    bool fit = false;                // as large as the host allows
    bool grows = false;              // the host's width decides, and its height follows: for one that scrolls
    bool afar = false;               // a sheet takes the host's shape, and its words are as large as that allows
    Action<const SheetBlock&> pick;  // what a click on a block does
    std::string picked;              // the block that has a frame
  };
  // Clears the host and puts the page into it. It stays as it is until then.
  static Box& Draw(Node& host, const View& view, int page, const Look& look);
  static void Sharpen(Box& page, const View& view, int number);  // a PDF's, which is seen enlarged
  static void FitInto(const Box& host, Box& page);
  static float PageHeight(bool landscape) { return landscape ? PageWidth / 1.414f : PageWidth * 1.414f; }

  // ---- the words of a sheet
  static constexpr std::string_view Mark = "<mark=#FFD54A4D>";  // before what a search has found
  static std::string Say(const LocText& text, const std::string& language, std::string_view fallback = {});
  static std::string WordsOf(const SheetBlock& block, const std::string& language);  // as they are searched
  static std::vector<const ItemProperty*> Shown(const SheetBlock& block, const ItemDef& item);
  static std::string Rich(std::string_view words, std::string_view highlight = {});  // with its markup, for a label
  static std::string Styled(std::string_view words);    // only the tags that sheets know; others are seen as text
  static std::string Unstyled(std::string_view words);  // in one plain style
  static int CountWords(std::string_view text);
};

}  // namespace Quelt::Creator
