/*
 * Registers a step that runs before the first scene and adds the loading cover, the bundle loader
 * and the cache to the kept scene; the cover is given its canvas only if the template yields one.
 */
#include "app/entry/content/Start.h"

#include "app/entry/content/CacheSystem.h"
#include "app/entry/content/PersistentLoadingCamera.h"
#include "engine/scene/Program.h"

namespace {

void AddLoaders() {
  Node& cover = Scenes::Kept().Add("PersistentLoadingCamera");
  Node* canvas = Templates::Make(PersistentLoadingCamera::CanvasTemplate, &cover);
  cover.Add<PersistentLoadingCamera>([&](PersistentLoadingCamera& made) {
    if (canvas) made.loadingCanvas = canvas->Get<Canvas>();
  });
  Scenes::Kept().Add("BundleLoader").Add<BundleLoader>();
  Scenes::Kept().Add("CacheSystem").Add<CacheSystem>();
}

}  // namespace

void StartContent(Start& start) {
  start.BeforeFirstScene(AddLoaders);
}
