#pragma once
#include "base/Only.h"
#include "engine/scene/Component.h"
#include "engine/sound/Microphone.h"
#include "rooms/voice/VoiceRecorder.h"

// Turns the microphone on and off in a room, and says how loud it hears somebody. Whoever comes in is silent at first.
class PhotonRecorderManager final : public Component {
 public:
  static inline Only<PhotonRecorderManager> Instance;
  static void Mute(VoiceRecorder& recorder);

  bool IsTransmitting() const;  // others hear it right now
  float VoiceLevel() const;     // 0 to 1
  bool GetVoiceStatus() const;  // on, and not muted by a moderator
  void SwitchSoundStatus() { setStatus(!GetVoiceStatus()); }
  void setStatus(bool on);
  Event<> changed;  // it was turned on or off, by whomever, or was pulled out

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void Follow();  // opens and closes the microphone as the recorder wants it
  void GiveUp(std::string_view reason);
  Live<Own<Listening>> microphone_;
};
