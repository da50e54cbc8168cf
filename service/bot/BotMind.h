#pragma once
#include <string>
#include <vector>

// Finds the chat-bot's answer to a question in English or French. It knows only the room in which it is asked.
class BotMind {
 public:
  struct Thing {
    std::string name;     // in the language of the asker
    std::string about;    // what it says of itself; mostly empty
    std::string english;  // its name; empty: the same
  };
  std::string asker;                 // their name
  std::string place, description;    // of the scene; empty in a ready-made space
  std::vector<std::string> people;   // who is there
  std::vector<Thing> things;         // what stands there, the newest last
  std::vector<std::string> offered;  // what can be placed, in English
  bool mayEdit = false;              // the asker
  std::string before;                // what it has answered last: "it" may be of that
  std::string languages = "en";      // for a question that is in neither language

  // Words, or a list of things to do; see rooms/bot/BotAnswer.h.
  std::string Answer(const std::string& question) const;
};
