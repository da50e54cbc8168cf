/*
 * Compares the shared mark of document reads with the last one seen, each frame, and rebuilds the
 * page once they differ.
 */
#include "app/making/documents/FollowsDocuments.h"

#include "app/interface/panels/CreatorLists.h"

namespace Quelt::Creator {

void FollowsDocuments::On(Node& page, Action<> build) { page.Need<FollowsDocuments>().build_ = std::move(build); }

void FollowsDocuments::OnFrame() {
  if (seen_ == CreatorLists::documentsRead || CreatorUI::InUse(node())) return;
  seen_ = CreatorLists::documentsRead;
  const Action<> build = build_;  // may end this page
  build();
}

}  // namespace Quelt::Creator
