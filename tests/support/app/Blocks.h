/*
 * Builds scripts out of nested calls, runs them on a page of their own and writes blocks as short
 * text for comparing. Block makes a single block, Script hangs others below a head, and TestPage
 * loads such roots into its context and executes them. Variables have to be added to the page
 * before a script that uses them runs.
 */
#pragma once
#include "app/blocks/language/BlockCompiler.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ScriptEngine.h"

// Scripts as tests write them:
//
//   Script("events_click", {}, {Block("control_repeat", {{"count", 3}}, {{Block("action", {{"target", "Door"}})}})})
struct BlockInputValue {
  std::string socket;
  SocketValue value;
  BlockInputValue(std::string socket, Json typed) : socket(std::move(socket)), value(std::move(typed)) {}
  BlockInputValue(std::string socket, UnifiedBlock nested) : socket(std::move(socket)), value(std::move(nested)) {}
};
using BlockInputValues = std::vector<BlockInputValue>;
using Blocks = std::vector<UnifiedBlock>;

// The count behind the guid is shared by all calls in the program, so the numbers depend on what
// was built before. A test that has to know a guid sets its own, as WaitSecond does. If a socket
// is given twice, the later value stays.
inline UnifiedBlock Block(std::string type, BlockInputValues inputs = {}, std::vector<Blocks> mouths = {}) {
  UnifiedBlock block;
  static int number = 0;
  block.Guid = "block " + std::to_string(++number);
  block.Type = std::move(type);
  for (BlockInputValue& input : inputs) (*block.Arguments)[input.socket] = std::move(input.value);
  for (Blocks& mouth : mouths) block.Body.push_back({std::move(mouth)});
  return block;
}

// Adds one to a variable.
inline UnifiedBlock CountUp(std::string_view variable) {
  return Block("variables_change_variable", {{"variable", variable}, {"amount", 1}});
}
inline UnifiedBlock WaitSecond(std::string guid) {
  UnifiedBlock block = Block("control_wait_seconds", {{"seconds", 1}});
  block.Guid = std::move(guid);
  return block;
}

inline UnifiedBlock VariableBlock(std::string key) {
  UnifiedBlock block = Block("variables_custom_float");
  block.VariableKey = std::move(key);
  return block;
}

// The head of a script with what hangs below it.
inline UnifiedBlock Script(UnifiedBlock head, Blocks below) {
  head.X = head.Y = 0;
  // The head's own mouths come first in Body, and what hangs below is the branch after them. A
  // head with two mouths thus gets it at index 2, one without any at index 0; missing mouths are
  // filled with empty branches.
  head.Body.resize(BlockCompiler::BodySocketCount(head.Type));
  head.Body.push_back({std::move(below)});
  return head;
}
inline UnifiedBlock Script(std::string head, BlockInputValues inputs, Blocks below) {
  return Script(Block(std::move(head), std::move(inputs)), std::move(below));
}
inline UnifiedBlock AtStart(Blocks below) { return Script("events_when_page_starts", {}, std::move(below)); }

// A page that runs by itself, with variables of its own.
struct TestPage {
  Own<ExecutableContext> context = Make<ExecutableContext>();
  CancelSource setOff;
  TestPage() { context->PageVariables = Make<VariablesManager>(); }
  // Cancels what SetOff started before the context stops, as those scripts hold a plain pointer to
  // that context.
  ~TestPage() {
    setOff.Request();
    context->Stop(false);
  }
  Variable& Add(const std::string& key, VariableType type = VariableType::Float, std::string_view value = "0") {
    return context->PageVariables->AddVariable(key, type, value);
  }
  void Load(Blocks roots) {
    auto page = std::make_shared<UnifiedPageDocument>();
    page->PageId = page->PageName = "Test";
    page->Roots = std::move(roots);
    context->Load(std::move(page));
  }
  void Run(Blocks roots) {
    Load(std::move(roots));
    context->Execute();
  }
  // This script alone, set off by somebody with that number. Done once it is through.
  Task<> SetOff(Blocks below, int32_t by) {
    // Ends the script that an earlier call may have left running. Without Renew, the new one would
    // start with a token that is already cancelled.
    setOff.Request();
    setOff.Renew();
    Load({AtStart(std::move(below))});
    // Load was given a single root, so its script is the first of the program.
    return ScriptEngine::Start(context->program->scripts[0].begin,
                               {.Token = setOff.token(), .TriggerActor = by, .Context = context.Get()})
        ->Ended();
  }
};

// A block in short: guids, with what stands in its inputs and mouths.
inline std::string InShort(const UnifiedBlock& block) {
  // A block "a" with "b" in its input "value" and "c" and "d" in its mouth becomes "a(value:b)[c
  // d]". Inputs with typed values are left out, and an empty mouth shows as "[]".
  std::string shape = block.Guid;
  for (const auto& [key, value] : *block.Arguments) {
    if (value.block()) shape += "(" + key + ":" + InShort(*value.block()) + ")";
  }
  for (const UnifiedBranch& branch : block.Body) {
    shape += "[";
    for (const UnifiedBlock& inner : branch.Statements) shape += (shape.back() == '[' ? "" : " ") + InShort(inner);
    shape += "]";
  }
  return shape;
}
inline std::string InShort(const Blocks& roots) {
  std::string shape;
  for (const UnifiedBlock& root : roots) shape += (shape.empty() ? "" : " ") + InShort(root);
  return shape;
}
