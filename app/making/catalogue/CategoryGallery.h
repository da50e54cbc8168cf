#pragma once
#include "app/interface/panels/NothingHere.h"
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/catalogue/QueltObjectLibrary.h"

namespace Quelt::UI {

// The categories of models as pictures, for who doesn't know yet what to look for. A click shows what is in one.
class CategoryGallery final : public Component {
 public:
  static void Build(Node& page);
  // Lays out a page of the catalogue: what it holds at the top, and below that whatever else is added.
  static void Head(Node& page, std::string_view titleKey, std::string_view leadKey);
  void OnEnable() override;

 private:
  using Library = Quelt::Library::QueltObjectLibrary;
  Node& BuildCard(Node& shelf);
  void Fill(Node& cell, size_t item);
  void Load(bool again);
  void Read(const std::string& problem);

  Ref<Quelt::Creator::CreatorShelf> shelf_;
  Ref<Quelt::Creator::NothingHere> notice_;
  std::vector<std::string> shown_;  // by their ids
};

}  // namespace Quelt::UI
