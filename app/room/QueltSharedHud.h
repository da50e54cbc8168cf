#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "app/room/RoomTool.h"
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// The bars over a room: a rail of tools at the left, and the top bar at the right. Features add buttons to them with
// `RoomTools::Add`.
class QueltSharedHud final : public Component {
 public:
  enum class Bar : uint8_t { Top, Rail };
  static constexpr float Side = 22, Top = 28, Height = 56;
  static inline Only<QueltSharedHud> Current;

  // Somebody has turned to a thing in the space, and its panel leaves little to see of it: the rail folds to one
  // button, and comes back with a press on that.
  static inline PerRun<AnyOf<>> MakesWay;

  static void Refresh();  // at once, when what a tool answers has changed
  static Node* Find(Bar bar, std::string_view name);
  static bool IsFolded(const KeptTool& tool);  // the card "More" shows it, with its name

  static QueltSharedHud& Build(Node& screen);
  Box& Panel(Bar bar) const { return bar == Bar::Top ? *top_ : *rail_; }
  void Show(bool shown);                                        // both bars
  static bool IsShown() { return Current && Current->shown_; }  // no feature has the whole screen
  static bool RailRests();                                      // it makes way
  static bool TopIsShown() { return Current && Current->top_->node().shown(); }
  // Phones have larger bars, and a strip at their sides that fingers cover.
  static float Growth();
  static float RailWidth();              // before it grows
  static Vector2 Corner(float top);      // of what stands at this height from above, at the left
  static Vector2 BesideRail(float top);  // of a panel that the rail opens
  // Puts it there, or as far from the right edge if it hangs there. It follows the screen's shape.
  static void PutInCorner(Box& box, float top);
  // For panels at the right of this width: one takes another's place there, so on phones all are equally wide.
  static float PanelGrowth(float width);

  void OnCreate() override { Current = this; }
  void OnLateFrame() override;

 private:
  Box& BuildBar(std::string name, Bar bar);
  void RestRail();
  void FoldRail();
  void ShowTools(Bar bar, bool anew);
  Node* ShowTool(Node& panel, const KeptTool& tool, const Node* next);
  void ShowBars();
  bool shown_ = true;
  bool unfolded_ = false;  // by its button, until the next press into the space
  Ref<Box> top_, rail_;
  RoomTools::List folded_;
  int version_ = 0;  // of the tools that have buttons
  double nextLook_ = 0;
  bool railRests_ = false;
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
