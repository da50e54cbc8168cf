#include "service/spaces/ElementNames.h"

namespace {
constexpr const char* Names = "names";
}

void ElementNames::Keep(Json& element, const Json& names) { element[Names] = names; }

std::string ElementNames::Translate(std::string_view element, std::string_view language) {
  if (language == "en" || element.find("\"names\":{") == element.npos) return std::string(element);
  Json content = ReadJson(element).OrDefault();
  const Json names = PartOf(content, Names);
  const std::string english = TextOf(names, "en"), translated = TextOf(names, language);
  if (translated.empty()) return std::string(element);
  for (const char* name : {"Titre", "Text", "Nom"}) {
    if (content.contains(name) && content[name] == english) content[name] = translated;
  }
  return WriteJson(content);
}
