#pragma once
#include <string>
#include <string_view>

namespace Quelt::UI {

// While it lives, all texts and numbers are given in that language: for words that are kept in each. What the screen
// shows stays as it is.
//
//   const InLanguage french("fr");
//   title.Set("fr", QueltLoc::Get("objectives.sum.talk", {character.Name()}));
class InLanguage {
 public:
  explicit InLanguage(std::string_view code);
  ~InLanguage();
  InLanguage(const InLanguage&) = delete;
  InLanguage& operator=(const InLanguage&) = delete;

 private:
  std::string before_;
};

}  // namespace Quelt::UI
