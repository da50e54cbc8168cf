#pragma once
#include "engine/interface/graphics/Label.h"

// What is printed on a plate of the museum, in the player's language.
class PrintedWords final : public Component {
 public:
  struct Plate {
    Vector3 middle;   // of its face, seen from the thing that it belongs to
    float leans = 0;  // degrees, back from upright
    Vector2 size;     // metres
  };
  static void Add(Node& thing, const Plate& plate, std::string title, std::vector<std::string> below);
  void OnCreate() override;

 private:
  void Write();
  std::string title_;
  std::vector<std::string> below_;  // keys of texts in smaller letters
};
