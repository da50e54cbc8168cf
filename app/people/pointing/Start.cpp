#include "app/people/pointing/Readable.h"
#include "engine/scene/Program.h"

void StartPeoplePointing(Start& start) { start.BeforeFirstScene(Readable::Boot); }
