#include "engine/Start.h"

void StartEngine(Start& start) {}
