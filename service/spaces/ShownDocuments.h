#pragma once
#include <set>
#include <string>
#include <string_view>

#include "service/routing/Routes.h"

// Lets people read PDFs of others if they may enter a scene that shows them.
namespace ShownDocuments {

// Only who may read a PDF can show it to others. Answers which of them the asker may show in `where` and hasn't yet:
// "scene:7", or a document that scenes use, "documents:doc_x". Ask it before the write, since it may take long.
std::set<int64_t> ToNote(Call& call, std::string_view where, const std::set<int64_t>& shown);
void Note(Database& database, std::string_view where, const std::set<int64_t>& allowed);

struct Document {
  std::string title, file;
  int64_t pages = 0;
};
// Finds a document by its number in a library, or by that of a scene's own file. A Refusal of 404 when the person may
// not see it.
Document ToRead(Call& call, Database& database, int64_t number);
// Whether a scene names it as it is saved now, or uses a document that does.
bool IsInScenes(Database& database, int64_t number);

}  // namespace ShownDocuments
