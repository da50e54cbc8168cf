/*
 * Fills the details page of the studio with the settings of whatever is selected: a question, a
 * link between questions, or a note that there is nothing to set. The controls do not change the
 * quiz they were drawn from; they hand each change to the document, which applies it to its own
 * QuizDef. When the document reports an edit, a text describing the shape of the page decides
 * whether it is built anew or only its name changes. shape_, shown_ and named_ hold what the page
 * was last filled for.
 */
#include "app/activity/quizzes/studio/QuizDetails.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizQuestionView.h"
#include "app/activity/quizzes/studio/QuizFlow.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/activity/scoring/SkillPicker.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"
#include "base/words/ScriptName.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

constexpr float LabelWidth = 92;
constexpr size_t LongestSpeaker = 60, LongestName = 40, LongestFeedback = 400;
constexpr std::array Times{0, 10, 20, 30, 60, 120};
constexpr std::array Tries{0, 2, 3, 5};

// With the one now, whatever it is: it stays until another is chosen.
std::vector<int> Offered(std::span<const int> usual, int now) {
  // With a time of 45 the list becomes 0, 10, 20, 30, 60, 120, 45. The odd one goes to the end,
  // unsorted, and is there to be shown as chosen.
  std::vector<int> numbers(usual.begin(), usual.end());
  if (!std::ranges::count(numbers, now)) numbers.push_back(now);
  return numbers;
}

// The first says that there is no limit.
std::vector<std::string> Counted(std::span<const int> numbers, const char* none, const char* some) {
  // One word per number in the same order, so the place chosen in the list is also the place in
  // numbers.
  std::vector<std::string> words;
  for (const int number : numbers) words.push_back(number ? QueltLoc::Get(some, {number}) : QueltLoc::Get(none));
  return words;
}

std::string Typed(float number) { return QueltNumbers::Say(static_cast<double>(number), "0.##"); }

}  // namespace

QuizDetails::QuizDetails(QuizStudio& studio) : studio_(studio) {
  studio.Looked.Listen(this, &QuizDetails::Build);
  studio.document().Edited.Listen(this, [this](const std::string& place) {
    // An edit that names a place leaves the page alone, so the controls on it stay as they are.
    if (place.empty()) Follow();
  });
  // Looked has not been raised for this listener yet, so the first filling is done here.
  Build();
}

// Puts together what decides which controls the page has, such as selection, language, sections
// and type. Values like points are left out, so changing them does not rebuild the page. For
// question q3 of type T in section s1 it reads "q3|en|K|s1|s2|T|s1", with K as the quiz's kind. A
// control that starts to depend on something else needs that added here.
std::string QuizDetails::Shape() const {
  const QuizDef& quiz = studio_->quiz();
  std::string shape = studio_->selected() + "|" + studio_->language() + "|" + quiz.kind;
  for (const QuizSection& section : quiz.sections) shape += "|" + section.id;
  if (const QuizItem* item = studio_->Item()) return shape + "|" + item->type + "|" + QuizParts::SectionOf(quiz, *item);
  if (const auto place = studio_->Link()) {
    const QuizLink& link = quiz.links[*place];
    // The number of links counts because the row for their order appears only from two links on.
    shape += "|" + link.when.kind + link.from.value_or("") + std::to_string(quiz.links.size());
  }
  return shape;
}

// With the same shape only the name at the top can be out of date, because on the map it is made
// of the question's own words. Replacing just that keeps the controls.
void QuizDetails::Follow() {
  if (Shape() != shape_) return Build();
  const QuizItem* item = studio_->Item();
  if (item && !item->IsPool() && NameOf(*item) != named_) ShowName(*item);
}

// Beside the map, one reads which question the settings are for. The list has it between them already.
std::string QuizDetails::NameOf(const QuizItem& item) const {
  return studio_->view() == QuizStudio::Map ? QuizFlow::Words(item, studio_->language())
                                            : QueltLoc::Get("quiz.options");
}

void QuizDetails::ShowName(const QuizItem& item) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  named_ = NameOf(item);
  // A type that is not known still gets a name and a general icon. The empty last argument means
  // no action, whereas a link passes one to remove itself.
  studio_->window().Choose(type ? type->Icon() : "help", named_, {});
}

void QuizDetails::Build() {
  Node& page = studio_->window().details();
  if (shown_ != studio_->selected()) CreatorUI::Clear(page);  // another question
  CreatorUI::Refill(page, {this, &QuizDetails::Fill});
}

void QuizDetails::Fill() {
  // Shape and selection are recorded before anything is drawn or any return is taken: Follow
  // compares with shape_, and Change and ChangeLink use shown_ to find what the controls belong
  // to.
  shape_ = Shape();
  Studio& window = studio_->window();
  Node& page = window.details();
  shown_ = studio_->selected();
  const QuizItem* item = studio_->Item();
  if (const auto place = studio_->Link()) {
    // The button asks for the link again when pressed, as its place in the quiz may have changed
    // since the page was drawn.
    window.Choose("conversion_path", QueltLoc::Get("quiz.link.title"), {this, [this] {
                                                                          if (const auto link = studio_->Link())
                                                                            QuizFlow::Remove(*studio_, *link);
                                                                        }});
    return AddLink(page, studio_->quiz().links[*place], *place);
  }
  // A pool has no settings here and is treated like no selection.
  if (!item || item->IsPool()) {
    window.ChooseNothing();
    CreatorUI::EmptyState(page, "quiz", "quiz.details.none", "quiz.details.none.line", 460);
    return;
  }
  ShowName(*item);
  AddItem(page, *item);
}

Node& QuizDetails::Row(Node& page, std::string_view key) {
  return CreatorUI::LabelledRow(page, key, LabelWidth, std::string(key) + ".tip");
}

// Finds the question by id in the quiz that the document hands over, not through the reference the
// page was drawn with. If the question is gone by then, nothing is changed.
void QuizDetails::Change(const std::function<void(QuizItem&)>& change) {
  studio_->document().Do([&](QuizDef& quiz) {
    if (QuizItem* item = quiz.Item(shown_)) change(*item);
  });
}

// ---- a question

void QuizDetails::AddItem(Node& page, const QuizItem& item) {
  const QuizDef& quiz = studio_->quiz();
  const IQuestionType* type = QuestionTypes::Get(item.type);
  // AddMore relies on this: graded implies that the type was found, so it uses the type there
  // without asking again.
  const bool graded = quiz.IsGraded() && type && type->Graded();
  // A shared switch that affects the controls drawn from here on. It has to be turned off at the
  // end, so a return in between would leave it on for other pages.
  CreatorUI::QuietHints = true;
  // With a single section there is nothing to choose. names and ids grow together, so a place in
  // one is valid in the other, and the callback keeps its own copy of ids.
  if (quiz.sections.size() > 1) {
    std::vector<std::string> names, ids;
    for (const QuizSection& section : quiz.sections) {
      const std::string title = QuestionTypes::Say(section.title, studio_->language());
      names.push_back(title.empty() ? QueltLoc::Get("quiz.section.unnamed") : title);
      ids.push_back(section.id);
    }
    CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "quiz.options.section", LabelWidth), names,
                        CreatorLists::PlaceIn(ids, QuizParts::SectionOf(quiz, item)),
                        {this, [this, ids](int chosen) {
                           Change([&](QuizItem& open) { open.section = ids[static_cast<size_t>(chosen)]; });
                         }});
  }
  if (graded) {
    FormRows(page, LabelWidth)
        .Number("quiz.options.points", item.points, 0, 1000,
                {this, [this](float points) { Change([&](QuizItem& open) { open.points = points; }); }}, "",
                "quiz.options.points.tip");
  }
  const std::vector<int> times = Offered(Times, item.options.timeSec);
  CreatorUI::Dropdown(Row(page, "quiz.options.time"),
                      Counted(times, "quiz.options.time.none", "quiz.options.time.seconds"),
                      CreatorLists::PlaceIn(times, item.options.timeSec),
                      {this, [this, times](int chosen) {
                         Change([&](QuizItem& open) { open.options.timeSec = times[static_cast<size_t>(chosen)]; });
                       }});
  AddMore(CreatorUI::Foldout(page, "quiz.options", "quiz.options.more", 10), item, graded);
  if (graded) AddFeedback(page, item);
  CreatorUI::QuietHints = false;
}

// The option comes as a pointer to a member, so one callback serves all the switches and writes to
// the question that is found at that moment.
void QuizDetails::Switch(Node& page, std::string_view key, bool on, bool QuizOptions::* option) {
  CreatorUI::SwitchRow(
      page, key, std::string(key) + ".hint", on,
      {this, [this, option](bool now) { Change([&](QuizItem& open) { open.options.*option = now; }); }});
}

void QuizDetails::AddMore(Node& page, const QuizItem& item, bool graded) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  const QuizOptions& options = item.options;
  if (graded) {
    SkillPicker::Row(
        page, "quiz.options.skill", "quiz.options.skill.tip", LabelWidth, item.skill.value_or(""),
        {this, [this](const std::string& skill) {
           // No skill is stored as no value rather than as an empty text; speaker and name below
           // do the same.
           Change([&](QuizItem& open) { open.skill = skill.empty() ? std::nullopt : std::optional(skill); });
         }});
    Switch(page, "quiz.options.retry", options.retryUntilRight, &QuizOptions::retryUntilRight);
    const std::vector<int> tries = Offered(Tries, options.revealAfter);
    CreatorUI::Dropdown(
        Row(page, "quiz.options.revealAfter"),
        Counted(tries, "quiz.options.revealAfter.never", "quiz.options.revealAfter.n"),
        CreatorLists::PlaceIn(tries, options.revealAfter),
        {this, [this, tries](int chosen) {
           Change([&](QuizItem& open) { open.options.revealAfter = tries[static_cast<size_t>(chosen)]; });
         }});
    // Only types that implement this interface get the switch; for the others it would have no
    // effect to offer.
    if (dynamic_cast<const IKeepsRight*>(type))
      Switch(page, "quiz.options.keepRight", options.keepRight, &QuizOptions::keepRight);
    Switch(page, "quiz.options.showRight", options.showRight, &QuizOptions::showRight);
    if (type->HasParts()) Switch(page, "quiz.options.partial", options.partial, &QuizOptions::partial);
  }
  Switch(page, "quiz.options.required", options.required, &QuizOptions::required);
  CreatorUI::Field(Row(page, "quiz.edit.speaker"), "quiz.edit.speaker.placeholder", QuizQuestionView::SpeakerOf(item),
                   {this,
                    [this](const std::string& typed) {
                      // Trimmed before it is cut, so that blanks in front do not use up the 60
                      // characters.
                      const std::string name = Text::Cut(Text::Trim(typed), LongestSpeaker);
                      Change([&](QuizItem& open) { open.speaker = name.empty() ? std::nullopt : std::optional(name); });
                    }})
      .limit = LongestSpeaker;
  CreatorUI::Field(Row(page, "quiz.options.name"), "quiz.options.name.placeholder", item.name.value_or(""),
                   {this,
                    [this](const std::string& typed) {
                      // Turned into a script name first and cut afterwards, so the limit holds for
                      // what is stored and not for what was typed.
                      const std::string name = Text::Cut(ScriptName(typed), LongestName);
                      Change([&](QuizItem& open) { open.name = name.empty() ? std::nullopt : std::optional(name); });
                    }})
      .limit = LongestName;
}

void QuizDetails::AddFeedback(Node& page, const QuizItem& item) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "quiz.edit.feedback");
  // Draws one of the three texts; the pointer to a member says which, for reading as well as for
  // writing.
  const auto field = [&](const char* key, const char* icon, ColorRole tone, LocText QuizFeedback::* text) {
    constexpr float TwoLines = 62;
    Box& part = CreatorUI::Column(page, key, 4);
    Box& head = CreatorUI::Row(part, "Head", 8);
    Factory::Size(CreatorUI::Icon(head, icon, 20, tone), 20, 20, 0);
    FieldName(head, key);
    TextField& words = CreatorUI::Area(part, "", (item.feedback.*text).In(studio_->language()), {}, TwoLines);
    TranslationHint::Add(words, item.feedback.*text, studio_->language());
    words.limit = static_cast<int>(LongestFeedback);
    // Holds the id of the question rather than asking shown_, so what is typed goes to the
    // question this field was made for.
    words.changed.Listen(Action<const std::string&>(this, [this, text, key, id = item.id](const std::string& typed) {
      // The place is made of id and key, such as "q3/quiz.edit.tip", so each text of each question
      // has its own. EndTyping closes it when the field is left.
      studio_->document().Type(id + "/" + key, [&](QuizDef& quiz) {
        if (QuizItem* open = quiz.Item(id)) (open->feedback.*text).Set(studio_->language(), Text::Trim(typed));
      });
    }));
    words.ended.Listen(
        Action<const std::string&>(this, [this](const std::string&) { studio_->document().EndTyping(); }));
  };
  field("quiz.edit.whenRight", "check_circle", ColorRole::Success, &QuizFeedback::right);
  field("quiz.edit.whenWrong", "cancel", ColorRole::Danger, &QuizFeedback::wrong);
  field("quiz.edit.tip", "lightbulb", ColorRole::Warning, &QuizFeedback::tip);
  CreatorUI::Hint(page, "quiz.edit.tip.hint");
}

// ---- a link

void QuizDetails::ChangeLink(const std::function<void(QuizLink&)>& change) {
  // For a link, shown_ is a word that stands for its place, and it is looked up anew for each
  // change. If it leads to no link, nothing happens.
  const auto place = studio_->LinkAt(shown_);
  if (place) studio_->document().Do([&](QuizDef& quiz) { change(quiz.links[*place]); });
}

void QuizDetails::AddLink(Node& page, const QuizLink& link, size_t place) {
  const QuizDef& quiz = studio_->quiz();
  const QuizItem* from = quiz.Item(link.from.value_or(""));
  // A link may have no question that it starts from; the heading is then left out, and
  // AddCondition gets a null.
  if (from) {
    CreatorUI::Words(page, QuizFlow::Words(*from, studio_->language()), TextRole::BodyStrong)
        .SetWrap(true)
        .SetTags(false);
  }
  AddCondition(page, link, from);
  std::vector<std::string> names, ids;
  for (const QuizItem* item : QuizFlow::Order(quiz)) {
    // A link cannot lead to a pool or back to the question it starts from, so these are not
    // offered. The end of the quiz is added last, as it is no question.
    if (item->IsPool() || item == from) continue;
    names.push_back(std::to_string(QuizFlow::Number(quiz, *item)) + ".  " +
                    QuizFlow::Words(*item, studio_->language()));
    ids.push_back(item->id);
  }
  names.push_back(QueltLoc::Get("quiz.map.end"));
  ids.emplace_back(QuizLink::End);
  // -1 leaves the list without a choice when the link has no target or one that is not offered.
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "quiz.link.goTo", LabelWidth), names,
                      CreatorLists::PlaceIn(ids, link.to.value_or(""), -1),
                      {this, [this, ids](int chosen) {
                         ChangeLink([&](QuizLink& open) { open.to = ids[static_cast<size_t>(chosen)]; });
                       }});
  AddOrder(page, link, place);
}

// The kind decides which fields follow: an answer, a score, or a variable with operator and value.
// Shape includes the kind, so another choice makes Follow build the page with the fields that fit.
void QuizDetails::AddCondition(Node& page, const QuizLink& link, const QuizItem* from) {
  const QuizDef& quiz = studio_->quiz();
  const QuizCondition& when = link.when;
  std::vector<std::string> kinds = QuizFlow::Kinds(quiz, from), names;
  if (!std::ranges::count(kinds, when.kind)) kinds.push_back(when.kind);  // it stays until another is chosen
  for (const std::string& kind : kinds) names.push_back(QueltLoc::Get("quiz.link.kind." + kind));
  const std::vector<QuizFlow::Choice> choices =
      from ? QuizFlow::Choices(*from, studio_->language()) : std::vector<QuizFlow::Choice>();
  const auto row = [&](std::string_view key) -> Node& { return CreatorUI::LabelledRow(page, key, LabelWidth); };
  CreatorUI::Dropdown(
      row("quiz.link.when"), names, CreatorLists::PlaceIn(kinds, when.kind),
      {this, [this, kinds, choices](int chosen) {
         ChangeLink([&](QuizLink& open) { QuizFlow::SetKind(open.when, kinds[static_cast<size_t>(chosen)], choices); });
       }});
  // Answer, score and the value of a variable all share this one text, and the kind says how it is
  // to be read.
  const auto setValue = [this](const std::string& value) {
    ChangeLink([&](QuizLink& open) { open.when.value = value; });
  };
  if (when.kind == QuizCondition::Choice) {
    std::vector<std::string> labels, ids;
    for (const auto& [id, label] : choices) {
      labels.push_back(label);
      ids.push_back(id);
    }
    CreatorUI::Dropdown(row("quiz.link.answer"), labels, CreatorLists::PlaceIn(ids, when.value.value_or(""), -1),
                        {this, [setValue, ids](int chosen) { setValue(ids[static_cast<size_t>(chosen)]); }});
  } else if (when.kind == QuizCondition::ScoreBelow || when.kind == QuizCondition::ScoreAbove) {
    Node& line = row("quiz.link.score");
    // The text that is stored is also written back into the field, so both agree. An emptied field
    // becomes 0.
    const auto take = [setValue](std::optional<float> typed, std::string& shown) {
      shown = Numbers::Shortest(typed.value_or(0));
      setValue(shown);
    };
    FormRows::NumberField(line, when.value.value_or(""), {this, take}, 90, "quiz.link.score.placeholder");
    CreatorUI::Label(line, "quiz.link.score.total", TextRole::BodySmall, ColorRole::TextSecondary,
                     {Typed(quiz.TotalPoints())});
  } else if (when.kind == QuizCondition::Variable) {
    CreatorUI::Field(row("dialogues.variable.name"), "dialogues.variable.name.placeholder", when.variable.value_or(""),
                     {this, [this](const std::string& typed) {
                        ChangeLink([&](QuizLink& open) { open.when.variable = Text::Trim(typed); });
                      }});
    // Same order as QuizFlow::Operators, because the place chosen here is used as the place there.
    std::vector<std::string> words;
    for (const std::string_view op : QuizFlow::Operators)
      words.push_back(QueltLoc::Get("dialogues.op." + QuizFlow::OperatorWord(op)));
    CreatorUI::Dropdown(
        row("dialogues.condition.op"), words, CreatorLists::PlaceIn(QuizFlow::Operators, std::string_view(when.op)),
        {this, [this](int chosen) {
           ChangeLink([&](QuizLink& open) { open.when.op = QuizFlow::Operators[static_cast<size_t>(chosen)]; });
         }});
    CreatorUI::Field(row("dialogues.variable.value"), "dialogues.variable.value.placeholder", when.value.value_or(""),
                     {this, [setValue](const std::string& typed) { setValue(Text::Trim(typed)); }});
  }
}

// The first of a question's links whose condition holds is taken.
void QuizDetails::AddOrder(Node& page, const QuizLink& link, size_t place) {
  const std::vector<size_t> all = QuizFlow::LinksFrom(studio_->quiz(), link.from.value_or(""));
  if (all.size() < 2) return;
  // at counts among the links of this question, place among all in the quiz. If its links stand at
  // 1, 4 and 6 and this is 4, at is 1, the page says 2 of 3, and moving it earlier swaps 4 with 1.
  const int at = CreatorLists::PlaceIn(all, place), count = static_cast<int>(all.size());
  Box& row = CreatorUI::LabelledRow(page, "quiz.link.order", LabelWidth, "quiz.link.order.tip");
  Factory::FillWidth(
      CreatorUI::Words(row, QueltLoc::Get("quiz.link.order.value", {at + 1, count}), TextRole::BodySmall));
  // At either end the button is drawn but cannot be pressed, which keeps at + step within all.
  const auto swap = [&](const char* name, const char* icon, const char* tip, int step) {
    CreatorUI::IconButton(row, name, icon, tip,
                          {this,
                           [this, place, all, at, step] {
                             const size_t other = all[static_cast<size_t>(at + step)];
                             studio_->document().Do([&](QuizDef& quiz) {
                               // Only two links of the same question trade places, so those of
                               // other questions keep their order.
                               std::swap(quiz.links[place], quiz.links[other]);
                               // A link is selected by its place, so the selection has to move
                               // along, or the page would go on with the other link.
                               studio_->document().selected = QuizStudio::LinkWord(other);
                             });
                             // Raised after the change is done, so that Build and other listeners
                             // see the new order together with the new selection.
                             studio_->Looked();
                           }},
                          ControlSize::Small, ButtonVariant::Secondary)
        .SetInteractable(at + step >= 0 && at + step < count);
  };
  swap("Earlier", "arrow_upward", "quiz.link.earlier.tip", -1);
  swap("Later", "arrow_downward", "quiz.link.later.tip", 1);
  CreatorUI::Hint(page, "quiz.link.hint");
}

}  // namespace Quelt::Creator
