#include "app/network/hub/QueltCreatorNet.h"
#include "engine/scene/Program.h"

void StartNetworkHub(Start& start) { start.AfterFirstScene(&Quelt::Creator::QueltCreatorNet::Boot); }
