#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/PerRun.h"

// A button with which people do something in a room. Features register it once, for this room and all that follow. Its
// group says where it stands on a screen; who wears a headset finds it on the wrist:
//
//   RoomTools::Add({.id = "Share", .group = RoomTool::Group::Top, .icon = "share", .label = "share.short",
//                   .tip = "share.room.tip", .press = {&ShareSheet::Toggle}, .lit = &ShareSheet::IsOpen});
struct RoomTool {
  enum class Group : uint8_t {
    Rail,     // the bar at the left of a room's screen
    Top,      // the bar above it
    Card,     // the card "Tools" beside the rail
    Leading,  // the list of whoever leads the session
    Activities,
    People,
    Places,
    Content,  // the list of those who make an activity
    View,
    Tools,
    Frame,
    Things,
    Toolbox,
    Saving,
    Exit,  // the bar below, while somebody edits
    Wrist  // on no screen
  };
  enum class Look : uint8_t { Plain, Grave, Exit };
  struct Face {
    std::string icon, label;
  };
  // The menu on a wearer's wrist. What is left out is as on the screen.
  struct OnWrist {
    enum class Row : uint8_t { Talk, Move, Extras, Menu, Leading, None, OfGroup };
    Row row = Row::OfGroup;  // tools of `Card` and `Leading` have a page of their own, those for makers aren't there
    int order = 0;           // in its row
    std::string label;       // shorter
    std::function<bool()> shown;
    Action<> press;
    std::function<Face()> face;
    bool atHome = false;     // also outside of rooms
    bool staysOpen = false;  // the menu doesn't close
  };

  std::string id;
  Group group = Group::Card;
  int order = 0;                             // in its group; those below 0 come before what a bar has by itself
  std::string icon, label, tip;              // keys: its name, and a sentence about it
  Action<> press, close;                     // `close`: makers have one of their tools open at a time
  std::function<bool()> shown, lit, usable;  // asked a few times a second; without them yes, no and yes
  std::function<int()> number, badge;        // how many there are, and how many wait
  std::function<Face()> face;                // for one whose icon and words change
  Look look = Look::Plain;
  bool inPlay = false;     // it stays in its bar while one only plays; others do so while they are lit or have a badge
  bool inEditing = false;  // the same for the bar at the top, while somebody edits
  bool leads = false;  // it is for whoever keeps order here: in lists, it stands with what changes the scene for all
  OnWrist wrist;

  OnWrist::Row WristRow() const;
  // One tool that fails must not take the others with it.
  bool IsShown() const { return Ask(shown, true); }
  bool IsLit() const { return Ask(lit, false); }
  bool IsUsable() const { return Ask(usable, true); }
  static bool Ask(const std::function<bool()>& question, bool without);
};

using KeptTool = std::shared_ptr<const RoomTool>;

class RoomTools {
 public:
  using List = std::vector<KeptTool>;
  using View = std::span<const KeptTool>;

  static void Add(RoomTool tool);  // one of the same id and group takes the place of the first
  static View Of(RoomTool::Group first, RoomTool::Group last);  // by group and order
  static View Of(RoomTool::Group group) { return Of(group, group); }
  static KeptTool Find(View tools, std::string_view id);
  static int Version();  // another one once a tool was added

  static void Press(KeptTool tool);
  static inline PerRun<Event<const RoomTool&>> Opened;  // a press has opened what it belongs to
};
