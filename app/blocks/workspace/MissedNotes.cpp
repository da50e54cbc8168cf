/*
 * Puts a note to the right of each script whose first block is among the given heads, and removes
 * it from the others. The notes are found again by their node's name under the stack, so nothing
 * has to be remembered between calls, and calling this repeatedly adds no second note.
 */
#include "app/blocks/workspace/MissedNotes.h"

#include <algorithm>

#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltLoc.h"

using T = CobbleTheme;

namespace {

constexpr const char* Name = "Missed";

class MissedNote final : public Graphic {
 public:
  void Write() {
    words_ = BlockWord::Of(Quelt::UI::QueltLoc::Get("flow.missed"), BlockWord::Comment, T::CommentWidth);
    // The padding counts twice, once for each side, while Paint shifts the words by it once.
    box().SetAnchors({0, 1}).SetPivot({0, 1}).SetSize(words_->size() + Vector2{2, 2} * T::CommentPad);
    pointerTarget = false;
  }
  float height() const { return box().height(); }

 protected:
  void Paint(Brush& brush) override {
    const Rect area = box().rect();
    brush.Shape(area, {.radius = T::CornerRadius}, T::CommentBg());
    brush.Shape(area, {ShapeOf::Outline, T::CornerRadius, 1.25f}, T::P().warning);
    words_->Paint(brush, {area.x + T::CommentPad, area.y + T::CommentPad}, T::CommentText());
  }

 private:
  BlockWord::Shared words_;
};

}  // namespace

void MissedNotes::Show(const Workspace& page, const std::vector<std::string>& heads) {
  for (const Ref<BlockStack>& stack : page.stacks()) {
    if (!stack || stack->blocks.empty()) continue;
    const bool missed = std::ranges::find(heads, stack->blocks.front()->Guid) != heads.end();
    Node* note = stack->node().Child(Name);
    if (!missed) {
      if (note) Destroy(*note);
      continue;
    }
    if (!note) {
      note = &stack->node().AddChild(Name);
      note->Add<MissedNote>().Write();
    }
    // A stack gets wider or narrower as its blocks change, so the place is worked out in each call
    // but set only when it differs.
    const float beside = stack->Width() + T::CommentGap;
    if (Box& box = note->Need<Box>(); box.anchoredPosition().x != beside) box.SetAnchoredPosition({beside, 0});
  }
}
