// The page on which one makes badges.
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/making/panels/CreatorLinks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Choices = std::vector<ScoreEventDef::Choice>;
using UI::QueltNumbers;

namespace {

constexpr float LabelWidth = 190;
// Tells the shared helpers which list of the setup to work on. They are given a badge's id along
// with it, not the badge itself.
constexpr auto All = &ScoringSetup::badges;

bool IsScore(const BadgeDef& badge) { return badge.when == BadgeDef::ScoreReaches; }

// The targets that the badge's condition can look at.
Choices TargetsOf(const BadgeDef& badge, const ScoringSetup& setup) {
  // Scores come from the draft, so one that was just added can be chosen at once. Other conditions
  // list their own targets. The list stays empty if the condition isn't registered or isn't about
  // anything in particular.
  Choices choices;
  if (IsScore(badge)) {
    for (const ScoreDef& score : setup.scores) choices.push_back({score.id, score.Name()});
  } else if (const BadgeCondition* condition = ScoreEvents::Condition(badge.when); condition && condition->targets) {
    choices = condition->targets();
  }
  return choices;
}

std::string Sentence(const BadgeDef& badge, const ScoringSetup& setup) {
  const Choices targets = TargetsOf(badge, setup);
  // The target is kept as an id and may have been deleted since; the sentence then says so instead
  // of leaving a gap.
  const auto target = std::ranges::find(targets, badge.target, &ScoreEventDef::Choice::id);
  // The text's key is made from the condition, so every condition needs a text of its own under
  // this prefix. Each one gets both the target and the number and can leave out what it doesn't
  // need.
  return QueltLoc::Get(
      "score.badge.says." + badge.when,
      {target == targets.end() ? QueltLoc::Get("library.name.deleted") : target->label, NumberShown(badge.n)});
}

// The conditions whose features are in this program.
std::vector<std::string> ConditionsNow() {
  std::vector<std::string> all;
  for (const std::string when : BadgeDef::Conditions) {
    // Scores and scripts are handled by this page itself, so they are offered even where
    // ScoreEvents knows no such condition. The others appear only if their feature has registered
    // one.
    if (when == BadgeDef::ScoreReaches || when == BadgeDef::Script || ScoreEvents::Condition(when)) all.push_back(when);
  }
  return all;
}

}  // namespace

void ScoreSetupPanel::BuildBadges(Node& body) {
  modal_->title->SetText(QueltLoc::Get("score.badges.title"));
  CreatorUI::Hint(body, "score.badges.hint");
  Box& two = CreatorUI::Row(body, "Two", 22, -1, Align::UpperLeft);
  Box& list = CreatorUI::Column(two, "List", 10);
  Factory::Size(list, 10, -1, 1);
  // Also brings the selection back in order: if the open badge no longer exists, for example after
  // it was deleted, the first one opens in its place.
  if (draft_->badges.empty())
    CreatorUI::EmptyState(list, "celebration", "score.badges.empty", "score.badges.empty.line", 260);
  else if (!draft_->Badge(openBadge_))
    openBadge_ = draft_->badges[0].id;
  for (const BadgeDef& badge : draft_->badges) {
    Box& card = ListRow(list, "Badge_" + badge.id, 76);
    ShowChosen(card, badge.id == openBadge_);
    ScoreHud::BadgeIcon(card, badge, 52, true);
    Box& words = CreatorUI::Column(card, "Words", 3);
    Factory::Size(words, 10, -1, 1);
    // Tags are off here and in the sentence below, so that a name with angle brackets appears as
    // it was typed.
    CreatorUI::Words(words, badge.Name(), TextRole::BodyStrong).SetTags(false);
    CreatorUI::Words(words, Sentence(badge, *draft_), TextRole::Caption, ColorRole::TextSecondary).SetTags(false);
    CreatorUI::Label(card, badge.secret ? "score.badges.secret" : "score.badges.greyed", TextRole::Caption,
                     ColorRole::TextMuted)
        .SetWrap(false);
    // Keeps a copy of the id, not a reference to the badge, as the draft's list can change before
    // the click. The click itself only notes the choice and asks for a redraw.
    card.node().Add<Button>().clicked.Listen(Action<>(this, [this, id = badge.id] {
      openBadge_ = id;
      redraw_ = choseBadge_ = true;
    }));
  }
  CreatorUI::Button(list, "score.badges.add", ButtonVariant::Ghost, "add", {this, &ScoreSetupPanel::AddBadge})
      .node()
      .name = "Add";
  // Looked up by id, because the selection may have changed above. An empty draft has none, and
  // then no editor is built.
  if (const BadgeDef* badge = draft_->Badge(openBadge_)) BuildBadge(two, *badge);
}

void ScoreSetupPanel::BuildBadge(Node& parent, const BadgeDef& badge) {
  Box& card = CreatorUI::Card(parent, "BadgeEditor", ColorRole::SurfaceRaised, 16, 20, 10);
  Factory::Size(card, 10, -1, 1);
  FieldName(card, "score.badges.symbol");
  Box& icons = CreatorUI::Grid(card, "Icons", {44, 44}, 8);
  icons.node().Get<QueltGridFit>()->rows = QueltGridFit::Rows::Even;
  for (const std::string_view icon : BadgeIcons) {
    // The shared callback expects a place in a list, which a button doesn't have; it is called
    // with 0, and the number is ignored.
    const auto choose = On<int>(All, badge.id, [icon](BadgeDef& one, int) { one.icon = icon; });
    CreatorUI::IconButton(icons, "Icon_" + std::string(icon), icon, "", Action<>(this, [choose] { choose(0); }),
                          ControlSize::Medium, ButtonVariant::Secondary)
        .SetSelected(badge.icon == icon);
  }
  NameField(card, "score.badges.name", All, badge);
  CreatorUI::Swatches(
      CreatorUI::LabelledRow(card, "score.setup.colour", LabelWidth),
      {CreatorUI::Palette.begin(), CreatorUI::Palette.end()}, badge.color,
      On<const std::string&>(All, badge.id, [](BadgeDef& one, const std::string& to) { one.color = to; }), 22);
  // The list is copied into the callback below, so that the chosen place is read from the same
  // list that was shown.
  const std::vector<std::string> conditions = ConditionsNow();
  Drop(card, "score.badges.when", TextsOf("score.badge.when.", conditions),
       CreatorLists::PlaceIn(conditions, badge.when),
       On<int>(All, badge.id,
               [conditions, this](BadgeDef& one, int at) {
                 // The new condition has to be set first, since TargetsOf reads it to find the
                 // targets.
                 one.when = conditions[static_cast<size_t>(at)];
                 const Choices targets = TargetsOf(one, *draft_);
                 // The old target belongs to another kind of thing, a score perhaps where a quiz
                 // is now meant, so the first new one replaces it. With nothing to choose from it
                 // is left empty.
                 one.target = targets.empty() ? "" : targets[0].id;
               }),
       LabelWidth);
  BuildCondition(card, badge);
  // The flag serves as the place in the list: false is the first text and true the second. The
  // order of the two texts must therefore match the test for 1 in the callback, here and in the
  // next choice.
  Drop(card, "score.badges.before",
       {QueltLoc::Get("score.badges.before.greyed"), QueltLoc::Get("score.badges.before.secret")}, badge.secret,
       On<int>(All, badge.id, [](BadgeDef& one, int at) { one.secret = at == 1; }), LabelWidth);
  Drop(card, "score.badges.to", {QueltLoc::Get("score.badges.to.player"), QueltLoc::Get("score.badges.to.team")},
       badge.team, On<int>(All, badge.id, [](BadgeDef& one, int at) { one.team = at == 1; }), LabelWidth);
  DeleteButton(card, "score.badges.delete", All, badge.id);
}

void ScoreSetupPanel::BuildCondition(Node& card, const BadgeDef& badge) {
  // Such a badge is given by a block and not by a condition, so there is no target or number to
  // set, only a way to the blocks.
  if (badge.when == BadgeDef::Script) {
    CreatorLinks::ToFlow(card, "score.badges.byScript");
    return;
  }
  const BadgeCondition* condition = ScoreEvents::Condition(badge.when);
  const Choices targets = TargetsOf(badge, *draft_);
  // Two lists in step: the place chosen among the labels is used to read the id.
  Labels ids, labels;
  for (const auto& [id, label] : targets) {
    ids.push_back(id);
    labels.push_back(label);
  }
  // An empty key means that the condition has nothing to choose, and no list is shown.
  const std::string key = IsScore(badge) ? "score.badges.score" : condition ? condition->targetKey : "";
  if (!key.empty()) {
    const auto choose =
        On<int>(All, badge.id, [ids](BadgeDef& one, int at) { one.target = ids[static_cast<size_t>(at)]; });
    // It may be older than the first thing that it can be about.
    if (badge.target.empty() && !ids.empty() && !ids[0].empty()) choose(0);
    // The -1 stands for a target that isn't in the list any more, so that no other one looks
    // chosen.
    Drop(card, key, labels, CreatorLists::PlaceIn(ids, badge.target, -1), choose, LabelWidth);
    if (targets.empty()) CreatorUI::Hint(card, "score.badges.noneYet");
  }
  const bool minutes = badge.when == BadgeDef::ListUnder;
  // Only these two conditions use the number: as the value that a score has to reach, or as the
  // minutes for a list. The rest end here.
  if (!IsScore(badge) && !minutes) return;
  Box& row = CreatorUI::LabelledRow(card, minutes ? "score.badges.minutes" : "score.badges.n", LabelWidth);
  CreatorUI::Field(row, "", NumberShown(badge.n),
                   On<const std::string&>(All, badge.id,
                                          [](BadgeDef& one, const std::string& typed) {
                                            float number = 0;
                                            // Text that isn't a number leaves the old value as it
                                            // was, and a negative one becomes 0: "abc" changes
                                            // nothing, "-5" gives 0.
                                            if (QueltNumbers::TryParse(typed, number)) one.n = std::max(number, 0.0f);
                                          }),
                   140, true);
}

void ScoreSetupPanel::AddBadge() {
  BadgeDef badge;
  // Taken before the badge is added, as both the colour and the name below count from it.
  const size_t count = draft_->badges.size();
  badge.id = Merge::NewId("badge_");
  // Starts three places into the palette and goes round: with 2 badges there already, the new one
  // takes place 5, or the remainder if the palette is shorter.
  badge.color = CreatorUI::Palette[(count + 3) % CreatorUI::Palette.size()];
  badge.name.Set(language_, QueltLoc::Get("score.badges.badgeN", {static_cast<int>(count) + 1}));
  // The id has to be copied before the badge is moved into the draft two lines on.
  openBadge_ = new_ = badge.id;
  choseBadge_ = true;
  draft_->badges.push_back(std::move(badge));
  Changed();
}

}  // namespace Quelt::Creator
