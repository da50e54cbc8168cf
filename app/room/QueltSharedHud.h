#pragma once
#include <functional>

#include "app/interface/widgets/QueltButton.h"
#include "base/Only.h"

namespace Quelt::UI {

// The bars over a room: a rail of tools at the left, and the top bar at the right. Features add buttons to them:
//
//   QueltSharedHud::Add(QueltSharedHud::Bar::Rail, {.name = "Events", .icon = "bolt", .tipKey = "events.tip",
//                                                   .press = {&EventsPanel::Toggle}, .lit = &EventsPanel::IsOpen});
class QueltSharedHud final : public Component {
 public:
  enum class Bar : uint8_t { Top, Rail };
  struct Item {
    std::string name, icon, tipKey;
    Action<> press;
    std::function<bool()> shown, lit;    // asked four times a second; without them always shown, and never lit
    std::function<int()> number, badge;  // how many there are, and how many wait; asked as often
    bool first = false;                  // before all others, so that it stays in place when they come and go
  };
  static constexpr float Side = 22, Top = 28, Height = 56;
  static inline Only<QueltSharedHud> Current;

  // In this room and all that follow. One of the same name takes the place of the first.
  static void Add(Bar bar, Item item);
  static void Refresh();  // at once, when what an item answers has changed
  static Node* Find(Bar bar, std::string_view name);

  static QueltSharedHud& Build(Node& screen);
  Box& Panel(Bar bar) const { return bar == Bar::Top ? *top_ : *rail_; }
  void Show(bool shown);                                        // both bars
  static bool IsShown() { return Current && Current->shown_; }  // no feature has the whole screen
  static bool TopIsShown() { return Current && Current->top_->node().shown(); }
  // Phones have larger bars, and a strip at their sides that fingers cover.
  static float Growth();
  static Vector2 Corner(float top);  // of what stands at this height from above, at the left

  void OnCreate() override { Current = this; }
  void OnLateFrame() override;

 private:
  Box& BuildBar(std::string name, Bar bar);
  void ShowItems();
  void ShowBars();
  bool shown_ = true;
  Ref<Box> top_, rail_;
  double nextLook_ = 0;
};

// Says that one is alone in a room in which others could train too.
class QueltSoloBadge final : public Component {
 public:
  static bool Alone();
  static QueltSoloBadge& Build(Node& parent);
  void OnLateFrame() override;

 private:
  Ref<Node> chip_;
};

}  // namespace Quelt::UI
