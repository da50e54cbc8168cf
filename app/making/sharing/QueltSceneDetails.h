#pragma once
#include <functional>

#include "app/backend/records/Spaces.h"
#include "base/Task.h"

// The details of a scene, as the backend tells them to whoever may enter it. A protected one asks for its password
// first.
class QueltSceneDetails {
 public:
  struct Answer {
    std::optional<TPMinified> scene;
    bool cancelled = false;  // they don't know the password
    int status = 0;          // 0: no answer
  };
  using Still = std::function<bool()>;
  static Task<Answer> Ask(int scene, Still wanted = {});  // the question goes once the answer is of no use any more
  static Task<std::optional<TPMinified>> Get(int scene);  // the same, but without asking the person anything
};
