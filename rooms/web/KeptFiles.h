#pragma once
#include <string_view>

// Links may come from anybody, so they lead to no file of this device but to those that this program keeps in its own
// folder.
namespace KeptFiles {

bool Has(std::string_view link);      // a file there, as a path or as "file://"
bool MayOpen(std::string_view link);  // that, or something on the web

}  // namespace KeptFiles
