#include "app/making/hub/QueltCreatorNet.h"
#include "engine/scene/Program.h"

void StartMakingHub(Start& start) { start.AfterFirstScene(&Quelt::Creator::QueltCreatorNet::Boot); }
