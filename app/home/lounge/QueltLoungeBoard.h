#pragma once
#include "app/home/lounge/ChalkController.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// The board that teaches the controllers. What somebody presses lights up in the list and on the drawing.
class QueltLoungeBoard final : public Component {
 public:
  static constexpr Color Chalk{0.93f, 0.93f, 0.88f, 0.95f}, ChalkDim{0.8f, 0.82f, 0.78f, 0.75f};
  Vector2 size{3.2f, 1.6f};  // metres

  struct Row {
    std::string key;
    bool (*active)();  // this is being done
    Ref<Label> label;
    Ref<Image> bullet, glow;
    float level = 0;
  };
  const std::vector<Row>& rows() const { return rows_; }

  void OnStart() override;
  void OnFrame() override;

 private:
  void Relabel();
  Node& Drawing(Node& board, std::string name, const ChalkController& controller, float x);
  void AddRow(Node& board, Node& drawing, Vector2 part, Vector2 at, std::string key, bool (*active)());
  std::vector<Row> rows_;
  std::vector<std::pair<std::string, Ref<Label>>> texts_;  // by key
};
