/*
 * Ties the kit into the start of the program: its blocks come with loading, while listeners,
 * windows and settings wait for the first scene.
 */
#include "app/activity/kit/KitCalculator.h"
#include "app/activity/kit/KitDocuments.h"
#include "app/activity/kit/KitFinder.h"
#include "app/activity/kit/KitHost.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/kit/KitSettingsPanel.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityKit(Start& start) {
  start.Loaded(&KitParts::AddBlocks);
  start.AfterFirstScene([] {
    KitPhotos::Boot();
    // Also boots KitNotebook, so the book is set up before the window, the documents and the HUD.
    QueltKit::Boot();
    KitCalculator::Boot();
    KitWindow::Boot();
    KitDocuments::Boot();
    KitParts::ListenToSources();
    KitParts::AddHud();
    KitSettingsPanel::Register();
    KitHost::Register();
    QueltWorldClicks::covered->Add(&KitFinder::AnyOpen);  // a click takes the photo, and does nothing else
  });
}
