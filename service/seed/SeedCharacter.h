#pragma once
#include "service/seed/SeedScene.h"

// Somebody for a library of characters, as the studio would have saved them.
class SeedCharacter {
 public:
  // One of the people that the program makes by their number; `files` has a picture of some of them.
  SeedCharacter(SeedFiles& files, const Json& name, int look, double height);
  void AddPhrase(const std::string& id, const std::string& set, const Json& text, const char* gesture = "");
  void Greets(const char* set, int every);  // whoever comes near, with one of these phrases; seconds
  void Strolls(const Json& points);
  static Json StrollsBetween(const Json& points, const char* greets, int every);  // of one that stands in a scene

  static std::vector<Json> Everybody(SeedFiles& files);  // for whoever begins to make spaces

  Json definition;

 private:
  SeedFiles& files_;
  Json voices_;  // of the phrases that somebody has spoken
};
