#pragma once
#include "app/lab/core/LabObject.h"
#include "base/Task.h"

namespace Quelt::Interactables {

// Puts lab objects back to how their maker has set them up. Hosts may do it anywhere, learners on a station that lets
// them and isn't somebody else's.
struct LabReset {
  static bool MayReset(const LabObject& lab, LabObject::Player player = nullptr);
  static void Ask(const std::vector<LabObject*>& things, Action<> done = {});
  // To where their makers have put them; also what whoever plays here has in their hands, but nobody else's.
  static void BringHome(const std::vector<Ref<LabObject>>& things);
  // For the next group: the whole lab as it was set up, and stations that are nobody's. Hosts find it among their
  // tools.
  static Task<> AskForAll();
  static void Boot();
};

}  // namespace Quelt::Interactables
