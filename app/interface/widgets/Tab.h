#pragma once
#include "app/interface/widgets/QueltButton.h"

class TabsUI;

// A tab of an older strip: its picture is white and its content shown while it is the chosen one.
// Nothing in the program uses it now. It stays for older screens that are brought along.
class Tab final : public Component {
 public:
  Ref<Image> TabImage;
  Ref<Node> tabContainer;
  bool isAcitve = false;
  Event<> shown;
  Color InactiveColor{0.5f, 0.5f, 0.5f, 1};

  void initTab(TabsUI* strip) { tabui_ = Ref<TabsUI>(strip); }
  void setTabActive(bool active);
  void disableMe();

 private:
  void Show(bool active);
  Ref<TabsUI> tabui_;
};

class TabsUI final : public Component {
 public:
  std::vector<Ref<Tab>> tabs;
  Event<> onStart;
  void disableTabs();
  void OnStart() override;
};

namespace Quelt::UI {

// Shows which older tab is chosen on the button that was restyled for it.
class QueltTabMark final : public Component {
 public:
  Ref<Tab> tab;
  Ref<QueltButtonSkin> skin;
  void OnLateFrame() override;
};

}  // namespace Quelt::UI
