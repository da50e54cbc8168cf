/*
 * Sums up all fetches under way in one standing notice with a single key. Each change of the map
 * draws the notice anew from the totals, and an empty map lowers it. A fetch has to begin before
 * its reports count: those with an unknown id are dropped.
 */
#include "app/interface/notices/QueltFetchNotice.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltStandingNotice.h"

namespace Quelt::UI {

constexpr std::string_view Key = "downloads";

void QueltFetchNotice::Begin(uint32_t id, const std::string& name) {
  // An id that is known already starts again from zero.
  live.Get()[id] = {name.empty() ? QueltLoc::Get("fetch.thing") : name};
  Redraw();
}

void QueltFetchNotice::Report(uint32_t id, int64_t landed, int64_t worth) {
  auto known = live->find(id);
  if (known == live->end()) return;
  known->second.landed = landed;
  known->second.worth = worth;
  Redraw();
}

void QueltFetchNotice::End(uint32_t id) {
  if (live->erase(id)) Redraw();
}

void QueltFetchNotice::Clear() {
  live->clear();
  Redraw();
}

void QueltFetchNotice::Redraw() {
  constexpr char32_t Download = 0xE2C0;
  if (live->empty()) return QueltStandingNotice::Lower(Key);
  double landed = 0, worth = 0;
  for (const auto& [id, one] : *live) {
    landed += static_cast<double>(one.landed);
    worth += static_cast<double>(one.worth);
  }
  // -1 stands for a total nobody knows yet, and makes `Progress` take the bar away. With 3 of 12
  // MB landed it is 0.25, told as 25; the clamp holds it at 1 if more lands than was expected.
  const double share = worth < 1 ? -1 : std::clamp(landed / worth, 0.0, 1.0);
  auto size = [](double bytes) { return QueltNumbers::Bytes(std::max(bytes, 1024.0)); };
  std::string title = live->size() == 1 ? QueltLoc::Get("fetch.one", {live->begin()->second.name})
                                        : QueltLoc::Get("fetch.many", {static_cast<int>(live->size())});
  std::string detail =
      share < 0
          ? QueltLoc::Get("fetch.starting")
          : QueltLoc::Get("fetch.progress", {static_cast<int>(std::nearbyint(share * 100)), size(landed), size(worth)});
  // This has to come first: `Progress` does nothing for a key that has no sign.
  QueltStandingNotice::Raise(Key, Download, title, detail, ColorRole::Accent);
  QueltStandingNotice::Progress(Key, static_cast<float>(share));
}

}  // namespace Quelt::UI
