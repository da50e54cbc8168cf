#pragma once
#include <cstdint>
#include <string>

struct User;

namespace Quelt::Tutorial {

enum class TutorialPlatform : int32_t { Pc, Mobile, Headset };

// Who has seen the tour, on which kind of device. The backend knows it; what it hasn't taken yet is kept on this device
// and sent when the person signs in again.
class QueltTutorialAccount {
 public:
  static constexpr const char* Endpoint = "/tutorials/edit";
  static constexpr std::string_view KeyPrefix = "QUELT.Tutorial.";

  static TutorialPlatform Current();
  static std::string_view FlagName(TutorialPlatform platform);
  static std::string PendingKey(TutorialPlatform platform);  // of who is signed in
  static int ServerValue(TutorialPlatform platform);         // -1: not known
  static bool IsDone(TutorialPlatform platform);
  static bool ShouldOffer();
  static void MarkDone(TutorialPlatform platform, bool done);
  static void SignedIn(const User& user);
};

}  // namespace Quelt::Tutorial
