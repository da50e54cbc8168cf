/*
 * Gives fields their drawing tools, their default texts and the way in which a chosen value
 * reaches the page. Choose hands it to the Workspace, and For decides which kind of field a slot
 * gets by asking the registered kinds.
 */
#include "app/blocks/workspace/canvas/BlockField.h"

#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/canvas/Workspace.h"

void BlockPen::Pill(const Rect& area, const Color& color) const {
  brush.Shape(area, {.radius = area.height / 2}, color);
}

void BlockPen::Edge(const Rect& area, const Color& color, float thickness) const {
  brush.Shape(area, {ShapeOf::Outline, area.height / 2, thickness}, color);
}

void BlockPen::Word(const BlockWord::Shared& word, Vector2 leftMiddle, const Color& color) const {
  // y grows upwards and the word is painted from its lower left corner, so half its height is
  // taken off.
  if (word) word->Paint(brush, {leftMiddle.x, leftMiddle.y - word->size().y / 2}, color);
}

void BlockPen::Icon(std::string_view name, Vector2 middle, float size, const Color& color) const {
  BlockWord::PaintIcon(brush, name, middle, size, color);
}

namespace {
PerRun<std::map<std::string, std::string>> chosen;  // by list
}

const std::string& BlockField::value() const { return input_.value; }
std::string BlockField::Shown() const { return value(); }
std::string BlockField::Fitting() const { return value(); }
std::string BlockField::Below(const BlockDefinition&) const { return value(); }

const std::string& BlockField::Lately() const { return (*chosen)[input_.parameter->dynamicProviderKey]; }

void BlockField::Choose(const std::string& value) {
  // Remembered by list, so Lately gives it to fields of other blocks with the same list, even
  // where SetValue isn't reached.
  if (const std::string& list = input_.parameter->dynamicProviderKey; !list.empty()) (*chosen)[list] = value;
  if (Workspace::Instance && block_.stack) Workspace::Instance->SetValue(block_, input_, value);
}

Box& BlockField::Cover() const { return block_.stack->Cover(input_.area); }

Own<BlockField> BlockFields::For(BlockView& block, BlockSlot& input) {
  // From the end, so that a special kind added later wins over a general one.
  for (size_t i = kinds->size(); i-- > 0;) {
    const Kind& kind = (*kinds)[i];
    if (kind.suits(*block.definition, *input.parameter)) return kind.make(block, input);
  }
  return nullptr;
}
