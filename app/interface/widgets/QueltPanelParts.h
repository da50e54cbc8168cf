#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

// What panels share, and what gives older panels the look of the kit in place: their objects, their handlers and
// their places stay. Sizes are design points of a screen 1920 wide; `s` turns them into units of a canvas.
class QueltPanelParts {
 public:
  static float PointPixels();
  static float DrawnWidth();  // of the largest 16:9 area on the screen
  static float DrawnHeight();
  static float Scale(const Component* on);
  static Padding Pad(float left, float right, float top, float bottom, float s);

  static void Sheet(Box& panel, float width, float s, bool right);  // along an edge of the screen
  static void Spacer(Node& parent);
  struct HeadRow {
    Box& row;
    Label& title;
  };
  static HeadRow Head(Node& card, std::string_view titleKey, float s);
  static Node* Deep(Node* root, std::string_view name) { return root ? root->Find(name) : nullptr; }
  static std::string Sentence(std::string_view text);  // no longer all in capitals
  static void Says(Node* node, std::string_view tooltipKey);
  // An object holds one layout group: another kind goes.
  template <class T>
  static T& OnlyLayout(Node& node) {
    if (T* right = node.Get<T>()) return *right;
    if (auto* other = node.Get<LayoutGroup>()) DestroyNow(*other);
    return node.Add<T>();
  }

  static void Hide(Node& node);  // the looks of its children, but for ours
  static Label& Glyph(Node& node, char32_t glyph, float size);
  static Node* Tick(Toggle& toggle, Image* track);
  static void Corner(Node* node, Node& head, char32_t glyph, std::string_view tooltipKey, float s,
                     ButtonVariant variant = ButtonVariant::Ghost);
  static void Switchify(Toggle* toggle, std::string_view labelKey, float s, bool trackFirst = false);
  static void Listed(Node& row, char32_t glyph, std::string_view labelKey, float s);
};

class QueltOnTop {
 public:
  static constexpr int Order = 500;
  // Makes an interface in the world seen through what stands before it.
  static void Apply(Node* root);
};

// Shares the height of a list among the lists within it, so that the outer one need not scroll where it can.
class QueltNestedFit final : public Component {
 public:
  static constexpr float Least = 140;
  static void Register(ScrollView* outer, Box* inner);
  void OnLateFrame() override;

 private:
  struct Inner {
    Ref<Box> scroll;
    Ref<LayoutSize> block;  // gives it its height within the outer content
    float wanted = 0, applied = -1;
  };
  LayoutSize* FindBlock(const Inner& inner) const;
  float LeastOf(const Inner& inner) const;  // how small it may get
  Ref<ScrollView> outer_;
  std::vector<Inner> inners_;
};

// Rows of a list that are used again.
class QueltPool final : public Component {
 public:
  static Node* Take(Node* content, const Node* row);
  template <class T>
  static T* Take(Node* content, const T* row) {
    Node* taken = row ? Take(content, &row->node()) : nullptr;
    return taken ? taken->Get<T>() : nullptr;
  }
  static void ReleaseAll(Node* content);
  static bool Holding(const Node* row);
  size_t Spare() const { return spare_.size(); }

 private:
  std::vector<Ref<Node>> spare_;
  Ref<Node> source_;
};

}  // namespace Quelt::UI
