#pragma once
#include "service/seed/SeedScene.h"

// A film made of a scene, as its editor would have saved it. Places are those of the studio's plan, times are seconds.
class SeedFilm {
 public:
  struct Place {
    double x, y, z;
  };
  struct Look {
    Place from, at;
  };
  SeedFilm(const char* name, double length) : film_{{"name", name}, {"length", length}} {}
  void Shot(double at, Look look, Json more = Json::object());  // it stays there
  void Flight(double at, double seconds, Look from, Look to, Json more = Json::object());
  void Act(double at, const std::string& character, const char* does, const std::string& value);
  void Line(double at, const std::string& id) { Add("narration", at, {{"line", id}}); }
  void Music(double at, Json cue) { Add("music", at, {{"cue", std::move(cue)}}); }
  void Card(double at, double seconds, const char* id) { Add("cards", at, {{"card", id}, {"len", seconds}}); }
  void Fade(double at, double seconds, const char* direction, const std::string& colour = "#000000") {
    Add("fades", at, {{"dir", direction}, {"len", seconds}, {"colour", colour}});
  }
  std::string PutInto(SeedScene& scene) const;  // its id

 private:
  void Add(const char* lane, double at, Json clip);
  static Json Pose(const Look& look);
  Json film_;
  int clips_ = 0;
};
