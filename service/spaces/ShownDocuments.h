#pragma once
#include <set>
#include <string>
#include <string_view>

#include "service/routing/Routes.h"

// Lets people read PDFs of others if they may enter a scene that shows them.
namespace ShownDocuments {

// The PDFs that a text names, as elements ("doc":12) and scripts ("pdf:12") do. It takes a while in a large one.
std::set<int64_t> NamedIn(std::string_view text);
// The documents that somebody names when they speak in a room: PDFs by their numbers, others by the letters of their
// names that nobody can guess.
std::set<std::string> NamesIn(std::string_view said);
// They are now shown by `where`: "scene:7", or a document that scenes use, "documents:doc_x". Only who may read a PDF
// can show it to others.
void Note(Call& call, Database& database, std::string_view where, const std::set<int64_t>& shown);

struct Document {
  std::string title, file;
  int64_t pages = 0;
};
// Finds a document by its number in a library, or by that of a scene's own file. A Refusal of 404 when the person may
// not see it.
Document ToRead(Call& call, Database& database, int64_t number);

}  // namespace ShownDocuments
