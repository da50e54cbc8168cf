#include "app/activity/dialogues/DialogueBlocks.h"
#include "app/activity/dialogues/DialogueClues.h"
#include "app/activity/dialogues/DialogueHud.h"
#include "app/activity/dialogues/DialogueOwnRuns.h"
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/DialogueTalk.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/space/media/ListenPrompt.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityDialogues(Start& start) {
  start.Loaded(&RegisterDialogueBlocks);
  start.Loaded([] { ScriptEffects::Causes(&SharedRuns::IsDrivenBy, {"characters_do"}); });
  start.AfterFirstScene([] {
    DialogueHud::Boot();
    SharedRuns::Boot();
    DialogueOwnRuns::Boot();
    DialogueTalk::Boot();
    DialogueStart::Boot();
    QueltDialogues::Started->Listen(Action<DialogueRun&>([](DialogueRun&) { ++ListenPrompt::Conversations.Get(); }));
    DialogueTalk::TalkedTo->Listen(
        Action<QueltCharacter&>([](QueltCharacter&) { ++ListenPrompt::Conversations.Get(); }));
    RegisterDialogueClues();
  });
}
