#include "app/blocks/world/PlayedText.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/ElementTemplates.h"
#include "engine/scene/Program.h"

void StartBlocksWorld(Start& start) {
  start.Loaded(ElementTemplates::AddToAll<PlayedText>);
  start.Loaded(RegisterWorldTriggers);
  start.Loaded(RegisterMotion);
  start.Loaded(RegisterWorldTexts);
  start.Loaded(RegisterPlayerActions);
  start.Loaded(RegisterReporters);
  start.Loaded(RegisterWorldEffects);
}
