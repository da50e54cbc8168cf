/*
 * Passes on to a thing's own listeners what the player here opens, finishes, turns to and searches
 * for. It hears these signals from OnEnable to OnDisable, with the component itself as the key
 * that ends them.
 */
#include "app/activity/documents/QueltDocsEvents.h"

namespace Quelt::Creator {

void QueltDocsEvents::OnEnable() {
  QueltDocs::Opened->Listen(this, [this](const std::string& document) { onOpened(document); });
  QueltDocs::Finished->Listen(this, [this](const std::string& document) { onFinished(document); });
  QueltDocs::Paged->Listen(this, [this](const std::string& document, int page) { onPage(document, page); });
  QueltDocs::Searched->Listen(this, &QueltDocsEvents::OnSearched);
}

void QueltDocsEvents::OnDisable() {
  QueltDocs::Opened->Stop(this);
  QueltDocs::Finished->Stop(this);
  QueltDocs::Paged->Stop(this);
  QueltDocs::Searched->Stop(this);
}

}  // namespace Quelt::Creator
