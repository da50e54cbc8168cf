#pragma once
#include <string>

#include "base/data/Json.h"
#include "service/net/Http.h"

// Why a request is turned down. Thrown: it undoes what the route had written.
struct Refusal {
  int status;
  std::string reason;          // a word for programs
  std::string error;           // a sentence for people
  Json more = Json::object();  // further members of the answer
  bool isGuess = false;        // at a number that would lead somewhere; see Guesses
};

inline Refusal DiskFull() { return {507, "disk_full", "The disk of the service is full."}; }
// One person has too much here; see StorageUse.
inline Refusal StorageFull() {
  return {413, "storage_full", "There is no room for more of your work. Please delete some first."};
}

namespace Reply {

HttpResponse Whole(const Json& answer);  // as it stands
HttpResponse Data(Json data);            // in the envelope that most answers share
HttpResponse Done();                     // the envelope alone
HttpResponse Text(std::string json);     // already written
HttpResponse DataText(const std::string& json);
HttpResponse Refused(const Refusal& refusal);
HttpResponse SignedOut();
std::string Escaped(std::string_view text);  // as it may stand in a page
HttpResponse Page(int status, const std::string& body, const std::string& language = "en");  // for a browser

}  // namespace Reply

// A record as text, with one more member whose value is stored JSON: that isn't read on its way out, however large it
// is.
std::string With(const Json& record, std::string_view member, std::string_view stored);
// Texts of JSON as a list: `for (...) list.Add(text)`, and `list.Whole()` once.
class JsonList {
 public:
  void Add(std::string_view json) { text_.append(text_.size() > 1 ? "," : "").append(json); }
  std::string Whole() const { return text_ + "]"; }

 private:
  std::string text_ = "[";
};

// How long the texts may be that people read in lists. Everybody loads those of everybody.
inline constexpr size_t LongestTitle = 300, LongestDescription = 10'000;
// A text of a record; a Refusal of 400 when it is longer, in the units in which programs count.
std::string TextUpTo(const Json& record, std::string_view key, size_t longest);
// The same for forms, which send what somebody has changed: none where the field isn't sent, or is null.
std::optional<std::string> ChangedText(const Json& record, std::string_view key, size_t longest);

int64_t ToNumber(std::string_view text);                    // 0 when it is none
int64_t WholeOf(const Json& record, std::string_view key);  // ids, which clients write as text or as a number
