#pragma once
#include <string_view>

#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

// The card of a short question: title and words at the left, the answers side by side below them, at the right. All
// that asks something short stands on one, wherever it is asked.
struct QuestionCard {
  static constexpr float Width = 560;
  static Box& Make(Node& parent, std::string name);
  static Label& Title(Node& card, std::string_view key, std::string_view literal = {});
  static Label& Words(Node& card, std::string name, std::string_view key, std::string_view literal = {});
  // After everything else on the card. The way out comes first, and is a plate as well.
  static QueltButton& Answer(Node& card, std::string name, std::string_view key, ButtonVariant variant);
  // Whether one that opens now is about what people play. It looks like the window that it is about: light, as all that
  // they read and answer in a room.
  static bool IsAboutPlay();
  static void BeLight(Node& card, bool light);
};

}  // namespace Quelt::UI
