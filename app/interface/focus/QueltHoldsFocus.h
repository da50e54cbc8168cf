#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

// Keeps the keyboard's focus within its node while that is shown, and gives it back afterwards. For popups, menus and
// sheets: they take the focus from who came by keyboard, and leave those alone who use a pointer or walk in a room.
class QueltHoldsFocus final : public Component {
 public:
  static constexpr int Order = -400;      // before others hear of Escape
  static QueltHoldsFocus* Current();      // the one that was shown last
  static inline PerRun<Event<>> Changed;  // which ones are shown
  int Place() const;                      // among those shown, the last is the highest; -1: it isn't
  Ref<Control> first;                     // what has the focus at first, if it can be used
  Action<> escape;                        // what Escape does
  bool mayComeByItself = false;           // then whoever writes goes on: the next space would answer it unread

  void OnEnable() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  Ref<Node> before_;    // what had the focus until then
  Ref<Node> last_;      // what had it here. Once that is gone, something else gets it
  bool leads_ = false;  // the keyboard
  bool inside_ = false;
};

}  // namespace Quelt::UI
