#pragma once
#include "app/activity/dialogues/DialogueRun.h"

namespace Quelt::Creator {

// Lets a thing in a scene react to a dialogue that the person here has: built into the scene, with its listeners.
// Nothing in the program uses it now. It stays for scenes whose code builds such things.
class QueltDialogueEvents final : public Component {
 public:
  std::string dialogue;                                  // its id, its name for scripts or its title; empty: every one
  Event<const std::string&> onStarted;                   // the dialogue's id
  Event<const std::string&, const std::string&> onLine;  // who says what; not what the player says
  Event<const std::string&> onChoiceShown;               // the step's id
  Event<const std::string&> onReplyPicked;
  Event<const std::string&> onEvent;
  Event<const std::string&> onEnded;  // the outcome
  Event<> onStopped;                  // it was left before its end

  void OnEnable() override;
  void OnDisable() override;

 private:
  bool Means(const DialogueDef& other) const;
  void Watch(DialogueRun& run);
  void Unwatch();
  void OnChanged();
  void OnPicked(const DialogueReply& reply) { onReplyPicked(reply.id); }
  void OnOver(const std::string& outcome);
  void OnFired(DialogueRun& run, const std::string& name);

  Ref<DialogueRun> watched_;
  Live<DialogueRun::Shown> line_;  // the last that was told
  std::string choice_;
};

}  // namespace Quelt::Creator
