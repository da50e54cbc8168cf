#pragma once
#include <unordered_map>

#include "app/blocks/language/BlockDefinition.h"
#include "app/blocks/language/PageDocument.h"
#include "app/blocks/workspace/canvas/BlockField.h"
#include "app/blocks/workspace/look/BlockWord.h"
#include "app/blocks/workspace/look/CobbleShapes.h"

class BlockStack;
class Variable;

// An input of a block: something typed or picked, or a block that stands there.
struct BlockSlot {
  const ParameterDefinition* parameter = nullptr;
  std::string value;  // as text, also numbers
  Own<BlockView> block;
  Own<BlockField> field;  // none where only blocks can stand
  Rect area;              // in its stack
  std::string Socket() const;
};

// A block of a page or of the palette, with what stands in it. It knows how large it is and where; a BlockStack shows
// it. What runs is the page's document, which is written from these.
class BlockView final : public Object {
 public:
  using Chain = std::vector<Own<BlockView>>;  // below one another
  struct Mouth {
    std::string socket;
    BlockWord::Shared label;  // on the bar above it: "else"
    Chain blocks;
    float height = 0;
  };
  enum class Says : uint8_t { Nothing, Number, Truth, Text };  // what it is in an input; nothing: it is a statement

  const Own<const BlockDefinition> definition;
  std::string Guid, VariableKey, comment;
  bool locked = false;
  std::vector<BlockSlot> inputs;  // in the order in which they are read
  std::vector<Mouth> mouths;

  explicit BlockView(const BlockDefinition& definition);         // with its defaults
  static Own<BlockView> New(const BlockDefinition& definition);  // with values that show at once what it does
  static Own<BlockView> OfVariable(const Variable& variable);

  // ---- documents. The head of a script comes with all that hangs below it. None if it has blocks that this program
  // doesn't know: it stays in the document as it is.
  static Chain Read(const UnifiedBlock& script);
  static UnifiedBlock Write(const Chain& script);
  UnifiedBlock Write() const;  // alone

  // ---- what it is
  Says says() const;
  bool TakesAbove() const { return definition->connection & Connection::Top; }
  bool TakesBelow() const { return definition->connection & Connection::Bottom; }
  bool Fits(const BlockSlot& input) const;  // it may stand there
  Color color() const { return definition->GetEffectiveColor(); }
  bool CanFold() const { return !inputs.empty() || !mouths.empty(); }
  bool folded() const { return folded_; }
  void SetFolded(bool folded);
  std::string Summary() const;  // in one line
  BlockSlot* Input(std::string_view socket);
  template <class F>
  void Each(F visit);  // itself and all in it
  template <class F>
  void EachSeen(F visit);  // the same, but nothing that a folded one hides

  // ---- where it is
  Ref<BlockView> owner;  // in whose mouth or input it stands
  Ref<BlockStack> stack;
  Vector2 corner, size;  // its upper left one in the stack, upwards from the stack's own; without the tab
  Rect area() const { return {corner.x, corner.y - size.y, size.x, size.y}; }
  BlockOutline outline() const;

  void ShowVariable();         // anew: one of that name was made or deleted
  void Touch();                // its size may have changed
  void Measure(float wrap);    // what was touched
  void Place(Vector2 corner);  // itself and all in it, once they are measured

  // ---- its head, as laid out
  struct Item {
    enum Kind : uint8_t { Word, Input, Fold, Beside } kind = Word;
    BlockWord::Shared word;
    size_t input = 0;
    Vector2 at, size;  // from the block's corner, downwards
  };
  const std::vector<Item>& items() const { return items_; }
  Rect AreaOf(const Item& item) const {
    return {corner.x + item.at.x, corner.y - item.at.y - item.size.y, item.size.x, item.size.y};
  }
  float LabelTop(size_t mouth) const;  // of the bar above a mouth, from the block's corner

  static std::string NewGuid();

 private:
  static Own<BlockView> ReadOne(const UnifiedBlock& from);
  static bool Knows(const UnifiedBlock& block, int depth = 0);
  void Read(const BlockArguments& arguments);
  void Build();  // its items, from what it says in the user's language
  float Flow(float wrap);
  void HearVariable(Variable&);

  void Fold();  // into one line

  std::vector<Item> items_, unfolded_;
  BlockArguments others_;  // values of sockets that it doesn't show
  float head_ = 0;         // height, without a dome
  bool measured_ = false, folded_ = false;
};

template <class F>
void BlockView::Each(F visit) {
  visit(*this);
  for (BlockSlot& input : inputs) {
    if (input.block) input.block->Each(visit);
  }
  for (Mouth& mouth : mouths) {
    for (size_t i = 0; i < mouth.blocks.size(); ++i) mouth.blocks[i]->Each(visit);
  }
}

template <class F>
void BlockView::EachSeen(F visit) {
  visit(*this);
  if (folded_) return;
  for (BlockSlot& input : inputs) {
    if (input.block) input.block->EachSeen(visit);
  }
  for (Mouth& mouth : mouths) {
    for (size_t i = 0; i < mouth.blocks.size(); ++i) mouth.blocks[i]->EachSeen(visit);
  }
}
