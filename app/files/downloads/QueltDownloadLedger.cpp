#include "app/files/downloads/QueltDownloadLedger.h"

#include <map>

#include "app/files/downloads/BundleLoader.h"
#include "app/files/downloads/DownloadPlan.h"
#include "base/Text.h"
#include "base/data/Settings.h"

namespace {

using Lines = std::map<std::string, std::string>;  // by the bundle's name

bool Merge(Lines& held, std::string_view manifest) {
  bool changed = false;
  for (const std::string& line : Text::Lines(manifest)) {
    const size_t name = line.find('|');
    if (name == line.npos || name == 0 || name == line.rfind('|')) continue;
    std::string& own = held[line.substr(0, name)];
    changed |= own != line;
    own = line;
  }
  return changed;
}

std::string Written(const Lines& held) {
  std::string text;
  for (const auto& [name, line] : held) text += line + "\n";
  return text;
}

void Save(const Lines& held) {
  Settings::SetText(QueltDownloadLedger::Pref, Written(held));
  Settings::Save();
}

Lines& Held() {
  static PerRun<std::optional<Lines>> held;
  if (*held) return **held;
  Lines& lines = held->emplace();
  const std::string kept = Settings::Text(QueltDownloadLedger::Pref);
  if (!kept.empty())
    Merge(lines, kept);
  else if (Merge(lines, Settings::Text(QueltDownloadLedger::LegacyStartupPref)))
    Save(lines);
  return lines;
}

}  // namespace

void QueltDownloadLedger::Measure(std::vector<std::string> keys, Lacking lacking, Action<const std::string&> failed) {
  BundleLoader& loader = *BundleLoader::Instance.Get();
  if (BundleLoader::CanReportCachedContent()) {
    return loader.DownloadSize(std::move(keys), [lacking](int64_t bytes) { lacking(bytes, ""); }, std::move(failed));
  }
  loader.GetDownloadPlan(
      std::move(keys), [lacking](const DownloadPlan& plan) { lacking(plan.BytesBeyond(Manifest()), plan.manifest); },
      std::move(failed));
}

std::string QueltDownloadLedger::Manifest() { return Written(Held()); }
size_t QueltDownloadLedger::Count() { return Held().size(); }

void QueltDownloadLedger::Remember(std::string_view manifest) {
  if (!manifest.empty() && Merge(Held(), manifest)) Save(Held());
}

void QueltDownloadLedger::Forget() {
  Held().clear();
  for (std::string_view setting : {Pref, LegacyStartupPref}) Settings::Remove(setting);
  Settings::Save();
}
