#include "app/blocks/workspace/canvas/FieldTyping.h"

#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Only.h"

using T = CobbleTheme;

namespace {
Only<FieldTyping> current;
}

bool FieldTyping::IsOn(const BlockField& field) { return current && !current->finished_ && current->field_ == &field; }
bool FieldTyping::Active() { return current && !current->finished_; }

void FieldTyping::End() {
  if (current) current->Finish();
}

void FieldTyping::Begin(BlockField& field) {
  if (IsOn(field) || !Workspace::MayEdit()) return;
  End();
  BlockView& block = field.block();
  Node& node = block.stack->node().AddHiddenChild("Typing");
  node.Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1});
  Label& label = node.AddChild("Text").Add<Label>();
  label.box().Fill(4, 0, 4, 0);
  label.SetSize(T::FontField).SetBold(true).SetTags(false).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  label.SetColor(T::TextOnField());
  TextField& text = node.Add<TextField>([&](TextField& made) {
    made.SetParts(node.Get<Box>(), &label);
    made.caretColor = T::TextOnField();
    made.selectionColor = T::Accent().WithAlpha(0.35f);
    made.tinted = false;
  });
  auto* typed = dynamic_cast<TypedField*>(&field);
  if (typed && !typed->TakesWords()) {
    text.SetContent(TextField::Content::Decimal);
    Quelt::UI::QueltNumbers::AcceptBothSeparators(&text);
  }
  text.SetQuietly(field.value());
  FieldTyping& typing = node.Add<FieldTyping>([&](FieldTyping& made) {
    made.text_ = text;
    made.field_ = field;
    made.block_ = block;
    made.before_ = field.value();
  });
  current = &typing;
  typing.Follow();
  node.SetActive(true);
  block.stack->Repaint();
  text.changed.Listen(&typing, &FieldTyping::HearChange);
  text.ended.Listen(&typing, &FieldTyping::HearEnd);
  text.deselected.Listen(&typing, &FieldTyping::HearEnd);
  text.StartTyping();
  text.SelectAll();
}

void FieldTyping::Follow() {
  if (!field_) return;
  Rect area = field_->input().area;
  node().Get<Box>()->SetAnchoredPosition({area.x, area.top()}).SetSize(area.size());
}

void FieldTyping::HearChange(const std::string& text) {
  if (finished_ || !field_ || !block_ || !block_->stack) return;
  field_->input().value = text;
  block_->Touch();
  block_->stack->Arrange();
  Follow();
}

void FieldTyping::OnLateFrame() {
  if (Keyboard::WentDown(Key::Tab)) return Next(Keyboard::Shift());
  if (ended_) return Finish();
  Follow();
}

void FieldTyping::OnDisable() { Finish(); }

void FieldTyping::Finish() {
  if (std::exchange(finished_, true)) return;
  if (field_ && block_ && block_->stack) {
    std::string typed = std::exchange(field_->input().value, before_);
    if (typed != before_ && Workspace::Instance)
      Workspace::Instance->SetValue(*block_, field_->input(), typed);
    else
      block_->stack->Repaint();
  }
  Destroy(node());
}

// To the next field of the script in which one types.
void FieldTyping::Next(bool backwards) {
  std::vector<Ref<BlockField>> all;
  if (!block_ || !block_->stack) return;
  for (const Own<BlockView>& head : block_->stack->blocks) {
    head->Each([&](BlockView& block) {
      for (BlockSlot& input : block.inputs) {
        if (!input.block && input.field && input.field->IsTyped() && !block.folded()) all.emplace_back(input.field);
      }
    });
  }
  auto here = std::ranges::find(all, field_);
  if (here == all.end() || all.size() < 2) return;
  size_t place = static_cast<size_t>(here - all.begin()) + (backwards ? all.size() - 1 : 1);
  Ref<BlockField> next = all[place % all.size()];
  Finish();
  if (next) next->Press();
}
