#pragma once
#include <cstdint>

// What tests tell the stand-in for a headset's runtime, and ask of it. Found by name in the loaded library:
// `standInNow`.
struct StandIn {
  float head[7];      // place and turn, as runtimes count them
  float hands[2][7];  // the same; both grip and aim
  float trigger[2], grip[2], stick[2][2];
  bool primary[2], secondary[2], menu;
  bool handsThere;
  int wanted;   // the session's state that it shall come to, as XrSessionState counts
  bool sleeps;  // no frame is due any more

  int frames, drawn;     // that ended; of those, with pictures
  int wrong;             // calls that came in the wrong order
  char why[200];         // the first of them
  float eyes[2][7];      // the poses that came with the last pictures
  uint32_t pictures[2];  // those pictures, as OpenGL names them
  int size[2];
  float buzzed;  // seconds
  int state;     // of the session now
};
