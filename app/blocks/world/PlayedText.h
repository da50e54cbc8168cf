#pragma once
#include "engine/scene/Node.h"

class ElementText;

// The words that scripts put on a text, in place of those that its makers wrote. These stay what is saved.
class PlayedText final : public Component {
 public:
  static constexpr std::string_view Call = "UpdateTextMessage";
  static ElementText* Words(const Node& thing);  // none: it shows no words
  void OnCreate() override;

 private:
  void UpdateTextMessage(const std::string& text);
};
