/*
 * Gives an upload a number that stays the same while the upload is tried again. For() reduces the
 * request to a mark and looks it up in the person's list in the settings; Answered() takes the
 * number off that list, so the next identical upload gets a new one.
 */
#include "app/backend/client/UploadNumbers.h"

#include <filesystem>

#include "app/backend/client/ApiRequest.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "base/data/Record.h"
#include "base/data/Settings.h"
#include "base/words/Dates.h"

namespace Quelt::Creator {

namespace {

constexpr size_t Most = 200;
constexpr int64_t Lifetime = 6 * 3600;  // seconds: who sends the same again on another day wants another one

struct Unanswered {
  std::string number, mark;
  int64_t since = 0;
  FIELDS(number, mark, since)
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

// The same for the same upload. Of its files the first counts: a picture that goes with it may be taken anew each time.
std::string MarkOf(const ApiRequest& upload) {
  std::string all = upload.route;
  bool hasFile = false;
  for (const WebRequest::Part& part : upload.parts) {
    // The exchange sets the flag at the first part with a file name and skips each later one;
    // parts without a file name all count.
    if (!part.fileName.empty() && std::exchange(hasFile, true)) continue;
    all += "\n" + part.name + "=" + part.fileName + "=" + Hash::Sha1(part.data);
    if (part.path.empty()) continue;
    // With an error code, a file that is gone doesn't throw, and the mark still comes out.
    std::error_code error;
    const auto changed = std::filesystem::last_write_time(part.path, error).time_since_epoch().count();
    all += "=" + std::to_string(Files::Size(part.path)) + "=" + std::to_string(changed);
  }
  return Text::Hex(Hash::Sha1(all));
}

}  // namespace

std::string UploadNumbers::For(const std::string& person, const ApiRequest& upload) {
  const std::string mark = MarkOf(upload);
  const int64_t now = Dates::WholeSeconds(Dates::Now());
  List list = Kept(person);
  // abs() also drops entries from the future, as after the clock was set back: one that lies 30000
  // seconds ahead is past the 21600 allowed.
  std::erase_if(list, [&](const Unanswered& each) { return std::abs(now - each.since) > Lifetime; });
  for (const Unanswered& each : list) {
    // The entry keeps its first time, so repeats don't lengthen its life.
    if (each.mark == mark) return each.number;
  }
  // New entries go to the end, so the first is the oldest.
  if (list.size() >= Most) list.erase(list.begin());
  list.push_back({Secure::HexId(), mark, now});
  // Kept before the caller has the number, so a try that breaks off can find it again.
  Keep(person, list);
  return list.back().number;
}

void UploadNumbers::Answered(const std::string& person, const std::string& number) {
  List list = Kept(person);
  if (std::erase_if(list, [&](const Unanswered& each) { return each.number == number; })) Keep(person, list);
}

}  // namespace Quelt::Creator
