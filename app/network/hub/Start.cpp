#include "app/network/hub/ForPeople.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/scene/Program.h"

void StartNetworkHub(Start& start) {
  start.AfterFirstScene(&Quelt::Creator::QueltCreatorNet::Boot);
  start.AfterFirstScene(&Quelt::Creator::ForPeople::Boot);
}
