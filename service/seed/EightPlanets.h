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
  Json FinalRound() const;                             // the quiz at the end, as the library takes it
  std::map<std::string, Json> Sheets() const;          // what one can read, as well
  using Library = std::map<std::string, std::string>;  // the same, with their ids there
  struct Shelf {
    Library cast, talks, items, sheets;
    std::string finalRound;  // the quiz at the end
  };
  // With the blocks that make it play.
  SeedPage Furnish(SeedScene& scene, const Shelf& shelf);
  Json Scoring(const Library& talks) const;  // what is counted, once it is furnished

 private:
  struct Planet {
    const char* id;
    double size;  // in metres, when the Earth is an orange
    const char* colour;
  };
  static const std::vector<Planet> planets_;
  std::string Say(const std::string& id) const;                      // in the language of signs, which know only one
  Json Takes(const std::string& item, const char* otherwise) const;  // a place for one thing, which stays there
  struct Lost {
    std::string item, placed, stand;
  };
  void LostBall(SeedScene& scene, SeedPage& page, const Library& items, const std::string& planet, SeedSpot lies,
                SeedSpot stand, double size, SeedSpot hangs);
  void Stars(SeedScene& scene, const std::string& star);
  void Characters(SeedScene& scene, const Library& cast, const std::string& tomato);
  // When it is done: the members of its condition. Where there is a hint, the way is shown with it.
  Json Task(const std::string& id, Json done, int hintAfter = 0) const;
  void Tasks(SeedScene& scene, const Library& talks);
  void Sides(SeedScene& scene);
  void Places(SeedScene& scene);
  void Controls(SeedScene& scene);
  void Films(SeedScene& scene);
  void Screens(SeedScene& scene);
  static void Boards(SeedScene& scene, const Library& sheets);
  Json Greeting(const std::string& zone) const;
  std::string Zone(SeedScene& scene, const char* id, SeedSpot spot, Json shape, Json more) const;
  Json Players() const;  // roles and teams
  Json Kit() const;      // notebook and tools
  Json Pieces() const;   // cards, and what is told
  Json Card() const;     // of the smallest thing
  Json Clue(const std::string& id, const std::string& title, const std::string& text) const;

  // ---- scripts
  static Json Show(SeedPage& page, const std::string& thing, bool on = true);
  static SeedPage::Blocks Show(SeedPage& page, const std::vector<std::string>& things, bool on = true);
  static Json AllowUse(SeedPage& page, const std::string& control, bool allow);
  SeedPage::Blocks PutAway(SeedPage& page) const;
  void Lead(SeedPage& page, const Library& talks, const std::string& finalRound) const;
  void Reward(SeedPage& page, const Library& talks, const Library& sheets) const;

  Json words_;
  // What scripts speak of, by its id.
  std::string ada_, hugo_, vera_, stairs_, stars_, lock_, sky_;
  std::string tonight_, question_, trueDistances_, trueSizes_, noTruth_;  // screens, one in the place of the other
  std::string middle_;                                                    // where Vera comes down to
  std::string forSizes_, forDistances_, loft_, neptune_;                  // zones
  std::string looseTasks_, truthTasks_;                                   // the two lists of tasks
  std::map<std::string, std::string> films_;
  std::vector<Lost> lost_;
  std::vector<std::string> stood_, hung_, signs_, sizes_, distances_;
};
