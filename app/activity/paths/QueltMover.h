#pragma once
#include "app/activity/paths/MovePlan.h"
#include "base/Event.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// What a move does to a thing. Who has legs brings a driver of their own, as a component; everything else glides.
class IMover {
 public:
  virtual float NormalSpeed() const = 0;  // metres a second
  virtual void Began(bool personal) = 0;  // personal: seen by the player here alone
  virtual void Pose(const MovePlan::Pose& pose, float speed) = 0;
  virtual void Ended(bool personal) = 0;
  // While it stands: a motion, by name, or "@" and the pose of a point. Null: none.
  virtual void Hold(const std::string*) {}

 protected:
  ~IMover() = default;
};

// Plays a move on a thing, by the clock that the whole room shares.
class QueltMover final : public Component {
 public:
  static QueltMover& Of(Node& thing) { return thing.Need<QueltMover>(); }
  static double Now();

  // The thing, the path (none on the way to a place), the number of the stop, and whether only the player here sees it.
  static inline PerRun<Event<Node&, const std::string&, int, bool>> StopReached;
  static inline PerRun<Event<Node&, const std::string&, bool>> Finished;

  const std::optional<MoveState>& Current() const { return *state_; }
  bool IsMoving() const { return *state_ && !(*state_)->done && !IsPaused(); }
  bool IsOnItsWay() const { return IsMoving() && !plan_->At(Elapsed()).waiting; }  // not at a stop
  bool IsPaused() const { return *state_ && (*state_)->PausedAt(Now()); }
  bool personal() const { return personal_; }
  float Progress() const;
  double Elapsed() const;
  std::optional<float> Lift() const;  // above its way; none where something else has moved it since
  IMover& Driver();

  void Apply(std::optional<MoveState> next, bool personal);
  // Ends once the move has ended here or is no longer the one that plays. One that doesn't begin to play within so many
  // seconds isn't waited for.
  Task<> WaitFor(std::string id, Cancel cancel, float showWithin);

  void OnFrame() override;
  void OnDestroy() override;

 private:
  class GlideMover;
  void Stop(bool atEnd);
  void PoseAt(double seconds);
  void TellStops(double seconds);
  void Finish();
  void SayDone();
  bool Kept();  // in somebody's hand

  Live<std::optional<MoveState>> state_;
  Live<MovePlan> plan_;
  Live<std::shared_ptr<GlideMover>> glide_;
  Live<std::optional<TaskSource<bool>>> arrival_;
  Live<std::optional<std::optional<std::string>>> held_;  // none: nothing was said for this move yet
  Live<std::optional<MovePlan::Stage>> reached_;
  Live<bool> personal_, running_, finishedHere_;
};

}  // namespace Quelt::Creator
