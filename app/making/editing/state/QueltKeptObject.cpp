/*
 * Captures the record of an element and later makes the element anew from it. Of takes the record
 * while the element exists, and Restore runs Bring, which spawns it and waits for its record to be
 * known again. Calls for one id share a task while it runs.
 */
#include "app/making/editing/state/QueltKeptObject.h"

#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

Task<Ref<Node>> Bring(QueltKeptObject kept) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker || !SceneMakers::MayPlace()) co_return nullptr;
  QueltRemovedObjects::Forget(kept.Id());
  Ref<Node> made;
  try {
    made = co_await maker->SpawnSavedElement(std::shared_ptr<const IQueltRecord>(kept.record->Copy()), false);
  } catch (const Cancelled&) {
    // Cancelling ends the task, while after any other failure it goes on and returns an empty
    // reference.
    throw;
  } catch (...) {  // whatever else comes back still does
    LogEscaped("Bringing back an element", std::current_exception());
  }
  // Once more, in case the id was noted as removed again while the element was being made.
  QueltRemovedObjects::Forget(kept.Id());
  // Its record comes back from the room.
  constexpr double Patience = 5;  // seconds
  // The wait ends when Find knows the id or after five seconds; the node is returned either way.
  const double since = Clock::RealTime();
  while (made && !QueltKeptObject::Find(kept.Id()) && Clock::RealTime() - since < Patience) co_await NextFrame();
  co_return made;
}

}  // namespace

std::optional<QueltKeptObject> QueltKeptObject::Of(const RuntimeMadeObject& element) {
  std::shared_ptr<IQueltRecord> record = QueltObjectRecord::Capture(element);
  // Id() reads randomNumber without checking it, so a record without one must not get through.
  if (!record || record->randomNumber.value_or("").empty()) return {};
  return QueltKeptObject{std::move(record)};
}

// A model may take seconds, in which people press again.
Task<Ref<Node>> QueltKeptObject::Restore(QueltKeptObject kept) {
  static PerRoom<std::map<std::string, Task<Ref<Node>>>> coming;
  // Copied, because Id() refers into the record, which is handed on below.
  const std::string id = kept.Id();
  // A finished task is not used again, so an element deleted a second time can be brought back a
  // second time.
  if (const auto one = coming->find(id); one != coming->end() && !one->second.Done()) return one->second;
  Task<Ref<Node>> comes = Bring(std::move(kept));
  coming->insert_or_assign(id, comes);
  return comes;
}

void QueltKeptObject::Remove(RuntimeMadeObject& element) {
  if (!element.beingDeleted) element.OnClickDelete();
}

RuntimeMadeObject* QueltKeptObject::Find(std::string_view id) {
  auto found = std::ranges::find_if(RuntimeMadeObject::All.Get(), [&](const RuntimeMadeObject* element) {
    return element->objectApiID == id && !element->beingDeleted;
  });
  // An empty id finds nothing, even if some element has none yet.
  return id.empty() || found == RuntimeMadeObject::All->end() ? nullptr : *found;
}
