#pragma once
#include "app/activity/gates/QueltGate.h"
#include "app/activity/zones/QueltZone.h"

namespace Quelt::Creator {

// Whatever bars the way and can be opened, for scripts: gates, and zones that keep people out.
class QueltGates {
 public:
  struct Handle {
    std::string Id, Name;
    bool StartsOpen = false;
    QueltGate* Gate = nullptr;
    QueltZone* Zone = nullptr;
    Handle() = default;
    explicit Handle(QueltGate& gate);
    explicit Handle(QueltZone& zone);
    bool IsValid() const { return !Id.empty(); }
    void Open(const RoomPlayer* player = nullptr) const;  // none: for everybody
    void Close(const RoomPlayer* player = nullptr) const;
    bool IsOpenFor(const RoomPlayer* player = nullptr) const;  // none: who plays here
  };
  static Handle Get(std::string_view nameOrId);  // a gate before a zone
  static std::vector<Handle> All();
};

}  // namespace Quelt::Creator
