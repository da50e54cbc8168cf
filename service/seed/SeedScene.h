#pragma once
#include <array>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "base/data/Json.h"

class Backend;

// Where things stand, in the axes and metres of the studio's plan: facing 0 looks along +z.
struct SeedSpot {
  double x, y, z, facing = 0;
};

// The samples that came with the program, kept as files of a new service.
class SeedFiles {
 public:
  SeedFiles(Backend& backend, std::filesystem::path samples) : samples(std::move(samples)), backend_(backend) {}
  std::string Keep(const std::string& name);  // its link; empty when there is no such sample
  std::string NextId() { return std::to_string(10'000'001 + ++placed_); }
  const std::filesystem::path samples;

 private:
  Backend& backend_;
  std::map<std::string, std::string> links_;
  int placed_ = 0;
};

// What stands in one scene, as its makers would have saved it. Each function returns the id under which scripts know
// the thing; it is empty when its file is missing.
class SeedScene {
 public:
  explicit SeedScene(SeedFiles& files) : files_(files) {}
  void Arrival(SeedSpot spot);
  std::string Words(const std::string& words, const char* size, SeedSpot spot, Json properties = Json::object());
  std::string Document(const char* type, const char* title, const char* file, SeedSpot spot, double scale,
                       const Json& properties = Json::object());
  std::string Model(const char* name, const char* file, SeedSpot spot, const Json& properties = Json::object());
  struct Size {
    double x, y, z;
  };
  // One of the toolbox: "cube", "sphere" or "capsule".
  std::string Shape(const char* shape, const std::string& name, SeedSpot spot, Size size, const char* colour,
                    Json properties = Json::object());
  std::string Lamp(const char* name, SeedSpot spot, const Json& more = Json::object());  // "Color", "Distance"
  // Adds an element made from a template: "Interactables/Physics/Optics/Laser".
  std::string Template(const std::string& address, const std::string& name, SeedSpot spot, const Json& properties);
  std::string Point(const std::string& name, SeedSpot spot);
  // Adds a character of somebody's library, by its id there.
  std::string Character(const std::string& libraryId, const std::string& name, SeedSpot spot,
                        Json placement = Json::object(), Json properties = Json::object());
  void CallNext(std::string id) { next_ = std::move(id); }  // by an id that files.NextId() gave
  void NameLast(const Json& names);                         // in several languages
  void TranslateLast(const Json& files);                    // a document: its file in several languages
  void HideLast();                                          // until a script shows it
  void FixLast();                                           // nobody carries it away
  Json Saved(const std::string& id) const;                  // as "scenes/saveObjects" takes it

 private:
  std::string Put(std::vector<Json>& list, Json element, SeedSpot spot, Size size, const Json& properties);
  std::string NotPut();  // its file is missing
  SeedFiles& files_;
  std::vector<Json> documents_, texts_, lights_, models_;
  std::vector<Json>* last_ = nullptr;
  std::string next_;
};

// A page of blocks, as the editor saves it.
class SeedPage {
 public:
  SeedPage(std::string id, std::string name) : id_(std::move(id)), name_(std::move(name)) {}
  using Blocks = std::vector<Json>;
  Json Block(const char* type, Json arguments = Json::object(), Blocks inside = {});
  Json Value(const std::string& variable);  // in the place of a number or a text
  void Number(const char* variable) { variables_.push_back({{"key", variable}, {"type", "int"}, {"default", "0"}}); }
  void When(Json trigger, Blocks then);  // begins a script beside the others
  Json Saved(const std::string& scene, const std::string& author) const;

 private:
  static int LengthOf(const Json& block);  // with those inside
  std::string id_, name_;
  int blocks_ = 0;
  std::array<int, 5> columns_{};  // how far down the scripts reach that stand below each other
  Json variables_ = Json::array(), roots_ = Json::array();
};
