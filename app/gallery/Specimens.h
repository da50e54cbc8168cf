#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// The parts of the gallery's pages, so that they look alike. Keys are those below "gallery.".
namespace Specimens {

std::string Key(std::string_view name);
// A heading, and below it a card for what is shown, unless that has plates of its own.
Node& Section(Node& sheet, std::string_view key, bool card = true);
Node& Row(Node& parent, float spacing = 12, Align align = Align::MiddleLeft);
Node& Column(Node& parent, float width = -1, float spacing = 12);  // without a width it takes its share
Node& Columns(Node& parent);                                       // columns side by side
Label& Caption(Node& parent, std::string_view key, Align align = Align::MiddleLeft);
Label& Literal(Node& parent, std::string_view text, TextRole role = TextRole::Caption, Align align = Align::MiddleLeft);
QueltButton& Try(Node& parent, std::string_view key, Action<> press, ButtonVariant variant = ButtonVariant::Secondary);

// One of several, in a row of buttons. Those that have no key "gallery.<word>" show the word itself.
class Choice final : public Component {
 public:
  Action<int> picked;
  static Choice& Make(Node& parent, std::string name, const std::vector<std::string>& words, int chosen,
                      Action<int> picked);
  void Pick(int index, bool tell = true);

 private:
  std::vector<Ref<QueltButton>> buttons_;
};

// Small pictures in soft colours, each number another one.
Own<Sprite> Landscape(int number);

}  // namespace Specimens

}  // namespace Quelt::UI
