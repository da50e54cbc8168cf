/*
 * Has Sounds::Begin run before the first scene.
 */
#include "engine/scene/Program.h"
#include "engine/sound/SoundSource.h"

void StartEngineSound(Start& start) { start.BeforeFirstScene(Sounds::Begin); }
