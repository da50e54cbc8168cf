#include "app/making/editing/state/QueltKeptObject.h"

#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

std::optional<QueltKeptObject> QueltKeptObject::Of(const RuntimeMadeObject& element) {
  std::shared_ptr<IQueltRecord> record = QueltObjectRecord::Capture(element);
  if (!record || record->randomNumber.value_or("").empty()) return {};
  return QueltKeptObject{std::move(record)};
}

Task<Ref<Node>> QueltKeptObject::Restore(QueltKeptObject kept) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker || !SceneMakers::MayPlace()) co_return nullptr;
  QueltRemovedObjects::Forget(kept.Id());
  Ref<Node> made;
  try {
    made = co_await maker->SpawnSavedElement(std::shared_ptr<const IQueltRecord>(kept.record->Copy()), false);
  } catch (const Cancelled&) {
    throw;
  } catch (...) {  // whatever else comes back still does
    LogEscaped("Bringing back an element", std::current_exception());
  }
  QueltRemovedObjects::Forget(kept.Id());
  // Its record comes back from the room.
  constexpr double Patience = 5;  // seconds
  const double since = Clock::RealTime();
  while (made && !Find(kept.Id()) && Clock::RealTime() - since < Patience) co_await NextFrame();
  co_return made;
}

void QueltKeptObject::Remove(RuntimeMadeObject& element) {
  if (!element.beingDeleted) element.OnClickDelete();
}

RuntimeMadeObject* QueltKeptObject::Find(std::string_view id) {
  auto found = std::ranges::find_if(RuntimeMadeObject::All.Get(), [&](const RuntimeMadeObject* element) {
    return element->objectApiID == id && !element->beingDeleted;
  });
  return id.empty() || found == RuntimeMadeObject::All->end() ? nullptr : *found;
}
