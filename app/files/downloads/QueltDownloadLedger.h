#pragma once
#include <string>
#include <vector>

#include "base/Action.h"

// Remembers from run to run which content bundles were fetched. It counts where a catalogue can't tell what is on this
// device; the others are asked themselves.
class QueltDownloadLedger {
 public:
  static constexpr std::string_view Pref = "QUELT.Downloaded.Bundles", LegacyStartupPref = "QUELT.Content.Fetched";

  // The bytes that keys still need here, and what to remember once they came: nothing where a catalogue can tell.
  using Lacking = Action<int64_t, const std::string&>;
  static void Measure(std::vector<std::string> keys, Lacking lacking, Action<const std::string&> failed = {});

  static std::string Manifest();  // "name|stamp|bytes", a line each
  static void Remember(std::string_view manifest);
  static void Forget();
  static size_t Count();
};
