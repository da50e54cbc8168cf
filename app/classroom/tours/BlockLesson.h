#pragma once
#include <string_view>
#include <vector>

class BlockView;
class Box;

namespace Quelt::Tutorial {

// How far somebody is with their first script in the block editor, and what they need next there.
class BlockLesson {
 public:
  using Boxes = std::vector<Box*>;

  static void MakeEditable();  // a page that runs can't be changed

  // ---- the palette
  static Boxes PaletteWay(std::string_view block);  // the group to open, else the block itself
  static bool PaletteShows(std::string_view block);

  // ---- the page. While somebody drags a block, nothing counts as lying there.
  static BlockView* OnPage(std::string_view block);
  static bool Below(const BlockView* block, const BlockView* first);
  static Boxes Of(const BlockView* block);
  static Boxes Page();

  // ---- the piece of the island that a block acts on
  static bool Picked(BlockView* block, std::string_view piece);
  static Boxes PickWay(BlockView* block, std::string_view piece);  // the list to open, else the row to choose
  static Boxes OpenList();
};

}  // namespace Quelt::Tutorial
