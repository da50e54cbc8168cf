/*
 * Shows a passage to a learner, lets them mark words with the pen, and in reveal shows what was
 * marked beside a colour key. BuildPlayer picks the language, cuts the passage into tokens and
 * restores the marks before Build lays out the card. The view and the pen hold the same flags: a
 * mark set there is what Repaint draws and what Answer writes. Changed carries the marks into the
 * state, repaints and then tells the context, and Clear goes the same way.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/highlight/HighlightPen.h"
#include "app/activity/questions/highlight/HighlightText.h"
#include "app/interface/kit/QueltPaper.h"

// The text, the pen, and what was marked.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

class HighlightView final : public Component {
 public:
  Own<QuizPlayContext> context;
  std::string language;
  HighlightText::Tokens tokens;
  // Shared with the pen, so Clear refills this vector in place. A new one put here would leave the
  // pen with the old marks.
  std::shared_ptr<HighlightText::Flags> on;

  void Build(Node& parent);

 private:
  bool Any() const { return std::ranges::find(*on, true) != on->end(); }
  Json Answer() const { return {{"lang", language}, {"on", HighlightText::Write(*on)}}; }
  void BuildPen(Node& parent);
  std::string Missed() const { return UI::QueltTheme::ToHex(UI::QueltPaper::At(node(), ColorRole::Success)); }
  void BuildKey(Node& parent);
  void Repaint();
  void Hover(int word) {
    // The new word is stored before the comparison, so Repaint sees it. Moving within word 3 gives
    // 3 and 3, and nothing is drawn again.
    if (std::exchange(hover_, word) != word) Repaint();
  }
  void Changed() {
    (*context->state)["on"] = HighlightText::Write(*on);
    Repaint();
    context->Changed();
  }
  void Clear() {
    on->assign(on->size(), false);
    Changed();
  }

  Ref<Label> text_;
  Ref<QueltButton> confirm_;
  int hover_ = -1;
};

void HighlightView::Build(Node& parent) {
  if (!context->reveal) {
    CreatorUI::Words(parent, QueltLoc::GetIn(context->language, "quiz.highlight.how"), TextRole::BodySmall,
                     ColorRole::TextSecondary)
        .SetWrap(true);
  }
  Box& card = CreatorUI::Card(parent, "Passage", ColorRole::SurfaceSunken, 12, 20, 0);
  text_ = CreatorUI::Words(card, "");
  QuizLook::Words(*text_, 19);
  text_->SetLineSpacing(34).SetTags(true);
  text_->pointerTarget = !context->reveal;
  if (!context->reveal) BuildPen(parent);
  // Comes after BuildPen, because Repaint also sets whether confirm_ is ready, and that button is
  // made there.
  Repaint();
  if (context->reveal) BuildKey(parent);
}

void HighlightView::BuildPen(Node& parent) {
  text_->node().Add<HighlightPen>([&](HighlightPen& pen) {
    pen.tinted = false;
    pen.text = text_;
    pen.on = on;
    pen.restsUntil = context->opens;
    pen.Hover = {this, &HighlightView::Hover};
    pen.Changed = {this, &HighlightView::Changed};
  });
  QuestionTypes::FooterAction(*context, parent, "quiz.highlight.clear", "ink_eraser", {this, &HighlightView::Clear});
  // Both callbacks check that the view is still there. Without it the answer is an empty Json and
  // the button isn't ready.
  confirm_ = QuestionTypes::Confirm(
      parent, *context, [self = Ref<HighlightView>(*this)] { return self ? self->Answer() : Json(); },
      [self = Ref<HighlightView>(*this)] { return self && self->Any(); });
}

void HighlightView::BuildKey(Node& parent) {
  Box& row = CreatorUI::Row(parent, "Key", 14, 22);
  auto add = [&](Color colour, std::string_view key) -> ::Label& {
    CreatorUI::Dot(row, colour, 10);
    return CreatorUI::Words(row, QueltLoc::GetIn(context->language, key), TextRole::Caption, ColorRole::TextSecondary);
  };
  add(UI::QueltPaper::At(parent, ColorRole::Success), "quiz.highlight.key.right");
  add(UI::QueltPaper::At(parent, ColorRole::Danger), "quiz.highlight.key.extra");
  if (!context->showRight) return;
  ::Label& missed = add({0, 0, 0, 0}, "quiz.highlight.key.missed");
  // The dot of this entry is transparent. The word itself is the sample, underlined and in the
  // colour that Repaint hands to Rich for missed words.
  missed.SetTags(true).SetText("<u color=#34D399><color=" + Missed() + ">" + missed.text() + "</color></u>");
}

void HighlightView::Repaint() {
  text_->SetText(HighlightText::Rich(
      tokens, *on, {.reveal = context->reveal, .showRight = context->showRight, .hover = hover_, .missed = Missed()}));
  const int runs = HighlightText::Runs(*on);
  context->Hint(context->reveal
                    ? std::string()
                    : QueltLoc::GetIn(context->language, QueltLoc::PluralKey("quiz.highlight.count", runs), {runs}));
  QuestionTypes::Ready(confirm_.Get(), Any());
}

}  // namespace

void HighlightText::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  Box& column = CreatorUI::Column(parent, "Highlight", QuizLook::Gap);
  column.node()
      .Add<HighlightView>([&](HighlightView& made) {
        made.context = Own(&context);
        // Marks are positions in the tokens of one language. In reveal the passage must therefore
        // be the one the learner saw, even if the context now has another language.
        made.language = context.reveal ? TextOf(context.given, "lang", context.language) : context.language;
        made.tokens = Parse(Passage(context.item, made.language));
        // Read needs the number of tokens, so the passage is cut first. The marks come from the
        // given answer in reveal and from the saved state while playing.
        const Json& kept = PartOf(context.reveal ? context.given : *context.state, "on");
        made.on = std::make_shared<Flags>(Read(kept, made.tokens.size()));
      })
      .Build(column);
}

}  // namespace Quelt::Creator
