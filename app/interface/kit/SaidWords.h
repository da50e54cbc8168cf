#pragma once
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "app/interface/kit/QueltLoc.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Words that were put together from the program's texts, in whichever language is chosen later. What people wrote stays
// as it is. Make them soon after `QueltLoc::Get`: it remembers its last answers only.
//
//   const SaidWords title(QueltLoc::Get("list.folder.delete.body", {name}));
//   QueltLoc::SetLanguage("fr");
//   label.SetText(title.Now());
class SaidWords {
 public:
  SaidWords() = default;
  explicit SaidWords(std::string_view text);
  std::string Now() const;

  // `QueltLoc` tells what it has answered.
  static void Remember(const std::string& text, std::string_view key, const QueltLoc::Arguments& arguments = {});

 private:
  struct Part {
    std::string text;  // that somebody wrote, if there is no key
    std::string key;
    std::vector<std::variant<Numbers::Filling, SaidWords>> arguments;
  };
  std::vector<Part> parts_;
};

// Keeps a label on such words.
class SaidLabel final : public Component {
 public:
  static void Say(Label& label, std::string_view text);
  void OnEnable() override;
  void OnDisable() override;

 private:
  void SayAgain();
  SaidWords words_;
};

}  // namespace Quelt::UI
