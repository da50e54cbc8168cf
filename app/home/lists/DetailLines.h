#pragma once
#include "engine/interface/graphics/Label.h"

// The lines about a space or scene in a list's details.
namespace DetailLines {

// Sets the text and hides the line without one: a label alone in its row beside a caption goes with its row.
void Said(Label* label, std::string_view words);
// "Created by Nora", or only the words if there is no key; gone without words. Web addresses in it open, where the
// label has a LabelLinkHandler.
void Line(Label* label, std::string_view key, const std::string& words);
std::string Plain(std::string_view text);                          // without markup, and trimmed
std::string About(std::string_view text, std::string_view title);  // nothing if that is only its name again
std::string Tags(std::string_view stored);                         // "welcome,studio" as "welcome, studio"

}  // namespace DetailLines
