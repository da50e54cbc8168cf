#pragma once

// Where people choose what they look like: a page of the backend, in the system's browser.
class QueltAvatarStudio {
 public:
  static constexpr double WatchSeconds = 600;
  static void Open();
};
