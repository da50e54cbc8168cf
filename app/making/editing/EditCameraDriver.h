#pragma once
#include "base/Event.h"
#include "engine/animation/Tween.h"
#include "engine/render/Camera.h"

namespace Quelt::Editing {

enum class EditCameraMode : int32_t { Walk = 0, Fly = 1 };

class EditWorldInput;

// Flies the camera through the space while somebody edits: keys move it, the right button turns it, the wheel and the
// middle button push it. Of fingers one turns it, and two push it.
class EditCameraDriver final : public Component {
 public:
  void Bind(Camera* view) { view_ = view; }
  EditCameraMode Mode() const { return mode_; }
  void SetMode(EditCameraMode mode);
  // Glides until the box fills the view; without one, until the person does.
  void Focus(const std::optional<Bounds>& framed, const Node* avatar);
  void GoTo(Vector3 eye, Quaternion turn);  // it glides there, too
  bool IsHeld() const { return held_; }     // another view has the camera
  bool IsFlying() const;                    // somebody moves or turns it
  void SetHeld(bool held);
  bool IsListening = true;
  Ref<EditWorldInput> Pointer;  // fingers that hold something there don't fly

  Event<bool> StandDownRequested;  // true: other cameras are to leave the view alone
  Event<EditCameraMode> ModeChanged;
  Event<const Bounds&> FocusWhileHeld;

  static float DistanceFor(const Bounds& box, float fieldOfView);
  void OnFrame() override;

 private:
  static constexpr float MetresPerSecond = 6, Sprint = 3, DegreesPerPixel = 0.15f, PanDistance = 8,
                         MetresPerNotch = 0.6f,
                         MostMetres = 3;  // that the wheel and the middle button move it in a frame
  void Fly();
  void NotePress();
  void Look();
  void Turn(Vector2 degrees);
  void Dolly();
  void Pan();
  void Touch();
  void Push(Vector2 pixels);
  float MetresPerPixel() const;
  void Glide(std::function<Vector3()> place, Quaternion turn);
  void Move(Vector3 by);

  Ref<Camera> view_;
  Ref<Tween> glide_;
  EditCameraMode mode_ = EditCameraMode::Walk;
  std::optional<Vector2> lastPointer_;
  float wheel_ = 0;     // notches that are not whole yet
  double flownAt_ = 0;  // the last time that somebody did
  bool held_ = false;
  bool onPanel_ = false;  // the button was pressed there, and its drag is none of the camera's
};

}  // namespace Quelt::Editing
