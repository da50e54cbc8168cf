/*
 * Turns the tree of blocks of a page into one flat list of steps that an engine can run from any
 * place. Each root that heads a script gets its own stretch of steps, closed by a Stop; the blocks
 * below it are written one after another, either by a built-in's own method or as a step that
 * calls a command. Inputs become postfix steps: those of built-ins go straight into the list,
 * those of commands into a separate list that is read on demand. Along the way the compiler counts
 * how many values lie on the stack and how many loops stand in one another. What can't be made is
 * noted and skipped, and variables are looked up at the end.
 */
#include "app/blocks/language/BlockCompiler.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/interface/kit/QueltNumbers.h"

namespace {

// Chains of blocks and nested operators count against this together, since both recurse through
// the same depth_.
constexpr int32_t MostNesting = 1000;

// The id of the command that a block runs: its own, unless the catalogue names another.
std::string_view Kind(const std::string& type) {
  // A registered type wins over what the catalogue says. The view points into type or into the
  // catalogue's definition, so it may not outlive them.
  if (BlockCommandRegistry::IsRegistered(type)) return type;
  const BlockDefinition* definition = BlockCatalog::Find(type);
  return definition ? definition->CommandKind() : std::string_view(type);
}

// Counts at every depth, so a line inside an "if" counts too.
size_t Lines(const std::vector<UnifiedBlock>& blocks) {
  size_t lines = 0;
  for (const UnifiedBlock& block : blocks) {
    lines += block.Type == "characters_say";
    for (const UnifiedBranch& branch : block.Body) lines += Lines(branch.Statements);
  }
  return lines;
}

// A script that ends with its only line doesn't wait for the end of it: whoever presses again is answered at once, and
// the character begins anew. With more lines, two characters would speak at once.
std::vector<UnifiedBlock> ReadyForTheNextPress(std::vector<UnifiedBlock> blocks) {
  // The last block must be the line, and no other may stand anywhere: a lone line gets "Skip", but
  // an "if" holding a line and then a line makes two and stays as it is.
  if (!blocks.empty() && blocks.back().Type == "characters_say" && blocks.back().Arguments && Lines(blocks) == 1)
    (*blocks.back().Arguments)["wait"] = SocketValue(Json("Skip"));
  return blocks;
}

// Each block goes in before those it holds, and kinds that occur twice are listed twice.
void AddKinds(const std::vector<UnifiedBlock>& blocks, std::vector<std::string>& kinds) {
  for (const UnifiedBlock& block : blocks) {
    kinds.push_back(block.Type);
    for (const UnifiedBranch& branch : block.Body) AddKinds(branch.Statements, kinds);
  }
}

// For what the last step, which is this block's, has to wait.
void NoteWait(std::vector<Step>& steps, const UnifiedBlock& block) {
  // Here "to" holds a wait and no jump. It must be called straight after the step is pushed,
  // because it writes to the last one.
  steps.back().to = static_cast<int32_t>(BuildsOn::Of(block));
}

// Root writes to the trigger of each kind named here without asking whether there is one, so a
// kind may stand here only if its command is a trigger.
bool HearsPresses(std::string_view kind) {
  return kind == "trigger_selection_on_mouse" || kind == "events_click" || kind == "events_key_pressed" ||
         kind == "events_action_button";
}

}  // namespace

// How a built-in writes its steps, how many bodies are its own, and which kind of script it heads
// when it stands at the root.
struct BlockCompiler::BuiltIn {
  void (BlockCompiler::*add)(const UnifiedBlock& block);
  size_t bodies = 0;
  BlockProgram::Script::Kind head = BlockProgram::Script::Start;
};

struct BlockCompiler::Operator {
  Step::Code code;
  bool truth = false;  // gives a condition
  // Their order is the order in which the values are left for the step.
  std::vector<std::string_view> sockets{"left", "right"};
  Wanted wanted = AsNumber;
};

// Blocks that become steps of their own instead of commands. The number is that of the bodies the
// method reads itself; a body after those is the chain below a root.
const std::map<std::string_view, BlockCompiler::BuiltIn>& BlockCompiler::Table() {
  static const std::map<std::string_view, BuiltIn> table{
      {"control_forever", {&BlockCompiler::Forever, 1}},
      {"control_repeat", {&BlockCompiler::Repeat, 1}},
      {"control_if", {&BlockCompiler::If, 1}},
      {"control_if_else", {&BlockCompiler::IfElse, 2}},
      {"control_wait_seconds", {&BlockCompiler::WaitSeconds}},
      {"control_wait_until", {&BlockCompiler::WaitUntil}},
      {"control_stop_script", {&BlockCompiler::StopScript}},
      {"variables_set_variable", {&BlockCompiler::SetVariable}},
      {"variables_change_variable", {&BlockCompiler::ChangeVariable}},
      {"events_when_page_starts", {&BlockCompiler::Nothing}},
      {"events_when_start_as_clone", {&BlockCompiler::Nothing, 0, BlockProgram::Script::AsCopy}},
  };
  return table;
}

// The defaults fit an operator that takes two numbers; the others name their sockets and what they
// want there. Conditions must be marked as such, or Nested refuses them where a condition is
// wanted.
const std::map<std::string_view, BlockCompiler::Operator>& BlockCompiler::Operators() {
  static const std::map<std::string_view, Operator> table{
      {"operators_sum", {Step::Sum}},
      {"operators_subtract", {Step::Subtract}},
      {"operators_multiply", {Step::Multiply}},
      {"operators_divide", {Step::Divide}},
      {"operators_mod", {Step::Mod}},
      {"operators_min", {Step::Min}},
      {"operators_max", {Step::Max}},
      {"operators_random_between", {Step::Random}},
      {"operators_round", {Step::Round, false, {"right"}}},
      {"operators_abs", {Step::Abs, false, {"right"}}},
      {"operators_equal", {Step::Equal, true}},
      {"operators_not_equal", {Step::NotEqual, true}},
      {"operators_greater_than", {Step::Greater, true}},
      {"operators_smaller_than", {Step::Smaller, true}},
      {"operators_at_least", {Step::AtLeast, true}},
      {"operators_at_most", {Step::AtMost, true}},
      {"operators_and", {Step::AndThen, true, {"left", "right"}, AsCondition}},
      {"operators_or", {Step::OrElse, true, {"left", "right"}, AsCondition}},
      {"operators_not", {Step::Not, true, {"parameter"}, AsCondition}},
  };
  return table;
}

bool BlockCompiler::IsBuiltIn(std::string_view blockId) { return Table().contains(blockId); }

std::vector<std::string> BlockCompiler::BuiltIns() {
  std::vector<std::string> ids;
  for (const auto& [id, builtIn] : Table()) ids.emplace_back(id);
  return ids;
}

// Looks up the id as it is given; the callers here pass it through Kind first.
bool BlockCompiler::IsOperator(std::string_view blockId) {
  return Operators().contains(blockId) || ValueReporters::Find(blockId) || BoolReporters::Find(blockId);
}

// Searches the whole tree of arguments, so a sum with one personal reporter deep inside is
// personal as well. A literal or an empty socket never is.
bool BlockCompiler::AsksOfPerson(const SocketValue* value) {
  const UnifiedBlock* block = value ? value->block() : nullptr;
  if (!block) return false;
  const std::string_view kind = Kind(block->Type);
  if (ValueReporters::Find(kind).IsPersonal() || BoolReporters::Find(kind).IsPersonal()) return true;
  return block->Arguments &&
         std::ranges::any_of(*block->Arguments, [](const auto& input) { return AsksOfPerson(&input.second); });
}

// Also the index of the body that holds the chain below a root. An unknown block has 0, so its
// first body counts as that chain.
size_t BlockCompiler::BodySocketCount(std::string_view blockId) {
  if (auto builtIn = Table().find(blockId); builtIn != Table().end()) return builtIn->second.bodies;
  const BlockDefinition* definition = BlockCatalog::Find(blockId);
  return definition ? definition->BodySocketCount() : 0;
}

BlockCompiler::BlockCompiler(ExecutableContext& context) : program_(::Make<BlockProgram>()) {
  program_->context = &context;
}

Own<BlockProgram> BlockCompiler::Compile(const UnifiedPageDocument& page, ExecutableContext& context) {
  BlockCompiler compiler(context);
  for (const UnifiedBlock& root : page.Roots) compiler.Root(root);
  // The set has put the names in order and dropped repeats, so a block missing in many places is
  // named once.
  if (!compiler.leftOut_.empty()) {
    std::string names;
    for (const std::string& name : compiler.leftOut_) names += (names.empty() ? "" : ", ") + name;
    Log::Warning("[PageExecutor] Page '" + page.PageName + "' runs without what nobody knows here: " + names);
  }
  compiler.program_->FindVariables();
  return compiler.program_;
}

void BlockCompiler::LeaveOut(std::string_view what) {
  // Keeps the line in the log short: after 20 different names, new ones are dropped.
  if (leftOut_.size() < 20) leftOut_.insert(std::string(what));
}

size_t BlockCompiler::Add(Step::Code code, int32_t what) {
  steps().push_back({.code = code, .what = what});
  // The union now holds a jump and no number. A jump of 0 simply goes on with the next step until
  // LandHere or JumpTo sets it.
  steps().back().to = 0;
  return steps().size() - 1;
}

// Jumps count from the step after them: one at 4 that lands at 9 gets 9 - 4 - 1 = 4 and passes
// over 5 to 8.
void BlockCompiler::LandHere(size_t jump) { steps()[jump].to = Place() - static_cast<int32_t>(jump) - 1; }

// The same reckoning backwards: a jump at 12 to place 5 gets 5 - 12 - 1 = -8.
void BlockCompiler::JumpTo(int32_t place, Step::Code code, int32_t what) {
  size_t jump = Add(code, what);
  steps()[jump].to = place - static_cast<int32_t>(jump) - 1;
}

// ---- scripts

void BlockCompiler::Root(const UnifiedBlock& block) {
  std::string_view kind = Kind(block.Type);
  const bool showsVariable = block.VariableKey && !block.VariableKey->empty();
  // Variables, operators and reporters that lie loose on the page start nothing, so they are
  // passed over without a note.
  if (showsVariable || Operators().contains(kind) || (!Table().contains(kind) && IsOperator(kind))) return;
  BlockProgram::Script script;
  Own<ExecutableCommand> command;
  auto builtIn = Table().find(kind);
  if (builtIn != Table().end()) {
    script.kind = builtIn->second.head;
  } else if (command = Make(block); !command) {
    return;
  } else if (command->IsTrigger()) {
    script.kind = BlockProgram::Script::Trigger;
    // The cast relies on IsTrigger being true only for an EventCommand.
    script.trigger = Own<EventCommand>(static_cast<EventCommand*>(command.Get()));
  }
  // A copy takes only the scripts headed by AsCopy, and the original all but those. No step has
  // been written yet, so leaving here leaves no gap.
  if (program_->context->IsClone != (script.kind == BlockProgram::Script::AsCopy)) return;

  // Every script adds at least its Stop, so the begins rise strictly, which ScriptAt needs for its
  // search.
  script.begin = Place();
  script.guid = block.Guid;
  // A head that does something is the first step itself. A trigger writes none, so its script
  // begins with the chain below it.
  if (builtIn != Table().end())
    (this->*builtIn->second.add)(block);
  else if (!script.trigger)
    Custom(command), NoteWait(steps(), block);
  // The bodies before this index belong to the head. Under an "if else" these are 0 and 1, and
  // body 2 is what follows it.
  if (size_t below = BodySocketCount(block.Type); below < block.Body.size()) {
    const std::vector<UnifiedBlock>& blocks = block.Body[below].Statements;
    if (HearsPresses(kind)) {
      Chain(ReadyForTheNextPress(blocks));
      AddKinds(blocks, script.trigger->kinds_);
    } else {
      Chain(blocks);
    }
  }
  // Without this the script would run on into the steps of the next one.
  Add(Step::Stop);
  if (script.trigger) {
    script.trigger->body_ = script.begin;
    script.trigger->id_ = block.Guid;
  }
  program_->scripts.push_back(std::move(script));
}

void BlockCompiler::Chain(const std::vector<UnifiedBlock>& blocks) {
  // Goes back down after a refusal too, because the count has already gone up by then.
  if (++depth_ > MostNesting) {
    LeaveOut("what is nested too deeply");
  } else {
    for (const UnifiedBlock& block : blocks) Statement(block);
  }
  --depth_;
}

void BlockCompiler::Statement(const UnifiedBlock& block) {
  auto builtIn = Table().find(Kind(block.Type));
  // No note is needed when Make gives nothing, since it has made its own. A trigger can only head
  // a script, so one in the middle is left out.
  if (builtIn != Table().end()) {
    (this->*builtIn->second.add)(block);
  } else if (Own<ExecutableCommand> command = Make(block); command && !command->IsTrigger()) {
    Custom(command), NoteWait(steps(), block);
  } else if (command) {
    LeaveOut("block '" + block.Type + "' within a script");
  }
}

// Creating the command lets it ask for its inputs, which compiles them. An exception costs only
// this block: either way of failing is noted and gives null.
Own<ExecutableCommand> BlockCompiler::Make(const UnifiedBlock& block) {
  BlockParameters inputs(*this, block);
  try {
    if (Own<ExecutableCommand> command = BlockCommandRegistry::Create(Kind(block.Type), inputs)) return command;
    LeaveOut("block '" + block.Type + "'");
  } catch (const std::exception& error) {
    LeaveOut("block '" + block.Type + "' (" + error.what() + ")");
  }
  return nullptr;
}

void BlockCompiler::Custom(const Own<ExecutableCommand>& command) {
  // The index is taken before the push, so it is that of the command about to be added.
  Add(Step::Command, static_cast<int32_t>(program_->commands.size()));
  program_->commands.push_back(command);
}

void BlockCompiler::Body(const UnifiedBlock& block, size_t branch) {
  // A body that the document lacks counts as empty.
  if (branch < block.Body.size()) Chain(block.Body[branch].Statements);
}

// ---- blocks of the engine

void BlockCompiler::Forever(const UnifiedBlock& block) {
  // With nothing to repeat, the script ends here instead of going round an empty loop.
  if (block.Body.empty() || block.Body[0].Statements.empty()) {
    Add(Step::Stop);
    return;
  }
  // The number tells how deep the loop stands, not which one it is: two loops side by side both
  // have 0, and one inside the other has 1. So "loops" becomes the deepest nesting and not the
  // sum.
  int32_t loop = loop_++, begin = Place();
  program_->loops = std::max(program_->loops, loop_);
  Add(Step::ForeverPass, loop);
  Body(block, 0);
  JumpTo(begin, Step::ForeverAgain, loop);
  --loop_;
}

void BlockCompiler::Repeat(const UnifiedBlock& block) {
  // Adds nothing at all, so the count isn't read either.
  if (block.Body.empty() || block.Body[0].Statements.empty()) return;
  int32_t loop = loop_++;
  program_->loops = std::max(program_->loops, loop_);
  // The count stands before the loop and is read once. With RepeatBegin at 10 and a body of three
  // steps, the pass is at 11, the body at 12 to 14, the rest at 15 and the jump back at 16;
  // RepeatBegin lands at 17.
  Value(steps(), block, "count", AsNumber);
  size_t begin = Add(Step::RepeatBegin, loop);
  Leaves(-1);
  int32_t pass = Place();
  Add(Step::RepeatPass, loop);
  Body(block, 0);
  Add(Step::RepeatRest, loop);
  JumpTo(pass, Step::RepeatAgain, loop);
  LandHere(begin);
  --loop_;
}

void BlockCompiler::If(const UnifiedBlock& block) {
  Value(steps(), block, "condition", AsCondition);
  size_t over = Add(Step::Unless);
  // Unless takes the condition off, so the body starts with the same count of values as the block
  // did.
  Leaves(-1);
  Body(block, 0);
  LandHere(over);
}

void BlockCompiler::IfElse(const UnifiedBlock& block) {
  Value(steps(), block, "condition", AsCondition);
  size_t otherwise = Add(Step::Unless);
  Leaves(-1);
  Body(block, 0);
  // Keeps the first branch from running into the second. With Unless at 5 and two steps in the
  // first branch, this is 8 and "otherwise" lands at 9.
  size_t end = Add(Step::Jump);
  LandHere(otherwise);
  Body(block, 1);
  LandHere(end);
}

void BlockCompiler::WaitSeconds(const UnifiedBlock& block) {
  Value(steps(), block, "seconds", AsNumber);
  Add(Step::WaitSeconds);
  Leaves(-1);
}

void BlockCompiler::WaitUntil(const UnifiedBlock& block) {
  Add(Step::WaitFrame);
  // Taken after WaitFrame, so the jump back goes to the condition, which is worked out anew for
  // each check.
  int32_t again = Place();
  Value(steps(), block, "condition", AsCondition);
  JumpTo(again, Step::Until);
  Leaves(-1);
}

void BlockCompiler::StopScript(const UnifiedBlock&) { Add(Step::Stop); }

void BlockCompiler::SetVariable(const UnifiedBlock& block) {
  const SocketValue* value = BlockValues::Find(block, "value");
  // A numeric socket goes first for the number, but the text below comes from "value" in either
  // case.
  if (BlockValues::Find(block, "value_numeric"))
    Value(steps(), block, "value_numeric", AsNumber);
  else
    Value(steps(), block, "value", AsReadableNumber);
  size_t set = Add(Step::SetVariable, Cell(BlockParameters(*this, block).GetDropdown("variable")));
  Leaves(-1);
  int32_t text = Text(value, "value");
  // For this step "to" is the place among the texts and no jump.
  steps()[set].to = text;
}

void BlockCompiler::ChangeVariable(const UnifiedBlock& block) {
  Value(steps(), block, "amount", AsReadableNumber);
  Add(Step::AddToVariable, Cell(BlockParameters(*this, block).GetDropdown("variable")));
  Leaves(-1);
}

int32_t BlockCompiler::Cell(std::string_view label) {
  // One cell for each label, spelled exactly alike. The index is the size before the push, which
  // keeps the map and the list in step.
  auto [found, added] = cells_.try_emplace(std::string(label), static_cast<int32_t>(program_->cells.size()));
  if (!added) return found->second;
  program_->cells.push_back({std::string(label), nullptr});
  const VariablesManager* page = program_->context->PageVariables.Get();
  // Only a note: the cell stays, so FindVariables can fill it once such a variable exists.
  if (!VariableLabel::Resolve(label, page)) LeaveOut("variable '" + std::string(label) + "'");
  return found->second;
}

// ---- inputs

void BlockCompiler::Leaves(int32_t change) {
  // Has to follow what each step takes and leaves. For (1 + 2) * 3 the count goes 1, 2, 1, 2, 1,
  // so the deepest is 2.
  values_ += change;
  program_->deepest = std::max(program_->deepest, values_);
}

int32_t BlockCompiler::Input(const UnifiedBlock& nested, std::string_view socket, Wanted wanted) {
  std::vector<Step> input;
  // An input is read on its own, so its values are counted from 0 and the outer count is put back
  // afterwards.
  int32_t outer = std::exchange(values_, 0);
  Nested(input, nested, socket, wanted);
  values_ = outer;
  input.push_back({.code = Step::Value});
  auto begin = static_cast<int32_t>(program_->inputs.size());
  // Jumps are relative, so they still hold after the steps have moved to the end of the list.
  program_->inputs.insert(program_->inputs.end(), input.begin(), input.end());
  return begin;
}

int32_t BlockCompiler::Text(const SocketValue* value, std::string_view socket) {
  TextSource text;
  // Without a value the text stays fixed and empty, and it still gets a place, so the index
  // returned is good in every case.
  if (!value) {
  } else if (const UnifiedBlock* nested = value->block(); !nested) {
    text.text = BlockValues::ToText(value->literal);
  } else if (nested->VariableKey && !nested->VariableKey->empty()) {
    text.kind = TextSource::Variable;
    text.at = Cell(*nested->VariableKey);
  } else {
    auto known = Operators().find(Kind(nested->Type));
    // Decides whether the result reads as "true" or "false" or as a number.
    bool truth = known != Operators().end() ? known->second.truth : bool(BoolReporters::Find(Kind(nested->Type)));
    if (known != Operators().end() || IsOperator(Kind(nested->Type))) {
      text.kind = truth ? TextSource::Condition : TextSource::Number;
      text.at = Input(*nested, socket, truth ? AsCondition : AsNumber);
    } else {
      LeaveOut("value '" + nested->Type + "'");
    }
  }
  program_->texts.push_back(std::move(text));
  return static_cast<int32_t>(program_->texts.size()) - 1;
}

void BlockCompiler::Value(std::vector<Step>& to, const UnifiedBlock& block, std::string_view socket, Wanted wanted) {
  const SocketValue* value = BlockValues::Find(block, socket);
  if (value && value->block()) {
    Nested(to, *value->block(), socket, wanted);
    return;
  }
  // A literal is worked out now. A missing one gives 0, or NAN where a readable number is wanted,
  // which keeps "no number" apart from 0.
  float number = 0;
  if (wanted == AsCondition)
    number = value && BlockValues::ToBool(value->literal);
  else if (wanted == AsReadableNumber)
    number = value && !value->literal.is_null() ? BlockValues::ToFloat(value->literal, NAN) : NAN;
  else if (value)
    number = BlockValues::ToFloat(value->literal);
  to.push_back({.code = Step::Number, .number = number});
  Leaves(1);
}

void BlockCompiler::Nested(std::vector<Step>& to, const UnifiedBlock& nested, std::string_view socket, Wanted wanted) {
  // Every way through leaves exactly one value, on which the steps after it rely. A variable key
  // counts before the type.
  if (nested.VariableKey && !nested.VariableKey->empty()) {
    Step::Code code = wanted == AsNumber ? Step::OfVariable : wanted == AsCondition ? Step::Truth : Step::Readable;
    to.push_back({.code = code, .what = Cell(*nested.VariableKey)});
    Leaves(1);
    return;
  }
  std::string_view kind = Kind(nested.Type);
  auto known = Operators().find(kind);
  ValueReporter value = ValueReporters::Find(kind);
  BoolReporter truth = BoolReporters::Find(kind);
  // A condition may stand where a number is wanted, but not the other way round: a sum used as a
  // condition is left out.
  if (depth_ < MostNesting && known != Operators().end() && (known->second.truth || wanted != AsCondition)) {
    ++depth_;
    Operate(to, nested, known->second);
    --depth_;
  } else if (truth || (value && wanted != AsCondition)) {
    to.push_back({.code = Step::Reporter, .what = static_cast<int32_t>(program_->reporters.size())});
    NoteWait(to, nested);
    program_->reporters.push_back(
        {truth ? ValueReporter() : value, truth, BlockParameters(*this, nested).GetDropdown("target")});
    Leaves(1);
  } else {
    LeaveOut("value '" + nested.Type + "' in '" + std::string(socket) + "'");
    // Stands in for the missing value, so that an operator around it still finds as many as it
    // takes.
    to.push_back({.code = Step::Number, .number = wanted == AsReadableNumber ? NAN : 0});
    Leaves(1);
  }
}

void BlockCompiler::Operate(std::vector<Step>& to, const UnifiedBlock& block, const Operator& known) {
  auto jumpOver = [&](Step::Code code) {
    to.push_back({.code = code});
    return to.size() - 1;
  };
  // Does what LandHere does, but in the list being written, which may be that of an input.
  auto landAfter = [&](size_t jump) { to[jump].to = static_cast<int32_t>(to.size() - jump) - 1; };
  if (known.code == Step::AndThen || known.code == Step::OrElse) {
    Value(to, block, "left", AsCondition);
    size_t over = jumpOver(known.code);
    // If the jump is taken, the left value stays as the result; if not, it is dropped and the
    // right one replaces it. Both ways end with one value.
    Leaves(-1);
    Value(to, block, "right", AsCondition);
    landAfter(over);
  } else if (known.code == Step::Divide) {  // what is divided by 0 isn't read
    // The divisor is read first and lies below: 6 / 3 leaves 3, then 6. A divisor of 0 stays as
    // the result and the jump passes over the rest.
    Value(to, block, "right", AsNumber);
    size_t over = jumpOver(Step::IfZero);
    Value(to, block, "left", AsNumber);
    to.push_back({.code = Step::Divide});
    Leaves(-1);
    landAfter(over);
  } else {
    for (std::string_view socket : known.sockets) Value(to, block, socket, known.wanted);
    to.push_back({.code = known.code});
    // Two values became one; with a single socket the count stays the same.
    if (known.sockets.size() == 2) Leaves(-1);
  }
}
