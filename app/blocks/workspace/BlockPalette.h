#pragma once
#include "app/blocks/language/BlockDefinition.h"
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

// The panel at the left from which blocks are dragged onto the page, by category. Only what is open is built.
class BlockPalette final : public Component {
 public:
  static BlockPalette& Build(Node& editor);

  // A button above the blocks of a category: `BlockPalette::AddButton("Variables", "flow.createVariable", &Ask)`.
  static void AddButton(std::string category, std::string labelKey, Action<> press);
  void Toggle(const BlockCategoryDefinition& category);
  void Refresh();  // what it lists has changed
  ScrollView& list() const { return *list_; }

  void OnLateFrame() override;

 private:
  struct Section {
    Own<BlockCategoryDefinition> category;
    Ref<Node> heading, body;
    bool open = false;
  };
  struct Button {
    std::string category, labelKey;
    Action<> press;
  };
  static inline PerRun<std::vector<Button>> buttons;
  void Fill();
  void AddHeading(Section& section);
  void AddBody(Section& section);
  float AddPill(Node& body, const Button& button, const Color& color, float top);
  void Search(const std::string& typed);
  bool Finds(const BlockDefinition& block) const;
  std::vector<const BlockDefinition*> BlocksOf(const BlockCategoryDefinition& category) const;
  void HearVariables() { Refresh(); }

  std::vector<Section> sections_;
  Ref<ScrollView> list_;
  Ref<TextField> search_;
  Ref<Node> nothing_;
  std::string typed_;
};

// Drags a new block out of the palette. A finger that moves up or down scrolls instead.
class PaletteHands final : public Component, public DragBeginHandler, public DragHandler, public DragEndHandler {
 public:
  Ref<ScrollView> list;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;

 private:
  bool scrolls_ = false;
};
