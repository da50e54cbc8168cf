/*
 * Fills the function slots of FilePreview before the first scene, so code elsewhere can open
 * previews and ask for thumbnails through those slots without naming the classes that do the work.
 */
#include "app/making/library/preview/QueltModelPreview.h"
#include "app/making/library/preview/QueltThumbnails.h"
#include "engine/scene/Program.h"

void StartMakingLibraryPreview(Start& start) {
  start.BeforeFirstScene([] {
    FilePreview::open = Action<const QueltPreviewRequest&>(&QueltModelPreview::Open);
    FilePreview::show = Action<const std::string&, Image&, QueltThumbnails::Kind>(&QueltThumbnails::Show);
    FilePreview::known = Action<const std::string&, const std::string&>(&QueltThumbnails::Known);
    FilePreview::store = Action<const std::string&, const std::string&>(&QueltThumbnails::Store);
    FilePreview::photograph = &QueltThumbnails::Photograph;
  });
}
