#pragma once
#include <string>
#include <vector>

#include "engine/files/Pixels.h"
#include "tests/support/engine/Stage.h"

class Visitor;

// A picture: `PICTURE("kit") { ... }` writes what it likes to `Picture::Path("kit-phone.png")`.
class Picture {
 public:
  Picture(const char* name, void (*draw)());
  static int DrawAll(const std::string& beginning);
  static std::string Path(const std::string& file);
  static void Shoot(const std::string& file);  // what is seen now
  static bool InFrench();                      // what the caller wants: its contents are staged so
  static void SetSize(Vector2 size);           // of the screen, in pixels
  static void OnDevice(bool phone);            // or on a desktop
  static void Edit(Visitor& who);              // they begin to make the room, on phones too, where only some may
  static void Press(Visitor& who, std::string_view button);  // though it may lie under a fold, or another panel
  static void TurnToThing(Visitor& who);  // from the list that they placed it from to its own panel: the list folds
  static Node& InSight(Stage& stage, std::string_view part);                    // its list shows it
  static void Save(Stage& stage, const std::string& name);                      // what is seen once it is calm
  static void Save(Visitor& who, const std::string& name, double after = 0.8);  // seconds later, in a room
  // Small ones side by side, one row after the other.
  static void SaveStrip(const std::string& file, const std::vector<Pixels>& pictures, int columns);

 private:
  const char* name_;
  void (*draw_)();
  Picture* next_;
};

#define PICTURE_NAMED(id, name)                     \
  static void Draw##id();                           \
  static const Picture picture##id(name, Draw##id); \
  static void Draw##id()
#define PICTURE_NUMBER(number, name) PICTURE_NAMED(number, name)
#define PICTURE(name) PICTURE_NUMBER(__COUNTER__, name)
