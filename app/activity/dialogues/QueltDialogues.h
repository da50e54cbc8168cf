#pragma once
#include "app/activity/dialogues/DialogueRun.h"
#include "app/activity/lines/DialogueLibrary.h"

class RoomPlayer;

namespace Quelt::Creator {

class DialogueHandle;

struct DialogueOptions {
  Ref<QueltCharacter> with;                    // plays the first speaker who is a character
  std::optional<DialogueCast> cast;            // or all who play
  std::optional<std::vector<int32_t>> people;  // who has it, by their numbers in the room; none: who starts it
  std::string mode;                            // see DialogueModes; empty: as the dialogue says
  std::map<std::string, int32_t> roles;        // who speaks for whom in a group, by speaker
  int32_t picker = 0;                          // who picks for the group; 0: who starts it
  bool late = true;                            // who comes later joins the group,
  std::string whom;                            // if they have this role, or are in this team; see SharedState
  bool record = true;
  std::string key;  // under which the devices of `people` say how it ended; see DialogueOwnRuns
};

// Starts dialogues, and knows which one the person here has.
//
//   Own<DialogueHandle> talk = co_await QueltDialogues::Start("The eight planets", {.mode = DialogueModes::Vote});
//   while (talk && !talk->Over()) co_await NextFrame();
class QueltDialogues : public DialogueLibrary {
 public:
  using Dialogue = DialogueRun::Dialogue;

  static DialogueRun* Current();  // of this device; none, or one that has ended, if nobody talks

  // Finds the dialogue by its id, its name for scripts or its title. None if there is no such dialogue, or it can't
  // begin.
  static Task<Own<DialogueHandle>> Start(std::string nameOrId, DialogueOptions options = {});
  // For the person here alone. None where they are in the middle of another one, as they hear.
  static Own<DialogueRun> Start(Dialogue dialogue, DialogueCast cast, DialogueRun::Options how = {});
  static Own<DialogueRun> Follow(Dialogue dialogue, DialogueCast cast, SharedRun& shared);  // for SharedRun

  // Characters that are here: the main one for the first speaker, for the others those that the author meant.
  static DialogueCast CastFor(const DialogueDef& dialogue, const QueltCharacter* main = nullptr);
  // As the others will read it: what its author has just written is saved first.
  static Task<Dialogue> Saved(Dialogue dialogue);

  static inline PerRun<Event<DialogueRun&>> Started;  // before its first step
  static inline PerRun<Event<DialogueRun&, const std::string&>> EventFired;
  // The end of a group's dialogue is told on every device that knows of it: then the last value is true.
  static inline PerRun<Event<const std::string& /*dialogue*/, const std::string& /*outcome*/, bool>> Ended;
  static inline PerRun<
      Event<const std::string& /*dialogue*/, const std::string& /*choice*/, const std::string& /*reply*/, bool>>
      ReplyPicked;

 private:
  static Own<DialogueRun> Make(Dialogue dialogue, DialogueCast cast, DialogueRun::Options how, SharedRun* shared);
};

// A dialogue that was started: for the person here, for a group, or for several people each on their own.
class DialogueHandle final : public Object {
 public:
  Own<DialogueRun> local;
  Ref<SharedRun> shared;
  std::string dialogue, key;
  std::vector<int32_t> people;  // each on their own
  std::vector<int32_t> lines;   // by which they began it: a program that was started again doesn't have it

  bool Over() const;
  void Stop();
  std::optional<std::string> OutcomeOf(const RoomPlayer* player = nullptr) const;  // none as long as there is none
  void Done(int32_t actor, const std::string& outcome) { outcomes_[actor] = outcome; }
  void Watch(Own<DialogueRun> run);

 private:
  std::map<int32_t, std::string> outcomes_;
  bool wasShared_ = false;
  friend class QueltDialogues;
};

}  // namespace Quelt::Creator
