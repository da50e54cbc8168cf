#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "base/Only.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

// The window in which makers find what to place. Each source has a tab at its top and a page below:
//
//   QueltModelBrowser::Add({.name = "MyAssets", .key = "models.tab.mine", .build = Action<Node&>(&BuildPage)});
class QueltModelBrowser final : public Component {
 public:
  static constexpr int Order = 2800;
  static constexpr float TopHeight = 74;
  static float Side();  // where all that it shows begins and ends
  // Of a bar with tabs: their words begin there, too.
  static Padding BarInside(float above);

  struct Page {
    std::string name;
    std::string_view key;  // what its tab says
    int order = 0;         // from the left
    // Called once, when it is first shown. The node fills the window below the tabs, and is active while it is seen.
    Action<Node&> build;
  };
  static void Add(Page page);
  static void Open(std::string_view page = {});  // the last one, unless it is named
  static void Close();
  static bool IsOpen();
  static inline Only<QueltModelBrowser> Instance;

  // A tab for this bar, or for a row of tabs within a page.
  static QueltButton& Tab(Node& bar, std::string name, std::string_view key, const Action<>& chosen);

  void Show(std::string_view name);
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Place {
    std::string name;
    Ref<QueltButton> tab;
    Ref<Node> page;
    Action<Node&> build;
  };
  void Build();
  Ref<Canvas> canvas_;
  Ref<Node> window_;
  std::vector<Place> places_;
};

}  // namespace Quelt::UI
