#pragma once
#include "app/interface/kit/QueltUIFactory.h"

class Scene;

namespace Quelt::UI {

// What all screens before the home screen share: a picture of a room, and a column beside it with the system's name
// and the language.
class EntryFrame {
 public:
  static constexpr float LinkPadding = 18;                // around the words of a link
  static constexpr float FootHeight = 56, Overhang = 24;  // how far lists reach out of the column at its sides
  static Node& Build(Scene& scene);                       // answers the column

  // For pages that may be higher than the window: they are centred, or scroll. Each leaves room for its foot.
  static Node& List(Node& column);
  // A page of the column, hidden at first: a title, a line under it, and what the caller adds.
  static Node& Page(Node& column, std::string name, std::string_view titleKey, std::string_view bodyKey,
                    TextRole title = TextRole::Display);
  // "New here? Create an account", at the foot of a page.
  static QueltButton& Foot(Node& page, std::string_view textKey, std::string_view linkKey);
};

}  // namespace Quelt::UI
