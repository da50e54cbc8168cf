#pragma once
#include "app/interface/panels/CreatorModal.h"
#include "app/activity/documents/DocPages.h"
#include "base/PerRun.h"

class Image;

namespace Quelt::Creator {

// The window in which one reads a document, a page at a time.
class DocReader final : public Component {
 public:
  static void Open(const std::string& reference, int page = 1);
  static void Close();
  static bool IsOpen();
  // Puts a page into the player's notebook, while they have one: its button shows then.
  static inline PerRun<Action<const std::string&, int>> Keep;
  static std::string Showing();  // the reference; empty when nothing is open

  void OnFrame() override;

 private:
  void BuildWindow();
  Task<> Show(std::string reference, int page);
  void Turn(int page);
  void Draw();
  void Say(const char* icon, const char* titleKey, const char* lineKey);

  Own<CreatorModal> modal_;
  Ref<Box> paper_;
  Ref<Label> pageLabel_;
  Ref<UI::QueltButton> before_, after_, keep_;
  DocPages::View view_;
  std::string reference_;
  int page_ = 1, opened_ = 0;
  std::map<std::string, float> seen_;  // seconds, by section
};

}  // namespace Quelt::Creator
