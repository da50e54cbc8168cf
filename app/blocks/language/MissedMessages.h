#pragma once
#include <string>
#include <vector>

// Scripts of this device that were sent a message while they still ran: it did nothing, and their makers are told.
struct MissedMessages {
  static void Note(const std::string& page, const std::string& head);  // the block at the head of the script
  static std::vector<std::string> Of(const std::string& page);         // of the last minute
};
