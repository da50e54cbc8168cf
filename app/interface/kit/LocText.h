#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// Words that a creator wrote in one or more languages. Whoever reads them gets their own language, else English, else
// whatever there is. In a record it is an object of languages; a plain text there counts as English.
class LocText {
 public:
  struct JsonConverter {
    static bool Read(LocText& text, const Json& from, JsonRules& rules);
    static void Write(const LocText& text, Json& to, JsonRules& rules);
  };
  ByName<std::string> ByLanguage;  // by code: "en", "fr"; their case makes no difference

  LocText() = default;
  LocText(const LocText&) = default;
  LocText(LocText&&) = default;
  LocText& operator=(LocText other) {  // the keys of the table can't be assigned
    ByLanguage.swap(other.ByLanguage);
    return *this;
  }
  explicit LocText(std::string_view text) { Set(text); }  // in today's language
  std::string Get() const;
  std::string Get(std::string_view language) const;
  std::string In(std::string_view language) const;  // no other
  void Set(std::string_view text);
  void Set(std::string_view language, std::string_view text);  // an empty text removes it
  bool IsEmpty() const { return Get().empty(); }
  bool operator==(const LocText&) const = default;
};

}  // namespace Quelt::Creator
