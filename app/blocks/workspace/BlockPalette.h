#pragma once
#include <set>

#include "app/blocks/language/BlockDefinition.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "base/Only.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

class Variable;
class VariableTable;

// The panel at the left from which blocks are dragged onto the page, by category. Only what is open is built.
class BlockPalette final : public Component {
 public:
  static inline Only<BlockPalette> Instance;
  static BlockPalette& Build(Node& editor);

  // A button above the blocks of a category: `BlockPalette::AddButton("Variables", "flow.createVariable", &Ask)`.
  static void AddButton(std::string category, std::string labelKey, Action<> press);
  // The one above all blocks: a shorter way than theirs.
  struct Lead {
    std::string labelKey, icon, tipKey;
    Action<> press;
  };
  static inline PerRun<Lead> lead;
  // Adds entries to the menu of a block that is still in the palette.
  static void AddToMenu(BlockMenu::Maker maker) { makers->push_back(std::move(maker)); }
  static void OpenMenu(BlockView& block, Vector2 pixel);
  float Width() const;  // with a category open, there is room for the names of the others
  Event<> widthChanged;
  void Fit(float editor);  // how wide that is: where there is room, the signs of categories have names
  void Toggle(const BlockCategoryDefinition& category);
  void Open(const BlockCategoryDefinition& category);  // and closes the others
  void Refresh();                                      // what it lists has changed
  void Reveal(const Variable& variable);               // a new one, which may lie far down
  ScrollView& list() const { return *list_; }

  void OnLateFrame() override;

 private:
  struct Section {
    Own<BlockCategoryDefinition> category;
    Ref<Node> heading, body;
    bool open = false;
    std::set<std::string> parts;  // subcategories that are open
    int far = 0;                  // from what was typed: the nearest comes first
  };
  struct Button {
    std::string category, labelKey;
    Action<> press;
  };
  static inline PerRun<std::vector<Button>> buttons;
  static inline PerRun<std::vector<BlockMenu::Maker>> makers;
  void Fill();
  void AddRail();
  void ShowRail();
  void AddHeading(Section& section);
  void AddBody(Section& section);
  float AddTitle(Node& body, std::string_view words, float top);
  float AddPart(Section& section, const BlockSubcategoryDefinition& part, float top);
  void TogglePart(const BlockCategoryDefinition& category, const std::string& name);
  float AddPill(Node& body, const Button& button, const Color& color, float top);
  void Search(const std::string& typed);
  std::optional<int> Farness(const BlockDefinition& block) const;
  std::vector<const BlockDefinition*> BlocksOf(const BlockCategoryDefinition& category) const;
  std::vector<const Variable*> Variables(const VariableTable& table) const;
  std::vector<const Button*> ButtonsOf(const BlockCategoryDefinition& category) const;

  std::vector<Section> sections_;
  std::map<std::string, std::set<std::string>> open_;  // categories, with their parts
  // Once a category is open, the signs and names of all stand here, and the list has the open ones alone. With none
  // open, it has the names of all.
  Ref<Node> rail_;
  float railWidth_ = -1, width_ = 0;
  std::vector<Ref<Image>> jumps_;  // on it, one for each section
  Ref<ScrollView> list_;
  Ref<TextField> search_;
  Ref<Node> nothing_;
  std::string typed_, wanted_;  // wanted: the variable to be seen
  Ref<Box> found_;
};

// Drags a new block out of the palette. A finger that moves up or down scrolls instead. A right click, or a tap, opens
// the block's menu if it has one.
class PaletteHands final : public Component,
                           public DragBeginHandler,
                           public DragHandler,
                           public DragEndHandler,
                           public DragCancelHandler,
                           public ClickHandler {
 public:
  Ref<ScrollView> list;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  bool scrolls_ = false;
};
