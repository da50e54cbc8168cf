#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "base/Event.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// The one pop-up menu: opens at a point of the screen, with groups, hints and sub-menus.
class QueltContextMenu final : public Component {
 public:
  static constexpr float RowHeight = 36, MenuWidth = 188, MaxWidth = 340;
  static constexpr int MaxRows = 11;

  struct Item {
    std::string LabelKey, Text, Icon, Hint;
    Action<> Go;
    bool Danger = false, Disabled = false, Separator = false;
    std::vector<Item> Children;  // with any it opens a sub-menu instead of doing something

    static Item Keyed(std::string labelKey, std::string icon, Action<> go, bool danger = false);
    static Item Literal(std::string text, std::string icon, Action<> go, bool danger = false);
    static Item Sub(std::string labelKey, std::string icon, std::vector<Item> children);
    static Item SubLiteral(std::string text, std::string icon, std::vector<Item> children);
    static Item Line();
    Item Off(bool off = true) const;
    Item WithHint(std::string hint) const;
    bool HasChildren() const { return !Children.empty(); }
  };

  static void Open(Vector2 screenPoint, const std::vector<Item>& items);
  static void Close();
  static bool IsOpen();

 private:
  friend class QueltMenuRow;
  static QueltContextMenu* Ensure();
  void Fill(Vector2 point, const std::vector<Item>& items);
  Box& Card(const std::vector<Item>& items, int depth);
  Node& Scroller(Node& card);
  void Rule(Node& list);
  void Row(Node& list, const Item& item, int depth);
  void Place(Box& card, Vector2 point);
  void OpenChild(Box& row, const std::vector<Item>& children, int depth);
  void FocusIn(int depth);
  void Beside(Box& card, Box& row);
  void Clamp(Box& card);
  void Trim(int depth);
  void Repaint();

  Ref<Box> catcher_;
  std::vector<Ref<Box>> cards_, openers_;  // openers: the row of each card that opened the next
};

// Lights a row of the menu up, and opens its sub-menu when the pointer comes over it. With the arrows one goes into a
// sub-menu and out again.
class QueltMenuRow final : public Component, public EnterHandler, public ExitHandler, public KeysHandler {
 public:
  Ref<Image> plate;
  Color rest{0, 0, 0, 0}, over;
  Ref<QueltContextMenu> menu;
  int depth = 0;
  Action<> opens;
  bool disabled = false;

  void Paint();
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnKeys(bool& taken) override;

 private:
  bool hovered_ = false;
};

// Reports the width of what a row or list holds, so that a menu is as wide as its longest word.
class QueltContentWidth final : public Component, public Sizer {
 public:
  Ref<Box> content;
  Sizes Wants(int axis) override;
};

}  // namespace Quelt::UI
