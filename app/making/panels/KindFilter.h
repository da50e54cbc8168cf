#pragma once
#include <optional>

#include "app/files/downloads/QueltObjectKinds.h"
#include "app/interface/panels/CreatorUI.h"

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
  std::optional<Kind> only() const { return only_; }
  // Names are compared without accents (Text::Folded): whoever has long lists keeps them so.
  bool Passes(Kind kind, std::string_view foldedName) const {
    return (!only_ || *only_ == kind) && foldedName.find(words_) != std::string_view::npos;
  }

 private:
  struct Chip {
    std::optional<Kind> kind;
    Ref<Image> plate, edge;
    Ref<::Label> mark, word;
  };
  void AddChip(Node& row, std::optional<Kind> kind);
  void Paint();
  Ref<TextField> field_;
  std::vector<Chip> chips_;
  std::optional<Kind> only_;
  std::string words_;  // folded
};

}  // namespace Quelt::Creator
