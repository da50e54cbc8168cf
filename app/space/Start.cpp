#include "app/space/Start.h"

#include "app/space/elements/ElementTemplates.h"
#include "engine/scene/Program.h"

void StartSpace(Start& start) {
  start.Loaded(AddElementTemplates);
}
