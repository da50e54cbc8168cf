#pragma once
#include "base/Task.h"
#include "base/data/Json.h"

struct PageData;

namespace Quelt::Mcp {

// Brings pages of blocks and documents of the library that an agent has saved into the room. Each change answers why it
// couldn't be done, or nothing.
class AgentPages {
 public:
  static Task<std::string> Replace(Json change);
  static std::string Remove(const std::string& page);
  static std::string Start(const std::string& page);
  static std::string Stop(const std::string& page);
  static void Library(const std::string& kind, const std::string& id);
  static std::vector<std::string> Running();  // on this device

 private:
  static PageData* Find(const std::string& idOrName);
};

}  // namespace Quelt::Mcp
