#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Event.h"
#include "base/Task.h"

// Fetches what a level consists of as soon as somebody looks at its card, and hands what the way into it has got on to
// the room, so that nothing is fetched twice.
class QueltSceneWarmer {
 public:
  static constexpr double KeepForSeconds = 90, HandOffForSeconds = 60;
  static constexpr double FreshForSeconds = 5;  // then it is fetched anew: somebody may have saved it meanwhile
  static constexpr size_t KeepAtMost = 3;
  using Details = Reading<TP>;

  static void Warm(int id);
  // The details that are here or on their way; an empty task if there are none, or if it failed.
  static Task<Details> Take(int id);
  // Page by page, put together. Fails with "scene_password_required" where that is why.
  static Task<Details> Fetch(int id);

  static void HandOff(int id, const TP& details);
  static std::optional<TP> TakeHandOff(int id);
};
