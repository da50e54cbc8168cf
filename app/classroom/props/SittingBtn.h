#pragma once
#include "app/classroom/props/ChairSystem.h"
#include "app/people/pointing/QueltInteractable.h"

// Knows which chair of a ready-made space is in reach, and offers to sit down there or to get up again.
//
//   if (SittingBtn::Instance && SittingBtn::Instance->isSitting()) SittingBtn::Instance->OnClickBtn();
class SittingBtn final : public Component {
 public:
  static inline Only<SittingBtn> Instance;
  static constexpr float Reach = 1.7f, Ahead = 0.5f;  // metres, from a point before one's feet
  static constexpr double Locked = 1;                 // seconds after each press

  Ref<ChairSystem> chairsystem;  // of the chair in reach; none: there is none
  int chairSystemActivator = -1;
  Ref<Node> chairTransform;
  bool isSitting() const;  // also on what its makers have made a seat
  void OnClickBtn();

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Find();
  bool MeansChair() const;
  void Available(bool& may);
  void HearClick();
  Ref<QueltInteractable> prompt_;
  Ref<Node> spot_;
  double nextLook_ = 0, usableAt_ = 0;
  bool stands_ = false;  // the prompt offers to get up
};
