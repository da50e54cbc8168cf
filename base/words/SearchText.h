#pragma once
#include <string>
#include <string_view>

// Texts as people search them: however they are broken into lines, whatever signs their letters are joined to, in any
// case. Accents count.
namespace SearchText {

// As one reads it, in one line: "ﬁnd" of a PDF is "find", shaped Arabic is plain Arabic.
std::string Plain(std::string_view text);
// The same in lower case, letter for letter. Made once for what is searched often.
std::string Key(std::string_view text);
bool Holds(std::string_view key, std::string_view wanted);  // both are keys

}  // namespace SearchText
