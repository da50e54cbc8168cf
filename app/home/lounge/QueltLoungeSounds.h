#pragma once
#include "engine/scene/Node.h"
#include "engine/sound/SoundSource.h"

// The sounds of the hall, worked out from formulas when they are first asked for and then shared.
class QueltLoungeSounds {
 public:
  static constexpr int Rate = 44100, Notes = 8;
  static const Own<SoundClip>& Note(int bar);  // of a xylophone, 0 the lowest
  static const Own<SoundClip>& Tick();
  static const Own<SoundClip>& Crackle();  // a fire that burns without end
  // Their samples.
  static std::vector<float> NoteSamples(int bar);
  static std::vector<float> TickSamples();
  static std::vector<float> CrackleSamples();
};

// A sound of the hall that goes on and on.
class QueltLoungeLoop final : public Component {
 public:
  float volume = 0.45f;
  void OnCreate() override;
  void OnStart() override;
};
