#include "app/Start.h"

#include "engine/Start.h"

void StartQuelt(Start& start) { StartEngine(start); }
