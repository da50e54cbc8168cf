#pragma once
#include <string>

#include "service/net/Http.h"

// Links to this service's own files are kept without its address, so that they hold when it moves to another port
// or is reached under another name.
namespace Links {

inline constexpr char Here[] = "quelt://here/";

std::string Own(const HttpRequest& request);  // "https://localhost:8443/", as the asker writes it
std::string Kept(std::string text, const std::string& own);
std::string Sent(std::string text, const std::string& own);

}  // namespace Links
