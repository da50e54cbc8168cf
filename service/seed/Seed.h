#pragma once
#include <filesystem>

class Backend;
class SeedFiles;

// The content that a service has from the start.
namespace Seed {

// Sample people with their spaces, scenes and libraries, in a data folder that has no database yet. Whole or not at
// all.
void Plant(const std::filesystem::path& folder);
constexpr const char* Unfinished = "first-run";  // the folder in which they grow; it stays when that is cut off

// Adds the content of every service: worlds, categories, figures to choose from, the shapes of the toolbox, the
// catalogue. Also adds what an older service lacks.
void Stock(Backend& backend);
void Stock(Backend& backend, SeedFiles& files);  // a file that these have kept already isn't kept twice

std::filesystem::path Samples();  // the files of all that; empty where there are none

}  // namespace Seed
