/*
 * Puts translated names and files into an element's JSON and, when it is read, swaps them into the
 * fields that show them.
 */
#include "service/spaces/ElementNames.h"

#include "service/content/Uploads.h"

namespace {

constexpr const char *Names = "names", *Files = "files";

}  // namespace

void ElementNames::Keep(Json& element, const Json& names) { element[Names] = names; }
void ElementNames::KeepFiles(Json& element, const Json& links) { element[Files] = links; }

std::string ElementNames::Translate(std::string_view element, std::string_view language) {
  // A search in the text spares most elements the parsing. It counts on JSON written without a
  // blank after the colon.
  if (language == "en" || element.find("\"names\":{") == element.npos) return std::string(element);
  Json content = ReadJson(element).OrDefault();
  const auto translate = [&](const char* kept, const char* field) {
    const Json all = PartOf(content, kept);
    const std::string translated = TextOf(all, language);
    // A field that no longer bears the English name was renamed by somebody and stays.
    if (translated.empty() || !content.contains(field) || content[field] != TextOf(all, "en")) return false;
    content[field] = translated;
    return true;
  };
  bool changed = false;
  for (const char* name : {"Titre", "Text", "Nom"}) changed |= translate(Names, name);
  if (translate(Files, "Fichier")) {
    changed = true;
    // The pages belong to the file, so they are listed anew for the translated one, as many as
    // before.
    content["pages"] = Uploads::ListPages(TextOf(content, "Fichier"), std::ssize(PartOf(content, "pages")));
  }
  return changed ? WriteJson(content) : std::string(element);
}
