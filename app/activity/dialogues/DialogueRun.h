#pragma once
#include <deque>

#include "app/activity/dialogues/DialogueStage.h"
#include "app/activity/dialogues/DialogueVoice.h"
#include "app/activity/lines/DialogueWalk.h"

namespace Quelt::Creator {

class SharedRun;

// What is shown of a line, or of a reply that was picked.
struct DialogueShown {
  std::string who;
  Color colour, light;  // of the name, on light and on dark ground
  std::string words;
  bool player = false;    // somebody who plays says it
  bool inBubble = false;  // it stands over a character as well
};

// How a group decides: what stands above its replies, and beside each.
struct DialogueGroupCard {
  std::string head, corner;
  std::map<std::string, std::string> notes;  // by reply
  bool live = true;                          // the person here may pick
  int32_t deadline = 0;                      // by the clock of the room, in milliseconds; 0: none
  std::string marked;                        // what the person here has picked
};

// A dialogue that the person here has at the moment. It keeps the version with which it began. Alone, it finds its way
// by itself; in a group it shows what the SharedRun says. QueltDialogues starts them.
class DialogueRun final : public Object {
 public:
  enum class Phase : uint8_t { Line, Choosing, Paused, Ended };
  using Dialogue = DialogueStage::Dialogue;
  using Shown = std::shared_ptr<const DialogueShown>;
  static constexpr size_t HistorySize = 20;
  static constexpr const char *Left = "left", *Neutral = DialogueLine::Neutral;  // outcome and tone of who leaves

  struct Options {
    bool preview = false;  // by its author: nothing of it is remembered or told to others
    bool record = true;    // for the session's reports, if the dialogue wants that too
  };
  DialogueRun(Dialogue dialogue, DialogueCast cast, Options options, SharedRun* shared = nullptr);

  // ---- what it is at
  const std::string RunId;
  const Dialogue Def;
  const Options options;
  Phase State() const { return state_; }
  const std::string& NodeId() const { return node_; }
  float Points() const { return points_; }
  const std::string& Outcome() const { return outcome_; }
  const std::string& Tone() const { return tone_; }
  const Shown& Showing() const { return showing_; }                              // none between two things
  const std::vector<const DialogueReply*>& Offered() const { return offered_; }  // while it is choosing
  int Offers() const { return offers_; }                                         // counts them: each is built once
  const std::deque<Shown>& History() const { return history_; }
  bool CanContinue() const { return canContinue_; }
  bool CanSkip() const { return canSkip_; }
  const DialogueGroupCard& Group() const { return group_; }
  SharedRun* Shared() const { return shared_.Get(); }  // none: the person has it alone
  bool InGroup() const { return inGroup_; }
  std::string Language() const;
  QueltCharacter* Anchor() const;           // with whom the person talks
  const DialogueBubble* BubbleNow() const;  // in which the line stands

  // ---- what the person does
  void Continue();
  void Pick(const std::string& reply);
  void Pause();  // walks away
  void Resume();
  void Stop();  // leaves

  Event<> Changed;
  Event<const DialogueReply&> Picked;
  Event<const std::string&> Ended;  // with the outcome
  // Raised for all runs but previews. A group's lines and replies are told on each of its devices.
  static inline PerRun<Event<const DialogueDef&, const DialogueNode&>> LineHeard;
  static inline PerRun<Event<const DialogueDef&, const DialogueReply&>> ReplyChosen;
  // The same, and the end with its outcome, once for a whole group: where it is decided, with all who take part.
  using People = std::vector<RoomPlayer*>;
  static inline PerRun<Event<const DialogueDef&, const DialogueNode&, const DialogueReply&, const People&>> Decided;
  static inline PerRun<Event<const DialogueDef&, const std::string&, const People&>> Over;

  Task<> Play();

  // ---- what the group's run shows
  struct GroupLine {
    const DialogueNode* node;
    const DialogueLine* line;
    float elapsed = 0, length = 0;
    bool waits = false;  // until somebody continues
  };
  void ShowLine(const GroupLine& said, Node* listener);
  void ShowWaits(bool waits);
  void ShowChoice(const DialogueNode& node, std::vector<const DialogueReply*> replies, DialogueGroupCard card);
  void ShowCard(DialogueGroupCard card);
  void ShowPicked(const DialogueReply& reply, const std::string& by);
  void Finish(const std::string& outcome, const std::string& tone);

 private:
  Task<> Walk();
  Task<bool> Say(DialogueStop stop);  // false: the dialogue has ended
  Task<const DialogueReply*> Choose(DialogueStop stop);
  Task<> SayReply(const DialogueReply* reply, bool waits);
  Task<> SayForGroup(const DialogueNode* node, DialogueVoice::Speech speech, int number);
  Task<bool> GoesOn();  // once no pause holds it
  DialogueWalk Ways();
  bool Test(const DialogueCondition& condition) const;
  void Act(const DialogueAction& action);

  DialogueVoice::Speech Begin(const DialogueNode& node, const DialogueLine& line, Node* listener);
  void FetchNext(const DialogueNode& node) const;
  void Show(DialogueShown shown);
  void Offer(const DialogueNode& node, std::vector<const DialogueReply*> replies);
  void EndOffer();
  void Hush(bool bubbleToo);
  void HoldCharacter(bool on) const;
  void Record(const char* type, Json data) const;

  DialogueStage stage_;
  Ref<SharedRun> shared_;
  const bool inGroup_;
  Phase state_ = Phase::Line;
  std::string node_, outcome_, tone_;
  float points_ = 0;
  Shown showing_;
  std::deque<Shown> history_;
  std::vector<const DialogueReply*> offered_;
  DialogueGroupCard group_;
  bool canContinue_ = false, canSkip_ = false;
  bool pressed_ = false, skipped_ = false;  // since the page began; since the line did
  std::string picked_;
  int offers_ = 0, said_ = 0;
  std::map<std::string, int> choicesShown_;
  Own<DialogueSaying> saying_;
  Ref<QueltCharacter> speaker_;
};

}  // namespace Quelt::Creator
