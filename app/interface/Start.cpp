#include "app/interface/Start.h"

#include "app/interface/sound/QueltMusic.h"

using namespace Quelt::UI;

void StartInterface(Start& start) {
  start.BeforeFirstScene(QueltAudio::Bootstrap);
  start.AfterFirstScene(QueltMusic::Bootstrap);
}
