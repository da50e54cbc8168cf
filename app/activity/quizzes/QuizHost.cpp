/*
 * Gives a host the window for following the quizzes of the room, reading answers that wait for a
 * decision, and moving or ending a live run. The id in watching_ says which run it shows; Open,
 * Watch, a newly begun live quiz or Fill itself set it. Show makes the window once and fills it
 * through Draw, and while it is open OnFrame looks again at intervals. If Shape has changed,
 * everything is built anew; otherwise ShowNumbers writes into the labels that the last Fill left
 * in clock_, answered_, bars_, stats_ and people_. So whatever decides which controls exist
 * belongs in Shape, and whatever merely counts belongs in ShowNumbers.
 */
#include "app/activity/quizzes/QuizHost.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/players/PlayerFace.h"
#include "app/room/RoomTool.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

constexpr int CanvasOrder = 29001;
constexpr float Width = 760, Least = 340, Most = 760, LookEvery = 0.5f;  // the last: seconds
// Further answers wait their turn: the title still counts them all, and deciding one changes the
// ids in Shape, so the next look draws the one that moves up.
constexpr size_t MostReviews = 6;

// Leaves a label alone when its words haven't changed, since this runs for many labels at each
// look. A missing label is allowed: the tile for the average doesn't exist when a quiz has no
// points.
void Write(const Ref<::Label>& label, const std::string& words) {
  if (label && label->text() != words) label->SetText(words);
}

// A live run is the same only as itself. Runs that people take at their own pace are one for the
// host when the quiz is the same: if two learners each start quiz A alone, they share one entry,
// while a live run of A keeps its own.
bool IsSameForHosts(const QuizRunState& one, const QuizRunState& other) {
  return one.run == other.run || (!one.live && !other.live && one.quiz == other.quiz);
}

// Each run that stands for itself on the desk, with the others that are the same for hosts.
std::vector<QuizRunState> Listed() {
  // The first run of each group stands for the group, in the order in which Runs() gives them.
  std::vector<QuizRunState> listed;
  for (QuizRunState& run : QueltQuizzes::Runs()) {
    if (std::ranges::none_of(listed, [&](const auto& one) { return IsSameForHosts(one, run); }))
      listed.push_back(std::move(run));
  }
  return listed;
}

// Gathers the people of all runs that are the same for hosts, each once even if they take part in
// several. Sorting by actor keeps Shape steady: without it, a mere change in the order of runs
// would look like a change of people and rebuild the window.
std::vector<RoomPlayer*> PeopleOf(const QuizRunState& watched) {
  std::vector<RoomPlayer*> people;
  for (const QuizRunState& run : QueltQuizzes::Runs()) {
    if (!IsSameForHosts(run, watched)) continue;
    for (RoomPlayer* player : QuizRuns::PeopleOf(run)) {
      if (!std::ranges::count(people, player)) people.push_back(player);
    }
  }
  std::ranges::sort(people, {}, &RoomPlayer::actor);
  return people;
}

// In the order and with the letters of everybody's card, so that a host can ask "Who took B?".
std::vector<QuizBar> BarsOf(const QuizRunState& run, const QuizDef& quiz, QuizItem item, const Json& given) {
  // An unknown type gives null. Then no choices are ordered, letters stays empty and the bars keep
  // the labels they come with.
  const IQuestionType* type = QuestionTypes::Get(item.type);
  const bool hasLetters = type && type->HasLetters();
  std::vector<int> letters;
  if (type && type->HasChoices()) {
    const auto context = Make<QuizPlayContext>();
    // Seeded from the run and the question, the order comes out alike at each redraw. A fresh
    // random would move the bars about while the host reads them.
    context->random = Random(run.SeedOf(item.id));
    context->shuffle = quiz.settings.shuffleAnswers;
    const QuizWords choices = QuestionTypeBase::Choices(item);
    const QuizWords words = QuestionTypeBase::InOrder(*context, choices);
    letters = QuestionTypes::Letters(words, choices);
    // The item is a copy, so the quiz itself keeps its own order. This has to come before Bars, so
    // that bar i, word i and letter i belong to the same choice.
    QuestionTypes::SetWords(item.data, "choices", words);
  }
  std::vector<QuizBar> bars = QuizDesk::Bars(item, given, QueltLoc::Language());
  const QuizWords words = QuestionTypes::Words(item.data, "choices");
  for (size_t i = 0; i < std::min(bars.size(), letters.size()); ++i) {
    const std::string letter = QuestionTypes::Letter(static_cast<size_t>(letters[i]));
    // With the letter B and the label "Paris" the bar reads "B  Paris". A type that has choices
    // but no letters shows one just where the choice has no words in this language.
    if (QuestionTypes::Say(words[i].text, QueltLoc::Language()).empty())
      bars[i].label = letter;  // all the name it has
    else if (hasLetters)
      bars[i].label = letter + "  " + bars[i].label;
  }
  return bars;
}

// Adds up the group, so its one entry shows one number: two runs of the same quiz with 2 and 3
// answers waiting give 5.
size_t ToRead(const QuizRunState& listed) {
  size_t count = 0;
  for (const QuizRunState& run : QueltQuizzes::Runs(true))
    count += IsSameForHosts(run, listed) ? QueltQuizReview::PendingOf(run.run) : 0;
  return count;
}

}  // namespace

void QuizHost::Boot() {
  RoomTools::Add({.id = "quizzes",
                  .group = RoomTool::Group::Leading,
                  .order = 3,
                  .icon = "quiz",
                  .label = "quiz.host.button",
                  .tip = "quiz.host.button.line",
                  .press = &QuizHost::Open,
                  .shown = [] { return Net::Online() && QueltPlayers::HostsHere(); },
                  .lit = &QuizHost::IsOpen});
  QuizRuns::Changed->Listen(Action<const QuizRunState&, const QuizRunState*>(&HearRun));
  for (auto* event : {&Net::PlayerLeft, &Net::AwayChanged}) (*event)->Listen(Action<RoomPlayer&>(&HearGone));
  // The button of the notice needs no run id, because Open picks the run with most to read by
  // itself.
  QueltQuizReview::Arrived->Listen(Action<const QuizReviewEntry&>([](const QuizReviewEntry& entry) {
    UI::QueltToasts::ShowAction(QueltLoc::Get("quiz.review.arrived", {entry.who}), "keyboard",
                                QueltLoc::Get("quiz.review.see"), Action<>(&QuizHost::Open), 10);
  }));
}

// Who leads a live quiz and doesn't play has no card with its buttons, wherever it was started.
void QuizHost::HearRun(const QuizRunState& run, const QuizRunState* before) {
  // Without a state before, the run is new here; later steps of a known run must not open a window
  // that the host has closed. It also stays shut for runs that are over, that another device
  // leads, or in which this host plays.
  if (before || !run.live || run.Over() || !Net::Online() || !run.IsMine() || run.IsFor(Net::Me())) return;
  Ensure().watching_ = run.run;
  // Show draws at once, so watching_ is set before it. It also clears isOpenForQuiz_, so that flag
  // is set after it.
  instance_->Show();
  instance_->isOpenForQuiz_ = true;
}

// Another host leads then, and the class waits for them.
void QuizHost::HearGone(RoomPlayer& player) {
  // Passing null as the earlier state lets HearRun treat the run as new, and its own checks then
  // decide whether this device leads it now. An empty run.by is skipped, as it would match a
  // player whose userId is empty too.
  for (const QuizRunState& run : QueltQuizzes::Runs()) {
    if (player.actor == run.runner || (!run.by.empty() && player.userId == run.by)) HearRun(run, nullptr);
  }
}

// Made at the first use. The static methods reach the window through here, or check instance_
// themselves as IsOpen does.
QuizHost& QuizHost::Ensure() {
  if (!instance_) instance_ = Scenes::Kept().Add("QueltQuizHost").Add<QuizHost>();
  return *instance_;
}

// Sleeps until Show wakes it; OnFrame puts it back to rest once the window is closed.
void QuizHost::OnCreate() { Rest(); }
bool QuizHost::IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }
void QuizHost::LaunchWindow(const std::string& quiz) { QuizLaunch::Open(quiz).Forget(); }

// The run with most answers to read comes first.
void QuizHost::Open() {
  QuizHost& host = Ensure();
  host.watching_.clear();
  size_t most = 0;
  for (const QuizRunState& run : Listed()) {
    const size_t waiting = ToRead(run);
    // The first run is taken even with nothing to read, later ones only if they have more. With 0,
    // 2 and 2 waiting, the second is chosen. Without runs watching_ stays empty, and Fill shows
    // the empty state.
    if (!host.watching_.empty() && waiting <= most) continue;
    host.watching_ = run.run;
    most = waiting;
  }
  host.Show();
}

// Draws at once instead of waiting for the next look. The id is copied into watching_ first,
// because the redraw replaces the chip whose action holds the string that run refers to.
void QuizHost::Watch(const std::string& run) {
  Ensure().watching_ = run;
  if (IsOpen()) instance_->Draw();
}

void QuizHost::Show() {
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltQuizHost", "quiz.host.title", Width, Most, true, CanvasOrder);
    // Closing merely hides the window, so the next Show uses the same one again.
    modal_->Closing.Listen(this, [this] { modal_->Show(false); });
  }
  // Cleared for each opening, so that a window the host asked for stays when the last quiz ends.
  // The content is drawn before the window shows, and Wake starts the looks of OnFrame.
  isOpenForQuiz_ = false;
  Draw();
  modal_->Show(true);
  Wake();
}

// Takes the id by value, since the task goes on after its caller has returned.
Task<> QuizHost::ConfirmEnd(std::string run) {
  const UI::Answer answer = co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("quiz.host.end.title"),
                                                          .message = QueltLoc::Get("quiz.host.end.body"),
                                                          .confirm = QueltLoc::Get("quiz.host.end.confirm"),
                                                          .cancel = QueltLoc::Get("common.cancel"),
                                                          .destructive = true});
  // Looked up only after the answer, because the run may have ended while the question stood open.
  const QuizRunState* asked = QueltQuizzes::State(run);
  if (answer != UI::Answer::Yes || !asked) co_return;
  // A copy, because stopping runs in the loop may change or remove the state that asked points to.
  // The comparison needs it until the last run.
  const QuizRunState ends = *asked;
  for (const QuizRunState& one : QueltQuizzes::Runs()) {
    if (!IsSameForHosts(one, ends)) continue;
    ended_->insert(one.run);
    QueltQuizzes::Stop(one.run);
  }
}

// ---- in each frame

std::string QuizHost::Shape() const {
  // A text of all that decides which controls exist. Watching run a in phase p at index 2, with
  // the quiz loaded and actors 4 and 7, it is "a|a|p2q,4,7". Counts and scores are left out on
  // purpose, or each answer would rebuild the window and lose the scroll position.
  std::string shape = watching_;
  for (const QuizRunState& run : QueltQuizzes::Runs()) shape += "|" + run.run;
  for (const QuizReviewEntry& entry : QueltQuizReview::Pending()) shape += "/" + entry.id;
  if (const QuizRunState* run = QueltQuizzes::State(watching_)) {
    shape += "|" + run->phase + std::to_string(run->index) + (quiz_ ? "q" : "");
    for (const RoomPlayer* player : PeopleOf(*run)) shape += "," + std::to_string(player->actor);
  }
  return shape;
}

void QuizHost::OnFrame() {
  if (!IsOpen()) return Rest();
  // The time is real time, and the limit holds for all that follows: loading, comparing and
  // writing.
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookEvery;
  // It came by itself, so it goes by itself: the lesson goes on in the room.
  if (isOpenForQuiz_ && QueltQuizzes::Runs().empty() && QueltQuizReview::Pending().empty()) return modal_->Show(false);
  // If the quiz isn't on this device yet, it is asked for without waiting, and the next look tries
  // again. Once quiz_ is set, Shape gains its "q", so the same look draws the question and bars
  // that were left out before.
  if (const QuizRunState* run = QueltQuizzes::State(watching_); run && !quiz_) {
    quiz_ = QuizRuns::Here(*run);
    if (!quiz_) QuizRuns::Quiz(*run).Forget();
  }
  if (Shape() != shape_)
    Draw();
  else
    ShowNumbers();
}

// ---- building

std::string QuizHost::NameOf(const QuizRunState& run) const {
  // Until the quiz itself is here, the library has to know its name.
  const QuizAttempt::Quiz quiz = QuizRuns::Here(run);
  return quiz ? quiz->Name() : QuizLibrary::Library().NameOf(run.quiz);
}

void QuizHost::Draw() { modal_->Refill({this, &QuizHost::Fill}); }

void QuizHost::Fill() {
  const std::vector<QuizRunState> runs = QueltQuizzes::Runs();
  const auto watched = std::ranges::find(runs, watching_, &QuizRunState::run);
  // The watched run may have ended since the last drawing. Then the first remaining one takes its
  // place, or none.
  if (watched == runs.end()) watching_ = runs.empty() ? std::string() : runs[0].run;
  const QuizRunState* run = QueltQuizzes::State(watching_);
  quiz_ = run ? QuizRuns::Here(*run) : nullptr;
  // These hold labels and counts of the content that is being replaced. Clearing counted_ also
  // makes ShowBars fill the new, empty column even if no answer has come in since.
  people_.clear();
  stats_ = {};
  counted_.clear();
  Node& body = modal_->body->node();
  if (!runs.empty()) DrawRuns(body);
  // Drawn before the check for a run, so that waiting answers can be decided even when no quiz is
  // going on.
  DrawReviews(body);
  if (!run) {
    CreatorUI::EmptyState(body, "quiz", "quiz.host.none", "quiz.host.none.line", 220);
  } else {
    const auto [first, second] = Halves::In(body);
    if (run->live)
      DrawLive(first, *run);
    else
      CreatorUI::Label(first, "quiz.host.selfPaced", TextRole::BodySmall, ColorRole::TextSecondary);
    DrawPeople(second, *run);
  }
  DrawFooter(run);
  // Taken at the end, since watching_ and quiz_ may have changed above; an earlier value would
  // differ at the next look and draw everything twice. The numbers go in before Hug, so that the
  // height is fitted to labels that have their words.
  shape_ = Shape();
  ShowNumbers();
  modal_->Hug(Least, Most);
}

void QuizHost::DrawRuns(Node& body) {
  constexpr float RowWidth = 700, Wraps = 580;
  std::vector<QuizRunState> runs = Listed();
  // Most to read first; runs with equally many keep their order, so chips don't swap places
  // between drawings.
  std::ranges::stable_sort(runs, std::greater(), &ToRead);
  const QuizRunState* watched = QueltQuizzes::State(watching_);
  Box& column = CreatorUI::Column(body, "Runs", 6);
  Box* row = nullptr;
  float width = 0;
  for (const QuizRunState& run : runs) {
    std::string words = NameOf(run);
    if (run.live) words += "  ·  " + QueltLoc::Get("quiz.play.live");
    if (const size_t waiting = ToRead(run)) words += "  ·  " + QueltLoc::Get("players.host.toCheck", {waiting});
    // A row wider than 580 takes no further chip.
    if (!row || width > Wraps) {
      row = &CreatorUI::Row(column, "Chips", 6, 34);
      width = 0;
    }
    QueltButton& chip = CreatorUI::Button(*row, "", ButtonVariant::Secondary, "",
                                          Action<>([id = run.run] { Watch(id); }), ControlSize::Small);
    // Compares by group, because watching_ may name another run of the same quiz than the one that
    // stands for it here.
    chip.SetSelected(watched && IsSameForHosts(run, *watched));
    chip.node().name = "Run_" + run.run;
    // Tags are off here and elsewhere for words that people typed, so that they show as written.
    chip.label->SetTags(false).SetText(words);
    // The width is known only once the chip has its words, so it is made in the current row and
    // moved if it doesn't fit: 400 used and a chip of 320 make 720, over 700, so it goes to a new
    // row. The first chip of a row stays, however wide. The 6 added below is the gap between
    // chips.
    const float wide = chip.label->Preferred().x + 40;
    if (width > 0 && width + wide > RowWidth) {
      row = &CreatorUI::Row(column, "Chips", 6, 34);
      chip.node().SetParent(&row->node());
      width = 0;
    }
    width += wide + 6;
  }
}

void QuizHost::DrawReviews(Node& body) {
  const std::vector<QuizReviewEntry>& pending = QueltQuizReview::Pending();
  if (pending.empty()) return;
  CreatorUI::Label(body, "quiz.review.title", TextRole::BodyStrong, ColorRole::TextPrimary, {pending.size()});
  for (size_t i = 0; i < std::min(pending.size(), MostReviews); ++i) DrawReview(body, pending[i]);
  Factory::Divider(body);
}

// Draws the answer but no buttons, and returns the row for them. The spring already stands in it,
// so what the caller adds is pushed to the far end.
Node& QuizHost::AddReview(Node& body, const QuizReviewEntry& entry) {
  Box& card = CreatorUI::Card(body, "Review", ColorRole::SurfaceSunken, 12, 12, 6);
  const auto words = [&](const std::string& text, TextRole role, ColorRole colour) -> ::Label& {
    return CreatorUI::Words(card, text, role, colour).SetTags(false).SetWrap(true);
  };
  words(entry.who + "  ·  " + entry.question, TextRole::Caption, ColorRole::TextSecondary)
      .SetWrap(false)
      .SetOverflow(Overflow::Ellipsis);
  words(entry.text, TextRole::Body, ColorRole::TextPrimary);
  // Covers both a missing hint and an empty one, so reading *entry.hint below is fine.
  if (!entry.hint.value_or("").empty())
    words(QueltLoc::Get("quiz.review.hint", {*entry.hint}), TextRole::Caption, ColorRole::TextMuted);
  Box& row = CreatorUI::Row(card, "Decide", 8, 34);
  CreatorUI::Spring(row);
  return row.node();
}

void QuizHost::DrawReview(Node& body, const QuizReviewEntry& entry) {
  Node& row = AddReview(body, entry);
  // One key serves the button, its icon and the title of the prompt, so they agree on whether the
  // learner gets another try.
  const std::string refuse = QueltQuizReview::CanAskAgain(entry) ? "quiz.review.redo" : "quiz.review.refuse";
  // The entry is captured as a copy, because the list of pending answers can change while the host
  // types. Refusing takes this detour for a note; accepting decides at once.
  const auto redo = [entry, refuse] {
    UI::QueltPrompt::Ask(
        QueltLoc::Get(refuse + ".title"), "",
        {{.labelKey = "quiz.review.note", .placeholderKey = "quiz.review.note.placeholder", .limit = 200}},
        "quiz.review.redo.send", {},
        Action<const UI::QueltPrompt::Values&>([entry](const UI::QueltPrompt::Values& typed) {
          // With no values typed, the note is empty; otherwise the prompt's single field is the
          // first value.
          QueltQuizReview::Decide(entry, false, typed.empty() ? "" : typed[0]);
        }));
  };
  CreatorUI::Button(row, refuse, ButtonVariant::Ghost, refuse == "quiz.review.redo" ? "replay" : "close",
                    Action<>(redo), ControlSize::Small);
  CreatorUI::Button(row, "quiz.review.accept", ButtonVariant::Secondary, "check",
                    Action<>([entry] { QueltQuizReview::Decide(entry, true); }), ControlSize::Small);
}

void QuizHost::DrawLive(Node& body, const QuizRunState& run) {
  Box& head = CreatorUI::Row(body, "Head", 8, 28);
  // The index counts from zero, so index 2 of 10 questions is shown as 3.
  const std::string place = QueltLoc::Get("quiz.play.questionOf", {run.index + 1, run.Questions()}) + "  ·  " +
                            QueltLoc::Get("quiz.host.phase." + run.phase);
  Factory::Size(CreatorUI::Words(head, place, TextRole::Caption, ColorRole::TextSecondary), -1, -1, 1);
  clock_ = CreatorUI::Words(head, "", TextRole::BodyStrong);
  // Reset here because the question below may be missing while the quiz loads. ShowBars stops at
  // an empty bars_, where old references would lead to the previous content.
  bars_ = nullptr;
  answered_ = nullptr;
  if (const QuizItem* item = quiz_ ? quiz_->Item(run.Item()) : nullptr) {
    CreatorUI::Words(body, QuestionTypes::Say(item->text, QueltLoc::Language()), TextRole::Subheading)
        .SetTags(false)
        .SetWrap(true);
    answered_ = CreatorUI::Words(body, "", TextRole::BodySmall, ColorRole::TextSecondary);
    bars_ = CreatorUI::Column(body, "Bars", 8).node();
    const std::string reason = QuestionTypes::Say(item->feedback.right, QueltLoc::Language());
    // Held back while the question is open, then shown for the host to talk about.
    if (run.phase != QuizRunState::Question && !reason.empty())  // learners have it on their cards
      CreatorUI::Words(body, reason, TextRole::Body).SetTags(false).SetWrap(true).node().name = "Reason";
  }
  const RoomPlayer* runner = run.Runner();
  if (runner && !run.IsMine())
    CreatorUI::Label(body, "quiz.host.ledBy", TextRole::BodySmall, ColorRole::TextSecondary, {Net::NameOf(runner)});
  if (UI::QueltPhoneSize::IsPhone()) return;  // there, its buttons stand below what scrolls
  Box& row = CreatorUI::Row(body, "Actions", 8, 40);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  DrawControls(row, run);
  AddEnd(row, run);
  // Runs after all buttons have been added, as it stretches those it finds in the row.
  for (QueltButton* button : row.node().AllBelow<QueltButton>()) Factory::FillWidth(*button);
  // They are about the question above. What follows is about the whole quiz.
  CreatorUI::Row(body, "Gap", 0, 4);
  Factory::Divider(body);
}

QueltButton& QuizHost::AddNext(Node& row, const QuizRunState& run, const Action<>& press) {
  // The words follow where the press leads. The board comes only after the reveal, and only if the
  // run has one. With 4 questions, index 3 gives 4 < 4, so the button says finish.
  const bool board = run.phase == QuizRunState::Reveal && run.leaderboard, more = run.index + 1 < run.Questions();
  return CreatorUI::Button(row,
                           board  ? "quiz.host.board"
                           : more ? "quiz.host.next"
                                  : "quiz.host.finish",
                           ButtonVariant::Primary,
                           board  ? "groups"
                           : more ? "skip_next"
                                  : "flag",
                           press);
}

void QuizHost::DrawControls(Node& row, const QuizRunState& run) {
  const bool open = run.phase == QuizRunState::Question;
  // The action keeps the pointer and not the text, so pass only constants that outlive the button.
  // The id is copied.
  const auto advance = [id = run.run](const char* to) { return Action<>([id, to] { QueltQuizzes::Advance(id, to); }); };
  QueltButton& reveal =
      CreatorUI::Button(row, "quiz.host.reveal", ButtonVariant::Secondary, "visibility", advance(QuizRunState::Reveal));
  // Once the answer is revealed, the button stays in its place but can't be pressed, so the one
  // beside it doesn't shift under the host's finger.
  reveal.SetInteractable(open);
  AddNext(row, run, advance(open ? QuizDesk::Next : ""));
}

void QuizHost::AddEnd(Node& row, const QuizRunState& run) {
  CreatorUI::Button(row, "quiz.host.end", ButtonVariant::Ghost, "flag", Action<>([id = run.run] { AskEnd(id); }));
}

void QuizHost::DrawPeople(Node& body, const QuizRunState& run) {
  Box& stats = CreatorUI::Row(body, "Stats", 8, 64);
  stats.node().Get<RowLayout>()->SetExpand(true, false);
  // Without points, or while the quiz is still loading, the fourth tile is left out and stats_[3]
  // stays empty.
  const bool counts = quiz_ && quiz_->HasPoints();
  constexpr std::array<const char*, 4> Captions{"quiz.host.stat.people", "quiz.host.stat.started",
                                                "quiz.host.stat.finished", "quiz.host.stat.average"};
  for (size_t i = 0; i < (counts ? 4u : 3u); ++i)
    stats_[i] = CreatorUI::StatTile(stats, "", Captions[i]).node().Below<::Label>();

  CreatorUI::Overline(body, "quiz.host.people");
  const std::vector<RoomPlayer*> people = PeopleOf(run);
  CreatorUI::List list = CreatorUI::Scroll(body, "People");
  list.content.node().Get<ColumnLayout>()->SetSpacing(6);
  // Room for 48 a person plus 8, up to 260: three people get 152, six would need 296 and scroll
  // within 260. An empty list keeps the height of one row.
  Factory::Size(list.view, -1, std::min(260.0f, static_cast<float>(std::max<size_t>(people.size(), 1)) * 48 + 8), 1);
  for (RoomPlayer* player : people) {
    Box& card = CreatorUI::Card(list.content, "Person", ColorRole::SurfaceSunken, 10, 0, 0);
    Box& row = CreatorUI::Row(card, "Row", 10, 42);
    row.node().Get<RowLayout>()->SetPadding({12, 14, 6, 6});
    // Kept by actor, so that ShowPeople finds the labels again without building the rows.
    Person& shown = people_[player->actor];
    // An anonymous quiz shows neither face nor name, but each person still has a row with state
    // and score.
    const bool isNamed = !quiz_ || !quiz_->Anonymous();
    if (isNamed) PlayerFace::Add(row, *player, 32);
    ::Label& name =
        CreatorUI::Words(row, isNamed ? Net::NameOf(player) : QueltLoc::Get("quiz.anonymous"), TextRole::BodyStrong);
    Factory::Size(name.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis), -1, -1, 1).SetMinWidth(10);
    shown.state = CreatorUI::Words(row, "", TextRole::BodySmall, ColorRole::TextSecondary);
    shown.icon = CreatorUI::Icon(row, "check_circle", 18);
    shown.score = CreatorUI::Words(row, "", TextRole::BodyStrong);
  }
}

void QuizHost::DrawFooter(const QuizRunState* run) {
  Node& footer = modal_->footer->node();
  const bool controls = run && run->live && UI::QueltPhoneSize::IsPhone();
  // A live run has its end button among its other controls: here on phones, in DrawLive elsewhere.
  // A run at people's own pace has no such controls, so its button stands here on all devices.
  if (run && (controls || !run->live)) AddEnd(footer, *run);
  CreatorUI::Spring(footer);
  CreatorUI::Button(footer, "quiz.host.launch", run ? ButtonVariant::Secondary : ButtonVariant::Primary, "play_arrow",
                    Action<>([] { LaunchWindow(); }), ControlSize::Medium, "quiz.host.launch.tip");
  if (controls) DrawControls(footer, *run);
}

// ---- numbers, in place

void QuizHost::ShowNumbers() {
  const QuizRunState* run = QueltQuizzes::State(watching_);
  if (!run) return;
  if (run->live) ShowBars(*run);
  ShowPeople(*run);
}

void QuizHost::ShowBars(const QuizRunState& run) {
  const bool counts = run.phase == QuizRunState::Question && run.durationMs > 0;
  // Rounds up, so the clock shows 1 until the time is really over: 4200 ms left give 5199 / 1000 =
  // 5. Time overrun is negative and is held at 0.
  const int64_t left = std::max<int64_t>((run.Left() + 999) / 1000, 0);
  Write(clock_, counts ? std::to_string(left) : "");
  const QuizItem* item = quiz_ ? quiz_->Item(run.Item()) : nullptr;
  if (!item || !bars_) return;
  const Json& given = QuizRuns::CountsOf(run.run, item->id);
  Write(answered_, QueltLoc::Get("quiz.play.answeredOf", {QuizDesk::Answers(given), people_.size()}));
  // The counts as text tell whether anything changed. If not, the bars stay as they are; the
  // exchange also remembers the new text for the next look.
  if (const std::string now = WriteJson(given); std::exchange(counted_, now) == now) return;
  CreatorUI::Clear(*bars_);
  // The full length stands for everybody counted, and at least 1, so that a question without
  // answers has no scale of zero.
  QuestionTypes::Bars(*bars_, BarsOf(run, *quiz_, *item, given), std::max(IntOf(given, QuizDesk::Number), 1));
  // The bars were empty when Fill measured the window, and their number can change its height.
  modal_->Hug(Least, Most);
}

void QuizHost::ShowPeople(const QuizRunState& run) {
  const bool counts = quiz_ && quiz_->HasPoints();
  const std::string total = counts ? QuizVerdict::Points(quiz_->TotalPoints()) : "";
  int started = 0, finished = 0;
  float sum = 0;
  for (const auto& [actor, shown] : people_) {
    // Somebody may have left since the rows were drawn. Without a player there is no progress, and
    // the row says not started until the next drawing.
    const RoomPlayer* player = Net::Find(actor);
    // In a live quiz all share the watched run. At their own pace each person has a run of their
    // own, so the latest one of this quiz counts.
    const QuizRunState* theirs = run.live ? &run : QuizRuns::LatestOf(player, run.quiz);
    const auto progress = player && theirs ? QuizRuns::ProgressOf(player, theirs->run) : std::nullopt;
    const int answered = progress ? progress->answered : 0;
    const bool done = progress && (progress->done || (progress->before && progress->left));
    const auto result = done ? QueltQuizzes::ResultOf(run.quiz, player) : std::nullopt;
    const std::string mark = result ? QuizVerdict::Mark(*result) : "";
    const bool failed = result && result->Verdict() == QuizResult::Mark::NotPassed;
    started += progress.has_value();
    finished += progress && progress->HasFinished();
    std::optional<float> score;
    // The score so far is replaced by that of the result, once there is one.
    if (progress && progress->score) score = *progress->score;
    if (result) score = static_cast<float>(result->score);
    sum += score.value_or(0);
    // The first case that fits wins, so the order matters: a finished person who then left still
    // shows the mark, and only live runs reach the cases about the phase. After the question
    // closes, a live row is blank instead of saying that somebody is still thinking.
    Write(shown.state, !progress        ? QueltLoc::Get("quiz.host.state.notStarted")
                       : done           ? mark.empty() ? QueltLoc::Get("quiz.host.state.done") : mark
                       : progress->left ? QueltLoc::Get("quiz.host.state.left")
                       : !run.live      ? QueltLoc::Get("quiz.host.state.progress", {answered, progress->questions})
                       : run.phase != QuizRunState::Question ? std::string()
                       : QuizDesk::HasAnswered(run, actor)   ? QueltLoc::Get("quiz.host.state.answered")
                                                             : QueltLoc::Get("quiz.host.state.thinking"));
    Write(shown.score,
          score && counts ? QueltLoc::Get("quiz.host.score", {QuizVerdict::Points(*score), total}) : std::string());
    shown.icon->node().SetActive(done);
    UI::QueltIconSprites::Set(shown.icon.Get(), failed ? "cancel" : "check_circle");
    shown.icon->SetColor(CreatorUI::C(failed ? ColorRole::Danger : ColorRole::Success));
  }
  Write(stats_[0], std::to_string(people_.size()));
  Write(stats_[1], std::to_string(started));
  Write(stats_[2], std::to_string(finished));
  // The average is over all who started, with a missing score as 0: scores of 4 and 2 and one
  // without make 6 / 3 = 2. When nobody has started, the dash avoids dividing by zero.
  Write(stats_[3], started ? QuizVerdict::Points(sum / static_cast<float>(started)) + " / " + total : std::string("-"));
}

}  // namespace Quelt::Creator
