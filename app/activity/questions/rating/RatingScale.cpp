/*
 * Makes ungraded questions answered with a whole number from 1 to the top of a scale. Max and
 * Style turn the stored settings into ones that can be shown, and the player follows them: it
 * builds number buttons itself and leaves stars and faces to QuizScale. Both ways send the same
 * kind of answer, so Describe and Summary need not know the style. A value of 0 means that nothing
 * was chosen.
 */
#include "app/activity/questions/rating/RatingScale.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/rating/QuizScale.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int ScaleSizes[]{3, 5, 7, 10};

// The name of an end of the scale.
std::string NameOfEnd(const QuizItem& item, std::string_view key, const std::string& language) {
  const Json& names = PartOf(item.data, key);
  if (!names.is_object() || names.empty()) return {};
  const Json& own = PartOf(names, language);
  // A language without a name of its own borrows the first one stored. The check for an empty
  // object above is needed, as begin() would have no value to give.
  return AsText(own.is_null() ? names.begin().value() : own).value_or("");
}

int StepOf(const Json& answer) {
  // Clamped while still 64 bits wide, so a huge number becomes 99 instead of wrapping when it is
  // narrowed to int.
  return answer.is_number_integer() ? static_cast<int>(std::clamp<int64_t>(AsWhole(answer).value_or(0), 0, 99)) : 0;
}

void AddEnd(Node& parent, QuizEditContext& context, const std::string& key) {
  Box& row = CreatorUI::LabelledRow(parent, "quiz.rating." + key, 140);
  auto write = [&context, key](const std::string& typed) {
    Json& names = context.Data()[key];
    // The key may be missing or hold something else; it has to be an object before a language can
    // be erased or set.
    if (!names.is_object()) names = Json::object();
    const std::string text = Text::Trim(typed);
    // An emptied field removes the language instead of storing an empty text, which is what lets
    // NameOfEnd fall back to another language.
    if (text.empty())
      names.erase(context.language);
    else
      names[context.language] = text;
    context.Changed();
  };
  CreatorUI::Field(row, "quiz.rating." + key + ".placeholder", TextOf(PartOf(context.Data(), key), context.language),
                   {&context, write});
}

}  // namespace

RatingScale::RatingScale()
    : QuestionTypeBase({.id = "rating", .group = "opinion", .icon = "linear_scale", .place = 11, .graded = false}) {}

// Without a stored number the scale has 5 steps; a stored 1 counts as 3 and a 20 as 10.
int RatingScale::Max(const QuizItem& item) { return std::clamp(IntOf(item.data, "max", 5), 3, 10); }

std::string RatingScale::Style(const QuizItem& item) {
  const std::string style = TextOf(item.data, "style", Numbers);
  const int size = Max(item);
  // Stars go up to five steps, and faces need 3 or 5, the sizes QuizScale has tables for. Stars on
  // a scale of 7 are shown as numbers, but the stored style is untouched and returns once the size
  // fits.
  const bool fits = style == Stars ? size <= 5 : style == Faces && (size == 3 || size == 5);
  return fits ? style : Numbers;
}

Json RatingScale::CreateDefault(const std::string&) const {
  Json data = Json::object();
  // No style is stored, which Style reads as numbers.
  data["max"] = 5;
  data["low"] = data["high"] = Json::object();
  return data;
}

std::vector<QuizChoice> RatingScale::Branches(const QuizItem& item, const std::string&) const {
  std::vector<QuizChoice> choices;
  for (int i = 1; i <= Max(item); ++i) choices.push_back({std::to_string(i), std::to_string(i)});
  return choices;
}

void RatingScale::BuildEditor(Node& parent, QuizEditContext& context) const {
  CreatorUI::Label(parent, "quiz.rating.style", TextRole::BodySmall);
  auto choose = [&context](int chosen) {
    // The position of the pressed choice is the index into Styles, so the labels below must keep
    // the order of that list.
    context.Data()["style"] = Styles[static_cast<size_t>(chosen)];
    context.Changed();
  };
  // Shows the stored style and not the result of Style, so faces stay selected here even at a size
  // where the player falls back to numbers.
  CreatorUI::Choice(parent, "Style",
                    {"quiz.rating.style.numbers", "quiz.rating.style.stars", "quiz.rating.style.faces"},
                    CreatorLists::PlaceIn(Styles, TextOf(context.Data(), "style", Numbers)), {&context, choose},
                    {"numbers", "star", "sentiment_satisfied"});
  CreatorUI::Hint(parent, "quiz.rating.style.hint");

  // The sizes on offer all lie within the bounds of Max, so a picked one is used unchanged.
  QuestionTypes::PickNumber(CreatorUI::LabelledRow(parent, "quiz.rating.scale", 140, "quiz.rating.scale.tip"), context,
                            "max", ScaleSizes, Max(context.item()),
                            [](int size) { return QueltLoc::Get("quiz.rating.upTo", {size}); });
  AddEnd(parent, context, "low");
  AddEnd(parent, context, "high");
}

void RatingScale::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const int size = Max(context.item), chosen = StepOf(context.given);
  const std::string style = Style(context.item);
  const bool numbers = style == Numbers;
  const float count = static_cast<float>(size), gap = numbers ? 12 : 14;
  const bool phone = UI::QueltPhoneSize::IsPhone();
  const float most = phone ? 112 : numbers ? 78 : 64;
  // Numbers, and everything on a phone, shrink to fit: ten numbers in a width of 600 get (600 -
  // 108) / 10 = 49.2, floored to 49. Elsewhere icons keep their 64, as five of them with gaps need
  // just 376.
  const float step = numbers || phone ? std::floor(std::min(most, (context.width - gap * (count - 1)) / count)) : most;
  const float width = gap * (count - 1) + step * count;
  Box& column = CreatorUI::Column(parent, "Scale", 8);
  column.node().Get<ColumnLayout>()->SetAlign(Align::UpperCenter);
  Box& row = CreatorUI::Row(column, "Steps", gap, step, Align::MiddleCenter);
  Factory::Size(row, width, step, 0);
  auto answer = [&context](int value) { context.Answer(Json(value)); };
  if (!numbers) {
    QuizScale::Build(row,
                     {.stars = style == Stars,
                      .size = size,
                      .step = step,
                      .chosen = chosen,
                      .locked = context.reveal,
                      .opens = context.opens},
                     {&context, answer});
  }
  // The condition on numbers skips the loop for stars and faces. Names count from Answer_0, as in
  // QuizScale, while the answers count from 1.
  for (int value = 1; numbers && value <= size; ++value) {
    QueltButton& button =
        Factory::Button(row, "Answer_" + std::to_string(value - 1), "", ButtonVariant::Secondary, ControlSize::Large);
    button.SetSelected(value == chosen);
    // With a free width and no padding, the size set below can make the button a square.
    button.node().Get<ContentFitter>()->SetWidth(ContentFitter::Free);
    button.node().Get<RowLayout>()->SetPadding({});
    Factory::Size(button, step, step, 0, 0);
    button.label->SetText(std::to_string(value)).SetSize(24);
    QuestionTypes::Still(button, context.Locked(), value != chosen);
    button.restsUntil = context.opens;
    if (!context.Locked()) button.clicked.Listen({&context, [answer, value] { answer(value); }});
  }
  Box& middle = CreatorUI::Row(column, "Below", 0, -1, Align::UpperCenter);
  Box& ends = CreatorUI::Row(middle, "Ends", 8, -1, Align::UpperLeft);
  // Short scales would squeeze the two names: three stars are only 2 * 14 + 3 * 64 = 220 wide. The
  // row around this one keeps the wider box centred under the steps.
  Factory::Size(ends, std::max(width, 300.0f), -1, 0);
  for (const char* key : {"low", "high"}) {
    ::Label& label = CreatorUI::Words(ends, NameOfEnd(context.item, key, context.language), TextRole::BodySmall,
                                      ColorRole::TextSecondary);
    // The first letter tells "low" from "high", so each name is aligned to its own end of the
    // scale.
    label.SetWrap(true).SetAlign(*key == 'l' ? AlignX::Left : AlignX::Right, AlignY::Top);
    Factory::Size(label, 10, -1, 1);
  }
}

std::string RatingScale::Describe(const QuizItem& item, const Json& answer, const std::string&) const {
  // A 4 on a scale of five reads "4 / 5"; anything but a whole number gives an empty text.
  return answer.is_number_integer() ? std::to_string(StepOf(answer)) + " / " + std::to_string(Max(item))
                                    : std::string();
}

std::vector<QuizBar> RatingScale::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                          const std::string&) const {
  std::vector<QuizBar> bars;
  // One bar per step, in order, so value v belongs to bar v - 1 and steps that nobody chose still
  // show 0.
  for (int value = 1; value <= Max(item); ++value) bars.push_back({std::to_string(value), 0, false});
  for (const Json& answer : answers) {
    // Counted answers come as texts.
    const int value = static_cast<int>(std::clamp<int64_t>(AsWhole(answer).value_or(0), 0, 99));
    // StepOf would make 0 of a text, hence the conversion of its own above. Unreadable answers
    // become 0 and are dropped here, as is a 9 on a scale of five; the clamp's 99 lies beyond
    // every scale, so it cannot land on a bar.
    if (value >= 1 && value <= Max(item)) ++bars[static_cast<size_t>(value) - 1].value;
  }
  return bars;
}

}  // namespace Quelt::Creator
