#include "app/network/Multiplayer.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/FilmWindow.h"
#include "app/space/media/MediaElements.h"
#include "app/space/media/MediaTemplates.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "app/space/media/QueltPdfViewerPager.h"
#include "app/space/pictures/QueltImageViewerSkin.h"
#include "engine/scene/Program.h"
#include "engine/scene/Waits.h"

namespace {

// What was told only to those who were here. First, whoever is back says what they did meanwhile.
Task<> TellReturned(int32_t actor) {
  co_await RealSeconds(1);
  JoinedRoom* room = Multiplayer::Client().room();
  const RoomPlayer* player = room ? room->Find(actor) : nullptr;
  if (!player || player->inactive || !Multiplayer::Client().IsMaster()) co_return;
  for (RuntimeMadeObject* element : std::vector(RuntimeMadeObject::All.Get())) {
    if (auto* media = element->node().Get<QueltElementTraits>()) media->TellReturned(*player);
    if (auto* board = element->node().Get<QueltPdfBoard>()) board->TellReturned(*player);
  }
}

void HearReturns() {
  Multiplayer::Client().PlayerBack.Listen(
      Action<RoomPlayer&>([](RoomPlayer& player) { TellReturned(player.actor).Forget(); }));
}

}  // namespace

void StartSpaceMedia(Start& start) {
  start.BeforeFirstScene(HearReturns);
  start.Loaded([] { Quelt::UI::QueltImageViewerSkin::FootBegun->Listen(&QueltPdfViewerPager::Build); });
  start.Loaded(ElementTemplates::AddToAll<QueltElementTraits>);
  start.Loaded(ShowMediaElements);
  start.BeforeFirstScene([] { QueltWorldClicks::covered->Add(&FilmWindow::IsOpen); });
  start.Loaded([] {
    ElementTemplates::Add("AudioSourcePrefab", MediaTemplates::BuildSound);
    ElementTemplates::Add("VideoPrefab", MediaTemplates::BuildFilm);
    ElementTemplates::Add("PdfPrefab", MediaTemplates::BuildDocument);
  });
}
