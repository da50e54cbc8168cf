/*
 * Hooks the media elements into the start of the program: the builders of sound, film and document
 * templates, the traits that all templates get, and the pager of the picture viewer.
 */
#include "app/space/elements/ElementTemplates.h"
#include "app/space/media/FilmWindow.h"
#include "app/space/media/MediaElements.h"
#include "app/space/media/MediaTemplates.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfViewerPager.h"
#include "app/space/pictures/QueltImageViewerSkin.h"
#include "engine/scene/Program.h"

void StartSpaceMedia(Start& start) {
  start.BeforeFirstScene(TellMediaToWhoReturns);
  // Build runs whenever a viewer begins its foot, and leaves one alone that already has a pager.
  start.Loaded([] { Quelt::UI::QueltImageViewerSkin::FootBegun->Listen(&QueltPdfViewerPager::Build); });
  start.Loaded(ElementTemplates::AddToAll<QueltElementTraits>);
  start.Loaded(ShowMediaElements);
  // An open film window thereby counts as covering the world for clicks.
  start.BeforeFirstScene([] { QueltWorldClicks::covered->Add(&FilmWindow::IsOpen); });
  start.Loaded([] {
    ElementTemplates::Add("AudioSourcePrefab", MediaTemplates::BuildSound);
    ElementTemplates::Add("VideoPrefab", MediaTemplates::BuildFilm);
    ElementTemplates::Add("PdfPrefab", MediaTemplates::BuildDocument);
  });
}
