/*
 * Asks the backend for the pose of an element at intervals and puts the element there. OnFrame
 * decides whether a question is due and starts Ask, which runs on over later frames until the
 * answer is here. The two share asking_, so a slow answer never leads to a second question beside
 * it. An empty answer ends the asking, while a failed one is logged and tried again.
 */
#include "app/space/elements/DeviceLink.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Catalogue.h"
#include "app/backend/session/TPSaver.h"
#include "app/network/NetView.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"

namespace {

// The type under which devices know an element.
std::string_view TypeOf(const RuntimeMadeObject& element) {
  // Being an environment counts before the type, and whatever has no type of its own here goes as
  // "DOC".
  if (element.env) return "ENV";
  if (element.mytype == "mycamera") return "CAM";
  if (element.mytype == "mytext") return "TEXT";
  if (element.mytype == "mylight") return "LIG";
  return element.mytype == "mychar" ? "CHARACTER" : "DOC";
}

// A zero says nothing.
Vector3 Said(float x, float y, float z, Vector3 now) {
  // Goes axis by axis: (0, 5, 0) said to something at (1, 2, 3) gives (1, 5, 3).
  return {x != 0 ? x : now.x, y != 0 ? y : now.y, z != 0 ? z : now.z};
}

}  // namespace

void DeviceLink::Switch(bool on) {
  // Makes the first question due at once, also when it was on already.
  next_ = 0;
  if (std::exchange(on_, on) != on) Changed(on);
}

// The next owner goes on asking.
void DeviceLink::OnFrame() {
  const NetView* view = node().Get<NetView>();
  if (!on_ || asking_ || Clock::RealTime() < next_ || (view && view->id() && !view->IsMine())) return;
  next_ = Clock::RealTime() + Every;
  Ask().Forget();
}

Task<> DeviceLink::Ask() {
  const TPSaver* chosen = TPSaver::Instance.Get();
  const auto* element = node().Get<RuntimeMadeObject>();
  if (!chosen || !element) co_return;
  asking_ = true;
  const SynchroiotPost ask{std::to_string(chosen->tpId), std::to_string(chosen->sceneID), element->objectApiID,
                           std::string(TypeOf(*element))};
  const auto answer = co_await QueltCreatorApi::Post<std::vector<SynchroIo>>("/objects/synchron", ask);
  // The element may have gone during the wait, so this comes before any member is touched.
  if (Ended()) co_return;
  asking_ = false;
  if (!answer) co_return Log::Error("[DeviceLink] " + answer.why);
  if (answer->empty()) {  // no device feeds it
    on_ = false;
    co_return;
  }
  // Somebody else may have become the owner during the wait, and then their pose counts.
  if (const NetView* view = node().Get<NetView>(); view && view->id() && !view->IsMine()) co_return;
  const SynchroIo& now = answer->front();
  if (auto* pose = node().Get<QueltNetworkTransform>()) pose->MarkDisplaced();
  node().SetPosition(Said(now.PositionX, now.PositionY, now.PositionZ, node().position()));
  node().SetRotation(Quaternion::Euler(Said(now.RotationX, now.RotationY, now.RotationZ, node().rotation().ToEuler())));
  node().SetLocalScale(Said(now.ScaleX, now.ScaleY, now.ScaleZ, node().localScale()));
}
