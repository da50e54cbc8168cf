#pragma once
#include <optional>
#include <string>

namespace Quelt::Creator {

// What this device remembers of the dialogues of whoever is signed in: the lines they heard, for good, and in one room
// what they picked there and how it ended.
class DialogueMemory {
 public:
  static bool Heard(const std::string& dialogue, const std::string& node);
  static void Hear(const std::string& dialogue, const std::string& node);

  static void Pick(const std::string& dialogue, const std::string& choice, const std::string& reply);
  static std::string PickedAt(const std::string& dialogue, const std::string& choice);  // the last; empty: none

  static void End(const std::string& dialogue, const std::string& outcome, float points);
  static std::optional<std::string> LastOutcome(const std::string& dialogue);  // none: it never ended
  static float Points(const std::string& dialogue);
  static void Forget();                        // picks and endings: whoever begins anew has none
  static void Enter(const std::string& room);  // has those of the last one, if it is the same
};

}  // namespace Quelt::Creator
