#pragma once
#include "app/network/NetView.h"
#include "base/Only.h"
#include "engine/sound/SoundClip.h"
#include "engine/sound/SoundSource.h"

// Lets the person who plays here raise a hand, for all to see. Whoever leads the room can take the hands away for a
// while, and give them back.
class RaiseHand final : public Component {
 public:
  static constexpr float Seconds = 3;
  static inline Only<RaiseHand> Instance;

  bool isWaving = false;
  void RaiseHandOnce();
  void AllowHandRaising(bool allow);  // for everybody
  static bool Allowed() { return Instance && Instance->allowed_; }
  static void AddTools();
  static void AddFaces(std::vector<Vector3>& heads);  // of the others who raise one now: they ask to speak

  void OnCreate() override;

 private:
  Routine Wave();
  void RPC_AllowHandRasing(bool allow) { allowed_ = allow; }
  bool allowed_ = true;
};

// What others hear of a raised hand: a soft call from whoever raises it.
class HandSound final : public Component, public SpawnHandler {
 public:
  static constexpr float Delay = 0.5f;  // seconds: the arm is up by then
  static Own<SoundClip> Clip();
  void OnSpawned(NetView& view) override;
  void Tell();

 private:
  void PlayRaiseHandAudio(int32_t viewID);
  Routine Play();
  Ref<NetView> view_;
  Live<Ref<SoundSource>> source_;
};
