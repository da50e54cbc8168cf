#include "app/making/panels/NewThing.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

Task<Ref<RuntimeMadeObject>> NewThing::Place(NewThing thing) {
  Ref<RuntimeMadeObject> made =
      co_await QueltRecords::Create(thing.kind, std::move(thing.block), std::move(thing.name), thing.spot.place,
                                    Quaternion::Around(Up, thing.spot.heading));
  if (!made) {
    UI::QueltToasts::ShowKey(thing.failed, UI::ToastKind::Error);
    co_return nullptr;
  }
  co_await CreatorEdit::SelectNew(made, thing.kind);
  UI::QueltToasts::ShowKey(thing.placed, UI::ToastKind::Success);
  co_return made;
}

}  // namespace Quelt::Creator
