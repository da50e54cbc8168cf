#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

class QueltTheme;
class QueltButton;

// How a button lies on its ground that is neither coloured nor chosen: on a plate that it shares with other choices,
// sunken, as the fields are that open a list, as a row of a list, or as one of the cards from which one chooses.
// Without this it has a plate of its own. In a bar over the room, its words are light. A tab leads to another page: its
// words are light and underlined while that is open, so that nobody takes it for a value that is chosen there. A filter
// has regular letters and a plate only while it is chosen: it must not stand out more than the things that it sifts.
// What destroys much, but isn't the next step, is grave: its words are red, and it has no plate.
class QueltButtonGround final : public Component {
 public:
  enum class Kind : uint8_t { Shared, Field, Row, Card, Bar, Tab, Filter, Grave } kind = Kind::Shared;
  static void Set(QueltButton& button, Kind kind);
};

// On this lies what is chosen in a list or among cards, whatever those beside it look like.
Color ChosenGround(const QueltTheme& theme);

// For a panel that stands beside the room all the time. Several main buttons meet there, and none of them is the next
// step: they look like all other buttons.
class QueltCalmPanel final : public Component {};

}  // namespace Quelt::UI
