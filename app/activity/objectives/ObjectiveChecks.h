#pragma once

namespace Quelt::Creator {

// What is missing so that people can do their tasks, and what waits for them that nobody ever starts.
struct ObjectiveChecks {
  static void Register();
};

}  // namespace Quelt::Creator
