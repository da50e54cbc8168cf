#pragma once
#include "app/space/media/QueltPdfLibrary.h"
#include "base/Task.h"

namespace Quelt::Creator {

// Words in a sheet that become a clue for whoever reads them.
struct DocClue {
  std::string block, words;
};

// A part of a document that is read and found as a whole.
struct DocSection {
  std::string id, title, text;
  int words = 0;  // that count for how long it takes to read
  std::vector<DocClue> clues;
  int page = 1;                                        // the first that holds some of it
  std::string Snippet(std::string_view needle) const;  // the words around it, in one line
};

// A document as pages that can be shown.
struct DocView {
  std::string reference, title;
  int version = 0;
  std::vector<std::string> keywords;
  std::vector<DocSection> sections;
  QueltPdfLibrary::PageList pdfPages;
  int PageCount() const { return std::max(static_cast<int>(pdfPages.size()), 1); }
  int Percent(const std::vector<std::string>& read) const;  // of its sections
};

// Reads documents once in each language, for all who show or search them.
class DocPages {
 public:
  using View = std::shared_ptr<const DocView>;
  static Task<View> Load(std::string reference, std::string language);  // none if it has no pages
  static void Drop(std::string_view reference);                         // it has changed
  static int CountWords(std::string_view text);
};

}  // namespace Quelt::Creator
