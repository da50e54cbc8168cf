#include "app/files/downloads/DownloadPlan.h"

#include <map>
#include <set>

#include "base/Numbers.h"
#include "base/Text.h"
#include "base/data/Hash.h"

DownloadPlan::DownloadPlan(const std::vector<Catalogue::Bundle>& bundles) {
  std::map<std::string_view, const Catalogue::Bundle*> byName;
  for (const Catalogue::Bundle& bundle : bundles) byName.emplace(bundle.name, &bundle);
  std::string versions;
  for (const auto& [name, bundle] : byName) {
    bytes += bundle->bytes;
    manifest += bundle->name + "|" + bundle->hash + "|" + std::to_string(bundle->bytes) + "\n";
    versions += bundle->name + ":" + bundle->hash + "\n";
  }
  signature = Text::Hex(Hash::Md5(versions));
}

int64_t DownloadPlan::BytesBeyond(std::string_view earlier) const {
  if (manifest.empty()) return bytes;
  auto version = [](const std::string& line) { return line.substr(0, line.rfind('|')); };
  std::set<std::string> here;
  for (const std::string& line : Text::Lines(earlier)) here.insert(version(line));
  int64_t beyond = 0;
  for (const std::string& line : Text::Lines(manifest)) {
    if (!here.contains(version(line))) beyond += Numbers::ParseLong(line.substr(line.rfind('|') + 1)).value_or(0);
  }
  return beyond;
}
