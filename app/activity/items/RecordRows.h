#pragma once
#include <algorithm>

#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Rows of a page that set one word or number of a block. Each has its tip under its key with ".tip".
class RecordRows {
 public:
  RecordRows(Node& page, float labelWidth) : page_(page), width_(labelWidth) {}
  // One of some texts, by their keys.
  void Pick(std::string_view key, const std::vector<std::string>& texts, int chosen, const Action<int>& picked) const;
  // One of some words, each named by a text under the key: "items.spot.after.stay".
  template <class Words>
  void Word(std::string_view key, const Words& words, std::string_view chosen,
            Action<const std::string&> picked) const {
    std::vector<std::string> texts, all;
    for (const auto& word : words) {
      all.emplace_back(word);
      texts.push_back(QueltLoc::Get(std::string(key) + "." + all.back()));
    }
    const auto found = std::ranges::find(all, chosen);
    Pick(key, texts, found == all.end() ? 0 : static_cast<int>(found - all.begin()),
         Action<int>([all, picked](int index) { picked(all[static_cast<size_t>(index)]); }));
  }
  // A whole number. What is none is passed over.
  Box& Count(std::string_view key, int value, int least, int most, const Action<int>& changed,
             std::string_view tipKey = {}) const;
  // A text in several languages: one at a time, chosen above it.
  static void Languages(Node& page, std::string_view labelKey, const std::string& chosen,
                        const Action<const std::string&>& choose);

 private:
  Node& page_;
  float width_;
};

}  // namespace Quelt::Creator
