#pragma once
#include <functional>

#include "app/interface/widgets/QueltContextMenu.h"
#include "base/PerRun.h"

class BlockView;

// What can be done with a block, or with the page when there is none under the pointer. Others add to it:
//   BlockMenu::Add([](BlockView* block, BlockMenu::Items& items) { ... });
class BlockMenu {
 public:
  using Items = std::vector<Quelt::UI::QueltContextMenu::Item>;
  using Maker = std::function<void(BlockView* block, Items& items)>;
  static void Add(Maker maker) { makers->push_back(std::move(maker)); }
  static void Open(BlockView* block, Vector2 pixel);
  static Vector2 OpenedAt() { return *at; }
  static void OpenForComment(BlockView& block, Vector2 pixel);
  static void AddBasics();

 private:
  static inline PerRun<std::vector<Maker>> makers;
  static inline PerRun<Vector2> at;
};
