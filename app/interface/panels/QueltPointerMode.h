#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

// On a desktop the mouse either points or turns the view. Windows that need the pointer hold it while they are open.
class QueltPointerMode final : public Component {
 public:
  static constexpr std::string_view FreeCursorKey = "quelt.pointer.free", MouseSpeedKey = "quelt.mouse.speed";
  static constexpr float MouseSpeedMin = 0.2f, MouseSpeedMax = 2;
  static QueltPointerMode* Instance();
  bool IsListening = true;

  static bool IsCursorFree();  // it points now
  static bool FreeCursor();    // the user's wish: it always points, and the right button turns the view
  static void SetFreeCursor(bool free);
  static float MouseSpeed();
  static void SetMouseSpeed(float speed);

  static void MarkTurning();  // the view was turned by a drag in this frame
  static bool Turning();
  static void Hold(const Object* holder);
  static void Drop(const Object* holder);
  static bool IsHeld();
  static void ForgetHolders();
  static void Release();
  static void Capture();

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  static void Apply(bool free);
  static void Set(bool free);
  static bool WorldPressed();
  bool wasEditing_ = false, wasInEditMode_ = false;
};
