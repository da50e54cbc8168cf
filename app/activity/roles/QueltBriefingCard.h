#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

struct RoleDef;

// Tells people what their role is about: once in a room when they get it, and again when somebody asks for it. It waits
// until they have time for it.
class QueltBriefingCard final : public Component {
 public:
  static void Boot();
  static void Show(std::string_view role, bool again);
  static void ShowPreview(const RoleDef& role);  // at once, for its makers
  static bool IsOpen();

  // Lines about other things that a role begins with, by the features that give them. Empty: nothing.
  static inline PerRun<std::vector<std::string (*)(const RoleDef&)>> Lines;
  static inline PerRun<bool (*)(const std::string& sheet)> OpenSheet{nullptr};  // false: it could not be opened

 private:
  static QueltBriefingCard& Ensure();
  void Brief(const std::string& role);
  void Open(const RoleDef& role);
  static inline Only<QueltBriefingCard> instance_;
  Own<CreatorModal> modal_;
};

}  // namespace Quelt::Creator
