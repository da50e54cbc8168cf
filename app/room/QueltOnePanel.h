#pragma once
#include <functional>
#include <set>
#include <string>

#include "base/Event.h"
#include "engine/scene/Node.h"

// Of the panels that share a place on a room's screen one is open at a time: whichever opens closes the others.
// Features add theirs; other things, such as the map, give way to them.
class QueltOnePanel final : public Component {
 public:
  struct Panel {
    std::string name;
    std::function<bool()> isOpen;
    Action<> close;
    std::string place = "room";
  };
  static constexpr std::string_view Room = "room", Tools = "tools", Right = "right";
  static void Add(Panel panel);  // for this room and all that follow; one of the same name takes the first one's place
  static bool AnyOpen(std::string_view place = Room);
  static void Close(std::string_view place, std::string_view keep = {});
  void OnLateFrame() override;

 private:
  std::set<std::string> open_;  // at the last look
};
