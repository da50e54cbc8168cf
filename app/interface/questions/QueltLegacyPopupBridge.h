#pragma once
#include <string>
#include <vector>

#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Lets the confirmations of older screens ask through the popup: when one of them is shown it is hidden again, and
// the answer presses its own button.
// Nothing in the program uses it now. It stays for older screens that are brought along.
class QueltLegacyPopupBridge final : public Component {
 public:
  std::vector<std::string> paths;  // of the older panels, below the screen
  std::string confirmKey = "common.confirm", cancelKey = "common.cancel";
  void Bind(Node* screen);
  void OnLateFrame() override;

 private:
  struct Panel {
    Ref<Node> node;
    bool handled = false;  // while it stays shown
  };
  void TakeOver(Node& panel) const;
  static std::string AnswerWords(const Node* button, std::string_view fallbackKey);
  std::vector<Panel> panels_;
};

// Keeps an older label on the text of a key.
class QueltLegacyLabel final : public Component {
 public:
  std::string key;
  void Apply();
  void OnEnable() override;
  void OnDisable() override;
};

}  // namespace Quelt::UI
