/*
 * Joins the characters to the rest of the program, in two steps: what is handed to `Loaded`, and
 * what is handed to `AfterFirstScene`. Much of it is functions that others call later, to ask for
 * clues, names, faces, places or characters that are gone. These look at
 * `QueltCharacter::Present()` when they are called, or at the character they are given, so nothing
 * here keeps a list of its own.
 */
#include "app/activity/characters/CharacterBlocks.h"
#include "app/activity/characters/CharacterTab.h"
#include "app/activity/characters/PersonPictures.h"
#include "app/activity/characters/QueltCharacterLife.h"
#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/QueltCharactersPanel.h"
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/clues/QueltClues.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/ListMakers.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// People who hear a phrase find its clue.
std::vector<SceneClue> CluesOf(const CharacterDef& character) {
  std::vector<SceneClue> clues;
  for (const CharacterPhrase& phrase : character.phrases) {
    // A phrase without a clue adds nothing, so a character may well give an empty list.
    if (!phrase.clue) continue;
    clues.push_back({.def = *phrase.clue,
                     .kind = SceneClue::Phrase,
                     .where = QueltLoc::Get("kit.source.phrase", {character.Name(), phrase.id}),
                     .picture = character.thumb});
  }
  return clues;
}

std::vector<QueltSceneCheck::Unfinished> CharactersThatAreGone() {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    // Each one that is gone is listed with its name and its element.
    if (character->IsGone())
      found.push_back({character->Name(), Ref<RuntimeMadeObject>(character->element()), CharacterPlacement::Block});
  }
  return found;
}

}  // namespace

void StartActivityCharacters(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltCharacter>(CharacterPlacement::Block);
    QueltCharacter::Boot();
    // Two cases are added: the name stands in a bubble whose canvas is on, which isn't so while a
    // subtitle takes its place, or the character is the one selected in the inspector.
    QueltCharacter::NamedElsewhere->Add(&QueltSpeechBubble::Names);
    QueltCharacter::NamedElsewhere->Add([](const QueltCharacter& one) {  // in the panel of what is chosen
      return QueltInspectorTabs::Selected() == &one.element();
    });
    FaceDisc::FaceOf = &PersonPictures::Face;
    QueltCharacterLife::Boot();
    QueltCharacterSpeech::Boot();
    QueltCharacters::Boot();
    CharacterFlowBlocks::Register();
    ScriptEffects::Causes("characters_go_to", {"paths_go_to"});
    ScriptEffects::Causes("characters_follow", {"paths_go_to"});
    ScriptEffects::Causes("characters_follow_path", {"paths_follow"});
    QueltInspectorTabs::Register<CharacterTab>();
    LabelSpot::People->Listen(Action<std::vector<Vector3>&>([](std::vector<Vector3>& people) {
      for (const QueltCharacter* one : QueltCharacter::Present()) {
        // A character may be present without a body, so that is asked first. Hidden ones are left
        // out.
        if (one->Body() && one->Body()->shown()) people.push_back(one->Body()->position());
      }
    }));
    Quelt::UI::MeantInRoom::Speakers->Listen(Action<std::vector<Vector3>&>([](std::vector<Vector3>& heads) {
      constexpr float Middle = 0.1f;  // metres above the joint
      for (const QueltCharacter* one : QueltCharacter::Present()) {
        // `IsOver` asks for the bubble's node, not for its canvas: a speaker whose words have
        // become a subtitle is still in this list.
        if (one->Body() && QueltSpeechBubble::IsOver(*one->Body()))
          heads.push_back(one->Head().position() + Up * Middle);
      }
    }));
    // The function itself is handed over, so that the characters are looked through at the time of
    // the check.
    QueltSceneCheck::Add({"person", "check.character.gone", &CharactersThatAreGone});
  });
  start.AfterFirstScene([] {
    QueltNavMesh::Boot();
    QueltClues::Register(LibraryClues<CharacterDef>::In(QueltCharacters::Library(), &CluesOf));
    CharactersSection::Boot();
    ListMakers::Add("characters", {"characters", "character_phrases", "character_gestures"});
    QueltEditRail::Add<QueltCharactersPanel>({.id = "characters",
                                              .group = RoomTool::Group::People,
                                              .order = 2,
                                              .icon = "person",
                                              .label = "characters.panel.title"});
  });
}
