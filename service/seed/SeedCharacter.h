#pragma once
#include "service/seed/SeedScene.h"

// Somebody for a library of characters, as the studio would have saved them.
class SeedCharacter {
 public:
  // One of the people that the program makes by their number; `files` has a picture of some of them.
  SeedCharacter(SeedFiles& files, const Json& name, int look, double height);
  void AddPhrase(const std::string& id, const std::string& set, const Json& text, const char* gesture = "");

  Json definition;

 private:
  SeedFiles& files_;
  Json voices_;  // of the phrases that somebody has spoken
};
