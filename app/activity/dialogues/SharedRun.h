#pragma once
#include "app/activity/dialogues/DialogueRun.h"
#include "app/activity/dialogues/SharedDriver.h"
#include "app/activity/dialogues/SharedState.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// A dialogue that a group has, as this device knows it. One device drives it (SharedDriver); all show what the room
// says of it, to who takes part in the window of the dialogue. What a person picks stands among their own values, and
// belongs to one step alone.
class SharedRun final : public Object {
 public:
  static constexpr const char* Prefix = "dl.";  // of the room, with the run's id
  static constexpr const char *PickKey = "dlp", *ContinueKey = "dlc", *LeftKey = "dll";  // of a player
  using Dialogue = DialogueStage::Dialogue;

  explicit SharedRun(std::string id) : RunId(std::move(id)), driver_(*this) {}
  const std::string RunId;
  const SharedState& State() const { return state_; }
  const Dialogue& Def() const { return def_; }  // none while it is read
  SharedDriver& driver() { return driver_; }

  // ---- people. 0 is the one outside a room.
  static int32_t Me();
  static bool IsHere(int32_t actor);  // and their line is up
  static std::string NameOf(int32_t actor);
  std::vector<int32_t> Present() const;  // of its people, without those who are away or have left the talk
  bool HasLeft(int32_t actor) const;     // the talk, not only the room
  bool TakesPart() const;                // the person here
  GroupDecision::Picks Picks() const;
  bool Continued() const;  // somebody has, at this step

  // ---- what the person here does
  void SendPick(const std::string& reply);
  void SendContinue();
  void Leave();
  bool MayStop() const;
  void StopForAll();

  // ---- what the room says
  void Begin(SharedState state, Dialogue dialogue);  // here, by the person here
  void Hear(const std::string& text);
  void Gone();
  void ShowPicks();  // somebody has picked
  void Show();

 private:
  friend class SharedDriver;
  Task<> Read();
  void ShowStep(const DialogueNode& node);
  void ShowEnd();
  void Watch(const DialogueLine& line) const;
  void RememberPicks() const;
  DialogueGroupCard Card() const;
  const DialogueLine& LineOf(const DialogueNode& node) const;
  Node* Listener() const;  // at whom the speaker looks
  DialogueCast Cast() const { return {state_.cast.begin(), state_.cast.end()}; }
  std::string Stamp() const { return RunId + "|" + std::to_string(state_.step); }

  SharedState state_;
  Dialogue def_;
  Own<DialogueRun> follower_;
  SharedDriver driver_;
  int32_t shownStep_ = -1;
  bool reading_ = false, known_ = false, endShown_ = false;
};

}  // namespace Quelt::Creator
