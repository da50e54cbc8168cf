/*
 * Declares the call that registers the interface's start-up steps.
 */
#pragma once
#include "engine/scene/Program.h"

void StartInterface(Start& start);
