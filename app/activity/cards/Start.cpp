/*
 * Ties the cards into the rest of the program. Once things are loaded it registers their records,
 * tab, blocks, clue source and a scene check for cards that say nothing; the card and its input
 * boot after the first scene. The check and the clue source keep no list of their own: they go
 * through the present cards at each call.
 */
#include "app/activity/cards/InfoBlocks.h"
#include "app/activity/cards/InfoCard.h"
#include "app/activity/cards/InfoTab.h"
#include "app/activity/cards/QueltInfoInput.h"
#include "app/activity/clues/QueltClues.h"
#include "app/activity/conditions/PresenceInPlay.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// A sound or a picture says something too.
std::vector<QueltSceneCheck::Unfinished> CardsWithoutWords() {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltInfo* info : QueltRecords::All<QueltInfo>(QueltInfo::Kind)) {
    const InfoBlock& block = info->block();
    // Reported when text, pictures and sound are all missing; one of them is enough to pass.
    if (Text::IsBlank(block.text.Get()) && block.pictures.empty() && !block.sound)
      found.push_back({info->element().myName, Ref<RuntimeMadeObject>(info->element()), QueltInfo::Kind});
  }
  return found;
}

class CardClues final : public IClueSource {
  // Nobody finds those on things that stay hidden.
  std::vector<SceneClue> Clues(const ClueScope& scope) const override {
    std::vector<SceneClue> clues;
    for (const QueltInfo* card : QueltInfo::Present()) {
      // For the library each card with a clue counts; otherwise its thing must be present in play.
      if (card->block().clue && (scope.library || PresenceInPlay::Of(card->element()) == Presence::Here))
        clues.push_back(card->Clue());
    }
    return clues;
  }
};

}  // namespace

void StartActivityCards(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltInfo>(QueltInfo::Kind);
    InfoTab::Register();
    QueltWorldClicks::covered->Add(&InfoCard::IsOpen);
    RegisterInfoBlocks();
    QueltClues::Register(Make<CardClues>());
    QueltSceneCheck::Add({"info", "check.info.noText", &CardsWithoutWords});
  });
  start.AfterFirstScene(&QueltInfo::Boot);
  start.AfterFirstScene(&QueltInfoInput::Boot);
}
