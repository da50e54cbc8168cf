#pragma once
#include "app/activity/seats/QueltSeat.h"
#include "base/Only.h"

class Animator;
class Mover;
class PlayerMovement;

namespace Quelt::Creator {

// Takes the person who plays here to a place, sits them down, keeps them there, and lets them get up. On a desktop or
// phone they walk there, turn and sit; in a headset they are put there. A place is theirs from the first step on.
class QueltSitting final : public Component {
 public:
  enum class Phase : uint8_t { None, Glide, Walk, Turn, Lower, Seated, Rise, Step };
  static SeatPlaces::Place Now();  // none: they stand
  static Phase phase() { return instance_ ? instance_->phase_ : Phase::None; }
  static bool TryingInEdit() { return instance_ && instance_->trying_; }
  static void SitDown(SeatPlaces& seat, int place);
  static void StandUp();
  static bool IsSitting() { return phase() != Phase::None; }  // or on the way there
  static bool MayReach(const SeatPlaces& seat, int place);    // nothing that is closed lies between
  static bool IsPassing(Vector3 seat);  // who is on the way to something else doesn't mean it by E
  // The seat they sit down on, with the number of its place; -1 when they have got up.
  static inline PerRun<Event<SeatPlaces&, int>> Changed;

  // ---- told by seats
  static void SeatChanged(SeatPlaces& seat);
  static void SeatGone(SeatPlaces& seat);

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;
  void OnLateFrame() override;

 private:
  bool Begin(SeatPlaces& seat, int place);
  bool SitInHeadset(SeatPlaces& seat, int place);
  void LeaveInHeadset(bool goBack);
  void Claim(SeatPlaces& seat, int place);
  void Free(bool tell);
  void Tell();
  void LoseIfOthersWereFirst();
  void GetUp();
  void Abort();
  void StepBack();
  void Finish(bool abruptly);
  void HearMove();

  void WalkThere();
  void Walk(float time);
  void GlideTo(Vector3 goal, float seconds, float least, float most);
  void Lower();
  void Follow(float time);
  void MoveGliding(float time);
  void MoveTurning(float time, Quaternion turn);
  void MoveLowering(float time, Vector3 point, Quaternion turn);
  void MoveSeated(float time, Vector3 point, Quaternion turn);
  void MoveRising(float time, Quaternion turn);
  void MoveStepping(float time, Quaternion turn);

  Vector3 StandSpot(const SeatPlaces& seat, int place) const;
  Vector3 FloorBefore(const SeatPlaces& seat, int place, Vector3 spot) const;
  std::vector<Vector3> AroundSeat(const SeatPlaces& seat, int place) const;
  Vector3 HipsLocal() const;
  float Size() const;
  bool Blocked(Vector3 aside = {}) const;
  void SetBody(bool on);
  void KeepView(float lifted);
  void Show(int status, float speed = 0);
  Node& body() const;
  bool Wishes() const;  // the person would like to go
  void Go(Phase phase);

  static inline Only<QueltSitting> instance_;
  SeatPlaces* seat_ = nullptr;  // says when it goes
  int key_ = 0;                 // of the place
  std::string told_;
  Phase phase_ = Phase::None;
  bool trying_ = false, announced_ = false, closing_ = false, statusSet_ = false;
  Ref<PlayerMovement> mover_;
  Ref<Animator> animator_;
  Ref<Mover> collider_;
  Vector3 hips_{0, 0.5f, -0.33f};  // of who sits, from their feet, as large as a usual person
  Vector3 standFrom_, standSpot_, glideFrom_, glideTo_, lowerFrom_, rootSeated_, hipsHeld_, seatedLocal_, velocity_;
  std::vector<Vector3> route_;
  size_t routeAt_ = 0;
  float time_ = 0, glideSeconds_ = 0, stepped_ = 0, bestLeft_ = 0;
  Ref<Node> look_;    // what the camera circles
  float lifted_ = 0;  // with the body, by the seat
  float lowered_ = 0;
  double startedAt_ = 0, progressAt_ = 0;
};

// The floor below a point, beside a thing and people that don't count.
Vector3 SeatFloor(const Node& seat, Vector3 point, float above);

}  // namespace Quelt::Creator
