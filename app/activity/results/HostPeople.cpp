/*
 * Keeps a live table of everybody in the room who isn't a host, with a strip of figures and a
 * search field, and hands whoever is chosen to HostHelp. Network events only note who is stale;
 * Refresh, called each frame, rebuilds the table if the setup or the quiz calls for it, brings
 * stale rows up to date, then counts and sorts. Headings, cells and updates go through the columns
 * in the same order, so a new column has to go into BuildHead, RowOf and Update alike. Build has
 * to come first, as Refresh does nothing without rows.
 */
#include "app/activity/results/HostPeople.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/results/HostHelp.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/scoring/AverageOf.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/PanelCards.h"
#include "app/people/players/PlayerFace.h"
#include "base/Text.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using Score = QueltScore;

namespace {

// BuildHead and RowOf take their widths from here, so that each heading stands above its cells.
constexpr float RowHeight = 32, BetweenRows = 3, Number = 100, OutOf = 176, Least = 10, NameGrows = 1.1f,
                TaskGrows = 1.4f, MarkSize = 18, Face = 28, Margin = 14;
constexpr int HeadLines = 3;  // trainers name the scores, often with several words
constexpr size_t MostScores = 3;

// Whether the pointer is over a list: nothing moves under it.
class PointerInside final : public Component, public EnterHandler, public ExitHandler {
 public:
  bool inside = false;
  void OnPointerEnter(PointerEvent&) override { inside = true; }
  void OnPointerExit(PointerEvent&) override { inside = false; }
  // The list is hidden while nobody is in it. If this stayed true then, Sort would go on holding
  // back the order with no pointer there.
  void OnDisable() override { inside = false; }
};

// The first three scores that aren't the room's: of Room, Team, Person, Person, Person the second
// to the fourth. The pointers lead into the setup, which may change, so callers ask again each
// time and keep none.
std::vector<const ScoreDef*> Columns() {
  std::vector<const ScoreDef*> columns;
  for (const ScoreDef& score : Score::Setup().scores) {
    if (score.scope != ScoreDef::Room && columns.size() < MostScores) columns.push_back(&score);
  }
  return columns;
}

struct Look {
  const char *icon, *key;
  ColorRole role;
};
// The state is the index, so the entries have to stand in the order of HostWork::State. An empty
// icon means that the mark stays invisible.
const Look& LookOf(HostWork::State state) {
  static const Look looks[]{{"front_hand", "score.host.needHelp", ColorRole::Warning},
                            {"cloud_off", "score.host.away", ColorRole::TextSecondary},
                            {"", "score.host.atWork", ColorRole::TextPrimary},
                            {"check_circle", "score.host.done", ColorRole::Success}};
  return looks[state];
}

::Label& Column(Node& row, std::string_view words, float width, float grow, bool right) {
  ::Label& label = CreatorUI::Words(row, words, TextRole::BodySmall);
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  label.SetAlign(right ? AlignX::Right : AlignX::Left, AlignY::Middle);
  label.pointerTarget = false;
  // A column that grows may also shrink to nothing and end in an ellipsis; one of fixed width
  // never gets narrower, or the figures would no longer stand below each other.
  Factory::Size(label, width, -1, grow).SetMinWidth(grow > 0 ? 0 : width);
  return label;
}

}  // namespace

// Touches the label only when the words differ from the last ones; both begin empty, so they agree
// from the start. A cell without a label, such as skills where the setup has none, is passed over,
// and Update needn't ask.
void HostPeople::Cell::Say(std::string words) {
  if (!label || words == said) return;
  label->SetText(words);
  said = std::move(words);
}

HostPeople::HostPeople(Studio& studio) : studio_(studio), help_(Make<HostHelp>(studio)) {
  // The events only take notes. However many changes arrive between two frames, a person's row is
  // updated once, in the next Refresh.
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(this, [this](RoomPlayer* player, const RoomTable&) {
    if (player) stale_.insert(player->person);
  }));
  const Action<RoomPlayer&> all(this, [this](RoomPlayer&) { allStale_ = true; });
  for (auto* event : {&Net::PlayerArrived, &Net::PlayerLeft, &Net::AwayChanged}) (*event)->Listen(all);
}

std::vector<RoomPlayer*> HostPeople::People() {
  std::vector<RoomPlayer*> people;
  for (RoomPlayer* player : Net::EveryoneNow()) {
    if (!QueltPlayers::IsHost(player)) people.push_back(player);
  }
  return people;
}

// ---- the page

void HostPeople::Build() {
  BuildTable();
  if (!CreatorUI::InUse(studio_.details())) Choose(chosen_);
}

void HostPeople::SetupChanged() { setupChanged_ = true; }

// The field for a message to a learner stands beside the table, so that a rebuild doesn't touch it.
void HostPeople::BuildTable() {
  // Read before the strip is cleared, because the old field goes with it; the text is put into the
  // new one below.
  const std::string searched = search_ ? search_->text() : "";
  hasQuiz_ = HostWork::HasQuiz();
  setupChanged_ = false;
  // These hold on to nodes that are cleared next. With order_ empty, Sort also puts the new rows
  // in place at once, even under the pointer.
  all_.clear();
  figures_.clear();
  order_.clear();
  Node& stage = studio_.stage();
  CreatorUI::Clear(stage);
  Box& table = CreatorUI::Column(stage, "Table", 0, {14, 14, 10, 0});
  Factory::Stretch(table);
  BuildHead(table);
  CreatorUI::List list = CreatorUI::Scroll(table, "Rows");
  Factory::Size(list.view.node(), -1, -1, 1, 1);
  list.content.node().Get<ColumnLayout>()->SetSpacing(BetweenRows);
  list.view.node().Add<PointerInside>();
  rows_ = list.content;
  nobody_ = CreatorUI::EmptyState(table, "groups", "score.host.nobody", "score.host.nobody.line", 320).node();

  Node& strip = studio_.strip();
  CreatorUI::Clear(strip);
  const auto small = [](Box& part, std::string_view words) {
    CreatorUI::Words(part, words, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(false).SetTags(false);
  };
  const auto figure = [&](const std::string& id, std::string_view icon, ColorRole role, std::string_view caption,
                          std::string_view before = "") {
    // The id is both the name of the node and the key in figures_. Fit tells the figures from the
    // spring and the search field by it.
    Box& part = CreatorUI::Row(strip, id, 8, 40);
    if (!before.empty()) small(part, before);
    if (!icon.empty()) CreatorUI::Icon(part, icon, 20, role);
    figures_[id].label = CreatorUI::Words(part, "", TextRole::Subheading, role);
    figures_[id].label->SetWrap(false);
    small(part, caption);
  };
  for (const HostWork::State state : {HostWork::NeedsHelp, HostWork::AtWork, HostWork::Away, HostWork::Done}) {
    // The number of the state is the id, "0" to "3", and UpdateFigures finds the figure by the
    // same number. The order on the strip is a different one from that of the enum.
    const Look& look = LookOf(state);
    figure(std::to_string(state), look.icon, look.role, QueltLoc::Get(look.key));
  }
  // What the whole room shares comes first. The first of the averages says that it is one, and so are those behind it.
  bool averages = false;
  const auto average = [&](const std::string& id, std::string_view caption) {
    figure(id, "", ColorRole::TextPrimary, caption,
           std::exchange(averages, true) ? "" : QueltLoc::Get("score.host.onAverage"));
  };
  constexpr size_t MostFigures = 2;  // beside the four
  const std::vector<ScoreDef>& scores = Score::Setup().scores;
  // Only the first two scores of the setup can have a figure, whatever their scope. With a
  // person's score A, then the room's B and C, the strip shows B, then the average of A, and C is
  // left out.
  const auto shown = std::views::take(scores, MostFigures);
  for (const ScoreDef& score : shown) {
    if (score.scope == ScoreDef::Room) figure("score." + score.id, "", ColorRole::TextPrimary, score.Name());
  }
  if (!Score::Setup().skills.empty()) average("skills", QueltLoc::Get("score.host.skillsAverage"));
  for (const ScoreDef& score : shown) {
    if (score.scope != ScoreDef::Room) average("score." + score.id, score.Name());
  }
  CreatorUI::Spring(strip);
  search_ = CreatorUI::SearchBox(
      strip, Action<const std::string&>(this, [this](const std::string&) { allStale_ = true; }), 190);
  search_->SetQuietly(searched);
  // No width counts as measured and every row as stale, so the Refresh below fills the whole table
  // before this returns.
  stripWidth_ = 0;
  allStale_ = true;
  Refresh();
}

void HostPeople::BuildHead(Node& table) {
  Box& head = CreatorUI::Row(table, "Head", 10, -1);
  head_ = head;
  const auto title = [&](std::string_view words, float width, float grow, bool right) -> ::Label& {
    ::Label& label = Column(head, Text::Upper(words), width, grow, right);
    auto& themed = *label.node().Get<UI::QueltThemedText>();
    themed.role = TextRole::Overline;
    themed.SetColor(ColorRole::TextSecondary);
    themed.Apply();
    label.SetWrap(false);
    // The widest single word decides the size, since a heading may wrap between words but not
    // within one. The label itself measures each word and then gets its full text back.
    const std::string all = label.text();
    float widest = 0;
    for (const auto word : std::views::split(all, ' ')) {
      label.SetText(std::string_view(word.begin(), word.end()));
      widest = std::max(widest, label.Preferred().x);
    }
    label.SetText(all);
    // Columns that grow are left alone, as their width is only a least one. Example: a word 130
    // wide at size 12 in a column of 100 gives 12 * 100 / 130 = 9.23, cut to 9.2. keepAuthoredSize
    // keeps the theme from setting its own size again.
    if (grow == 0 && widest > width) {  // it would break in the middle of a word
      themed.keepAuthoredSize = true;
      label.SetSize(std::floor(label.format().size * width / widest * 10) / 10);
    }
    return label.SetWrap(true).SetMaxLines(HeadLines);
  };
  // Leaves the room that mark, face and team dot take in a row, with gaps of 10: 28 + 10 + 18 = 56
  // without teams, 28 + 10 + 46 = 84 with them.
  const float marks = QueltPlayers::Setup().HasTeams() ? 2 * MarkSize + 10 : MarkSize;
  Factory::Size(Factory::Rect(head, "Marks"), Face + 10 + marks, 1);
  title(QueltLoc::Get("score.host.col.player"), Least, NameGrows, false);
  title(QueltLoc::Get("score.host.col.task"), Least, TaskGrows, false);
  Spare(title(QueltLoc::Get("score.host.col.since"), Number, 0, true));
  for (const ScoreDef* score : Columns()) {
    ::Label& name = title(score->Name(), Number, 0, true);
    if (score != Columns().front()) Spare(name);
  }
  if (!Score::Setup().skills.empty()) title(QueltLoc::Get("score.host.col.skills"), Number, 0, true);
  if (hasQuiz_) title(QueltLoc::Get("score.host.col.quiz"), OutOf, 0, true);
}

// Gives the person's row and builds it on first use, or after Refresh has dropped the old one. The
// cells are added in the order of the headings.
HostPeople::Row& HostPeople::RowOf(RoomPlayer& player) {
  Row& row = all_[player.person];
  if (row.node) return row;
  row.line = player.actor;
  Box& card = ListRow(*rows_, "Player_" + std::to_string(player.person), RowHeight);
  row.node = card.node();
  row.mark = CreatorUI::Icon(card, "front_hand", MarkSize, ColorRole::Warning);
  PlayerFace::Add(card, player, Face);
  row.team = CreatorUI::Dot(card, {}, MarkSize);
  row.team->node().SetActive(QueltPlayers::Setup().HasTeams());
  ::Label& letter = CreatorUI::Words(row.team->node(), "", TextRole::Caption);
  CreatorUI::Loose(letter.node());
  Factory::Stretch(letter.box());
  letter.SetWrap(false).SetTags(false).SetAlign(AlignX::Center, AlignY::Middle);
  row.letter.label = letter;
  row.name.label = Column(card, "", Least, NameGrows, false);
  Box& task = CreatorUI::Row(card, "Task", 10, RowHeight);
  Factory::Size(task, Least, -1, TaskGrows).SetMinWidth(0);
  row.share = UI::ProgressBar::Add(task, "Track");
  Factory::Size(*row.share, 52, -1, 0);
  row.task.label = Column(task, "", Least, 1, false);
  row.since.label = Spare(Column(card, "", Number, 0, true));
  // The first score always stays in view; the others are spare and give way when the stage is
  // narrow, just as their headings do.
  for (size_t i = 0; i < Columns().size(); ++i) {
    ::Label& score = Column(card, "", Number, 0, true);
    row.scores.push_back({i ? Spare(score) : score, ""});
  }
  if (!Score::Setup().skills.empty()) row.skills.label = Column(card, "", Number, 0, true);
  if (hasQuiz_) row.quiz.label = Column(card, "", OutOf, 0, true);
  // Keeps the number and not the player, who may have left by the time of the click; Choose looks
  // them up again.
  card.node().Add<Button>().clicked.Listen(Action<>(this, [this, person = player.person] { Choose(person); }));
  return row;
}

// ---- what it says

// Beside somebody's details there is less room. The last figures and columns give way, and the search, unless it has
// begun.
void HostPeople::Fit() {
  // The headings end where the rows do, with the bar of the list or without.
  const ScrollView& list = *rows_->node().Above<ScrollView>();
  const float bar = list.node().Get<Box>()->width() - list.viewport()->width();
  head_->node().Get<RowLayout>()->SetPadding({Margin, Margin + bar, 0, 6});
  constexpr float Search = 210, Apart = 20, Edges = 36, AllColumns = 900;
  Box& strip = studio_.strip();
  // Measuring is needed only when the width has changed or somebody has set stripWidth_ to 0, as
  // BuildTable and Refresh do after new figures.
  if (std::exchange(stripWidth_, strip.width()) == strip.width()) return;
  float figures = Edges;
  for (Node* part : strip.node().children()) {
    if (!figures_.contains(part->name)) continue;
    part->SetActive(true);
    // The sum also grows by figures that don't fit, so after the first of these all later ones are
    // hidden too. With figures 100 wide on a strip of 400, the sums are 156, 276, 396 and 516:
    // three stay. The search is offered only if 210 more would fit beside them all.
    figures += Layout::Preferred(*part->Get<Box>(), 0) + Apart;
    part->SetActive(figures <= strip.width());
  }
  CreatorUI::OfferSearch(*search_, figures + Search <= strip.width() ? all_.size() : 0);
  narrow_ = studio_.stage().width() < AllColumns;
  std::erase_if(spare_, [](const Ref<Node>& cell) { return !cell; });
  for (const Ref<Node>& cell : spare_) cell->SetActive(!narrow_);
}

::Label& HostPeople::Spare(::Label& cell) {
  // A cell made while the stage is narrow starts hidden, as Fit goes through the spare cells only
  // when it measures.
  cell.node().SetActive(!narrow_);
  spare_.emplace_back(cell.node());
  return cell;
}

void HostPeople::Refresh() {
  if (!rows_) return;
  Fit();
  // While somebody is busy in the table or the strip, the old table stays and goes on being
  // updated, even if the setup has changed.
  const bool inUse = CreatorUI::InUse(studio_.stage()) || CreatorUI::InUse(studio_.strip());
  // Build also renews the details, while a new quiz concerns only the table. Both end in a Refresh
  // of their own, and BuildTable has reset what led here by then, so this doesn't go round in
  // circles.
  if (setupChanged_ && !inUse) return Build();
  if (HostWork::HasQuiz() != hasQuiz_ && !inUse) return BuildTable();
  constexpr double Every = 1;  // second: the minutes at a task go on
  const double now = Clock::RealTime();
  const bool all = std::exchange(allStale_, false) || now >= next_;
  if (!all && stale_.empty()) return;
  const std::vector<RoomPlayer*> people = People();
  if (all) {
    next_ = now + Every;
    // Compares the actor, not the person: if person 7 was actor 3 and is back as actor 9, the old
    // row goes and Update makes a new one with the right face.
    std::erase_if(all_, [&](auto& entry) {
      if (std::ranges::count(people, entry.second.line, &RoomPlayer::actor)) return false;  // gone, or a host now
      if (entry.second.node) Destroy(*entry.second.node);
      return true;
    });
  }
  for (RoomPlayer* player : people) {
    if (all || stale_.contains(player->person)) Update(*player);
  }
  stale_.clear();
  // The chosen person's row has just gone, so the details must not go on offering help for them.
  if (chosen_ && !all_.contains(chosen_)) Choose(0);
  nobody_->SetActive(people.empty());
  rows_->node().Above<ScrollView>()->node().SetActive(!people.empty());  // it would push the words down
  UpdateFigures();
  stripWidth_ = 0;  // longer figures leave the search less room
  Sort();
  help_->Refresh();
}

void HostPeople::Update(RoomPlayer& player) {
  Row& row = RowOf(player);
  const HostWork work = HostWork::Of(player);
  const bool fellShort = work.FellShort();
  const Look look = fellShort ? Look{"flag", "", ColorRole::TextSecondary} : LookOf(work.state);
  row.name.Say(PlayerFace::NameBeside(player));
  const bool found = Finds(player);
  if (row.node->active() != found) row.node->SetActive(found);
  const bool newLook = std::exchange(row.fellShort, fellShort) != fellShort;
  // A new row starts as AtWork, so for somebody at work nothing would seem to have changed; shown
  // makes sure that the row is painted the first time.
  if (work.state != row.state || newLook || !std::exchange(row.shown, true)) {
    if (*look.icon) UI::QueltIconSprites::Set(row.mark.Get(), look.icon);
    row.mark->SetColor(CreatorUI::C(look.role).WithAlpha(*look.icon ? 1 : 0));
    // Has to be set before Mark, which picks the ground of the row by it.
    row.state = work.state;
    Mark(row, player.person == chosen_);
  }
  UpdateTeam(row, player);
  row.task.Say(work.Words());
  // Whole minutes, rounded down: 59 seconds give 0 and 239 give 3.
  row.since.Say(work.state == HostWork::Away ? QueltLoc::Get("score.host.lineDown")
                : work.seconds <= 0          ? ""
                                    : QueltLoc::Get("score.host.minutes", {static_cast<int>(work.seconds / 60)}));
  row.share->Set(work.of ? static_cast<float>(work.done) / static_cast<float>(work.of) : 0);
  // The bar is hidden for whoever has no tasks; for them the share above is 0, which also avoids
  // dividing by zero.
  if (row.share->node().active() != work.of > 0) row.share->node().SetActive(work.of > 0);
  const std::vector<const ScoreDef*> columns = Columns();
  // The setup may already have more or fewer scores than this row has cells, as the rebuild waits
  // until nobody uses the table.
  for (size_t i = 0; i < std::min(columns.size(), row.scores.size()); ++i)
    row.scores[i].Say(ScoreHud::Words(*columns[i], Score::Get(columns[i]->id, &player)));
  row.skills.Say(ScoreHud::Percent(Score::SkillsAverage(&player)));
  if (hasQuiz_) row.quiz.Say(HostWork::QuizOf(player));
}

void HostPeople::UpdateTeam(Row& row, const RoomPlayer& player) const {
  const TeamDef* team = QueltPlayers::TeamDefOf(&player);
  row.letter.Say(team ? Text::Upper(Text::Cut(team->Name(), 1)) : "");
  const Color colour = team ? team->Colour() : CreatorUI::C(ColorRole::BorderStrong).WithAlpha(0.5f);
  // The ink of the letter depends on this colour alone, so with the same colour both can stay.
  if (row.team->color() == colour) return;
  row.team->SetColor(colour);
  ScoreHud::Paint(*row.letter.label, UI::QueltTheme::InkOn(colour));
}

bool HostPeople::Finds(const RoomPlayer& player) const {
  return !search_ || CreatorUI::Finds(Net::NameOf(&player), search_->text());
}

void HostPeople::UpdateFigures() {
  // Counts all rows, also those that the search hides. Whoever fell short counts as done.
  std::array<int, 4> states{};
  for (const auto& [person, row] : all_) ++states[row.state];
  for (size_t i = 0; i < states.size(); ++i) figures_[std::to_string(i)].Say(std::to_string(states[i]));
  const std::vector<RoomPlayer*> people = People();
  for (const ScoreDef& score : Score::Setup().scores) {
    const auto figure = figures_.find("score." + score.id);
    if (figure == figures_.end()) continue;
    const auto ofTeam = [&](const TeamDef& team) { return Score::GetTeam(score.id, team.id); };
    const auto ofPerson = [&](const RoomPlayer* player) { return Score::Get(score.id, player); };
    const float value = score.scope == ScoreDef::Room   ? Score::GetRoom(score.id)
                        : score.scope == ScoreDef::Team ? AverageOf(QueltPlayers::Setup().teams, ofTeam)
                                                        : AverageOf(people, ofPerson);
    // Without a number to show, the figure is a dash.
    figure->second.Say(std::isnan(value) ? "-" : ScoreHud::Words(score, value));
  }
  if (const auto skills = figures_.find("skills"); skills != figures_.end())
    skills->second.Say(
        ScoreHud::Percent(AverageOf(people, [](const RoomPlayer* player) { return Score::SkillsAverage(player); })));
}

// People who need help come first; all others stay in the order in which they came.
void HostPeople::Sort() {
  std::vector<int32_t> order;
  for (const auto& [person, row] : all_) order.push_back(person);
  // Sorts by the number of the state: help, away, at work, done. Within a state the map's order by
  // person stays. If 2 is done, 5 needs help, 7 is at work and 9 is away, the order is 5, 9, 7, 2.
  std::ranges::stable_sort(order, {}, [this](int32_t person) { return all_.at(person).state; });
  const auto* pointer = rows_->node().Above<PointerInside>();
  // Under the pointer a new order waits, unless rows were added or removed, which moves things
  // anyway. order_ keeps the order last applied, so a later Refresh catches up.
  if (order == order_ || (pointer && pointer->inside && order.size() == order_.size())) return;
  for (size_t i = 0; i < order.size(); ++i) all_.at(order[i]).node->SetIndex(static_cast<int>(i));
  order_ = std::move(order);
}

// ---- who is chosen

void HostPeople::Mark(Row& row, bool chosen) const {
  ShowChosen(*row.node, false);
  row.node->Get<UI::QueltThemedImage>()->SetRole(row.state == HostWork::NeedsHelp ? ColorRole::SurfaceRaised
                                                                                  : ColorRole::SurfaceSunken);
  ShowChosen(*row.node, chosen);
}

// Takes 0 for nobody. The rows have to exist already, which is why Build fills the table first;
// without a row or a player the details are emptied.
void HostPeople::Choose(int32_t person) {
  if (const auto before = all_.find(chosen_); before != all_.end()) Mark(before->second, false);
  chosen_ = person;
  RoomPlayer* player = Net::WhoIs(person);
  const auto now = all_.find(person);
  if (!player || now == all_.end()) {
    CreatorUI::Clear(studio_.details());
    CreatorUI::Clear(studio_.detailsFoot());
    CreatorUI::EmptyState(studio_.details(), "front_hand", "score.host.help.none", "score.host.help.none.line", 460);
    return studio_.ChooseNothing();
  }
  Mark(now->second, true);
  help_->Build(*player);
}

}  // namespace Quelt::Creator
