// The page on which one says what earns points.
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/panels/FormRows.h"
#include "base/Text.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Choices = std::vector<ScoreEventDef::Choice>;
using UI::QueltNumbers;

namespace {

constexpr float RuleLabels = 150;
// The order in the menu. BuildRule takes both the labels and the chosen id from this array, so
// they can't come apart.
constexpr std::array<std::string_view, 3> ForWhom{ScoreRule::ForPlayer, ScoreRule::ForTeam, ScoreRule::ForRoom};
constexpr auto AllRules = &ScoringSetup::rules;

std::string LabelOf(const Choices& choices, const std::string& id) {
  const auto found = std::ranges::find(choices, id, &ScoreEventDef::Choice::id);
  // Empty means that the id isn't among the choices any more. WhenWords treats this differently
  // for a target and for a detail.
  return found == choices.end() ? std::string() : found->label;
}

std::string WhenWords(const ScoreRule& rule) {
  const ScoreEventDef* event = ScoreEvents::Get(rule.when);
  // An event that isn't known here still gets a row, with its bare id as text, so that the rule
  // can be opened or deleted.
  if (!event) return rule.when;
  std::string words = QueltLoc::Get(event->LabelKey());
  if (!rule.target.empty() && event->targets) {
    std::string target = LabelOf(event->targets(), rule.target);
    // A rule may outlive what it points to. A lost target is named as deleted, since the rule
    // would otherwise seem to hold for any; a lost detail is just left out below.
    if (target.empty()) target = QueltLoc::Get("library.name.deleted");
    words = QueltLoc::Get("common.labelValue", {words, target});
  }
  if (!rule.detail.empty() && event->details) {
    const std::string detail = LabelOf(event->details(rule.target), rule.detail);
    if (!detail.empty()) words += " (" + detail + ")";
  }
  return words;
}

}  // namespace

void ScoreSetupPanel::BuildRules(Node& body) {
  modal_->title->SetText(QueltLoc::Get("score.rules.title"));
  CreatorUI::Hint(body, "score.rules.hint");
  Box& head = CreatorUI::Row(body, "Head", 10, 24);
  head.node().Get<RowLayout>()->SetPadding({14, 14, 0, 0});
  // The second numbers are shares of the width. The cells of each rule below use the same ones,
  // 1.5, 1.4, 0.9 and 0.8, and have to be changed with them to stay under their headings.
  const std::pair<const char*, float> columns[]{
      {"score.rules.when", 1.5f}, {"score.rules.change", 1.4f}, {"score.rules.skill", 0.9f}, {"score.rules.for", 0.8f}};
  for (const auto& [key, grow] : columns) {
    ::Label& label =
        CreatorUI::Words(head, Text::Upper(QueltLoc::Get(key)), TextRole::Overline, ColorRole::TextSecondary);
    label.SetWrap(false);
    Factory::Size(label, 10, 20, grow).SetMinWidth(0);
  }
  // These are the rules in force, which can include usual ones that the draft itself doesn't hold.
  const std::vector<ScoreRule> rules = ScoreEvents::Rules(*draft_);
  if (rules.empty()) {
    // An empty list with onlyRules set means that the maker has removed them all. Taking the mark
    // away brings the usual ones back.
    const bool deleted = draft_->onlyRules;
    CreatorUI::EmptyState(body, "tune", "score.rules.empty",
                          deleted ? "score.rules.empty.deleted" : "score.rules.empty.line", 260);
    if (deleted)
      CreatorUI::Button(body, "score.rules.usual", ButtonVariant::Secondary, "undo", {this, [this] {
                                                                                        draft_->onlyRules = false;
                                                                                        Changed();
                                                                                      }});
  }
  if (draft_->rules.empty() && !rules.empty()) CreatorUI::Hint(body, "score.rules.own");
  for (const ScoreRule& rule : rules) {
    const bool open = openRule_ == rule.id;
    // OwnRules runs first: the editor finds its rule by id in the draft, and a usual rule isn't
    // there before that. The id is captured as a copy, as the list of rules is gone when the click
    // comes.
    Box& row = Line(body, "Rule_" + rule.id, open, {this, [this, id = rule.id] {
                                                      OwnRules();
                                                      Unfold(openRule_, id);
                                                    }});
    Cell(row, WhenWords(rule), 10, 1.5f);
    const ScoreDef* score = draft_->Score(rule.score);
    const std::string name = score ? score->Name() : "";
    // The sign is written apart from the number, so that it can be a true minus: -2 becomes a
    // minus and 2, and 0 gets a plus and the colour of a gain.
    const std::string change = rule.useValue
                                   ? QueltLoc::Get("score.rules.itsValue", {name})
                                   : (rule.amount >= 0 ? "+" : "−") + NumberShown(std::abs(rule.amount)) + " " + name;
    CreatorUI::Tone(Cell(row, change, 10, 1.4f, true),
                    rule.useValue || rule.amount >= 0 ? ColorRole::Success : ColorRole::Danger);
    const SkillDef* skill = draft_->Skill(rule.skill);
    Cell(row, skill ? skill->Name() : QueltLoc::Get("score.rules.noSkill"), 10, 0.9f);
    Cell(row, QueltLoc::Get("score.for." + rule.forWho), 10, 0.8f);
    // The editor comes directly after its row. OnLateFrame relies on this to find it.
    if (open) BuildRule(body, rule);
  }
  CreatorUI::Button(body, "score.rules.addRule", ButtonVariant::Ghost, "add", {this, &ScoreSetupPanel::AddRule})
      .node()
      .name = "Add";
  HintApart(body, "score.rules.note");
}

void ScoreSetupPanel::BuildRule(Node& body, const ScoreRule& rule) {
  Box& card = CreatorUI::Card(body, "RuleEditor", ColorRole::SurfaceRaised, 12, 14, 8);
  Box& halves = CreatorUI::Row(card, "Halves", 32, -1, Align::UpperLeft);
  // half is the column that new rows go to. The helpers below hold it by reference, so setting it
  // to the other column later moves all that follows there.
  Box *when = &CreatorUI::Column(halves, "When", 8), *then = &CreatorUI::Column(halves, "Then", 8), *half = when;
  for (Box* one : {when, then}) Factory::Size(*one, 10, -1, 1);
  const auto drop = [&](std::string_view key, const Labels& labels, int chosen, auto set) {
    FormRows(*half, RuleLabels).Pick(key, labels, chosen, On<int>(AllRules, rule.id, set));
  };
  // One of these by its id; the first means any or none.
  const auto choose = [&](std::string_view key, const char* noneKey, const Choices& choices,
                          std::string ScoreRule::* which, bool clearsDetail) {
    // Both lists start with the entry for none, so a place in one fits the other. With the ids "",
    // "a" and "b", choosing place 2 writes "b", and place 0 empties the field.
    Labels labels{QueltLoc::Get(noneKey)}, ids{""};
    for (const auto& [id, label] : choices) {
      ids.push_back(id);
      labels.push_back(label);
    }
    drop(key, labels, CreatorLists::PlaceIn(ids, rule.*which, -1), [=](ScoreRule& one, int at) {
      one.*which = ids[static_cast<size_t>(at)];
      // A detail belongs to its target, so it means nothing once another one is chosen.
      if (clearsDetail) one.detail.clear();
    });
  };
  const auto number = [&](const char* key, const std::string& value, auto set) {
    Box& row = CreatorUI::LabelledRow(*half, key, RuleLabels, IfThere(std::string(key) + ".tip"));
    CreatorUI::Field(row, IfThere(std::string(key) + ".placeholder"), value,
                     On<const std::string&>(AllRules, rule.id, set), -1, true);
  };

  Labels events, eventIds;
  for (const ScoreEventDef& event : ScoreEvents::All()) {
    events.push_back(QueltLoc::Get(event.LabelKey()));
    eventIds.push_back(event.id);
  }
  drop("score.rules.event", events, CreatorLists::PlaceIn(eventIds, rule.when), [eventIds](ScoreRule& one, int at) {
    one.when = eventIds[static_cast<size_t>(at)];
    // Targets and details differ from event to event, so neither is carried over. Taking the
    // event's own value stays on just if the new event has one.
    one.target.clear();
    one.detail.clear();
    const ScoreEventDef* event = ScoreEvents::Get(one.when);
    one.useValue = one.useValue && event && !event->valueKey.empty();
  });
  const ScoreEventDef* event = ScoreEvents::Get(rule.when);
  if (event && event->targets)
    choose("score.rules.which", "score.rules.any", event->targets(), &ScoreRule::target, true);
  // The details are asked for by target, so there is nothing to choose from until one is set.
  if (event && event->details && !rule.target.empty())
    choose(event->detailKey, "score.rules.anyDetail", event->details(rule.target), &ScoreRule::detail, false);

  drop("score.rules.for", TextsOf("score.for.", ForWhom), CreatorLists::PlaceIn(ForWhom, rule.forWho),
       [](ScoreRule& one, int at) { one.forWho = ForWhom[static_cast<size_t>(at)]; });
  half = then;
  Labels scores;
  for (const ScoreDef& score : draft_->scores) scores.push_back(score.id);
  if (!scores.empty())
    drop("score.rules.score", ScoreNames(), CreatorLists::PlaceIn(scores, rule.score, -1),
         [scores](ScoreRule& one, int at) { one.score = scores[static_cast<size_t>(at)]; });
  if (event && !event->valueKey.empty())
    CreatorUI::SwitchRow(*half, "score.rules.useValue", event->valueKey, rule.useValue,
                         On<bool>(AllRules, rule.id, [](ScoreRule& one, bool on) { one.useValue = on; }));
  // The event's value takes the place of a fixed amount, so the field is hidden while that is on.
  if (!rule.useValue)
    number("score.rules.amount", NumberShown(rule.amount),
           [](ScoreRule& one, const std::string& typed) { QueltNumbers::TryParse(typed, one.amount); });
  Choices skills;
  for (const SkillDef& skill : draft_->skills) skills.push_back({skill.id, skill.Name()});
  choose("score.rules.skill", "score.rules.noSkill", skills, &ScoreRule::skill, false);
  // Zero stands for "not set" and is shown as an empty field. A typed -3 becomes 0.
  if (!rule.skill.empty())
    number("score.rules.possible", rule.possible > 0 ? NumberShown(rule.possible) : "",
           [](ScoreRule& one, const std::string& typed) { one.possible = std::max(QueltNumbers::Parse(typed), 0.0f); });
  DeleteButton(card, "score.rules.delete", AllRules, rule.id);
}

// Points that count without a rule become rules, so that the maker's first own rule takes nothing away.
void ScoreSetupPanel::OwnRules() {
  if (draft_->onlyRules) return;
  // Read before onlyRules is set, since from then on the usual rules no longer count and there
  // would be none to copy. Rules that the draft already has stay as they are.
  if (draft_->rules.empty()) draft_->rules = ScoreEvents::Rules(*draft_);
  draft_->onlyRules = true;
  Changed();
}

void ScoreSetupPanel::AddRule() {
  // The usual rules have to be in the draft before the new one joins them, or it would be the only
  // one left.
  OwnRules();
  ScoreRule rule;
  rule.id = Merge::NewId("rule_");
  // The first event is read just if there is one and the preferred id isn't known; an empty list
  // falls back to that id.
  rule.when = ScoreEvents::Get("quiz.right") || ScoreEvents::All().empty() ? "quiz.right" : ScoreEvents::All()[0].id;
  if (!draft_->scores.empty()) rule.score = draft_->scores[0].id;
  // Taken before the rule is moved into the draft, as its id can't be relied on after that.
  openRule_ = rule.id;
  addedRule_ = true;
  draft_->rules.push_back(std::move(rule));
  Changed();
}

// What is chosen far down has its settings at the top. A new rule stands below all others, and the button above them.
void ScoreSetupPanel::OnLateFrame() {
  // The mark is cleared last in this test, so it outlasts the frames in which there is no modal or
  // a redraw is still due.
  if (modal_ && !redraw_ && std::exchange(choseBadge_, false)) {
    const Node* editor = modal_->body->node().Find("BadgeEditor");
    // The new nodes have no right positions until the layout has run, and scrolling needs those.
    Layout::Update();
    if (auto* list = editor ? editor->Above<ScrollView>() : nullptr) list->Show(*editor->Get<Box>());
  }
  Node* rule = addedRule_ && modal_ ? modal_->body->node().Find("Rule_" + openRule_) : nullptr;
  // addedRule_ is still set here, so the next frame tries again.
  if (!rule) return;  // it isn't built yet
  addedRule_ = false;
  Layout::Update();
  ScrollView* view = rule->Above<ScrollView>();
  if (!view) return;
  const auto& rows = rule->parent()->children();
  const auto editor = std::ranges::find(rows, rule) + 1;  // below it
  // The editor is scrolled to first and the row after it, so if both don't fit, it is the row that
  // is sure to be seen.
  if (editor < rows.end()) view->Show(*(*editor)->Get<Box>());
  view->Show(*rule->Get<Box>());
}

}  // namespace Quelt::Creator
