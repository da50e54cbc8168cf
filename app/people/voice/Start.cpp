/*
 * Hands the stored microphone choice to the recorder after the first scene.
 */
#include "app/people/voice/QueltMicrophone.h"
#include "engine/scene/Program.h"

void StartPeopleVoice(Start& start) { start.AfterFirstScene(Quelt::UI::QueltMicrophone::Apply); }
