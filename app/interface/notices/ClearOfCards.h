#pragma once
#include <optional>
#include <span>

#include "app/interface/notices/ScreenPlaces.h"

class Camera;

namespace Quelt::UI {

// Moves a plate that hangs in the room aside where cards, bars and notices of the screen would cover it. It glides
// there, but stands right from the beginning.
class ClearOfCards final : public Component {
 public:
  static constexpr float Air = 0.012f;
  struct Ways {
    float aside = 0;                   // to either side, in widths of the plate
    int down = 4, up = 0;              // in steps; up only where there is no other room
    float step = 0.5f;                 // of its height
    std::span<const Rect> notOn = {};  // shares of the picture that it rather leaves free, too
    size_t rather = 0;                 // so many of them, the last ones, only if that takes it onto no words
    bool orNone = false;               // without room beside these it has none
    bool offWords = false;             // and what one reads in the room, if there is room beside it
    bool overFace = false;             // somebody's bubble: off signs, too, but it rather goes aside than up or down
    Vector2 last = {};                 // where it stands by now: it doesn't leave that for one that is hardly nearer
    float air = Air;                   // to what lies beside it, in heights of the screen
    Rect thing = {};                   // a share of the picture, too: it rather stands where no words lie between them
  };
  void Begin() { nextLook_ = 0; }
  // Call it in each frame, once the node is where it would stand if nothing covered the plate.
  void Keep(const Box& plate, const Camera& eye, const Ways& ways);
  bool Moves() const { return (wanted_ - aside_).Length() > 0.1f; }
  bool HasRoom() const { return hasRoom_; }  // where it stands now, one can read all of it
  // The shortest way from where a plate is seen to where one can read all of it, in widths and heights of the plate.
  // None where there is no room, and for what belongs to something outside the picture.
  static std::optional<Vector2> WayOut(const Rect& seen, const Ways& ways);
  // Whether one sees the room in an area, given as shares of the picture. The cards of one place may not matter.
  static bool ShowsRoom(const Rect& share, ScreenPlace but = ScreenPlace::Count);
  // Whether the straight way from a plate to its thing leads over words of something else; in pixels.
  static bool WordsLieBetween(const Rect& plate, const Rect& thing);
  static Rect AreaOf(const Box& onScreen);  // as shares of the screen
  // The area of a box in the room, as shares of the picture; none if a part of it is behind the camera.
  static std::optional<Rect> AreaOf(const Box& box, const Camera& eye);

 private:
  double nextLook_ = 0;
  bool hasRoom_ = true;
  Vector2 aside_, wanted_;  // in widths and heights of the plate
};

}  // namespace Quelt::UI
