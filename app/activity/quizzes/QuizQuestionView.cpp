/*
 * Fills the card of a quiz with the current question of an attempt and keeps it up to date while
 * it is shown. Draw builds head, question, picture, footer, answers and live rows from the
 * attempt's state; a changed Key makes it start afresh through BeginQuestion, while the same key
 * keeps the context, and with it the state of the answers. Tick then moves on what changes with
 * time: typing, clock, resting buttons, scroll position and the view of who asks. ShowCounts
 * changes the numbers of a live run in place and rebuilds just the answers when their counts
 * differ. The type of the question builds its own answers from the context, through which picks
 * and answers come back to the attempt.
 */
#include "app/activity/quizzes/QuizQuestionView.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/quizzes/QuizBoard.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizReader.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/PageRefill.h"
#include "app/interface/panels/RoomBeside.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/TalkView.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Step = QuizAttempt::Step;

namespace {

// Speed at which the question appears: one of 180 letters is complete after two seconds.
constexpr double LettersPerSecond = 90;
// FitHeight stops here, even if the card is then still too high.
constexpr float LeastPicture = 120;
// With more people than this, the row of dots is hidden and the line of text alone tells how many
// have answered.
constexpr int MostDots = 40;
constexpr float QuestionLetters = 28;

float PictureHeight() { return DeviceManager::IsMobile() ? 180 : 220; }

}  // namespace

QuizQuestionView::QuizQuestionView(CreatorModal& modal, QuizAttempt& attempt) : modal_(modal), attempt_(attempt) {
  SaidLine::AreOver->Add(this, &QuizQuestionView::HasTheWord);
}

// Names one showing of a question, not just the question: "q3:2:1" and "q3:2:2" differ in the pass
// alone, and still Draw treats the second as new, with fresh typing, context and scroll position.
std::string QuizQuestionView::Key() const {
  return attempt_->Current() + ":" + std::to_string(attempt_->Number()) + ":" + std::to_string(attempt_->Pass());
}

Node* QuizQuestionView::Find(const std::string& answer) const { return answers_ ? answers_->Find(answer) : nullptr; }
Node* QuizQuestionView::FindBelow(const std::string& button) const { return modal_->footer->node().Find(button); }

// Reading the flag also clears it, so one request leads to one redraw. A second call straight
// after the first returns false.
bool QuizQuestionView::WantsRedraw() {
  if (!context_ || !FlagOf(*context_->state, "redraw")) return false;
  (*context_->state)["redraw"] = false;
  return true;
}

// Called through SaidLine::AreOver, at moments this class doesn't choose, so attempt, modal and
// canvas are checked before use. A question without a speaker never has the word.
bool QuizQuestionView::HasTheWord() const {
  const QuizItem* item = attempt_ && attempt_->Now() == Step::Asking ? attempt_->Item() : nullptr;
  return item && modal_ && modal_->canvas && modal_->canvas->enabled() && !SpeakerOf(*item).empty();
}

// Gives back what lies outside the card's body: the hold on the character's look, and the top row,
// which hangs in the card's head on low screens.
QuizQuestionView::~QuizQuestionView() {
  TurnTo(nullptr);
  ClearTop();
}

// ---- building

void QuizQuestionView::BeginQuestion() {
  key_ = Key();
  frames_ = 0;
  // DrawAnswers makes a new context when there is none. Keeping the old one here would carry its
  // random source and state over to another question.
  context_ = nullptr;
  // Otherwise DrawAnswers could scroll the new list to where the last one stood.
  scrolled_ = {};
  typedFrom_ = Clock::RealTime();
  (*QuizPlayer::QuestionLeft)();
  QueltPictureViewer::Close();  // a picture of the last one would cover it
  TurnTo(CharacterOf(*attempt_->Item()));
  // A question first drawn in another step, such as one already revealed, is not read aloud.
  if (attempt_->def->settings.readAloud && attempt_->Now() == Step::Asking)
    QuizReader::ReadAloud(*attempt_, *attempt_->Item());
  LoadNextPicture();
}

// Makes the given character look at the player and, where there is a camera to turn, the camera
// look at them. With null, or somebody too far away, hidden or without a body, it just releases
// whoever was held before.
void QuizQuestionView::TurnTo(QueltCharacter* asks) {
  constexpr float Near = 8, Level = 1.5f, FaceHeight = 0.9f;  // metres; of the whole
  const PlayerMovement* own = PlayerMovement::Instance();     // not the eye: it may look down from far above them
  const Vector3 way = asks && own ? asks->node().position() - own->node().position() : Vector3{};
  Node* eye = QueltViewer::Eye();
  // Distance along the ground and height are judged apart: 6 m along x and 6 m along z make about
  // 8.5 m, which is too far, and so is somebody right above on the next floor.
  const bool here =
      asks && own && eye && asks->Body() && asks->Shown() && std::hypot(way.x, way.z) < Near && std::abs(way.y) < Level;
  QueltCharacter* now = here ? asks : nullptr;
  // A redraw or a second question from the same character leaves hold and camera as they are. Past
  // this line, the old hold must be released before asks_ is overwritten, or nobody would know
  // whom to release.
  if (asks_ == now) return;
  if (asks_) asks_->ReleaseLook(QueltCharacter::LookHolder::Question);
  asks_ = now;
  if (!now) return;
  now->HoldLook(QueltCharacter::LookHolder::Question, eye);
  // On a headset the view stays null, since there the head decides where one looks.
  CameraOrbit* view = DeviceManager::IsHeadset() ? nullptr : CameraOrbit::Current();
  TalkView::Begin();
  if (TalkView::Face()) return;  // it glides there from who asked before; a turn would look like the player's own
  // Aims at the face, not the feet: for a height of 1.8 m, that is 1.62 m above the character's
  // position.
  if (view && view->target) view->LookAt(now->node().position() + Up * now->Def()->body.heightM * FaceHeight);
}

// As in a talk, beside the card. Where that lies in the middle, it would only cover them.
void QuizQuestionView::FrameWhoAsks() const {
  if (!asks_ || !asks_->Shown() || !RoomBeside::Fits(*modal_->card)) return;
  const QuizWords words = QuestionTypes::Words(attempt_->Item()->data, "choices");
  const bool replies = std::ranges::any_of(words, [](const QuizWord& word) { return !word.reply.IsEmpty(); });
  TalkView::Frame(asks_->Head().position(), replies);
}

// The order matters. DrawFooter makes the hint and the action row that DrawAnswers hands to the
// context; the verdict reads showRight from that context; AddButtons checks what the answers have
// put into the footer; and FitHeight measures the finished card.
void QuizQuestionView::Draw() {
  const QuizItem* item = attempt_->Item();
  if (!item) return;
  // Must be read before BeginQuestion, which sets key_ to the new value.
  const bool isNew = key_ != Key();
  if (isNew) BeginQuestion();
  type_ = QuestionTypes::Get(item->type);
  picture_ = nullptr;
  answered_ = nullptr;
  dots_.clear();
  // The last top row may hang in the card's head, so it is removed by hand before DrawTop makes
  // another.
  ClearTop();
  DrawHead();
  DrawTop();
  DrawQuestion();
  if (!isNew) question_->SetVisibleCharacters(-1);
  (*QuizPlayer::Reaction)(*attempt_, modal_->body->node());
  if (!item->picture.value_or("").empty()) DrawPicture();
  DrawFooter();
  DrawAnswers();
  QuizVerdict::Draw(modal_->body->node(), *attempt_, *item, Marking(), context_->showRight);
  DrawLive();
  AddButtons(*frame_);
  ShowCounts();
  Tick();
  FitHeight();
}

void QuizQuestionView::DrawHead() {
  modal_->title->node().SetActive(false);
  const QuizDef& quiz = *attempt_->def;
  std::string kicker = quiz.title.Get(attempt_->language);
  const auto section = std::ranges::find(quiz.sections, attempt_->Item()->section.value_or(""), &QuizSection::id);
  if (section != quiz.sections.end() && quiz.sections.size() > 1)
    kicker += "  ·  " + QuestionTypes::Say(section->title, attempt_->language);
  modal_->Kicker(kicker);
}

// On a low screen the two have different parents, so each must be destroyed. Elsewhere place_ is a
// child of top_ and goes with it.
void QuizQuestionView::ClearTop() {
  for (const Ref<Node>& part : {top_, place_}) {
    if (part) DestroyNow(*part);
  }
}

// Low screens and tablets have one row for all of it: the card's head.
void QuizQuestionView::DrawTop() {
  constexpr float Low = 700;
  Node &body = modal_->body->node(), &head = modal_->head->node();
  // Decides on a single row in the head or a row of its own in the body. A desktop window counts
  // as low as well, if its canvas is under 700 high.
  const bool isLow = DeviceManager::IsMobile() || modal_->canvas->node().Get<Box>()->height() < Low;
  const int number = attempt_->Number(), all = static_cast<int>(attempt_->plan.size());
  Box& top = CreatorUI::Row(isLow ? head : body, "Top", 8, 28);
  top_ = top.node();
  // Whoever begins knows what it takes.
  const QuizSettings& settings = attempt_->def->settings;
  // Zero keeps the pass mark out of the label. With a mark of 60, question 1 gets the longer text
  // with the mark, and question 2 the plain one.
  const int mark = attempt_->def->IsGraded() && settings.endShows != QuizSettings::Nothing ? settings.passMark : 0;
  ::Label& place = CreatorUI::Label(isLow ? *modal_->title->node().parent() : top.node(),
                                    number == 1 && mark > 0 ? "quiz.play.questionOfMark" : "quiz.play.questionOf",
                                    TextRole::BodyStrong, ColorRole::TextSecondary, {number, all, mark});
  Factory::Size(place, -1, 24, 1).SetMinWidth(10);
  place_ = place.node();
  if (isLow) {
    // In the head, "1 of 1" would only take room, so a quiz with one question hides it.
    place.node().SetActive(all > 1);
    top.node().SetIndex(1);
    Factory::Size(top, -1, 28, 0);
  }
  if (attempt_->def->settings.tabletDuring && !attempt_->Live()) (*QuizPlayer::ToolRow)(*attempt_, top.node());
  if (attempt_->Live()) {
    const Color danger = UI::QueltPaper::At(top, ColorRole::Danger);
    CreatorUI::Pill(top, QueltLoc::Get("quiz.play.live"), danger.WithAlpha(0.2f), danger);
  }
  if (attempt_->preview) {
    const Color grey = UI::QueltPaper::At(top, ColorRole::TextSecondary);
    CreatorUI::Pill(top, QueltLoc::Get("quiz.play.preview"), grey.WithAlpha(0.16f), grey);
  }
  Image& watch = CreatorUI::Icon(top, "schedule", 20, ColorRole::TextPrimary);
  clockIcon_ = watch.node();
  ::Label& clock = CreatorUI::Words(top, "", TextRole::BodyStrong);
  clock.node().name = "Clock";
  clock.SetSize(23).SetEvenDigits(true).SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle);
  Factory::Size(clock, -1, 28, 0);
  clock_ = clock;
  // ShowTime uses -1 for no limit and counts of seconds otherwise. -2 matches neither, so its
  // first call after a draw sets up the new labels instead of returning early.
  seconds_ = -2;

  // The bar counts questions that are answered: on the third of ten it stands at 0.2 while asking
  // and at 0.3 in the steps after that, a new try included.
  const int done = attempt_->Now() == Step::Asking ? number - 1 : number;
  if (all > 1) UI::ProgressBar::Add(body, "Progress", static_cast<float>(done) / static_cast<float>(all));
}

// Kept as a name, or as the id of a character in the scene or in the library.
QueltCharacter* QuizQuestionView::CharacterOf(const QuizItem& item) {
  const std::string speaker = item.speaker.value_or("");
  if (speaker.empty()) return nullptr;
  if (QueltCharacter* character = QueltCharacter::Get(speaker)) return character;
  // Several characters may come from the same library entry; the first one found speaks.
  for (QueltCharacter* one : QueltRecords::All<QueltCharacter>(CharacterPlacement::Block)) {
    if (one && one->block().libraryId == speaker) return one;
  }
  return nullptr;
}

std::string QuizQuestionView::SpeakerOf(const QuizItem& item) {
  const QueltCharacter* character = CharacterOf(item);
  return character ? character->Name() : item.speaker.value_or("");
}

// Somebody asks as they speak elsewhere: with their face. The ground is that of the card, so that only answers look
// like something to press.
Label& QuizQuestionView::AddSpoken(const std::string& speaker) {
  Box& plate = CreatorUI::Card(modal_->body->node(), "Question", ColorRole::SurfaceSunken, 16, 0, 0);
  SaidLine& line = SaidLine::On(plate, QuestionLetters);
  plate.node().Get<Image>()->SetColor({0, 0, 0, 0});
  line.SetWho(speaker);
  line.who().SetText(QueltLoc::Get("quiz.play.says", {speaker}));
  line.words().SetBold(true);  // it leads, and its answers are bold
  return line.words();
}

void QuizQuestionView::DrawQuestion() {
  Node& body = modal_->body->node();
  const QuizItem& item = *attempt_->Item();
  const std::string speaker = SpeakerOf(item);
  ::Label& words = speaker.empty() ? CreatorUI::Words(CreatorUI::Row(body, "Question", 10, -1, Align::UpperLeft), "",
                                                      TextRole::Heading)
                                   : AddSpoken(speaker);
  words.SetTags(false).SetWrap(true).SetText(QuestionTypes::Say(item.text, attempt_->language));
  Factory::Size(words, -1, -1, 1).SetMinWidth(10);
  question_ = words;
  // Without a speaker, the words lie directly in the row. With one, their grandparent is the row
  // that takes the replay button, and the space above goes to the parent of that row.
  Node& row = speaker.empty() ? *words.node().parent() : *words.node().parent()->parent();
  // It belongs to its answers, not to the bar above.
  const float above = UI::QueltPhoneSize::IsPhone() ? 10 : 24;
  (speaker.empty() ? row : *row.parent()).Get<LineLayout>()->SetPadding({0, 0, above, 0});
  const bool silent = attempt_->run && !attempt_->run->sounds;  // the host has turned voices off
  if (!silent && !QuizReader::VoiceOf(*attempt_, item).empty()) {
    // Holds the attempt rather than the item, and looks the item up at the press: by then the
    // attempt may have moved on or have none.
    const auto again = [attempt = attempt_] {
      if (attempt && attempt->Item()) QuizReader::Speak(*attempt, *attempt->Item());
    };
    CreatorUI::IconButton(row, "Replay", "volume_up", "quiz.play.replay.tip", {this, again}, ControlSize::Small);
  }
}

void QuizQuestionView::DrawPicture() {
  Box& card = CreatorUI::Card(modal_->body->node(), "Picture", ColorRole::SurfaceSunken, 12, 0, 0);
  // The height is set before the picture has come, so answers don't jump under the pointer when it
  // does.
  Factory::Size(card, -1, PictureHeight(), 1);
  picture_ = card.node();
  Box& frame = Factory::Rect(card, "Art");
  CreatorUI::Loose(frame);
  Factory::Stretch(frame, 6);
  // Invisible until BringPicture sets a sprite and full colour; without this, a blank white area
  // would stand there while loading.
  Image& art = frame.node().Add<Image>([](Image& made) {
    made.pointerTarget = false;
    made.SetColor({1, 1, 1, 0});
    made.SetKeepsAspect(true);
  });
  // Nobody waits for this: the question can be read and answered while the picture loads, and if
  // it fails, the empty card stays.
  BringPicture(*attempt_->Item()->picture, art, card.node()).Forget();
}

// The arguments are taken by value because the coroutine goes on after DrawPicture has returned;
// references to its locals would be dangling by then.
Task<> QuizQuestionView::BringPicture(std::string link, Ref<Image> art, Ref<Node> card) {
  const Own<Sprite> sprite = co_await CreatorPictures::GetFor(std::move(link), art);
  // A redraw during loading destroys the card this was meant for. The new card has started a load
  // of its own.
  if (!sprite || !art || !card) co_return;
  art->SetSprite(sprite).SetColor({1, 1, 1, 1});
  const std::string title = attempt_ ? attempt_->def->Name() : std::string();
  const auto enlarge = [sprite, title] { QueltPictureViewer::Show(sprite, title); };
  // The whole picture can be pressed, but keys pass it by: the small button below does the same
  // and is the one they reach.
  card->Add<::Button>([&](::Button& made) {
    made.tinted = made.forKeys = false;
    made.clicked.Listen(Action<>(enlarge));
  });
  QueltButton& button = CreatorUI::IconButton(*card, "Enlarge", "fullscreen", "picture.viewer.open", Action<>(enlarge),
                                              ControlSize::Small, ButtonVariant::Secondary);
  CreatorUI::Loose(button);
  button.node().Get<Box>()->SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-10, -10});
}

// The clock doesn't wait for a picture: that of the next question is loaded while this one is answered.
void QuizQuestionView::LoadNextPicture() const {
  // Number counts from 1 and the plan from 0, so the number of this question is the index of the
  // next: on question 3, that is plan[3]. On the last one it equals the size, and nothing is
  // loaded.
  const auto next = static_cast<size_t>(attempt_->Number());
  const QuizItem* item = next < attempt_->plan.size() ? attempt_->def->Item(attempt_->plan[next]) : nullptr;
  if (item && !item->picture.value_or("").empty()) CreatorPictures::Get(*item->picture).Forget();
}

// ---- answers

// After a wrong try, where the right parts of the answer stay: first one sees which they are.
bool QuizQuestionView::Marking() const {
  // The "marks" flag ends this state: RedoWrong clears it, and the same step then shows answers
  // that can be changed. The last answer must hold a value, as there is nothing to mark in a
  // skipped one.
  const QuizAnswer* last = attempt_->LastAnswer();
  return attempt_->Now() == Step::TryAgain && attempt_->Item()->options.keepRight && last && !last->answer.is_null() &&
         dynamic_cast<const IKeepsRight*>(type_) && FlagOf(*attempt_->viewState, "marks");
}

void QuizQuestionView::DrawAnswers() {
  const QuizItem& item = *attempt_->Item();
  CreatorUI::List list = CreatorUI::Scroll(modal_->body->node(), "Answers");
  answers_ = list.content.node();
  answers_->Get<ColumnLayout>()->SetSpacing(QuizLook::Gap).SetPadding({0, 0, 0, 8});
  QuizAnswersFit& fit = QuizAnswersFit::On(list.view);
  // Made once for each showing of a question. Later draws refresh the fields below but keep random
  // and state.
  if (!context_) {
    context_ = Make<QuizPlayContext>();
    context_->random = Random(attempt_->Live() ? attempt_->run->SeedOf(item.id) : Random::Shared().Next());
    context_->state = attempt_->viewState;
    // The Own keeps the attempt alive through both calls: a listener, or the answer itself, may
    // close the quiz or have the card rebuilt. Nothing of this view is used after them.
    context_->Answer = {this, [this](const Json& answer) {
                          const Own<QuizAttempt> attempt(attempt_.Get());
                          (*QuizPlayer::Answering)(*attempt, answer);
                          attempt->Answer(answer);
                        }};
    context_->Picking = {
        this, [this](const Json& answer, const std::string& word) { (*QuizPlayer::Picking)(*attempt_, answer, word); }};
    context_->Speak = {this, [this](const IVoiced& word) { QuizReader::SpeakWord(*attempt_, word); }};
    context_->Changed = {this, [this] { (*QuizPlayer::Drawn)(modal_->card->node()); }};
  }
  const QuizAnswer* last = attempt_->LastAnswer();
  const bool done = (attempt_->Now() == Step::Revealed || attempt_->Now() == Step::Waiting) && last;
  // Somebody at the next table may look over: nothing is marked before all have answered.
  const bool open = attempt_->Live() && attempt_->run->phase == QuizRunState::Question;
  // For a graded live question, sent comes first: the answer is locked without marks while the run
  // is still in its Question phase. Once the phase changes, the next draw finds open false, so
  // sent turns false and reveal true. An ungraded question is revealed at once.
  context_->sent = done && open && attempt_->IsGraded(item);
  context_->item = QuizItem(item);
  context_->language = attempt_->language;
  context_->shuffle = attempt_->def->settings.shuffleAnswers;
  context_->tight = static_cast<bool>(picture_);
  if (!UI::QueltPhoneSize::IsPhone()) context_->width = modal_->card->width() - 2 * QuizLook::CardPadding;
  context_->reveal = (done && !context_->sent) || Marking();
  // A skipped question hands on an empty value, so that nothing looks chosen.
  context_->given = context_->Locked() && !last->skipped ? last->answer : Json();
  // The right answer stays hidden while somebody may still try again, and while others in a live
  // run are answering.
  context_->showRight = !Marking() && item.options.showRight && attempt_->def->IsGraded() && !open;
  context_->footer = actions_;
  context_->hint = hint_;
  BuildAnswers();
  fit.OnLateFrame();  // it begins only in the next frame: until then there would be no answers to be seen
  const bool stays = attempt_->Now() == Step::TryAgain || context_->sent;  // what was chosen is still looked at
  if (stays && scrolled_ != Vector2{}) PageRefill::ScrollBack(list.view, scrolled_);
}

void QuizQuestionView::BuildAnswers() {
  if (!type_) return;
  // A type that throws costs just its answers: the error is logged, and the rest of the card,
  // buttons included, is still built.
  try {
    type_->BuildPlayer(*answers_, *context_);
  } catch (const std::exception& error) {
    Log::Error("[Quizzes] The answers of " + attempt_->Current() + " could not be shown: " + error.what());
  }
  // Has to follow the building, since it works on the controls that exist by then. ShowCounts
  // rebuilds through here too, so the lock isn't lost.
  if (context_->sent) LockAnswers();
}

// Shown as they were given, whatever kind of question it is.
void QuizQuestionView::LockAnswers() {
  // Three ways in are closed: pointers through the group, keys through each control, and typing
  // through the text fields. The type's own buttons in the footer go as well.
  answers_->Need<Group>().SetBlocksHits(false);
  for (Control* control : answers_->AllBelow<Control>()) control->forKeys = false;
  for (TextField* field : answers_->AllBelow<TextField>()) field->SetInteractable(false);
  CreatorUI::Clear(*actions_);
  if (hint_) hint_->SetText("");
}

// A press that was meant for what stood there before counts for nothing. On a slow device, one frame can take longer
// than a double click: time counts from when the question was seen.
void QuizQuestionView::RestButtons() {
  constexpr int Seen = 3;                                    // frames
  constexpr double Drawing = 60, Came = 0.4, Pressed = 0.3;  // seconds; a live question comes without a press
  // Runs from Tick. Calls 1 to 3 put the buttons to rest for 60 seconds, in effect until further
  // notice; call 4 replaces that with 0.3 or 0.4 seconds from then on, and later calls return
  // here. Repeating it also catches buttons that were added after the first call.
  if (frames_ > Seen || attempt_->Now() != Step::Asking) return;
  const double rests = ++frames_ <= Seen ? Drawing : attempt_->Live() ? Came : Pressed;
  for (const Ref<Node>& place : {answers_, frame_, actions_}) {
    for (::Button* button : place ? place->AllBelow<::Button>() : std::vector<::Button*>())
      button->restsUntil = Clock::RealTime() + rests;
  }
}

// Others' answers come while one reads, or waits for a button: only what shows them is changed.
void QuizQuestionView::ShowCounts() {
  if (!attempt_->run || !context_) return;
  const Json& counts = QuizRuns::CountsOf(attempt_->run->run, attempt_->Current());
  if (answered_) {
    const int people = QueltCreatorNet::Online() ? static_cast<int>(QuizRuns::PeopleOf(*attempt_->run).size()) : 1;
    // More answers than people can be counted, for instance if somebody has left: 5 answers with 4
    // people read as 4 of 4.
    const int given = std::min(QuizDesk::Answers(counts), people);
    // Once the answer is shown, nobody waits for others. The line keeps its place, so that no button moves. On phones,
    // the buttons stand at the foot in any case, and the answers need the room.
    if (UI::QueltPhoneSize::IsPhone()) answered_->node().parent()->SetActive(!context_->reveal);
    answered_->SetText(context_->reveal ? "" : QueltLoc::Get("quiz.play.answeredOf", {given, people}));
    ShowDots(context_->reveal ? 0 : people);
    int place = 0;
    for (const Ref<Image>& dot : dots_)
      dot->SetColor(UI::QueltPaper::At(*dotRow_, place++ < given ? ColorRole::TextPrimary : ColorRole::BorderStrong));
  }
  const QuizDef& quiz = *attempt_->def;
  // The one answer in the counts may be one's own. Questions without grades show even a single
  // answer.
  const bool alone = quiz.IsGraded() && QuizDesk::Answers(counts) < 2;  // there is nobody to compare with
  const bool shown = (quiz.settings.showOthers || attempt_->run->percentages) && !alone;
  if (!context_->reveal || !shown || Marking() || !counts.is_object()) return;
  Json& now = (*context_->state)["counts"];
  // The counts last drawn are kept in the state. Without this comparison, each call would rebuild
  // the answers, even with nothing new to show.
  if (now == counts) return;
  now = counts;
  CreatorUI::Clear(*answers_);
  BuildAnswers();
}

// ---- below the answers

void QuizQuestionView::ShowDots(int people) {
  // One person alone gets no dots, nor do 41; from 2 to 40, each gets one.
  const size_t wanted = people > 1 && people <= MostDots ? static_cast<size_t>(people) : 0;
  dotRow_->SetActive(wanted > 0);
  // With the same number of people the dots stay, and ShowCounts merely gives them new colours.
  if (dots_.size() == wanted) return;
  CreatorUI::Clear(*dotRow_);
  dots_.clear();
  while (dots_.size() < wanted)
    dots_.emplace_back(CreatorUI::Dot(*dotRow_, UI::QueltPaper::At(*dotRow_, ColorRole::BorderStrong), 8));
}

// The line is left empty here. ShowCounts, which Draw calls later, fills it in and adds the dots.
void QuizQuestionView::DrawLive() {
  if (!attempt_->Live()) return;
  Node& body = modal_->body->node();
  Box& row = CreatorUI::Row(body, "Answered", 12, 20);
  Box& dots = CreatorUI::Row(row, "Dots", 4, 8);
  Factory::Size(dots, -1, 8, 0);
  dotRow_ = dots.node();
  ::Label& answered = CreatorUI::Words(row, "", TextRole::Caption, ColorRole::TextSecondary);
  Factory::Size(answered, -1, -1, 1);
  answered_ = answered;
  const bool open = attempt_->run->phase == QuizRunState::Question;
  // Revealed can come before the others are done, as with an ungraded question; there, too, one is
  // told who is being waited for.
  if (attempt_->Now() == Step::Waiting || (attempt_->Now() == Step::Revealed && open))
    CreatorUI::Label(body, QuizBoard::WaitsFor(*attempt_->run), TextRole::BodySmall, ColorRole::TextMuted);
}

void QuizQuestionView::DrawFooter() {
  Node& footer = modal_->footer->node();
  QuizBoard::AddEnd(footer, *attempt_);
  ::Label& hint = CreatorUI::Words(footer, "", TextRole::BodySmall, ColorRole::TextSecondary);
  hint.SetWrap(true);
  // The hint takes the spare width, which pushes both button rows to the far end.
  Factory::Size(hint, -1, -1, 1).SetMinWidth(10);
  hint_ = hint;
  // Two rows, because they have different owners: AddButtons fills frame_, the type of the
  // question fills actions_. LockAnswers can thus clear the latter without touching "Next" or
  // "Skip".
  for (Ref<Node>* bar : {&frame_, &actions_}) {
    Box& row = CreatorUI::Row(footer, bar == &frame_ ? "Frame" : "Actions", 10);
    Factory::Size(row, -1, -1, 0);
    *bar = row.node();
  }
}

void QuizQuestionView::AddButtons(Node& frame) {
  QuizAttempt& attempt = *attempt_;
  if (attempt.Live()) QuizBoard::RunnerControls(frame, attempt);
  if (Marking()) {
    CreatorUI::Button(frame, "quiz.play.redoWrong", ButtonVariant::Primary, "replay",
                      {this, &QuizQuestionView::RedoWrong}, ControlSize::Large)
        .node()
        .name = "RedoWrong";
    return;
  }
  const bool asking = attempt.Now() == Step::Asking || attempt.Now() == Step::TryAgain;
  // A question that can't be answered would hold people up for good, so it can be skipped even if
  // it is required. In a live run there is no skipping.
  const bool stuck = !type_ || !type_->CanBeAnswered(*attempt.Item());
  if (asking && !attempt.Live() && (stuck || !attempt.Item()->options.required)) {
    CreatorUI::Button(frame, "quiz.play.skip", ButtonVariant::Ghost, "skip_next",
                      {&attempt, [&attempt] { attempt.Skip(); }}, ControlSize::Large)
        .node()
        .name = "Skip";
  }
  if (attempt.Now() == Step::Revealed && !attempt.Live()) {
    // This moves the attempt on while Draw is still running; ShowCounts, Tick and FitHeight are
    // called after it all the same.
    if (!attempt.ShowsFeedback()) return attempt.Next();  // one question follows another without a stop
    // A link that starts at this question may lead to another one, so even at the end of the plan
    // the button then says "next" instead of "finish".
    const bool last = attempt.IsLast() && std::ranges::find(attempt.def->links, attempt.Current(), &QuizLink::from) ==
                                              attempt.def->links.end();
    // Its rest is counted from the answer, not from this draw: shown at 100 s and answered after
    // 4200 ms, it takes presses from 104.5 s on. A later redraw therefore doesn't make it rest
    // again.
    QueltButton& next =
        CreatorUI::Button(frame, last ? "quiz.play.finish" : "quiz.play.next", ButtonVariant::Primary,
                          last ? "flag" : "arrow_forward", {&attempt, &QuizAttempt::Next}, ControlSize::Large);
    next.node().name = "Next";
    // "Confirm" stood there: a double click, or Enter struck twice, would skip whether the answer was right.
    if (const QuizAnswer* answer = attempt.LastAnswer())
      next.restsUntil = attempt.ShownAt() + answer->ms / 1000.0 + QuizPlayer::DoubleClick;
  }
  // Works because the answers are built by now: a type may have added buttons or a hint. An empty
  // footer would leave a gap below the card.
  const bool empty = frame_->children().empty() && actions_->children().empty() && hint_->text().empty();
  modal_->footer->node().SetActive(!empty);
}

void QuizQuestionView::RedoWrong() {
  const QuizAnswer* last = attempt_->LastAnswer();
  const auto* keeps = dynamic_cast<const IKeepsRight*>(type_);
  if (!last || !keeps) return;
  // The right parts go into the view state, from which the answers are built again. Once "marks"
  // is cleared, Marking is false, and the redraw brings back controls that can be used.
  keeps->KeepRight(*attempt_->Item(), last->answer, *attempt_->viewState);
  (*attempt_->viewState)["marks"] = false;
  QuizPlayer::Redraw();
}

// Too high for the screen: the picture gives way first. Letters never shrink.
void QuizQuestionView::FitHeight() {
  if (!picture_) return;
  // Heights are those of the last layout; without an update, the parts just added would be missing
  // from the sum.
  Layout::Update();
  // The 40 is room left around the card. A card of 760 on a canvas of 720 is 80 over, so a picture
  // of 220 shrinks to 140; at 150 over it would get 70 and is held at 120.
  const float over = modal_->card->height() + 40 - modal_->canvas->node().Get<Box>()->height();
  if (over > 0) Factory::Size(*picture_, -1, std::max(PictureHeight() - over, LeastPicture), 1);
}

// On phones, a full card shows fewer answers at a time: shrunk as a whole, its letters would be too small to read.
void QuizQuestionView::FitAnswers() {
  constexpr float Margin = 40, Least = 150;
  // The exchange remembers the layout seen last, so the sums below are done once after each
  // arrangement rather than in each frame.
  if (!DeviceManager::IsMobile() || !answers_ || std::exchange(arranged_, Layout::Arranged()) == Layout::Arranged())
    return;
  auto* list = answers_->Above<ScrollView>();
  const Box &card = *modal_->card, &body = *modal_->body, &view = *list->node().Get<Box>();
  // The height the card would like to have, with the body at its preferred size instead of its
  // present one. With a card of 560, a body of 400 that wants 520, a list of 300 and a canvas of
  // 600, this is 680, and the list may take 600 - 40 - (680 - 300) = 180.
  const float others = card.height() - body.height() + body.node().Get<ColumnLayout>()->Wants(1).preferred;
  const float room = modal_->canvas->node().Get<Box>()->height() - Margin - (others - view.height());
  QuizAnswersFit::On(*list).SetMost(std::max(room, Least));
  // If the whole list can be seen, there is nothing to scroll to. Otherwise the first mark found
  // decides where it stands.
  if (!context_->reveal || list->content()->height() <= view.height()) return;
  for (const auto* mark : answers_->AllBelow<QuizLookMark>()) {  // what somebody chose is what they look for
    if (mark->state() == QuizLook::Right || mark->state() == QuizLook::Wrong)
      return list->Show(*mark->node().Get<Box>(), 8);
  }
}

// ---- in each frame

void QuizQuestionView::Tick() {
  // Draw calls this as well, so that a new card is already right in its first frame.
  if (!question_ || !attempt_) return;
  FrameWhoAsks();
  FitAnswers();
  // Noted all the time, because a redraw replaces the list and DrawAnswers needs the place where
  // the old one stood.
  if (answers_) scrolled_ = answers_->Get<Box>()->anchoredPosition();
  RestButtons();
  for (const Ref<Node>& bar : {frame_, actions_}) {
    if (bar) bar->SetActive(!bar->children().empty());  // else there would be a gap beside the other's buttons
  }
  // After half a second, 45 letters are due: a question of 30 gets -1, which shows the whole text
  // and ends the typing. The check for zero starts it, since a new label stands at -1 too.
  if (const auto typed = static_cast<int>((Clock::RealTime() - typedFrom_) * LettersPerSecond);
      question_->visibleCharacters() != -1 || typed == 0) {
    question_->SetVisibleCharacters(typed < static_cast<int>(Text::Length(question_->text())) ? typed : -1);
  }
  ShowTime(QuizClock::Keep(*attempt_));
}

void QuizQuestionView::ShowTime(std::optional<double> left) {
  if (!clock_) return;
  // Rounded up, so that 0.2 seconds still read as 1 and zero appears when time has run out.
  const int seconds = left ? static_cast<int>(std::ceil(*left)) : -1;
  // Text and colour are touched when the shown second changes, not in each frame.
  if (std::exchange(seconds_, seconds) == seconds) return;
  clock_->node().SetActive(left.has_value());
  clockIcon_->SetActive(left.has_value());
  if (!left) return;
  clock_->SetText(QuizClock::Say(seconds));
  // Compared with the exact time, not the rounded one: 5.98 seconds read as 6 and are already in
  // the danger colour.
  const ColorRole tone = *left < 6 ? ColorRole::Danger : ColorRole::TextPrimary;
  CreatorUI::Tone(*clock_, tone);
  clockIcon_->Get<Image>()->SetColor(UI::QueltPaper::At(*clockIcon_, tone));
}

}  // namespace Quelt::Creator
