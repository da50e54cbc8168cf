#pragma once
#include <deque>

#include "base/Task.h"
#include "base/data/Json.h"

namespace Quelt::Mcp {

class AgentObjects;

// Does in the open room what agents have changed, one after another and a little in each frame, and answers what they
// ask. The link brings both, and takes the answers back.
class QueltMcpApplier final : public Object {
 public:
  static constexpr double FrameBudgetMs = 3;
  static constexpr int MostInAFrame = 8;  // what is changed is drawn anew in the same frame, which takes longer

  void Receive(Json batch);
  void Tick();   // each frame
  void Reset();  // what still waits is dropped, and what has begun ends before its next change
  void Answer(const Json& question);

 private:
  Task<> ApplyAll(int mine);
  Task<std::string> Apply(Own<AgentObjects> objects, Json change);
  // For answers that take time, or a person's consent.
  using Work = Task<Json> (*)(Json question);
  static bool MayAsk(const std::string& what);
  static Work WorkFor(const std::string& what);  // none for quick ones
  static Task<> Later(Work work, Json question);

  std::deque<Json> queue_;
  bool running_ = false;
  int generation_ = 0;
};

}  // namespace Quelt::Mcp
