#pragma once
#include "app/blocks/language/RecordLists.h"

namespace Quelt::Creator {

// The documents that a creator may choose in blocks, tasks and rules: their own sheets, their PDFs, and what boards in
// the space show. The first who asks has the lists read; "creator.docs" changes when they are there.
struct DocChoices {
  static std::vector<NamedRecord> All();
  static std::vector<NamedRecord> Bases();  // knowledge bases
  // What can be read as a whole in a document: none until its pages are known; "creator.doc_sections" changes then.
  static std::vector<NamedRecord> Sections(const std::string& reference);
  static void Boot();
};

}  // namespace Quelt::Creator
