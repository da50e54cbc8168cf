/*
 * Hands VoiceHost::Boot to the start's Loaded, which registers unsent recordings as unsaved work.
 */
#include "app/activity/voices/VoiceHost.h"
#include "engine/scene/Program.h"

void StartActivityVoices(Start& start) { start.Loaded(&Quelt::Creator::VoiceHost::Boot); }
