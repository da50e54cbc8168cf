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
  std::map<std::string, Json> Talks() const;           // as the library takes them
  std::map<std::string, Json> Items() const;           // what one can take, as well
  using Library = std::map<std::string, std::string>;  // the same, with their ids there
  // With the blocks that make it play.
  SeedPage Furnish(SeedScene& scene, const Library& cast, const Library& items);

 private:
  struct Planet {
    const char* id;
    double size;  // in metres, when the Earth is an orange
    const char* colour;
  };
  static const std::vector<Planet> planets_;
  std::string Say(const std::string& id) const;                      // in the language of signs, which know only one
  Json Takes(const std::string& item, const char* otherwise) const;  // a place for one thing, which stays there
  void LostBall(SeedScene& scene, SeedPage& page, const Library& items, const std::string& planet, SeedSpot lies,
                SeedSpot stand, double size);
  void Stars(SeedScene& scene, const std::string& star) const;
  void Characters(SeedScene& scene, const Library& cast, const std::string& tomato);
  void Sides(SeedScene& scene);
  void Places(SeedScene& scene);
  Json Greeting(const std::string& zone) const;
  std::string Zone(SeedScene& scene, const char* id, SeedSpot spot, Json shape, Json more) const;
  SeedPage::Blocks Argue(SeedPage& page) const;
  Json Players() const;  // roles and teams
  static Json Show(SeedPage& page, const std::string& thing, bool on = true);

  Json words_;
  std::string ada_;    // the character who runs the place
  std::string hugo_;   // the one who misses a tomato
  std::string found_;  // the sign that counts
  // What appears once all are back, and where people vote.
  std::vector<std::string> sizes_, distances_;
  std::string question_, forSizes_, forDistances_, stairs_;
};
