#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "base/Only.h"

namespace Quelt::UI {

// The catalogue's part of the window in which makers find what to place: a row of tabs, one for each sort of things.
// The one that was chosen last opens again, also after a restart. Features add sorts of their own:
//
//   QueltCatalogueTabs::Add({.name = "LabKits", .key = "lab.kits", .order = 70, .build = Action<Node&>(&BuildKits)});
class QueltCatalogueTabs final : public Component {
 public:
  static constexpr std::string_view ParentName = "QueltCatalogue", LibraryName = "QueltLibrary", RowName = "SubMenu";
  static constexpr std::string_view Pref = "QUELT.Catalogue.SubTab";
  float RowHeight() const;
  static inline Only<QueltCatalogueTabs> live;

  struct Tab {
    std::string name;
    std::string_view key;
    int order = 0;
    Action<Node&> build;  // once, when it is first shown
  };
  static void Add(Tab tab);
  static void Build(Node& page);
  void Choose(std::string_view name);
  void OnLateFrame() override;

 private:
  struct Shown {
    std::string name;
    Ref<QueltButton> button;
    Ref<Node> page;
    Action<Node&> build;
  };
  std::vector<Shown> tabs_;
  Ref<QueltButton> chosen_;
  int settling_ = 0;  // frames in which it is still brought into view
};

}  // namespace Quelt::UI
