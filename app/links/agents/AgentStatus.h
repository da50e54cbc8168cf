#pragma once
#include "base/data/Json.h"

namespace Quelt::Mcp {

// Quick answers to an agent: who is in the room, what stands and runs there, and what its blocks can choose from. Names
// and texts that people wrote are always values in the answer, never part of its words.
class AgentStatus {
 public:
  static constexpr const char* Platform = "Linux";
  static constexpr size_t MostObjects = 1000, MostValues = 500;
  static std::string Device();  // "PC", "VR", "MOBILE" or "AUTO"

  static Json Answer(const std::string& what, const Json& question);  // null for what isn't known

 private:
  static Json Players();
  static Json Objects();
  static Json Blocks();
  static Json Values(const std::string& provider, const std::string& linked);
  static Json Status();
};

}  // namespace Quelt::Mcp
