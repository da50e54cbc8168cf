#pragma once
#include "app/activity/documents/QueltDocs.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The small views through which players find documents: cards with their first page, and what a search has found.
// Pressed, they open in the reader.
class DocCards {
 public:
  static Vector2 Cell();
  static void Heading(Node& parent, std::string_view title, int count, std::string_view icon);
  // Fills its place. A fresh one has just become readable.
  static Box& Card(Node& place, const std::string& reference, bool fresh, const std::string& chapter);
  static Box& Hit(Node& parent, const QueltDocs::Hit& hit, const std::string& typed);
  static bool SameWords(std::string_view one, std::string_view other);  // but for their case

 private:
  static Image& Thumb(Node& parent, const std::string& reference, Vector2 size, Label* title, Label* chapter);
};

}  // namespace Quelt::Creator
