#pragma once
#include <string>
#include <string_view>

#include "base/data/Json.h"

// What stands in the ready-made spaces is called in the language of whoever comes in, until somebody names it anew.
namespace ElementNames {

void Keep(Json& element, const Json& names);       // {"en": "Shade", "fr": "Ombre"}; it bears the English one
void KeepFiles(Json& element, const Json& links);  // the same for a document that is there in several languages
std::string Translate(std::string_view element, std::string_view language);  // an element as it is stored

}  // namespace ElementNames
