/*
 * Translates between things of the scene and names or keys for them, and changes things that other
 * devices share. Networked decides which way a change goes: without a view it is made here at
 * once, with one the device must own the thing first. Taking ownership spans frames, so the
 * callers check afterwards that the thing still exists.
 */
#include "app/blocks/language/SceneTargets.h"

#include <set>

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/network/BundleSpawner.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {
PerRun<std::set<std::string, std::less<>>> reported;
constexpr double OwnerPatience = 2;  // seconds
}  // namespace

Node* SceneTargets::Resolve(std::string_view selector, std::string_view block) {
  Node* found = ObjectSelectorRegistry::GetObject(selector);
  // The name is added last, so only names that are missing get into the set. It counts for all
  // blocks: a second block with the same missing name logs nothing.
  if (!found && !selector.empty() && reported->emplace(selector).second) {
    Log::Warning("[Cobble] " + std::string(block.empty() ? "A block" : block) + " skipped: object '" +
                 std::string(selector) + "' is not in the room.");
  }
  return found;
}

std::string SceneTargets::KeyOf(const Node* thing) {
  if (!thing) return {};
  // A view with id 0 gives no key. Id 1204 becomes "pv:1204"; without a view the element's
  // objectApiID follows, and then the plain name.
  if (const NetView* view = thing->Get<NetView>(); view && view->id() != 0) return "pv:" + std::to_string(view->id());
  auto* element = thing->Get<RuntimeMadeObject>();
  return element && !element->objectApiID.empty() ? element->objectApiID : thing->name;
}

Node* SceneTargets::Find(std::string_view key) {
  if (key.starts_with("pv:")) {
    // A number that can't be parsed falls through to the registry. One that can, but has no view,
    // gives none and isn't tried as a name.
    if (auto id = Numbers::ParseInt(key.substr(3))) {
      NetView* view = NetView::Find(*id);
      return view ? &view->node() : nullptr;
    }
  }
  return ObjectSelectorRegistry::GetObject(key);
}

NetView* SceneTargets::Networked(const Node* thing) {
  return thing && ScriptAuthority::Online() ? thing->Get<NetView>() : nullptr;
}

Task<bool> SceneTargets::TakeOwnership(Ref<Node> thing, Cancel cancel) {
  double until = Clock::RealTime() + OwnerPatience;
  NetView* view = Networked(thing.Get());
  // Asked for once; the loop below only waits for the answer.
  if (view && !view->IsMine()) view->view().AskForIt();
  // The view is looked up anew in each frame, since the thing may be destroyed or the room left
  // meanwhile. Without a view there is nothing to wait for, and the result tells just whether the
  // thing still exists.
  while ((view = Networked(thing.Get())) && !view->IsMine()) {
    if (Clock::RealTime() >= until) co_return false;
    co_await NextFrame(cancel);
  }
  co_return thing != nullptr;
}

Task<> SceneTargets::BringHome(Ref<Node> thing) {
  const auto* pose = thing ? thing->Get<QueltNetworkTransform>() : nullptr;
  if (!pose || !pose->IsDisplaced() || pose->IsHeld()) co_return;
  const bool ours = co_await TakeOwnership(thing, {});
  // The component is fetched again, because the pointer from before the wait may no longer hold.
  if (ours && thing) thing->Get<QueltNetworkTransform>()->GoHome();
}

Task<> SceneTargets::DeleteAsync(Ref<Node> thing, Cancel cancel) {
  if (!thing) co_return;
  ExecutableContext::StopCloneScripts(*thing);
  if (!Networked(thing.Get()) || !BundleSpawner::Instance) {
    Destroy(*thing);
    co_return;
  }
  bool ours = co_await TakeOwnership(thing, cancel);
  // Gone during the wait, so there is nothing left to delete or to report.
  if (!thing) co_return;
  auto* element = thing->Get<RuntimeMadeObject>();
  if (ours && element)
    element->OnClickDelete(true);  // the space is saved with it
  else if (ours)
    BundleSpawner::Instance->DeleteObject(*thing);
  else
    Log::Warning("[Cobble] Delete skipped: '" + thing->name + "' is held by another player.");
}
