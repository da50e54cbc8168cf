/*
 * Answers requests about turnstiles and keys, and closes gates whose time has run out. A
 * turnstile's state is read from the room, changed and written back with each request, whereas the
 * times in since_ and closesAt_ are known to this device alone. Events about gates, roles and bags
 * mostly just set changed_ and mark the gates as stale; OnFrame then looks at the gates at most
 * four times a second, and only on the device that decides.
 */
#include "app/activity/gates/GateDesk.h"

#include "app/activity/gates/TurnstileState.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/zones/GateState.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {
constexpr double LookEvery = 0.25;  // seconds
}

void GateDesk::Boot() { Scenes::Kept().Add("QueltGateDesk").Add<GateDesk>(); }

void GateDesk::OnCreate() {
  Net::OnRequest(AskPass, this, &GateDesk::Admit, &Net::Anybody);
  Net::OnRequest(DonePass, this, &GateDesk::Done, &Net::Anybody);
  Net::OnRequest(WithKey, this, &GateDesk::Unlock, &Net::Anybody);
  Net::PlayerLeft->Listen(this, &GateDesk::Left);
  const auto stale = [this](auto&&...) {
    changed_ = true;
    QueltGate::Stale();
  };
  GateState::Changed->Listen(Action<const std::string&>(this, stale));
  GateState::Changed->Listen(this, &GateDesk::BeginCount);
  QueltPlayers::SetupChanged->Listen(Action<>(this, stale));
  QueltPlayers::RoleChanged->Listen(Action<RoomPlayer*, const std::string&>(this, stale));
  QueltBag::Changed->Listen(Action<>(this, stale));
  Net::PlayerChanged->Listen(
      Action<RoomPlayer*, const RoomTable&>(this, [](RoomPlayer* player, const RoomTable& changed) {
        if (player == Net::Me() && (changed.Find(RoleDesk::MayHost) || changed.Find(RoleDesk::MayEdit)))
          QueltGate::Stale();
      }));
  Net::MasterChanged->Listen(Action<>(this, [this] {
    // These times may stem from an earlier turn at deciding. Dropping them gives each open gate
    // its whole closeAfter again.
    since_.clear();
    closesAt_.clear();
    changed_ = true;
  }));
  turnstiles_->Changed.Listen([](auto&&...) { QueltGate::Stale(); });
  // The room may say that a gate is open before the gate itself is there.
  QueltGate::Changed->Listen(Action<>(this, [this] { changed_ = true; }));
}

// ---- turnstiles

void GateDesk::Admit(RoomPlayer* by, const Ask& ask) {
  const QueltGate* gate = QueltGate::Find(ask.id);
  if (!by || !gate || !gate->IsTurnstile() || !gate->IsOpenFor(by)) return;
  TurnstileState state = TurnstileState::Of(ask.id);
  if (state.Has(by->actor)) return;
  const double now = Clock::RealTime();
  if (gate->block().turnstile.oneAtATime) {
    // The loop runs over a copy because Remove changes state.in.
    for (const int actor : std::vector(state.in)) {
      // Somebody whose entry this device didn't see counts as having gone in now. Who went in at
      // 100 blocks others at 105, but is put out when somebody asks at 108.
      const auto since = since_.try_emplace({ask.id, actor}, now).first;
      if (Net::Find(actor) && now - since->second < LongestPass) return;
      state.Remove(actor);
    }
  }
  since_[{ask.id, by->actor}] = now;
  state.Add(by->actor);
  state.Write(ask.id);
}

void GateDesk::Done(RoomPlayer* by, const Ask& ask) {
  const QueltGate* gate = QueltGate::Find(ask.id);
  if (!by || !gate) return;
  TurnstileState state = TurnstileState::Of(ask.id);
  if (!state.Has(by->actor)) return;
  state.Remove(by->actor);
  since_.erase({ask.id, by->actor});
  if (ask.passed) {
    ++state.n;
    state.l = by->actor;
    // While the gate isn't open for everybody, c follows n, so passes by people with a right of
    // their own don't use up closeAfterCount.
    if (!GateState::IsOpenForAll(ask.id, gate->block().StartsOpen())) state.c = state.n;
  }
  // Written before the gate is closed below, since closing can lead to BeginCount, which reads the
  // state from the room again.
  state.Write(ask.id);
  const int most = gate->block().turnstile.closeAfterCount;
  // With c at 10 and closeAfterCount at 3, the pass that brings n to 13 closes the gate for
  // everybody.
  if (ask.passed && most > 0 && state.n - state.c >= most) GateState::SetForAll(ask.id, false);
}

// Each time it is opened, as many may go through.
void GateDesk::BeginCount(const std::string& id) {
  const QueltGate* gate = Net::Decides() ? QueltGate::Find(id) : nullptr;
  if (!gate || !gate->IsTurnstile() || GateState::IsOpenForAll(id, gate->block().StartsOpen())) return;
  TurnstileState state = TurnstileState::Of(id);
  // The exchange gives the old c, so the state is written only if the two differed.
  if (std::exchange(state.c, state.n) != state.n) state.Write(id);
}

// Who leaves while inside sends no DonePass; without this they would stay in the turnstile's
// state.
void GateDesk::Left(RoomPlayer& player) {
  if (!Net::Decides()) return;
  for (const QueltGate* gate : QueltGate::Present()) {
    if (!gate->IsTurnstile()) continue;
    TurnstileState state = TurnstileState::Of(gate->Id());
    if (!state.Has(player.actor)) continue;
    state.Remove(player.actor);
    state.Write(gate->Id());
  }
}

// ---- doors

void GateDesk::Unlock(RoomPlayer* by, const Ask& ask) {
  const QueltGate* gate = QueltGate::Find(ask.id);
  if (!by && Net::Online()) return;  // they have left
  if (!gate || !gate->block().useKey) return;
  if (QueltBag::CountOf(by, gate->KeyFor(by)) > 0)
    GateState::SetFor(ask.id, Net::AccountOf(by), true);
  else if (by && gate->KeyFor(by).starts_with(ItemUnit::TagPrefix))
    UnlockOnceKnown(Ref<RoomPlayer>(by), ask.id).Forget();
}

// A key that stands nowhere in the scene, but was given to them: this device may not know its tags yet.
Task<> GateDesk::UnlockOnceKnown(Ref<RoomPlayer> by, std::string id) {
  co_await QueltItems::Library().LoadHere();
  // Loading takes time, so the gate, the person, who decides and the key are all checked anew.
  const QueltGate* gate = QueltGate::Find(id);
  if (by && gate && Net::Decides() && QueltBag::CountOf(by.Get(), gate->KeyFor(by.Get())) > 0)
    GateState::SetFor(id, Net::AccountOf(by.Get()), true);
}

// ---- what closes by itself

void GateDesk::OnFrame() {
  const double now = Clock::RealTime();
  if ((!changed_ && closesAt_.empty()) || now < nextLook_ || !Net::Online() || !Net::Decides()) return;
  nextLook_ = now + LookEvery;
  // Reset before the gates are looked at, so that a change which Close itself causes is seen in
  // the next round.
  changed_ = false;
  for (const QueltGate* gate : QueltGate::Present()) {
    if (gate->block().closeAfter > 0 && !gate->Id().empty()) Close(*gate, now);
  }
}

// Takes the right to pass from accounts, not players: people who are away when the time runs out find it closed as
// well.
void GateDesk::Close(const QueltGate& gate, double now) {
  const std::string& id = gate.Id();
  std::vector<std::string> open = GateState::OpenFor(id);
  // An empty account stands for everybody.
  if (Net::RoomInfo(std::string(GateState::OpenKey) + id) == "1") open.emplace_back();
  // A gate closed in some other way loses its due time here, so its next opening gets the full
  // time.
  std::erase_if(closesAt_, [&](const auto& one) {
    return one.first.first == id && std::ranges::find(open, one.first.second) == open.end();
  });
  for (const std::string& account : open) {
    // An existing due time is kept, so opening a gate that is already open doesn't prolong it:
    // with closeAfter 5, one first seen at 100 closes at the first look from 105 on.
    const auto due = closesAt_.try_emplace({id, account}, now + gate.block().closeAfter).first;
    if (now < due->second) continue;
    closesAt_.erase(due);
    account.empty() ? GateState::SetForAll(id, false) : GateState::SetFor(id, account, false);
  }
}

}  // namespace Quelt::Creator
