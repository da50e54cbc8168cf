#pragma once
#include <functional>
#include <string>

class SocketValue;

// Of a team: people without one share a value among them (Team), or have their own (TeamOrPerson).
enum class HeldBy : uint8_t { Person, TeamOrPerson, Team, Room };

// Blocks that say "I" speak of each person, but some of them may name what a team or all people share: the state of a
// lever, the tasks of a list. Whoever registers such a block says so here, and "when [condition]" runs once for those
// whose matter it is:
//
//   SharedValues::Add("reporter_control_is", [](const std::string& state) { return HeldBy::Room; });
class SharedValues {
 public:
  using Whose = HeldBy (*)(const std::string& target);
  static void Add(std::string_view blockId, Whose whose);
  // The circle of people who share the condition now: the smallest of all its parts.
  static std::function<HeldBy()> HolderOf(const SocketValue* condition);
};
