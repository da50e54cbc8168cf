#pragma once
#include "app/interface/sound/QueltAudio.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Task.h"
#include "engine/sound/SoundClip.h"

namespace Quelt::Creator {

// What plays in a room, as all its devices know it. Who comes later hears the same, at the same place.
struct MusicState {
  static constexpr const char* Key = "mu";
  std::optional<std::string> track, url, name;  // no track: nothing plays
  std::optional<int64_t> startedAt;             // by the room's clock
  float volume = 0.8f, duck = 0.35f;
  bool loop = true;
  float fade = 2;  // seconds
  bool low = false;
  FIELDS(Named("t", track), Named("u", url), Named("n", name), Named("t0", startedAt), Named("v", volume),
         Named("d", duck), Named("l", loop), Named("f", fade), Named("low", low))

  static MusicState Now();
};

// Plays the music of the room on this device, fades from one piece to the next, and makes room for voices.
class PresentMusic final : public Component {
 public:
  static constexpr float LowShare = 0.3f;
  void OnCreate() override;
  void OnFrame() override;
  static bool IsOver(const MusicState& state);  // it was to play once, and has

 private:
  void Look() { stale_ = true; }
  void Follow();
  Task<> Begin(MusicState state, std::string piece);
  static std::string PieceOf(const MusicState& state);
  UI::QueltAudioSourceBus& AddSource(const char* name);

  Ref<UI::QueltAudioSourceBus> sources_[2], current_;
  const Own<RoomRecord<std::string>> room_ = Make<RoomRecord<std::string>>(MusicState::Key);
  MusicState state_;
  std::string piece_;                       // what plays, and since when
  static inline PerRun<std::string> over_;  // the last one that has ended by itself
  std::string once_;                        // one that will; empty: none
  double endsAt_ = 0;
  bool stale_ = true;
};

}  // namespace Quelt::Creator
