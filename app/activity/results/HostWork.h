#pragma once
#include <string>

class RoomPlayer;

namespace Quelt::Creator {

// What somebody is at, for whoever leads the class.
struct HostWork {
  static constexpr double StuckAfter = 240;  // seconds at one task
  enum State : uint8_t { NeedsHelp, Away, AtWork, Done };
  State state = AtWork;
  std::string task;      // its title; empty: none
  std::string list, id;  // of the task
  double seconds = 0;    // at it
  int done = 0, of = 0;  // tasks

  static HostWork Of(const RoomPlayer& player);
  static bool HasQuiz();                                // the room has, or had
  static std::string QuizOf(const RoomPlayer& player);  // how far they are in the last one
};

}  // namespace Quelt::Creator
