#pragma once
#include <filesystem>

class Backend;
class SeedFiles;

// What a service has to show from the start.
namespace Seed {

// Sample people with their spaces, scenes and libraries, in a data folder that has no database yet. Whole or not at
// all.
void Plant(const std::filesystem::path& folder);

// What every service has: worlds, categories, figures to choose from, the shapes of the toolbox, the catalogue. Adds
// what is missing, also to a service that is older than some of it.
void Stock(Backend& backend);
void Stock(Backend& backend, SeedFiles& files);  // a file that these have kept already isn't kept twice

std::filesystem::path Samples();  // the files of all that; empty where there are none

}  // namespace Seed
