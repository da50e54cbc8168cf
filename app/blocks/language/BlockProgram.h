#pragma once
#include "app/blocks/language/values/VariablesManager.h"

class EventCommand;
class ExecutableCommand;
class ExecutableContext;
class RoomPlayer;

// One small step of a compiled script. Inputs are written in postfix form: a step takes what those before it left.
struct Step {
  enum Code : uint8_t {
    // ---- leave a value
    Number,      // the number
    OfVariable,  // as a number
    Truth,       // of a condition's variable
    Readable,    // a variable as a number, or none where its text is no number
    Reporter,
    // ---- take one or two and leave one
    Sum,
    Subtract,
    Multiply,
    Divide,
    Mod,
    Min,
    Max,
    Random,
    Round,
    Abs,
    Equal,
    NotEqual,
    Greater,
    Smaller,
    AtLeast,
    AtMost,
    Not,
    OrElse,   // jumps and keeps what is there if it is true: the rest needn't be read
    AndThen,  // the same if it is false
    IfZero,   // the same if it is exactly 0
    Value,    // the end of an input
    // ---- blocks
    Jump,
    Unless,
    ForeverPass,
    ForeverAgain,
    RepeatBegin,
    RepeatPass,
    RepeatRest,
    RepeatAgain,
    WaitSeconds,
    WaitFrame,
    Until,
    SetVariable,
    AddToVariable,
    Command,
    Stop
  };
  Code code;
  int32_t what = 0;  // which variable, loop or command
  union {
    float number = 0;
    int32_t to;  // steps from here
  };
};

// How a text comes about each time it is read.
struct TextSource {
  enum Kind : uint8_t { Fixed, Variable, Number, Condition } kind = Fixed;
  int32_t at = 0;  // the variable, or where its input begins
  std::string text;
};

// A function that tells something of the space, or of a person: "I have the key". The latter is told whom the script is
// about; none for the person who plays here.
template <class T>
class Reporter {
 public:
  using OfSpace = T (*)(ExecutableContext* context, const std::string& target);
  using OfPerson = T (*)(const RoomPlayer* who, const std::string& target);
  Reporter(std::nullptr_t = nullptr) {}
  template <class F>
    requires std::convertible_to<F, OfSpace>
  Reporter(F function) : space_(function) {}
  template <class F>
    requires std::convertible_to<F, OfPerson>
  Reporter(F function) : person_(function) {}
  explicit operator bool() const { return space_ || person_; }
  bool IsPersonal() const { return person_; }
  T operator()(ExecutableContext* context, const std::string& target, const RoomPlayer* who = nullptr) const {
    return person_ ? person_(who, target) : space_(context, target);
  }

 private:
  OfSpace space_ = nullptr;
  OfPerson person_ = nullptr;
};
using ValueReporter = Reporter<float>;
using BoolReporter = Reporter<bool>;

// A page's scripts as one flat list of steps, made for one run.
class BlockProgram final : public Object {
 public:
  struct Script {
    enum Kind : uint8_t { Start, Trigger, AsCopy } kind = Start;
    int32_t begin = 0;
    Own<EventCommand> trigger;
    std::string guid;     // of the block at its head
    int32_t running = 0;  // how many times at once
    double ranAt = -1e9;  // game time: when it last began or ended
  };
  struct Cell {
    std::string label;
    Own<::Variable> variable;  // none while there is none of that name
  };
  struct Asked {
    ValueReporter value = nullptr;
    BoolReporter truth = nullptr;
    std::string target;
  };

  std::vector<Script> scripts;
  std::vector<Step> steps, inputs;  // inputs: those that blocks read themselves
  std::vector<Cell> cells;
  std::vector<TextSource> texts;
  std::vector<Asked> reporters;
  std::vector<Own<ExecutableCommand>> commands;
  Ref<ExecutableContext> context;
  int32_t deepest = 0;  // values that an input holds at once
  int32_t loops = 0;    // that stand in one another

  BlockProgram();
  ~BlockProgram() override;
  void FindVariables();  // again if any list of variables has changed
  Script* ScriptAt(int32_t step);
  float ReadNumber(int32_t at);
  std::string ReadText(const TextSource& text);
  void Release();  // commands and triggers, which may hold on to it

 private:
  uint32_t version_ = 0;
};

// An input of a block, which reads its reporters and variables anew each time.
template <class T>
class BlockInput {
 public:
  BlockInput() = default;
  BlockInput(T fixed) : fixed_(std::move(fixed)) {}
  BlockInput(BlockProgram& program, int32_t at) : program_(&program), at_(at) {}
  T GetValue() const;

 private:
  Ref<BlockProgram> program_;
  int32_t at_ = -1;
  T fixed_{};
};
using VariableParameter = BlockInput<float>;
using IntParameter = BlockInput<int32_t>;
using ConditionalParameter = BlockInput<bool>;
using StringParameter = BlockInput<std::string>;
template <>
float VariableParameter::GetValue() const;
template <>
int32_t IntParameter::GetValue() const;
template <>
bool ConditionalParameter::GetValue() const;
template <>
std::string StringParameter::GetValue() const;
