/*
 * Lets a person type into a block's input or its comment through one temporary text field laid
 * over it. Begin and Comment both go through Open, which ends the typing before it and builds the
 * field. Each change is written straight into the block, so the script's layout follows the
 * typing. Finish puts the old value back and then hands the new one to the Workspace as an edit.
 * End, a disabled component, the end of input and Tab to another field all lead there.
 */
#include "app/blocks/workspace/canvas/FieldTyping.h"

#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/input/Clipboard.h"

using T = CobbleTheme;

namespace {
constexpr int LongestComment = 2000;
Only<FieldTyping> current;
}  // namespace

bool FieldTyping::IsOn(const BlockField& field) { return current && !current->finished_ && current->field_ == &field; }
bool FieldTyping::Active() { return current && !current->finished_; }

void FieldTyping::End() {
  if (current) current->Finish();
}

bool FieldTyping::IsOnComment(const BlockView& block) {
  return current && !current->finished_ && !current->field_ && current->block_ == &block;
}

std::string& FieldTyping::value() const { return field_ ? field_->input().value : block_->comment; }

// The node stays hidden until text, layout and place are set. The listeners come after the first
// text, so filling it in isn't taken for typing, and prepare runs before it, so content type and
// limit are set by then.
FieldTyping& FieldTyping::Open(BlockView& block, BlockField* field, const Color& color,
                               const Action<TextField&>& prepare) {
  End();
  Node& node = block.stack->node().AddHiddenChild("Typing");
  node.Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1});
  Label& label = node.AddChild("Text").Add<Label>();
  label.SetTags(false).SetColor(color);
  TextField& text = node.Add<TextField>([&](TextField& made) {
    made.SetParts(node.Get<Box>(), &label);
    made.caretColor = color;
    made.selectionColor = T::Accent().WithAlpha(0.35f);
    made.tinted = false;
  });
  FieldTyping& typing = node.Add<FieldTyping>([&](FieldTyping& made) {
    made.text_ = text;
    made.field_ = Ref<BlockField>(field);
    made.block_ = block;
    // Needs field_ set first, since value() chooses between input and comment by it.
    made.before_ = made.value();
  });
  current = &typing;
  prepare(text);
  text.SetQuietly(typing.before_);
  block.stack->Arrange();
  typing.Follow();
  node.SetActive(true);
  text.changed.Listen(&typing, &FieldTyping::HearChange);
  text.ended.Listen(&typing, &FieldTyping::HearEnd);
  text.deselected.Listen(&typing, &FieldTyping::HearEnd);
  text.StartTyping();
  return typing;
}

void FieldTyping::Begin(BlockField& field) {
  if (IsOn(field) || !Workspace::MayEdit()) return;
  FieldTyping& typing = Open(field.block(), &field, T::TextOnField(), {[&](TextField& text) {
                               Label& label = *text.label();
                               label.box().Fill(4, 0, 4, 0);
                               label.SetSize(T::FontField).SetBold(true).SetWrap(false);
                               label.SetAlign(AlignX::Center, AlignY::Middle);
                               auto* typed = dynamic_cast<TypedField*>(&field);
                               if (!typed || typed->TakesWords()) return;
                               if (field.input().parameter->type == ParameterType::Int)
                                 return text.SetContent(TextField::Content::Integer);
                               text.SetContent(TextField::Content::Decimal);
                               Quelt::UI::QueltNumbers::AcceptBothSeparators(&text);
                             }});
  typing.text_->SelectAll();
}

void FieldTyping::Comment(BlockView& block) {
  if (IsOnComment(block) || !Workspace::MayEdit()) return;
  FieldTyping& typing = Open(block, nullptr, T::CommentText(), {[](TextField& text) {
                               text.label()->box().Fill();
                               text.label()->SetSize(T::FontBlock).SetAlign(AlignX::Left, AlignY::Top);
                               text.SetLines(TextField::Lines::EnterBreaks);
                               text.limit = LongestComment;
                             }});
  typing.text_->SetCaret(SIZE_MAX);
}

void FieldTyping::Follow() {
  if (!block_ || !block_->stack) return;
  Rect area = field_ ? field_->input().area : block_->stack->CommentArea(*block_);
  node().Get<Box>()->SetAnchoredPosition({area.x, area.top()}).SetSize(area.size());
}

void FieldTyping::HearChange(const std::string& text) {
  if (finished_ || !block_ || !block_->stack) return;
  value() = text;
  if (field_) block_->Touch();
  block_->stack->Arrange();
  Follow();
}

void FieldTyping::OnLateFrame() {
  if (field_ && Keyboard::WentDown(Key::Tab)) return Next(Keyboard::Shift());
  // HearEnd only raises a flag, so the node is destroyed here and not from within the text field's
  // own event.
  if (ended_) return Finish();
  Follow();
}

void FieldTyping::OnDisable() { Finish(); }

void FieldTyping::Finish() {
  // OnDisable leads here too; the flag lets only the first call do the work.
  if (std::exchange(finished_, true)) return;
  if (block_ && block_->stack) {
    // Typing wrote into the block itself. With 5 before and 12 typed, the block gets 5 back and
    // typed holds 12. The change then goes out as an edit; PageBlocks::Apply refuses a Value edit
    // if the input already holds that value.
    std::string typed = std::exchange(value(), before_);
    const auto* number = dynamic_cast<const TypedField*>(field_.Get());
    if (number && !number->TakesWords() && Text::IsBlank(typed)) typed = "0";  // one sees what runs
    const bool changes = typed != before_ && Workspace::Instance;
    if (field_) block_->Touch();
    block_->stack->Arrange();  // as it was: somebody may have begun to run the page meanwhile
    // The page may have become closed to edits during typing. The text then goes to the clipboard,
    // and the notice shows only if that worked.
    if (changes && !Workspace::MayEdit()) {
      if (Clipboard::Write(typed)) Quelt::UI::QueltToasts::ShowKey("flow.typedKept", Quelt::UI::ToastKind::Warning, 6);
    } else if (changes && field_) {
      Workspace::Instance->SetValue(*block_, field_->input(), typed);
    } else if (changes) {
      Workspace::Instance->Do({{.kind = BlockEdit::Comment, .first = block_->Guid, .value = Text::Trim(typed)}});
    }
  }
  Destroy(node());
}

// To the next field of the script in which one types.
void FieldTyping::Next(bool backwards) {
  // Collects the typed fields in the order EachSeen visits them; an input filled by a block or on
  // a folded block is left out.
  std::vector<Ref<BlockField>> all;
  if (!block_ || !block_->stack) return;
  for (const Own<BlockView>& head : block_->stack->blocks) {
    head->EachSeen([&](BlockView& block) {
      for (BlockSlot& input : block.inputs) {
        if (!input.block && input.field && input.field->IsTyped() && !block.folded()) all.emplace_back(input.field);
      }
    });
  }
  auto here = std::ranges::find(all, field_);
  if (here == all.end() || all.size() < 2) return;
  // Going back adds the size minus one, as an unsigned place can't drop below zero: with three
  // fields, back from 0 gives 2, and forward from 2 gives 3, which wraps to 0.
  size_t place = static_cast<size_t>(here - all.begin()) + (backwards ? all.size() - 1 : 1);
  Ref<BlockField> next = all[place % all.size()];
  // Finish may change the page, so next is a Ref and is checked again before it is pressed.
  Finish();
  if (next) next->Press();
}
