/*
 * Makes an object from a record at the chosen spot, waits until it has been selected, and reports
 * success or failure in a toast.
 */
#include "app/making/panels/NewThing.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

Task<Ref<RuntimeMadeObject>> NewThing::Create(std::string kind, Json block, std::string name, CreatorEdit::Spot spot,
                                              Words words) {
  // The heading turns it around the up axis only. The kind is copied, not moved, since the
  // selection below needs it again.
  Ref<RuntimeMadeObject> made = co_await QueltRecords::Create(kind, std::move(block), std::move(name), spot.place,
                                                              Quaternion::Around(Up, spot.heading));
  if (!made) {
    UI::QueltToasts::ShowKey(words.failed, UI::ToastKind::Error);
    co_return nullptr;
  }
  co_await CreatorEdit::SelectNew(made, kind);
  UI::QueltToasts::ShowKey(words.placed, UI::ToastKind::Success);
  co_return made;
}

}  // namespace Quelt::Creator
