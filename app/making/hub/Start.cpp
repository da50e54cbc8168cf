/*
 * Hooks two things into the start: where usable things look up one's own forbidden ids, and the
 * sessions' boot after the first scene.
 */
#include "app/making/hub/QueltSessions.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/nodes/QueltUsable.h"
#include "engine/scene/Program.h"

using Quelt::Creator::QueltCreatorNet, Quelt::Creator::QueltSessions;

void StartMakingHub(Start& start) {
  start.Loaded([] {
    QueltUsable::forbidden = [] { return QueltCreatorNet::Info(QueltCreatorNet::Me(), QueltUsable::InfoKey); };
  });
  start.AfterFirstScene(&QueltSessions::Boot);
}
