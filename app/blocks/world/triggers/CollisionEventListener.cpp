/*
 * Starts scripts when things touch or when a place gains, holds or loses something. A
 * CollisionEventListener gathers the contacts of a thing's colliders and reports the beginning and
 * the end once for each other thing, however many colliders are involved. The commands below
 * acquire a listener and release it when they are disarmed. Alongside, they regularly ask
 * CollisionEventListener::holds what lies in a place. Both ways meet in
 * OnObjectCollisionCommand::Hear, which decides whether the script runs on this device and who
 * caused it.
 */
#include "app/blocks/world/triggers/CollisionEventListener.h"

#include <algorithm>

#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/world/World.h"
#include "app/blocks/world/triggers/TriggerEdge.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Waits.h"

// Commands share one listener per thing. Each Acquire needs exactly one Release, or the count
// keeps the listener alive or ends it too early.
CollisionEventListener& CollisionEventListener::Acquire(Node& thing) {
  auto& listener = thing.Need<CollisionEventListener>();
  ++listener.state_->users;
  return listener;
}

void CollisionEventListener::Release() {
  if (--state_->users <= 0 && node().shown()) Run(GoUnlessWanted());
}

Routine CollisionEventListener::GoUnlessWanted() {
  // Waiting a frame lets a new user take over a listener that was released a moment ago. The count
  // is therefore read again afterwards.
  co_await NextFrame();
  if (state_->users > 0) co_return;
  // Just the Contacts that Hear added itself are in this list. Those it found on a part may serve
  // others and stay.
  for (const Ref<Contacts>& ear : state_->own) {
    if (ear) Destroy(*ear);
  }
  Destroy(*this);
}

void CollisionEventListener::OnEnable() { Run(WatchColliders()); }

// Parts may come later.
Routine CollisionEventListener::WatchColliders() {
  // Looks at once and then every second. Hear passes over parts it already knows, so looking again
  // costs no double events.
  for (;; co_await Seconds(1)) {
    const Body* own = node().Get<Body>();
    for (const Collider* collider : node().AllBelow<Collider>())
      Hear(own && collider->body() == own ? node() : collider->node());  // a body hears for all its parts
  }
}

void CollisionEventListener::Hear(Node& part) {
  Ref<Contacts> ear(part.Get<Contacts>());
  if (!ear) state_->own.emplace_back(ear = part.Add<Contacts>());
  // Several colliders can share one body and so one ear. Listening to it twice would report every
  // contact twice.
  if (std::ranges::find(state_->ears, ear) != state_->ears.end()) return;
  state_->ears.push_back(ear);
  ear->began.Listen(this, &CollisionEventListener::Begin);
  ear->stays.Listen(this, &CollisionEventListener::Stay);
  ear->ended.Listen(this, &CollisionEventListener::End);
}

// The element, person or body that the other collider is a part of. None for our own parts.
Node* CollisionEventListener::OtherOf(const Contact& contact) const {
  // All colliders of another thing should lead to the same node here, because Touches tells things
  // apart by the id of that node.
  Node& touched = contact.other.node();
  if (touched.IsBelow(node())) return nullptr;
  if (auto* element = touched.Above<RuntimeMadeObject>()) return &element->node();
  if (auto* person = touched.Above<PlayerNetworkSetup>()) return &person->node();
  return contact.otherBody ? &contact.otherBody->node() : &touched;
}

bool CollisionEventListener::Touches(uint32_t other) const {
  return std::ranges::any_of(state_->touching, [&](const auto& pair) { return pair.second.id == other; });
}

void CollisionEventListener::Begin(const Contact& contact) {
  Node* other = OtherOf(contact);
  if (!other) return;
  // Asked before the pair is stored, otherwise the thing would already count as touching. If a
  // table with two colliders is touched, the first pair raises Entered and the second is merely
  // stored.
  bool first = !Touches(other->id());
  state_->touching[{&contact.own, &contact.other}] = {other->id(), Ref<Node>(other)};
  if (first) Entered(other);
}

// Unlike the other two events, this one isn't narrowed to once per thing: two touching colliders
// raise it twice.
void CollisionEventListener::Stay(const Contact& contact) {
  if (Node* other = OtherOf(contact)) Staying(other);
}

void CollisionEventListener::End(const Contact& contact) {
  // The other thing comes from the stored pair and not from OtherOf, as the tree may have changed
  // since the contact began.
  auto pair = state_->touching.find({&contact.own, &contact.other});
  if (pair == state_->touching.end()) return;
  // Copied, because erasing destroys the entry.
  const Other other = pair->second;
  state_->touching.erase(pair);
  // Raised when the last pair with that thing is gone. The node is null if the thing was destroyed
  // meanwhile; its id still allows the comparison.
  if (!Touches(other.id)) Exited(other.node.Get());
}

// ---- the blocks

namespace {

// How much a person has to do with a thing that touches another.
enum class Handled : uint8_t { Never, Before, Now };
// Hear compares these with >, so the order from Never to Now matters.
Handled HandledBySomebody(const QueltNetworkTransform* thing) {
  if (!thing) return Handled::Never;
  return thing->IsHeld() ? Handled::Now : thing->IsDisplaced() ? Handled::Before : Handled::Never;
}

// Null outside a room, without a view id, and for an owner who is inactive.
const RoomPlayer* OwnerOf(const QueltNetworkTransform* thing) {
  const NetView* view = thing && Multiplayer::InRoom() ? thing->node().Get<NetView>() : nullptr;
  const RoomPlayer* owner = view && view->id() ? Multiplayer::Client().room()->Find(view->view().owner()) : nullptr;
  return owner && !owner->inactive ? owner : nullptr;
}

// Everybody notices it; the script runs at the owner of the thing.
class OnObjectCollisionCommand : public EventCommand {
 public:
  explicit OnObjectCollisionCommand(BlockParameters& inputs) : OnObjectCollisionCommand(inputs, "target") {}
  Task<> OnEnterAsync(ScriptRun) override {
    Ref<Node> target = co_await WaitForTargetAsync(target_);
    if (!target || !co_await Ready(target)) co_return;
    thing_ = target;
    // Runs beside Listen until the run's token is cancelled. thing_ must be set before, since the
    // first look uses it.
    LookIntoPlace().Forget();
    co_await Listen(target);
  }

 protected:
  OnObjectCollisionCommand(BlockParameters& inputs, const char* target)
      : target_(inputs.GetDropdown(target)), edge_(ParseEdge(inputs.GetDropdown("action"))) {}
  virtual Task<bool> Ready(Ref<Node>) { co_return true; }
  virtual bool Counts(const Node*) { return true; }
  // Whether the thing is a place that has the other in it. None: it is no place.
  virtual std::optional<bool> Has(const Node& thing, const Node& other) {
    // Stays empty if nobody answers for this thing, which means that it is no place.
    std::optional<bool> has;
    (*CollisionEventListener::holds)(thing, other, has);
    return has;
  }
  // The things that may touch it.
  virtual std::vector<Node*> Others(const Node& thing) {
    std::vector<Node*> others;
    // Asks the thing about itself just to learn whether it is a place, which saves going through
    // all elements. An answer of false still makes it one.
    if (!Has(thing, thing)) return others;
    for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
      if (&element->node() != &thing) others.push_back(&element->node());
    }
    return others;
  }

 private:
  Task<> LookIntoPlace() {
    std::map<uint32_t, bool> known;  // what was in it, by the numbers of the things
    for (bool looked = false;;) {
      bool isPlace = false;
      // Collected first and told afterwards, since a script that is set off may create or destroy
      // things. The Ref shows which are still there.
      std::vector<Ref<Node>> heard;
      for (Node* other : thing_ ? Others(*thing_) : std::vector<Node*>()) {
        const std::optional<bool> has = Has(*thing_, *other);
        if (!has) break;
        isPlace = true;
        // On the first look things are entered as they are, so nothing has changed. A thing first
        // met later starts as outside, so finding it inside counts as entering.
        bool& before = known.try_emplace(other->id(), !looked && *has).first->second;  // what was there is no news
        const bool changed = std::exchange(before, *has) != *has;
        // From outside to inside, changed and *has are both true: Starts hears it, Ends doesn't.
        // While hears whatever is inside at each look.
        if (edge_ == TriggerEdge::While ? *has : changed && *has == (edge_ == TriggerEdge::Starts))
          heard.emplace_back(*other);
      }
      // Until the thing proves to be a place, the first look is still to come.
      looked = looked || isPlace;
      for (const Ref<Node>& other : heard) {
        if (other) Hear(other.Get());
      }
      // Ten looks a second at a place, one a second to see whether the thing has become one.
      co_await Seconds(isPlace ? 0.1f : 1, run().Token);
    }
  }
  Task<> Listen(Ref<Node> target) {
    // Listens on every device, as the scope is Local; Hear narrows it down later.
    return ListenOnAsync(target_, target, TriggerScope::Local, [this](Node& thing) -> Disarm {
      thing_ = thing;
      Ref<CollisionEventListener> listener = CollisionEventListener::Acquire(thing);
      Event<Node*>& event = edge_ == TriggerEdge::Ends    ? listener->Exited
                            : edge_ == TriggerEdge::While ? listener->Staying
                                                          : listener->Entered;
      event.Listen(this, &OnObjectCollisionCommand::Hear);
      return [this, listener] {
        // The listener may have gone together with its thing, and then there is nothing to
        // release.
        if (!listener) return;
        for (Event<Node*>* each : {&listener->Entered, &listener->Staying, &listener->Exited}) each->Stop(this);
        listener->Release();
      };
    });
  }
  // The player with the key in their hand has caused it, whichever of the two the block names first. Things of which
  // each player has a copy touch on their device alone.
  void Hear(Node* other) {
    if (!thing_ || !Counts(other)) return;
    const auto *own = thing_->Above<QueltNetworkTransform>(),
               *its = other ? other->Above<QueltNetworkTransform>() : nullptr;
    const bool copy = (own && own->KeepsOwnCopy()) || (its && its->KeepsOwnCopy());
    if (!ScriptAuthority::RunsHere(copy ? TriggerScope::Local : TriggerScope::Owner, thing_.Get())) return;
    // With equal standing the thing's own owner is the cause. If it was merely moved earlier and
    // the other is held now, Now > Before picks the other's owner. Copies name nobody.
    const ScriptRun cause =
        ScriptRun::About(copy ? nullptr : OwnerOf(HandledBySomebody(its) > HandledBySomebody(own) ? its : own));
    Signal(&cause);
  }
  Ref<Node> thing_;
  std::string target_;
  TriggerEdge edge_;
};

class OnPairCollisionCommand final : public OnObjectCollisionCommand {
 public:
  explicit OnPairCollisionCommand(BlockParameters& inputs)
      : OnObjectCollisionCommand(inputs, "target1"), other_(inputs.GetDropdown("target2")) {}

 private:
  Task<bool> Ready(Ref<Node> first) override {
    second_ = co_await WaitForTargetAsync(other_);
    // A pair of one and the same thing is never listened to.
    co_return second_&& second_ != first;
  }
  bool Counts(const Node* other) override {
    // The second thing may have been destroyed and made again, so it is looked up anew when the
    // Ref is empty.
    if (!second_) second_ = ResolveTarget(other_);
    return other && second_ && other->IsBelow(*second_);
  }
  // Either of the two may be the place. If the first is none, the question is put the other way
  // round.
  std::optional<bool> Has(const Node& thing, const Node& other) override {
    const std::optional<bool> has = OnObjectCollisionCommand::Has(thing, other);
    return has ? has : OnObjectCollisionCommand::Has(other, thing);
  }
  std::vector<Node*> Others(const Node&) override {
    if (!second_) second_ = ResolveTarget(other_);
    return second_ ? std::vector{second_.Get()} : std::vector<Node*>();
  }
  std::string other_;
  Ref<Node> second_;
};

}  // namespace

void RegisterCollisionTriggers() {
  BlockCommandRegistry::Register<OnObjectCollisionCommand>("trigger_collision_on_object_collision");
  BlockCommandRegistry::Register<OnPairCollisionCommand>("trigger_collision_on_pair_collision");
}
