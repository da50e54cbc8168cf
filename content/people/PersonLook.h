#pragma once
#include <cstdint>

#include "base/Math.h"

// The choices for a person's body.
struct PersonLook {
  enum Hair : uint8_t { Sweep, Bob, Curls, Bun, Short };
  enum Top : uint8_t { Plain, Badge, Stripes, Band, Pocket, Hood, Cardigan, Blazer };
  enum Age : uint8_t { Young, Grown, Old };
  enum Head : uint8_t { Round, Long, Square, Heart };
  enum Eyes : uint8_t { Tall, Almond, Small, Gentle };
  enum Nose : uint8_t { Button, Slim, Broad, Pert };
  enum Brows : uint8_t { Arched, Level, Bushy, High };
  enum Beard : uint8_t { Shaven, Moustache, Full };

  float height = 1.75f;                      // metres, without the hair
  float build = 0, shoulders = 0, hips = 0;  // -1 slight, 1 broad
  Age age = Young;
  Head head = Round;
  Eyes eyes = Tall;
  Nose nose = Button;
  Brows brows = Arched;
  Hair hair = Sweep;
  Beard beard = Shaven;
  bool glasses = false;
  bool cap = false;  // a peaked cap over short hair
  Top top = Badge;
  bool skirt = false;        // in the colour of the trousers, over tights
  bool longSleeves = false;  // from hoods on, all have them anyway

  Color skin = Color::Hex(0xECBC96), hairColor = Color::Hex(0x683C1B), iris = Color::Hex(0x522C10);
  Color shirt = Color::Hex(0x0F9382), trim = Color::Hex(0xF2EBDF), mark = Color::Hex(0xE0592A);
  Color trousers = Color::Hex(0x334872), shoes = Color::Hex(0xF4EFE8), capColor = Color::Hex(0x2A76BF);

  // Any number gives a person of its own; the same number always the same one.
  static PersonLook Number(uint32_t number);
  // Takes what lies within reason.
  PersonLook Sound() const;
};
