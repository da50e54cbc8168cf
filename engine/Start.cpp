#include "engine/Start.h"

#include "engine/sound/SoundSource.h"

void StartEngine(Start& start) { start.BeforeFirstScene(Sounds::Begin); }
