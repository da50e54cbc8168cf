#pragma once
#include <string>
#include <string_view>

// Links as they come from the backend and from people.
namespace Link {

// As the web writes it: what may not stand in a link is escaped. Empty for what is no whole link.
std::string Normal(std::string_view link);
std::string LastPart(std::string_view link);   // "chair.glb"; without what follows "?" or "#"
std::string Extension(std::string_view link);  // ".glb", in small letters; empty where there is none

}  // namespace Link
