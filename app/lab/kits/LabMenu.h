#pragma once
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/library/QueltCatalogueSearch.h"
#include "base/PerRun.h"

namespace Quelt::Interactables {

// The laboratory in the catalogue: kits, then lab objects, then a few general things that labs need too.
class LabMenu final : public Component {
 public:
  static constexpr std::array<const char*, 6> Categories{"all",       "kits",        "physics",
                                                         "chemistry", "measurement", "general"};
  struct Entry {
    std::string name, line;
    std::string prefab;  // a template, or the name of a kit
    bool isKit = false;
  };
  static std::vector<Entry> Entries(std::string_view category);
  static void Place(const Entry& entry);
  static void AddToToolbox();  // where one finds them by name

  static void Build(Node& page);
  void OnEnable() override { Show(); }

 private:
  void Show();
  void BuildChips();
  void Find(const std::string& words);
  Node& BuildCard(Node& shelf);
  void Fill(Node& card, size_t item);

  static inline PerRun<std::string> category_{std::string("all")};  // the one looked at last
  static bool Finds(const Entry& entry, const std::vector<std::string>& words);
  std::string typed_;
  Ref<UI::QueltCatalogueSearch> search_;
  Ref<Node> chips_;
  Ref<Creator::CreatorShelf> shelf_;
  Live<std::vector<Entry>> entries_;
};

}  // namespace Quelt::Interactables
