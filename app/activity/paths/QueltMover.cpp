#include "app/activity/paths/QueltMover.h"

#include "app/activity/paths/QueltMoves.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/physics/MovedInStep.h"
#include "engine/animation/Tween.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
constexpr double AfterTheEnd = 1e12;  // seconds; of any move
}

// Slides a thing along without turning it, but for the way that it looks while it waits.
class QueltMover::GlideMover final : public IMover {
 public:
  static constexpr float UsualSpeed = 1.4f, TurnsPerSecond = 8, LastTurnSeconds = 0.4f;
  explicit GlideMover(Node& thing) : thing_(thing) {}

  float NormalSpeed() const override {
    const auto* element = thing_.Get<RuntimeMadeObject>();
    const Json properties = element ? QueltBlob::Parse(element->CurrentProps()) : Json::object();
    const auto speed = properties.find("moveSpeed");
    const float own = speed != properties.end() && speed->is_number() ? speed->get<float>() : 0;
    return own > 0.01f ? own : UsualSpeed;
  }

  void Began(bool personal) override { moved_.emplace(thing_, personal); }

  void Pose(const MovePlan::Pose& pose, float) override {
    looks_ = std::nullopt;
    if (pose.waiting && pose.face != MoveState::NoFace) {
      const Vector3 now = thing_.rotation().ToEuler();
      looks_ = Quaternion::Euler({now.x, pose.face, now.z});
      thing_.SetRotation(Slerp(thing_.rotation(), *looks_, 1 - std::exp(-TurnsPerSecond * Clock::Delta())));
    }
    thing_.SetPosition(pose.position);
  }

  // The thing arrives before it has finished turning. Its owner's device turns it to the end, and the others follow.
  void Ended(bool personal) override {
    moved_.reset();
    const auto* sync = thing_.Get<QueltNetworkTransform>();
    if (looks_ && (personal || !sync || sync->HasAuthority())) Tween::TurnTo(thing_, *looks_, LastTurnSeconds);
    looks_ = std::nullopt;
  }

 private:
  Node& thing_;
  std::optional<MovedInStep> moved_;
  std::optional<Quaternion> looks_;
};

double QueltMover::Now() { return Multiplayer::Client().Seconds(); }

double QueltMover::Elapsed() const { return *state_ ? (*state_)->Elapsed(Now()) : 0; }

float QueltMover::Progress() const { return !*state_ ? 0 : (*state_)->done ? 1 : plan_->Progress(Elapsed()); }

std::optional<float> QueltMover::Lift() const {
  constexpr float Near = 0.5f;  // metres
  if (!*state_) return std::nullopt;
  const MovePlan::Pose pose = plan_->At((*state_)->done ? AfterTheEnd : Elapsed());
  const float lift = (*state_)->lift;
  return pose.step && Distance(pose.position + Up * lift, node().position()) < Near ? std::optional(lift)
                                                                                    : std::nullopt;
}

IMover& QueltMover::Driver() {
  if (auto* own = node().Get<IMover>()) return *own;
  if (!*glide_) glide_ = std::make_shared<GlideMover>(node());
  return **glide_;
}

// ---- a new move, or news of the same

void QueltMover::Apply(std::optional<MoveState> next, bool personal) {
  if (!next) {
    Stop(false);
    *state_ = std::nullopt;
    if (std::exchange(*held_, std::nullopt)) Driver().Hold(nullptr);
    return;
  }
  const std::optional<MoveState> before = std::exchange(*state_, std::move(next));
  const MoveState& state = **state_;
  if (!before || before->id != state.id || before->path != state.path || before->kind != state.kind) {
    Stop(false);
    *plan_ = MovePlan::Build(state);
    *arrival_ = TaskSource<bool>();
    *held_ = std::nullopt;
    *reached_ = std::nullopt;
    finishedHere_ = false;
  }
  personal_ = personal;
  finishedHere_ = finishedHere_ && Elapsed() >= plan_->Total();
  Wake();
  if (state.done) {
    if (personal && !std::exchange(*running_, true)) Driver().Began(true);  // the room has it elsewhere
    PoseAt(AfterTheEnd);
    Stop(true);
    if (*arrival_) (*arrival_)->Complete(true);
  } else if (!running_) {
    running_ = true;
    Driver().Began(personal);
  }
}

void QueltMover::Stop(bool atEnd) {
  if (std::exchange(*running_, false)) Driver().Ended(personal_);
  if (const auto arrival = *arrival_) (*arrival_)->Complete(atEnd);
}

void QueltMover::OnDestroy() {
  if (const auto arrival = *arrival_) (*arrival_)->Complete(false);
}

Task<> QueltMover::WaitFor(std::string id, Cancel cancel, float showWithin) {
  const double until = Clock::RealTime() + showWithin;
  const auto plays = [&] { return *state_ && (*state_)->id == id; };
  while (!id.empty() && !Ended() && !plays() && !cancel.Requested()) {
    if (Clock::RealTime() >= until) co_return;
    co_await NextFrame();
  }
  if (id.empty() || Ended() || !plays() || (*state_)->done || cancel.Requested()) co_return;
  co_await (*arrival_)->task().Until(cancel);
  co_await NextFrame();  // whoever waits often sends the thing on, and here this move isn't through yet
}

// ---- every frame

void QueltMover::OnFrame() {
  if (!*state_ || (*state_)->done) return Rest();
  if (finishedHere_) return SayDone();
  if (Kept()) return;
  const double elapsed = Elapsed();
  PoseAt(elapsed);
  if (IsPaused()) return;
  TellStops(elapsed);
  if (IsMoving() && elapsed >= plan_->Total()) Finish();
}

// A thing on its way stops for everybody while somebody holds it, and goes on when they let go.
bool QueltMover::Kept() {
  const auto* sync = node().Get<QueltNetworkTransform>();
  const bool held = sync && sync->IsHeld();
  const std::optional<int32_t> holder = (*state_)->holder;
  const RoomPlayer* me = QueltCreatorNet::Me();
  const int32_t mine = me ? me->actor : 0;
  if (held && sync->HasAuthority() && !IsPaused())
    QueltMoves::Pause(node(), mine);
  else if (!held && holder && (holder == mine || (QueltCreatorNet::Decides() && !QueltCreatorNet::Find(*holder))))
    QueltMoves::Resume(node());
  return held;
}

void QueltMover::TellStops(double seconds) {
  const MovePlan::Stage now = plan_->Reached(seconds);
  const std::optional<MovePlan::Stage> before = std::exchange(*reached_, now);
  if (!before || now.stop < 0 || (before->stop == now.stop && before->laps == now.laps)) return;
  // As the path counts them, wherever the move began.
  const MoveState& state = **state_;
  const int stop = (now.stop + state.first.value_or(0)) % static_cast<int>(state.stops.size());
  StopReached.Get()(node(), std::string(state.path.value_or("")), stop, personal_);
}

void QueltMover::Finish() {
  finishedHere_ = true;
  const std::string id = (*state_)->id, path = (*state_)->path.value_or("");
  if ((*state_)->kind == MoveState::GoTo) StopReached.Get()(node(), "", 0, personal_);
  Finished.Get()(node(), path, personal_);
  if (!*state_ || (*state_)->id != id) return;  // who heard it sent the thing on
  Stop(true);
  SayDone();
}

// For those who come later, or come back. Who decided may have left before saying so: then the next one does.
void QueltMover::SayDone() {
  if (!personal_ && !QueltCreatorNet::Decides()) return;
  (*state_)->done = true;
  QueltMoves::Keep(node(), MoveState(**state_), personal_);
}

void QueltMover::PoseAt(double seconds) {
  const MovePlan::Pose pose = plan_->At(seconds);
  if (!pose.step) return;
  const MoveState& state = **state_;
  MovePlan::Pose lifted = pose;
  lifted.position.y += state.lift;
  IMover& driver = Driver();
  // The room knows where the thing has gone since its move ended.
  auto* sync = node().Get<QueltNetworkTransform>();
  if (running_ || !sync || !sync->KnowsPose()) {
    if (!running_ && sync) sync->MarkDisplaced();  // it isn't where its makers have put it, also for who comes later
    driver.Pose(lifted, state.Speed());
  }

  const std::string* name = nullptr;
  const auto anim = [&](size_t stop) {
    const auto& anims = state.anims;
    if (anims && stop < anims->size() && (*anims)[stop]) name = &*(*anims)[stop];
  };
  if (seconds < plan_->Total()) {
    if (pose.waiting && pose.step->stop >= 0) anim(static_cast<size_t>(pose.step->stop));
  } else if (state.kind == MoveState::GoTo) {
    if (state.endAnim) name = &*state.endAnim;
  } else if (state.anims && !state.anims->empty()) {
    anim(state.anims->size() - 1);
  }
  const std::optional<std::string> hold = name ? std::optional(*name) : std::nullopt;
  if (*held_ == hold) return;
  *held_ = hold;
  driver.Hold(name);
}

}  // namespace Quelt::Creator
