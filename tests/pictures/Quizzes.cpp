/*
 * Plays quizzes in the planets lesson and shoots each stage of them: a live run with a class, one
 * played alone beside Ada, and every question type on a phone. In the live run the guests answer
 * through their own clients, and the trainer's side moves the run on from phase to phase. Each
 * step waits until the shared run state or the scores have changed, since they come over the
 * network. Previews and runs go through the one quiz that QueltQuizzes::Playing gives, so a player
 * is closed before the next preview starts.
 */
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/results/QuizResults.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/data/Assets.h"
#include "engine/interface/canvas/Group.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/BoardAhead.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/PlanetsLesson.h"
#include "tests/support/app/StandBefore.h"

using namespace Quelt::Creator;

namespace {

// What four of them answer; the first ones know more.
void AnswerAll(Learners& class_, const QuizRunState& run, const std::vector<Json>& answers) {
  size_t place = 0;
  for (const Own<Guest>& guest : class_.guests.all) {
    // The answers go round in a circle: with six guests, "a", "a", "b" becomes a, a, b, a, a, b.
    // The index is raised here, so below it counts from 1, and the guests take 6000, 12000 and up
    // to 36000 ms.
    const Json& answer = answers[place++ % answers.size()];
    const QuizRuns::Progress progress{
        .answered = 1, .questions = run.Questions(), .score = answer == "a" ? 10.0f : 0.0f};  // as their programs say
    // Each guest writes the progress to their own properties, under a key that holds the run's id,
    // so different runs do not mix.
    guest->client->SetProperties(guest->client->me(), {{QuizRuns::ProgressKey + run.run, Record::Write(progress)}});
    const QuizDesk::Given given{
        .run = run.run, .q = run.Item(), .answer = answer, .ms = 6000 * static_cast<int>(place)};
    // The answer itself goes to the master only, apart from the progress that the guest reports.
    guest->client->post.Raise(70, RoomList{QuizDesk::SayAnswer, Record::Write(given)}, Protocol::To::Master);
  }
}

}  // namespace

// A class answers the visitors of the lesson together, and its trainer looks at how they did.
PICTURE("quizzes") {
  Visitor jonas("jonas");
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{jonas};
  if (!lesson.Enter()) return;
  lesson.GoTo(10);  // the visitors stand on the terrace, and ask
  lesson.WaitUntil(14);
  // The visitors' scene must be over before the trainer takes a place and the class comes in.
  jonas.Until([] { return CutscenePlayer::Watching().empty(); }, 60);
  Stand(jonas, {2.4f, 0, 2.4f}, 0);
  Learners learners(jonas);
  for (const char* name : {"Lena", "Emil", "Aya", "Noah", "Mia", "Tom"}) learners.Come(1, name);
  learners.Appear({-3, 0, 0});
  QueltQuizzes::LoadMine().Forget();
  // Mine() is read just below, so the list has to be there first.
  jonas.Until([] { return QueltQuizzes::MineRead(); });
  std::string quiz;
  // The last quiz in the list wins; with an empty list the id stays empty.
  for (const QuizDef& mine : QueltQuizzes::Mine()) quiz = mine.id;
  const auto launched = QueltQuizzes::Launch(quiz, {.live = true, .speed = true});
  jonas.Until([&] { return launched.Done() && QueltQuizzes::Playing(); });
  if (!launched.Done() || !launched.Result()) return;
  const std::string run = launched.Result()->run;
  // The state is looked up anew each time, as it changes while the run goes on. The run must
  // exist, since the result is dereferenced.
  const auto now = [&]() -> const QuizRunState& { return *QueltQuizzes::State(run); };
  const auto next = [&](const char* to) {
    const std::string phase = now().phase;
    const int index = now().index;
    QueltQuizzes::Advance(run, to);
    // Phase and index are noted before the request, and either may change: going from question to
    // reveal changes the phase, going to the next question the index too. Without this wait the
    // picture could show the old phase.
    learners.Until([&] { return now().phase != phase || now().index != index; }, 10);
  };
  AnswerAll(learners, now(), {"a", "a", "b"});
  learners.Until([&] { return !QuizRuns::ScoresOf(run).empty(); }, 10);
  Picture::Save(jonas, "quizzes-question", 1.2);
  jonas.stage.Click("QueltQuizCard/Card/Head/Close");
  Picture::Save(jonas, "quizzes-leaving", 1.2);
  // Only the question about leaving is closed; the quiz goes on, and is answered on the next line.
  Quelt::UI::QueltPopup::Close();
  QueltQuizzes::Playing()->Answer("a");
  next(QuizRunState::Reveal);
  Picture::Save(jonas, "quizzes-reveal", 1.2);
  next(QuizRunState::Board);
  Picture::Save(jonas, "quizzes-ranking", 1.2);
  QuizHost::Open();
  Picture::Save(jonas, "quizzes-host", 1.2);
  jonas.stage.Click("QueltQuizHost/Card/Head/Close");
  next(QuizDesk::Next);
  QueltQuizzes::Playing()->Answer(Json(false));
  AnswerAll(learners, now(), {true, false, true, false});
  learners.Until([&] { return QuizRuns::ScoresOf(run).at(2).points > 10; }, 10);
  QueltQuizzes::Stop(run);
  // The end is shot twice after this: early, while it is still rising, and again once it has
  // settled.
  jonas.Until([&] { return QueltQuizzes::Playing()->Over(); });
  Picture::Save(jonas, "quizzes-end-rising", 0.9);
  Picture::Save(jonas, "quizzes-end", 1.8);
  QuizPlayer::Close();
  Quelt::UI::QueltLoc::SetLanguage("fr");
  // A preview can begin at one item, here q5, so its wrong answer is shown without playing the
  // ones before it.
  QueltQuizzes::Preview(*QueltQuizzes::FindMine(quiz), "q5", Quelt::UI::QueltLoc::Language());
  QueltQuizzes::Playing()->Answer("b");
  Picture::Save(jonas, "quizzes-wrong", 1.2);
  QuizPlayer::Close();
  Quelt::UI::QueltLoc::SetLanguage("en");
  QuizDef talk = QuizLibrary::Blank("Talk", QuizDef::Graded, "en");
  talk.items[0].text.Set("en", "What do you say to the guest?");
  talk.items[0].speaker = "Ada";
  // Answer_0 is clicked below and must be the first word, the one with the reply, so the answers
  // may not change places.
  talk.settings.shuffleAnswers = false;
  QuizWords words{QuestionTypes::Word("a", "en", "Wait outside."), QuestionTypes::Word("b", "en", "Come in!", true)};
  // This choice costs 20 points and has a reply of its own, which gives the reaction picture both
  // to show.
  words[0].effects["points"] = -20;
  words[0].reply.Set("en", "In the rain?");
  QuestionTypes::SetWords(talk.items[0].data, "choices", words);
  StandBefore(jonas, *QueltCharacter::Get("Ada"), 2.2f);
  QueltQuizzes::Preview(talk, "", "en");
  jonas.Run(1.5);
  jonas.stage.Click("Answer_0");
  Picture::Save(jonas, "quizzes-reaction", 1.2);
  QuizPlayer::Close();
  QuizHost::LaunchWindow(quiz);
  Picture::Save(jonas, "quizzes-launch", 1.2);
  jonas.stage.Click("QueltQuizLaunch/Card/Head/Close");
  QuizResults::Open(quiz);
  jonas.Run(9);  // until what was answered has reached the service
  // Opened a second time to ask for the results again, now that the answers have had time to
  // arrive.
  QuizResults::Open(quiz);
  Picture::Save(jonas, "quizzes-results", 1.2);
}

// Alone, beside Ada: the score in the air, the card on the face of a board, and on a phone.
PICTURE("quiz-alone") {
  Visitor jonas("jonas");
  Picture::SetSize({1280, 720});
  if (!PlanetsLesson{jonas}.Enter()) return;  // with the briefing read: a quiz waits for it
  const auto ada = [] { return QueltCharacter::Get("Ada"); };
  // Ada's body may come later than her character, and the visitor is placed by where she is.
  if (!jonas.Until([&] { return ada() && ada()->Body(); }, 20)) return;
  StandBefore(jonas, *ada(), 2.2f);
  QuizDef quiz = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  quiz.settings.endShows = QuizSettings::FloatingScore;
  quiz.settings.passMark = 50;
  quiz.items[0].text.Set("en", "Which planet is the largest?");
  QuestionTypes::SetWords(quiz.items[0].data, "choices",
                          {QuestionTypes::Word("a", "en", "Jupiter", true), QuestionTypes::Word("b", "en", "Mars"),
                           QuestionTypes::Word("c", "en", "Venus")});
  const auto made = QueltQuizzes::Create(std::move(quiz));
  jonas.Until([&] { return made.Done(); });
  if (!made.Result().document) return;
  const auto play = [&] {
    // No options are given, so this is a plain launch and not the live one of the class.
    const auto launched = QueltQuizzes::Launch(made.Result().document->id);
    // A finished quiz may still be the one playing, so the wait also asks that it is not over;
    // otherwise a second play() could succeed on the last run.
    return jonas.Until([&] { return launched.Done() && QueltQuizzes::Playing() && !QueltQuizzes::Playing()->Over(); });
  };
  if (!play()) return;
  // The right answer is "a", so this run ends with its only question wrong, and the score is shown
  // in the air as endShows asks.
  QueltQuizzes::Playing()->Answer("b");
  QueltQuizzes::Playing()->Finish();
  jonas.Run(1.5);  // until the next task has been told beside it
  Picture::Shoot("quizzes-float.png");
  jonas.Run(3);

  Stand(jonas, {-3.9f, 0, 0.8f}, -90);
  Node& board = UseBoardAhead(jonas.stage, Camera::Main()->node());  // it lies on the screen of the room
  board.SetLocalPose({-5.88f, 1.52f, 1.48f}, Quaternion::Around(Up, -90), One * 1.28f);
  if (!play()) return;
  jonas.Run(2.5);                                               // until what hangs before the board has turned to glass
  // The card is made transparent and not closed, because closing it would end the quiz that the
  // board shows.
  jonas.stage.Find("QueltQuizCard").Need<Group>().SetAlpha(0);  // it would cover the board
  jonas.Run(0.2);
  Picture::Shoot("quizzes-board.png");
  QuizPlayer::Close();
  // The board goes before the phone pictures, which show the card on the screen instead.
  DestroyNow(board);

  Picture::OnDevice(true);  // for good: nobody's phone becomes a desktop
  StandBefore(jonas, *ada(), 2.2f);
  if (!play()) return;
  Picture::Save(jonas, "quizzes-phone", 1.2);
  QueltQuizzes::Playing()->Answer("b");
  Picture::Save(jonas, "quizzes-phone-wrong", 1.2);
}

// Each type of question as a phone shows it in a room.
PICTURE("quiz-types") {
  Visitor jonas("jonas");
  Picture::SetSize({1600, 720});
  if (!PlanetsLesson{jonas}.Enter()) return;
  Picture::OnDevice(true);
  for (const Own<IQuestionType>& type : QuestionTypes::All()) {
    const std::string id(type->Id());
    QuizDef quiz = QuizLibrary::Blank("Water", QuizDef::Graded, "en");
    QuizItem item;
    // A type with a sample file shows that one; if the file cannot be read as an item, an empty
    // item takes its place.
    if (const auto text = Assets::Read("questions/" + id + ".json")) item = Record::Read<QuizItem>(*text).OrDefault();
    // The blank quiz's own id is kept, so that whatever names its first item still finds it. The
    // type is set as well, whatever the sample says.
    item.id = quiz.items[0].id;
    item.type = id;
    // Without a sample the data is empty, and the type supplies its default question.
    if (item.data.empty()) item.data = type->CreateDefault("en");
    quiz.items[0] = std::move(item);
    QueltQuizzes::Preview(quiz, "", Quelt::UI::QueltLoc::Language());
    Picture::Save(jonas, "quiz-types-" + id, 1.2);
    // Types without an Answer_1 button, such as those answered in another way, get the first
    // picture only.
    if (Node* answer = jonas.stage.Shown("QueltQuizCard").Find("Answer_1"); answer && answer->Get<Button>()) {
      answer->Get<Button>()->Press();
      Picture::Save(jonas, "quiz-types-" + id + "-answered", 1.2);
    }
    QuizPlayer::Close();
  }
}
