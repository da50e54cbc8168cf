#pragma once
#include <algorithm>
#include <optional>

#include "app/files/downloads/QueltObjectKinds.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/AlikeWords.h"

namespace Quelt::Creator {

// Narrows a list of things by their kind and by words: a field to search with, and a chip for each kind that the list
// has.
class KindFilter final : public Component {
 public:
  using Kind = UI::QueltObjectKinds::Kind;
  static KindFilter& Build(Node& column, Node* search = nullptr);  // the search field may stand elsewhere
  Event<> Changed;

  void Offer(const std::vector<Kind>& present);
  void Choose(std::optional<Kind> kind);  // again: all of them
  void Typed(const std::string& words);
  void Clear();  // what was typed
  void OnLateFrame() override;
  bool HasWords() const { return !words_.empty(); }
  std::optional<Kind> only() const { return only_; }
  // The places of those that fit; `look` gives the kind and the name of each. Where no name has the words that were
  // typed, other names for the same thing count, and its kind. Names are compared without accents (Text::Folded):
  // whoever has long lists keeps them so. Things that are `rare` don't keep the others away: who types "glass" may want
  // a cup, and not only the block of glass from the laboratory.
  template <class F, class R = bool (*)(size_t)>
  std::vector<size_t> Fitting(size_t count, F look, R rare = [](size_t) { return false; }) const {
    std::vector<size_t> fitting;
    const std::vector<std::string> alike = AlikeWords::Of(words_);
    for (const bool widely : {false, true}) {
      const bool named = !fitting.empty();
      for (size_t i = 0; i < count; ++i) {
        const auto& [kind, name] = look(i);
        const bool fits =
            widely ? !(named && rare(i)) && (AlikeWords::Any(name, alike) || AlikeWords::Any(WordsOf(kind), alike))
                   : name.find(words_) != name.npos;
        if (fits && (!only_ || *only_ == kind)) fitting.push_back(i);
      }
      if (!std::ranges::all_of(fitting, rare)) break;
    }
    return fitting;
  }

 private:
  struct Chip {
    std::optional<Kind> kind;
    Ref<Image> plate;
    Ref<::Label> mark, word;
  };
  Box& BuildRow(Node& column);
  void AddChip(Node& row, std::optional<Kind> kind);
  static std::string WordsOf(Kind kind);
  void Paint();
  Ref<TextField> field_;
  Ref<Box> row_, kinds_;  // on phones: what is seen of the chips, and all of them
  std::vector<Chip> chips_;
  std::optional<Kind> only_;
  std::string words_;  // folded
};

}  // namespace Quelt::Creator
