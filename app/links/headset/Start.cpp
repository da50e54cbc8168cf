/*
 * Has the headset's hub agent booted after the first scene.
 */
#include "app/links/headset/HubHeadsetAgent.h"
#include "engine/scene/Program.h"

void StartLinksHeadset(Start& start) { start.AfterFirstScene(HubHeadsetAgent::Boot); }
