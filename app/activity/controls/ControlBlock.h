#pragma once
#include <array>
#include <map>

#include "app/interface/kit/LocText.h"
#include "base/Math.h"

namespace Quelt::Creator {

struct ControlUse {
  bool press = true;
  float hold = 0;                   // seconds that the key is held; 0: one press
  std::optional<std::string> item;  // in the hand: a kind of item, or "tag:" and a tag
  bool useUp = false;
  LocText message;  // for whoever hasn't got it
  FIELDS(press, hold, UnlessNull(item), useUp, message)
};

struct ControlFeedback {
  std::optional<std::string> sound;
  bool flash = true, press = true;
  FIELDS(UnlessNull(sound), flash, press)
};

struct StateLook {
  using Lights = std::map<std::string, bool>;  // elements whose lamps go on or off
  struct LightsConverter {
    static bool Read(Lights& lights, const Json& from, JsonRules&);
    static void Write(const Lights& lights, Json& to, JsonRules&);
  };
  std::optional<std::string> glow;
  Lights light;
  std::optional<std::vector<float>> turn, move;  // of its parts: degrees, metres
  std::optional<std::string> sound;
  FIELDS(UnlessNull(glow), Via<LightsConverter>(light), UnlessNull(turn), UnlessNull(move), UnlessNull(sound))

  Vector3 Turned() const { return Three(turn); }
  Vector3 Moved() const { return Three(move); }

 private:
  static Vector3 Three(const std::optional<std::vector<float>>& numbers) {
    return numbers && numbers->size() == 3 ? Vector3{(*numbers)[0], (*numbers)[1], (*numbers)[2]} : Vector3{};
  }
};

struct ControlState {
  std::string name;
  StateLook look;
  LocText prompt;
  FIELDS(name, look, prompt)
};

struct KeypadRules {
  static constexpr const char *Room = "room", *Person = "person";
  static constexpr int LongestCode = 12;
  std::optional<std::string> hash, variable;  // of the code; or the variable that holds it
  bool letters = false, wait = true;          // after three wrong ones
  std::string opens = Room;
  int length = 4;
  FIELDS(UnlessNull(hash), UnlessNull(variable), letters, wait, opens, length)

  // The code itself is kept nowhere.
  static std::string Fingerprint(std::string_view code);
  int Places() const { return std::clamp(length, 1, LongestCode); }
};

struct DialRules {
  static constexpr const char *Round = "round", *Slider = "slider";
  float from = 0, to = 10, step = 1;
  std::optional<std::string> unit;
  std::string style = Round;
  float rightFrom = 4, rightTo = 6;
  bool hasRight = false;
  float start = 0;
  FIELDS(from, to, step, UnlessNull(unit), style, rightFrom, rightTo, hasRight, start)

  float Snap(float value) const;  // onto its grid, within its ends
  float Step() const { return std::max(step, 0.0001f); }
  float ShareOf(float value) const;  // of the way from one end to the other
  float At(float share) const;
  bool IsRight(float value) const;
  bool CanBeRight() const;  // some value that people can choose is
};

// What makes a thing a button, a switch, a selector, a keypad or a dial.
struct ControlBlock {
  static constexpr const char *Button = "button", *Switch = "switch", *Selector = "selector", *Keypad = "keypad",
                              *Dial = "dial";
  static constexpr std::array Kinds{Button, Switch, Selector, Keypad, Dial};
  static constexpr const char *Next = "next", *Pick = "pick", *Shared = "shared", *Personal = "personal",
                              *Everyone = "everyone", *Hosts = "hosts";
  std::string kind = Button;
  LocText label;
  ControlUse use;
  std::string who = Everyone;  // or "role:" and a role
  float reach = 2;             // metres
  ControlFeedback feedback;
  std::vector<ControlState> states;
  std::string advance = Next, scope = Shared;
  std::optional<std::string> starts;
  KeypadRules keypad;
  DialRules dial;
  FIELDS(kind, label, use, who, reach, feedback, states, advance, scope, UnlessNull(starts), keypad, dial)

  bool HasStates() const { return kind == Switch || kind == Selector; }
  // Each has a state of their own. A keypad opens for the room or for whoever knows the code, whatever `scope` says.
  bool IsPersonal() const { return kind == Keypad ? keypad.opens == KeypadRules::Person : scope == Personal; }
  const ControlState* State(std::string_view name) const [[clang::lifetimebound]];
  std::string Start() const;  // the state in which it starts
  void EnsureStates();        // that its kind needs, in the words of whoever makes it
  std::string FreeName() const;
};

}  // namespace Quelt::Creator
