/*
 * Decides whether one condition holds, by its kind: a script variable, a remembered outcome, a
 * reply or chance; an unknown kind never holds.
 */
#include "app/activity/dialogues/DialogueTests.h"

#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/DialogueVariables.h"
#include "base/Random.h"
#include "base/Text.h"

namespace Quelt::Creator {

bool DialogueTests::Holds(const DialogueDef& dialogue, const DialogueCondition& condition, const Picked& picked) {
  if (condition.kind == DialogueCondition::Variable)
    return DialogueVariables::Compare(condition.variable, condition.op, condition.value);
  if (condition.kind == DialogueCondition::Outcome) {
    // Without a name the dialogue asks about itself. An empty outcome accepts any, but there must
    // have been one.
    const auto last = DialogueMemory::LastOutcome(condition.dialogue.empty() ? dialogue.id : condition.dialogue);
    return last &&
           (condition.outcome.empty() || Text::EqualIgnoringCase(Text::Trim(*last), Text::Trim(condition.outcome)));
  }
  if (condition.kind == DialogueCondition::Reply) {
    if (condition.choice.empty()) return false;
    // The current run's pick goes first; memory is asked only if that gives nothing.
    std::string reply = picked ? picked(condition.choice) : "";
    if (reply.empty()) reply = DialogueMemory::PickedAt(dialogue.id, condition.choice);
    return !reply.empty() && reply == condition.reply;
  }
  // Drawn anew at each call: 0.2 becomes 20 and holds at 25 percent.
  if (condition.kind == DialogueCondition::Random) return Random::Shared().Unit() * 100 < condition.percent;
  return false;
}

}  // namespace Quelt::Creator
