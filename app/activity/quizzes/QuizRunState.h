#pragma once
#include <cstdint>

#include "base/data/Record.h"

class RoomPlayer;

namespace Quelt::Creator {

// A quiz that was started for some or all people in a room. The room keeps it under "qz." and its id; only the deciding
// device writes it.
struct QuizRunState {
  static constexpr const char *Question = "question", *Reveal = "reveal", *Board = "board", *Ended = "ended",
                              *SelfPaced = "self";  // phase
  static constexpr int UsualMs = 30000;             // to answer a question without a limit
  static constexpr int64_t LastAnswersMs = 500;     // on their way when the time is up
  std::string run, quiz;                            // run: "r_1f0c92ab"
  int version = 0;                                  // of the quiz; later ones aren't played in this run
  int runner = 0;                                   // who started it, by number in the room
  std::optional<std::vector<int32_t>> to;           // for whom; null: everyone who learns
  std::optional<std::string> role;                  // for whom; `to`: those who had it when latecomers were shut out
  bool live = false;                                // all answer the same question at the same time
  std::optional<std::string> board;                 // the screen that shows it
  bool lateJoin = true, record = true, showScore = true;
  bool leaderboard = false, speed = false, percentages = false;  // speed: who answers fast gets more points
  bool sounds = true;
  bool goesOn = false;  // live: it moves on by itself, until a button or a script has moved it
  std::string phase = SelfPaced;
  int index = 0;          // live: the question now, in `order`
  int64_t startedAt = 0;  // when the phase began, by the room's clock in milliseconds
  int durationMs = 0;
  std::optional<std::vector<std::string>> order;
  std::vector<int> times;           // live: milliseconds for each question of `order`
  std::string by;                   // the account of who started it; their number changes when they come back
  std::vector<std::string> people;  // the accounts of `to`
  bool allDone = false;             // everybody has finished; scripts have heard so
  bool led = false;                 // whoever started it watches, and doesn't take part
  bool learnersOnly = false;        // nor do other hosts
  int most = 0;       // how often a script or a task may give it to somebody; 0: as often as they like, as hosts may
  std::string again;  // the last wish for it that found it running: whoever left it goes on
  bool letsRead = false;  // a script gave it to one person alone: it closes no card that has just opened for them
  FIELDS(run, quiz, Named("ver", version), runner, UnlessNull(to), UnlessNull(role), live, UnlessNull(board),
         Named("late", lateJoin), Named("rec", record), Named("score", showScore), Named("lb", leaderboard), speed,
         Named("pct", percentages), Named("snd", sounds), Named("auto", goesOn), phase, Named("i", index),
         Named("at", startedAt), Named("ms", durationMs), UnlessNull(order), times, by, Named("who", people),
         Named("all", allDone), led, Named("lrn", learnersOnly), most, again, Named("read", letsRead))

  bool Over() const { return phase == Ended; }
  std::string Reference() const { return quiz + "@" + std::to_string(version); }  // the quiz that is played
  std::string Item() const;  // live: the question now; empty if there is none
  // Live: by which chance mixes its answers, so that "B" is the same one for everybody.
  uint32_t SeedOf(const std::string& question) const;
  int Questions() const { return order ? static_cast<int>(order->size()) : 0; }
  bool IsFor(const RoomPlayer* player) const;                           // outside a room it is for whoever is there
  int64_t Left() const { return startedAt + durationMs - ServerMs(); }  // milliseconds to answer

  // The host who has the buttons that move it on: who started it, else another one. None: it goes on by itself.
  const RoomPlayer* Runner() const;
  bool IsLed() const;  // also while the only host is away for a moment: it waits for them
  bool IsMine() const;

  static int64_t ServerMs();  // the clock that all in the room share
};

}  // namespace Quelt::Creator
