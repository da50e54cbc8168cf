/*
 * Queues the hub's Boot functions for after the first scene, QueltCreatorNet ahead of Unanswered
 * and QueltSessions, which register their listeners with it.
 */
#include "app/network/hub/ForPeople.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/network/hub/Unanswered.h"
#include "engine/scene/Program.h"

void StartNetworkHub(Start& start) {
  start.AfterFirstScene(&Quelt::Creator::QueltCreatorNet::Boot);
  start.AfterFirstScene(&Quelt::Creator::Unanswered::Boot);
  start.AfterFirstScene(&Quelt::Creator::ForPeople::Boot);
  start.AfterFirstScene(&Quelt::Creator::QueltSessions::Boot);
}
