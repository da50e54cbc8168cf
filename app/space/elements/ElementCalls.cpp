/*
 * Answers the room's calls about one element: its name, whether it is seen or active, its device
 * link, and what it hangs under. Calls about name and looks change the element first and then hand
 * the same change to Author for its record. A change of parent first goes through Leave, which
 * ends an earlier wait and notes the new id, and then through HangUnder, at once or when the
 * parent is there. Later steps compare against that id, so an outdated one does nothing.
 */
#include "app/space/elements/ElementCalls.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/pointing/Presence.h"
#include "app/space/elements/DeviceLink.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {
constexpr double ParentWaitSeconds = 120;
}

void ElementCalls::OnCreate() {
  NetView* view = node().Get<NetView>();
  if (!view) return;
  Calls& calls = view->view().calls;
  calls.Add("RPC_SetName", this, &ElementCalls::RPC_SetName);
  calls.Add("RPC_SetMeshRenderer", this, &ElementCalls::RPC_SetMeshRenderer);
  calls.Add("RPC_SetActive", this, &ElementCalls::RPC_SetActive);
  calls.Add("RPC_SetParent", this, &ElementCalls::RPC_SetParent);
  calls.Add("RPC_Set_Object_Parent", this, &ElementCalls::RPC_Set_Object_Parent);
  calls.Add(DeviceLink::Call, this, &ElementCalls::StartIot);
}

RuntimeMadeObject& ElementCalls::element() const { return *node().Get<RuntimeMadeObject>(); }

// ---- what is seen of it

void ElementCalls::RPC_SetName(const std::string& name, const SentBy& by) {
  element().ShowName(name);
  element().Author(by, [&](IQueltRecord& record) { record.SetRecordName(name); });
}

void ElementCalls::ShowHere(bool visible) {
  // Only the first call remembers what the room shows. Hidden here twice, an element that the room
  // shows still comes back visible with ShowAsRoom.
  if (!roomShows_) roomShows_ = element().isMeshVisible;
  element().SetMeshRenderer(visible);
}

void ElementCalls::ShowAsRoom() {
  if (roomShows_) element().SetMeshRenderer(*std::exchange(roomShows_, std::nullopt));
}

bool ElementCalls::ShownInRoom(const RuntimeMadeObject& element) {
  const auto* calls = element.node().Get<ElementCalls>();
  return calls && calls->roomShows_ ? *calls->roomShows_ : element.isMeshVisible;
}

// One hidden element further up is enough to hide all that hangs below it.
bool ElementCalls::SeenInRoom(const RuntimeMadeObject& element) {
  const RuntimeMadeObject* above = element.HangsUnder();
  return ShownInRoom(element) && (!above || SeenInRoom(*above));
}

void ElementCalls::RPC_SetMeshRenderer(bool visible, const SentBy& by) {
  // The room's new word replaces what was remembered, so a later ShowAsRoom won't bring back the
  // old state.
  roomShows_.reset();
  toldAt_ = by.at;
  element().SetMeshRenderer(visible);
  element().Author(by, [&](IQueltRecord& record) { record.isMeshVisible = visible; });
}

void ElementCalls::RPC_SetActive(bool active, const SentBy& by) {
  if (active != node().active()) ++Presence::Changes.Get();
  node().SetActive(active);
  element().Author(by, [&](IQueltRecord& record) { record.isActive = active; });
}

void ElementCalls::StartIot(bool on) { node().Need<DeviceLink>().Switch(on); }

// ---- what it hangs under

void ElementCalls::HangUnder(Node* parent) {
  // Hanging a node under its own part would close a circle in the tree.
  if (parent && parent->IsBelow(node()))
    return Log::Warning("[ElementCalls] '" + node().name + "' can't hang under a part of itself.");
  // The new parent may be hidden where the old one was not, or the other way round; the parts are
  // shown anew only if that changed.
  const bool seen = element().IsSeen();
  node().SetParent(parent);
  if (element().IsSeen() != seen) element().ShowParts();
}

void ElementCalls::HangAsBefore() { HangUnder(orginalParent.Get()); }

void ElementCalls::HangUnder(NetView& parent) {
  // Its record will move it, but not what hangs under it.
  auto* other = parent.node().Get<RuntimeMadeObject>();
  if (!other) return HangUnder(&parent.node());
  other->WhenKnown({this, [this, id = parent.id()] {
                      // By then it may have been hung elsewhere or the parent may have gone, so
                      // the id is compared and looked up again.
                      if (NetView* later = parentId == id ? NetView::Find(id) : nullptr) HangUnder(&later->node());
                    }});
}

// Under something that moves it goes along. If play has hung it there, it still belongs where it was.
void ElementCalls::Leave(int32_t forParent, const SentBy& by) {
  auto* pose = node().Get<QueltNetworkTransform>();
  if (by.play && pose) pose->MarkDisplaced();
  // Kept from the first move on: taken from A to B and then to C, it still goes back to A.
  if (!orginalParent) orginalParent = node().parent();
  // Otherwise the earlier wait could still hang it under the parent it was meant for before.
  if (attachLater) attachLater->Stop();
  awaitsParent = false;
  parentId = forParent;
}

void ElementCalls::RPC_SetParent(int32_t id, const SentBy& by) {
  NetView* parent = NetView::Find(id);
  // An unknown id changes nothing here, not even a wait that is running; -1 means back to where it
  // was.
  if (!parent && id != -1) return Log::Info("Faield to find parent to change parent");
  Leave(id, by);
  if (parent)
    HangUnder(*parent);
  else
    HangAsBefore();
}

void ElementCalls::RPC_Set_Object_Parent(int32_t id, const SentBy& by) {
  Leave(id, by);
  // Here 0 means back, and an unknown id is waited for, since the parent may arrive later than its
  // child.
  if (id == 0) return HangAsBefore();
  if (NetView* parent = NetView::Find(id)) return HangUnder(*parent);
  awaitsParent = true;
  attachLater = Run(HangUnderWhenHere(id));
}

// While it was hidden it didn't wait.
void ElementCalls::OnEnable() {
  if (awaitsParent) attachLater = Run(HangUnderWhenHere(parentId));
}

// Looks twice a second, for 120 seconds at most, and then leaves the element where it hangs. Being
// shown again starts the full time anew.
Routine ElementCalls::HangUnderWhenHere(int32_t id) {
  for (double until = Clock::RealTime() + ParentWaitSeconds; Clock::RealTime() < until;) {
    co_await RealSeconds(0.5f);
    NetView* parent = NetView::Find(id);
    if (!parent) continue;
    awaitsParent = false;
    co_return HangUnder(*parent);
  }
  awaitsParent = false;
}
