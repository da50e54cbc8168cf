#pragma once
#include "engine/animation/Tween.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Shimmering cards in the place of what a list still waits for.
class QueltSkeleton final : public Component {
 public:
  enum class Shape : int32_t { Card, Row, Rail };
  static constexpr std::string_view Marker = "~Skeleton";
  struct Placeholder : Component {};  // marks the cards, so that measuring passes them over

  static void Show(Node* content, int count, Shape shape);
  static void Hide(Node* content);
  static bool Showing(const Node* content);

  void OnLateFrame() override;
  void OnDisable() override { Clear(); }

 private:
  void Build(int count, Shape shape);
  Vector2 Measure(Shape shape) const;
  void AddCard(int index, Vector2 size, Shape shape, bool grid);
  void AddBlock(Node& card, int index, int order, float radius, const Box::Shape& place);
  void Clear();
  void Paint();

  struct Block {
    Ref<Image> image;
    float phase;
  };
  Live<std::vector<Block>> blocks_;
  Live<std::vector<Ref<Node>>> items_;
  Live<float> shown_;
};

// Turns its node as long as it is seen: something is under way.
class QueltSpinner final : public Component {
 public:
  float duration = 1.1f;  // seconds for a turn
  void OnEnable() override;
  void OnDisable() override;

 private:
  Live<Ref<Tween>> spin_;
};

// Shows its image once it has a picture, and something else until then.
class QueltShowWhenSprited final : public Component {
 public:
  Ref<Node> placeholder;
  void OnEnable() override { OnLateFrame(); }
  void OnLateFrame() override;
};

}  // namespace Quelt::UI
