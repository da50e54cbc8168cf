/*
 * Builds and animates the card under a question that has reactions. Build adds a gauge for each
 * score that the answers can change, and a place for the reply if one of them has any: a single
 * line when the character can say it beside the card, a box otherwise. Replies arrive through
 * QuizReactions::Replied, or from the last one kept if the card is built after it was said. From
 * then on OnFrame does the work: it types the words, fades the flash, hides words that a speech
 * bubble already shows, and moves each gauge toward the value that QueltGauges reports.
 */
#include "app/activity/reactions/ReactionCard.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizQuestionView.h"
#include "app/activity/reactions/QuizReactions.h"
#include "app/activity/results/QueltGauges.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/RoomBeside.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/widgets/QueltEffects.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// On a range of 100 that is 140 a second, so a full sweep takes about 0.7 seconds.
constexpr float Crossing = 1.4f;  // of its whole range in a second
// A reply of 120 letters is typed in 2 seconds, and a flash is gone after 1 / 1.6 = 0.625. Pending
// changes from Floats on rise from the gauge; below Nothing they count as none.
constexpr float ShownPerSecond = 60, FlashPerSecond = 1.6f, Floats = 0.5f, Nothing = 0.0001f;
constexpr Color Replies{0.66f, 0.91f, 0.96f, 1}, Listens{0.29f, 0.39f, 0.43f, 1};

std::string Quoted(const std::string& words) { return QueltLoc::Get("quiz.reaction.said", {words}); }

// Zero would get the minus sign, so Turn only asks for amounts beyond its thresholds.
std::string Signed(float change) {
  return (change > 0 ? "+" : "\u2212") + UI::QueltNumbers::Say(std::abs(change), "0.##");
}

}  // namespace

void ReactionCard::Build(QuizAttempt& attempt, Node& body) {
  const QuizItem* item = attempt.Item();
  if (!item || !QuizReactions::Has(*item)) return;
  Box& column = CreatorUI::Column(body, "Reactions", 8);
  auto& card = column.node().Add<ReactionCard>();
  if (const std::vector<ScoreDef> scores = QuizReactions::Scores(*item); !scores.empty()) {
    Box& row = CreatorUI::Row(column, "Gauges", 10, -1);
    row.node().Get<RowLayout>()->SetExpand(true, false);
    for (const ScoreDef& score : scores) card.AddGauge(row.node(), score);
  }
  const QuizWords words = QuizReactions::Words(*item);
  if (std::ranges::any_of(words, [](const QuizWord& word) { return !word.reply.IsEmpty(); })) {
    // Has to be set before SpeaksBeside, which reads it, and ShowLast needs the label that AddLine
    // or AddReply makes. Without any reply words_ stays empty, and HearReply then does nothing.
    card.says_ = QuizQuestionView::CharacterOf(*item);
    if (card.SpeaksBeside(body, attempt))
      card.AddLine(column.node());
    else
      card.AddReply(column.node(), *item);
    card.ShowLast(*item);
  }
  QuizReactions::Replied->Listen(&card, &ReactionCard::HearReply);
}

void ReactionCard::AddGauge(Node& row, const ScoreDef& score) {
  // This reference holds only until the next emplace_back, so nothing in here may add another
  // gauge.
  Gauge& gauge = gauges_.emplace_back();
  gauge.score = ScoreDef(score);
  Box& card = CreatorUI::Card(row, "Gauge_" + score.id, ColorRole::SurfaceSunken, 10, 10, 4);
  Factory::Size(card, 10, -1, 1);
  gauge.card = card.node();
  Box& head = CreatorUI::Row(card, "Head", 6, 18);
  // For other kinds of gauge the face stays empty, and Turn passes over it.
  if (score.gauge == ScoreDef::GaugeFaces) gauge.face = CreatorUI::Icon(head, "sentiment_neutral", 18);
  ::Label& name = CreatorUI::Words(head, score.Name(), TextRole::Caption, ColorRole::TextSecondary);
  // The name is what gives way in a narrow card: it shrinks down to 10 and ends in an ellipsis,
  // while the two numbers keep their widths.
  Factory::Size(name.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis), -1, 18, 1).SetMinWidth(10);
  const auto number = [&](TextRole role, float width) -> ::Label& {
    ::Label& label = CreatorUI::Words(head, "", role, ColorRole::TextPrimary);
    Factory::Size(label.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle), width, 18, 0);
    return label;
  };
  gauge.change = number(TextRole::Caption, 44);
  gauge.value = number(TextRole::BodyStrong, 46);
  gauge.bar = UI::ProgressBar::Add(card, "Track");
}

// Who stands beside the card says it there. What fits into a line needs only that then: once it has been said, it
// stands between the question and the answers.
bool ReactionCard::SpeaksBeside(const Node& body, const QuizAttempt& attempt) const {
  constexpr size_t OneLine = 80;  // letters
  if (!says_ || !says_->Body() || !says_->Shown() || !RoomBeside::Fits(*body.parent()->Get<Box>())) return false;
  // Decided once for the whole card, so every reply has to fit in the language of the attempt: a
  // single one of 81 letters brings the box for all of them.
  return std::ranges::none_of(QuizReactions::Words(*attempt.Item()), [&](const QuizWord& word) {
    return Text::Length(QuestionTypes::Say(word.reply, attempt.language)) > OneLine;
  });
}

void ReactionCard::AddLine(Node& column) {
  constexpr float Closer = -8;  // empty, it must not part the question from its answers
  // Only without gauges, when the line is the first thing in the column.
  if (column.children().empty()) column.Get<ColumnLayout>()->SetPadding({0, 0, Closer, Closer});
  words_ = CreatorUI::Words(column, " ", TextRole::Caption);
  words_->SetTags(false);
}

// For a card built after the reply was given, such as when the question is drawn again. A reply to
// another question is passed over by its id.
void ReactionCard::ShowLast(const QuizItem& item) {
  const QuizReactions::Reply& last = QuizReactions::LastReply();
  if (last.item != item.id || last.words.empty()) return;
  HearReply(last.words);
  // HearReply starts the typing and the flash, as for new words. These have been seen already, so
  // all letters show at once and both are ended.
  words_->SetVisibleCharacters(-1);
  typedFrom_ = -1;
  flash_ = 0;
  ShowOnce();
}

void ReactionCard::AddReply(Node& column, const QuizItem& item) {
  constexpr float Around = 12;  // on the paper of a quiz only the words are seen: they begin where the others do
  // The negative padding takes back the 12 that the card puts around its content, so that the
  // words line up with those outside it.
  Box& place = CreatorUI::Column(column, "ReplyPlace", 0, {-Around, -Around, 0, 0});
  Box& box = CreatorUI::Card(place, "Reply", ColorRole::SurfaceSunken, 16, Around, 0);
  SaidLine& line = SaidLine::On(box, 18);
  line.SetWho(QuizQuestionView::SpeakerOf(item));
  box_ = box.node().Get<Image>();
  place_ = place.node().Add<Group>();
  words_ = line.words();
  words_->SetText(QueltLoc::Get("quiz.reaction.listening")).SetItalic(true).SetColor(Listens);
}

// As long as the words stand beside the card, over the head of who says them, they aren't in it as well.
void ReactionCard::ShowOnce() {
  // Only the alpha changes, so the place keeps its size and the answers below don't jump when the
  // bubble comes or goes.
  if (place_) place_->SetAlpha(says_ && QueltSpeechBubble::IsReadable(*says_) ? 0 : 1);
}

void ReactionCard::HearReply(const std::string& words) {
  if (!words_) return;
  words_->SetItalic(false).SetText(Quoted(words)).SetVisibleCharacters(0).SetColor(SaidLine::Ink);
  // In the layout of AddLine the group is only fetched with the first reply; until then ShowOnce
  // has nothing to hide.
  if (!place_) place_ = words_->node().Need<Group>();
  typedFrom_ = Clock::RealTime();
  flash_ = 1;
}

void ReactionCard::OnFrame() {
  ShowOnce();
  if (typedFrom_ >= 0) {
    // Counted from the start time, not added up per frame: after half a second 30 letters show,
    // whatever the frame rate. Once the count reaches the length, quotation marks included, −1
    // shows everything and the typing ends.
    const auto letters = static_cast<int>((Clock::RealTime() - typedFrom_) * ShownPerSecond);
    const bool all = letters >= static_cast<int>(Text::Length(words_->text()));
    words_->SetVisibleCharacters(all ? -1 : letters);
    if (all) typedFrom_ = -1;
  }
  if (box_) {
    flash_ = std::max(0.0f, flash_ - FlashPerSecond * Clock::RealDelta());
    box_->SetColor(Lerp(SaidLine::Paper, Replies, flash_));
  }
  for (Gauge& gauge : gauges_) Turn(gauge);
}

// The bar glides while the number jumps: the percent is taken from the target, the bar, tone and
// face from the value on its way there. In the first frame nothing was shown before, so it starts
// at the target.
void ReactionCard::Turn(Gauge& gauge) {
  const ScoreDef& score = gauge.score;
  const float target = QueltGauges::ShownValue(score.id), range = score.max.value_or(100) - score.min.value_or(0);
  // A missing limit counts as 0 or 100. Ranges below 1 are treated as 1, so that small ones don't
  // crawl.
  const float step = Clock::RealDelta() * std::max(1.0f, range) * Crossing;
  const float now = gauge.shown ? *gauge.shown + std::clamp(target - *gauge.shown, -step, step) : target;
  gauge.shown = now;
  const Color tone = UI::QueltPaper::Legible(node(), QueltGauges::Tone(score.Goodness(now)));
  gauge.bar->Set(score.Share(now)).SetColor(tone);
  const std::string percent = QueltGauges::Percent(score, target);
  if (gauge.value->text() != percent) gauge.value->SetText(percent);
  if (gauge.face) {
    // Five faces for a goodness from 0 to 1: 0.7 gives 2.8 and so face 3. The clamp keeps the
    // index inside the list.
    const int face = std::clamp(Numbers::RoundToInt(score.Goodness(now) * 4), 0, 4);
    UI::QueltIconSprites::Set(gauge.face.Get(), QueltGauges::Faces[static_cast<size_t>(face)]);
    gauge.face->SetColor(tone);
  }
  // Only the difference to the frame before floats up: when the pending change goes from 5 to −10,
  // "−15" rises while the label says "−10". The first frame compares with itself, so a card built
  // during a preview starts quietly.
  const float pending = QueltGauges::Pending(score.id), change = pending - gauge.pending.value_or(pending);
  gauge.pending = pending;
  const auto toneOf = [&](float of) {
    return UI::QueltPaper::At(node(), score.highGood == (of > 0) ? ColorRole::Success : ColorRole::Danger);
  };
  if (std::abs(change) >= Floats) {
    const float width = gauge.card->Get<Box>()->width();
    UI::QueltFloatUp::Show(*gauge.card, Signed(change), toneOf(change), {width / 2 - 130, 4}, 17);
    if (score.highGood != (change > 0))
      UI::QueltFlash::On(*gauge.card, UI::QueltPaper::At(node(), ColorRole::Danger).WithAlpha(0.5f), 0.5f);
  }
  const std::string words = std::abs(pending) < Nothing ? std::string() : Signed(pending);
  // Text and colour are only touched when the words change, not in each frame.
  if (gauge.change->text() == words) return;
  gauge.change->SetText(words);
  gauge.change->SetColor(toneOf(pending));
}

}  // namespace Quelt::Creator
