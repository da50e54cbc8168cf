#pragma once
#include "app/blocks/language/RecordLists.h"

namespace Quelt::Creator {

// The documents that a creator may choose in blocks, tasks and rules: their own sheets, their PDFs, and what boards in
// the space show. The first who asks has the lists read; "creator.docs" changes when they are there.
struct DocChoices {
  static std::vector<NamedRecord> All();
  static bool BelongsHere(const std::string& reference);  // to the open scene
  static std::vector<NamedRecord> Bases();                // knowledge bases
  // The sections of a document that can be read as a whole. None until its pages are known; "creator.doc_sections"
  // changes then.
  static std::vector<NamedRecord> Sections(const std::string& reference);
  static void Boot();
};

}  // namespace Quelt::Creator
