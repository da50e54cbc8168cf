/*
 * Handles a statement that is either true or false, from editing and play to grading and results.
 * The item holds one flag, which the methods read through Truth, so the editor, the buttons and
 * the grade agree on what is right. A learner's answer is a JSON boolean; only Summary, through
 * Counted, takes texts as well. The two values keep a fixed order, true before false, in the
 * choice, the buttons and the bars, and the indices rely on it.
 */
#include "app/activity/questions/truefalse/TrueFalse.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// An item without the flag counts as true, as a new one does.
bool Truth(const QuizItem& item) { return FlagOf(item.data, "answer", true); }

std::string Say(bool value, const std::string& language) {
  return QueltLoc::GetIn(language, value ? "quiz.true" : "quiz.false");
}

// The sign stands above the word, and the state in the corner.
void Stack(QueltButton& button, const std::string& words, std::string_view sign) {
  Node& node = button.node();
  Factory::FillWidth(button);
  button.hoverScale = 0;
  // The button comes with a row layout, which has to be gone before the column is added to the
  // same node.
  DestroyNow(*node.Get<RowLayout>());
  Factory::Column(node, 8, {8, 8, 12, 12}, Align::MiddleCenter);
  Image& icon = UI::QueltIconSprites::Make(node, "Sign", sign, 42, UI::QueltPaper::At(node, ColorRole::TextPrimary));
  Factory::Size(icon, 42, 42, 0, 0);
  // A press on the sign has to reach the button beneath it.
  icon.pointerTarget = false;
  // The sign was added last and would stand below the word; it takes the label's index to come
  // before it.
  icon.node().SetIndex(button.label->node().index());
  // Keeps the theme from replacing the size set next.
  if (auto* themed = button.label->node().Get<UI::QueltThemedText>()) themed->keepAuthoredSize = true;
  button.label->SetText(words)
      .SetSize(std::max(22.0f, QuizLook::AnswerLetters()))
      .SetAlign(AlignX::Center, AlignY::Middle);
  node.Add<QuizLookMark>().corner = true;
}

// Counted answers come as texts: "true".
std::optional<bool> Counted(const Json& answer) {
  // Anything but a boolean or the two words, in whatever case, gives nothing and is left out of
  // the count.
  if (answer.is_boolean()) return answer.get<bool>();
  if (!answer.is_string()) return {};
  const std::string text = Text::Lower(answer.get<std::string>());
  if (text == "true") return true;
  if (text == "false") return false;
  return {};
}

}  // namespace

TrueFalse::TrueFalse()
    : QuestionTypeBase(
          {.id = "truefalse", .group = "choose", .icon = "check", .place = 3, .columns = {"quiz.sheet.trueFalse"}}) {}

Json TrueFalse::CreateDefault(const std::string&) const {
  Json data = Json::object();
  data["answer"] = true;
  return data;
}

std::vector<QuizChoice> TrueFalse::Branches(const QuizItem&, const std::string&) const {
  // The ids are the same texts that Counted reads.
  return {{"true", QueltLoc::Get("quiz.true")}, {"false", QueltLoc::Get("quiz.false")}};
}

void TrueFalse::BuildEditor(Node& parent, QuizEditContext& context) const {
  CreatorUI::Overline(parent, "quiz.edit.statementIs");
  auto choose = [&context](int chosen) {
    context.Data()["answer"] = chosen == 0;
    context.Changed();
  };
  CreatorUI::Choice(parent, "Truth", {"quiz.true", "quiz.false"}, Truth(context.item()) ? 0 : 1, {&context, choose},
                    {"check_circle", "close"});
}

void TrueFalse::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  Box& row = CreatorUI::Row(parent, "TrueFalse", 14,
                            UI::QueltPhoneSize::IsPhone() ? 150
                            : DeviceManager::IsMobile()   ? 112
                                                          : 124);
  row.node().Get<RowLayout>()->SetExpand(true, true);
  const bool truth = Truth(context.item);
  for (const bool value : {true, false}) {
    // Before there is an answer, given is no boolean and neither button is chosen.
    QuestionTypes::AnswerLook look{.chosen = context.given.is_boolean() && context.given.get<bool>() == value};
    // If the statement is true and the learner chose false, the false button is marked wrong. The
    // true one is marked right only if showRight allows it.
    if (context.reveal && look.chosen)
      look.mark = value == truth;
    else if (context.reveal && value == truth && context.showRight)
      look.mark = true;
    // The value is captured by copy, because the loop's variable is gone when the button is
    // pressed.
    look.press = {&context, [&context, value] { context.Answer(Json(value)); }};
    QueltButton& button =
        Factory::Button(row, value ? "Answer_0" : "Answer_1", "", ButtonVariant::Secondary, ControlSize::Large);
    Stack(button, Say(value, context.language), value ? "check_circle" : "cancel");
    QuestionTypes::LetAnswer(button, context, look);
  }
}

QuizGrade TrueFalse::Grade(const QuizItem& item, const Json& answer) const {
  // No answer is wrong, even where the statement is false.
  return QuizGrade::Of(answer.is_boolean() && answer.get<bool>() == Truth(item));
}

std::string TrueFalse::Describe(const QuizItem&, const Json& answer, const std::string& language) const {
  return answer.is_boolean() ? Say(answer.get<bool>(), language) : std::string();
}

std::vector<QuizBar> TrueFalse::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                        const std::string& language) const {
  // The bar for true must come first, as the count below picks index 0 for it. The answers "true",
  // false and 3 give one each, and the 3 is passed over.
  std::vector<QuizBar> bars{{Say(true, language), 0, Truth(item)}, {Say(false, language), 0, !Truth(item)}};
  for (const Json& answer : answers) {
    if (const std::optional<bool> value = Counted(answer)) ++bars[*value ? 0 : 1].value;
  }
  return bars;
}

void TrueFalse::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string&) const {
  constexpr std::string_view No[]{"false", "faux", "f", "0", "no", "non"};
  const std::string word = cells.empty() ? "" : Text::Lower(Text::Trim(cells[0]));
  if (!item.data.is_object()) item.data = Json::object();
  // Only the listed words make it false: " Faux " does, while "vrai", an empty cell or a missing
  // one gives true.
  item.data["answer"] = std::ranges::find(No, word) == std::end(No);
}

std::string TrueFalse::RightWords(const QuizItem& item, const std::string& language) const {
  return Say(Truth(item), language);
}

}  // namespace Quelt::Creator
