#pragma once
#include "app/older/events/QueltEventTrigger.h"
#include "engine/scene/Component.h"

class Node;

namespace Quelt::Creator {

// Does what events say, one step after the other, on the device that decides. A step that takes time is noted in the
// room: if that device goes, the next one goes on from there.
class EventRunner final : public Component {
 public:
  // ---- by the device that decides
  static void PlayEvents(const std::string& id);  // its trigger has happened
  static void End(std::string_view id);           // what hasn't been done yet never is
  static void HideAllTargets(const QueltEventTrigger& event);

  // ---- everywhere
  static bool IsRunning(std::string_view id);
  static bool MayBegin(const QueltEventTrigger& event);  // as soon as its trigger happens

  static void Boot();
  void OnFrame() override;
};

}  // namespace Quelt::Creator
