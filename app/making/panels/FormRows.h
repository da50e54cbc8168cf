#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Rows of a form: each has a label, and a control that sets one word or number. Its tip is the text under its key with
// ".tip", where there is one.
//
//   const FormRows rows(page, 120);
//   rows.Word("gates.hinge", {"left", "right"}, block.hinge, {this, [this](const std::string& hinge) { ... }});
class FormRows {
 public:
  // In wide windows, lists to choose from have a width of their own: else their arrows stand far from their words.
  FormRows(Node& page, float labelWidth, float listWidth = -1)
      : page_(page), width_(labelWidth), listWidth_(listWidth) {}

  // One of some texts.
  void Pick(std::string_view key, const std::vector<std::string>& texts, int chosen, const Action<int>& picked) const;
  // One of some values, each with the words that people read.
  using Choices = std::vector<std::pair<std::string, std::string>>;
  void Choose(std::string_view key, const Choices& choices, std::string_view chosen,
              const Action<const std::string&>& picked) const;
  // One of some values, each named by a text: "gates.hinge.left". Those texts may begin with something else than `key`.
  template <class Words = std::initializer_list<std::string_view>>
  void Word(std::string_view key, const Words& words, std::string_view chosen, const Action<const std::string&>& picked,
            std::string_view texts = {}) const {
    Choices choices;
    for (const std::string_view word : words) choices.emplace_back(word, TextOf(texts.empty() ? key : texts, word));
    Choose(key, choices, chosen, picked);
  }

  // The same as a button for each below the label: for a few short words, which everybody sees at once. A button's tip
  // is the text under its key with ".tip".
  template <class Words = std::initializer_list<std::string_view>>
  static void WordButtons(Node& page, std::string_view key, const Words& words, std::string_view chosen,
                          const Action<const std::string&>& picked) {
    Choices choices;
    for (const std::string_view word : words) choices.emplace_back(word, std::string(key).append(".").append(word));
    Buttons(page, key, choices, chosen, picked);
  }
  static void Buttons(Node& page, std::string_view key, const Choices& keys, std::string_view chosen,
                      const Action<const std::string&>& picked);  // each value with the key of its text

  // A number, brought between `least` and `most`. Anything else that is typed changes nothing.
  void Number(std::string_view key, float value, float least, float most, const Action<float>& changed,
              std::string_view unitKey = {}, std::string_view tipKey = {}) const;
  void Count(std::string_view key, int value, int least, int most, const Action<int>& changed,
             std::string_view unitKey = {}, std::string_view tipKey = {}) const;
  // Only the field, for a row of one's own. `take` gets the number that somebody typed, or none if it isn't a number,
  // and writes the text of the number that counts now. The field then shows that one, whatever was typed.
  using TakeNumber = Action<std::optional<float>, std::string&>;
  static TextField& NumberField(Node& row, const std::string& shown, const TakeNumber& take, float width,
                                std::string_view placeholderKey = {}, float height = 38);
  // A number with its name above it, beside others in a row.
  static void Cell(Node& row, std::string_view key, const std::string& shown, const Action<const std::string&>& typed);
  static void Cell(Node& row, std::string_view key, float value, const Action<float>& changed);

 private:
  static std::string TextOf(std::string_view key, std::string_view word) {
    return QueltLoc::Get(std::string(key).append(".").append(word));
  }
  Node& page_;
  float width_, listWidth_;
};

}  // namespace Quelt::Creator
