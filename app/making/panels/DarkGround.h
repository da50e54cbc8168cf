#pragma once
#include "app/interface/kit/QueltChatWords.h"
#include "app/space/nodes/ElementText.h"

namespace Quelt::Creator {

// Lays a dark ground right behind the letters of a name, so that it can be read before white walls too. The ground is
// painted with the letters: nothing that measures or finds things in the space meets it.
class DarkGround final : public TextChanger {
 public:
  static ElementText& Behind(ElementText& name) {
    name.label->SetTags(true).SetChanger(Make<DarkGround>());
    return name;
  }
  std::string Change(const std::string& words) override {
    return words.empty() ? words : "<mark=#141A24B0>" + UI::QueltChatWords::Plain(words) + "</mark>";
  }
};

}  // namespace Quelt::Creator
