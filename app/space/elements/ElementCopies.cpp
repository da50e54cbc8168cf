// How elements are copied and deleted, for the whole room.
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SceneMaker.h"
#include "engine/scene/Waits.h"

namespace {
constexpr float DeleteSeconds = 10;
}

Task<Ref<Node>> RuntimeMadeObject::CloneObjectAt(Vector3 place) {
  std::shared_ptr<IQueltRecord> record = QueltObjectRecord::ForCopy(*this, place);
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!record || !maker) co_return nullptr;
  co_return co_await maker->SpawnSavedElement(record, false);
}

void RuntimeMadeObject::OnClickDelete() {
  beingDeleted = true;
  BundleSpawner* spawner = BundleSpawner::Instance.Get();
  if (!pv || !pv->id() || !spawner) return Destroy(node());
  if (pv->IsMine() || !Multiplayer::InRoom()) return spawner->DeleteObject(node());
  pv->view().AskForIt();  // its hands delete it when it is ours
  KeepAfterAll().Forget();
}

// Whoever has it may not give it away. Then it doesn't vanish when it comes to us some other day.
Task<> RuntimeMadeObject::KeepAfterAll() {
  co_await RealSeconds(DeleteSeconds);
  if (!Ended()) beingDeleted = false;
}
