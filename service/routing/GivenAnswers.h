#pragma once
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <unordered_map>

#include "rooms/wire/Chat.h"

// The latest answers of the chat-bot, and to whom it gave them. Rooms ask here before they pass an answer on to
// everybody.
class GivenAnswers {
 public:
  static constexpr double Seconds = 120;
  static constexpr size_t Most = 8;  // of one person

  bool MayAsk(int64_t person);  // false: they ask faster than anybody reads
  void Note(int64_t person, std::string question, std::string answer);
  // Whether that was the question, and the answer may have ended in these words. Once for each answer.
  bool Take(int64_t person, std::string_view question, std::string_view said);

 private:
  struct Given {
    std::string question, answer;
    double at;
  };
  struct Asker {
    Chat::Pace pace;
    std::deque<Given> given;
    double last = 0;
  };
  std::mutex lock_;
  std::unordered_map<int64_t, Asker> askers_;  // under the lock
};
