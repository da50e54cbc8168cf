#include "app/activity/characters/CharacterBlocks.h"
#include "app/activity/characters/CharacterTab.h"
#include "app/activity/characters/QueltCharacterLife.h"
#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/QueltCharactersPanel.h"
#include "app/activity/characters/QueltNavMesh.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityCharacters(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltCharacter>(CharacterPlacement::Block);
    QueltCharacter::Boot();
    QueltCharacterLife::Boot();
    QueltCharacterSpeech::Boot();
    QueltCharacters::Boot();
    CharacterFlowBlocks::Register();
    QueltInspectorTabs::Register<CharacterTab>();
  });
  start.AfterFirstScene([] {
    QueltNavMesh::Boot();
    QueltEditRail::Add<QueltCharactersPanel>("characters", "person", "characters.panel.title");
  });
}
