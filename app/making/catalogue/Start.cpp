/*
 * Hooks the catalogue into the start of the program. Once loading is done, the template of each
 * ready effect is extended with an EffectMarker. Before the first scene, environment placing is
 * booted, the tabs are registered, and the catalogue itself becomes one entry of the model
 * browser. From then on, a change of language or a sign-out has the library forget what it holds.
 */
#include "app/home/start/LoginManager.h"
#include "app/making/catalogue/CategoryGallery.h"
#include "app/making/catalogue/EffectMarker.h"
#include "app/making/catalogue/ModelUpload.h"
#include "app/making/catalogue/PrefabSpawningObject.h"
#include "app/making/catalogue/QueltCatalogueTabs.h"
#include "app/making/catalogue/QueltEnvironmentPlacing.h"
#include "app/making/catalogue/QueltLibraryPage.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/space/effects/ReadyEffects.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;

namespace {

// Makes the family part of the function's type, so that what remains takes just the page and fits
// an Action<Node&>.
template <QueltLibraryPage::Library::Family Family>
void BuildFamily(Node& page) {
  QueltLibraryPage::Make(page, Family);
}

void AddTabs() {
  using enum QueltLibraryPage::Library::Family;
  using Tabs = QueltCatalogueTabs;
  Tabs::Add({std::string(Tabs::LibraryName), "models.tab.library", 10, Action<Node&>(&BuildFamily<Models>)});
  Tabs::Add({"QueltModels", "models.tab.categories", 15, Action<Node&>(&CategoryGallery::Build)});
  Tabs::Add({"QueltLibrarySounds", "models.tab.sounds", 20, Action<Node&>(&BuildFamily<Sounds>)});
  Tabs::Add({"QueltLibraryMusic", "models.tab.music", 30, Action<Node&>(&BuildFamily<Music>)});
  Tabs::Add({"QueltLibraryPanoramas", "models.tab.panoramas", 40, Action<Node&>(&BuildFamily<Panoramas>)});
  Tabs::Add({"Effects", "models.tab.effects", 45, Action<Node&>(&PrefabSpawningObject::BuildEffects)});
  Tabs::Add({"ReadyMade", "models.tab.readyMade", 50, Action<Node&>(&PrefabSpawningObject::BuildPage)});
  // Environments are no Family, so the page is made with std::nullopt in its place.
  Tabs::Add({"Environements", "models.tab.environments", 60,
             Action<Node&>([](Node& page) { QueltLibraryPage::Make(page, std::nullopt); })});
}

}  // namespace

void StartMakingCatalogue(Start& start) {
  start.Loaded([] {
    for (const ReadyEffects::Effect& effect : ReadyEffects::All())
      Templates::Extend("Effects/" + std::string(effect.name), [](Node& made) { made.Add<EffectMarker>(); });
  });
  start.BeforeFirstScene(&QueltEnvironmentPlacing::Boot);
  start.BeforeFirstScene([] {
    AddTabs();
    QueltModelBrowser::Add({.name = std::string(QueltCatalogueTabs::ParentName),
                            .key = "models.tab.quelt",
                            .order = -10,
                            .build = Action<Node&>(&QueltCatalogueTabs::Build)});
    // Its words come from the backend, in the language in which one asks.
    QueltLoc::Changed().Listen(Action<>(&QueltLibraryPage::Library::Forget));
    // Signing out also closes ModelUpload, which a change of language leaves alone.
    LogoutManager::SignedOut->Listen(Action<>([] {
      QueltLibraryPage::Library::Forget();
      ModelUpload::Close();
    }));
  });
}
