#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <string_view>

// The PDFs that a text names, as elements ("doc":12) and scripts ("pdf:12") do. It takes a while in a large one.
std::set<int64_t> PdfsIn(std::string_view text);
// The documents of the library that a text names, whole: "q_" and 16 letters.
std::set<std::string> LibraryNamesIn(std::string_view text);
// The documents that somebody names when they speak in a room: PDFs by their numbers, others by the letters of their
// names that nobody can guess.
std::set<std::string> DocumentsIn(std::string_view said);
