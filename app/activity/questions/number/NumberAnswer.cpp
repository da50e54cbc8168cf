/*
 * Runs the question whose answer is a typed number: editing it, playing it, grading it and
 * counting what people answered. An item's data holds a value, a margin and a unit, and typed text
 * goes through ReadTypedNumber, which can give two readings of one text. Read settles on one of
 * them and IsRight decides whether it lies close enough. Grade and Summary share both steps, so a
 * bar is marked right by the same test that grades an answer. Show turns numbers back into words
 * for the editor, the bars and the right answer.
 */
#include "app/activity/questions/number/NumberAnswer.h"

#include "app/activity/clues/KitTools.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/TypedAnswer.h"
#include "app/activity/questions/number/TypedNumber.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr size_t MostNumbers = 6;

// A part that is missing or gives no number counts as 0.
double Stored(const QuizItem& item, std::string_view key) { return AsNumber(PartOf(item.data, key)).value_or(0); }

// Rounding must not make a right answer wrong, nor a small wrong one right.
bool IsRight(const QuizItem& item, double value) {
  // The slack shrinks with a right value below 1 and stops growing above it: about 1e-5 for 250,
  // but about 2e-9 for 0.0002. The added 1e-12 is what remains when the right value is 0.
  const double right = NumberAnswer::Value(item), slack = 1e-5 * std::min(1.0, std::abs(right)) + 1e-12;
  return std::abs(value - right) <= NumberAnswer::Margin(item) + slack;
}

// If a text can be read in two ways, the right one counts.
std::optional<double> Read(const QuizItem& item, const Json& answer, std::string_view language) {
  // Anything but text or a number, null for example, has no value, so it is graded wrong and left
  // out of the summary.
  if (!answer.is_string() && !answer.is_number()) return {};
  const std::vector<double> values = ReadTypedNumber(AsText(answer).value_or(""), language);
  if (values.empty()) return {};
  const auto right = std::ranges::find_if(values, [&](double value) { return IsRight(item, value); });
  // If no reading is right, the first one stands, which is the one that the language prefers.
  return right == values.end() ? values[0] : *right;
}

std::string Show(double value, std::string_view language) {
  const double size = std::abs(value);
  // Six decimals would leave few digits of a very small number or none, so those and the huge ones
  // take the text that JSON gives them. Zero stays with the plain format.
  if (size > 0 && (size < 1e-4 || size >= 1e15)) return AsText(Json(value)).value_or("");  // "1.6E-19"
  return Numbers::Format(value, "0.######", UI::QueltNumbers::ShownIn(language));
}

Box& Part(Node& row, const char* name, const std::string& key) {
  Box& column = CreatorUI::Column(row, name, 4);
  CreatorUI::Label(column, key, TextRole::Caption, ColorRole::TextSecondary);
  return column;
}

}  // namespace

double NumberAnswer::Value(const QuizItem& item) { return Stored(item, "value"); }
// A margin stored as -2 works as 2, so the allowed distance can't fall below 0.
double NumberAnswer::Margin(const QuizItem& item) { return std::abs(Stored(item, "margin")); }
std::string NumberAnswer::Unit(const QuizItem& item) { return TextOf(item.data, "unit"); }

// The columns stand in the order in which FromRow takes its cells: number, margin, unit.
NumberAnswer::NumberAnswer()
    : QuestionTypeBase({.id = "number",
                        .group = "write",
                        .icon = "tune",
                        .place = 10,
                        .columns = {"quiz.sheet.number", "quiz.sheet.margin", "quiz.sheet.unit"}}) {}

Json NumberAnswer::CreateDefault(const std::string&) const {
  Json data = Json::object();
  data["value"] = data["margin"] = 0;
  data["unit"] = "";
  return data;
}

void NumberAnswer::BuildEditor(Node& parent, QuizEditContext& context) const {
  Box& row = CreatorUI::Row(parent, "Number", 8, -1, Align::UpperLeft);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  for (const char* key : {"value", "margin"}) {
    auto write = [&context, key](const std::string& typed) {
      const std::vector<double> values = ReadTypedNumber(typed, QueltLoc::Language());
      // Typing that can't be read, such as a lone minus, leaves the stored number alone, while an
      // emptied field stores 0. Of two readings the first is kept: "1,000" stores 1000 in English
      // and 1 in French.
      if (values.empty() && !Text::IsBlank(typed)) return;
      context.Data()[key] = values.empty() ? 0 : values[0];
      context.Changed();
    };
    auto shown = [&context, key] { return Show(Stored(context.item(), key), QueltLoc::Language()); };
    TextField& field = CreatorUI::Field(Part(row, "Field", std::string("quiz.number.") + key), "", shown(),
                                        {&context, write}, -1, false, 36);
    // The field shows the stored number again, also after typing that is no number.
    field.ended.Listen(
        Action<const std::string&>(&field, [&field, shown](const std::string&) { field.SetQuietly(shown()); }));
  }
  auto write = [&context](const std::string& typed) {
    context.Data()["unit"] = Text::Trim(typed);
    context.Changed();
  };
  CreatorUI::Field(Part(row, "Unit", "quiz.number.unit"), "quiz.number.unit.placeholder", Unit(context.item()),
                   {&context, write}, -1, false, 36);
}

namespace {

// Learners who have a calculator can work it out, and take over what it says.
void AddCalculator(Node& parent, TextField& field) {
  if (!(*KitTools::Has)("calculator")) return;
  Box& row = CreatorUI::Row(parent, "Calc", 8, 40);
  CreatorUI::Button(row, "quiz.play.calculator", ButtonVariant::Secondary, "calculate",
                    Action<>([] { (*KitTools::OpenBeside)("calculator"); }), ControlSize::Small);
  CreatorUI::Button(row, "quiz.play.useResult", ButtonVariant::Ghost, "arrow_downward",
                    Action<>(&field,
                             [&field] {
                               // The fallback 0 only lets the text be made; the check below keeps
                               // it out of the field when there is no result. French learners get
                               // a decimal comma.
                               const std::string result = KitTools::Say(KitTools::result->value_or(0));
                               if (*KitTools::result)
                                 field.SetText(QueltLoc::Language() == "fr" ? Text::Replace(result, ".", ",") : result);
                             }),
                    ControlSize::Small, "quiz.play.useResult.tip");
}

}  // namespace

void NumberAnswer::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  auto reads = [language = context.language](const std::string& typed) {
    return !ReadTypedNumber(typed, language).empty();
  };
  // The hint to use digits appears when letters were typed and no number can be read, as in
  // "five". A lone "-" may be the start of a number and brings no hint. The unsigned char keeps
  // bytes above 127 within the range that isalpha accepts.
  auto explain = [&context, reads](const std::string& typed) {
    const bool isWord =
        !reads(typed) && std::ranges::any_of(typed, [](unsigned char one) { return std::isalpha(one); });
    context.Hint(isWord ? QueltLoc::GetIn(context.language, "quiz.play.digits") : "");
  };
  TextField& field = TypedAnswer::Build(
      parent, context, {.placeholderKey = "quiz.play.typeNumber", .size = 20, .ready = reads, .changed = explain});
  if (!context.reveal) AddCalculator(parent, field);
  const std::string unit = Unit(context.item);
  if (unit.empty()) return;
  ::Label& label = CreatorUI::Words(field, unit, TextRole::Subheading, ColorRole::TextSecondary);
  label.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle);
  label.pointerTarget = false;
  CreatorUI::Loose(label);
  const float width = std::ceil(label.Preferred().x) + 4;
  // Pins the unit to the right edge over the field's full height, 16 in from that edge.
  label.box().SetAnchors({1, 0}, {1, 1}).SetPivot({1, 0.5f}).SetSizeDelta({width, 0}).SetAnchoredPosition({-16, 0});
  if (Node* inside = field.node().Child("Row")) {
    // Typed text must end before the unit: a label that prefers 21.3 gets a width of 26, and the
    // row 40 more padding on the right.
    auto& layout = *inside->Get<RowLayout>();
    Padding padding = layout.padding();
    padding.right += width + 14;
    layout.SetPadding(padding);
  }
}

QuizGrade NumberAnswer::Grade(const QuizItem& item, const Json& answer) const {
  // The fixed language is no loss here: it only changes the order of the readings, and Read picks
  // a right one wherever it stands.
  const std::optional<double> value = Read(item, answer, "en");
  return QuizGrade::Of(value && IsRight(item, *value));
}

// Shows the answer as it was typed, without reading it as a number.
std::string NumberAnswer::Describe(const QuizItem&, const Json& answer, const std::string&) const {
  return answer.is_string() || answer.is_number() ? AsText(answer).value_or("") : std::string();
}

std::vector<QuizBar> NumberAnswer::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                           const std::string& language) const {
  struct Group {
    double value;
    int count, first;
  };
  std::map<double, Group> groups;
  int place = 0;
  for (const Json& answer : answers) {
    // Answers group by value, so "3,5" and "3.5" share a bar. The place goes up with each readable
    // answer, but try_emplace keeps the first one it got, so it tells which group came earlier.
    if (const auto value = Read(item, answer, language))
      ++groups.try_emplace(*value, *value, 0, place++).first->second.count;
  }
  std::vector<Group> sorted;
  for (const auto& [value, group] : groups) sorted.push_back(group);
  // The negated count puts the largest group first, and the earlier one leads on a tie: 5, 7, 5, 7
  // shows 5 before 7.
  std::ranges::sort(sorted, {}, [](const Group& group) { return std::pair(-group.count, group.first); });
  std::vector<QuizBar> bars;
  for (const Group& group : sorted | std::views::take(MostNumbers))
    bars.push_back({Show(group.value, language), static_cast<float>(group.count), IsRight(item, group.value)});
  return bars;
}

void NumberAnswer::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  // The parts are written by key below, which needs an object.
  if (!item.data.is_object()) item.data = Json::object();
  const char* keys[]{"value", "margin"};
  for (size_t i = 0; i < std::min<size_t>(cells.size(), 2); ++i) {
    const std::vector<double> values = ReadTypedNumber(cells[i], language);
    // A cell without a number leaves the stored part as it is, whereas a blank third cell does
    // empty the unit.
    if (!values.empty()) item.data[keys[i]] = values[0];
  }
  if (cells.size() > 2) item.data["unit"] = Text::Trim(cells[2]);
}

std::string NumberAnswer::RightWords(const QuizItem& item, const std::string& language) const {
  std::string words = Show(Value(item), language);
  // A value of 9.81 with margin 0.05 and unit "m" reads "9.81 (± 0.05) m" in English; a margin of
  // 0 isn't mentioned.
  if (Margin(item) > 0) words += " (± " + Show(Margin(item), language) + ")";
  const std::string unit = Unit(item);
  return unit.empty() ? words : words + " " + unit;
}

}  // namespace Quelt::Creator
