/*
 * Passes on what happens in a dialogue on this device to listeners in the scene, if it is one that
 * `dialogue` means. Watch follows one run at a time, until it ends, another that fits starts, or
 * the component is disabled. What was told last is remembered, because Changed can come without a
 * new line or choice.
 */
#include "app/activity/dialogues/QueltDialogueEvents.h"

#include "app/activity/dialogues/QueltDialogues.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Phase = DialogueRun::Phase;

void QueltDialogueEvents::OnEnable() {
  QueltDialogues::Started->Listen(this, &QueltDialogueEvents::Watch);
  QueltDialogues::EventFired->Listen(this, &QueltDialogueEvents::OnFired);
  // A run that began earlier has already sent Started, so it is taken up here, and onStarted is
  // told late.
  if (DialogueRun* run = QueltDialogues::Current(); run && run->State() != Phase::Ended) Watch(*run);
}

void QueltDialogueEvents::OnDisable() {
  QueltDialogues::Started->Stop(this);
  QueltDialogues::EventFired->Stop(this);
  Unwatch();
}

bool QueltDialogueEvents::Means(const DialogueDef& other) const {
  const std::string wanted = Text::Trim(dialogue);
  return wanted.empty() || wanted == other.id || Text::EqualIgnoringCase(wanted, other.scenarioName) ||
         Text::EqualIgnoringCase(wanted, other.Name());
}

void QueltDialogueEvents::Watch(DialogueRun& run) {
  if (!Means(*run.Def)) return;
  Unwatch();
  watched_ = run;
  run.Changed.Listen(this, &QueltDialogueEvents::OnChanged);
  run.Picked.Listen(this, &QueltDialogueEvents::OnPicked);
  run.Ended.Listen(this, &QueltDialogueEvents::OnOver);
  onStarted(run.Def->id);
}

void QueltDialogueEvents::Unwatch() {
  if (watched_) {
    watched_->Changed.Stop(this);
    watched_->Picked.Stop(this);
    watched_->Ended.Stop(this);
  }
  watched_ = nullptr;
  *line_ = nullptr;
  choice_.clear();
}

void QueltDialogueEvents::OnChanged() {
  // Holds the run during the call, since a listener may let go of it.
  const Own<DialogueRun> run(watched_.Get());
  if (!run) return;
  const DialogueRun::Shown shown = run->Showing();
  if (shown && shown != *line_ && !shown->player) {
    *line_ = shown;
    onLine(shown->who, shown->words);
  }
  const std::string choice = run->State() == Phase::Choosing ? run->NodeId() : "";
  // Tells a choice once, however often Changed comes. Leaving the choice clears the id, so the
  // same step is told again when it returns.
  if (std::exchange(choice_, choice) != choice && !choice.empty()) onChoiceShown(choice);
}

void QueltDialogueEvents::OnOver(const std::string& outcome) {
  if (outcome == DialogueRun::Left)
    onStopped();
  else
    onEnded(outcome);
  Unwatch();
}

void QueltDialogueEvents::OnFired(DialogueRun& run, const std::string& name) {
  // EventFired comes from any run, so the name is checked here again.
  if (Means(*run.Def)) onEvent(name);
}

}  // namespace Quelt::Creator
