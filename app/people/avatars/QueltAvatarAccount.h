#pragma once
#include "app/backend/records/Accounts.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"

// The avatar of who is signed in: asks the backend for its link, wears it, and tells the room.
class QueltAvatarAccount {
 public:
  static constexpr std::string_view MePath = "/avatars/me", SessionPath = "/avatars/sessions";
  static constexpr float PollSeconds = 1.5f;
  static constexpr double FocusRefreshSeconds = 60;
  static inline PerRun<std::string> NirkFiles;  // where made avatars are kept; empty: at the backend
  static inline PerRun<Event<const std::string&>> Changed;

  static void SignedIn(const User& user);
  static Task<bool> Refresh();  // whether the backend answered; one question at a time
  static Task<bool> RefreshIfOlderThan(double seconds);
  static Task<> WaitForFresh(double oldest, double patience);
  static void Wear(const std::string& link, bool force = false);
  static std::string Resolve(std::string_view stored);  // empty where it can't be loaded
  static bool IsWebLink(std::string_view url);
  static bool SignedInNow();
  static std::string Platform();

  // A page on which people make their avatar. Whoever sends somebody there watches until the link is another one.
  static Task<> OpenStudioSession(Action<const std::string&> ready, Action<const std::string&> failed);
  static Task<> WatchForChange(std::string before, double seconds, Action<bool> done);

 private:
  static Task<bool> Ask(int account);
};
