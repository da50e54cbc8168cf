#pragma once
#include "app/lab/kits/KitDef.h"
#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"
#include "base/Task.h"

namespace Quelt::Interactables {

// All kits that one can place: three that come with the program, then one's own.
class LabKits {
 public:
  static constexpr std::string_view Prefix = "LabKit/";  // of their names in the catalogue
  static constexpr float BenchHeight = 0.9f;             // metres
  using Kit = std::shared_ptr<const KitDef>;

  static bool IsKit(std::string_view catalogueName) { return catalogueName.starts_with(Prefix); }
  static std::vector<Kit> All();
  static Kit Find(std::string_view id);  // or none
  static const std::vector<Kit>& BuiltIn();
  static inline PerRun<Event<std::vector<Kit>&>> AddOwn;  // who keeps the user's kits adds them here

  // Before the person, on free ground, with toasts. One at a time; all of it is one step for undo.
  static void Place(std::string name);  // its id, or its name in the catalogue
  // Anywhere. Answers how many things came.
  static Task<int> PlaceKit(Kit kit, Vector3 at, Quaternion facing);

 private:
  static Task<> PlaceAhead(Kit kit);
};

}  // namespace Quelt::Interactables
