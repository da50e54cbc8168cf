#pragma once
#include <string>

#include "base/data/Json.h"

class Database;
class Storage;

// Facts about each uploaded file: its owner, its size, and how many pages a PDF has. Pages are counted once, when the
// file comes, since a PDF may take long to read.
namespace Uploads {

constexpr int64_t LeastOfFile = 8 << 10;  // for its place on the disk, however small it is

void AddTable(Storage& storage);  // after those of the library and the elements
// False when the person would then have more than so many bytes of files.
bool Note(Database& database, const std::string& link, int64_t person, size_t bytes, int64_t most);
int64_t BytesOf(Database& database, int64_t person);
void Forget(Database& database, const std::string& name);  // its folder's

void NotePages(Database& database, const std::string& link, int pages);
int64_t Pages(Database& database, const std::string& link);  // 0 for anything but a PDF
Json ListPages(const std::string& link, int64_t count);      // as records have them: each with its picture

}  // namespace Uploads
