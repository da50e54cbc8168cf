#include "app/making/templates/QueltSceneTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/OwnSpace.h"

using Quelt::Creator::QueltSceneTemplates;

// From the wish until all of it stands there and is saved.
MEASURE("template.apply, 200 elements", "s") {
  constexpr size_t Many = 200;
  OwnSpace space(OwnSpace::Texts(Many));
  if (!space.Enter()) return -1;
  auto saving = QueltSceneTemplates::Save("Steps", "", false);
  if (!space.Until([&] { return saving.Done(); }) || !saving.Result().empty()) return -1;
  auto listing = QueltSceneTemplates::List();
  if (!space.Until([&] { return listing.Done(); }) || listing.Result().empty()) return -1;
  const size_t before = RuntimeMadeObject::All->size();
  const auto begun = std::chrono::steady_clock::now();
  auto applying = QueltSceneTemplates::Apply(listing.Result()[0]);
  space.Until([&] { return applying.Done(); });
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
  return applying.Result() && RuntimeMadeObject::All->size() == before + Many ? seconds : -1;
}
