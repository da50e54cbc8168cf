#pragma once
#include "app/people/moving/FixedJoystick.h"
#include "app/people/moving/PeopleBefore.h"
#include "app/people/moving/ViewStand.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"

class PlayerMovement;

// Looks at a person from behind, and turns, comes closer and goes further as the player likes. Walls stay out of
// its way; so close that it stands in its own person, it doesn't see that one. Nor does it see others right before it.
// Who talks with the person is framed by TalkView.
class CameraOrbit final : public Component {
 public:
  static constexpr float HideOwnBodyUnder = 0.8f, ShowOwnBodyOver = 0.85f, WholeBodyFrom = 1.6f, EyeRadius = 0.12f,
                         FirstPersonNear = 0.04f, NearestInRooms = 0.12f, CameraRadius = 0.26f, SmallestBlocker = 0.6f;
  static CameraOrbit* Current();
  static std::vector<CameraOrbit*> Live();

  Ref<Node> target;
  float targetHeight = 0.3f, distance = 5, offsetFromWall = 0.1f, maxDistance = 2, minDistance = 0.1f;
  float xSpeed = 200, ySpeed = 200, yMinLimit = -80, yMaxLimit = 80, xMinLimit = -360, xMaxLimit = 360;
  float zoomRate = 40, rotationDampening = 3, zoomDampening = 5;
  uint32_t collisionLayers = 0;  // what it may not pass; none: it passes everything and always sees its person
  bool lockToRearOfTarget = false, allowMouseInputX = true, allowMouseInputY = true;
  Ref<FixedJoystick> joystick;
  float mobileJoySitckMultiplier = 2, mobileZoomMultiplier = 0.01f, touchDegreesPerInch = 60;
  std::optional<float> initRotX, initRotY;  // where it begins: behind the player, and so far down
  float xDeg = 0, yDeg = 0;                 // yaw and pitch

  float overHead = 0;  // how much higher it looks from afar, so that one sees past oneself
  float aside = 0;     // and how far over a shoulder: see ViewStand
  // Degrees from below to above, from as far away as usual: upright things stay upright. From close to its person, the
  // view is as wide as the camera had it at first, or one would see too little. 0: always so wide.
  float lens = 0;
  // Called in each frame by who talks with the person here: their face is seen beside one's own head.
  static void KeepInSight(Vector3 face);
  Vector3 HeadPoint() const { return target->position() + Up * (targetHeight + over_); }  // what it looks at

  void LookAt(Vector3 point) { SetAngles(AnglesTo(point)); }  // so that it is in the middle of the picture

  // To see as much as the widest lens does: how many times further away the view stands with its own, and which one it
  // needs where there is only room for `away` metres instead of `wide` ones.
  float Further() const;
  float LensFrom(float away, float wide) const;
  // So many metres further to the right, and up, the eye would be there. It only goes there, and says so, if there is
  // room and nobody talks with the person.
  Vector2 StepTo(const ViewStand::Other& other) const;
  bool StandAt(const ViewStand::Other& other);
  float turned() const { return turned_; }  // degrees from where the person looks: they stand at its edge

  float DesiredDistance() const { return desired_; }
  void SetDesiredDistance(float distance) { desired_ = std::clamp(distance, minDistance, maxDistance); }
  void RotateBehindTarget();
  void Turn(float across, float up);
  static float ClampAngle(float angle, float min, float max);
  static bool WheelBelongsToInterface();
  static inline PerRun<AnyOf<>> WheelTaken;  // it does something else now: it turns what one carries
  static float Wheel();                      // how far it moves the camera
  // How much of that way is free for a ball of this radius; what is smaller than `smallest` doesn't count.
  float ClearDistance(Vector3 from, Vector3 direction, float wanted, float radius, float smallest) const;

  void OnCreate() override;
  void OnEnable() override;
  void OnStart() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Begin();
  Vector2 AnglesTo(Vector3 point) const;  // yaw and pitch
  void SetAngles(Vector2 angles) { xDeg = angles.x, yDeg = angles.y; }
  void TurnByInput();
  void TurnByTouch();
  bool DragsFromRoom();
  void StopDrag();
  void Zoom();
  uint32_t Walls() const;
  struct Room {
    float toWall, toPlace;  // metres
  };
  Room Clear(Vector3 from, Vector3 direction, float wanted, float radius, float smallest) const;
  Vector3 StandBehind(Vector3 head, bool isPerson);
  void TurnToPerson(Vector3 way);
  std::optional<float> AsideToSee(Vector3 face, Vector3 head) const;
  Vector3 OutOfWalls(Vector3 eye);
  void KeepNear(bool close);
  void ChooseLens(bool isPerson);
  void HideOwnBody(bool hidden);
  void FrameTalker(const PlayerMovement& player, Vector3& eye, Quaternion& turned);
  float ClearBefore(Vector3 eye, float ownAway) const;
  bool MayStandElsewhere() const;

  ::Live<PeopleBefore> others_, behindWindow_;

  Ref<Camera> view_;
  ViewStand stand_;
  float desired_ = 5, current_ = 5, speed_ = 0;
  float over_ = 0, aside_ = 0, behind_ = 0;  // of the eye: above its person, to their right and behind them
  float turned_ = 0, down_ = 0, widest_ = 55;
  std::optional<float> keptNear_;
  Vector3 left_;  // yaw, pitch and distance after the last frame
  uint32_t hiddenLayers_ = 0;
  bool dragFromRoom_ = false, cursorHidden_ = false, ownBodyHidden_ = false;
};
