#pragma once
#include <string>

// The options of the command line.
struct Options {
  std::string device;   // "desktop", "phone" or "headset"; empty: found out
  std::string profile;  // a second person on this machine has data of their own
  std::string backend;  // address of another backend than the local service
  std::string link;     // to a scene: "quelt://..."
  int width = 0, height = 0;
  int guests = 0;        // who stroll about in each room
  bool gallery = false;  // shows the parts of the interface
  bool hub = false;      // leads headsets from the terminal
  bool help = false;

  static constexpr int MostGuests = 100;
  static constexpr const char* Usage =
      "./run [options] [link]\n"
      "  --device KIND    desktop, phone or headset: a real one by way of its OpenXR runtime (tried against a\n"
      "                   stand-in, never on a device), or one that is played in the window\n"
      "  --profile NAME   another person on this machine, with settings and files of their own\n"
      "  --backend URL    use this backend instead of the local service\n"
      "  --guests N       people who stroll about in the room that you enter\n"
      "  --hub            lead a group of headsets from this terminal\n"
      "  --gallery        every part of the interface, to look at and to try\n"
      "  --window WxH     size of the window, such as 1280x720\n"
      "\n"
      "A headset that is played in the window:\n"
      "  mouse            points the right hand; left button: its trigger; right button held: look around\n"
      "  E, Q             grips of the right and the left hand; while E is held, the wheel turns the wrist\n"
      "  Space or R, C    A and B            F, X, Z    X, Y and the trigger of the left hand\n"
      "  W A S D          left stick: walk   arrows     right stick: turn; up aims where to be next\n"
      "  T, Tab           look at the wrist, and the menu\n"
      "  Shift + W A S D  steps in the room where one stands; H hides the list of keys\n";

  // Answers what is wrong with the words, or nothing.
  std::string Read(int count, const char* const* words);
};
