#pragma once
#include <functional>

#include "app/interface/panels/CreatorUI.h"
#include "base/AnyOf.h"
#include "base/Only.h"

namespace Quelt::Interactables {

class LabObject;

// The card with which one reads and uses a lab object, one for the whole program. It knows no device: it shows the
// readings of every `ILabReadout` and the substances of an `ILabContents` on the object's node. While it is open,
// nobody else can use the object.
class LabCard final : public Component {
 public:
  static inline PerRun<Event<LabObject&>> Opened, Closed;
  static LabObject* Showing();
  static void Open(LabObject& lab);  // on another one, that is closed first
  static void CloseCard();

  // ---- for a device that needs the card for itself for a while, as pouring does
  // Asked after the readings were shown. Who answers true has filled the rest of the card.
  static inline PerRun<AnyOf<Node&, LabObject&>> filled;
  static inline PerRun<AnyOf<>> inUse;  // something on the card is held: it must not be built anew now
  static void Refresh();                // builds it anew, as soon as nothing on it is held
  static void Follow(Label& label, std::function<std::string()> words);  // shown again four times a second
};

}  // namespace Quelt::Interactables
