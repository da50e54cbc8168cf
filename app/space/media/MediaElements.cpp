/*
 * Tells ElementKind how films, sounds and documents get their content, and passes on what plays or
 * which page is open to players who come back. A film is only aimed at its address, a sound is
 * fetched in a coroutine, and a document is handed to its board, which reports when its first page
 * is there. Sounds and documents end in the element's Built or OnFinishLoadingImages, also after a
 * failure, so that an element isn't left waiting.
 */
#include "app/space/media/MediaElements.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/FileTurn.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "engine/scene/Waits.h"

namespace {

void Queue(RuntimeMadeObject& element) { element.AddToObjectSpawnQueue(); }

void AimFilm(RuntimeMadeObject& element) {
  if (auto* film = element.node().Below<FilmPlayer>())
    QueltVideoPlayers::Aim(*film, RuntimeMadeObject::FilmAddress(element.spawnedLink));
}

void ShowDocument(RuntimeMadeObject& element) {
  auto* board = element.node().Get<QueltPdfBoard>();
  auto* record = dynamic_cast<const TPDocument*>(element.objectData.get());
  // The board has to know its record before DrawDocument calls Begin: a board without a document
  // reports failure to whoever waits for it.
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
  // Taken before the wait, so that afterwards it can tell whether this sound is still wanted.
  const FileTurn turn(*element);
  Reading<ApiConnection::Sound> sound = co_await backend->getAudioFromLink(element->spawnedLink);
  // The element may have gone while the sound was on its way; then there is nobody to report to.
  if (!element) co_return;
  if (auto* source = element->node().Get<SoundSource>(); source && sound && turn.IsStillWanted()) {
    source->Stop();
    source->clip = sound->clip;
  }
  element->Built();
  turn.End(bool(sound));
}

// What was told only to those who were here. First, whoever is back says what they did meanwhile.
Task<> TellReturned(int32_t actor) {
  // Room, player and master are looked up after this second, since each may have changed during
  // it.
  co_await RealSeconds(1);
  JoinedRoom* room = Multiplayer::Client().room();
  const RoomPlayer* player = room ? room->Find(actor) : nullptr;
  if (!player || player->inactive || !Multiplayer::Client().IsMaster()) co_return;
  // Goes through a copy, so that the loop holds even if elements come or go meanwhile.
  for (RuntimeMadeObject* element : std::vector(RuntimeMadeObject::All.Get())) {
    if (auto* media = element->node().Get<QueltElementTraits>()) media->TellReturned(*player);
    if (auto* board = element->node().Get<QueltPdfBoard>()) board->TellReturned(*player);
  }
}

}  // namespace

void ShowMediaElements() {
  ElementKind::Show("myvideo", AimFilm);
  ElementKind::Show("myaudio", Queue, [](RuntimeMadeObject& element) { LoadSound(element).Forget(); });
  ElementKind::Show("PDF", ShowDocument, DrawDocument);
}

void TellMediaToWhoReturns() {
  // The coroutine outlives this call, so it gets the actor number and not the reference to the
  // player.
  Multiplayer::Client().PlayerBack.Listen(
      Action<RoomPlayer&>([](RoomPlayer& player) { TellReturned(player.actor).Forget(); }));
}
