/*
 * Lets one device move a thing and brings the others after it, while each remembers where it
 * belongs. The device with authority writes flags and pose values into the view's stream; on the
 * others Read turns them into a target, and OnFrame glides the node there. Where it belongs goes
 * separately: TellHome leaves a call with the room, and SendFrozen says it when play or physics
 * has led the thing away. home_.at and heardAt_ decide which of stream, call and saved record is
 * newer. OnFrame also notices when authority changes hands and starts from the last target.
 */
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

// OnCreate adds to it and OnDestroy takes out, so the room's listeners in Hook reach just those
// that live.
PerRun<std::vector<QueltNetworkTransform*>> all;

// Far from the middle of the world numbers are coarser.
float Slack(Vector3 value, float least) {
  // With 1000 as the largest coordinate and 0.0005 as `least` this gives 0.0009.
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
    // One device asks, not all at once.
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
      // Without a told pose the next full Write counts as moved and resized, and says everything.
      one->told_.pose.reset();
      one->home_.unanswered = one->view_ && one->view_->view().IsUntold(HomeCall);
    }
  }));
}

void QueltNetworkTransform::OnCreate() {
  all->push_back(this);
  // Messages may carry only a part of the pose; Read fills the rest from here.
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

// Outside a room there is no owner to wait for, so this device decides.
bool QueltNetworkTransform::HasAuthority() const { return KeepsOwnCopy() || !InRoom() || view_->IsMine(); }

bool QueltNetworkTransform::OwnerAway() const {
  const RoomPlayer* owner = InRoom() ? Multiplayer::Client().room()->Find(view_->view().owner()) : nullptr;
  return owner && owner->inactive;
}

void QueltNetworkTransform::Adopt() {
  // This only asks. Once the thing is ours, OnFrame sees the change and calls TakeOver.
  if (IsDisplaced() && !here_.held && !KeepsOwnPose() && OwnerAway()) view_->view().AskForIt();
}

void QueltNetworkTransform::TakeOver() {
  // The node may still be gliding behind. Without this jump we would go on from a place its owner
  // had already left.
  if (way_ != Way::Unknown) Put(target_);  // as its owner left it
  // SetHeld may have come before the thing was ours; `holding` kept that wish.
  TakeHeld(here_.holding);
  told_.pose.reset();
}

// ---- moving it

void QueltNetworkTransform::Put(const EditPose& pose) {
  pose.PutOn(node());
  node().world();  // so that it is heard when somebody else moves it
  // Last, because the move above may itself report through OnMoved. Left set, it would make
  // OnFrame follow again though the thing has arrived.
  here_.touched = false;
}

void QueltNetworkTransform::SetTarget(const EditPose& pose) {
  target_ = pose;
  way_ = Way::Following;
}

void QueltNetworkTransform::Rest() {
  target_ = EditPose::Of(node());
  way_ = Way::There;
}

void QueltNetworkTransform::MoveInPlay(const EditPose& pose, const EditPose& home) {
  if (!HasAuthority()) return;
  Moving.Get()(*this);
  Put(pose);
  SetTarget(pose);
  here_.known = true;
  // Authored clears the displaced state first. Displace does nothing on a thing that is away
  // already, so without this an older home would stay.
  tracker_.Authored(home);
  const bool counts = BelongsWhereWePutIt();
  // Anything but 0 makes BelongsAt ignore the saved record. Those who may not edit get 1, so low
  // that a later word from the room still counts.
  home_.at = std::max<uint64_t>(home_.at, counts ? Multiplayer::Client().Now() : 1);
  home_.streamed = false;
  if (home != pose) tracker_.Displace(home);
  told_.settles = SettleTicks;
  // At once, and where it rests after a longer way.
  const bool first = ours_.at < 0;
  // Each further move puts the telling off. Moves at 0, 0.1 and 0.2 s are told at 0 and, with the
  // last home, at about 0.45 s; a single move isn't told twice.
  ours_ = {.home = home, .at = Clock::RealTime() + RestsAfter, .told = first};
  if (first && counts) TellHome();
}

bool QueltNetworkTransform::BelongsWhereWePutIt() const {
  return view_ && view_->id() && ScenePermissionService::Instance().MayEditScene();
}

void QueltNetworkTransform::MarkDisplaced() {
  // Displace is true only on the first call, so a long way in play sends the home once. Devices
  // without authority just remember it.
  if (tracker_.Displace(AuthoredPose()) && HasAuthority() && !KeepsOwnPose()) SendFrozen();
}

void QueltNetworkTransform::GoHome() {
  if (HasAuthority() && IsDisplaced()) PutHome();
}

void QueltNetworkTransform::GoHomeHere() {
  if (!KeepsOwnPose() || here_.held) return;
  PersonalPose = false;
  if (IsDisplaced()) PutHome();
}

void QueltNetworkTransform::PutHome() {
  const EditPose home = AuthoredPose();
  Put(home);
  target_ = home;
  way_ = Way::There;
  tracker_.Authored(home);
  // The way home may be shorter than the deadband; settling says the exact pose all the same.
  told_.settles = SettleTicks;
  if (!body_ || body_->kinematic()) return;
  // Otherwise a body that was falling or flying would leave home again with its old speed.
  body_->SetVelocity({});
  body_->SetSpin({});
}

void QueltNetworkTransform::KeepInRoom() {
  // Taking `at` back to -1 first means that timer, lost authority and leaving the room together
  // tell one move once.
  if (std::exchange(ours_.at, -1) >= 0 && !ours_.told && BelongsWhereWePutIt()) TellHome();
}

// Streams reach only those who are here. Whoever comes into the room when all of them have left hears this.
void QueltNetworkTransform::TellHome() {
  const EditPose& home = ours_.home;
  // home_.at is the time of the move, not of this telling, which may come later.
  view_->KeepSince(home_.at, HomeCall, {home.Position, home.Rotation, home.Scale});
}

bool QueltNetworkTransform::AwaitsAnswer() {
  // Once false it stays so until the room is joined again. The middle check also guards view_,
  // which may be empty.
  home_.unanswered = home_.unanswered && BelongsWhereWePutIt() && view_->view().IsUntold(HomeCall);
  return home_.unanswered;
}

void QueltNetworkTransform::SetDriven(bool driven) {
  // Asked before the count goes up: from then on it is in step and no longer follows, so the size
  // would stay half-way.
  if (driven && Follows()) node().SetLocalScale(target_.Scale);  // it had not quite grown yet
  driven_ += driven ? 1 : -1;
  if (Driven()) return;
  Rest();
  // While driven, told_.pose kept up with the node though only the size was sent. Settling makes
  // sure that place and angle are said too.
  told_.settles = SettleTicks;
}

void QueltNetworkTransform::SetCarried(bool carried) {
  carried_ += carried ? 1 : -1;
  ApplyHeldToBody();
}

// ---- holding it

void QueltNetworkTransform::SetHeld(bool held) {
  // Kept even while another device owns it, for TakeOver to apply.
  here_.holding = held;
  TakeHeld(held);
  if (view_) view_->view().Hold(held);
}

void QueltNetworkTransform::TakeHeld(bool held) {
  if (std::exchange(here_.held, held) != held) ApplyHeldToBody();
}

void QueltNetworkTransform::RememberBodyState(bool usesGravity, bool isKinematic) {
  free_ = {usesGravity, isKinematic};
  // While held, the new state waits in free_ and comes into force on release.
  if (!here_.held) ApplyHeldToBody();
}

void QueltNetworkTransform::ApplyHeldToBody() {
  if (!body_) return;
  // Read before the first change below; later it would show the held state, and letting go would
  // bring back the wrong one.
  if (!free_) free_ = {body_->gravity(), body_->kinematic()};
  body_->SetGravity(!here_.held && free_->gravity);
  body_->SetKinematic(here_.held || carried_ > 0 || free_->kinematic);
}

// ---- saying where it is

void QueltNetworkTransform::Write(RoomList& values) {
  const bool displaced = IsDisplaced();
  const EditPose now = EditPose::Of(node());
  const bool resized = !told_.pose || Distance(now.Scale, told_.pose->Scale) > Policy.ScaleDeadband;
  // A release while driven first goes the long way below, until its three repeats are out.
  if (InStep() && !told_.held && told_.repeats == 0) {  // all devices drive it alike, but for its size
    if (KeepsOwnPose() || (!resized && told_.settles == 0)) return;
    // A new size is said three times: settles is 2 with the first message, then 1, then 0.
    told_.settles = resized ? SettleTicks : told_.settles - 1;
    told_.pose = now;
    values.emplace_back(static_cast<uint8_t>(HasScale | (displaced ? Displaced : 0)));
    values.emplace_back(now.Scale);
    return;
  }
  // Who has just come back may show an old place, until the room has told what happened meanwhile.
  const bool mayBeOld = BundleSpawner::CatchesUp() && ours_.at < 0 && !here_.held && !displaced;
  const bool grows = PersonalPose && !KeepsOwnCopy() && !mayBeOld && (resized || told_.settles > 0);
  if (grows) {  // for everybody, wherever each sees it
    told_.settles = resized ? SettleTicks : told_.settles - 1;
    told_.pose = now;
    values.emplace_back(static_cast<uint8_t>(HasScale | (displaced ? Displaced : 0)));
    values.emplace_back(now.Scale);
    return;
  }
  if (KeepsOwnPose() || mayBeOld) {
    // A byte without pose bits leaves the reader's target as it is.
    if (SharesView) values.emplace_back(static_cast<uint8_t>(displaced ? Displaced : 0));
    return;
  }
  uint8_t flags = 0;
  // Measured against what was told, not against the last frame. Where nothing is said told_.pose
  // stays, so slow drift adds up: at 1 mm a write the third is over the 2 mm deadband.
  const bool moved = !told_.pose || Policy.HasMoved(*told_.pose, now);
  if (moved) {
    flags = HasPosition | HasRotation | (resized ? HasScale : 0);
    told_.settles = SettleTicks;
  }
  if (displaced != told_.displaced || here_.held != told_.held) {
    told_.repeats = StateRepeats;
    told_.settles = SettleTicks;
  }
  if (!moved && told_.settles > 0) {
    // Parity flips with the first of the two settling messages, so both share it and those of the
    // next rest differ.
    if (told_.settles-- == SettleTicks) told_.parity = !told_.parity;
    flags = HasPosition | HasRotation | HasScale | Settled | (told_.parity ? Parity : 0);
  } else if (!moved && told_.repeats == 0 && !SharesView) {
    return;
  }
  if (told_.repeats > 0) --told_.repeats;
  told_.displaced = displaced;
  told_.held = here_.held;
  // Read takes the values in this same order: flags, position, rotation, scale.
  values.emplace_back(static_cast<uint8_t>(flags | (here_.held ? Held : 0) | (displaced ? Displaced : 0)));
  if (flags & HasPosition) {
    values.emplace_back(now.Position);
    values.emplace_back(now.Rotation);
  }
  if (flags & HasScale) values.emplace_back(now.Scale);
  told_.pose = now;
}

// People who were away hear it too. The master speaks for owners who are away.
void QueltNetworkTransform::TellNewcomer(const RoomPlayer& player) {
  if (!InRoom() || KeepsOwnPose()) return;
  if (!view_->IsMine() && !(Multiplayer::Client().IsMaster() && OwnerAway())) return;
  const EditPose now = EditPose::Of(node());
  view_->view().CallOne(player, "RpcCurrentPose", now.Position, now.Rotation, now.Scale, here_.held);
  // After the current pose, whose receiver takes the thing for being at home. The other way round,
  // that would wipe out the displacement.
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
  // Parts that weren't sent keep their last value.
  EditPose heard = target_;
  if (flags & HasPosition) {
    heard.Position = values.Next<Vector3>(heard.Position);
    heard.Rotation = values.Next<Quaternion>(heard.Rotation);
  }
  if (flags & HasScale) heard.Scale = values.Next<Vector3>(heard.Scale);
  // Repeats of the same pose don't count as a move. If they did, a home told before them would
  // look older than the move it followed.
  if (!heardAt_ || Policy.HasMoved(target_, heard)) heardAt_ = by.at;
  // Not sooner: others may share this stream, so our values have to be taken out first.
  if (HasAuthority()) return;
  if (KeepsOwnPose() || (Driven() && !(flags & Held))) {  // it has the size that all others see
    if (flags & HasScale) node().SetLocalScale(heard.Scale);
    if (!KeepsOwnPose()) TakeHeld(false);
    return;
  }
  // Before SetTarget, since for a thing that follows the authored pose is the target itself.
  // Later, home and heard would be equal and no change would show.
  const EditPose home = AuthoredPose();
  home_.byOthers |= !by.play && !(flags & Displaced) && (flags & HasPosition) && Policy.HasMoved(home, heard);
  if (flags & (HasPosition | HasScale)) {
    SetTarget(heard);
    here_.known = true;
  }
  TakeHeld(flags & Held);
  HearHome(flags & Displaced, home, by);
}

// Its makers alone say where it belongs. Whoever plays with it may have a program of their own.
void QueltNetworkTransform::HearHome(bool displaced, const EditPose& home, const SentBy& by) {
  if (by.play) return tracker_.Played(displaced, target_, home, Policy);
  tracker_.Received(displaced, target_);
  if (displaced) return;
  const bool isNews = !home_.at || Policy.HasMoved(home, target_);
  // What we set without a line isn't overruled by a stream while the room has yet to answer.
  if (!isNews || AwaitsAnswer()) return;
  home_.at = std::max(home_.at, by.at);
  home_.streamed = true;
}

void QueltNetworkTransform::BelongsAt(const EditPose& saved) {
  if (home_.at) return;
  if (IsDisplaced()) return tracker_.ReceivedFrozen(saved);
  // The room was quicker than the record. With 3 m heard and 0 m saved, it stays at 3 m and is
  // displaced, with 0 m as home.
  if (here_.known) return tracker_.Played(false, Now(), saved, Policy);
  Put(saved);
  target_ = saved;
  tracker_.Authored(saved);
}

bool QueltNetworkTransform::SpeaksForIt(const SentBy& by) const {
  // The master counts too, as it speaks for owners who are away.
  return by.sender && (by.sender->actor == view_->view().owner() ||
                       (Multiplayer::InRoom() && by.sender->actor == Multiplayer::Client().room()->master));
}

void QueltNetworkTransform::RpcFrozenPose(Vector3 position, Quaternion rotation, Vector3 scale, const SentBy& by) {
  if (by.play || !SpeaksForIt(by) || HasAuthority()) return;
  // A late message must not displace a thing its owner has since moved. If it is displaced
  // already, this just corrects its home.
  if (by.at >= heardAt_ || IsDisplaced()) tracker_.ReceivedFrozen({position, rotation, scale});
}

void QueltNetworkTransform::RpcCurrentPose(Vector3 position, Quaternion rotation, Vector3 scale, bool held,
                                           const SentBy& by) {
  if (!SpeaksForIt(by) || HasAuthority() || KeepsOwnPose() || by.at < heardAt_) return;
  const EditPose home = AuthoredPose();
  SetTarget({position, rotation, scale});
  here_.known = true;
  // At once, without gliding there from wherever the node stood.
  Put(target_);
  TakeHeld(held);
  HearHome(false, home, by);  // where it is displaced, that is said next
}

void QueltNetworkTransform::RPC_Set_Object_Pose(Vector3 position, Quaternion rotation, Vector3 scale,
                                                const SentBy& by) {
  const bool ours = by.sender ? by.sender->local : by.at == 0;
  // Our own word coming back tells us nothing while the thing is ours. If it has passed to
  // somebody else meanwhile, it is taken like any other.
  if (ours && (!by.sender || HasAuthority())) return;
  const EditPose home{position, rotation, scale};
  // The stream brought this home without its proper time. The call names the same place, so its
  // time replaces the guess, even by an earlier one.
  if (home_.streamed && !IsDisplaced() && !Policy.HasMoved(AuthoredPose(), home)) home_.at = heardAt_ = by.at;
  if (by.at < home_.at) return;
  home_.at = by.at;
  home_.streamed = false;
  home_.byOthers |= !ours && !by.play && Policy.HasMoved(AuthoredPose(), home);
  // Play keeps it where it is; only the place to return to changes.
  if (IsDisplaced()) return tracker_.ReceivedFrozen(home);
  if (by.at <= heardAt_ && here_.known) return tracker_.Played(false, Now(), home, Policy);  // play has moved it since
  tracker_.Authored(home);
  SetTarget(home);
  // With authority nothing glides, so it is put there. Otherwise only the first pose jumps, and
  // later ones are left to Follow.
  if (HasAuthority() || !std::exchange(here_.known, true)) Put(target_);
}

// ---- every frame

void QueltNetworkTransform::OnFrame() {
  if (KeepsOwnCopy()) {
    here_.apart = true;
    return;
  }
  // True just in the frame when its player stops seeing it apart from the others.
  if (std::exchange(here_.apart, PersonalPose) && !PersonalPose) {
    Rest();
    told_.pose.reset();
  }
  if (PersonalPose || InStep()) return;
  const bool mine = HasAuthority();
  if (here_.wasOurs != mine) {
    const bool news = here_.wasOurs.has_value();
    here_.wasOurs = mine;
    // Before AuthorityChanged, so that listeners find the thing where its last owner left it.
    if (news && mine) TakeOver();
    // The timer below runs only with authority, so a home still waiting is told now.
    if (!mine) KeepInRoom();
    if (news) AuthorityChanged();
  }
  if (mine) {
    if (ours_.at >= 0 && !here_.held && Clock::RealTime() >= ours_.at) KeepInRoom();
    return WatchPhysics();
  }
  // A thing that had arrived is drawn back if something here has moved it.
  if (way_ == Way::Following || (way_ == Way::There && here_.touched)) Follow();
}

EditPose QueltNetworkTransform::Now() const { return Follows() ? target_ : EditPose::Of(node()); }

bool QueltNetworkTransform::Follows() const {
  return way_ == Way::Following && !InStep() && !KeepsOwnPose() && !HasAuthority();
}

void QueltNetworkTransform::Follow() {
  const EditPose now = EditPose::Of(node());
  const bool isFar = (now.Position - target_.Position).LengthSquared() > TeleportMetres * TeleportMetres;
  way_ = isFar ? Way::There : Way::Following;
  if (isFar) return Put(target_);
  // The share fits the frame's length: 0.22 at 60 frames a second and 0.39 at 30, so two short
  // frames go as far as a long one.
  const float share = Clamp01(1 - std::exp(-CatchUpPerSecond * Clock::Delta()));
  const EditPose next{Lerp(now.Position, target_.Position, share), Slerp(now.Rotation, target_.Rotation, share),
                      Lerp(now.Scale, target_.Scale, share)};
  const bool arrives = Within(next.Position, target_.Position, ArrivedMetres) &&
                       std::abs(Dot(next.Rotation, target_.Rotation)) >= ArrivedDot &&
                       Within(next.Scale, target_.Scale, ArrivedScale);
  if (arrives) way_ = Way::There;
  Put(arrives ? target_ : next);
}

// Whatever falls or is pushed is no longer where it belongs.
void QueltNetworkTransform::WatchPhysics() {
  if (!body_ || IsDisplaced()) return;
  if (here_.held || body_->kinematic()) {
    here_.simulated = false;
  } else if (!std::exchange(here_.simulated, true)) {
    // The first free frame only notes where it stands. What a hand or a kinematic move did before
    // isn't taken for falling.
    tracker_.Rest(EditPose::Of(node()));
  } else if (!body_->asleep() && tracker_.Simulated(EditPose::Of(node()), Policy) && !KeepsOwnPose()) {
    SendFrozen();
  }
}
