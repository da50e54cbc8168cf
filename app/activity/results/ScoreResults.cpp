/*
 * Shows a player how a session went, on a modal card, and writes the same results as a PDF. Show
 * takes the request, marks the card as wanted and queues it with ScreenTurns, which calls Open to
 * build the modal and fill it from the live scores. Later changes in the room just set stale_, and
 * OnFrame turns them into a refill when nobody is busy with the card. As a new session begins,
 * Keep fills the card and writes the PDF while the old values can still be read; from then on
 * kept_ holds back OnFrame and Open until Show resets it.
 */
#include "app/activity/results/ScoreResults.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/EventWords.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/roles/EndMoment.h"
#include "app/activity/scoring/QueltScoreEvents.h"
#include "app/backend/session/PersonMemory.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using Score = QueltScore;

namespace {

// Limits the scores alone: the time and the share of first tries come on top, so the row of
// figures holds at most five.
constexpr size_t MostFacts = 3;
constexpr Color Amber{0.6f, 0.36f, 0.05f, 1};

std::string SpaceTitle() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && maker->myTP ? maker->myTP->Titre.value_or("") : "";
}

// What the player may see of their own scores decides over the grade, the figures, the skills, the
// badges and the podium, on the card as in the PDF.
bool SeesScores() { return Score::Visibility().own != ScoringSetup::Nothing; }

// Of a ranking of people that the player here may see.
Podium::Winners Winners() {
  Podium::Winners winners;
  const LeaderboardSetup& board = Score::Setup().leaderboard;
  const ScoreDef* by = Score::Setup().Score(board.by);
  if (!by || board.between == LeaderboardSetup::Teams || !SeesScores() ||
      !ScoreHud::ShowsPlaces(ScoreHud::When::Results))
    return winners;
  // A place is counted from those kept so far, so people who are skipped leave no gap: 8, 5 and 0
  // points give the places 1 and 2. Where low values win, 0 is a real result and stays in.
  for (const Score::Entry& one : Score::Board()) {
    if (one.player && (one.value > 0 || one.lowWins))
      winners.push_back({one.player->actor, winners.size() + 1, ScoreHud::Words(*by, one.value)});
  }
  return winners;
}

// Nobody is praised for what they know they haven't reached yet.
std::string Title() {
  const std::optional<GradeResult> grade = SeesScores() ? Score::Grade() : std::nullopt;
  const std::string& style = Score::Setup().grade.style;
  // To be first counts from two ranked people on. With no stars, the first of three still gets the
  // usual title, but somebody alone on the board gets the one for a beginning.
  const bool isFirst = Winners().size() > 1 && ScoreHud::Place(ScoreHud::When::Results) == 1;
  // A failed run comes before any grade, even where scores are hidden. Otherwise the style
  // decides: a missed pass mark is a beginning, a letter isn't, and stars are one if there are
  // none and the player isn't first.
  const bool begun =
      ResultFigures::Failed() || (grade && (style == GradeSetup::Pass      ? !grade->passed
                                            : style == GradeSetup::Letters ? false
                                                                           : grade->stars == 0 && !isFirst));
  return QueltLoc::Get(begun          ? "score.results.begun"
                       : SeesScores() ? "score.results.title"
                                      : "score.results.thanks",
                       {Net::NameOf(nullptr)});
}

// Which tasks of a list weren't done, as nobody remembers all of them.
void SayLeft(Node& card, std::vector<std::string> titles) {
  constexpr size_t Most = 4;
  // The count is taken before the list is cut, as the rest is worked out from it: of 6 titles, 4
  // are named and the words for "more" get 2. The list came by value, so the caller's own stays
  // whole.
  const size_t all = titles.size();
  titles.resize(std::min(all, Most));
  std::string names = Text::Join(titles, ", ");
  if (all > Most) names += " " + QueltLoc::Get("score.results.reviewMore", {static_cast<int>(all - Most)});
  ::Label& left =
      CreatorUI::Words(card, QueltLoc::Get("score.results.list.left", {names}), TextRole::Caption, ColorRole::Warning);
  left.SetWrap(true).SetTags(false);
  left.node().name = "Left";
}

// In a narrow column, "(your team)" stands on a line of its own.
std::string CaptionOf(const ScoreDef& score) {
  // A no-break space holds the translated words together, so the line can break at the plain space
  // before them but not inside them.
  constexpr std::string_view Joined = "\u00A0";
  return score.scope == ScoreDef::Team
             ? score.Name() + " " + Text::Replace(QueltLoc::Get("score.results.team"), " ", Joined)
             : score.Name();
}

// Lets somebody who leads a class see the card after all: one changed personal score or one badge
// is enough. Scores of a team or the room don't count, as others can change those.
bool HasEarned() {
  constexpr int64_t Never = std::numeric_limits<int64_t>::max();
  const auto changed = [](const ScoreDef& score) {
    return score.IsPersonal() && Score::When(score.id, Net::Me()) != Never;
  };
  return std::ranges::any_of(Score::Setup().scores, changed) || !Score::Badges().empty();
}

// A zero says nothing if the score began there and high is good. One that starts at 10 and has
// fallen to 0 has been played, and where low is good, 0 may be the best there is.
bool IsUntouched(const ScoreDef& score, float value) { return value == 0 && score.start == 0 && score.highGood; }

}  // namespace

std::string ResultFigures::Clock(double seconds) {
  // Anything below zero counts as zero. The hours appear when there are some, and the minutes get
  // two digits just then: 3725 seconds give 1:02:05, and 65 give 1:05.
  const int all = Numbers::ToInt(std::max(seconds, 0.0)), hours = all / 3600 % 24;
  const std::string end = Numbers::Format(all % 60, "00");
  return hours ? std::to_string(hours) + ":" + Numbers::Format(all / 60 % 60, "00") + ":" + end
               : std::to_string(all / 60 % 60) + ":" + end;
}

std::string ResultFigures::Short(std::string_view words, size_t most, size_t kept) {
  // The two limits differ so that the dots have room: with 20 and 17, a text of 20 characters
  // stays whole, and one of 21 keeps at most 17 and gets three dots. Trimming takes away a space
  // that would stand before them.
  return Text::Length(words) > most ? Text::Trim(Text::Cut(words, kept)) + "..." : std::string(words);
}

// ---- when it shows

void ScoreResults::Boot() {
  Scenes::Kept().Add("QueltScoreResults").Add<ScoreResults>();
  Score::ResultsAsked->Listen(Action<const std::string&>(&ScoreResults::Show));
}

void ScoreResults::OnCreate() {
  instance_ = this;
  // IsWanted is true from an accepted Show until Hide, so also while the card still waits for its
  // turn.
  PhotonCobblenewSync::Covers->Add(this, &ScoreResults::IsWanted);
  Net::InRoomChanged->Listen(Action<bool>(this, [](bool in) {
    // Whoever rejoins keeps their old start, so a lost connection doesn't set their time back.
    // SinceArrival comes after this, because it works from joinedAt_.
    if (in && !*Net::Rejoined) joinedAt_ = Clock::RealTime();
    SinceArrival();
  }));
  const auto stale = [this] { stale_ = true; };
  // Anybody's scores, skills or badges make the card stale, as places depend on the others too.
  // One's own also set isLate_, which allows Keep to write results a second time that it has
  // already kept.
  Net::PlayerChanged->Listen(
      Action<RoomPlayer*, const RoomTable&>(this, [this, stale](RoomPlayer* player, const RoomTable& changes) {
        for (const char* key : {Score::ScoresKey, Score::SkillsKey, Score::BadgesKey}) {
          const RoomValue* now = changes.Find(key);
          if (!now) continue;
          stale();
          isLate_ = isLate_ || (player == Net::Me() && !now->IsNull());  // it goes as a new session begins
        }
      }));
  Net::RoomChanged->Listen(Action<const RoomTable&>(this, [stale](const RoomTable&) { stale(); }));
  QueltLoc::Changed().Listen(Action<>(this, stale));
  // Keep reads the scores of the session that ends, so it has to hear of this before they are
  // cleared.
  NewSession::Begins->Listen(this, &ScoreResults::Keep);
  // On entering a room the session may not have a name yet, and SinceArrival then returns without
  // doing anything. This gives it another go.
  QueltSessions::Changed->Listen(Action<>(&ScoreResults::SinceArrival));
}

// People who were away, or whose program ended, go on in the same session: their time counts from when they first came.
void ScoreResults::SinceArrival() {
  const std::string session = QueltSessions::Current();
  if (session.empty()) return;
  const std::string key = "quelt.arrived." + session;
  const auto now = static_cast<int32_t>(Dates::WholeSeconds(Dates::Now()));
  // Zero stands for "nothing remembered". The first visit then stores the moment of joining and
  // not the present one: at 1000, with the clock at 30 and joinedAt_ at 20, it stores 990.
  const int32_t first = PersonMemory::Int(key);
  if (first == 0) return PersonMemory::SetInt(key, now - Numbers::ToInt(Clock::RealTime() - *joinedAt_));
  // Turns the remembered time into one of this run's clock, which may be below zero: first 1000,
  // now 1600 and a clock at 50 give -550, so 600 seconds have passed. Taking the smaller one means
  // that a repeated call can't shorten the time.
  joinedAt_ = std::min(*joinedAt_, Clock::RealTime() - (now - first));
}

// The time spent reading the results doesn't count.
std::string ScoreResults::TimeSpent() {
  // WritePdf asks here as well, so a file saved from the open card states the same time as the
  // card.
  return ResultFigures::Clock((IsOpen() ? instance_->openedAt_ : Clock::RealTime()) - *joinedAt_);
}
bool ScoreResults::IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }

// People who lead a class get its dashboard instead, unless they have played along.
void ScoreResults::Show(const std::string& session) {
  ScoreHud::Close();
  const auto isLearner = [](const RoomPlayer* player) { return !QueltPlayers::IsHost(player); };
  // Leading takes a room with at least one person in it who isn't a host. A host who is offline,
  // or alone in the room, gets the card like a player.
  const bool leads = Net::Online() && QueltPlayers::IsHost() && std::ranges::any_of(Net::EveryoneNow(), isLearner);
  if (!instance_ || (leads && !HasEarned())) return;
  // A script ended the session, and somebody does so in the same moment: the new one has nothing to show yet. Neither
  // has who comes to a lesson that is over, and still chooses a role.
  constexpr double JustBegun = 30;
  const bool hasNone = !QueltPlayers::Setup().roles.empty() && QueltPlayers::RoleOf().empty();
  // Counted from joinedAt_: if that is 100, a request at 120 is dropped and one at 131 goes on.
  // Dropping it leaves kept_ untouched, so results that still wait to be read aren't replaced.
  if (((instance_->wanted_ && instance_->kept_) || hasNone) && Clock::RealTime() - *joinedAt_ < JustBegun) return;
  // Over the end of a quiz, neither could be read.
  instance_->kept_.reset();
  // Without kept_, the card follows the live values again. wanted_ stays set until Hide and tells
  // Keep that these results may still be unread.
  instance_->wanted_ = true;
  if (IsOpen())
    instance_->stale_ = true;  // once they have closed it, they have seen these, too
  else
    instance_->AskFor(ScreenTurns::Results);
  // Each request that gets this far is recorded, whether or not the card is open already; those
  // turned away above leave no record.
  instance_->Record(session);
  if (QueltScoreEvents* scene = QueltScoreEvents::Instance()) scene->OnResultsShown(Net::Me());
}

void ScoreResults::AskFor(ScreenTurns::Kind kind) {
  // Keep asks again under another kind while the card may still be waiting as Results. Without the
  // drop, it would stand in the queue twice.
  ScreenTurns::Drop(ScreenTurns::Results);
  ScreenTurns::Ask({.kind = kind, .open = {this, &ScoreResults::Open}, .isOpen = &IsOpen});
}

// The session may have ended with these results: what is said of them still belongs to it.
void ScoreResults::Record(const std::string& session) const {
  const std::optional<GradeResult> grade = SeesScores() ? Score::Grade() : std::nullopt;
  const int place = SeesScores() ? ScoreHud::Place(ScoreHud::When::Results) : 0;
  Json data{{"grade", grade ? Json(grade->words) : Json()}, {"rank", place}};
  // JSON has no NaN, so a grade without a number leaves the value out. The other fields are there
  // in any case: without a grade that one is null, and with hidden scores the rank is 0.
  if (grade && !std::isnan(grade->value)) data["value"] = grade->value;
  data["seconds"] = Numbers::RoundToInt(Clock::RealTime() - *joinedAt_);
  QueltSessions::Record({.sys = "score", .type = "grade", .data = std::move(data), .session = session});
}

void ScoreResults::OnFrame() {
  // stale_ stays set when this returns early, so a change that comes while somebody reads or
  // presses something is put off and not lost.
  if (!stale_ || (IsOpen() && (IsRead() || CreatorUI::InUse(*modal_->body)))) return;  // else a press would be lost
  stale_ = false;
  // A closed card needs no refill, as Open does that itself. A kept one mustn't get any: it would
  // show the values of the next session.
  if (IsOpen() && !kept_) Fill();
}

// Whoever has opened the details isn't thrown out of them by what happens in the room.
bool ScoreResults::IsRead() const {
  // The name comes from the key that FillDetails gives its foldout, so the two have to change
  // together. After a change of language this says no, and even open details are built anew in the
  // new one.
  const Node* details = modal_->body->node().Child("FoldBody_resultDetails");
  return details && details->active() && language_ == QueltLoc::Language();
}

// ---- the card

void ScoreResults::Make() {
  // Open and Keep both call this, whichever comes first. The modal is then used again for all
  // later results, and Fill has to clear what the last ones left.
  if (modal_) return;
  constexpr double Unwanted = 1;  // a click that was meant for the room
  const float width = UI::QueltPhoneSize::IsPhone() ? 1240 : 1040;
  modal_ = CreatorUI::MakeModal("QueltResults", "", width, 0, true, CreatorUI::ModalOrder + 3);
  PlayPaper::Under(*modal_);
  modal_->InPlay();
  modal_->Closing.Listen(Action<>(this, [this] {
    // With the card opened at 50.0, a closing click at 50.6 is ignored and one at 51.2 hides it.
    // The button below calls Hide directly and has no such delay.
    if (Clock::RealTime() - openedAt_ >= Unwanted) Hide();
  }));
  Node& footer = *modal_->footer;
  CreatorUI::Spring(footer);
  CreatorUI::Button(footer, "score.results.pdf", ButtonVariant::Secondary, "download",
                    Action<>([] { SavePdf().Forget(); }))
      .node()
      .name = "SavePdf";
  CreatorUI::Button(footer, "score.results.back", ButtonVariant::Primary, "arrow_back",
                    Action<>(this, &ScoreResults::Hide));
}

void ScoreResults::Open() {
  Make();
  // While the card is shown, TimeSpent counts up to this moment, so later refills don't add the
  // time spent reading.
  openedAt_ = Clock::RealTime();
  // Keep has filled a kept card already, from values that may be gone by now.
  if (!kept_) Fill();
  const std::optional<GradeResult> grade = SeesScores() ? Score::Grade() : std::nullopt;
  // Decides on the greeting. A missed pass mark or a failed run counts as failing; a low letter or
  // few stars don't.
  const bool failed =
      ResultFigures::Failed() || (grade && Score::Setup().grade.style == GradeSetup::Pass && !grade->passed);
  EndMoment::On(*modal_, EndMoment::Title::Speaks, Winners()).Greet(!failed);
  // The path relies on the names of the nodes in the row of figures. Where scores are hidden,
  // there is no such row and nothing counts up.
  if (Node* first = modal_->body->node().Child("Facts/Stat/Words")) EndMoment::CountUp(*first->Get<::Label>());
  modal_->Show(true);
  UI::QueltStagger::Play(&modal_->body->node(), 6, 0.12f);
}

void ScoreResults::Hide() {
  // Results that have been closed are done with, and Keep leaves them alone. kept_ isn't touched,
  // so SavePdf can still write them until Show resets it.
  wanted_ = false;
  modal_->Show(false);
}

void ScoreResults::Fill() {
  const Podium::Winners winners = Winners();
  EndMoment::On(*modal_, EndMoment::Title::Speaks, winners);
  // IsRead compares this with the present language to see whether the text on the card is out of
  // date.
  language_ = QueltLoc::Language();
  Node& body = *modal_->body;
  CreatorUI::Clear(body);
  // Three on steps are higher than what there is to say beside them.
  body.Get<ColumnLayout>()->SetAlign(winners.size() > 1 ? Align::MiddleLeft : Align::UpperLeft);
  // The grade hangs in the head and not in the body, so clearing the body doesn't remove it. Left
  // there, a refill would put a second one beside it.
  if (grade_) DestroyNow(*grade_);
  const ScoringSetup& setup = Score::Setup();
  const bool scores = SeesScores();
  modal_->Kicker(Text::Upper(QueltLoc::Get("score.results.kicker", {SpaceTitle()})));
  modal_->title->SetText(Title());
  AddGrade(scores ? Score::Grade() : std::nullopt);
  if (scores) ScoreHud::PlaceLine(body, ScoreHud::When::Results);
  if (scores) FillFacts(body);
  const std::vector<std::string> badges = scores ? Score::Badges() : std::vector<std::string>();
  const float badge = UI::QueltPhoneSize::IsPhone() ? 44 : 52;  // there, they are seen whole above the details
  if (!badges.empty()) ScoreHud::Badges(body, setup.badges, badges, badge);
  FillDetails(body);
  if (!scores && ResultFigures::Tasks().empty()) CreatorUI::Hint(body, "score.results.thanks.line");
}

// Below what one remembers, for whoever wants to know more.
void ScoreResults::FillDetails(Node& body) {
  const ScoringSetup& setup = Score::Setup();
  Box& fold = CreatorUI::Foldout(body, "resultDetails", "score.results.details", 10);
  Box& columns = CreatorUI::Row(fold, "Columns", 24, -1, Align::UpperLeft);
  Box &left = CreatorUI::Column(columns, "Left", 10), &right = CreatorUI::Column(columns, "Right", 10);
  // If both columns stay, the left one gets 1.1 parts of the spare width and the right one 1,
  // which is about 52 to 48 percent.
  Factory::Size(left, 10, -1, 1.1f);
  Factory::Size(right, 10, -1, 1);
  // As whoever leads the class sees them: they count more than quizzes.
  const auto counted = [](const SkillDef& skill) { return !std::isnan(Score::Skill(skill.id)); };
  if (SeesScores() && std::ranges::any_of(setup.skills, counted)) {
    CreatorUI::Overline(left, "score.card.skills");
    for (const SkillDef& skill : setup.skills | std::views::filter(counted))
      ScoreHud::SkillBar(left, skill, Score::Skill(skill.id));
  }
  if (setup.details) FillReview(left);
  FillQuizzes(right);
  FillTasks(right);
  // Whether a column has children tells whether there was anything to say. This works because the
  // methods above return before their heading when they have no data, and a new one has to do the
  // same.
  const bool hasLeft = !left.node().children().empty(), hasRight = !right.node().children().empty();
  left.node().SetActive(hasLeft);  // the other one gets all the width
  right.node().SetActive(hasRight);
  if (hasLeft || hasRight) return;
  // The part that folds and its heading are two nodes side by side in the body, so both have to
  // go, or an empty heading would stay.
  DestroyNow(fold);
  DestroyNow(*body.Child("Fold_resultDetails"));
}

void ScoreResults::FillFacts(Node& body) const {
  Box& facts = CreatorUI::Row(body, "Facts", 32, -1, Align::UpperLeft);
  // Also tells whether there is a first figure yet: as long as it is 0, the next one becomes the
  // big one, and its height then sets the line for the others. Without any score, that is the
  // time.
  float high = 0;  // of the first figure
  auto add = [&facts, &high](std::string_view value, std::string_view caption) {
    if (high == 0) return (void)(high = EndMoment::Figure(facts, value, caption).Preferred().y);
    Box& column = CreatorUI::Column(facts, "Stat", 0);
    Factory::Size(column, 10, -1, 1);
    ::Label& number = CreatorUI::Words(column, value, TextRole::Heading);
    number.SetWrap(false).SetAlign(AlignX::Left, AlignY::Bottom).SetMargins({.bottom = 8});
    Factory::Size(number, -1, high);  // on one line with the first
    CreatorUI::Words(column, caption, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(3);
  };
  // Only the first one counts for all. Nobody is told that they have nothing of the others.
  for (const ScoreDef& score : Score::Setup().scores | std::views::take(MostFacts)) {
    const float value = Score::Get(score.id);
    if (high == 0 || !IsUntouched(score, value)) add(ScoreHud::Words(score, value), CaptionOf(score));
  }
  add(TimeSpent(), QueltLoc::Get("score.results.time"));
  const ResultFigures::Tried tried = ResultFigures::FirstTry();
  // If no question was asked there is no share to speak of, so the figure is left out rather than
  // shown as 0.
  if (Score::Setup().details && tried.asked)
    add(ScoreHud::Percent(tried.Percent()), QueltLoc::Get("score.results.firstTry"));
}

void ScoreResults::FillQuizzes(Node& column) {
  const std::vector<ResultFigures::Quiz> quizzes = ResultFigures::Quizzes();
  if (quizzes.empty()) return;
  CreatorUI::Overline(column, "score.past.quizzes");
  for (const ResultFigures::Quiz& quiz : quizzes) {
    Box& row = CreatorUI::Row(column, "Quiz", 8, 24);
    // Failed is tested before passed, for the icon and the colour alike, so the two agree even if
    // both are set. A quiz with neither gets a neutral mark.
    CreatorUI::Icon(row,
                    quiz.failed   ? "cancel"
                    : quiz.passed ? "check_circle"
                                  : "quiz",
                    16,
                    quiz.failed   ? ColorRole::Danger
                    : quiz.passed ? ColorRole::Success
                                  : ColorRole::TextMuted);
    ::Label& name = CreatorUI::Words(row, quiz.name, TextRole::BodyStrong);
    // The name takes the spare width and is cut with dots, so a long one can't push the result off
    // the row.
    Factory::FillWidth(name.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis));
    CreatorUI::Words(row, quiz.words, TextRole::BodySmall).SetWrap(false);
  }
}

void ScoreResults::FillTasks(Node& column) const {
  const std::string line = ResultFigures::Tasks();
  if (line.empty()) return;
  CreatorUI::Overline(column, "score.results.objectives");
  const std::vector<ResultFigures::List> lists =
      Score::Setup().details ? ResultFigures::Lists() : std::vector<ResultFigures::List>{};
  // With a single list, the sum over all tasks would repeat its card. At 3 of 5 both are made from
  // the same key and numbers, so the texts are equal and the line is dropped.
  const bool said =
      lists.size() == 1 && line == QueltLoc::Get("score.results.objectivesLine", {lists[0].done, lists[0].required});
  if (!said) CreatorUI::Words(column, line, TextRole::Body, ColorRole::TextSecondary);
  for (const ResultFigures::List& list : lists) {
    Box& card = CreatorUI::Column(column, "List", 2, {0, 0, 4, 4});
    Box& head = CreatorUI::Row(card, "Head", 8, 22);
    // A list can be finished without all of its tasks done. It then keeps the flag, and SayLeft
    // names the rest below.
    CreatorUI::Icon(head, list.finished && list.didAll ? "check_circle" : "flag", 16,
                    list.finished && list.didAll ? ColorRole::Success : ColorRole::TextMuted);
    ::Label& title = CreatorUI::Words(head, list.title, TextRole::BodyStrong);
    title.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
    Factory::FillWidth(title);
    const std::string time =
        list.finished ? ResultFigures::Clock(list.seconds) : QueltLoc::Get("score.results.list.ongoing");
    CreatorUI::Words(head, time, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(false);
    std::vector<std::string> parts{QueltLoc::Get("score.results.list.tasks", {list.done, list.required})};
    // Counts the quizzes of this list alone, while the figure at the top takes in all of them.
    const ResultFigures::Tried tried = ResultFigures::FirstTry(&list.quizzes);
    if (tried.asked) parts.push_back(QueltLoc::Get("score.results.list.firstTry", {tried.right, tried.asked}));
    CreatorUI::Words(card, Text::Join(parts, "  ·  "), TextRole::Caption, ColorRole::TextSecondary);
    // While a list goes on, its open tasks are simply still to come, so they aren't named as left
    // out.
    if (list.finished && !list.left.empty()) SayLeft(card, list.left);
  }
}

void ScoreResults::FillReview(Node& column) const {
  constexpr size_t Most = 8;
  const std::vector<ResultFigures::Missed> missed = ResultFigures::Review();
  if (missed.empty()) return;
  CreatorUI::Overline(column, "score.results.review");
  for (const auto& [quiz, question] : missed | std::views::take(Most)) {
    Box& row = CreatorUI::Row(column, "Missed", 8, -1, Align::UpperLeft);
    CreatorUI::Icon(row, "replay", 16, ColorRole::Warning);
    Box& words = CreatorUI::Column(row, "Words", 0);
    Factory::Size(words, 10, -1, 1);
    CreatorUI::Words(words, question, TextRole::BodySmall).SetTags(false);
    CreatorUI::Words(words, quiz, TextRole::Caption, ColorRole::TextSecondary).SetTags(false);
  }
  // Says how many are not listed: with 11 missed questions, 8 have rows and this gets 3.
  if (missed.size() > Most)
    CreatorUI::Label(column, "score.results.reviewMore", TextRole::Caption, ColorRole::TextMuted,
                     {static_cast<int>(missed.size() - Most)});
}

// Right after the words of praise, on their line.
void ScoreResults::AddGrade(const std::optional<GradeResult>& grade) {
  constexpr float StarSize = 44;
  const std::string& style = Score::Setup().grade.style;
  const bool shown = grade && (style != GradeSetup::Stars || grade->stars > 0);  // all empty, they'd say "bad"
  Node& words = *modal_->title->node().parent();
  // Beside a grade, the words take no spare width, so that it follows them directly; without one,
  // they take it all. It is set both ways, as the last fill may have left the other.
  Factory::Size(words, -1, -1, shown ? 0 : 1);
  if (!shown) return;
  Node& head = *modal_->head;
  Box& row = CreatorUI::Row(head, "Grade", 6, -1, Align::MiddleLeft);
  grade_ = row.node();
  // The new row is already among the children, at the end. With four of them it moves to place 2,
  // and the close control that was last comes after it at 3.
  row.node().SetIndex(static_cast<int>(head.children().size()) - 2);  // before the close control
  const float kicker = modal_->kicker->Preferred().y + words.Get<ColumnLayout>()->spacing();
  // Moves the grade down to the line of the title if a kicker stands above it: one 18 high with a
  // spacing of 4 makes 22.
  row.node().Get<RowLayout>()->SetPadding({12, 0, modal_->kicker->node().active() ? kicker : 0, 0});
  if (style == GradeSetup::Letters) {
    ScoreHud::Paint(CreatorUI::Words(row, grade->words, TextRole::Display), Amber).SetWrap(false);
  } else if (style == GradeSetup::Pass) {
    const Color colour = UI::QueltPaper::At(row, grade->passed ? ColorRole::Success : ColorRole::Warning);
    CreatorUI::Pill(row, grade->words, CreatorUI::Alpha(colour, 0.18f), colour, TextRole::BodyStrong);
  } else {
    Factory::Size(ScoreHud::Stars(row, *grade, StarSize), -1, StarSize, 0);
  }
}

// ---- as a file

namespace {

std::string FileName() {
  std::string slug = PlayersSetup::Slug(Net::NameOf(nullptr));
  // With the year first, the files of one person sort by day. Two saved on the same day have the
  // same name.
  return "results_" + slug + "_" + Dates::FormatLocal(Dates::Now(), "yyyy-MM-dd") + ".pdf";
}

// Reads the live values as it runs, so Keep has to call it before they are cleared. The result
// holds finished text and no longer depends on them.
KitPdf WritePdf() {
  KitPdf pdf;
  const ScoringSetup& setup = Score::Setup();
  pdf.Text(QueltLoc::Get("score.results.kicker", {SpaceTitle()}), 10, KitPdf::Bold, 0.4f);
  pdf.Text(Title(), 20, KitPdf::Bold);
  pdf.Text(UI::QueltDates::DayTime(Dates::Now()) + "  ·  " + QueltLoc::Get("score.results.time") + " " +
               ScoreResults::TimeSpent(),
           10, false, 0.4f);
  const auto heading = [&](const std::string& words) {
    pdf.Gap(6);
    pdf.Text(words, 13, KitPdf::Bold);
  };
  const auto tasks = [&] {
    const std::string line = ResultFigures::Tasks();
    if (line.empty()) return;
    heading(QueltLoc::Get("score.results.objectives"));
    pdf.Text(line, 11);
  };
  // Whoever may not see scores gets the title, the time and the tasks, and nothing that would tell
  // of points.
  if (!SeesScores()) {
    pdf.Rule();
    tasks();
    return pdf;
  }
  if (const auto grade = Score::Grade())
    pdf.Text(QueltLoc::Get("score.results.gradeLine", {grade->words}), 13, KitPdf::Bold);
  pdf.Rule();
  // All scores are listed here, also those past the third and untouched ones, which the card
  // leaves out.
  for (const ScoreDef& score : setup.scores)
    pdf.Text(QueltLoc::Get("common.labelValue", {score.Name(), ScoreHud::Words(score, Score::Get(score.id))}), 12);
  if (!setup.skills.empty()) heading(QueltLoc::Get("score.card.skills"));
  for (const SkillDef& skill : setup.skills)
    pdf.Text(QueltLoc::Get("common.labelValue", {skill.Name(), ScoreHud::Percent(Score::Skill(skill.id))}), 11);
  // Gathered first, because the heading above them states their number. It comes even if none was
  // earned, as in 0 of 5.
  std::vector<std::string> badges;
  for (const BadgeDef& badge : setup.badges) {
    if (Score::Has(badge.id)) badges.push_back(badge.Name());
  }
  if (!setup.badges.empty())
    heading(
        QueltLoc::Get("score.card.badgesOf", {static_cast<int>(badges.size()), static_cast<int>(setup.badges.size())}));
  for (std::string& badge : badges) pdf.Text(std::move(badge), 11);
  const std::vector<ResultFigures::Quiz> quizzes = ResultFigures::Quizzes();
  if (!quizzes.empty()) heading(QueltLoc::Get("score.past.quizzes"));
  for (const ResultFigures::Quiz& quiz : quizzes)
    pdf.Text(QueltLoc::Get("common.labelValue", {quiz.name, quiz.words}), 11);
  tasks();
  pdf.Text(ScoreHud::PlaceWords(ScoreHud::When::Results), 11);
  return pdf;
}

}  // namespace

// The values are about to go. Whoever has not read their results yet finds them as they are now.
// Once more if the line was bad at the end: then one's last points come after it.
void ScoreResults::Keep() {
  // Nothing is kept for whoever has closed the card or wasn't shown it. A second call for results
  // already kept goes on just if isLate_ was set in between.
  if (!wanted_ || (kept_ && !isLate_)) return;
  isLate_ = false;
  Make();
  // An open card stays where it is, and its openedAt_ too. One that waits is queued anew under the
  // other kind, and its time ends now.
  if (!IsOpen()) {
    openedAt_ = Clock::RealTime();
    AskFor(ScreenTurns::Ended);  // before what the next session begins with
  }
  // Called directly, as Open and OnFrame don't fill the card once kept_ is set. The PDF is written
  // in the same go, so both show the same values.
  Fill();
  kept_ = WritePdf();
}

Task<> ScoreResults::SavePdf() {
  const std::string name = FileName();
  // A kept PDF comes first, since the live values may belong to the next session by then. Without
  // one, or without the component, it is written from what holds now.
  UI::QueltFilePicker::SaveBytes(name,
                                 co_await KitPdf::Write(instance_ && instance_->kept_ ? *instance_->kept_ : WritePdf()),
                                 "application/pdf", Action<const std::string&>([](const std::string& path) {
                                   // An empty path brings no message. If the path has no slash,
                                   // rfind gives npos, and adding 1 wraps to 0, so the whole of it
                                   // is shown as the name.
                                   if (!path.empty())
                                     UI::QueltToasts::ShowKeyWith("score.results.saved", UI::ToastKind::Success,
                                                                  {path.substr(path.rfind('/') + 1)});
                                 }));
}

}  // namespace Quelt::Creator
