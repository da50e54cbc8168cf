#pragma once
#include "base/data/Record.h"

// One question to the chat-bot, and what it answered.
struct sentMessage {
  int32_t id = 0;  // the room's time when it was asked
  std::string message, username, result;
  int32_t language = 0;
  bool messageTalked = false, resultTalked = false;  // what is written already
  bool isDifused = false;                            // for everybody in the room
  bool isEqual(const sentMessage& other) const { return id == other.id; }
};

struct GPTMessagePost {
  std::vector<std::string> message;
  FIELDS(message)
};
struct GPTMessageResult {
  std::string message;
  FIELDS(message)
};
