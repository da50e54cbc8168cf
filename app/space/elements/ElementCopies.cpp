// How elements are copied and deleted, for the whole room.
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "engine/scene/Waits.h"

namespace {
constexpr float DeleteSeconds = 10;
}

Task<Ref<Node>> RuntimeMadeObject::CloneObjectAt(Vector3 place, bool byPlay) {
  if (!byPlay && !SceneMakers::MayPlace()) co_return nullptr;
  std::shared_ptr<IQueltRecord> record = QueltObjectRecord::ForCopy(*this, place);
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!record || !maker) co_return nullptr;
  Ref<Node> made = co_await maker->SpawnSavedElement(record, false, byPlay);
  auto* copy = made ? made->Get<RuntimeMadeObject>() : nullptr;
  if (!copy) co_return made;
  if (byPlay)
    copy->objectApiID = record->randomNumber.value_or("");  // its record comes back later; its scripts begin now
  else
    Placed.Get()(*copy);
  co_return made;
}

void RuntimeMadeObject::OnClickDelete(bool byPlay) {
  if (!byPlay) {  // what play has hung under it goes too
    for (RuntimeMadeObject* element : node().AllBelow<RuntimeMadeObject>()) {
      if (element == this || !element->MadeByPlay()) Deleting.Get()(*element);
    }
  }
  beingDeleted = true;
  goesByPlay_ = byPlay;
  if (!pv || !pv->id() || !BundleSpawner::Instance.Get()) return Destroy(node());
  if (pv->IsMine() || !Multiplayer::InRoom()) return DeleteOurs();
  pv->view().AskForIt();  // its hands delete it when it is ours
  ForgetDelete().Forget();
}

void RuntimeMadeObject::NoteGoing(bool byPlay) {
  for (RuntimeMadeObject* element : node().AllBelow<RuntimeMadeObject>()) {
    element->goneByPlay_ = byPlay;
    if (!byPlay || element->MadeByPlay()) continue;
    if (auto record = QueltObjectRecord::Capture(*element)) QueltRemovedObjects::Keep(std::move(record));
  }
}

void RuntimeMadeObject::RPC_Deleted(const SentBy& by) {
  if (goneByPlay_) return;  // the room has said before that its makers didn't do it
  NoteGoing(by.play);
  toldBy = by.sender && !by.play ? by.sender->actor : -1;
  if (!by.play) Going.Get()(*this);
}

void RuntimeMadeObject::DeleteOurs() {
  NoteGoing(goesByPlay_);
  if (!goesByPlay_)
    QueltRemovedObjects::TellRoom(isSceneEnvironment ? "surroundings" : objectApiID);
  else if (!madeByPlay_)
    QueltRemovedObjects::TellTaken(objectApiID);
  BundleSpawner::Instance->DeleteObject(node(), goesByPlay_);
}

// The room may never answer. Then it doesn't vanish when it comes to us some other day.
Task<> RuntimeMadeObject::ForgetDelete() {
  co_await RealSeconds(DeleteSeconds);
  if (!Ended()) KeepAfterAll();
}
