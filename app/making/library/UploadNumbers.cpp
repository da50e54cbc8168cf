/*
 * Keeps a list in the settings, one for each person, of the uploads that still lack an answer. For
 * looks a file up by name, folder, size and time of change and gives back its number, or adds an
 * entry with a new one; Answered takes the entry out. Both read the list afresh and write it back
 * only if it changed.
 */
#include "app/making/library/UploadNumbers.h"

#include <filesystem>

#include "base/Random.h"
#include "base/Settings.h"

namespace Quelt::Library {

namespace {

constexpr size_t Most = 200;

struct Unanswered {
  std::string number, name, folder;
  int64_t size = 0, changed = 0;
  FIELDS(number, name, folder, size, changed)
};
using List = std::vector<Unanswered>;

std::string Key(const std::string& person) { return "quelt.library.uploads." + person; }

List Kept(const std::string& person) {
  const std::string text = Settings::Text(Key(person));
  return text.empty() ? List() : Record::Read<List>(text).OrDefault();
}

void Keep(const std::string& person, const List& list) {
  if (list.empty())
    Settings::Remove(Key(person));
  else
    Settings::SetText(Key(person), Record::Write(list));
  Settings::Save();
}

}  // namespace

std::string UploadNumbers::For(const std::string& person, const FileToSend& file, const std::string& folder) {
  std::error_code error;
  // With error passed in, a time that can't be read gives a fixed value instead of an exception.
  const int64_t size = static_cast<int64_t>(file.Size()),
                changed = std::filesystem::last_write_time(file.path, error).time_since_epoch().count();
  List list = Kept(person);
  for (const Unanswered& each : list) {
    if (each.name == file.name && each.folder == folder && each.size == size && each.changed == changed) {
      return each.number;
    }
  }
  // New entries go to the end, so the first is the oldest. If that upload is tried again later, it
  // gets a new number.
  if (list.size() >= Most) list.erase(list.begin());
  list.push_back({Secure::HexId(), file.name, folder, size, changed});
  Keep(person, list);
  return list.back().number;
}

void UploadNumbers::Answered(const std::string& person, const std::string& number) {
  List list = Kept(person);
  if (std::erase_if(list, [&](const Unanswered& each) { return each.number == number; })) Keep(person, list);
}

}  // namespace Quelt::Library
