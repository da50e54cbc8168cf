/*
 * Holds one text per language and picks the best one for a reader: first the language asked for,
 * then the fallback language, then the first text that isn't empty. Reading, setting and loading
 * from a record all find languages through the same search, which ignores case, so one language
 * has one entry.
 */
#include "app/interface/kit/LocText.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

template <class Texts>
auto Find(Texts& texts, std::string_view language) {
  return std::ranges::find_if(texts, [&](const auto& one) { return Text::EqualIgnoringCase(one.first, language); });
}

}  // namespace

std::string LocText::In(std::string_view language) const {
  auto found = Find(ByLanguage, language);
  return found == ByLanguage.end() ? std::string() : found->second;
}

std::string LocText::Get() const { return Get(QueltLoc::Language()); }

std::string LocText::Get(std::string_view language) const {
  if (std::string text = In(language); !text.empty()) return text;
  // Names that the system gave are known in all languages.
  const auto known = [&](const std::string& text) {
    // Show translates into the current language only, so a text asked for in another language is
    // returned as it was written.
    return language == QueltLoc::Language() ? UI::QueltDefaultNames::Show(text) : text;
  };
  if (const std::string text = In(QueltLoc::FallbackLanguage); !text.empty()) return known(text);
  for (const auto& [code, text] : ByLanguage) {
    if (!text.empty()) return known(text);
  }
  return {};
}

void LocText::Set(std::string_view text) { Set(QueltLoc::Language(), text); }

void LocText::Set(std::string_view language, std::string_view text) {
  // Without a language the text goes to the fallback language, where plain strings from records go
  // too.
  if (language.empty()) language = QueltLoc::FallbackLanguage;
  auto found = Find(ByLanguage, language);
  if (text.empty()) {
    // The entry goes away altogether, so Get passes on to the next language.
    if (found != ByLanguage.end()) ByLanguage.erase(found);
  } else if (found != ByLanguage.end()) {
    found->second = text;
  } else {
    ByLanguage.emplace(std::string(language), std::string(text));
  }
}

bool LocText::JsonConverter::Read(LocText& text, const Json& from, JsonRules& rules) {
  text.ByLanguage.clear();
  if (from.is_null() || from.is_array()) return true;  // an empty object comes as an empty list
  if (from.is_string()) {
    text.ByLanguage.emplace(std::string(QueltLoc::FallbackLanguage), *AsText(from));
    return true;
  }
  if (!from.is_object()) return rules.Fail("no text");
  for (const auto& [code, value] : from.items()) {
    // A null counts as an empty text, which In and Get treat like a missing one. Values that can't
    // be read as text make the whole record fail.
    std::optional<std::string> words = value.is_null() ? std::string() : AsText(value);
    if (!words) return rules.Fail("." + code + ": no text");
    // Codes that differ only in case share an entry: after "en" and then "EN", the words of the
    // second stand under the first spelling.
    auto found = Find(text.ByLanguage, code);
    if (found == text.ByLanguage.end())
      text.ByLanguage.emplace(code, std::move(*words));
    else
      found->second = std::move(*words);
  }
  return true;
}

void LocText::JsonConverter::Write(const LocText& text, Json& to, JsonRules&) {
  to = Json::object();
  for (const auto& [code, words] : text.ByLanguage) {
    // Empty texts are left out, so a LocText without words is written as an empty object.
    if (!words.empty()) to[code] = words;
  }
}

}  // namespace Quelt::Creator
