/*
 * Runs the question in which learners pick choices whose worths add up to an offer. The choices,
 * the full worth and the percentage needed to pass live in the item's data; Full and Pass keep the
 * last two in range whenever they are read. While playing, OfferPicks holds the picked ids and
 * copies them into the play state at each press, so that a rebuilt view starts from them. The
 * confirm button hands the same ids on as the answer. Grade adds up the worths of the picked
 * choices and compares their share of the full worth with the pass mark.
 */
#include "app/activity/questions/offer/BuildOffer.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/widgets/QueltEffects.h"
#include "app/making/panels/FormRows.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

constexpr float Nothing = 0.0001f;  // of a worth

void AddNumber(Node& row, QuizEditContext& context, std::string_view key, float width,
               std::function<std::string()> shown, std::function<void(std::optional<float>)> write) {
  // The text is made after the write, since the write may clamp or refuse what was typed: 250
  // typed for the pass mark comes back as 100.
  const auto take = [&context, shown, write = std::move(write)](std::optional<float> typed, std::string& counts) {
    write(typed);
    context.Changed();
    counts = shown();
  };
  FormRows::NumberField(row, shown(), {&context, take}, width, key);
}

void AddWorth(Node& row, QuizEditContext& context, const QuizWord& choice) {
  // Looks the choice up by its id each time, so the text follows the current data and not the copy
  // that the row was built with. A worth of about 0 shows as an empty field.
  auto shown = [&context, id = choice.Id()]() -> std::string {
    for (const QuizWord& one : QuestionTypes::Words(context.Data(), "choices")) {
      if (one.Id() == id && std::abs(one.value) > Nothing) return QueltNumbers::Say(one.value, "+0.##;-0.##");
    }
    return "";
  };
  AddNumber(row, context, "quiz.offer.worth", 84, shown, [&context, id = choice.Id()](std::optional<float> worth) {
    // The change is made in a list of its own and reaches the data only through SetWords. An
    // emptied field stores 0.
    QuizWords choices = QuestionTypes::Words(context.Data(), "choices");
    for (QuizWord& one : choices) {
      if (one.Id() == id) one.value = worth.value_or(0);
    }
    QuestionTypes::SetWords(context.Data(), "choices", choices);
  });
}

// What one learner has picked, while the choices are shown.
class OfferPicks final : public Component {
 public:
  Own<QuizPlayContext> context;
  std::vector<std::string> ids;
  Ref<QueltButton> confirm;

  void Toggle(const std::string& id, QueltButton& button) {
    // Erasing nothing means that the id wasn't picked yet, so this press adds it; otherwise the
    // press has just removed it.
    const bool added = std::erase(ids, id) == 0;
    if (added) ids.push_back(id);
    (*context->state)["picked"] = ids;
    QuizLook::Set(button, added ? QuizLook::Selected : QuizLook::Rest);
    if (added) UI::QueltPop::On(button.node(), 0.025f);
    ShowCount();
    // Passes on the whole list and the id that was added, or an empty one when a pick was taken
    // back.
    context->Picking(Json(ids), added ? id : std::string());
    context->Changed();
  }
  void ShowCount() {
    context->Hint(QueltLoc::GetIn(context->language, "quiz.offer.count", {static_cast<int>(ids.size())}));
    // An offer needs at least one pick before it can be confirmed.
    QuestionTypes::Ready(confirm.Get(), !ids.empty());
  }
};

std::optional<bool> MarkOf(const QuizWord& choice, bool picked, const QuizPlayContext& context) {
  if (!context.reveal) return {};
  // A choice left out is marked only if it was required and the right answer may be shown.
  if (!picked) return context.showRight && choice.right ? std::optional(true) : std::nullopt;
  if (choice.value > 0 || choice.right) return true;
  // A picked choice that is neither required nor worth anything gets no mark; one that takes worth
  // away is marked wrong.
  return choice.value < 0 ? std::optional(false) : std::nullopt;
}

}  // namespace

BuildOffer::BuildOffer()
    : QuestionTypeBase({.id = "offer", .group = "choose", .icon = "shopping_basket", .place = 16, .parts = true}) {}

Json BuildOffer::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  data["full"] = data["pass"] = 100;
  QuizWords choices;
  for (const char* id : {"a", "b", "c"}) choices.push_back(QuestionTypes::Word(id, language, ""));
  QuestionTypes::SetWords(data, "choices", choices);
  return data;
}

std::vector<std::string_view> BuildOffer::Validate(const QuizItem& item) const {
  const QuizWords choices = Options(item);
  std::vector<std::string_view> problems;
  if (choices.size() < 2) problems.push_back("quiz.check.twoAnswers");
  // Pass is at least 1 percent, so without a choice of positive worth no offer could reach it.
  if (std::ranges::none_of(choices, [](const QuizWord& choice) { return choice.value > 0; }))
    problems.push_back("quiz.check.offer.worth");
  return problems;
}

void BuildOffer::BuildEditor(Node& parent, QuizEditContext& context) const {
  QuestionTypes::WordRows(parent, context,
                          {.key = "choices",
                           .addKey = "quiz.offer.add",
                           .least = 2,
                           .most = 10,
                           .mark =
                               [&context](Node& row, const QuizWord& choice) {
                                 QuestionTypes::RightTick(row, context, "choices", choice, false);
                                 AddWorth(row, context, choice);
                               },
                           .feedback = true,
                           .reacts = true,
                           .placeholderKey = "quiz.offer.placeholder"});
  CreatorUI::Hint(parent, "quiz.offer.hint");
  Box& row = CreatorUI::Row(parent, "Numbers", 10, 38);
  CreatorUI::Label(row, "quiz.offer.full", TextRole::BodySmall, ColorRole::TextSecondary);
  AddNumber(
      row, context, "quiz.offer.full", 90, [&context] { return QueltNumbers::Say(Full(context.Data()), "0.##"); },
      [&context](std::optional<float> full) {
        // An empty optional compares as less than any number, so an emptied field is refused along
        // with 0 and negative numbers. Full raises what is stored to at least 1: a typed 0.5 comes
        // back as 1.
        if (full > 0.0f) context.Data()["full"] = FromFloat(*full);
      });
  CreatorUI::Label(row, "quiz.offer.pass", TextRole::BodySmall, ColorRole::TextSecondary);
  AddNumber(
      row, context, "quiz.offer.pass", 70, [&context] { return QueltNumbers::Say(Pass(context.Data()), "0"); },
      [&context](std::optional<float> pass) {
        // An emptied field keeps the old percentage; other input is clamped to the range that Pass
        // also enforces.
        if (pass) context.Data()["pass"] = FromFloat(std::clamp(*pass, 1.0f, 100.0f));
      });
  CreatorUI::Words(row, "%", TextRole::BodySmall, ColorRole::TextSecondary);
}

void BuildOffer::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const QuizWords choices = InOrder(context, Options(context.item));
  Box& column = CreatorUI::Column(parent, "Options", QuizLook::Gap);
  QuizAnswersFit::LetGrow(column);
  OfferPicks& picks = column.node().Add<OfferPicks>([&](OfferPicks& made) {
    made.context = Own(&context);
    // A revealed question shows the answer that was given, an open one the picks kept in the
    // state.
    made.ids = Ids(context.reveal ? context.given : PartOf(*context.state, "picked"));
  });
  const std::string muted = UI::QueltTheme::ToHex(UI::QueltPaper::At(column.node(), ColorRole::TextMuted));
  for (size_t i = 0; i < choices.size(); ++i) {
    const QuizWord& choice = choices[i];
    const bool picked = std::ranges::find(picks.ids, choice.Id()) != picks.ids.end();
    const std::string name = "Answer_" + std::to_string(i);
    QuestionTypes::AnswerLook look{.voice = &choice,
                                   .mark = MarkOf(choice, picked, context),
                                   .chosen = picked,
                                   .picture = choice.picture.value_or(""),
                                   .badge = "+"};
    // The look is made before its button exists, so the press finds the button by name among the
    // column's children. The name must therefore match the one that the button's node carries.
    look.press = {&picks, [&picks, &column, id = choice.Id(), name] {
                    picks.Toggle(id, *column.node().Child(name)->Get<QueltButton>());
                  }};
    const std::string text = QuestionTypes::Say(choice.text, context.language);
    QueltButton& button = QuestionTypes::AnswerButton(column, static_cast<int>(i), text, context, look);
    std::string below;
    if (const std::string note = QuestionTypes::Say(choice.feedback, context.language); !note.empty())
      below = "\n<color=" + muted + ">" + UI::QueltChatWords::Plain(note) + "</color>";
    // Effects may be unset. Its text goes in as it is because it brings its own markup, while the
    // choice and its note pass through Plain.
    if (const std::string effects = *Effects ? (*Effects)(choice, button.node()) : ""; !effects.empty())
      below += "\n" + effects;
    // Tags are switched on only for a button that has a note or effects below its text.
    if (!below.empty())
      button.label->SetTags(true).SetText(UI::QueltChatWords::Plain(text) + "<size=82%>" + below + "</size>");
  }
  if (context.reveal) return;
  // Both callbacks hold a Ref and test it, so they give a null answer or "not ready" once the
  // picks are gone.
  picks.confirm = QuestionTypes::Confirm(
      parent, context, [picks = Ref<OfferPicks>(picks)] { return picks ? Json(picks->ids) : Json(); },
      [picks = Ref<OfferPicks>(picks)] { return picks && !picks->ids.empty(); }, "quiz.offer.send", "handshake");
  // Has to come after confirm is set, because it also sets whether that button is ready.
  picks.ShowCount();
}

QuizGrade BuildOffer::Grade(const QuizItem& item, const Json& answer) const {
  const std::vector<std::string> ids = Ids(answer);
  int missed = 0, harmful = 0;
  float worth = 0;
  // Going through the choices and not the ids means that an unknown id is ignored and a repeated
  // one counts once.
  for (const QuizWord& choice : Options(item)) {
    if (std::ranges::find(ids, choice.Id()) == ids.end()) {
      missed += choice.right;
      continue;
    }
    worth += choice.value;
    harmful += choice.value < 0;
  }
  // One missing required choice brings the share to 0, whatever the others are worth. Picks of 60,
  // 50 and -20 with a full worth of 100 give 0.9.
  const float share = missed ? 0 : std::clamp(worth / Full(item.data), 0.0f, 1.0f);
  // The 0.01 absorbs float rounding at the border: a share of 0.9 passes a mark of 90. The last
  // part counts required choices left out plus picked ones that take worth away.
  return {!missed && share * 100 >= Pass(item.data) - 0.01f, share, missed + harmful};
}

std::string BuildOffer::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  return QuestionTypes::NamesOf(Options(item), answer, language);
}

std::vector<QuizBar> BuildOffer::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                         const std::string& language) const {
  return QuestionTypes::CountWords(Options(item), answers, language, &Ids);
}

}  // namespace Quelt::Creator
