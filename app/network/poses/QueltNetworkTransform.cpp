#include "app/network/poses/QueltNetworkTransform.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/physics/Body.h"
#include "engine/scene/Clock.h"

using Quelt::Editing::EditPose;

namespace {

constexpr const char* HomeCall = "RPC_Set_Object_Pose";
constexpr double RestsAfter = 0.25;  // seconds without a move
constexpr float CatchUpPerSecond = 15, TeleportMetres = 8;
constexpr float ArrivedMetres = 0.0005f, ArrivedScale = 0.00001f, ArrivedDot = 0.99999988f;
constexpr Quelt::Editing::TransformSyncPolicy Policy;

PerRun<std::vector<QueltNetworkTransform*>> all;

// Far from the middle of the world numbers are coarser.
float Slack(Vector3 value, float least) {
  return std::max({std::abs(value.x), std::abs(value.y), std::abs(value.z)}) * 0.0000004f + least;
}

bool Within(Vector3 a, Vector3 b, float least) {
  const float slack = Slack(b, least);
  return (a - b).LengthSquared() <= slack * slack;
}

}  // namespace

void QueltNetworkTransform::Hook() {
  RoomClient& client = Multiplayer::Client();
  for (auto* came : {&client.PlayerEntered, &client.PlayerBack}) {
    came->Listen(Action<RoomPlayer&>([](RoomPlayer& player) {
      for (QueltNetworkTransform* one : all.Get()) one->TellNewcomer(player);
    }));
  }
  // Things in motion go on when their owner's line is gone: the master's device moves them.
  const auto adopt = [] {
    if (!Multiplayer::Client().IsMaster()) return;
    for (QueltNetworkTransform* one : all.Get()) one->Adopt();
  };
  client.PlayerAway.Listen(Action<RoomPlayer&>([adopt](RoomPlayer&) { adopt(); }));
  client.PlayerLeft.Listen(Action<RoomPlayer&>([adopt](RoomPlayer&) { adopt(); }));
  client.MasterChanged.Listen(Action<RoomPlayer*>([adopt](RoomPlayer*) { adopt(); }));
  VirtualWorldManager::leaving->Listen(Action<>([] {
    for (QueltNetworkTransform* one : all.Get()) one->KeepInRoom();
  }));
  // People who came while our line was down have heard nothing from us.
  client.RoomJoined.Listen(Action<>([] {
    for (QueltNetworkTransform* one : all.Get()) {
      one->hasSent_ = false;
      one->returns_ = one->view_ && one->view_->view().IsUntold(HomeCall);
    }
  }));
}

void QueltNetworkTransform::OnCreate() {
  all->push_back(this);
  target_ = EditPose::Of(node());
  if (auto* body = node().Get<Body>()) body_ = *body;
  NetView* net = node().Get<NetView>();
  if (!net) return;
  view_ = *net;
  RoomView& view = net->view();
  view.Writing.Listen(this, &QueltNetworkTransform::Write);
  view.Reading.Listen(this, &QueltNetworkTransform::Read);
  view.calls.Add("RpcFrozenPose", this, &QueltNetworkTransform::RpcFrozenPose);
  view.calls.Add("RpcCurrentPose", this, &QueltNetworkTransform::RpcCurrentPose);
  view.calls.Add(HomeCall, this, &QueltNetworkTransform::RPC_Set_Object_Pose);
}

void QueltNetworkTransform::OnDestroy() { std::erase(all.Get(), this); }

// ---- who may move it

bool QueltNetworkTransform::InRoom() const { return view_ && view_->id() != 0 && Multiplayer::InRoom(); }

bool QueltNetworkTransform::KeepsOwnCopy() const { return Personal && !(EditingNow.Get() && EditingNow.Get()()); }

bool QueltNetworkTransform::HasAuthority() const { return KeepsOwnCopy() || !InRoom() || view_->IsMine(); }

bool QueltNetworkTransform::OwnerAway() const {
  const RoomPlayer* owner = InRoom() ? Multiplayer::Client().room()->Find(view_->view().owner()) : nullptr;
  return owner && owner->inactive;
}

void QueltNetworkTransform::Adopt() {
  if (IsDisplaced() && !held_ && !KeepsOwnPose() && OwnerAway()) view_->view().AskForIt();
}

void QueltNetworkTransform::TakeOver() {
  if (hasTarget_) Put(target_);  // as its owner left it
  TakeHeld(holding_);
  hasSent_ = false;
}

// ---- moving it

void QueltNetworkTransform::Put(const EditPose& pose) {
  pose.PutOn(node());
  node().world();  // so that it is heard when somebody else moves it
  moved_ = false;
}

void QueltNetworkTransform::Rest() {
  target_ = EditPose::Of(node());
  hasTarget_ = arrived_ = true;
}

void QueltNetworkTransform::MoveInPlay(const EditPose& pose, const EditPose& home) {
  if (!HasAuthority()) return;
  Moving.Get()(*this);
  Put(pose);
  target_ = pose;
  hasTarget_ = knowsPose_ = true;
  arrived_ = false;
  tracker_.Authored(home);
  const bool counts = BelongsWhereWePutIt();
  homeAt_ = std::max<uint64_t>(homeAt_, counts ? Multiplayer::Client().Now() : 1);
  streamed_ = false;
  if (home != pose) tracker_.Displace(home);
  settle_ = SettleTicks;
  // At once, and where it rests after a longer way.
  const bool first = ours_.at < 0;
  ours_ = {.home = home, .at = Clock::RealTime() + RestsAfter, .told = first};
  if (first && counts) TellHome();
}

bool QueltNetworkTransform::BelongsWhereWePutIt() const {
  return view_ && view_->id() && ScenePermissionService::Instance().MayEditScene();
}

void QueltNetworkTransform::MarkDisplaced() {
  if (tracker_.Displace(AuthoredPose()) && HasAuthority() && !KeepsOwnPose()) SendFrozen();
}

void QueltNetworkTransform::GoHome() {
  if (HasAuthority() && IsDisplaced()) PutHome();
}

void QueltNetworkTransform::GoHomeHere() {
  if (!KeepsOwnPose() || held_) return;
  PersonalPose = false;
  if (IsDisplaced()) PutHome();
}

void QueltNetworkTransform::PutHome() {
  const EditPose home = AuthoredPose();
  Put(home);
  target_ = home;
  hasTarget_ = arrived_ = true;
  tracker_.Authored(home);
  settle_ = SettleTicks;
  if (!body_ || body_->kinematic()) return;
  body_->SetVelocity({});
  body_->SetSpin({});
}

void QueltNetworkTransform::KeepInRoom() {
  if (std::exchange(ours_.at, -1) >= 0 && !ours_.told && BelongsWhereWePutIt()) TellHome();
}

// Streams reach only those who are here. Whoever comes into the room when all of them have left hears this.
void QueltNetworkTransform::TellHome() {
  const EditPose& home = ours_.home;
  view_->KeepSince(homeAt_, HomeCall, {home.Position, home.Rotation, home.Scale});
}

bool QueltNetworkTransform::AwaitsAnswer() {
  returns_ = returns_ && BelongsWhereWePutIt() && view_->view().IsUntold(HomeCall);
  return returns_;
}

void QueltNetworkTransform::SetDriven(bool driven) {
  driven_ += driven ? 1 : -1;
  if (Driven()) return;
  Rest();
  settle_ = SettleTicks;
}

void QueltNetworkTransform::SetCarried(bool carried) {
  carried_ += carried ? 1 : -1;
  ApplyHeldToBody();
}

// ---- holding it

void QueltNetworkTransform::SetHeld(bool held) {
  holding_ = held;
  TakeHeld(held);
  if (view_) view_->view().Hold(held);
}

void QueltNetworkTransform::TakeHeld(bool held) {
  if (std::exchange(held_, held) != held) ApplyHeldToBody();
}

void QueltNetworkTransform::RememberBodyState(bool usesGravity, bool isKinematic) {
  bodyGravity_ = usesGravity;
  bodyKinematic_ = isKinematic;
  hasBodyState_ = true;
  if (!held_) ApplyHeldToBody();
}

void QueltNetworkTransform::ApplyHeldToBody() {
  if (!body_) return;
  if (!std::exchange(hasBodyState_, true)) {
    bodyGravity_ = body_->gravity();
    bodyKinematic_ = body_->kinematic();
  }
  body_->SetGravity(!held_ && bodyGravity_);
  body_->SetKinematic(held_ || carried_ > 0 || bodyKinematic_);
}

// ---- saying where it is

void QueltNetworkTransform::Write(RoomList& values) {
  if (InStep() && !sentHeld_ && repeatState_ == 0) return;
  const bool displaced = IsDisplaced();
  // Who has just come back may show an old place, until the room has told what happened meanwhile.
  const bool mayBeOld = BundleSpawner::CatchesUp() && ours_.at < 0 && !held_ && !displaced;
  if (KeepsOwnPose() || mayBeOld) {
    if (SharesView) values.emplace_back(static_cast<uint8_t>(displaced ? Displaced : 0));
    return;
  }
  const EditPose now = EditPose::Of(node());
  uint8_t flags = 0;
  const bool moved = !hasSent_ || Policy.HasMoved(sent_, now);
  if (moved) {
    const bool resized = !hasSent_ || Distance(now.Scale, sent_.Scale) > Policy.ScaleDeadband;
    flags = HasPosition | HasRotation | (resized ? HasScale : 0);
    settle_ = SettleTicks;
  }
  if (displaced != sentDisplaced_ || held_ != sentHeld_) {
    repeatState_ = StateRepeats;
    settle_ = SettleTicks;
  }
  if (!moved && settle_ > 0) {
    if (settle_-- == SettleTicks) settleParity_ = !settleParity_;
    flags = HasPosition | HasRotation | HasScale | Settled | (settleParity_ ? Parity : 0);
  } else if (!moved && repeatState_ == 0 && !SharesView) {
    return;
  }
  if (repeatState_ > 0) --repeatState_;
  sentDisplaced_ = displaced;
  sentHeld_ = held_;
  values.emplace_back(static_cast<uint8_t>(flags | (held_ ? Held : 0) | (displaced ? Displaced : 0)));
  if (flags & HasPosition) {
    values.emplace_back(now.Position);
    values.emplace_back(now.Rotation);
  }
  if (flags & HasScale) values.emplace_back(now.Scale);
  sent_ = now;
  hasSent_ = true;
}

// People who were away hear it too. The master speaks for owners who are away.
void QueltNetworkTransform::TellNewcomer(const RoomPlayer& player) {
  if (!InRoom() || KeepsOwnPose()) return;
  if (!view_->IsMine() && !(Multiplayer::Client().IsMaster() && OwnerAway())) return;
  const EditPose now = EditPose::Of(node());
  view_->view().CallOne(player, "RpcCurrentPose", now.Position, now.Rotation, now.Scale, held_);
  if (IsDisplaced()) SendFrozen(&player);
}

void QueltNetworkTransform::SendFrozen(const RoomPlayer* one) {
  if (!InRoom()) return;
  const EditPose& pose = tracker_.Frozen();
  RoomList values{pose.Position, pose.Rotation, pose.Scale};
  view_->view().Send(one ? CallTo::One : CallTo::Others, one ? one->actor : 0, "RpcFrozenPose", std::move(values));
}

// ---- hearing where it is

void QueltNetworkTransform::Read(StreamReader& values, const SentBy& by) {
  const auto flags = values.Next<uint8_t>();
  EditPose heard = target_;
  if (flags & HasPosition) {
    heard.Position = values.Next<Vector3>(heard.Position);
    heard.Rotation = values.Next<Quaternion>(heard.Rotation);
  }
  if (flags & HasScale) heard.Scale = values.Next<Vector3>(heard.Scale);
  if (!heardAt_ || Policy.HasMoved(target_, heard)) heardAt_ = by.at;
  if (HasAuthority() || KeepsOwnPose()) return;
  if (Driven() && !(flags & Held)) return TakeHeld(false);
  const EditPose home = AuthoredPose();
  placedByOthers_ |= !by.play && !(flags & Displaced) && (flags & HasPosition) && Policy.HasMoved(home, heard);
  if (flags & (HasPosition | HasScale)) {
    target_ = heard;
    hasTarget_ = knowsPose_ = true;
    arrived_ = false;
  }
  TakeHeld(flags & Held);
  HearHome(flags & Displaced, home, by);
}

// Its makers alone say where it belongs. Whoever plays with it may have a program of their own.
void QueltNetworkTransform::HearHome(bool displaced, const EditPose& home, const SentBy& by) {
  if (by.play) return tracker_.Played(displaced, target_, home, Policy);
  tracker_.Received(displaced, target_);
  if (displaced) return;
  const bool isNews = !homeAt_ || Policy.HasMoved(home, target_);
  if (!isNews || AwaitsAnswer()) return;
  homeAt_ = std::max(homeAt_, by.at);
  streamed_ = true;
}

void QueltNetworkTransform::BelongsAt(const EditPose& saved) {
  if (homeAt_) return;
  if (IsDisplaced()) return tracker_.ReceivedFrozen(saved);
  if (knowsPose_) return tracker_.Played(false, Now(), saved, Policy);
  Put(saved);
  target_ = saved;
  tracker_.Authored(saved);
}

bool QueltNetworkTransform::SpeaksForIt(const SentBy& by) const {
  return by.sender && (by.sender->actor == view_->view().owner() ||
                       (Multiplayer::InRoom() && by.sender->actor == Multiplayer::Client().room()->master));
}

void QueltNetworkTransform::RpcFrozenPose(Vector3 position, Quaternion rotation, Vector3 scale, const SentBy& by) {
  if (by.play || !SpeaksForIt(by) || HasAuthority()) return;
  if (by.at >= heardAt_ || IsDisplaced()) tracker_.ReceivedFrozen({position, rotation, scale});
}

void QueltNetworkTransform::RpcCurrentPose(Vector3 position, Quaternion rotation, Vector3 scale, bool held,
                                           const SentBy& by) {
  if (!SpeaksForIt(by) || HasAuthority() || KeepsOwnPose() || by.at < heardAt_) return;
  const EditPose home = AuthoredPose();
  target_ = {position, rotation, scale};
  hasTarget_ = knowsPose_ = true;
  arrived_ = false;
  Put(target_);
  TakeHeld(held);
  HearHome(false, home, by);  // where it is displaced, that is said next
}

void QueltNetworkTransform::RPC_Set_Object_Pose(Vector3 position, Quaternion rotation, Vector3 scale,
                                                const SentBy& by) {
  const bool ours = by.sender ? by.sender->local : by.at == 0;
  if (ours && (!by.sender || HasAuthority())) return;
  const EditPose home{position, rotation, scale};
  if (streamed_ && !IsDisplaced() && !Policy.HasMoved(AuthoredPose(), home)) homeAt_ = heardAt_ = by.at;
  if (by.at < homeAt_) return;
  homeAt_ = by.at;
  streamed_ = false;
  placedByOthers_ |= !ours && !by.play && Policy.HasMoved(AuthoredPose(), home);
  if (IsDisplaced()) return tracker_.ReceivedFrozen(home);
  if (by.at <= heardAt_ && knowsPose_) return tracker_.Played(false, Now(), home, Policy);  // play has moved it since
  tracker_.Authored(home);
  target_ = home;
  hasTarget_ = true;
  arrived_ = false;
  if (HasAuthority() || !std::exchange(knowsPose_, true)) Put(target_);
}

// ---- every frame

void QueltNetworkTransform::OnFrame() {
  if (KeepsOwnCopy()) {
    keptOwn_ = true;
    return;
  }
  if (std::exchange(keptOwn_, PersonalPose) && !PersonalPose) {
    Rest();
    hasSent_ = false;
  }
  if (PersonalPose || InStep()) return;
  const bool mine = HasAuthority();
  if (hadAuthority_ != mine) {
    const bool news = hadAuthority_.has_value();
    hadAuthority_ = mine;
    if (news && mine) TakeOver();
    if (!mine) KeepInRoom();
    if (news) AuthorityChanged();
  }
  if (mine) {
    if (ours_.at >= 0 && !held_ && Clock::RealTime() >= ours_.at) KeepInRoom();
    return WatchPhysics();
  }
  if (hasTarget_ && (!arrived_ || moved_)) Follow();
}

EditPose QueltNetworkTransform::Now() const { return Follows() ? target_ : EditPose::Of(node()); }

bool QueltNetworkTransform::Follows() const {
  return hasTarget_ && !arrived_ && !InStep() && !KeepsOwnPose() && !HasAuthority();
}

void QueltNetworkTransform::Follow() {
  const EditPose now = EditPose::Of(node());
  arrived_ = (now.Position - target_.Position).LengthSquared() > TeleportMetres * TeleportMetres;
  if (arrived_) return Put(target_);
  const float share = Clamp01(1 - std::exp(-CatchUpPerSecond * Clock::Delta()));
  const EditPose next{Lerp(now.Position, target_.Position, share), Slerp(now.Rotation, target_.Rotation, share),
                      Lerp(now.Scale, target_.Scale, share)};
  arrived_ = Within(next.Position, target_.Position, ArrivedMetres) &&
             std::abs(Dot(next.Rotation, target_.Rotation)) >= ArrivedDot &&
             Within(next.Scale, target_.Scale, ArrivedScale);
  Put(arrived_ ? target_ : next);
}

// Whatever falls or is pushed is no longer where it belongs.
void QueltNetworkTransform::WatchPhysics() {
  if (!body_ || IsDisplaced()) return;
  if (held_ || body_->kinematic()) {
    wasSimulating_ = false;
  } else if (!std::exchange(wasSimulating_, true)) {
    tracker_.Rest(EditPose::Of(node()));
  } else if (!body_->asleep() && tracker_.Simulated(EditPose::Of(node()), Policy) && !KeepsOwnPose()) {
    SendFrozen();
  }
}
