/*
 * Gives scripts one command that starts guides, one that stops them, and a dropdown to choose the
 * target from. Both commands settle the audience through Flow::PlayersOrAll and hand over to
 * QueltGuide, so nothing is kept here. The dropdown offers the ids of GuideTargets::Everything.
 */
#include "app/activity/guides/GuideBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Flow = CreatorFlowBlocks;

namespace {

// "All", or the names of some in any order and in any words between them.
QueltGuide::AidNames AidsOf(const std::string& words) {
  // Lowered because find minds capitals, so the names in QueltGuide::Aids have to be in small
  // letters. A name counts wherever it stands, even inside a longer word.
  const std::string said = Text::Lower(Text::Trim(words));
  if (said.starts_with("all")) return QueltGuide::AllAids();
  QueltGuide::AidNames aids;
  for (const char* aid : QueltGuide::Aids) {
    if (said.find(aid) != said.npos) aids.emplace_back(aid);
  }
  // Also the way for a block without aids: Guide passes an empty text, which names none.
  return aids.empty() ? QueltGuide::AidNames{QueltGuide::Arrow, QueltGuide::Line} : aids;
}

void Guide(ScriptRun run, std::optional<Choice> audience, Choice target, std::optional<Choice> aids) {
  if (target.empty()) return Flow::Missing("Guide", "no target chosen.");
  QueltGuide::ShowFor(target, AidsOf(aids.value_or(Choice())), Flow::PlayersOrAll(audience, run));
}

void StopGuides(ScriptRun run, std::optional<Choice> audience) {
  QueltGuide::StopFor(Flow::PlayersOrAll(audience, run));
}

std::vector<std::string> Targets() {
  std::vector<std::string> targets;
  for (const auto& option : GuideTargets::Everything()) targets.push_back(option.id);
  return targets;
}

}  // namespace

void RegisterGuideBlocks() {
  DynamicDropdownRegistry::Register("creator.guide_targets",
                                    {.options = &Targets, .say = [](const std::string& target, const std::string&) {
                                       // GuideTargets::Say has words of its own for an empty
                                       // target, so that one is passed through unchanged.
                                       return target.empty() ? target : GuideTargets::Say(target);
                                     }});
  BlockCommandRegistry::Register("guide_to", {"audience", "target", "aids"}, &Guide);
  BlockCommandRegistry::Register("guide_stop", {"audience"}, &StopGuides);
}

}  // namespace Quelt::Creator
