/*
 * Asks on each frame whether the shown part and its editor still exist, and closes the window once
 * when either is gone. The watch sits on the root of the window's canvas, so a second On there
 * replaces the part of the first.
 */
#include "app/making/editing/together/PartWatch.h"

#include "app/interface/panels/CreatorModal.h"
#include "app/making/editing/together/DeletionWatch.h"

namespace Quelt::Creator {

void PartWatch::On(const Node& window, Part part) {
  auto& watch = Canvas::Of(window)->Root().node().Need<PartWatch>();
  watch.watches_ = bool(part.editor);
  watch.part_ = std::move(part);
}

void PartWatch::OnFrame() {
  // The editor is tested first, so isThere is not called once the editor it looks into is gone.
  if (!watches_ || (part_.editor && part_.isThere())) return;
  watches_ = false;
  if (part_.editor) DeletionWatch::Say("", part_.name, {});
  const auto* guard = node().Get<CreatorModalGuard>();
  if (guard && guard->modal && guard->modal->IsShown()) guard->modal->RaiseClosing();
}

}  // namespace Quelt::Creator
