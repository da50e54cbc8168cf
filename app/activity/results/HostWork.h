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
  double seconds = 0;    // at it; where all is over, at all of it
  int done = 0, of = 0;  // tasks

  static HostWork Of(const RoomPlayer& player);
  bool FellShort() const { return state == Done && done < of; }  // their tasks are over, and some weren't done
  std::string Words() const;                                     // the task, or what there is in its place
  static bool HasQuiz();                                         // the room has, or had
  static std::string QuizOf(const RoomPlayer& player);           // how far they are in the last one
};

}  // namespace Quelt::Creator
