/*
 * Shows the sessions held in the scene of the joined room, and for one of them how each person
 * did. Refresh, Pick and OpenPlayer start readings that run on their own. After each wait these
 * compare the answer with chosen_ and player_, since somebody may have clicked elsewhere
 * meanwhile, and then either draw a part anew or only update its words. PastSession turns the
 * server's record into players and quizzes, and AddQuizzes then counts the quiz events on top of
 * it. Build has to come first, as it makes the nodes that the drawing methods fill.
 */
#include "app/activity/results/PastSessions.h"

#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/activity/results/EventWords.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/SessionExport.h"
#include "app/activity/scoring/AverageOf.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/players/PlayerFace.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "rooms/web/UrlPart.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The first column is wider than the others because it holds a grade in words or a row of stars.
constexpr float NumberWidth = 76, GradeWidth = 96, StarSize = 20, Portrait = 30;

// A moment that is missing or can't be read becomes 0. For an end, the rest of the code takes 0 as
// "still running".
double When(const Json& record, const char* name) {
  const auto moment = Dates::Parse(TextOf(record, name));
  return moment ? Dates::Seconds(*moment) : 0;
}

// The later of the two counts. A record without playedFrom gives 0 there, so the opening is taken
// instead.
double PlayedFrom(const Json& record) { return std::max(When(record, "openedAt"), When(record, "playedFrom")); }

// What is missing or isn't a whole number reads as 0, which as a user stands for somebody without
// an account.
int64_t WholeOf(const Json& record, std::string_view name) { return AsWhole(PartOf(record, name)).value_or(0); }

double NowSeconds() { return Dates::Seconds(Dates::Now()); }

// Outside a room this is 0, and LoadList then asks the server for nothing.
int SceneHere() {
  const JoinedRoom* room = HubRoom::Now().Here();
  return room ? QueltSessions::SceneOf(room->name) : 0;
}

void Fail() { UI::QueltToasts::ShowKey("score.past.failed", UI::ToastKind::Warning); }

::Label& Cell(Node& row, std::string_view words, float width, float grow, TextRole role = TextRole::BodySmall) {
  ::Label& label = CreatorUI::Words(row, words, role);
  // The words are often names that people typed, so tags are off, and what doesn't fit ends in an
  // ellipsis.
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  // A grow of 0 makes a column of fixed width, aligned right, whose minimum equals its width so
  // that figures stay beneath their title. A growing cell may shrink to nothing instead.
  if (grow <= 0) label.SetAlign(AlignX::Right, AlignY::Middle);
  Factory::Size(label, width, -1, grow).SetMinWidth(grow > 0 ? 0 : width);
  return label;
}

// If somebody has left, the room's last values count more than earlier words of others.
void TakeHeld(PastSession::Player& player, const Json& held) {
  // Held values are texts under short keys: "sc" and "sk" contain JSON of their own, "bd" a list
  // with commas.
  const auto text = [&](const char* key) { return TextOf(held, key); };
  // Scores are merged one by one: an id that is held replaces the earlier value, and ids that
  // aren't held keep theirs.
  if (const Reading<Json> scores = ReadJson(text("sc")); scores && scores->is_object()) {
    for (const auto& [id, value] : PartOf(*scores, "v").items()) {
      if (value.is_number()) player.scores[id] = value.get<float>();
    }
  }
  // Skills are replaced as a whole, unlike scores, but only by a set that can be read and isn't
  // empty.
  if (const auto skills = Record::Read<std::map<std::string, std::vector<float>>>(text("sk"), Record::Blocks);
      skills && !skills->empty())
    player.skills = *skills;
  // An empty text leaves the badges of the record as they are, so it can't be used to take all of
  // them away.
  if (!text("bd").empty()) player.badges = Text::Split(text("bd"), ",");
}

}  // namespace

// ---- one session

float PastSession::Player::SkillOf(const std::string& skill) const {
  // A skill holds what was reached and what could be reached, so {3, 4} gives 75. Without the
  // skill, with fewer than two values or with nothing to reach, the answer is NaN. That means "not
  // shown" and differs from 0 percent; DrawSummary leaves out a skill whose average is NaN.
  const auto parts = skills.find(skill);
  if (parts == skills.end() || parts->second.size() < 2 || parts->second[1] <= 0)
    return std::numeric_limits<float>::quiet_NaN();
  return 100 * parts->second[0] / parts->second[1];
}

// Time runs from when play began, so an event 90 seconds earlier gets a minus before the clock of
// 90. Less than a whole second earlier gets no minus, which keeps a tiny difference from reading
// as a negative zero.
std::string PastSession::ClockAt(const Json& event) const {
  const double since = When(event, "at") - played;
  return (since <= -1 ? "-" : "") + ResultFigures::Clock(std::abs(since));
}

// Without an object that has an id there is no session. LoadSession relies on this to notice a
// failed request, as it doesn't look at the reply's own flag. Other parts that are missing fall
// back to empty values, so an incomplete record still shows.
std::optional<PastSession> PastSession::Read(const Json& record) {
  if (!record.is_object() || TextOf(record, "id").empty()) return std::nullopt;
  PastSession session{.id = TextOf(record, "id"),
                      .opened = When(record, "openedAt"),
                      .ended = When(record, "endedAt"),
                      .played = PlayedFrom(record)};
  const Json& scoring = PartOf(PartOf(record, "setup"), "scoring");
  session.setup = scoring.is_object() ? Record::Read<ScoringSetup>(scoring, Record::Blocks).OrDefault()
                                      : QueltScore::Setup();  // it was held before sessions kept theirs
  for (const Json& state : PartOf(record, "players")) {
    Player player{.user = WholeOf(state, "user"), .name = TextOf(state, "name"), .host = FlagOf(state, "host")};
    // The table needs something to show and to click on, even for somebody whose name wasn't kept.
    if (player.name.empty()) player.name = "?";
    player.scores = Record::Read<std::map<std::string, float>>(PartOf(state, "scores"), Record::Blocks).OrDefault();
    player.skills =
        Record::Read<std::map<std::string, std::vector<float>>>(PartOf(state, "skills"), Record::Blocks).OrDefault();
    player.badges = Record::Read<std::vector<std::string>>(PartOf(state, "badges"), Record::Blocks).OrDefault();
    player.grade = TextOf(state, "grade");
    // This has to come after the scores, skills and badges of the record, which it overrides, and
    // before the grade, which is worked out from the result.
    TakeHeld(player, PartOf(state, "held"));
    // The table shows the size of this list, so an empty id would count as a badge.
    std::erase(player.badges, "");
    // A grade worked out from the values replaces the recorded one. Where GradeOf has no answer,
    // because grading is off or rests on a score this player doesn't have, the recorded words
    // stay.
    if (const auto grade = session.GradeOf(player)) player.grade = grade->words;
    if (player.host) player.grade.clear();  // nobody asks a trainer to pass
    // Without an object the tasks stay unset, which shows as a dash. That isn't the same as 0 of
    // 0.
    if (const Json& tasks = PartOf(state, "objectives"); tasks.is_object())
      player.tasks = {static_cast<int>(WholeOf(tasks, "done")), static_cast<int>(WholeOf(tasks, "of"))};
    // Takes one result into the player's quizzes. A later result for the same quiz replaces the
    // earlier one, which is why held ones are read last; a name is only replaced by one that isn't
    // empty.
    const auto takeResult = [&](const Json& result) {
      const auto read = Record::Read<QuizResult>(result, Record::Blocks);
      if (!read || read->quiz.empty()) return;
      Quiz& quiz = session.QuizOf(player.user, read->quiz);
      quiz.result = *read;
      if (const std::string name = TextOf(result, "name"); !name.empty()) quiz.name = name;
    };
    for (const Json& result : PartOf(state, "quizzes")) takeResult(result);
    for (const auto& [key, value] : PartOf(state, "held").items()) {  // they have left, and this is newer
      // The value is a text with JSON inside. If it can't be read, it becomes an empty value
      // without a quiz id, and takeResult passes over it.
      if (key.starts_with(QuizRuns::ResultKey)) takeResult(ReadJson(AsText(value).value_or("")).OrDefault());
    }
    session.players.push_back(std::move(player));
  }
  // False sorts before true, so hosts come last. The sort is stable: within both groups the order
  // of the record remains, and UpdateSession can find the same people in the same rows at the next
  // reading.
  std::ranges::stable_sort(session.players, {}, &Player::host);
  return session;
}

// Without a result the quiz wasn't finished, and the number of answers so far is said instead.
std::string PastSession::Quiz::Words() const {
  return result ? QuizVerdict::Standing(*result) : QueltLoc::Plural("score.past.quiz.unfinished", answers, {answers});
}

// Finds the quiz of this person or adds it. The reference holds only until another quiz is added
// for the same user, since the vector may move its elements then. User 0 gathers the answers given
// without an account.
PastSession::Quiz& PastSession::QuizOf(int64_t user, const std::string& id) {
  std::vector<Quiz>& theirs = quizzes[user];
  const auto known = std::ranges::find(theirs, id, &Quiz::id);
  if (known != theirs.end()) return *known;
  theirs.push_back({.id = id});
  return theirs.back();
}

// Gives each quiz once, in the order in which it is first met while going through the users. The
// first title that isn't empty wins.
std::vector<std::pair<std::string, std::string>> PastSession::QuizNames() const {
  std::vector<std::pair<std::string, std::string>> names;
  for (const auto& [user, theirs] : quizzes) {
    for (const Quiz& quiz : theirs) {
      auto known = std::ranges::find(names, quiz.id, &std::pair<std::string, std::string>::first);
      // insert may move the whole vector, so the iterator it returns has to be used from here on.
      if (known == names.end()) known = names.insert(known, {quiz.id, ""});
      if (known->second.empty() && !quiz.name.empty()) known->second = EventWords::QuizName(quiz.id, quiz.name);
    }
  }
  for (auto& [id, name] : names) {
    // Where neither the record nor an event told a title, the quiz itself is asked if it is known
    // here, and at last a general word stands in.
    const auto quiz = name.empty() ? QueltQuizzes::Known(id) : nullptr;
    if (name.empty()) name = quiz ? quiz->Name() : EventWords::System("quiz");
  }
  return names;
}

// The oldest first.
void PastSession::AddQuizzes(const Json& events) {
  // This may run again over the same events plus a new one, as Decide does. Forgetting the
  // attempts is enough for the counts: the first answer of each attempt then looks new and sets
  // answers, points and waiting back.
  for (auto& [user, theirs] : quizzes) {
    for (Quiz& quiz : theirs) quiz.attempts.clear();  // they are counted anew
  }
  unread.clear();
  for (const Json& event : events) {
    const std::string type = TextOf(event, "type"), id = TextOf(event, "ref");
    const Json& data = PartOf(event, "data");
    // Despite its name, "who" marks an attempt and not a person: it goes into the quiz's attempts,
    // and a new one starts the counting again. Together with the question it names one answer in
    // unread.
    const std::string who = TextOf(data, "who"), question = TextOf(data, "q");
    if (TextOf(event, "sys") != "quiz") continue;
    const std::string name = who + "/" + question;
    if (type == "review") {
      // Whether accepted or refused, an answer that was decided on is no longer unread. Reviews
      // must stand after their answers in the list, or the answer would put itself back.
      unread.erase(name);
      for (auto& [user, theirs] : quizzes) {
        for (Quiz& quiz : theirs) {
          // The user of a review event isn't read, so the quiz is found by its id and by the
          // attempt that it has seen.
          if (quiz.id != id || !quiz.attempts.contains(who)) continue;
          const bool accepted = FlagOf(data, "accepted");
          // The sign tells what a decision changes. With 2 points held back, 2 waits, and
          // accepting adds it while refusing changes nothing. With 3 points given in advance, -3
          // waits, and refusing takes them away while accepting changes nothing. Extracting the
          // entry makes a second review of the same answer count for nothing.
          const auto waited = quiz.waiting.extract(question);
          if (waited && accepted == (waited.mapped() > 0)) quiz.points += waited.mapped();
          // Only noted for now, as the result it applies to may come from a finish event further
          // down the list.
          quiz.decided[question] = accepted;
        }
      }
      continue;
    }
    if (type != "answer" && type != "finish") continue;
    Quiz& quiz = QuizOf(WholeOf(event, "user"), id);
    if (const std::string title = TextOf(event, "name"); !title.empty()) quiz.name = title;
    // True for the first event of an attempt. An answer then starts the counts from 0, so answers
    // of an earlier attempt aren't added to this one.
    const bool isNew = quiz.attempts.insert(who).second;
    if (type == "answer") {
      unread.erase(name);
      // An answer given again replaces the one that waited, and one that needs no review removes
      // it. Answers without an account don't get into the list for review.
      if (TextOf(data, "review") == QuizAnswer::Pending && WholeOf(event, "user")) unread[name] = event;
      if (isNew) quiz.answers = 0;
      if (isNew) quiz.points = 0;
      if (isNew) quiz.waiting.clear();
      // An earlier decision was about the earlier answer to this question and must not apply to
      // the new one.
      quiz.decided.erase(question);
      ++quiz.answers;
      const double points = NumberOf(data, "points"), held = NumberOf(data, "held");
      quiz.points += points;
      // Points held back wait as a positive number, points already given as a negative one. The
      // review branch above reads the sign.
      if (TextOf(data, "review") == QuizAnswer::Pending) quiz.waiting[question] = held > 0 ? held : -points;
    } else if ((!quiz.result || quiz.result->quiz.empty()) && WholeOf(event, "user")) {  // the record has none yet
      const auto known = QueltQuizzes::Known(id);
      quiz.result = Record::Read<QuizResult>(data, Record::Blocks).OrDefault();
      if (!data.contains("needed"))  // from before it was kept
        quiz.result->needed = known ? known->settings.passMark : AsFlag(PartOf(data, "passed")) ? 1 : 0;
    }
  }
  // Decisions are applied once all events are read, when each result that will come is there.
  // Taking the map away empties it, so the next run collects its own.
  for (auto& [user, theirs] : quizzes) {
    for (Quiz& quiz : theirs) {
      for (const auto& [question, accepted] : std::exchange(quiz.decided, {})) {
        if (quiz.result) quiz.result->Decide(question, accepted);  // unless their program has heard of it
      }
    }
  }
}

// Works the grade out anew from the values and the rules of that session. No answer means that it
// can't be told from this player's own values, and Read then keeps the words of the record.
std::optional<GradeResult> PastSession::GradeOf(const Player& player) const {
  if (!setup.grade.on) return std::nullopt;
  float value = std::numeric_limits<float>::quiet_NaN();
  if (setup.grade.basis == GradeSetup::OnSkills) {
    value = AverageOf(setup.skills, [&](const SkillDef& skill) { return player.SkillOf(skill.id); });
  } else if (const auto score = player.scores.find(setup.grade.basis); score != player.scores.end()) {
    value = score->second;
  } else {
    return std::nullopt;  // a team's or the room's: as it was said then
  }
  return QueltScore::GradeOf(setup.grade, value);
}

// No answer tells the callers to write the grade in words: for hosts, for other styles, for a
// grade that can't be worked out, and for one without a single star.
std::optional<GradeResult> PastSession::StarsOf(const Player& player) const {
  std::optional<GradeResult> grade;
  if (!player.host && setup.grade.style == GradeSetup::Stars) grade = GradeOf(player);
  if (grade && grade->stars == 0) grade.reset();
  return grade;
}

// The pointer leads into the setup of this session, so it must not be kept beyond the session,
// which LoadSession replaces while it runs. Null if no score belongs to single people.
const ScoreDef* PastSession::FirstScore() const {
  const auto first = std::ranges::find_if(setup.scores, &ScoreDef::IsPersonal);
  return first == setup.scores.end() ? nullptr : &*first;
}

// The pointers lead into players and hold only as long as that list isn't changed.
std::vector<const PastSession::Player*> PastSession::Learners() const {
  std::vector<const Player*> learners;
  for (const Player& player : players) {
    if (!player.host) learners.push_back(&player);
  }
  return learners;
}

const PastSession::Player* PastSession::Find(int64_t user) const {
  const auto player = std::ranges::find(players, user, &Player::user);
  return player == players.end() ? nullptr : &*player;
}

// With the account where two have one name.
std::string PastSession::NameOf(int64_t user) const {
  if (!user) return QueltLoc::Get("quiz.anonymous");
  const Player* player = Find(user);
  if (!player) return QueltLoc::Get("score.past.user", {std::to_string(user)});
  // The count includes the player, so more than 1 means a namesake. Case doesn't matter: accounts
  // 12 and 15 called "Ada" and "ada" read "Ada  #12" and "ada  #15".
  const auto same = std::ranges::count_if(
      players, [&](const Player& other) { return Text::EqualIgnoringCase(other.name, player->name); });
  return same > 1 ? player->name + "  #" + std::to_string(user) : player->name;
}

// ---- what is read

Task<> PastSessions::LoadList() {
  // While this is set, Refresh starts no further round.
  loading_ = true;
  std::vector<Summary> all;
  bool good = true;
  // All of them: some trials of yesterday must not hide the lesson of last week.
  for (std::string after; SceneHere() > 0;) {
    // Each reply brings at most the 100 asked for and a mark where the next part begins; an empty
    // mark ends the loop. The scene is asked for each time, so leaving the room between two parts
    // ends it too.
    const auto reply = co_await QueltCreatorApi::Get("Sessions/list?scene=" + std::to_string(SceneHere()) +
                                                     "&limit=100" + (after.empty() ? "" : "&after=" + UrlPart(after)));
    good = reply.ok;
    for (const Json& one : PartOf(reply.data, "items")) {
      Summary summary{.id = TextOf(one, "id"),
                      .opened = When(one, "openedAt"),
                      .ended = When(one, "endedAt"),
                      .played = PlayedFrom(one),
                      .players = static_cast<int>(WholeOf(one, "players"))};
      for (const Json& host : PartOf(one, "hosts")) summary.hosts.push_back(TextOf(host, "name"));
      all.push_back(std::move(summary));
    }
    after = TextOf(reply.data, "after");
    if (!good || after.empty()) break;
  }
  loading_ = false;
  // The warning comes only if there is no list to show yet, and once until Build sets failed_
  // back. Otherwise a broken line would bring it up every few seconds.
  if (!good && !all_ && !std::exchange(failed_, true)) Fail();
  // A list that was read before is better than part of a new one, so it stays.
  if (!good && all_) co_return;
  // Compared before the new list is moved in. If nothing changed, the cards stay as they are, and
  // only the line of the running session is written again, because its length grows.
  const bool changed = !all_ || *all_ != all;
  all_ = std::move(all);
  if (!shown_) co_return;
  if (changed) co_return DrawList();
  const auto running = std::ranges::find(*all_, QueltSessions::Current(), &Summary::id);
  if (running_ && running != all_->end()) running_->SetText(About(*running));
}

// The id comes by value, as the task outlives the call and chosen_ may change meanwhile. Asked is
// true for a click: then a failure is told, while the regular readings fail silently and are tried
// again.
Task<> PastSessions::LoadSession(std::string id, bool asked) {
  loading_ = true;
  const auto reply = co_await QueltCreatorApi::Get("Sessions/get/" + id);
  std::optional<PastSession> session = PastSession::Read(reply.data);
  Json events = Json::array();
  // Without a session there is nothing to add events to. If only the events fail, the session is
  // shown without them.
  if (session) events = (co_await QueltSessions::Events(id, "sys=quiz&limit=5000")).value_or(Json::array());
  // Cleared before the returns below, since a flag that stayed set would stop Refresh for good.
  loading_ = false;
  if (!session) {
    if (asked) Fail();
    co_return;
  }
  // Another session was picked during the wait, and this answer must not take its place.
  if (id != chosen_) co_return;
  // Asked before session_ is replaced: if one was shown already, its rows are only updated,
  // otherwise the page is drawn.
  const bool goesOn = session_.has_value();
  session->AddQuizzes(events);
  session_ = std::move(session);
  // Kept whole, since Decide adds its review to them and has everything counted again.
  answers_ = std::move(events);
  if (shown_) goesOn ? UpdateSession() : DrawSession();
}

// Both the session and the person are remembered and compared after the wait, as either may have
// changed.
Task<> PastSessions::LoadEvents(int64_t user, bool asked) {
  const std::string session = chosen_;
  auto events = co_await QueltSessions::Events(session, "limit=5000&user=" + std::to_string(user));
  if (session != chosen_ || user != player_) co_return;
  if (!events) {
    if (asked) Fail();
    co_return;
  }
  // Most regular readings bring nothing new for one person, and then the details aren't touched.
  if (record_ && *record_ == *events) co_return;
  const bool goesOn = record_.has_value();
  record_ = *std::move(events);
  if (shown_) goesOn ? UpdateRecord() : DrawRecord();
}

// ---- the page

void PastSessions::Build() {
  // From here on, answers that arrive are drawn as well as stored.
  shown_ = true;
  failed_ = false;
  Node& strip = studio_.strip();
  CreatorUI::Clear(strip);
  CreatorUI::Clear(studio_.stage());
  constexpr float ListWidth = 250;
  Box& both = CreatorUI::Row(studio_.stage(), "Both", 0, -1, Align::UpperLeft);
  Factory::Stretch(both);
  both.node().Get<RowLayout>()->SetExpand(false, true);
  CreatorUI::List list = CreatorUI::Scroll(both, "Sessions");
  Factory::Size(list.view.node(), ListWidth, -1, 0, 1);
  list.content.node().Get<ColumnLayout>()->SetPadding({14, 14, 14, 14});
  list_ = list.content;
  page_ = CreatorUI::Column(both, "Page", 0);
  Factory::Size(*page_, 10, -1, 1, 1);
  CreatorUI::Clear(studio_.details());
  CreatorUI::Clear(studio_.detailsFoot());
  CreatorUI::SwitchRow(strip, "score.past.showEmpty", "", showEmpty_, {this, [this](bool on) {
                                                                         showEmpty_ = on;
                                                                         DrawList();
                                                                       }});
  CreatorUI::Spring(strip);
  const auto button = [&](const char* name, const char* key, const char* icon, auto press) -> QueltButton& {
    QueltButton& made = CreatorUI::Button(strip, key, ButtonVariant::Secondary, icon, Action<>(this, press),
                                          ControlSize::Medium, std::string(key) + ".tip");
    made.node().name = name;
    return made;
  };
  csv_ = button("Csv", "score.past.csv", "download", [this] { OpenFiles(); });
  pdf_ = button("Pdf", "score.past.pdf", "description", [this] {
    if (session_) SessionExport::Pdf(*session_).Forget();
  });
  // Lets the next Refresh read at once instead of waiting for its interval.
  next_ = 0;
  // These show what is still known from before until new answers come. They follow the strip and
  // the columns because they need them: DrawSession switches the two file buttons on or off.
  DrawList();
  DrawSession();
  DrawRecord();
}

// One for each question that a trainer has: how did everybody do, what did they answer, what happened?
void PastSessions::OpenFiles() {
  if (!session_) return;
  // Each entry keeps a copy of the session, so the file is about the one shown when the menu
  // opened, even if another is picked before the click.
  const auto item = [&](const char* key, const char* icon, SessionExport::Kind kind) {
    return UI::QueltContextMenu::Item::Keyed(
        key, icon, Action<>([session = *session_, kind] { SessionExport::Csv(session, kind).Forget(); }));
  };
  const Vector3 corner = UI::QueltScreen::ScreenCorners(*csv_->node().Get<Box>())[0];
  UI::QueltContextMenu::Open({corner.x, corner.y}, {item("score.csv.class", "groups", SessionExport::Class),
                                                    item("score.csv.answers", "quiz", SessionExport::Answers),
                                                    item("score.csv.events", "history", SessionExport::Events)});
}

// Does nothing while a list or a session is being read, or before 8 seconds have passed since the
// last round.
void PastSessions::Refresh() {
  constexpr double Every = 8;  // seconds
  if (loading_ || Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + Every;
  LoadList().Forget();
  // A session that has ended and was read once isn't read again; one that failed to load is.
  if (!chosen_.empty() && (!session_ || !session_->ended)) LoadSession(chosen_, false).Forget();
  // The line was down, or they have gone on.
  if (player_ && (!record_ || (session_ && !session_->ended))) LoadEvents(player_, false).Forget();
}

// An ended session gives its length, at least 0: from 100 to 3700 is the clock of 3600. One that
// isn't the current one but has no end only reads as running, as its length so far isn't worked
// out here.
std::string PastSessions::Length(double played, double ended, const std::string& id) const {
  if (ended > 0) return ResultFigures::Clock(std::max(ended - played, 0.0));
  if (id != QueltSessions::Current()) return QueltLoc::Get("score.past.running");
  return QueltLoc::Get("score.past.inProgress", {ResultFigures::Clock(std::max(NowSeconds() - played, 0.0))});
}

std::string PastSessions::About(const Summary& one) const {
  // A trial by hosts alone would count no learners, so everybody is counted then.
  const int people = one.Learners() > 0 ? one.Learners() : one.players;
  std::vector<std::string> parts{QueltLoc::Plural("score.past.people", people, {people}),
                                 Length(one.played, one.ended, one.id)};
  const std::string hosts = Text::Join(one.hosts, ", ");
  if (!hosts.empty()) parts.push_back(QueltLoc::Get("score.past.hostIs", {hosts}));
  return Text::Join(parts, "  ·  ");
}

void PastSessions::DrawList() {
  // Before Build there is no list to fill.
  if (!list_) return;
  Node& list = *list_;
  CreatorUI::Clear(list);
  if (!all_) return void(CreatorUI::Hint(list, "score.past.loading"));
  bool hidden = false, any = false;
  for (const Summary& one : *all_) {
    // Sessions without play are left out, except the chosen one and the current one, which must
    // not vanish from under the reader.
    if (!one.Played() && !showEmpty_ && one.id != chosen_ && one.id != QueltSessions::Current()) {
      hidden = true;
      continue;
    }
    any = true;
    Box& card = CreatorUI::Card(list, "Session_" + one.id, ColorRole::SurfaceSunken, 10, 12, 2);
    ShowChosen(card, one.id == chosen_);
    CreatorUI::Words(card, UI::QueltDates::DayTime(Dates::FromSeconds(one.played)), TextRole::BodyStrong)
        .SetWrap(false);
    ::Label& about = CreatorUI::Words(card, About(one), TextRole::Caption, ColorRole::TextSecondary);
    about.SetTags(false).SetWrap(true).SetMaxLines(2).SetOverflow(Overflow::Ellipsis);
    // LoadList writes the growing length into this label without drawing the list again.
    if (one.id == QueltSessions::Current()) running_ = about;
    // The id is copied, because the next reading replaces the summaries this loop goes through.
    card.node().Add<Button>().clicked.Listen(Action<>(this, [this, id = one.id] { Pick(id); }));
  }
  // If some were left out, the words differ from those for a scene that has had no session at all.
  if (!any) CreatorUI::Hint(list, hidden ? "score.past.noneWithPlayers" : "score.past.none");
}

void PastSessions::Pick(const std::string& id) {
  // A second click on a session that is shown changes nothing. If it couldn't be loaded, session_
  // is empty and the click tries again.
  if (chosen_ == id && session_) return;
  // Everything of the former session goes before anything is drawn. Readings still on their way
  // see the new id and drop their answers, and the empty session_ makes LoadSession draw the page
  // whole.
  chosen_ = id;
  session_.reset();
  player_ = 0;
  record_.reset();
  DrawList();
  DrawSession();
  DrawRecord();  // of nobody, until somebody of this session is chosen
  LoadSession(id, true).Forget();
}

void PastSessions::DrawSession() {
  Node& stage = *page_;
  CreatorUI::Clear(stage);
  // Without a session there is nothing to write into a file.
  for (const Ref<QueltButton>& button : {csv_, pdf_}) button->SetInteractable(session_.has_value());
  if (chosen_.empty()) {
    CreatorUI::EmptyState(stage, "timeline", "score.past.pick", "score.past.pick.line", 480);
    return;
  }
  CreatorUI::List page = CreatorUI::Scroll(stage, "Session");
  Factory::Size(page.view.node(), -1, -1, 1, 1);
  page.content.node().Get<ColumnLayout>()->SetPadding({20, 20, 20, 20});
  Node& body = page.content;
  if (!session_) return void(CreatorUI::Hint(body, "score.past.loading"));
  CreatorUI::Words(body, UI::QueltDates::DayTime(Dates::FromSeconds(session_->played)), TextRole::Subheading);
  // Each part gets a column of its own, so that one can be cleared and filled again later without
  // moving the others or the scrolling.
  for (Ref<Box>* part : {&summary_, &unread_, &players_, &quizzes_}) *part = CreatorUI::Column(body, "Part", 8);
  DrawSummary();
  DrawUnread();
  DrawPlayers();
  DrawQuizzes();
  // With somebody chosen, the details are left to whoever called, so their scrolling isn't lost
  // here.
  if (player_ == 0) DrawRecord();
}

// While a session runs, rows stay as they are and only say something else: nobody's click or scrolling is lost.
void PastSessions::UpdateSession() {
  if (!summary_) return DrawSession();
  DrawSummary();
  DrawUnread();
  const auto& players = session_->players;
  // Rows can stay only if they show the same columns and the same people in the same order,
  // because UpdatePlayers matches them by position.
  if (columns_ == Columns() && std::ranges::equal(rows_, players, {}, &Row::user, &PastSession::Player::user))
    UpdatePlayers();
  else
    DrawPlayers();
  DrawQuizzes();
  // The details are filled again only if something they show about the person has changed.
  if (Facts() != facts_) UpdateRecord();
}

void PastSessions::DrawSummary() {
  Node& part = *summary_;
  CreatorUI::Clear(part);
  const auto learners = session_->Learners();
  std::vector<std::string> hosts;
  for (const PastSession::Player& player : session_->players) {
    if (player.host) hosts.push_back(player.name);
  }
  if (!hosts.empty()) {
    CreatorUI::Words(part, QueltLoc::Get("score.past.hosts") + " " + Text::Join(hosts, ", "), TextRole::BodySmall,
                     ColorRole::TextSecondary)
        .SetTags(false)
        .SetWrap(true);
  }
  Box& tiles = CreatorUI::Row(part, "Tiles", 10, 84);
  ScoreHud::Tile(tiles, std::to_string(learners.size()), QueltLoc::Get("score.host.players"));
  // For the current session the present moment is passed as its end, so the tile shows a plain
  // clock and not the words that Length gives a session in progress.
  const bool goesOn = session_->ended <= 0 && session_->id == QueltSessions::Current();
  ScoreHud::Tile(tiles, Length(session_->played, goesOn ? NowSeconds() : session_->ended, session_->id),
                 QueltLoc::Get("score.past.length"));
  Box* card = nullptr;
  for (const SkillDef& skill : session_->setup.skills) {
    const auto levelOf = [&](const PastSession::Player* player) { return player->SkillOf(skill.id); };
    const auto level = AverageOf(learners, levelOf);
    if (std::isnan(level)) continue;  // nobody could show it
    // The card is made with the first skill that has a level, so no heading stands above nothing.
    if (!card) {
      card = &CreatorUI::Column(part, "Skills", 8, {0, 0, 0, 12});
      CreatorUI::Overline(*card, "score.past.skills");
    }
    ScoreHud::SkillBar(*card, skill, level);
  }
}

// Columns that would be empty for everybody only take room from the others. In small windows, badges do so from names
// beside somebody's details, which list them.
std::array<bool, 4> PastSessions::Columns() const {
  const bool tight = player_ && detailsCame_;
  const auto any = [&](auto has) { return std::ranges::any_of(session_->players, has); };
  // The order is grade, score, badges, tasks. The titles in DrawPlayers, the cells of a row and
  // the words in UpdatePlayers follow the same order and have to change together.
  return {any([](const PastSession::Player& one) { return !one.grade.empty(); }), session_->FirstScore() != nullptr,
          !session_->setup.badges.empty() && !tight,
          any([](const PastSession::Player& one) { return one.tasks.has_value(); })};
}

void PastSessions::DrawPlayers() {
  Node& part = *players_;
  CreatorUI::Clear(part);
  rows_.clear();
  const ScoreDef* score = session_->FirstScore();
  Box& head = CreatorUI::Row(part, "Head", 10, -1);
  head.node().Get<RowLayout>()->SetPadding({14, 14, 0, 0});
  const auto title = [&](std::string_view words, float width, float grow) {
    ::Label& label = Cell(head, Text::Upper(words), width, grow, TextRole::Overline);
    CreatorUI::Tone(label.SetWrap(true).SetMaxLines(3), ColorRole::TextSecondary);
  };
  title(QueltLoc::Get("score.host.col.player"), 10, 1.2f);
  // Remembered so that UpdateSession can tell whether the table still has the right columns.
  columns_ = Columns();
  const std::array<std::string, 4> titles{QueltLoc::Get("score.past.col.grade"), score ? score->Name() : "",
                                          QueltLoc::Get("score.past.col.badges"),
                                          QueltLoc::Get("score.past.col.objectives")};
  const auto widthOf = [](size_t column) { return column == 0 ? GradeWidth : NumberWidth; };
  for (size_t i = 0; i < titles.size(); ++i) {
    if (columns_[i]) title(titles[i], widthOf(i), 0);
  }
  if (session_->players.empty()) CreatorUI::Hint(part, "score.past.noPlayers");
  for (const PastSession::Player& player : session_->players) {
    Box& row = ListRow(part, "Player_" + std::to_string(player.user), 42);
    ShowChosen(row, player.user == player_);
    Box& who = CreatorUI::Row(row, "Who", 10, 42);
    // The same width and growth as the title of this column, which keeps both in line.
    Factory::Size(who, 10, -1, 1.2f).SetMinWidth(0);
    PlayerFace::AddFor(who, std::to_string(player.user), session_->NameOf(player.user), Portrait);
    // Its beginning is read in any case.
    Cell(who, session_->NameOf(player.user), 10, 0.01f, TextRole::BodyStrong).node().Need<LayoutSize>().SetMinWidth(40);
    if (player.host) {
      const Color accent = CreatorUI::C(ColorRole::Accent);
      CreatorUI::Pill(who, QueltLoc::Get("score.past.host"), CreatorUI::Alpha(accent, 0.18f), accent);
    }
    Row cells{.user = player.user};
    // Hidden columns leave their cell empty, and UpdatePlayers passes over it. The words come from
    // there too, so that first drawing and later updates can't differ.
    for (size_t i = 0; i < titles.size(); ++i) {
      if (columns_[i]) cells.cells[i] = Cell(row, "", widthOf(i), 0);
    }
    row.node().Add<Button>().clicked.Listen(Action<>(this, [this, user = player.user] { OpenPlayer(user); }));
    rows_.push_back(std::move(cells));
  }
  UpdatePlayers();
}

// Row i must belong to player i. DrawPlayers builds them so, and UpdateSession checks it before
// calling this alone.
void PastSessions::UpdatePlayers() {
  const ScoreDef* score = session_->FirstScore();
  for (size_t i = 0; i < rows_.size(); ++i) {
    const PastSession::Player& player = session_->players[i];
    const auto value = score ? player.scores.find(score->id) : player.scores.end();
    const std::array<std::string, 4> words{
        player.grade.empty() ? "-" : player.grade,
        value == player.scores.end() ? "-" : ScoreHud::Words(*score, value->second),
        std::to_string(player.badges.size()),
        player.tasks ? std::to_string(player.tasks->first) + " / " + std::to_string(player.tasks->second) : "-"};
    const std::optional<GradeResult> stars = session_->StarsOf(player);
    for (size_t cell = 0; cell < words.size(); ++cell) {
      // Stars take the place of the words in the first cell. The choice makes a temporary string,
      // which the const reference keeps alive.
      const std::string& now = cell == 0 && stars ? std::string() : words[cell];
      if (const auto& label = rows_[i].cells[cell]; label && label->text() != now) label->SetText(now);
    }
    const int count = stars ? stars->stars : 0;
    // The number of stars is remembered for each row, and the nodes are only replaced when it
    // changes.
    if (!rows_[i].cells[0] || std::exchange(rows_[i].stars, count) == count) continue;
    Node& place = rows_[i].cells[0]->node();
    // Removed at once, so that old and new stars don't lie over each other in the cell.
    if (Node* before = place.Child("Stars")) DestroyNow(*before);
    if (stars) Factory::Stretch(ScoreHud::Stars(place, *stars, StarSize));
  }
}

// While it runs, hosts read them in the room.
void PastSessions::DrawUnread() {
  Node& page = *unread_;
  CreatorUI::Clear(page);
  const bool isOver = session_->ended > 0 && !session_->unread.empty();
  // Switched off when empty, so the part takes no room on the page.
  page.SetActive(isOver);
  if (!isOver) return;
  CreatorUI::Label(page, "quiz.review.title", TextRole::BodyStrong, ColorRole::TextPrimary, {session_->unread.size()});
  for (const auto& [name, answer] : session_->unread) {
    const Json& data = PartOf(answer, "data");
    Node& row = QuizHost::AddReview(page, {.question = TextOf(data, "question"),
                                           .text = TextOf(data, "text"),
                                           .who = session_->NameOf(WholeOf(answer, "user"))});
    const auto decide = [&](const char* key, const char* icon, ButtonVariant look, bool accept) {
      // The answer is copied into the button, since deciding rebuilds unread, where the original
      // stands.
      CreatorUI::Button(row, key, look, icon, {this, [this, answer, accept] { Decide(answer, accept); }},
                        ControlSize::Small);
    };
    decide("quiz.review.refuse", "close", ButtonVariant::Ghost, false);
    decide("quiz.review.accept", "check", ButtonVariant::Secondary, true);
  }
}

// Records the decision with the session and counts it here as well, so the page shows it without
// waiting for another reading. An ended session wouldn't be read again by Refresh.
void PastSessions::Decide(const Json& answer, bool accept) {
  const Json& data = PartOf(answer, "data");
  const QueltSessions::Happening review{.sys = "quiz",
                                        .type = "review",
                                        .ref = TextOf(answer, "ref"),
                                        .run = TextOf(answer, "run"),
                                        .data = Json{{"q", TextOf(data, "q")},
                                                     {"who", TextOf(data, "who")},
                                                     {"accepted", accept},
                                                     {"learner", session_->NameOf(WholeOf(answer, "user"))},
                                                     {"question", TextOf(data, "question")}},
                                        .session = session_->id};
  QueltSessions::Record(review);
  // Put at the end, since a review has to follow its answer, and with the fields that AddQuizzes
  // reads from a review.
  answers_.push_back({{"sys", review.sys}, {"type", review.type}, {"ref", review.ref}, {"data", *review.data}});
  session_->AddQuizzes(answers_);
  // This clears the row whose button holds the answer, so nothing may use the answer after it.
  UpdateSession();
}

void PastSessions::DrawQuizzes() {
  Node& page = *quizzes_;
  CreatorUI::Clear(page);
  const auto names = session_->QuizNames();
  if (!names.empty()) CreatorUI::Overline(page, "score.past.quizzes");
  for (const auto& [id, name] : names) {
    Box& card = CreatorUI::Column(page, "Quiz", 6, {0, 0, 0, 12});
    CreatorUI::Words(card, name, TextRole::BodyStrong).SetTags(false);
    for (const auto& [user, theirs] : session_->quizzes) {
      // Not everybody took each quiz; who has no entry for this one gets no row.
      const auto quiz = std::ranges::find(theirs, id, &PastSession::Quiz::id);
      const PastSession::Player* player = session_->Find(user);
      const bool isTrial = player && player->host && !session_->Learners().empty();  // a teacher isn't a pupil
      if (quiz == theirs.end() || isTrial) continue;
      Box& row = CreatorUI::Row(card, "Person", 10, 26);
      Cell(row, session_->NameOf(user), 10, 1);
      const std::string words =
          user ? quiz->Words() : QueltLoc::Plural("score.host.quiz.answers", quiz->answers, {quiz->answers});
      CreatorUI::Words(row, words, TextRole::BodySmall, quiz->result ? ColorRole::TextPrimary : ColorRole::TextMuted)
          .SetWrap(false);
    }
  }
}

// ---- one person

void PastSessions::OpenPlayer(int64_t user) {
  // Notes whether the details open because of this click, which makes the table narrower and lets
  // Columns drop the badges. It is asked only when nobody was chosen before, as the details are
  // already in use otherwise.
  if (!player_) detailsCame_ = !studio_.details().node().shown();
  player_ = user;
  record_.reset();
  // Drawn anew, as the marked row changes and perhaps the columns too.
  DrawPlayers();  // the page stays where it is
  DrawRecord();
  LoadEvents(user, true).Forget();
}

void PastSessions::DrawRecord() {
  CreatorUI::Clear(studio_.details());
  FillRecord();
}

// Whoever reads it stays where they are.
void PastSessions::UpdateRecord() { CreatorUI::Refill(studio_.details(), {this, &PastSessions::FillRecord}); }

// Puts what the details show from the session into one text for comparing, such as "B|b1,b2|s1
// 12.000000|3/5". A further fact shown in FillRecord belongs here as well, or it would stay old
// while the session runs.
std::string PastSessions::Facts() const {
  const PastSession::Player* player = session_ ? session_->Find(player_) : nullptr;
  if (!player) return {};
  std::string facts = player->grade + "|" + Text::Join(player->badges, ",");
  for (const auto& [id, value] : player->scores) facts += "|" + id + " " + std::to_string(value);
  if (player->tasks) facts += "|" + std::to_string(player->tasks->first) + "/" + std::to_string(player->tasks->second);
  return facts;
}

void PastSessions::FillRecord() {
  Node& details = studio_.details();
  // Remembered at each filling, so UpdateSession compares with what is on the screen.
  facts_ = Facts();
  const PastSession::Player* player = session_ ? session_->Find(player_) : nullptr;
  // Nobody is chosen, the session isn't there yet, or the person isn't in it. The hint to choose
  // somebody only makes sense if there are learners.
  if (!player) {
    if (session_ && !session_->Learners().empty())
      CreatorUI::EmptyState(details, "history", "score.host.help.none", "score.past.record.none.line", 460);
    return studio_.ChooseNothing();
  }
  studio_.Choose("person", session_->NameOf(player_));
  Box& facts = CreatorUI::Column(details, "Facts", 6);
  const auto fact = [&](const std::string& name, const std::string& value) -> Box& {
    Box& row = CreatorUI::Row(facts, "Fact", 10, 22);
    Cell(row, name, 10, 1);
    CreatorUI::Words(row, value, TextRole::BodyStrong).SetWrap(false).SetTags(false);
    return row;
  };
  const std::optional<GradeResult> stars = session_->StarsOf(*player);
  Box& grade = fact(QueltLoc::Get("score.past.col.grade"), stars ? "" : player->grade.empty() ? "-" : player->grade);
  if (stars) ScoreHud::Stars(grade, *stars, StarSize);
  for (const ScoreDef& score : session_->setup.scores) {
    const auto value = player->scores.find(score.id);
    // Scores of a team or the room aren't this person's own and are left out.
    if (score.IsPersonal())
      fact(score.Name(), value == player->scores.end() ? "-" : ScoreHud::Words(score, value->second));
  }
  if (player->tasks)
    fact(QueltLoc::Get("score.past.col.objectives"),
         std::to_string(player->tasks->first) + " / " + std::to_string(player->tasks->second));
  if (!session_->setup.badges.empty()) ScoreHud::Badges(details, session_->setup.badges, player->badges, 44);
  CreatorUI::Overline(details, "score.past.record");
  // No record yet means that it is still being read; an empty one means that nothing happened.
  if (!record_) return void(CreatorUI::Hint(details, "score.past.loading"));
  if (record_->empty()) return void(CreatorUI::Hint(details, "score.past.noRecord"));
  constexpr size_t Most = 400;  // the rest stands in the file
  size_t count = 0;
  for (const Json& event : *record_) {
    // With 450 events, 400 rows are made, the loop ends at the 401st, and the hint below names the
    // other 50.
    if (++count > Most) break;
    Box& row = CreatorUI::Row(details, "Event", 10, -1, Align::UpperLeft);
    CreatorUI::Tone(Cell(row, session_->ClockAt(event), 52, 0, TextRole::Caption), ColorRole::TextMuted);
    Factory::FillWidth(
        CreatorUI::Words(row, EventWords::Say(event, session_->setup), TextRole::BodySmall).SetTags(false));
  }
  if (record_->size() > Most) CreatorUI::Hint(details, "score.past.more", {static_cast<int>(record_->size() - Most)});
}

}  // namespace Quelt::Creator
