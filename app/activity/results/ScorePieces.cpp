// Pieces that all screens about scores share.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/ScoreHud.h"
#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Text.h"
#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/canvas/Layout.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {
// Shares of points matter while there are few.
std::string Rounded(float value) {
  // 2.25 keeps its decimals while 12.25 becomes 12. The size is compared without its sign, so
  // losses are rounded like gains.
  constexpr float Few = 10;
  return QueltNumbers::Say(value, std::abs(value) < Few ? "0.##" : "0");
}
}  // namespace

// Money has two decimals whatever its size. A bar tells its share instead of its value: a share of
// 0.72 reads as 72 percent.
std::string ScoreHud::Words(const ScoreDef& score, float value) {
  if (score.shown == ScoreDef::Money) return Numbers::Format(value, "N2") + " €";
  if (score.shown == ScoreDef::Bar) return Percent(score.Share(value) * 100);
  return Rounded(value);
}

// The sign is written here, so Rounded gets the bare size; otherwise a loss would carry two signs.
std::string ScoreHud::Change(float by) { return (by > 0 ? "+" : "−") + Rounded(std::abs(by)); }

std::string ScoreHud::Percent(float level) {
  // NaN means that nothing counted yet. It has to be caught before the rounding, as there is no
  // whole number for it.
  return std::isnan(level) ? "-" : QueltLoc::Get("unit.percent", {Numbers::RoundToInt(level)});
}

std::string ScoreHud::Ordinal(int place) {
  // The first three places have texts of their own; from the fourth on they share one that gets
  // the number, so 5 asks for score.ordinal.n.
  return QueltLoc::Get(place <= 3 ? "score.ordinal." + std::to_string(place) : "score.ordinal.n", {place});
}

::Label& ScoreHud::Paint(::Label& words, Color colour) {
  // Switched off before the colour is set, or the theme could paint over it. The label must carry
  // a QueltThemedText, as there is no check.
  words.node().Get<UI::QueltThemedText>()->manageColor = false;
  words.SetColor(colour);
  return words;
}

Box& ScoreHud::Tile(Node& row, std::string_view value, std::string_view caption) {
  // The tile's own caption stays empty and one is added below, so that a long name can take two
  // lines before it is cut.
  Box& tile = CreatorUI::StatTile(row, value, {});
  ::Label& words = CreatorUI::Words(tile, caption, TextRole::BodySmall, ColorRole::TextSecondary);
  words.SetWrap(true).SetMaxLines(2).SetTags(false).SetOverflow(Overflow::Ellipsis);
  return tile;
}

// level runs from 0 to 100, or is NaN where nothing counted yet.
void ScoreHud::SkillBar(Node& parent, const SkillDef& skill, float level) {
  Box& column = CreatorUI::Column(parent, "Skill_" + skill.id, 4);
  Factory::Size(column, -1, -1, 1);
  Box& top = CreatorUI::Row(column, "Top", 8, 22);
  ::Label& name = CreatorUI::Words(top, skill.Name());
  name.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::FillWidth(name);
  CreatorUI::Words(top, Percent(level), TextRole::BodyStrong).SetWrap(false);
  // The bar wants a share, so 72 becomes 0.72. NaN must not reach it: the track is then empty,
  // next to the "-" of Percent.
  UI::ProgressBar::Add(column, "Track", std::isnan(level) ? 0 : level / 100).SetColor(skill.Colour());
}

Box& ScoreHud::Stars(Node& parent, const GradeResult& grade, float size) {
  constexpr int All = 3;
  constexpr Color Gold{0.98f, 0.75f, 0.14f, 1}, Amber{0.6f, 0.36f, 0.05f, 1};  // alone, gold can't be seen on cream
  Box& row = CreatorUI::Row(parent, "Stars", std::round(size / 7), size, Align::MiddleRight);
  for (int i = 0; i < All; ++i) {
    // With two stars, i = 0 and 1 are full and the last is an outline. More than three fill the
    // row, zero or less leaves it to outlines.
    const bool full = i < grade.stars;
    Image& star = CreatorUI::Dot(row, full ? Gold : UI::QueltPaper::Legible(row, Amber).WithAlpha(0.5f), size);
    star.SetSprite(full ? CreatorShapes::Star() : CreatorShapes::StarOutline());
    if (full) Factory::Stretch(CreatorUI::Dot(star.node(), Amber, size).SetSprite(CreatorShapes::StarOutline()).box());
    star.node().name = "Star";
    // Needed for the tip, which appears on whichever star is pointed at.
    star.pointerTarget = true;
    UI::QueltTooltipTarget::Explain(&star, {})->SetText(grade.words);
  }
  return row;
}

void ScoreHud::BadgeIcon(Node& parent, const BadgeDef& badge, float size, bool earned) {
  const Color ground = earned ? badge.Colour() : UI::QueltPaper::At(parent, ColorRole::SurfaceRaised).WithAlpha(0.7f);
  Image& dot = CreatorUI::Dot(parent, ground, size);
  dot.node().name = "Badge_" + badge.id;
  // A secret badge shows a question mark and a general tip until it is earned, so neither icon nor
  // name gives it away.
  const bool hidden = badge.secret && !earned;
  if (hidden) {
    ::Label& mark = CreatorUI::Words(dot.node(), "?", TextRole::Subheading, ColorRole::TextMuted);
    CreatorUI::Loose(mark.node());
    mark.SetAlign(AlignX::Center, AlignY::Middle);
    Factory::Stretch(mark.box());
    // The mark lies over the whole dot and would otherwise catch the pointer meant for the dot's
    // tip.
    mark.pointerTarget = false;
  } else {
    Image& icon = CreatorUI::Icon(dot.node(), badge.icon, size / 2, ColorRole::TextMuted);
    CreatorUI::Loose(icon.node());
    icon.box()
        .SetAnchors({0.5f, 0.5f})
        .SetPivot({0.5f, 0.5f})
        .SetAnchoredPosition({})
        .SetSizeDelta({size / 2, size / 2});
    // An earned badge has its own colour as ground, so the icon gets a fixed dark tone in place of
    // the theme's muted one.
    if (earned) icon.SetColor({0.07f, 0.1f, 0.14f, 1});
  }
  dot.pointerTarget = true;
  UI::QueltTooltipTarget::Explain(&dot, {})->SetText(hidden ? QueltLoc::Get("score.badge.secret") : badge.Name());
}

void ScoreHud::Badges(Node& parent, const std::vector<BadgeDef>& all, const std::vector<std::string>& earned,
                      float size) {
  const auto has = [&](const BadgeDef& badge) { return std::ranges::count(earned, badge.id) > 0; };
  // Counts badges of the setup that were earned, not the ids in earned: an id whose badge is no
  // longer in the setup can't push the count above the total.
  const int count = static_cast<int>(std::ranges::count_if(all, has));
  CreatorUI::Words(parent, Text::Upper(QueltLoc::Get("score.card.badgesOf", {count, static_cast<int>(all.size())})),
                   TextRole::Overline, ColorRole::TextSecondary)
      .node()
      .Add<BelongsTo>()
      .side = BelongsTo::Part;
  Box& grid = CreatorUI::Grid(parent, "Badges", {size, size}, 10);
  for (const BadgeDef& badge : all) BadgeIcon(grid, badge, size, has(badge));
  std::vector<std::string> names;
  // Lists only what was earned, so secret badges stay unnamed here too.
  for (const BadgeDef& badge : all | std::views::filter(has)) names.push_back(badge.Name());
  if (names.empty()) return;
  CreatorUI::Words(parent, Text::Join(names, "  ·  "), TextRole::Caption, ColorRole::TextSecondary)
      .SetWrap(true)
      .SetTags(false);
}

bool ScoreHud::ShowsPlaces(When when) {
  // During play this setting decides alone. In the results it is enough for a yes, and a no leads
  // on to the role and the leaderboard.
  if (QueltScore::Visibility().others || when == When::Playing) return QueltScore::Visibility().others;
  const RoleDef* role = QueltPlayers::RoleDefOf();
  // Without a role nothing is forbidden.
  const bool forbidden =
      role && (role->can.seesScores == RoleCan::ScoresOwn || role->can.seesScores == RoleCan::ScoresNone);
  return !forbidden && !QueltScore::Setup().leaderboard.by.empty();
}

// The rank is only asked for where it may be shown; 0 then serves both for hidden and for no
// place.
int ScoreHud::Place(When when) { return ShowsPlaces(when) ? QueltScore::Rank() : 0; }

std::string ScoreHud::PlaceWords(When when) {
  const int place = Place(when);
  const std::vector<QueltScore::Entry> board = QueltScore::Board();
  // Covers both meanings of 0 from Place, and a board with a single entry.
  if (!place || board.size() < 2) return {};  // nobody to compare with
  const ScoreDef* by = QueltScore::Setup().Score(QueltScore::Setup().leaderboard.by);
  std::string words =
      QueltLoc::Get("score.card.place", {Ordinal(place), static_cast<int>(board.size()), by ? by->Name() : ""});
  // Somebody with as many has another place: one wonders why.
  const auto mine = std::ranges::find(board, true, &QueltScore::Entry::mine);
  // Before can order two entries of equal value. With two at 40 points in places 1 and 2, both get
  // the extra sentence; entries that neither precede nor follow each other don't set it off. One's
  // own entry is tested too, which relies on it not being Before itself.
  if (mine != board.end() && std::ranges::any_of(board, [&](const QueltScore::Entry& one) {
        return one.value == mine->value && (one.Before(*mine) || mine->Before(one));
      }))
    words += " " + QueltLoc::Get("score.card.place.first");
  return words;
}

// Adds no node when there are no words, so callers needn't ask ShowsPlaces first.
void ScoreHud::PlaceLine(Node& parent, When when) {
  const std::string words = PlaceWords(when);
  if (words.empty()) return;
  const bool ends = when == When::Results;  // then it is the news
  CreatorUI::Words(parent, words, ends ? TextRole::Heading : TextRole::Body,
                   ends ? ColorRole::TextPrimary : ColorRole::TextSecondary)
      .node()
      .name = "Place";
}

}  // namespace Quelt::Creator
