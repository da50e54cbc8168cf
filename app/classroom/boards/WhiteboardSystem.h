#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"
#include "base/Only.h"

namespace Quelt::Whiteboard {

// Paints boards on which something has changed, once a frame, and gives boards their keys once the room knows them.
class WhiteboardSystem final : public Component {
 public:
  static constexpr int Order = 30000;  // after all that can draw
  static constexpr double KeyWaitSeconds = 5;

  static void MarkDirty(QueltWhiteboard& board);
  static void WaitForKey(QueltWhiteboard& board);

  static void Boot();
  void OnLateFrame() override;

 private:
  struct Waiting {
    Ref<QueltWhiteboard> board;
    double until;
  };
  static inline Only<WhiteboardSystem> instance_;
  std::vector<Ref<QueltWhiteboard>> dirty_, now_;
  std::vector<Waiting> unkeyed_;
};

}  // namespace Quelt::Whiteboard
