#include "app/space/media/MediaElements.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltPdfBoard.h"

namespace {

void Queue(RuntimeMadeObject& element) { element.AddToObjectSpawnQueue(); }

void AimFilm(RuntimeMadeObject& element) {
  if (auto* film = element.node().Below<FilmPlayer>())
    QueltVideoPlayers::Aim(*film, RuntimeMadeObject::FilmAddress(element.spawnedLink));
}

void ShowDocument(RuntimeMadeObject& element) {
  auto* board = element.node().Get<QueltPdfBoard>();
  auto* record = dynamic_cast<const TPDocument*>(element.objectData.get());
  if (board && record) board->Show(*record);
  Queue(element);
}

void DrawDocument(RuntimeMadeObject& element) {
  auto* board = element.node().Get<QueltPdfBoard>();
  if (!board) return element.Built();
  board->Begin({&element, &RuntimeMadeObject::OnFinishLoadingImages});
}

// It is only made ready: who plays it is another matter.
Task<> LoadSound(Ref<RuntimeMadeObject> element) {
  auto* backend = ApiConnection::Instance.Get();
  if (!backend || element->spawnedLink.empty()) co_return element->Built();
  Reading<ApiConnection::Sound> sound = co_await backend->getAudioFromLink(element->spawnedLink);
  if (!element) co_return;
  if (auto* source = element->node().Get<SoundSource>(); source && sound) {
    source->Stop();
    source->clip = sound->clip;
  }
  element->Built();
}

}  // namespace

void ShowMediaElements() {
  ElementKind::Show("myvideo", AimFilm);
  ElementKind::Show("myaudio", Queue, [](RuntimeMadeObject& element) { LoadSound(element).Forget(); });
  ElementKind::Show("PDF", ShowDocument, DrawDocument);
}
