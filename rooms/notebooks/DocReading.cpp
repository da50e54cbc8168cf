/*
 * Merges and stores how far documents have been read. Merging keeps the earliest opening, all
 * sections, the newer version's share and the longest time, so repeating a merge changes nothing.
 */
#include "rooms/notebooks/DocReading.h"

#include <algorithm>

bool DocReading::HasRead(std::string_view section) const { return std::ranges::find(read, section) != read.end(); }

void DocReading::Merge(const DocReading& other) {
  if (other.opened && (!opened || *other.opened < *opened)) opened = other.opened;
  for (const std::string& section : other.read) {
    if (!HasRead(section)) read.push_back(section);
  }
  // Shares of different versions can't be compared: that of the newer one counts.
  const bool newer = other.version > version;
  if (other.name && (newer || !name)) name = other.name;
  // 80 at version 1 merged with 30 at version 2 gives 30; at equal versions the larger counts.
  if (newer || other.version == version) percent = newer ? other.percent : std::max(percent, other.percent);
  version = std::max(version, other.version);
  seconds = std::max(seconds, other.seconds);
}

DocReadings DocReadings::Read(const Json& tree) {
  DocReadings all;
  if (!tree.is_object()) return all;
  for (const auto& [document, reading] : tree.items()) {
    auto one = Record::Read<DocReading>(reading);
    // An unreadable entry is left out without losing the others.
    if (!one) continue;
    constexpr float Longest = 1e8f;  // seconds
    one->percent = std::clamp(one->percent, 0, 100);
    // NaN fails the comparison and becomes 0, as negative values do.
    one->seconds = one->seconds > 0 ? std::min(one->seconds, Longest) : 0;
    all.emplace(document, *std::move(one));
  }
  return all;
}

Json DocReadings::Write() const {
  Json tree = Json::object();
  for (const auto& [document, reading] : *this) tree[document] = Record::ToTree(reading);
  return tree;
}

void DocReadings::Merge(const DocReadings& other) {
  // A document not yet known here starts as a default reading.
  for (const auto& [document, reading] : other) (*this)[document].Merge(reading);
}
