#pragma once
#include "app/network/NetView.h"
#include "base/Only.h"
#include "engine/sound/SoundClip.h"
#include "engine/sound/SoundSource.h"

// Lets the person who plays here raise a hand, for all to see, until they are heard and lower it. Whoever leads the
// room can take the hands away for a while, and give them back.
class RaiseHand final : public Component {
 public:
  static inline Only<RaiseHand> Instance;

  bool IsUp() const { return isUp_; }
  void Raise(bool up);
  void AllowHandRaising(bool allow);  // for everybody
  static bool Allowed() { return Instance && Instance->allowed_; }
  static void AddTools();
  static void AddFaces(std::vector<Vector3>& heads);  // of the others who have just raised one: they ask to speak

  void OnCreate() override;
  void OnFrame() override;  // the person may have another body meanwhile

 private:
  void RPC_AllowHandRasing(bool allow);
  bool allowed_ = true, isUp_ = false;
};

// What others notice of a hand that goes up: a soft call from whoever raises it, and a face that nothing hides.
class HandSound final : public Component, public SpawnHandler {
 public:
  static constexpr float Delay = 0.5f;  // seconds: the arm is up by then
  static constexpr double Calls = 6;    // seconds
  static Own<SoundClip> Clip();
  void OnSpawned(NetView& view) override;
  void OnFrame() override;
  void Tell();
  bool IsCalling() const;

 private:
  void PlayRaiseHandAudio(int32_t viewID);
  Routine Play();
  Ref<NetView> view_;
  Live<Ref<SoundSource>> source_;
  double upSince_ = 0;
};
