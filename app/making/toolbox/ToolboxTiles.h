#pragma once
#include <functional>

#include "app/backend/records/ToolBoxBTN.h"
#include "app/making/panels/CreatorEdit.h"
#include "base/Event.h"

// Tiles of the toolbox that features add, each with the action that places the thing:
//
//   ToolboxTiles::Add({.id = "zone", .icon = "select_all", .key = "zones.one", .place = &ZonesPanel::PlaceZone});
//
// where `static Task<Ref<RuntimeMadeObject>> PlaceZone(CreatorEdit::Spot spot)` makes it there, and says so.
class ToolboxTiles {
 public:
  struct Tile {
    std::string id, icon, key;
    std::function<Task<Ref<RuntimeMadeObject>>(Quelt::Creator::CreatorEdit::Spot)> place;  // none: it couldn't
    bool standsOnTables = false;                             // else its place is on the floor
    bool isOnlyFound = false;                                // by who types its name: there are many like it
    bool hangs = false;                                      // at a wall, if one looks at one
    std::string title = {};                                  // where it has no key: that of something people have made
    Quelt::Creator::CreatorEdit::Spot (*where)() = nullptr;  // at a click; none: where there is room for it
  };
  static void Add(Tile tile);  // one with the same id takes the place of the first
  // These take the place of all whose ids begin so.
  static void Replace(std::string_view beginning, std::vector<Tile> tiles);
  static inline PerRun<Event<>> Changed;
  static inline PerRun<Event<>> Wanted;           // somebody opens the toolbox: who offers documents reads them now
  static const Tile* Of(const ToolBoxBTN& tile);  // none for things that no feature places
  static std::vector<ToolBoxBTN> All();
};
