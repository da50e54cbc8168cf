/*
 * Measures in seconds how long a space takes to fill, once from a saved template and once from the
 * escape room among the recipes. Both enter an OwnSpace first and start the clock only when all is
 * prepared. A result of -1 means that a step failed.
 */
#include "app/blocks/pages/PageManager.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/OwnSpace.h"

using Quelt::Creator::QueltRecipes, Quelt::Creator::QueltSceneTemplates;

// From the wish until all of it stands there and is saved.
MEASURE("template.apply, 200 elements", "s") {
  constexpr size_t Many = 200;
  OwnSpace space(OwnSpace::Texts(Many));
  if (!space.Enter()) return -1;
  // The space is saved as a template and then applied to itself, so the elements come on top of
  // those already there.
  auto saving = QueltSceneTemplates::Save("Steps", "", false);
  if (!space.Until([&] { return saving.Done(); }) || !saving.Result().empty()) return -1;
  auto listing = QueltSceneTemplates::List();
  if (!space.Until([&] { return listing.Done(); }) || !listing.Result() || listing.Result()->empty()) return -1;
  const size_t before = RuntimeMadeObject::All->size();
  const auto begun = std::chrono::steady_clock::now();
  auto applying = QueltSceneTemplates::Apply(listing.Result()->at(0));
  space.Until([&] { return applying.Done(); });
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
  // Counts only if exactly 200 elements were added.
  return applying.Result() && RuntimeMadeObject::All->size() == before + Many ? seconds : -1;
}

// From the click until the escape room stands there, is saved, and its scripts run.
MEASURE("ideas.escape", "s") {
  OwnSpace space(OwnSpace::Texts(1));
  if (!space.Enter()) return -1;
  QueltRecipes::Open();
  space.stage.Run(0.5);
  // Taken before the click, since the end is known by a page more than this, together with the
  // button in the window.
  const size_t pages = PageManager::Instance->Pages().size();
  const auto begun = std::chrono::steady_clock::now();
  space.stage.Click("Idea_escape");
  Node& window = space.stage.Find("QueltRecipesUI");
  if (!space.Until([&] { return window.Find("check.go") && PageManager::Instance->Pages().size() > pages; })) return -1;
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
}
