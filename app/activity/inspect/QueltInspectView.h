#pragma once
#include <optional>

#include "app/making/editing/together/EditorAway.h"
#include "app/people/players/OwnBodyHide.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"

class Canvas;

namespace Quelt::Creator {

class QueltInspect;

// The close look at a thing on desktops and phones. A camera of its own flies there from the player's eyes, turns
// around the thing as they like, and flies back. The thing itself stays as it is, and so does the room for everybody
// else.
class QueltInspectView final : public Component {
 public:
  static constexpr float EnterSeconds = 0.45f, TurnPerPixel = 0.3f;  // degrees, on a screen 1080 pixels high
  static bool Show(QueltInspect& thing, bool trying);                // false: nobody sees anything here
  static void Close(bool now = false);
  static bool IsOpen();
  static QueltInspect* Showing();

  void ResetView() { wanted_ = first_; }
  void Turn(Vector2 pixels);
  void Closer(float notches);
  void Slide(Vector2 pixels);
  const Camera& eye() const { return *eye_; }

  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  struct Orbit {
    float yaw = 0, pitch = 0, distance = 0;
    Vector2 slide;  // metres, across the view
  };
  bool Open(QueltInspect& thing, bool trying);
  void Frame();
  void Build();
  void Keys();
  void Move(float share);
  void ClearWay();
  std::vector<Vector3> SeenPlaces() const;
  bool MayMove() const { return thing_ && !leaving_; }

  Ref<QueltInspect> thing_;
  Ref<Camera> player_, eye_;
  Ref<Canvas> canvas_;
  Orbit first_, now_, wanted_;
  Vector3 centre_;
  float radius_ = 1, nearest_ = 0, furthest_ = 0, usualNear_ = 0.05f;
  float there_ = 0;  // how far the camera has come
  double openedAt_ = 0, nextWay_ = 0;
  bool leaving_ = false, trying_ = false, covered_ = false, playerSaw_ = true;
  bool turned_ = false;  // the mouse turned the view before
  Live<std::optional<OwnBodyHide>> body_;
  Live<std::optional<EditorAway>> noMarks_;
  Live<std::optional<Quiet>> quiet_;
};

}  // namespace Quelt::Creator
