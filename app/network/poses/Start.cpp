/*
 * Registers the network transform's hook to run before the first scene.
 */
#include "app/network/poses/QueltNetworkTransform.h"
#include "engine/scene/Program.h"

void StartNetworkPoses(Start& start) { start.BeforeFirstScene(QueltNetworkTransform::Hook); }
