#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/interface/canvas/Events.h"

// What somebody presses, as they see it. Pages are built anew and lists move up: it tells whether what lies there now
// is still the same thing.
class PressedThing {
 public:
  static PressedThing Of(Node& thing);

  // Whether that one was made anew in its place, with the same words beside it.
  bool IsNow(Node& other) const;
  // Whether a second press there would mean something else. A number or a word of the same thing may have changed.
  bool IsAnother(const Node& other) const;
  // Whether the pointer is where it was seen when it was pressed.
  bool WasUnder(const PointerEvent& event) const;
  bool Is(const Node* node) const { return node && node_ == node; }

 private:
  using Words = std::vector<std::optional<std::string>>;  // nothing where somebody is typing
  bool LooksLike(const PressedThing& other) const { return name_ == other.name_ && size_ == other.size_; }

  Ref<Node> node_;
  std::string name_;
  Vector2 size_, place_;  // on its canvas
  // Tells apart buttons that look alike, such as "Delete" in each row of a list: by the words of their rows. A button
  // that has no such neighbours is its own row.
  int above_ = 0;  // the thing: so many steps below its row
  Words says_;
  std::vector<std::string> marks_;  // words that no other row has, without their numbers
  Ref<Canvas> canvas_;
  Rect area_;  // on that canvas
};
