#pragma once
#include <array>

#include "app/interface/kit/LocText.h"

namespace Quelt::Creator {

// How a door opens.
struct GateOpens {
  static constexpr const char *SlideUp = "slideUp", *SlideLeft = "slideLeft", *SlideRight = "slideRight",
                              *SwingIn = "swingIn", *SwingOut = "swingOut", *Fade = "fade";
  static constexpr std::array All{SlideUp, SlideLeft, SlideRight, SwingIn, SwingOut, Fade};
  static constexpr const char *HingeLeft = "left", *HingeRight = "right";
  std::string by = SlideUp;
  float seconds = 0.8f;
  std::string hinge = HingeLeft;
  FIELDS(by, seconds, hinge)
};

struct TurnstileRules {
  static constexpr const char *OneWay = "one", *BothWays = "both";
  bool oneAtATime = true;
  int closeAfterCount = 0;  // below 1: never
  std::string direction = OneWay;
  FIELDS(oneAtATime, closeAfterCount, direction)
};

// What makes a thing a door, a barrier, a wall or a turnstile.
struct GateBlock {
  static constexpr const char *Door = "door", *Barrier = "barrier", *Wall = "wall", *Turnstile = "turnstile";
  static constexpr std::array Drawn{Barrier, Wall, Turnstile};  // that have a look of their own
  static constexpr const char *Closed = "closed", *Open = "open", *Pass = "pass", *Same = "same";
  static constexpr int MessageLength = 140;
  std::optional<std::string> name;
  std::string kind = Door;
  std::vector<float> size{2, 1.2f};  // metres: width and height
  GateOpens opens;
  std::string starts = Closed;
  float closeAfter = 0;  // seconds; 0: it stays open
  LocText message;       // for whoever finds it closed
  std::string admins = Pass;
  TurnstileRules turnstile;
  std::optional<std::string> key;  // a kind of item, or "tag:" and a tag
  bool useKey = false;             // it is used up
  bool forCharacters = false;
  std::optional<std::string> sound, soundName;
  FIELDS(UnlessNull(name), kind, size, opens, starts, closeAfter, message, admins, turnstile, UnlessNull(key), useKey,
         forCharacters, UnlessNull(sound), UnlessNull(soundName))

  bool IsDrawn() const { return kind != Door; }
  bool StartsOpen() const { return starts == Open; }
  float Width() const { return std::max(size.empty() ? 2 : size[0], 0.3f); }
  float Height() const { return std::max(size.size() < 2 ? 1.2f : size[1], 0.3f); }
  void SetSize(float width, float height);
};

}  // namespace Quelt::Creator
