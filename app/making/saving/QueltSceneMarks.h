#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "app/making/saving/QueltSceneChanges.h"

class QueltOutlineShell;

// Shows in the space what isn't saved yet: an outline around what is new or changed, and a pin with its name where
// something was removed.
class QueltSceneMarks {
 public:
  static Quelt::UI::ColorRole RoleOf(QueltSceneChanges::Kind kind);  // the list has the same colours
  ~QueltSceneMarks() { Clear(); }
  void Show(const std::vector<QueltSceneChanges::Entry>& entries);
  void Clear();
  bool Any() const { return !marks_.empty(); }

 private:
  std::vector<Ref<Node>> marks_;
};
