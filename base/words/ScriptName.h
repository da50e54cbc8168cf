#pragma once
#include <string>
#include <string_view>

// A name as scripts can use it: "Énergie (kJ)" becomes "energie_kj". Empty if nothing is left.
std::string ScriptName(std::string_view words);
