#pragma once
#include "service/seed/SeedScene.h"

// The first lesson that newcomers play: three of eight planets are gone from the model under the roof. They lie in the
// garden, as far from a pea on its step as the planets are from the sun.
class EightPlanets {
 public:
  explicit EightPlanets(const std::filesystem::path& samples);  // with its words in two languages
  // Who plays in it, as a library keeps characters: by the names that `Furnish` knows them by.
  std::map<std::string, Json> Cast(SeedFiles& files) const;
  // What one can talk about with them, by the same names.
  std::map<std::string, Json> Talks() const;                // as the library takes them
  using Library = std::map<std::string, std::string>;       // the same, with their ids there
  SeedPage Furnish(SeedScene& scene, const Library& cast);  // and the blocks that make it play

 private:
  struct Planet {
    const char* id;
    double size;  // in metres, when the Earth is an orange
    const char* colour;
  };
  static const std::vector<Planet> planets_;
  std::string Say(const std::string& id) const;  // in the language of signs, which know only one
  Json Card(const std::string& id) const;        // what a ball says of itself
  void LostBall(SeedScene& scene, SeedPage& page, const char* planet, SeedSpot lies, SeedSpot stand, double size,
                const char* colour);
  void Characters(SeedScene& scene, const Library& cast);
  void Sides(SeedScene& scene);
  void Places(SeedScene& scene);
  Json Greeting(const std::string& zone) const;
  std::string Zone(SeedScene& scene, const char* id, SeedSpot spot, Json shape, Json more) const;
  SeedPage::Blocks Argue(SeedPage& page) const;
  Json Players() const;  // roles and teams
  static Json Show(SeedPage& page, const std::string& thing, bool on = true);

  Json words_;
  std::string ada_;    // the character who runs the place
  std::string found_;  // the sign that counts
  // What appears once all are back, and where people vote.
  std::vector<std::string> sizes_, distances_;
  std::string question_, forSizes_, forDistances_, stairs_;
};
