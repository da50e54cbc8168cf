#pragma once
#include "engine/scene/Node.h"

class SDK_Chimie_Wobble;

// A tube with a cap. Turned upside down twice while it is closed, its content is mixed; turned over the bin while it is
// open, it is emptied; anywhere else it spills.
class SDK_Chimie_Tubeessai final : public Component {
 public:
  static constexpr float UpsideDown = 130, Upright = 50, Pours = 120;  // degrees
  static constexpr double MoveWithin = 3;                              // seconds
  bool isOpen = false;                                                 // at first

  bool IsClose() const;
  void OuvrirBouchon() { ShowCap(false); }
  void FermerBouchon() { ShowCap(true); }
  void OuvrirOuFermerBouchon() { ShowCap(!IsClose()); }
  float Tilt() const;  // 0 upright, 180 upside down
  SDK_Chimie_Wobble& Liquid() const;

  void OnStart() override;
  void OnFrame() override;

 private:
  void ShowCap(bool closed);
  void GestionEventMix();
  void GestionEventJette();
  bool OverBin() const;
  int turns_ = 0;  // of the four that mix: over, back, over, back
  double turnUntil_ = 0, throwAgain_ = 0;
};
