/*
 * Keeps a networked person's renderers, canvases and, on other devices, colliders off until their
 * owner has announced this object in a room property. Begin hides them; on the owner's device
 * Announce then waits, sets the property and calls Show, while elsewhere OnLateFrame polls Said
 * and calls Show itself. A dropped line hides them for a second, separate reason, so the parts
 * come back only when neither hidden_ nor away_ holds.
 */
#include "app/people/players/QueltPlayerReveal.h"

#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/notices/RoomNotice.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/QueltMaterialize.h"
#include "app/people/players/QueltTagFacing.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {

RoomPlayer* OwnerOf(const NetView* view) {
  JoinedRoom* room = Multiplayer::Client().room();
  return view && room ? room->Find(view->view().owner()) : nullptr;
}

}  // namespace

void QueltPlayerReveal::Attach(PlayerNetworkSetup& player, bool announces) {
  player.node().Need<QueltPlayerReveal>().Begin(player, announces);
}

void QueltPlayerReveal::Begin(PlayerNetworkSetup& who, bool announces) {
  player_ = who;
  view_ = Ref<NetView>(who.node().Get<NetView>());
  // Without a view, without an announcement to wait for, or once it has been made, nobody is
  // hidden here: who was ready before stays in view.
  if (!view_ || !announces || Said()) return;
  solid_ = view_->IsMine();
  hidden_ = true;
  since_ = Clock::RealTime();
  Conceal();
  if (solid_) Run(Announce());
}

bool QueltPlayerReveal::Said() const {
  RoomPlayer* owner = OwnerOf(view_.Get());
  const int32_t* shown = owner ? owner->properties.Get<int32_t>(Key) : nullptr;
  // The number must match this very object: one left from an earlier object of the same owner
  // doesn't count.
  return shown && *shown == view_->id();
}

bool QueltPlayerReveal::Away() const {
  RoomPlayer* owner = OwnerOf(view_.Get());
  return owner && owner->inactive;
}

bool QueltPlayerReveal::Covered() { return PersistentLoadingCamera::CoverUp() || QueltLoadingCover::IsShowing; }

// Ready is who wears their avatar and looks at the room rather than at the loading cover. Nobody waits for ever.
Routine QueltPlayerReveal::Announce() {
  std::optional<double> clear;
  for (double began = Clock::RealTime(); Clock::RealTime() - began < GiveUpSeconds; co_await NextFrame()) {
    if (Covered()) {
      clear.reset();
      continue;
    }
    if (!clear) clear = Clock::RealTime();
    double waited = Clock::RealTime() - *clear;
    // Without an avatar, a view clear since second 10 ends the wait at 25; with one loaded at 12,
    // it ends at 12.
    if (waited >= SettleSeconds && (!player_ || player_->avatarLoaded || waited >= ModelPatience)) break;
  }
  if (player_) player_->StepAside();
  if (view_)  // if the line is down just now, the others hear it once it is back
    Multiplayer::Client().SetProperties(Multiplayer::Client().me(), {{std::string(Key), view_->id()}});
  Show();
}

void QueltPlayerReveal::OnLateFrame() {
  if (away_ != Away()) {
    away_ = !away_;
    if (away_)
      Conceal();
    else if (!hidden_)
      Uncover();
  }
  if (!(hidden_ || away_) || Clock::RealTime() < nextCheck_) return;
  nextCheck_ = Clock::RealTime() + CheckSeconds;
  if (hidden_ && !solid_ && (Said() || Clock::RealTime() - since_ > GiveUpSeconds)) Show();
  // Parts that came since, such as those of a loaded avatar, change the node count and must be
  // hidden too.
  if ((hidden_ || away_) && node().TreeSize() != seen_) Conceal();
}

void QueltPlayerReveal::Conceal() {
  seen_ = node().TreeSize();
  std::vector<Renderer::Hide> renderers;
  for (Renderer* renderer : node().AllBelow<Renderer>()) renderers.emplace_back(*renderer);
  std::swap(*renderers_, renderers);
  for (QueltTagFacing* tag : node().AllBelow<QueltTagFacing>()) tag->SetEnabled(false);  // it would show its canvas
  for (Canvas* canvas : node().AllBelow<Canvas>()) {
    // What is off already is left out, so Uncover won't turn on what others had turned off, and a
    // repeated Conceal adds nothing twice.
    if (!canvas->enabled()) continue;
    canvas->SetEnabled(false);
    canvases_.emplace_back(canvas);
  }
  if (solid_) return;
  for (Collider* collider : node().AllBelow<Collider>()) {
    if (!collider->enabled()) continue;
    collider->SetEnabled(false);
    colliders_.emplace_back(collider);
  }
}

void QueltPlayerReveal::Show() {
  // hidden_ falls even while the line is down; OnLateFrame then uncovers them on their return,
  // without effect or greeting.
  if (!std::exchange(hidden_, false) || away_) return;
  Uncover();
  QueltMaterialize::Appear(player_.Get());
  Greet();
}

void QueltPlayerReveal::Uncover() {
  renderers_->clear();
  for (const auto& canvas : std::exchange(canvases_, {})) {
    if (canvas) canvas->SetEnabled(true);
  }
  for (const auto& collider : std::exchange(colliders_, {})) {
    if (collider) collider->SetEnabled(true);
  }
  for (QueltTagFacing* tag : node().AllBelow<QueltTagFacing>()) tag->SetEnabled(true);
}

void QueltPlayerReveal::Greet() {
  RoomPlayer* owner = OwnerOf(view_.Get());
  if (!owner || owner->local || std::exchange(greeted_, true) || owner->nickname.empty()) return;
  if (Quiet::Now()) return;  // not in the middle of a film
  RoomNotice::Tell("world.joined", owner->nickname, "person_add");
}
