#pragma once
#include <array>
#include <functional>

#include "app/blocks/language/BlockDefinition.h"
#include "app/blocks/language/BlockParameters.h"
#include "app/blocks/language/ExecutableCommand.h"

// A choice from a drop-down, as it is stored: the name of a thing, of a role, of an action.
struct Choice : std::string {
  Choice() = default;
  Choice(std::string value) : std::string(std::move(value)) {}
};

// Whether a block's own input "wait" lets the script go on at once or only when the effect has ended. It waits unless
// it says otherwise.
bool WaitChosen(const std::optional<Choice>& wait);

// What each block does, by its id. A folder adds its blocks in its Start.cpp, at `start.Loaded`:
//
//   Task<> Roll(ScriptRun run, Choice target, float seconds) { ... co_await Seconds(seconds, run.Token); ... }
//   void Hide(ScriptRun run, Choice target, std::optional<Choice> audience) { ... }
//
//   BlockCommandRegistry::Register("action_roll_dice", {"target", "seconds"}, &Roll);
//   BlockCommandRegistry::Register("action_hide", {"target", "audience"}, &Hide);
//   BlockCommandRegistry::Register<DoorTrigger>("trigger_door");     // EventCommand.h
//   ValueReporters::Register("reporter_size", &SizeOf, "scene_objects");
//   BoolReporters::Register("reporter_i_have_key", &HasKey);         // bool HasKey(const RoomPlayer* who, target)
//
// The names are those of the block's sockets. Inputs are read when the block runs, by what the function takes: float,
// int32_t, bool, std::string for texts, Choice for drop-downs, and optional ones that a block may lack.
class BlockCommandRegistry {
 public:
  using Factory = std::function<Own<ExecutableCommand>(BlockParameters& inputs)>;
  static void Register(std::string_view blockId, Factory factory);  // in place of any earlier one
  template <std::derived_from<ExecutableCommand> T>
  static void Register(std::string_view blockId) {
    Register(blockId, Factory([](BlockParameters& inputs) -> Own<ExecutableCommand> {
               if constexpr (std::constructible_from<T, BlockParameters&>)
                 return Make<T>(inputs);
               else
                 return Make<T>();
             }));
  }
  template <class Result, class... Inputs>
  static void Register(std::string_view blockId, std::array<const char*, sizeof...(Inputs)> names,
                       Result (*block)(ScriptRun, Inputs...));

  static bool IsRegistered(std::string_view blockId);  // those that the engine runs itself included
  static std::vector<std::string> RegisteredKinds();
  // Whether this program can run it, or read it in an input. Scripts pass over those that it can't, and no palette
  // offers them.
  static bool Runs(const BlockDefinition& block);
  static Own<ExecutableCommand> Create(std::string_view blockId, BlockParameters& inputs);  // none if unknown
};

// Blocks that stand in the inputs of others and tell something of the space. `target` is what was chosen in their
// drop-down, if they have one; the third word names its list. Those that say "I" take a `const RoomPlayer* who`:
// scripts that run on another device ask them too, and "when [condition]" watches them on every device.
class ValueReporters {
 public:
  static void Register(std::string_view blockId, ValueReporter reporter, std::string_view targetProvider = {});
  static ValueReporter Find(std::string_view blockId);
  static std::string TargetProvider(std::string_view blockId);
};
class BoolReporters {
 public:
  static void Register(std::string_view blockId, BoolReporter reporter, std::string_view targetProvider = {});
  static BoolReporter Find(std::string_view blockId);
  static std::string TargetProvider(std::string_view blockId);
};

// ---- how a function becomes a block
namespace BlockFunctions {

template <class T>
struct InputOf;
template <>
struct InputOf<float> {
  VariableParameter input;
  InputOf(BlockParameters& inputs, const char* name) : input(inputs.GetFloat(name)) {}
  float Read() const { return input.GetValue(); }
};
template <>
struct InputOf<int32_t> {
  IntParameter input;
  InputOf(BlockParameters& inputs, const char* name) : input(inputs.GetInt(name)) {}
  int32_t Read() const { return input.GetValue(); }
};
template <>
struct InputOf<bool> {
  ConditionalParameter input;
  InputOf(BlockParameters& inputs, const char* name) : input(inputs.GetBool(name)) {}
  bool Read() const { return input.GetValue(); }
};
template <>
struct InputOf<std::string> {
  StringParameter input;
  InputOf(BlockParameters& inputs, const char* name) : input(inputs.GetString(name)) {}
  std::string Read() const { return input.GetValue(); }
};
template <>
struct InputOf<Choice> {
  Choice chosen;
  InputOf(BlockParameters& inputs, const char* name) : chosen(inputs.GetDropdown(name)) {}
  Choice Read() const { return chosen; }
};
template <class T>
struct InputOf<std::optional<T>> {
  std::optional<InputOf<T>> input;
  InputOf(BlockParameters& inputs, const char* name) {
    if (inputs.Has(name)) input.emplace(inputs, name);
  }
  std::optional<T> Read() const { return input ? std::optional<T>(input->Read()) : std::nullopt; }
};

template <class Result, class... Inputs>
class Command final : public ExecutableCommand {
 public:
  using Names = std::array<const char*, sizeof...(Inputs)>;
  using Block = Result (*)(ScriptRun, Inputs...);
  Command(BlockParameters& inputs, const Names& names, Block block)
      : Command(inputs, names, block, std::index_sequence_for<Inputs...>()) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    return std::apply(
        [&](const auto&... input) -> Task<> {
          if constexpr (std::is_void_v<Result>) {
            block_(std::move(run), input.Read()...);
            return {};
          } else {
            return block_(std::move(run), input.Read()...);
          }
        },
        inputs_);
  }

 private:
  template <size_t... I>
  Command(BlockParameters& inputs, const Names& names, Block block, std::index_sequence<I...>)
      : block_(block), inputs_{InputOf<Inputs>(inputs, names[I])...} {}
  Block block_;
  std::tuple<InputOf<Inputs>...> inputs_;
};

}  // namespace BlockFunctions

template <class Result, class... Inputs>
void BlockCommandRegistry::Register(std::string_view blockId, std::array<const char*, sizeof...(Inputs)> names,
                                    Result (*block)(ScriptRun, Inputs...)) {
  Register(blockId, Factory([names, block](BlockParameters& inputs) -> Own<ExecutableCommand> {
             return Make<BlockFunctions::Command<Result, Inputs...>>(inputs, names, block);
           }));
}
