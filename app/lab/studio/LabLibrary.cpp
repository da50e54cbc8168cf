/*
 * Keeps the user's own substances and reactions in two stores and passes them on to LabSubstances,
 * from which the lab works. Saving goes from the store to LabSubstances and then, in edit mode,
 * into the scene's settings. Boot ties this together: changed stores are taken over, an Offering
 * loads them while editing, and changed lab objects lead to a later look for substances that the
 * scene doesn't carry yet.
 */
#include "app/lab/studio/LabLibrary.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabScene.h"
#include "base/Random.h"

namespace Quelt::Interactables {

namespace {

template <class Def>
Creator::LibraryHeader Header(const LabLibrary::Document<Def>& document) {
  Creator::LibraryHeader header{.title = document.definition.name};
  if constexpr (std::same_as<Def, SubstanceDef>) header.sub = "liquid";
  return header;
}

// Two of one id would hide each other.
template <class Def>
void NameAsCopy(LabLibrary::Document<Def>& document) {
  document.definition.id = LabLibrary::NewId(std::same_as<Def, SubstanceDef> ? "sub_" : "rx_");
  // Runs over a temporary LocText, since Set writes into the name meanwhile. "Acid" becomes "Acid
  // (2)" in each language it has.
  for (const auto& [language, title] : Creator::LocText(document.definition.name).ByLanguage)
    document.definition.name.Set(language, title + " (2)");
}

// The static belongs to the template, so substances and reactions get a store each. It is made at
// first use, and kind counts just then.
template <class Def>
LabLibrary::Store<Def>& StoreOf(const char* kind) {
  static PerRun<Own<LabLibrary::Store<Def>>> store;
  if (!store.Get()) store = Make<LabLibrary::Store<Def>>(kind, &Header<Def>, &NameAsCopy<Def>);
  return **store;
}

// Hands over the full list and not the difference, so that a deleted definition drops out as well.
template <class Def>
void TakeOver(LabLibrary::Store<Def>& store) {
  std::vector<Def> all;
  for (const LabLibrary::Document<Def>& one : store.Mine()) all.push_back(one.definition);
  LabSubstances::SetMine(std::move(all));
}

void CarryIntoScene(std::string_view saved = {}) {
  if (!EditMode::IsOn()) return;
  std::vector<std::string> own;
  for (const SubstanceDef& one : LabSubstances::All()) {
    if (!one.builtIn) own.push_back(one.id);
  }
  Json carried = LabSubstances::CarryFor(own, saved);
  LabSceneSettings settings = LabScene::Settings();
  // Without this, each look would save the scene again though nothing is new.
  if (settings.carried == carried) return;
  settings.carried = std::move(carried);
  LabScene::Save(settings);
}

// The definition is taken by value because the coroutine goes on after its caller has returned. A
// document with the same definition id is updated; if none is found, the fresh one has an empty
// document id and is created.
template <class Def>
Task<bool> SaveIn(LabLibrary::Store<Def>& store, Def definition) {
  // Else a changed one would become a second document.
  if (!store.MineRead()) co_await store.LoadMine();
  LabLibrary::Document<Def> document;
  for (const LabLibrary::Document<Def>& mine : store.Mine()) {
    if (mine.definition.id == definition.id) document = LabLibrary::Document<Def>(mine);
  }
  // Copied before the definition is moved from in the next step.
  const std::string saved = definition.id;
  document.definition = std::move(definition);
  bool kept = false;
  if (document.id.empty())
    kept = (co_await store.Create(std::move(document))).document != nullptr;
  else
    kept = (co_await store.Save(std::move(document))).reply.ok;
  if (!kept) {
    UI::QueltToasts::ShowKey("lab.studio.saveFailed", UI::ToastKind::Error);
    co_return false;
  }
  UI::QueltToasts::ShowKey("lab.studio.saved", UI::ToastKind::Success);
  // Must come before CarryIntoScene, which reads its list from LabSubstances.
  TakeOver(store);
  CarryIntoScene(saved);
  co_return true;
}

// A maker may set out a substance that they made for another scene: then this one needs it too.
PerRun<bool> mayNeedMore;

// Searches arrays to any depth. Values that are neither arrays nor strings name no substance, and
// an empty array gives false.
bool NamesForeign(const Json& value) {
  if (value.is_array()) return std::ranges::any_of(value, &NamesForeign);
  return value.is_string() && LabSubstances::IsOnlyMine(value.get_ref<const std::string&>());
}

void LookForNew() {
  if (!std::exchange(mayNeedMore.Get(), false) || !EditMode::IsOn()) return;
  for (const LabObject* lab : LabObject::Present()) {
    for (const auto& [key, value] : lab->Block().values) {
      // One hit is enough, because CarryIntoScene gathers all substances that aren't built in.
      if (NamesForeign(value)) return CarryIntoScene();
    }
  }
}

}  // namespace

LabLibrary::Store<SubstanceDef>& LabLibrary::Substances() { return StoreOf<SubstanceDef>("substances"); }
LabLibrary::Store<ReactionDef>& LabLibrary::Reactions() { return StoreOf<ReactionDef>("reactions"); }

void LabLibrary::Load() {
  // Neither load is waited for; what they bring arrives through MineChanged.
  Substances().LoadMine().Forget();
  Reactions().LoadMine().Forget();
}

Task<bool> LabLibrary::Save(SubstanceDef substance) { return SaveIn(Substances(), std::move(substance)); }
Task<bool> LabLibrary::Save(ReactionDef reaction) { return SaveIn(Reactions(), std::move(reaction)); }

std::string LabLibrary::NewId(std::string_view prefix) { return std::string(prefix) + Secure::HexId().substr(0, 8); }

void LabLibrary::Boot() {
  Substances().Listen();
  Reactions().Listen();
  Substances().MineChanged.Listen(Action<>([] { TakeOver(Substances()); }));
  Reactions().MineChanged.Listen(Action<>([] { TakeOver(Reactions()); }));
  LabSubstances::Offering->Listen(Action<>([] {
    if (EditMode::IsOn()) Load();
  }));
  // Only sets a flag, so that many changes between two slow ticks cost a single search.
  LabObject::Changed->Listen(Action<>([] { mayNeedMore = true; }));
  LabRunner::SlowTicks->Listen(Action<>(&LookForNew));
}

}  // namespace Quelt::Interactables
