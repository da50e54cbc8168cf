#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/documents/QueltFlowWriter.h"

namespace Quelt::Creator {

// The small window in which a creator says how something that is written starts: by a host, by walking into an area,
// with the space, or by a script.
class HowItStarts final : public Object {
 public:
  struct What {
    std::string titleKey, name;
    Action<> host;  // opens the window in which one starts it for others
    std::function<UnifiedBlock(std::string_view audience)> start;
  };
  static void Open(What what);

 private:
  void Build();
  void Add(Node& body, const char* key, const char* icon, void (HowItStarts::*pressed)());
  void ByHost();
  void InArea() { MakeArea().Forget(); }
  void WithScene();
  void ByScript();
  Task<> MakeArea();

  Own<CreatorModal> modal_;
  What what_;
  bool busy_ = false;
};

}  // namespace Quelt::Creator
