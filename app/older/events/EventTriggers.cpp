/*
 * Watches for the moment an event should begin and asks the deciding device to fire it. Sync turns
 * each event that may begin, and whose things are present, into an Armed; OnFrame calls it again
 * after a change of events, scenarios or scene content. Click triggers report through their
 * listener, while the others take turns in Look, which reports when a distance crosses the limit.
 * Report is only a request: EventRunner checks again whether the event may begin.
 */
#include "app/older/events/EventTriggers.h"

#include "app/blocks/language/RoomRuns.h"
#include "app/blocks/world/triggers/LocalPlayerProbe.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/older/events/EventRunner.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "base/BoxDistance.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using TriggerKind = QueltTriggersType;

// Sync carries one over while its event, kind and things stay the same. A new one would forget
// inside and last, and somebody standing near would count as entering again.
class EventTriggers::Armed final : public Object {
 public:
  Armed(const QueltEventTrigger& event, TriggerKind kind, Node& thing, Node* other)
      : id(event.id), kind(kind), thing(thing), other(other) {
    if (kind != TriggerKind::ClickObject) return;
    click_ = WorldPointerListener::Acquire(thing);
    click_->Clicked.Listen(this, &Armed::Report);
  }
  // Gives back what the constructor acquired for a click; the other kinds have no listener.
  ~Armed() override {
    if (!click_) return;
    click_->Clicked.Stop(this);
    click_->Release();
  }
  void Report() { Net::Request(OlderRoom::AskFire, id); }
  bool Means(TriggerKind otherKind, const Node* otherThing, const Node* otherOther) const {
    return kind == otherKind && thing == otherThing && other == otherOther;
  }
  bool IsOfThings() const {
    return kind == TriggerKind::EnterCollideWithTarget || kind == TriggerKind::ExitColliderWithTarget;
  }

  const std::string id;
  const TriggerKind kind;
  const Ref<Node> thing, other;
  // Starts false, so a person who is near already when the event is armed counts as entering, and
  // an exit needs an earlier look that found them inside.
  bool inside = false;
  // One Pause before zero, so that the first report isn't held back even if the clock has just
  // started.
  double last = -EventTriggers::Pause;
  float size = -1;  // how far it reaches from its origin; below 0: not measured yet
  double measured = 0;

 private:
  Ref<WorldPointerListener> click_;
};

void EventTriggers::Boot() { Scenes::Kept().Add("QueltEventTriggers").Add<EventTriggers>(); }

void EventTriggers::OnCreate() {
  // This only marks the list, so several changes in one frame cost a single Sync.
  QueltTriggerEventManager::Changed->Listen(Action<const std::string&>(this, [this](auto&) { Stale(); }));
  QueltEventsScenarios::Changed->Listen(this, &EventTriggers::Stale);
  ApiObjectGrabbable::Fixed->Add(this, &EventTriggers::TakesClicks);
}

// A click on such a thing starts its event and doesn't take it.
bool EventTriggers::TakesClicks(const Node& thing) const {
  return std::ranges::any_of(
      armed_, [&](const Own<Armed>& one) { return one->kind == TriggerKind::ClickObject && one->thing == &thing; });
}

// Things may come later than their events, and come back.
void EventTriggers::Sync() {
  std::unordered_map<std::string_view, Node*> things;
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) things.emplace(element->objectApiID, &element->node());
  const auto find = [&](const std::string& id) {
    const auto found = things.find(id);
    return found == things.end() ? nullptr : found->second;
  };
  std::unordered_map<std::string_view, Own<Armed>> before;
  for (const Own<Armed>& one : armed_) before.emplace(one->id, one);
  std::vector<Own<Armed>> now;
  for (const auto& event : QueltTriggerEventManager::queltEventsList()) {
    const std::optional<TriggerKind> kind = event->queltTrigger();
    Node* thing = kind && EventRunner::MayBegin(*event) ? find(event->mainObject) : nullptr;
    if (!thing) continue;
    const bool ofThings = *kind == TriggerKind::EnterCollideWithTarget || *kind == TriggerKind::ExitColliderWithTarget;
    // The other thing is the target of the first step. Without it nothing can meet, and the event
    // stays unarmed until a later Sync finds it.
    Node* other = ofThings && !event->targetObjects.empty() ? find(event->targetObjects[0].target) : nullptr;
    if (ofThings && !other) continue;
    const auto known = before.find(event->id);
    const bool same = known != before.end() && known->second->Means(*kind, thing, other);
    now.push_back(same ? known->second : Make<Armed>(*event, *kind, *thing, other));
  }
  // Lets go of the second hold on the old entries, so that the assignment destroys those not taken
  // over and their listeners stop.
  before.clear();
  armed_ = std::move(now);
}

void EventTriggers::OnFrame() {
  constexpr double Rest = 0.25;  // while a scene is built, its content changes in each frame
  const double now = Clock::RealTime();
  // A change within Rest isn't lost: the mark or the version difference stays until syncAt_ is
  // reached.
  if ((stale_ || contentSeen_ != *RuntimeMadeObject::ContentVersion) && now >= syncAt_) {
    stale_ = false;
    contentSeen_ = *RuntimeMadeObject::ContentVersion;
    syncAt_ = now + Rest;
    Sync();
  }
  if (armed_.empty() || *UI::QueltLoadingCover::IsShowing) return;
  const bool edits = EditMode::IsOn();  // then one isn't there for events, but what others play goes on
  // Some in each frame, so that each has its turn in time.
  const auto share = static_cast<size_t>(std::ceil(static_cast<double>(armed_.size()) * Clock::Delta() / Every));
  for (size_t left = std::min(share, armed_.size()); left > 0; --left) {
    // Also brings next_ back into range when Sync has made the list shorter.
    next_ = next_ + 1 < armed_.size() ? next_ + 1 : 0;
    Armed& armed = *armed_[next_];
    if (armed.kind != TriggerKind::ClickObject && (!edits || armed.IsOfThings())) Look(armed, now);
  }
}

void EventTriggers::Look(Armed& armed, double now) {
  if (!armed.thing || (armed.IsOfThings() && !armed.other)) return;
  // Hidden things touch nobody.
  if (!armed.thing->shown() || (armed.other && !armed.other->shown())) {
    // A thing that vanishes around somebody reports no exit, and its return counts as entering.
    armed.inside = false;
    return;
  }
  const auto body = armed.IsOfThings() ? std::nullopt : LocalPlayerProbe::TryGetBody();
  if (!armed.IsOfThings() && !body) return;
  // Of the other thing only the origin counts, not its extent.
  const Vector3 from = body ? body->Centre() : armed.other->position();
  constexpr double Measures = 2;  // seconds
  if (armed.size < 0 || now >= armed.measured + Measures) {
    const Bounds area = LocalPlayerProbe::AreaOf(*armed.thing);
    // The radius of a ball around the origin that holds the whole area. With the centre 1 m away
    // and an area of 2 x 2 x 1 m, the diagonal is 3 and the size 1 + 1.5 = 2.5.
    armed.size = area.Empty() ? 0 : Distance(area.center(), armed.thing->position()) + area.size().Length() / 2;
    armed.measured = now;
  }
  // A cheap test first: at a size of 2.5, whatever is beyond 2.5 + 1.5 + 1 = 5 m needs no exact
  // distance. The spare metre leaves room for growth since the last measurement.
  bool inside = Distance(armed.thing->position(), from) <= armed.size + Near + 1;
  if (inside && body) inside = LocalPlayerProbe::DistanceTo(armed.thing.Get()) <= Near;
  if (inside && !body) {
    const Bounds area = LocalPlayerProbe::AreaOf(*armed.thing);
    const Vector3 nearest = area.Empty() ? armed.thing->position() : NearestIn(area, from);
    inside = Distance(nearest, from) <= Near;
  }
  // Only a change goes further. It is stored before the pause is checked, so a crossing during the
  // pause is dropped and not made up for: entering at 10.0, leaving, and entering again at 10.6
  // reports once.
  if (std::exchange(armed.inside, inside) == inside) return;
  const bool enters =
      armed.kind == TriggerKind::EnterCollideWithPlayer || armed.kind == TriggerKind::EnterCollideWithTarget;
  if (inside != enters || now < armed.last + Pause) return;
  armed.last = now;
  if (!armed.IsOfThings()) return armed.Report();
  // Every device sees that things meet. The one that decides says so, or the next one if it is gone by then.
  RoomRuns::Once("meets/" + armed.id, {&armed, &Armed::Report});
}

}  // namespace Quelt::Creator
