#pragma once
#include "engine/scene/Component.h"

class NetView;

// Says how far somebody's voice carries, for everybody in the room and all who come later.
class PlayerAudioRangeChanger final : public Component {
 public:
  // The voice range: everybody begins with "Heard nearby", which reaches across a classroom. A host can change it.
  static constexpr float Nearby = 25, Everywhere = 10000;                // metres
  void ChangeAudioSourceRange(float metres, NetView* player = nullptr);  // none: who plays here
  void ChangeAudioSourceRangeForAllPlayers(float metres);
};
