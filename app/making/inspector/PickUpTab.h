#pragma once
#include "app/making/inspector/SelectionRows.h"

namespace Quelt::Creator {

// Whether each player gets a copy of a thing.
class OwnCopyRow {
 public:
  static Toggle& Build(SelectionRows& rows, std::string_view hintKey);
};

// What happens to a thing that players may take: whether it comes back after they let go of it.
class PickUpTab {
 public:
  static constexpr float Usual = 3, Longest = 3600;  // seconds
  static void Build(SelectionRows& rows);
};

}  // namespace Quelt::Creator
