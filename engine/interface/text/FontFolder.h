#pragma once
#include <string>

// The fonts lie beside the folder of the program, linked there by the build.
const std::string& FontFolder();
