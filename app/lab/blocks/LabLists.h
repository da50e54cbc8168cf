#pragma once
#include <string>

namespace Quelt::Interactables {

class LabObject;

// The choices in the drop-downs of the lab's blocks, and their words.
struct LabLists {
  // "Beaker 2 (for the acid)": its kind, its number where there are several, and its label.
  static std::string NameOf(const LabObject& lab);
  // A drop-down of the lab objects that fit, beginning with "any" if that has a text.
  static void AddThings(const char* list, bool (*fits)(const LabObject& lab), const char* anyKey = nullptr);
};

}  // namespace Quelt::Interactables
