/*
 * Shows a quiz's settings as rows in two halves of a modal window and writes what is chosen
 * straight into the studio's open document. A row reads its present value from studio_->quiz()
 * when it is built, and its callback hands a small edit to Change, so no second copy of the
 * settings waits to be applied. Switch, Numbers and Words take a pointer to a member of the
 * settings, which lets one helper serve many fields. The rows do not follow the quiz by
 * themselves: where one choice alters another row, Build has to run again.
 */
#include "app/activity/quizzes/studio/QuizSettingsWindow.h"

#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/panels/FormRows.h"
#include "base/Text.h"
#include "base/words/ScriptName.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Settings = QuizSettings;

namespace {

constexpr int SettingsOrder = CreatorUI::ModalOrder + 6;
constexpr float SettingLabels = 200;
constexpr size_t LongestSettingName = 40;

std::string Plain(int number) { return std::to_string(number); }
std::string Percent(int number) { return QueltLoc::Get("unit.percent", {number}); }

}  // namespace

QuizSettingsWindow::QuizSettingsWindow(QuizStudio& studio) : studio_(studio) {
  modal_ = CreatorUI::MakeModal("QueltQuizSettings", "quiz.settings.title", 640, 680, true, SettingsOrder);
  // The Done button and the modal's own closing share this action. It only lets go of the modal,
  // because by then the edits are already in the document.
  const Action<> close(this, [this] { modal_ = nullptr; });
  modal_->Closing.Listen(close);
  CreatorUI::Spring(*modal_->footer);
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check", close);
  CreatorUI::Refill(*modal_->body, {this, &QuizSettingsWindow::Build});
  modal_->Show(true);
}

void QuizSettingsWindow::Build() {
  Node& page = modal_->body->node();
  // Clearing first lets Build run again on a page that is already full, as it does after another
  // main language is chosen.
  CreatorUI::Clear(page);
  const auto [first, second] = Halves::In(page);
  if (studio_->quiz().IsGraded()) AddGrading(first);
  AddPlaying(first);
  AddPrivacy(second);
  AddLanguages(second);
  AddSharing(second);
}

// The rows of this window write through here, so their edits reach the quiz by the document's Do
// and not by touching it directly.
void QuizSettingsWindow::Change(const std::function<void(QuizDef&)>& change) { studio_->document().Do(change); }

// The hint's key is made from the row's own: "quiz.settings.record" gives
// "quiz.settings.record.hint". Without a hint an empty key is passed. The callback keeps the
// pointer to the member, not a reference into the quiz, and applies it to whichever quiz Do hands
// over.
void QuizSettingsWindow::Switch(Node& page, std::string_view key, bool Settings::* setting, bool hint) {
  CreatorUI::SwitchRow(
      page, key, hint ? std::string(key) + ".hint" : "", studio_->quiz().settings.*setting,
      {this, [this, setting](bool on) { Change([&](QuizDef& quiz) { quiz.settings.*setting = on; }); }});
}

void QuizSettingsWindow::Numbers(Node& page, std::string_view key, int Settings::* setting, std::vector<int> values,
                                 const std::function<std::string(int)>& words) {
  const int now = studio_->quiz().settings.*setting;
  // A stored number that is not on offer is added at the end. With a time limit of 450 the eight
  // offered values become nine and 450 gets place 8, so the row can show what the quiz really
  // holds.
  if (!std::ranges::count(values, now)) values.push_back(now);  // it stays until another is chosen
  std::vector<std::string> names;
  for (const int value : values) names.push_back(words(value));
  FormRows(page, SettingLabels)
      .Pick(key, names, CreatorLists::PlaceIn(values, now),
            {this, [this, setting, values](int chosen) {
               // What arrives is a place in the list, not the number. The callback therefore keeps
               // its own copy of values, with the added one in it, so that places and names still
               // match.
               Change([&](QuizDef& quiz) { quiz.settings.*setting = values[static_cast<size_t>(chosen)]; });
             }});
}

// Here the quiz stores the word itself and not its place, so the order of the values can change
// without altering quizzes that exist.
void QuizSettingsWindow::Words(Node& page, std::string_view key, std::string Settings::* setting,
                               const std::vector<const char*>& values) {
  FormRows(page, SettingLabels)
      .Word(key, values, studio_->quiz().settings.*setting,
            {this, [this, setting](const std::string& value) {
               Change([&](QuizDef& quiz) { quiz.settings.*setting = value; });
             }});
}

void QuizSettingsWindow::AddGrading(Node& page) {
  CreatorUI::Overline(page, "quiz.settings.grading");
  const std::string total = UI::QueltNumbers::Say(static_cast<double>(studio_->quiz().TotalPoints()), "0.#");
  CreatorUI::Label(page, "quiz.settings.total", TextRole::BodySmall, ColorRole::TextSecondary, {total});
  // Zero is stored for "none" or "unlimited" and needs words of its own. For the pass mark 70 goes
  // to Percent, while 0 gives the text for none. The inner function copies both parameters because
  // it is used after orNone has returned.
  const auto orNone = [](const char* none, std::string (*words)(int)) {
    return [none, words](int number) { return number ? words(number) : QueltLoc::Get(none); };
  };
  Numbers(page, "quiz.settings.passMark", &Settings::passMark, {0, 50, 60, 70, 75, 80, 90, 100},
          orNone("quiz.settings.passMark.none", &Percent));
  // Zero stands for unlimited here, so it comes after 3 and not at the front as in the other lists
  // of numbers.
  Numbers(page, "quiz.settings.attempts", &Settings::attempts, {1, 2, 3, 0},
          orNone("quiz.settings.attempts.unlimited", &Plain));
  Words(page, "quiz.settings.keep", &Settings::keep, {Settings::Best, Settings::Last, Settings::First});
  Words(page, "quiz.settings.scoreAttempts", &Settings::scoreAttempts,
        {Settings::ScoreFirstAttempt, Settings::ScoreEveryAttempt});
  Words(page, "quiz.settings.endShows", &Settings::endShows,
        {Settings::ScoreAndAnswers, Settings::ScoreOnly, Settings::Nothing, Settings::FloatingScore});
  Numbers(page, "quiz.settings.wrongCost", &Settings::wrongTryCostPercent, {0, 5, 10, 25, 50},
          orNone("quiz.settings.wrongCost.none", &Percent));
}

void QuizSettingsWindow::AddPlaying(Node& page) {
  CreatorUI::Overline(page, "quiz.settings.orderTimeSound");
  Switch(page, "quiz.settings.shuffleQuestions", &Settings::shuffleQuestions, false);
  Switch(page, "quiz.settings.shuffleAnswers", &Settings::shuffleAnswers, false);
  Switch(page, "quiz.settings.usePools", &Settings::usePools, false);
  // The quiz keeps seconds and the row shows whole minutes: 900 reads as 15.
  Numbers(page, "quiz.settings.timeLimit", &Settings::timeLimitSec, {0, 300, 600, 900, 1200, 1800, 2700, 3600},
          [](int seconds) {
            return seconds ? QueltLoc::Get("quiz.settings.timeLimit.minutes", {seconds / 60})
                           : QueltLoc::Get("quiz.settings.timeLimit.none");
          });
  Words(page, "quiz.settings.leaving", &Settings::leaving, {Settings::LeavingDoesNotCount, Settings::LeavingEndsIt});
  Switch(page, "quiz.settings.readAloud", &Settings::readAloud);
  Switch(page, "quiz.settings.tabletDuring", &Settings::tabletDuring);
}

void QuizSettingsWindow::AddPrivacy(Node& page) {
  CreatorUI::Overline(page, "quiz.settings.privacy");
  // Not every quiz may be anonymous, so the switch appears just where AllowsAnonymous says so.
  if (studio_->quiz().AllowsAnonymous()) Switch(page, "quiz.settings.anonymous", &Settings::anonymous);
  Switch(page, "quiz.settings.record", &Settings::record);
  Switch(page, "quiz.settings.showOthers", &Settings::showOthers);
  if (studio_->quiz().IsGraded()) HintApart(page, "quiz.settings.solutions");
}

void QuizSettingsWindow::AddLanguages(Node& page) {
  CreatorUI::Overline(page, "quiz.settings.languages");
  const QuizDef& quiz = studio_->quiz();
  const bool french = quiz.mainLanguage == "fr";
  // The bool french serves as the chosen place: 0 is English, 1 is French. The callback reads the
  // place in the same way, so the two names must keep this order.
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "quiz.mainLanguage", SettingLabels),
                      {QueltLoc::Get("language.en"), QueltLoc::Get("language.fr")}, french,
                      {this, [this](int chosen) {
                         Change([&](QuizDef& open) {
                           open.mainLanguage = chosen ? "fr" : "en";
                           // Keeps the rule that the main language is among the quiz's languages.
                           // Choosing French for {"en"} gives {"fr", "en"}; if French is already
                           // in the list, its order stays as it is.
                           if (!std::ranges::count(open.languages, open.mainLanguage))
                             open.languages.insert(open.languages.begin(), open.mainLanguage);
                         });
                         Build();  // the other one is another now
                         // The studio runs Check on this event, so the list of what is to do and
                         // the languages in the bar follow the new main language.
                         studio_->document().Calm();
                       }});
  const std::string other = french ? "en" : "fr";
  CreatorUI::SwitchRow(page, "quiz.settings.otherLanguage", "quiz.settings.otherLanguage.hint",
                       std::ranges::count(quiz.languages, other) > 0,
                       {this, [this, other](bool on) {
                          Change([&](QuizDef& open) {
                            // Erasing before adding means that the language can't stand in the
                            // list twice, even if the switch reports "on" for one that is already
                            // there.
                            std::erase(open.languages, other);
                            if (on) open.languages.push_back(other);
                          });
                          // The studio must not go on showing a language that the quiz no longer
                          // has. If French is switched off while it is shown, the studio goes over
                          // to the main language.
                          if (!on && studio_->language() == other) studio_->SetLanguage(studio_->quiz().mainLanguage);
                        }});
}

void QuizSettingsWindow::AddSharing(Node& page) {
  CreatorUI::Overline(page, "quiz.settings.sharing");
  Switch(page, "quiz.settings.coCreators", &Settings::coCreatorsCanEdit);
  FieldName(page, "quiz.settings.scenarioName");
  CreatorUI::Field(
      page, "quiz.settings.scenarioName.placeholder", studio_->quiz().scenarioName.value_or(""),
      {this,
       [this](const std::string& typed) {
         // The field's limit counts what is typed, while Cut counts what ScriptName has made of
         // it, so both are needed. If nothing is left, the quiz gets no scenario name at all
         // instead of an empty one.
         const std::string name = Text::Cut(ScriptName(typed), LongestSettingName);
         Change([&](QuizDef& quiz) { quiz.scenarioName = name.empty() ? std::nullopt : std::optional(name); });
       }})
      .limit = LongestSettingName;
}

}  // namespace Quelt::Creator
