/*
 * Builds what learners press and see in a question: answer buttons, their arrangement, the confirm
 * button and the bars of a result. AnswerSlots chooses an arrangement by the number and length of
 * the texts and returns a parent node for each answer. AnswerButton fills such a node, adapts to
 * whether it is a pair or a grid, and leaves the look, the lock and the press to LetAnswer. Where
 * picking and sending are separate steps, Confirm makes the button and Ready switches it on and
 * off.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

// The parts of a question that learners see: answers, buttons and charts.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Shows a press at once as a choice, and takes that back if the pointer is let go elsewhere.
class PressLight final : public Component, public DownHandler, public UpHandler {
 public:
  Ref<QueltButton> button;

  void Light() {
    if (lit_) return;
    lit_ = true;
    // The look is stored before it is replaced, and only by the first call: a second one would
    // store Selected as the look to go back to.
    rest_ = QuizLook::Of(*button);
    QuizLook::Set(*button, QuizLook::Selected);
  }
  // Ends the lit state without touching the look, so whatever the press has put on the button
  // stays, and the next press can be lit anew.
  void Settle() { lit_ = false; }

  void OnPointerDown(PointerEvent& event) override {
    // A button that is locked or still rests would not take the press, so it must not look chosen
    // either.
    if (event.button == PointerEvent::Left && button->Usable() && Clock::RealTime() >= button->restsUntil) Light();
  }
  void OnPointerUp(PointerEvent& event) override {
    // A release over the button leaves the light on, since the click that follows settles it. Any
    // other release brings back the stored look.
    const bool clicks = event.clickable && event.over() && event.over()->IsBelow(node());
    if (!lit_ || clicks) return;
    lit_ = false;
    QuizLook::Set(*button, rest_);
  }

 private:
  bool lit_ = false;
  QuizLook::State rest_ = QuizLook::Rest;
};

constexpr size_t ShortAnswer = 24, ShorterAnswer = 14, OneWord = 10;  // letters
constexpr float LeastForTiles = 600;
constexpr float LargeAnswer = 22;  // letters of short ones
constexpr float Higher = 16;       // large tiles, than a row

// Few answers of a word or two are large tiles, two in each row.
Node& SideBySide(Node& parent, float width) {
  constexpr float Slack = 60;  // for what the list keeps free beside them
  // Two tiles and the gap between them share what is left: with a gap of 10, a width of 700 gives
  // tiles of (700 - 10 - 60) / 2 = 315.
  const float half = (width - QuizLook::Gap - Slack) / 2;
  return CreatorUI::Grid(parent, "Answers", {half, QuizLook::RowHeight() + Higher}, QuizLook::Gap).node();
}

// Phones are wide and low: where somebody asks, or below a picture, answers of a word share one row.
std::vector<Node*> InOneRow(Node& parent, size_t count) {
  Box& column = CreatorUI::Column(parent, "Answers", 0);
  QuizAnswersFit::LetGrow(column);
  Box& row = CreatorUI::Row(column, "Line", QuizLook::Gap, QuizLook::RowHeight() + Higher);
  row.node().Get<RowLayout>()->SetExpand(true, true);
  std::vector<Node*> slots;
  while (slots.size() < count) {
    Box& slot = CreatorUI::Column(row, "Slot", 0);
    // All slots have the same size settings and may shrink to 0, so the row is divided evenly and
    // not by the length of the answers.
    Factory::Size(slot, 10, -1, 1, 1).SetMinWidth(0);
    slot.node().Get<ColumnLayout>()->SetExpand(true, true);
    slots.push_back(&slot.node());
  }
  return slots;
}

// Whether each word has room in one of so many tiles, beside its letter and the sign that says whether it is right.
bool FitsOneRow(Node& parent, const std::vector<std::string>& texts, float width) {
  // Two paddings, the badge, a gap, the sign and another gap: 28 + 38 + 14 + 24 + 14 = 118. These
  // follow the sizes in AnswerButton and must change with them.
  constexpr float Around = 2 * 14 + 38 + 14 + 24 + 14;
  const auto count = static_cast<float>(texts.size());
  // Four texts in a width of 1000 with gaps of 10 leave (1000 - 30) / 4 - 118 = 124.5 for the
  // words of each. The list must not be empty, as its size is the divisor.
  const float room = (width - QuizLook::Gap * (count - 1)) / count - Around;
  ::Label& probe = CreatorUI::Words(parent, "", TextRole::Button);
  QuizLook::Words(probe, QuizLook::AnswerLetters());
  const bool fits = std::ranges::all_of(texts, [&](const std::string& text) {
    // Words are measured one by one: a text can wrap between them, but a single word wider than
    // its tile has nowhere to break.
    return std::ranges::all_of(Text::Split(text, " "),
                               [&](const auto& word) { return probe.SetText(word).Preferred().x <= room; });
  });
  // The probe was added to the real parent to be measured, so it has to be gone before the slots
  // are built there.
  DestroyNow(probe.node());
  return fits;
}

}  // namespace

// Builds one answer from left to right: badge, picture, words, speaker button and, after the
// reveal, the number of people who chose it. The badge shows the letter for `index` unless the
// look brings a sign of its own.
QueltButton& QuestionTypes::AnswerButton(Node& parent, int index, std::string_view text, QuizPlayContext& context,
                                         const AnswerLook& look) {
  QueltButton& button =
      Factory::Button(parent, "Answer_" + std::to_string(index), "", ButtonVariant::Secondary, ControlSize::Large);
  Factory::FillWidth(button);
  button.hoverScale = 0;
  Node& node = button.node();
  // At least a row high; more lines make it higher.
  node.Need<LayoutSize>().SetMinHeight(QuizLook::RowHeight()).SetPreferredHeight(-1);
  node.Get<RowLayout>()->SetPadding({14, 14, 9, 9}).SetSpacing(14).SetAlign(Align::MiddleLeft);
  // Both buttons of a pair start from a width of 0, so they share the row evenly. AnswerSlots adds
  // the spacer of an odd last pair before its button exists, so it is moved behind the button
  // here.
  if (parent.name == "Pair") {
    node.Need<LayoutSize>().SetMinWidth(0).SetPreferredWidth(0);
    if (Node* spacer = parent.Child("Spacer")) spacer->SetIndex(static_cast<int>(parent.children().size()) - 1);
  }

  Image& badge = Factory::Panel(node, "Badge", ColorRole::SurfaceRaised, 8);
  const float size = look.badge.empty() ? 38 : 34;  // a sign doesn't fill its box
  Factory::Size(badge, size, size, 0, 0);
  if (look.badge.empty()) node.Need<QuizLookMark>().sign = static_cast<size_t>(index);
  const std::string letter = look.badge.empty() ? Letter(static_cast<size_t>(index)) : look.badge;
  ::Label& mark = CreatorUI::Words(badge, letter, TextRole::BodyStrong, ColorRole::TextSecondary);
  mark.SetAlign(AlignX::Center, AlignY::Middle);
  mark.box().Fill();
  // The button's own label was there before the badge and the picture, so it is moved behind them
  // by counting places from the badge on.
  int place = badge.node().index() + 1;
  if (!look.picture.empty()) {
    Image& frame = Factory::Panel(node, "Picture", ColorRole::Surface, 6);
    Factory::Size(frame, 72, 48, 0, 0);
    CreatorPicture::Show(frame, look.picture, {.longest = 320});
    frame.node().SetIndex(place++);
  }
  ::Label& words = *button.label;
  words.node().SetIndex(place);
  // With tags off, an answer such as "<b>" is shown as it was typed and not read as markup.
  words.SetTags(false).SetText(text);
  words.SetAlign(AlignX::Left, AlignY::Middle);
  QuizLook::Words(words, parent.Get<GridLayout>() ? LargeAnswer : QuizLook::AnswerLetters());
  if (auto* themed = words.node().Get<UI::QueltThemedText>()) themed->keepAuthoredSize = true;
  // The words ask for little and grow into the free width, so a long answer wraps instead of
  // pushing the signs behind it out of the button.
  Factory::Size(words, -1, -1, 1).SetMinWidth(10).SetPreferredWidth(10);
  if (look.voice && context.Speak && !look.voice->sound.empty()) {
    // The voice is copied, because `look` is only a reference and may be gone when the button is
    // pressed.
    auto speak = [&context, voice = IVoiced(*look.voice)] { context.Speak(voice); };
    CreatorUI::IconButton(node, "Speak", "volume_up", "quiz.play.speak.tip", {&context, speak}, ControlSize::Small);
  }

  const Json& counts = PartOf(*context.state, "counts");
  // Counts need the reveal, an id to look them up by, and an object in the state; without one of
  // these the row ends with the words or the speaker.
  if (context.reveal && !look.id.empty() && counts.is_object()) {
    CreatorUI::Icon(node, "person", 16);
    const std::string people = std::to_string(IntOf(counts, look.id));
    ::Label& number = CreatorUI::Words(node, people, TextRole::BodySmall, ColorRole::TextSecondary);
    number.node().name = "Count";
    Factory::Size(number.SetWrap(false), 24, -1, 0);
    // The numbers form a column, whichever answers get a sign behind them.
    if (!look.mark && !look.chosen) Factory::Size(Factory::Rect(node, "NoSign"), 24, 24, 0, 0);
  }
  LetAnswer(button, context, look);
  return button;
}

// Gives a button its look and either locks it or connects its press. A look without a press still
// gets its colours, so this also serves answers that are only shown.
void QuestionTypes::LetAnswer(QueltButton& button, QuizPlayContext& context, const AnswerLook& look) {
  UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Card);
  QuizLook::Set(button, QuizLook::From(look.mark, look.chosen));
  // Of the locked answers, only those that are neither marked nor chosen are dimmed, so the result
  // stands out.
  Still(button, context.Locked(), !look.mark && !look.chosen);
  if (context.Locked() || !look.press) return;
  button.restsUntil = context.opens;
  if (auto* lock = button.node().Get<UI::QueltPressLock>()) lock->cooldown = 0;  // a pick can be taken back at once
  PressLight* light = nullptr;
  if (look.lights) light = &button.node().Add<PressLight>([&](PressLight& made) { made.button = button; });
  // Light does nothing if the pointer has lit the button already, but covers a click that came
  // without a pointer press. The press may remove the button, so the reference is tested again
  // before Settle.
  button.clicked.Listen(Action<>(&button, [light = Ref<PressLight>(light), press = look.press] {
    if (light) light->Light();
    press();
    if (light) light->Settle();
  }));
}

// Returns one parent for each text, in the same order; answers that share a column, grid or pair
// get the same node. One row on phones is tried first, then a grid, then pairs, and a plain list
// is what remains.
std::vector<Node*> QuestionTypes::AnswerSlots(Node& parent, const QuizPlayContext& context,
                                              const std::vector<std::string>& texts) {
  size_t longest = 0;
  for (const std::string& text : texts) longest = std::max(longest, Text::Length(text));
  // Pairs need at least three answers in a tight view and six elsewhere, with no text above 64
  // letters, or 28 if the view is not wide.
  const bool pairs = texts.size() > (context.tight ? 2 : 5) && longest <= (context.Wide() ? 64 : 28);
  const bool phone = UI::QueltPhoneSize::IsPhone() && context.Wide();
  const bool crowded = context.tight || !context.item.speaker.value_or("").empty();
  // The cheap tests come first, since FitsOneRow has to build a label to measure with.
  if (phone && crowded && (texts.size() == 3 || texts.size() == 4) && longest <= OneWord &&
      FitsOneRow(parent, texts, context.width))
    return InOneRow(parent, texts.size());
  const bool listed = phone && !crowded && texts.size() == 3;  // else there would be a hole, and an empty card below it
  // A longest answer of 20 letters gets tiles in a wide view; in any other it would be too long,
  // even with a width of 700.
  const bool fits =
      context.Wide() ? longest <= ShortAnswer : context.width >= LeastForTiles && longest <= ShorterAnswer;
  const bool tiles = !pairs && !listed && fits && texts.size() > 1;
  // A size can't be a node pointer, so the braces call the constructor that repeats one value: the
  // same grid for every answer.
  if (tiles && !phone) return {texts.size(), &SideBySide(parent, context.width)};
  Box& column = CreatorUI::Column(parent, "Answers", QuizLook::Gap);
  QuizAnswersFit::LetGrow(column);
  std::vector<Node*> slots(texts.size(), &column.node());
  // Tiles on a phone get past this line too, and are laid out as pairs.
  if (!pairs && !tiles) return slots;
  // Five texts give the pairs 0 and 1, 2 and 3, and then 4 with a spacer, which keeps the last
  // answer at half the width.
  for (size_t i = 0; i < texts.size(); i += 2) {
    Box& pair = CreatorUI::Row(column, "Pair", QuizLook::Gap, -1, Align::UpperLeft);
    pair.node().Get<RowLayout>()->SetExpand(true, true);
    slots[i] = &pair.node();
    if (i + 1 < texts.size())
      slots[i + 1] = &pair.node();
    else
      Factory::Size(Factory::Rect(pair, "Spacer"), 0, -1, 1);
  }
  return slots;
}

// Only ever locks: with `locked` false the control stays as it is. Both pointer hits and keys are
// turned off, as either could press it.
void QuestionTypes::Still(Control& control, bool locked, bool dim) {
  if (!locked) return;
  Group& group = control.node().Need<Group>();
  group.SetBlocksHits(false);
  control.forKeys = false;
  if (dim) group.SetAlpha(0.55f);
}

void QuestionTypes::Paint(QueltButton& button, const Color& colour) {
  Image* plate = button.background ? button.background.Get() : button.node().Get<Image>();
  if (!plate) return;
  // The theme's part is switched off and the button's link to the plate is cut before the colour
  // is set, so that neither paints over it later.
  if (auto* themed = plate->node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  button.background = nullptr;
  plate->SetColor(colour);
}

// Returns null while the question is locked, which Ready accepts. Without a `ready` function the
// button can be used from the start.
QueltButton* QuestionTypes::Confirm(Node& parent, QuizPlayContext& context, std::function<Json()> answer,
                                    std::function<bool()> ready, std::string_view key, std::string_view icon) {
  if (context.Locked()) return nullptr;
  const bool inFooter = static_cast<bool>(context.footer);
  // `ready` is copied and not moved, because it is needed again below for the first state of the
  // button. It is asked once more at the press, as the answer may have changed since.
  auto press = [&context, answer = std::move(answer), ready] {
    if (!ready || ready()) context.Answer(answer());
  };
  QueltButton& button = CreatorUI::Button(inFooter ? *context.footer : parent, key, ButtonVariant::Primary, icon,
                                          {&context, std::move(press)}, ControlSize::Large);
  button.node().name = "Confirm";
  button.restsUntil = context.opens;
  if (!inFooter) Factory::FillWidth(button);
  button.SetInteractable(!ready || ready());
  return &button;
}

// Meant to be called after each change of the answer; the button is touched only if its state
// differs.
void QuestionTypes::Ready(QueltButton* button, bool ready) {
  if (button && button->interactable() != ready) button->SetInteractable(ready);
}

QueltButton& QuestionTypes::FooterAction(QuizPlayContext& context, Node& parent, std::string_view key,
                                         std::string_view icon, Action<> press) {
  QueltButton& button = CreatorUI::Button(context.footer ? *context.footer : parent, key, ButtonVariant::Ghost, icon,
                                          std::move(press), ControlSize::Large);
  // Index 0 puts the button before everything that its parent holds already, such as the confirm
  // button.
  button.node().SetIndex(0);
  return button;
}

// With `people` above 0 a bar is a share of them: 2 of 8 fills a quarter and is shown as a
// percentage. Otherwise bars are measured against the highest one and show their plain value, so 2
// beside 4 fills half.
void QuestionTypes::Bars(Node& parent, const std::vector<QuizBar>& rows, int people) {
  // Starting at 1 avoids a division by zero when all values are 0.
  float most = 1;
  for (const QuizBar& row : rows) most = std::max(most, row.value);
  for (const QuizBar& row : rows) {
    const float share = std::clamp(row.value / (people > 0 ? static_cast<float>(people) : most), 0.0f, 1.0f);
    Box& bar = CreatorUI::Column(parent, "Bar", 4);
    Box& head = CreatorUI::Row(bar, "Head", 8, 22);
    ::Label& label =
        CreatorUI::Words(head, row.label, TextRole::BodySmall, row.right ? ColorRole::Success : ColorRole::TextPrimary);
    label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(label, -1, 22, 1).SetMinWidth(0);
    const std::string value = people > 0 ? UI::QueltNumbers::Percent(share) : UI::QueltNumbers::Say(row.value, "0.##");
    ::Label& number = CreatorUI::Words(head, value, TextRole::BodyStrong, ColorRole::TextSecondary);
    Factory::Size(number.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle), 60, 22, 0);
    UI::ProgressBar::Add(bar, "Track", share, row.right ? ColorRole::Success : ColorRole::TextSecondary);
  }
}

}  // namespace Quelt::Creator
