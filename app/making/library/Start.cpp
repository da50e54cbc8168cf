#include "app/home/start/LoginManager.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltMyAssets.h"
#include "app/making/library/preview/QueltThumbnails.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

void StartMakingLibrary(Start& start) {
  start.BeforeFirstScene([] {
    QueltModelBrowser::Add(
        {.name = QueltMyAssets::TabName, .key = "models.tab.mine", .build = Action<Node&>(&QueltMyAssets::Build)});
    QueltSpawnDock::ShowObjectsMenu = Action<>([] { QueltModelBrowser::Open(); });
    QueltThumbnails::Photographed->Listen(Action<const std::string&, const std::string&>(&QueltLibrary::PictureMade));
    LogoutManager::SignedOut->Listen(Action<>([] {
      AssetUploads::Forget();
      QueltLibrary::Forget();
      QueltPdfLibrary::Forget();
    }));
  });
}
