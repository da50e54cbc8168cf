#pragma once
#include <filesystem>

// What a new service has to show: two people who are friends, a furnished space with a scene, a second scene behind
// a password, a catalogue, and a library with a file of each kind.
namespace Seed {

// Fills a data folder that has no database yet. Whole or not at all.
void Plant(const std::filesystem::path& folder);

}  // namespace Seed
