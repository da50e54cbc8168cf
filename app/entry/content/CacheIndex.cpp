/*
 * Remembers which file in the cache folder holds which link, in a map backed by an index with one
 * JSON record per line. A worker reads and tidies the index from construction on, and the first
 * use waits for it through Names, which must come before any touch of the map. New entries are
 * appended as lines, while removals rewrite the whole index.
 */
#include "app/entry/content/CacheIndex.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <unordered_set>

#include "app/entry/content/Link.h"
#include "base/Files.h"
#include "base/Hash.h"
#include "base/Record.h"
#include "base/Text.h"
#include "base/Workers.h"

namespace {

struct ObjectJsonData {
  std::string link, clientName;
  FIELDS(link, clientName)
};

// Most lines stand as they were written here; others take the long way.
bool ReadLine(std::string_view line, ObjectJsonData& into) {
  constexpr std::string_view Begin = "{\"link\":\"", Between = "\",\"clientName\":\"", End = "\"}";
  // A backslash means an escape that only the full reader resolves; this shortcut copies the
  // characters as they are.
  if (line.starts_with(Begin) && line.ends_with(End) && line.find('\\') == line.npos) {
    size_t middle = line.find(Between, Begin.size());
    if (middle != line.npos) {
      into.link = line.substr(Begin.size(), middle - Begin.size());
      // For link "a" and name "b.png" the line has 33 characters and the middle is at 10: the name
      // starts at 26 and is 33 - 2 - 10 - 16 = 5 long.
      into.clientName = line.substr(middle + Between.size(), line.size() - End.size() - middle - Between.size());
      // A further quote hints at more fields or another layout, which is left to the full reader.
      if (into.clientName.find('"') == std::string::npos && into.link.find('"') == std::string::npos) return true;
    }
  }
  Reading<ObjectJsonData> read = Record::Read<ObjectJsonData>(line);
  if (read) into = std::move(*read);
  return read && true;
}

std::string Line(const std::string& link, const std::string& name) { return Record::Write(ObjectJsonData{link, name}) + "\n"; }

}  // namespace

CacheIndex::CacheIndex(std::string folder, uint64_t ceiling) : folder_(std::move(folder)) {
  // The task captures copies and not this object, and the shared pointer keeps it alive until the
  // worker has run it.
  auto open = std::make_shared<std::packaged_task<Map()>>([folder = folder_, ceiling] { return Open(folder, ceiling); });
  opening_ = open->get_future();
  Workers::Do([open] { (*open)(); });
}

CacheIndex::Map& CacheIndex::Names() {
  // The future is valid until its result is taken, so the first call may block and later ones go
  // straight to the map.
  if (opening_.valid()) names_ = opening_.get();
  return names_;
}

std::string CacheIndex::NameFor(std::string_view link) {
  if (link.empty()) return "";
  // The same link gives the same name in every run: 12 bytes of the hash as 24 hex digits, and
  // then the link's extension.
  return Text::Hex(Hash::Sha1(link).substr(0, 12)) + Link::Extension(link);
}

// What lies in the folder, without the oldest files if it had grown too large.
std::vector<CacheIndex::Found> CacheIndex::Trimmed(const std::string& folder, uint64_t ceiling) {
  std::vector<Found> files;
  DIR* directory = ::opendir(folder.c_str());
  if (!directory) return files;
  while (dirent* entry = ::readdir(directory)) {
    // The index itself is left out, so it neither counts towards the size nor gets trimmed.
    if (entry->d_name[0] != '.' && entry->d_name != FileName) files.push_back({entry->d_name, 0, 0});
  }
  constexpr size_t Together = 256;
  // Rounded up, so 600 files make 3 pieces, the last with 88. Each piece writes to its own entries
  // and needs no lock.
  Workers::Each((files.size() + Together - 1) / Together, [&](size_t piece) {
    for (size_t i = piece * Together; i < std::min(files.size(), (piece + 1) * Together); ++i) {
      struct stat about;
      if (::fstatat(::dirfd(directory), files[i].name.c_str(), &about, 0) != 0) continue;
      files[i].size = static_cast<uint64_t>(about.st_size);
      files[i].written = about.st_mtim.tv_sec;
    }
  });
  // What was being written when the program was killed.
  std::erase_if(files, [&](const Found& file) {
    // Younger ones are kept, as they may still be being written. The file is unlinked only if both
    // tests before it hold, and leaves the list only if that worked.
    return file.name.ends_with(".aside") && file.written < ::time(nullptr) - 3600 && ::unlinkat(::dirfd(directory), file.name.c_str(), 0) == 0;
  });
  uint64_t total = 0;
  for (const Found& file : files) total += file.size;
  if (total > ceiling) {
    std::sort(files.begin(), files.end(), [](const Found& a, const Found& b) { return a.written < b.written; });
    // Trimming aims at a share of the ceiling, oldest files first, and not at the ceiling itself.
    uint64_t wanted = static_cast<uint64_t>(static_cast<double>(ceiling) * CacheIndex::TrimTo), before = total;
    size_t gone = 0;
    for (Found& file : files) {
      if (total <= wanted) break;
      // A file that can't be removed still counts towards the total, and the next one is tried.
      if (::unlinkat(::dirfd(directory), file.name.c_str(), 0) != 0) continue;
      total -= file.size;
      // Without its name the file isn't found by Open, which then drops its line from the index.
      file.name.clear();
      ++gone;
    }
    Log::Info("[QueltCacheTrim] removed " + std::to_string(gone) + " cached file(s), " + std::to_string((before - total) >> 20) +
              " MB, leaving " + std::to_string(total >> 20) + " MB");
  }
  ::closedir(directory);
  return files;
}

CacheIndex::Map CacheIndex::Open(const std::string& folder, uint64_t ceiling) {
  std::unordered_set<std::string> there;
  for (Found& file : Trimmed(folder, ceiling)) there.insert(std::move(file.name));
  Map names;
  const std::string path = folder + std::string(FileName);
  if (!Files::Exists(path)) return names;
  std::optional<std::string> text = Files::Read(path);
  if (!text) {
    Log::Error("CacheSystem: failed to read objects.json; treating cache as empty.");
    return names;
  }
  // A line that was cut off must not swallow the next one.
  bool untidy = !text->empty() && text->back() != '\n';
  std::unordered_map<std::string, int> users;  // of a file, in small letters
  size_t at = 0;
  ObjectJsonData line;
  while (at < text->size()) {
    // The last line may lack its end; the size of the text then serves as its end, and the step
    // past it finishes the loop.
    size_t end = std::min(text->find('\n', at), text->size());
    std::string_view one = std::string_view(*text).substr(at, end - at);
    at = end + 1;
    if (one.ends_with('\r')) one.remove_suffix(1);
    // The order counts: reading fills the line that the other tests look at, and entering it into
    // the map comes last. Of two lines for one link the first wins.
    if (!ReadLine(one, line) || line.link.empty() || !there.contains(line.clientName) ||
        !names.try_emplace(line.link, line.clientName).second) {
      untidy = true;
      continue;
    }
    ++users[Text::Lower(line.clientName)];
  }
  // If two links claim "A.png" and "a.png", the count is 2 and both go, as nothing tells whose
  // picture the file holds.
  size_t shared = std::erase_if(names, [&](const auto& one) { return users[Text::Lower(one.second)] > 1; });
  if (shared) Log::Warning("CacheSystem: " + std::to_string(shared) + " cached links shared a file name; they will be fetched again.");
  // An index that was read without a flaw isn't written again.
  if (shared || untidy) Write(folder, names);
  return names;
}

bool CacheIndex::Write(const std::string& folder, const Map& names) {
  std::string text;
  for (const auto& [link, name] : names) text += Line(link, name);
  bool written = Files::Write(folder + std::string(FileName), text);
  if (written) Log::Info("CacheSystem: compacted objects.json to " + std::to_string(names.size()) + " unique entries.");
  else Log::Warning("CacheSystem: objects.json compaction skipped (non-fatal).");
  return written;
}

std::string CacheIndex::FileOf(const std::string& link) {
  auto found = Names().find(link);
  return found == names_.end() ? "" : folder_ + found->second;
}

// A known link keeps its entry and nothing is written. If an append fails, the entry stays in the
// map and the next new one writes the whole map, which includes what was missed.
void CacheIndex::Record(const std::string& link, const std::string& name) {
  if (link.empty() || !Names().try_emplace(link, name).second) return;
  // What could not be written the last time is made up for.
  behind_ = !(behind_ ? Write(folder_, names_) : Files::Append(folder_ + std::string(FileName), Line(link, name)));
  if (behind_) Log::Error("CacheSystem.SaveIntoJson: failed to persist cache entry: " + link);
}

void CacheIndex::Drop(const std::string& link) {
  // Looking up the file also waits for the index, so the map can be changed directly below.
  std::string file = FileOf(link);
  if (file.empty()) return;
  Files::Remove(file);
  names_.erase(link);
  // Appending can't take a line back, hence the full rewrite.
  Write(folder_, names_);
}
