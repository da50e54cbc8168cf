#include "app/interface/Start.h"

#include "app/interface/kit/QueltUiScale.h"
#include "app/interface/sound/QueltMusic.h"

using namespace Quelt::UI;

void StartInterface(Start& start) {
  start.BeforeFirstScene(QueltAudio::Bootstrap);
  start.AfterFirstScene(QueltUiScale::Install);
  start.AfterFirstScene(QueltMusic::Bootstrap);
}
