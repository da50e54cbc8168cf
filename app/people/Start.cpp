#include "app/people/Start.h"

#include "app/people/players/PlayerTemplate.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartPeople(Start& start) {
  start.Loaded([] { Templates::Add("PC/Player", BuildPlayer); });
}
