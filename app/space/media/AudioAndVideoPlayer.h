#pragma once
#include "engine/scene/Node.h"

// Looks after a film or a sound that people can play: until somebody does, a film shows a picture of itself.
class AudioAndVideoPlayer final : public Component {
 public:
  float videoThumbnailTime = 0;  // seconds into the film; 0: after the first one
  void CancelPriming();          // it is played

  void OnStart() override;

 private:
  Routine WaitForLink();
  Live<Ref<RunningRoutine>> priming_;
};
