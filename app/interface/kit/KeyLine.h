#pragma once
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltTheme.h"
#include "base/Action.h"
#include "engine/scene/Component.h"

class Image;

namespace Quelt::UI {

// A line of words in which keys look as they do on a keyboard. They stand in brackets: "[E] take". Whatever names a key
// on the screen draws it with this.
class KeyLine final : public Component {
 public:
  static constexpr float High = 20;  // a key beside the words of a button

  // Letters of 0 are as large as the role has them.
  static KeyLine& Add(Node& parent, std::string name, TextRole role, ColorRole colour, float letters = 0);
  void Say(std::string_view textKey, QueltLoc::Arguments arguments = {});  // it follows the language
  void Write(std::string_view words);
  const std::string& Words() const { return words_; }
  Action<> written;  // its parts are new

  static Image& Cap(Node& row, float height);  // a key without anything on it
  static Image& Key(Node& row, std::string_view label, float height = High);

  void OnEnable() override;
  void OnDisable() override;

 private:
  void Show();
  void AddWords(std::string_view part);
  TextRole role_ = TextRole::Body;
  ColorRole colour_ = ColorRole::TextPrimary;
  float letters_ = 0;
  std::string textKey_, words_;
  QueltLoc::Arguments arguments_;
};

}  // namespace Quelt::UI
