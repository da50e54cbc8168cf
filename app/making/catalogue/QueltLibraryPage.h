#pragma once
#include "app/interface/panels/NothingHere.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/catalogue/QueltObjectLibrary.h"
#include "app/making/library/QueltCatalogueSearch.h"
#include "base/Only.h"

namespace Quelt::UI {

// A page of the catalogue: one family of things, its categories at the left, a search above. Whole environments have a
// page too, without categories.
class QueltLibraryPage final : public Component {
 public:
  using Library = Quelt::Library::QueltObjectLibrary;
  static constexpr float RailWidth = 300, ArrowSize = 20, IndentStep = 18;
  static inline Only<QueltLibraryPage> Models;

  static QueltLibraryPage& Make(Node& page, std::optional<Library::Family> family);  // none: environments

  void Load(bool again);
  void Picked(const std::string& category);
  void Typed(const std::string& words);
  void ShowAll();  // of every category, whatever was searched for
  void Refill();
  const Library::Items& Showing() const { return showing_; }

  void OnEnable() override;

 private:
  struct RailItem {
    std::string id;  // of a category, which is another one after the catalogue was read again
    Ref<Image> back, arrow;
    Ref<Label> words, tally;
  };
  std::string Key(std::string_view part) const;
  void Build();
  void BuildHead();
  void BuildBody();
  void Done(const std::string& problem);
  void Categories();
  void AddCategory(const std::string& id, const std::string& name, int count, const Library::Category* node);
  void Fold();
  void Highlight();
  void Toggle(const std::string& id);
  void Unfold(const Library::Category* category);
  const std::optional<Library::Items>& All() const;

  static inline PerRun<std::set<std::string>> unfolded;  // categories, on all pages
  std::optional<Library::Family> family_;
  std::string typed_, category_;
  Library::Items showing_;
  std::vector<RailItem> railItems_;
  Ref<Box> rail_;
  Ref<Node> railView_;
  Ref<Quelt::Creator::NothingHere> notice_;
  Ref<QueltCatalogueSearch> search_;
  Ref<Quelt::Creator::CreatorShelf> shelf_;
  bool asked_ = false;
  double readAt_ = 0;
};

}  // namespace Quelt::UI
