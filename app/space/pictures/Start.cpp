/*
 * Connects pictures to the program: the open viewer is registered with the world's clicks as a
 * cover, the templates get the picture calls, and the image kind gets its queue, its drawing and a
 * template.
 */
#include "app/backend/client/ApiConnection.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/FileTurn.h"
#include "app/space/pictures/PictureCalls.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/scene/Program.h"

namespace {

void Queue(RuntimeMadeObject& element) { element.AddToObjectSpawnQueue(); }

void Draw(RuntimeMadeObject& element) {
  auto* picture = element.node().Below<SpriteRenderer>();
  auto* backend = ApiConnection::Instance.Get();
  // With nothing to draw on or fetch, loading is still reported as finished, so the element is not
  // left waiting.
  if (!picture || !backend || element.spawnedLink.empty()) return element.OnFinishLoadingImages();
  // The sprite from before is kept for comparison: the turn ends with true only if the fetch put
  // another one in place.
  const auto end = [&element, picture, before = picture->sprite(), turn = FileTurn(element)] {
    element.OnFinishLoadingImages();
    turn.End(picture->sprite() != before);
  };
  backend->getCachedImage(element.spawnedLink, {&element, end}, picture);
}

}  // namespace

void StartSpacePictures(Start& start) {
  start.BeforeFirstScene([] { QueltWorldClicks::covered->Add(&ViewImageOnClickManager::IsOpen); });
  start.Loaded(ElementTemplates::AddToAll<PictureCalls>);
  start.Loaded([] {
    ElementKind::Show("myimage", Queue, Draw);
    ElementTemplates::Add("ImagePrefab", [](Node& root) {
      root.AddChild("Picture").Add<SpriteRenderer>();
      root.Add<ViewImageOnClick>();
    });
  });
}
