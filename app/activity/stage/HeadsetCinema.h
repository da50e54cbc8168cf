#pragma once
#include "engine/render/Camera.h"

namespace Quelt::Creator {

// Seats who wears a headset before a large screen in the dark: nothing moves their own view. Presenters put their
// screen on the cinema's layer, which is all that the eyes see meanwhile, and hold the cinema as long as they show
// something:
//
//   HeadsetCinema::Enter(this);
//   HeadsetCinema::Tick();  // in each frame
//   screen.SetPosition(HeadsetCinema::Position());
//   HeadsetCinema::Leave(this);
//
// On phones and desktops nothing happens.
class HeadsetCinema {
 public:
  static constexpr uint8_t Layer = 22;
  static constexpr float Away = 3.6f, Width = 4.4f;  // metres
  static constexpr float Scale = Width / 1920;       // of a canvas of 1920 x 1080 that fills the screen

  // Insisting: it stays dark while the wearer has the panel of the headset out.
  static void Enter(const Object* holder, bool insist = false);
  static void Leave(const Object* holder);
  static void Tick();  // whoever calls, it acts once a frame
  static void Surround(Color colour);
  static bool On();  // it is dark

  // ---- the screen
  static Vector3 Position();
  static Quaternion Rotation();

  // ---- how a camera sees the room, whether or not the cinema has it now
  static uint32_t RoomMask(const Camera& camera);
  static Camera::Clear RoomClear(const Camera& camera);
  static Color RoomBack(const Camera& camera);
};

}  // namespace Quelt::Creator
