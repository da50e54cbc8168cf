/*
 * Connects the library to the rest of the program at its start. StartMakingLibrary registers a
 * tab, the callbacks of the spawn dock and of dragging, and what has to be closed or forgotten at
 * sign-out. A look at a tile runs through LookAtTile, which opens the preview or, for a model
 * whose file isn't here, hands over to Fetch; once the download is done, Fetch calls LookAtTile
 * again.
 */
#include "app/backend/client/Online.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltMyAssets.h"
#include "app/making/library/QueltOnDevice.h"
#include "app/making/library/preview/QueltModelPreview.h"
#include "app/making/library/preview/QueltThumbnails.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/QueltSpawnDrag.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

namespace {

// Declared ahead, because Fetch and LookAtTile call each other.
void LookAtTile(const ToolBoxBTN& tile, const Own<Sprite>& poster);

// Models come first, and are looked at then.
void Fetch(const ToolBoxBTN& tile, const Own<Sprite>& poster) {
  CacheSystem* files = CacheSystem::Instance.Get();
  // A progress of 0 or more means that the file is on its way already, so a second look starts no
  // second download.
  if (!files || files->progressOf(tile.link) >= 0) return;
  // The callbacks hold copies of what they need, since the download can end long after this call
  // has returned.
  files->DownloadWithoutQueue({.links = {tile.link},
                               .callback = Action<>([tile, poster] {
                                 // Asked once more before going back: without the file, LookAtTile
                                 // would come straight to Fetch again, and the two could go round
                                 // without end.
                                 if (QueltOnDevice::Has(tile.link)) LookAtTile(tile, poster);
                               }),
                               .onFail = Action<const std::string&>([name = tile.name](const std::string&) {
                                 QueltToasts::ShowKeyWith("preview.needsDownload", ToastKind::Info, {name});
                               }),
                               .showAcceptanceUi = !Online::Backend().here,
                               .subject = tile.name});
}

void LookAtTile(const ToolBoxBTN& tile, const Own<Sprite>& poster) {
  QueltPreviewRequest request{
      .link = tile.link, .title = tile.name, .kind = QueltObjectKinds::OfTool(tile.objtype), .poster = poster};
  // The link is cleared in a copy and just for the question about the shape; the request and the
  // placed tile keep theirs.
  ToolBoxBTN plain = tile;
  if (tile.builtinIndex >= 0) plain.link.clear();  // its file is that shape
  if (QueltObjectKinds::Shape shape; QueltObjectKinds::TryShape(&plain, shape)) request.shape = shape;
  // Only a model without a built-in shape must be on the device first. Everything else opens with
  // its link alone.
  const bool needsFile = !request.shape && request.kind == QueltObjectKinds::Kind::Model;
  if (needsFile && !QueltOnDevice::Has(tile.link)) return Fetch(tile, poster);
  request.act = Action<>([tile] { TileSpawner::Place(tile).Forget(); });
  request.actKey = "menu.place";
  (*FilePreview::open)(request);
}

}  // namespace

void StartMakingLibrary(Start& start) {
  start.AfterFirstScene([] {
    // LookAtTile calls FilePreview::open without a check, so it is offered for dragging only if
    // there is something to call by then.
    if (*FilePreview::open) *QueltSpawnDrag::Preview = Action<const ToolBoxBTN&, const Own<Sprite>&>(&LookAtTile);
  });
  start.BeforeFirstScene([] {
    QueltModelBrowser::Add(
        {.name = QueltMyAssets::TabName, .key = "models.tab.mine", .build = Action<Node&>(&QueltMyAssets::Build)});
    QueltSpawnDock::ShowStill = Action<const std::string&, Image&>([](const std::string& film, Image& picture) {
      (*FilePreview::show)(film, picture, Quelt::UI::QueltObjectKinds::Kind::Video);
    });
    QueltSpawnDock::ShowObjectsMenu = Action<>([] { QueltModelBrowser::Open(); });
    QueltThumbnails::Photographed->Listen(Action<const std::string&, const std::string&>(&MediaLibrary::PictureMade));
    LogoutManager::SignedOut->Listen(Action<>([] {
      MediaLibrary::Forget();
      QueltPdfLibrary::Forget();
      QueltModelPreview::Close();  // both would stay over the sign-in screen
      Quelt::Creator::CreatorMediaPicker::Close();
    }));
  });
}
