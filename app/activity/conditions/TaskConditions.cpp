/*
 * Keeps one shared object for each kind of condition, and builds on them the rows, titles and
 * checks that task editors use. A TaskCondition holds only the id of its kind, which Get turns
 * into the object, with "script" standing in for unknown ids. TitleFor and ProblemOf both go
 * through Get, and Choose tries out options by asking ProblemOf about each, so a "script" kind
 * must be registered before any of them runs.
 */
#include "app/activity/conditions/TaskConditions.h"

#include <algorithm>
#include <array>

#include "app/activity/conditions/PresenceInPlay.h"
#include "app/interface/kit/InLanguage.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LabelWidth = 120;

// Conditions about people's deeds in the space come first, then those of other features, then those that need other
// tasks or a script.
int RankOf(const ITaskCondition& kind) {
  // The place in this list is the rank: "use" gets 2. `Others` must stay above the last place, 8,
  // if kinds are added here.
  constexpr std::array First{"reach", "talk", "use", "look", "put", "carry", "hunt", "quiz", "dialogue"};
  constexpr int Others = 50, Tasks = 100, Script = 101;
  const auto found = std::ranges::find(First, kind.Id());
  if (found != First.end()) return static_cast<int>(found - First.begin());
  return kind.Id() == "tasks" ? Tasks : kind.Id() == TaskCondition::Script ? Script : Others;
}

}  // namespace

void TaskConditions::Register(std::shared_ptr<const ITaskCondition> kind) {
  // The replacement goes to the end of the list, which can move it among kinds of equal rank.
  // References that Get or All gave out for the old one may dangle afterwards.
  std::erase_if(kinds_.Get(), [&](const auto& known) { return known->Id() == kind->Id(); });
  kinds_->push_back(std::move(kind));
}

const ITaskCondition& TaskConditions::Get(std::string_view id) {
  const ITaskCondition* script = nullptr;
  for (const auto& kind : kinds_.Get()) {
    if (kind->Id() == id) return *kind;
    // Noted in passing, so that an unknown id needs no second search.
    if (kind->Id() == TaskCondition::Script) script = kind.get();
  }
  Expect(script, "scripts can always close a task");
  return *script;
}

std::vector<const ITaskCondition*> TaskConditions::All() {
  std::vector<const ITaskCondition*> all;
  for (const auto& kind : kinds_.Get()) all.push_back(kind.get());
  std::ranges::stable_sort(all, {}, [](const ITaskCondition* kind) { return RankOf(*kind); });
  return all;
}

void TaskConditions::Pick(Node& page, const Field& asked, Options options, const std::string& now,
                          Action<const std::string&> choose, std::string_view noneKey) {
  Box& row = CreatorUI::LabelledRow(page, asked.labelKey, LabelWidth);
  // Has to come before the check for emptiness: with a none option there is always something to
  // choose, and the way to the maker isn't offered.
  if (!noneKey.empty()) options.insert(options.begin(), {.id = "", .words = QueltLoc::Get(noneKey)});
  if (options.empty()) {
    if (!CreatorLinks::ToMaker(row, asked.list))
      CreatorUI::Label(row, "objectives.field.nothingHere", TextRole::BodySmall, ColorRole::TextMuted);
    return;
  }
  // Looked up before the options are moved into the field. An id that is gone, such as that of a
  // deleted quiz, then reads as not chosen.
  const bool known = std::ranges::count(options, now, &CreatorPick::Option::id);
  QueltButton& field = CreatorPick::Field(row, std::move(options), now, std::move(choose));
  if (!known) field.label->SetText(QueltLoc::Get("objectives.field.notChosen"));
}

void TaskConditions::Number(Node& page, std::string_view labelKey, float now, Action<float> typed,
                            std::string_view unitKey) {
  constexpr float Most = 1e6f;
  FormRows(page, LabelWidth).Number(labelKey, now, 0, Most, typed, unitKey);
}

std::string TaskConditions::NameOf(const Options& options, std::string_view id) {
  const auto found = std::ranges::find(options, id, &CreatorPick::Option::id);
  return found == options.end() ? QueltLoc::Get("objectives.field.notChosen") : found->words;
}

std::string TaskConditions::TitleFor(const TaskCondition& condition, std::string_view language) {
  const UI::InLanguage spoken(language);
  const ITaskCondition& kind = Get(condition.kind);
  // Asks the kind that was found, not `condition.kind`, so that an unknown kind, which falls back
  // to "script", gets no title either.
  if (kind.Id() == TaskCondition::Script || kind.Id() == "tasks") return {};
  const std::string words = kind.Summary(condition);
  // A summary has no other sign of a missing target than the placeholder words in it, such as
  // those from NameOf. They are fetched while `spoken` lives, like the summary, so both are in the
  // same language.
  const auto says = [&](const char* key) { return words.find(QueltLoc::Get(key)) != words.npos; };
  const bool isUnknown =
      says("objectives.field.notChosen") || says("library.name.coming") || says("library.name.deleted");
  return isUnknown ? std::string() : words;
}

std::string TaskConditions::ProblemOf(const TaskCondition& condition) {
  const ITaskCondition& kind = Get(condition.kind);
  std::string problem = kind.Problem(condition);
  const std::string target = kind.TargetOf(condition);
  // What the kind itself reports goes first. Only things in the space can be hidden: "object:17"
  // is looked up as "17", and other targets end here.
  if (!problem.empty() || !(target.starts_with("object:") || target.starts_with("char:"))) return problem;
  const RuntimeMadeObject* thing = RuntimeMadeObject::WithId(target.substr(target.find(':') + 1));
  // Relies on the values of Presence::Is rising with how much is there. A thing that isn't found
  // adds no problem; that is left to the kind's own Problem.
  return thing && PresenceInPlay::Of(*thing) < kind.Needs() ? "check.task.hidden" : "";
}

void TaskConditions::SortByName(Options& options) {
  std::ranges::stable_sort(options, {}, &CreatorPick::Option::words);
}

void TaskConditions::Keep(Options& options, std::string_view chosen, const std::string& name) {
  if (!chosen.empty() && !std::ranges::count(options, chosen, &CreatorPick::Option::id))
    options.push_back({.id = std::string(chosen), .words = name});
}

void TaskConditions::Choose(TaskCondition& condition, std::optional<std::string> TaskCondition::* field,
                            const Options& options) {
  if (condition.*field && std::ranges::count(options, *(condition.*field), &CreatorPick::Option::id)) return;
  const auto rank = [&](const CreatorPick::Option& option) {
    // Written into the condition itself, since ProblemOf judges it as a whole. The last line of
    // the method replaces these trial values.
    condition.*field = option.id;
    // Being doable outweighs being here: 3 for both, 2 for doable elsewhere, 1 for here but not
    // doable, 0 for neither.
    return (ProblemOf(condition).empty() ? 2 : 0) + (option.here ? 1 : 0);
  };
  std::optional<std::string> best;
  int most = -1;
  for (const CreatorPick::Option& option : options) {
    const int now = rank(option);
    // Only a higher rank replaces the best, so the first of equals stays: ranks 1, 2, 2, 3 end
    // with the fourth, 1, 2, 2 with the second. Starting at -1 lets even a 0 be taken; without
    // options the field is emptied.
    if (now > most) best = option.id;
    most = std::max(most, now);
    if (most == 3) break;
  }
  condition.*field = best;
}

}  // namespace Quelt::Creator
