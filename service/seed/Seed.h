#pragma once
#include <filesystem>

class Backend;
class SeedFiles;

// What a new service has to show: two people who are friends, a furnished space with a scene, a second scene behind
// a password, a catalogue, and a library with a file of each kind.
namespace Seed {

// Fills a data folder that has no database yet. Whole or not at all.
void Plant(const std::filesystem::path& folder);

// The plain shapes of every toolbox, and where this machine alone asks, the catalogue: what is missing of them comes,
// also into a service that is older than they are.
void Stock(Backend& backend);
void Stock(Backend& backend, SeedFiles& files);  // a file that these have kept already isn't kept twice

std::filesystem::path Samples();  // the files of all that; empty where there are none

}  // namespace Seed
