// Blocks for counters, dice and boards.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonValues.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/devices/LabCounter.h"
#include "app/lab/devices/LabDice.h"
#include "app/lab/devices/LabWhiteboard.h"
#include "base/Numbers.h"

namespace Quelt::Interactables {

using Creator::FeatureTrigger, Creator::PersonValues;

namespace {

using Lab = LabFlowBlocks;

// Counters hold whole numbers, so the typed one is rounded first: 2.6 sets 3. An id that names no
// object leaves a word in the log; an object that is no LabCounter is passed over without one.
void SetCounter(ScriptRun, Choice counter, float number) {
  if (auto* found = Lab::Find<LabCounter>(counter, "counter")) found->Set(Numbers::RoundToInt(number));
}

void AddToCounter(ScriptRun, Choice counter, float number) {
  if (auto* found = Lab::Find<LabCounter>(counter, "counter")) found->Change(Numbers::RoundToInt(number));
}

void ClearBoard(ScriptRun, Choice board) {
  if (LabObject* lab = Lab::Find(board, "board")) LabWhiteboard::ClearByScript(*lab);
}

class CounterReaches final : public FeatureTrigger {
 public:
  explicit CounterReaches(BlockParameters& inputs)
      : counter_(inputs.GetDropdown("counter")), number_(inputs.GetFloat("n")) {}

 private:
  void Hook() override { Hear(*LabCounter::Changed, &CounterReaches::OnChanged); }
  void OnChanged(LabCounter& counter, int32_t value) {
    // Fires only when the new value equals the wanted one, and not when it is jumped over: a
    // change from 3 to 6 doesn't fire for 5. The number is read again at each change, because it
    // may come from a variable.
    if (counter.lab()->Id() == counter_ && value == Numbers::RoundToInt(number_.GetValue())) FireForRoom(counter_);
  }
  std::string counter_;
  VariableParameter number_;
};

class DiceRolled final : public FeatureTrigger {
 public:
  explicit DiceRolled(BlockParameters& inputs) : dice_(inputs.GetDropdown("dice")) {}

 private:
  void Hook() override { Hear(*LabDice::Landed, &DiceRolled::OnLanded); }
  void OnLanded(const LabDice::Landing& landing) {
    if (landing.dice.lab()->Id() != dice_) return;
    // The choice between one person and the room has to agree with ResultOf and HolderOfResult.
    // Otherwise the trigger would run for people whose reporter shows another result.
    if (landing.dice.Personal())
      Fire();  // nobody else sees it
    else
      FireForRoom(dice_);
  }
  std::string dice_;
};

class BoardDrawn final : public FeatureTrigger {
 public:
  explicit BoardDrawn(BlockParameters& inputs) : board_(inputs.GetDropdown("board")) {}

 private:
  void Hook() override { Hear(*LabWhiteboard::Drew, &BoardDrawn::OnDrawn); }
  void OnDrawn(LabWhiteboard& board) {
    if (board.lab()->Id() == board_) Fire();
  }
  std::string board_;
};

// ---- what dice show: each person has results of their own, or all see the same

constexpr const char* Rolled = "rolled";  // see PersonValues

// Personal dice are read from the value kept for this person, and give 1 until there is one.
// Shared dice give their own total, the same for whoever asks. Dice that are gone give 0.
float ResultOf(const RoomPlayer* who, const std::string& id) {
  const auto* dice = Lab::Peek<LabDice>(id);
  if (!dice) return 0;
  if (dice->Personal()) return PersonValues::Of(who, Rolled, id).value_or(1);
  return static_cast<float>(dice->Total());
}

// Tells SharedValues whose value the reporter gives, by the same test as ResultOf. Dice that are
// gone count as the room's.
HeldBy HolderOfResult(const std::string& id) {
  const auto* dice = Lab::Peek<LabDice>(id);
  return dice && dice->Personal() ? HeldBy::Person : HeldBy::Room;
}

// Hands the total of personal dice over under the pair of name and id by which ResultOf looks it
// up. Shared dice need no such step, since their total is read from the dice themselves.
void ShowResult(const LabDice::Landing& landing) {
  if (landing.dice.Personal()) PersonValues::Show(Rolled, landing.dice.lab()->Id(), static_cast<float>(landing.total));
}

}  // namespace

void LabFlowBlocks::AddDevices() {
  // The names in braces stand in the order of the function's parameters after ScriptRun. Whoever
  // reorders one must reorder the other.
  BlockCommandRegistry::Register("lab_counter_set", {"counter", "n"}, &SetCounter);
  BlockCommandRegistry::Register("lab_counter_add", {"counter", "n"}, &AddToCounter);
  BlockCommandRegistry::Register<CounterReaches>("trigger_lab_counter_reaches");
  ValueReporters::Register(
      "reporter_lab_counter",
      [](ExecutableContext*, const std::string& id) {
        const auto* counter = Peek<LabCounter>(id);
        return counter ? static_cast<float>(counter->Value()) : 0;
      },
      "creator.lab_counters");
  BlockCommandRegistry::Register<DiceRolled>("trigger_lab_dice_rolled");
  ValueReporters::Register("reporter_lab_dice", &ResultOf, "creator.lab_dice");
  SharedValues::Add("reporter_lab_dice", &HolderOfResult);
  LabDice::Landed->Listen(Action<const LabDice::Landing&>(&ShowResult));
  BlockCommandRegistry::Register("lab_board_clear", {"board"}, &ClearBoard);
  BlockCommandRegistry::Register<BoardDrawn>("trigger_lab_board_draw");
}

}  // namespace Quelt::Interactables
