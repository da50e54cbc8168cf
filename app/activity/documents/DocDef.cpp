/*
 * Takes references apart into the ids and numbers behind them, and works out from a document's own
 * fields what it is called, which block id is free and how many references its chapters hold.
 */
#include "app/activity/documents/DocDef.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

std::string DocRef::SheetId(std::string_view reference) {
  return IsSheet(reference) ? std::string(reference.substr(6)) : std::string();
}

int DocRef::PdfId(std::string_view reference) {
  return IsPdf(reference) ? Numbers::ParseInt(reference.substr(4)).value_or(0) : 0;
}

// "pdf:12" becomes "pdf_12". A number that can't be parsed counts as 0 and ends in an empty id.
std::string DocRef::LibraryId(std::string_view reference) {
  const int pdf = PdfId(reference);
  return pdf ? std::string(PdfItem) + std::to_string(pdf) : SheetId(reference);
}

std::optional<std::string> SheetBlock::PictureIn(std::string_view language) const {
  const std::string own = t == "picture" ? pictureFor.In(language) : "";
  return own.empty() ? picture : own;
}

std::string DocDef::Name() const {
  return title.IsEmpty() ? UI::QueltLoc::Get(IsKnowledge() ? "docs.kb.untitled" : "docs.sheet.untitled") : title.Get();
}

// With "b1" and "b3" taken it gives "b2", so the id of a removed block can come back.
std::string DocDef::NewBlockId() const {
  for (int number = 1;; ++number) {
    std::string free = "b" + std::to_string(number);
    if (std::ranges::find(blocks, free, &SheetBlock::id) == blocks.end()) return free;
  }
}

size_t DocDef::References() const {
  size_t count = 0;
  for (const DocChapter& chapter : chapters) count += chapter.docs.size();
  return count;
}

}  // namespace Quelt::Creator
