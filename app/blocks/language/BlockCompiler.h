#pragma once
#include <set>

#include "app/blocks/language/BlockParameters.h"

// Makes one list of steps of the scripts of a page. What it doesn't know is left out, with a line in the log, and the
// rest runs.
class BlockCompiler {
 public:
  // For a copy of a thing: only the scripts that begin with it.
  static Own<BlockProgram> Compile(const UnifiedPageDocument& page, ExecutableContext& context);

  static bool IsBuiltIn(std::string_view blockId);  // the engine runs it itself
  static std::vector<std::string> BuiltIns();
  static bool IsOperator(std::string_view blockId);    // stands in an input
  static bool AsksOfPerson(const SocketValue* value);  // what stands there speaks of "I"
  static size_t BodySocketCount(std::string_view blockId);

  // ---- for the inputs of blocks
  enum Wanted { AsNumber, AsCondition, AsReadableNumber };  // the last: no number for texts that are none
  BlockProgram& program() { return *program_; }
  int32_t Input(const UnifiedBlock& nested, std::string_view socket, Wanted wanted);  // where it begins
  int32_t Text(const SocketValue* value, std::string_view socket);                    // its place among the texts

 private:
  struct BuiltIn;
  struct Operator;
  static const std::map<std::string_view, BuiltIn>& Table();
  static const std::map<std::string_view, Operator>& Operators();
  explicit BlockCompiler(ExecutableContext& context);

  void Root(const UnifiedBlock& block);
  void Chain(const std::vector<UnifiedBlock>& blocks);
  void Statement(const UnifiedBlock& block);
  void Body(const UnifiedBlock& block, size_t branch);
  void Custom(const Own<ExecutableCommand>& command);
  Own<ExecutableCommand> Make(const UnifiedBlock& block);

  void Value(std::vector<Step>& to, const UnifiedBlock& block, std::string_view socket, Wanted wanted);
  void Nested(std::vector<Step>& to, const UnifiedBlock& nested, std::string_view socket, Wanted wanted);
  void Operate(std::vector<Step>& to, const UnifiedBlock& block, const Operator& known);
  void Leaves(int32_t change);
  int32_t Cell(std::string_view label);
  void LeaveOut(std::string_view what);

  // Blocks of the engine.
  void Forever(const UnifiedBlock& block);
  void Repeat(const UnifiedBlock& block);
  void If(const UnifiedBlock& block);
  void IfElse(const UnifiedBlock& block);
  void WaitSeconds(const UnifiedBlock& block);
  void WaitUntil(const UnifiedBlock& block);
  void SetVariable(const UnifiedBlock& block);
  void ChangeVariable(const UnifiedBlock& block);
  void Nothing(const UnifiedBlock&) {}
  void StopScript(const UnifiedBlock&);

  std::vector<Step>& steps() { return program_->steps; }
  int32_t Place() { return static_cast<int32_t>(steps().size()); }
  size_t Add(Step::Code code, int32_t what = 0);
  void LandHere(size_t jump);
  void JumpTo(int32_t place, Step::Code code, int32_t what = 0);

  Own<BlockProgram> program_;
  std::map<std::string, int32_t, std::less<>> cells_;
  int32_t loop_ = 0, values_ = 0, depth_ = 0;
  std::set<std::string> leftOut_;
};
