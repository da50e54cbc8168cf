/*
 * Maps links to the files that hold their content, in memory and in a list on disk with one JSON
 * object per line. The constructor has Open read, check and if need be rewrite that list on a
 * worker, and Names waits for the result once and takes it over. Code that uses names_ must
 * therefore go through Names first. A new entry is appended as one line, while a drop, or an entry
 * after a failed write, writes the whole list again.
 */
#include "app/files/downloads/CacheIndex.h"

#include "app/files/downloads/Link.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"

namespace {

constexpr std::string_view Begin = "{\"link\":\"", Between = "\",\"clientName\":\"", End = "\"}";

// Most lines stand as they were written here; others take the long way.
bool ReadLine(std::string_view line, ObjectJsonData& into) {
  // A backslash may start an escape, which is left to the JSON reader. In
  // {"link":"a","clientName":"b"} Between is found at 10, so the link is the one character at 9
  // and the name the one at 26.
  if (line.starts_with(Begin) && line.ends_with(End) && line.find('\\') == line.npos) {
    size_t middle = line.find(Between, Begin.size());
    if (middle != line.npos) {
      into.link = line.substr(Begin.size(), middle - Begin.size());
      into.clientName = line.substr(middle + Between.size(), line.size() - End.size() - middle - Between.size());
      if (into.clientName.find('"') == std::string::npos && into.link.find('"') == std::string::npos) return true;
    }
  }
  Reading<ObjectJsonData> read = Record::Read<ObjectJsonData>(line);
  if (read) into = std::move(*read);
  return read && true;
}

// Hands over the sound lines. False if there are others, or if the last one was cut off and would swallow the next.
template <class F>
bool ReadLines(std::string_view text, F take) {
  bool tidy = text.empty() || text.back() == '\n';
  ObjectJsonData line;
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find('\n', at), text.size());
    std::string_view one = text.substr(at, end - at);
    at = end + 1;
    if (one.ends_with('\r')) one.remove_suffix(1);
    // ReadLine runs for each line even after tidy has turned false, because &= doesn't stop early.
    // The && does, so take sees only parsed lines with a link.
    tidy &= ReadLine(one, line) && !line.link.empty() && take(line);
  }
  return tidy;
}

void AddLine(std::string& text, const std::string& link, const std::string& name) {
  // These characters need no escape in JSON. Bytes of UTF-8 letters fail the test whether char is
  // signed or not, and leave the line to Record::Write.
  auto plain = [](char c) { return c >= ' ' && c < 127 && c != '"' && c != '\\'; };
  if (std::all_of(link.begin(), link.end(), plain) && std::all_of(name.begin(), name.end(), plain)) {
    text.append(Begin).append(link).append(Between).append(name).append(End);
  } else {
    text += Record::Write(ObjectJsonData{link, name});
  }
  text += '\n';
}

}  // namespace

CacheIndex::CacheIndex(std::string folder, uint64_t ceiling) : folder_(std::move(folder)) {
  // The job has its own copy of the folder and no pointer to the index, so it may outlast it. It
  // is shared because a packaged_task can't be copied.
  auto open =
      std::make_shared<std::packaged_task<Opened()>>([folder = folder_, ceiling] { return Open(folder, ceiling); });
  opening_ = open->get_future();
  Workers::Do([open] { (*open)(); });
}

CacheIndex::Map& CacheIndex::Names() {
  if (opening_.valid()) {
    Opened opened = opening_.get();
    names_ = std::move(opened.names);
    behind_ = opened.behind;
  }
  return names_;
}

std::string CacheIndex::NameFor(std::string_view link) {
  if (link.empty()) return "";
  return Text::Hex(Hash::Sha1(link).substr(0, 12)) + Link::Extension(link);
}

CacheIndex::Opened CacheIndex::Open(const std::string& folder, uint64_t ceiling) {
  const std::optional<QueltCacheTrim::Names> there = QueltCacheTrim::Trim(folder, ceiling);
  Opened opened;
  Map& names = opened.names;
  const std::string path = folder + std::string(FileName);
  if (!Files::Exists(path)) return opened;
  std::optional<std::string> text = Files::Read(path);
  if (!text) {
    Log::Error("CacheSystem: failed to read objects.json (" + Files::WhyNot() + "); treating cache as empty.");
    return opened;
  }
  std::unordered_map<std::string, int> users;  // of a file, in small letters
  const bool tidy = ReadLines(*text, [&](const ObjectJsonData& line) {
    const std::string& name = line.clientName;
    // Without an answer from Trim only the form of the name is checked: one with a slash would not
    // lie directly in the folder.
    if (there ? !there->contains(name) : name.empty() || name.find('/') != name.npos) return false;
    if (!names.try_emplace(line.link, name).second) return false;
    ++users[Text::Lower(name)];
    return true;
  });
  // All links of a shared file go, as it can't be told whose content it holds. A.glb and a.glb
  // count as one, since some file systems ignore case.
  size_t shared = std::erase_if(names, [&](const auto& one) { return users[Text::Lower(one.second)] > 1; });
  if (shared)
    Log::Warning("CacheSystem: " + std::to_string(shared) +
                 " cached links shared a file name; they will be fetched again.");
  if (shared || !tidy) opened.behind = !Write(folder, names);
  return opened;
}

bool CacheIndex::Write(const std::string& folder, const Map& names) {
  std::string text;
  for (const auto& [link, name] : names) AddLine(text, link, name);
  const bool written = Files::Write(folder + std::string(FileName), text);
  if (written)
    Log::Info("CacheSystem: compacted objects.json to " + std::to_string(names.size()) + " unique entries.");
  else
    Log::Warning("CacheSystem: objects.json compaction skipped (non-fatal): " + Files::WhyNot());
  return written;
}

std::string CacheIndex::FileOf(const std::string& link) {
  auto found = Names().find(link);
  return found == names_.end() ? "" : folder_ + found->second;
}

void CacheIndex::Record(const std::string& link, const std::string& name) {
  // A known link keeps its first name, and nothing is written.
  if (link.empty() || !Names().try_emplace(link, name).second) return;
  std::string line;
  AddLine(line, link, name);
  // If the last write failed, all names are written again.
  behind_ = !(behind_ ? Write(folder_, names_) : Files::Append(folder_ + std::string(FileName), line));
  if (behind_) Log::Error("CacheSystem.SaveIntoJson: failed to persist cache entry: " + Files::WhyNot());
}

void CacheIndex::Drop(const std::string& link) {
  std::string file = FileOf(link);
  if (file.empty()) return;
  Files::Remove(file);
  names_.erase(link);
  // Appending can't take a line away, so the list is written whole.
  behind_ = !Write(folder_, names_);
}

std::optional<std::vector<ObjectJsonData>> CacheIndex::Lines() {
  Names();  // it may be cleared up right now
  const std::string path = folder_ + std::string(FileName);
  std::optional<std::string> text;
  if (Files::Exists(path)) text = Files::Read(path);
  if (!text) {
    Log::Error("Json file not found!!");
    return {};
  }
  std::vector<ObjectJsonData> lines;
  // This take refuses nothing, so a link that stands twice in the list is returned twice.
  ReadLines(*text, [&](const ObjectJsonData& line) {
    lines.push_back(line);
    return true;
  });
  return lines;
}
