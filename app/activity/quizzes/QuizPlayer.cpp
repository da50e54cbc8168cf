#include "app/activity/quizzes/QuizPlayer.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/quizzes/QuizBoard.h"
#include "app/activity/quizzes/QuizQuestionView.h"
#include "app/activity/quizzes/QuizReader.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/quizzes/QuizScreenMirror.h"
#include "app/activity/quizzes/QuizTaking.h"
#include "app/activity/quizzes/results/QuizEndCard.h"
#include "app/activity/roles/EndMoment.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/RoomBeside.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "base/PerRun.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Step = QuizAttempt::Step;

namespace {
constexpr int PlayerOrder = 29003;
PerRun<bool> asksToLeave{false};
PerRun<float> hangsAt{0.0f};  // below the upper edge; 0: elsewhere

// Some letters walk as well. Whoever walks into a quiz still holds or taps them when it opens, and would answer a
// question that they haven't read. So letters count once no key that walks was down for a second.
struct Letters {
  double cameAt = 0, walkedAt = 0;
  bool answer = false;
};
PerRun<Letters> letters;

constexpr float Margin = 20;  // above the card and below it, at least

void CardCame() { letters = Letters{.cameAt = Clock::RealTime(), .walkedAt = Clock::RealTime()}; }

// A number takes something out of the bag, until the card comes.
bool IsUnseen() { return Clock::RealTime() < letters->cameAt + PointerModule::Unseen; }

bool LettersAnswer() {
  constexpr double StandsStill = 1;  // seconds
  constexpr std::array Walk{Key::W, Key::A, Key::S, Key::D, Key::Up, Key::Left, Key::Down, Key::Right};
  Letters& now = letters;
  now.answer = now.answer || Clock::RealTime() - now.walkedAt >= StandsStill;
  if (std::ranges::any_of(Walk, [](Key key) { return Keyboard::Held(key) || Keyboard::WentDown(key); }))
    now.walkedAt = Clock::RealTime();
  return now.answer;
}
}  // namespace

void QuizPlayer::Boot() {
  Scenes::Kept().Add("QueltQuizPlayer").Add<QuizPlayer>();
  ScreenBusy::With->Add(&QuizPlayer::IsOpen);
  QueltWorldClicks::covered->Add(&QuizPlayer::IsOpen);  // some letters answer, and use things as well
}

void QuizPlayer::OnCreate() {
  instance_ = this;
  QuizRuns::CountsChanged->Listen(this, &QuizPlayer::HearCounts);
  QueltLoc::Changed().Listen(this, [] {
    if (*asksToLeave) UI::QueltPopup::Close();  // `AskToLeave` asks again
    Redraw();
  });
  Rest();
}

bool QuizPlayer::IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }

// ---- opening and closing

void QuizPlayer::Show(QuizAttempt& attempt) {
  QuizPlayer& here = *instance_;
  if (here.attempt_ != &attempt) {
    if (here.attempt_) here.attempt_->Changed.Stop(&here);
    here.nextTask_.clear();
    here.nextFrom_.clear();
    here.attempt_ = Own<QuizAttempt>(&attempt);
    here.question_ = nullptr;
    here.height_ = here.foot_ = 0;
  }
  attempt.Changed.Listen(&here, [] { Redraw(); });
  here.Open();
}

void QuizPlayer::Open() {
  const bool phone = DeviceManager::IsMobile();
  if (modal_ && seenPhone_ != phone) modal_ = nullptr;
  seenPhone_ = phone;
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltQuizCard", "", phone ? QuizLook::CardWidthPhone : QuizLook::CardWidth, 0, false,
                                  PlayerOrder);
    PlayPaper::Under(*modal_);
    modal_->InPlay();
    hangsAt = 0;
    modal_->Closing.Listen(this, &QuizPlayer::AskClose);
  }
  Draw();
  if (!attempt_) return;  // it ended with a score in the air
  if (!modal_->IsShown()) CardCame();
  modal_->Show(true);
  RoomBeside::On(*modal_->card);  // one still sees who asks, and who else is there
  if (auto* field = question_ ? modal_->body->node().Below<TextField>() : nullptr; field && DeviceManager::IsDesktop())
    field->StartTyping();  // none could before it showed
  QuizScreenMirror::Begin(*modal_->card);
  Wake();
}

void QuizPlayer::Close() {
  if (!instance_ || !instance_->attempt_) return;
  instance_->Leave();
}

void QuizPlayer::Leave() {
  if (std::exchange(*asksToLeave, false)) UI::QueltPopup::Close();  // there is nothing left to leave
  QueltPictureViewer::Close();
  if (modal_) modal_->Show(false);
  attempt_->Changed.Stop(this);
  attempt_ = nullptr;
  question_ = nullptr;
  nextTask_.clear();
  nextFrom_.clear();
  QuizReader::Stop();
  QuizScreenMirror::End();
  (*QuestionLeft)();
  Rest();
  QuizTaking::Closed();
}

void QuizPlayer::AskClose() {
  if (!attempt_ || attempt_->preview || attempt_->Over()) return Close();
  AskToLeave().Forget();
}

Task<> QuizPlayer::AskToLeave() {
  const Ref<QuizAttempt> asked = attempt_;
  const bool counts = asked->def->settings.LeavingCounts();
  const bool runs = asked->Live() || asked->def->settings.timeLimitSec > 0;
  asksToLeave = true;
  UI::Answer answer = UI::Answer::No;
  std::string language;
  do {
    language = QueltLoc::Language();
    std::string words = QueltLoc::Get(counts ? "quiz.play.leave.body" : "quiz.play.leave.bodyAgain");
    if (!counts && runs) words += " " + QueltLoc::Get("quiz.play.leave.clock");
    answer = co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("quiz.play.leave.title"),
                                           .message = words,
                                           .confirm = QueltLoc::Get("quiz.play.leave.confirm"),
                                           .cancel = QueltLoc::Get("common.cancel"),
                                           .destructive = true});
  } while (answer == UI::Answer::Replaced && language != QueltLoc::Language());
  asksToLeave = false;
  if (answer != UI::Answer::Yes || !asked || asked != attempt_) co_return;
  if (counts)
    asked->Finish();
  else
    asked->Leave();
  Close();
}

bool QuizPlayer::ShowNextTask(const std::string& list, const std::string& task) {
  if (!IsOpen() || !instance_->attempt_ || !instance_->attempt_->Over() || task.empty()) return false;
  instance_->nextTask_ = task;
  instance_->nextFrom_ = list;
  Redraw();
  return true;
}

// ---- drawing

void QuizPlayer::Redraw() {
  if (!instance_ || !instance_->attempt_) return;
  instance_->redraw_ = true;
  instance_->Wake();
}

// Twenty may answer within one frame.
void QuizPlayer::HearCounts() { counted_ = true; }

// In small windows the interface is larger: there too, who asks and who stands beside them have the other half. All
// questions of a quiz share one width, or the card would jump from one to the next.
float QuizPlayer::Width() const {
  constexpr float Share = QuizLook::CardWidth / 1920, Least = 640;  // of the screen; below it, two buttons don't fit
  const bool isTablet = UI::QueltPhoneSize::IsTablet();
  if (UI::QueltPhoneSize::IsPhone() || (isTablet && isSpread_)) return QuizLook::CardWidthPhone;
  if (isSpread_ || DeviceManager::IsHeadset()) return QuizLook::CardWidth;
  return std::clamp(std::round(modal_->canvas->node().Get<Box>()->width() * Share), Least, QuizLook::CardWidth);
}

void QuizPlayer::Draw() {
  redraw_ = false;
  isSpread_ = std::ranges::any_of(attempt_->def->items, [](const QuizItem& item) {
    const IQuestionType* type = QuestionTypes::Get(item.type);
    return type && type->IsSpread();
  });
  width_ = Width();
  modal_->card->SetSize(0, width_);
  const Own<QuizAttempt> attempt = attempt_;
  CreatorModal& modal = *modal_;
  modal.title->node().SetActive(true);
  modal.title->SetText(attempt->def->title.Get(attempt->language));
  modal.Kicker("");
  CreatorUI::LetGoOfKeyboard(modal.body->node());  // the next field goes on with what was typed
  CreatorUI::Clear(modal.body->node());
  CreatorUI::Clear(modal.footer->node());
  modal.footer->node().SetActive(true);
  const bool onBoard = attempt->Live() && attempt->run->phase == QuizRunState::Board;
  if (attempt->Over() && question_) endedAt_ = Clock::RealTime();
  if (question_ && (attempt->Over() || onBoard)) {
    QueltPictureViewer::Close();
    question_ = nullptr;
  }
  if (attempt->Over() || height_ == 0) modal.body->node().Need<LayoutSize>().SetMinHeight(0);
  if (!attempt->Over()) EndMoment::Leave(modal);
  if (attempt->Over()) {
    if (QuizEndCard::Floats(*attempt)) return QuizEndCard::FloatAndClose(*attempt);
    QuizEndCard::Draw(modal, *attempt, nextFrom_, nextTask_);
    // "Finish" stood where "Go on" is: a double click, or Enter struck twice, would close the result unread.
    for (::Button* button : modal.footer->node().AllBelow<::Button>()) button->restsUntil = endedAt_ + DoubleClick;
  } else if (onBoard) {
    QuizBoard::Draw(modal, *attempt);
  } else {
    if (!question_) question_ = Make<QuizQuestionView>(modal, *attempt);
    question_->Draw();
  }
  (*Drawn)(modal.card->node());
}

void QuizPlayer::OnFrame() {
  if (!attempt_ || !IsOpen()) return Rest();
  const bool isResized = width_ != Width();
  const bool draws = redraw_ || isResized || (question_ && question_->WantsRedraw());
  if (draws) Draw();
  if (std::exchange(counted_, false) && question_) question_->ShowCounts();
  if (attempt_) KeepFoot(draws);
  if (!attempt_ || !question_) return QuizReader::Turn(attempt_.Get());
  question_->Tick();
  if (!attempt_) return;
  if (!draws) HearKeys();  // the key that sent an answer isn't meant for what it brought
  QuizReader::Turn(attempt_.Get());
}

// The button that leads on stays where it is from the first question to the result: what is shorter leaves room above
// it, and what is higher grows upwards.
void QuizPlayer::KeepFoot(bool drawn) {
  constexpr float Verdict = 44;  // one line; the card grows with what explains it
  const Box &card = *modal_->card, &body = *modal_->body;
  const float room = modal_->canvas->node().Get<Box>()->height();
  const auto aboveFoot = [&](float height) {
    return std::max(std::min(room / 2 + foot_, room - Margin) - height, Margin);
  };
  if (attempt_->Over()) {
    hangsAt = 0;
    if (drawn) modal_->HangInMiddle();
    if (drawn && foot_ > 0) modal_->HangFromTop(aboveFoot(card.height()));
    return;
  }
  LayoutSize& size = body.node().Need<LayoutSize>();
  const bool measures = drawn || height_ == 0;
  if (measures) {
    size.SetMinHeight(0);
    Layout::Update();
  }
  const float around = card.height() - body.height();
  const float most = room - 2 * Margin;
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  const bool asks = attempt_->Now() == QuizAttempt::Step::Asking;
  const float needs = measures ? card.height() : around + body.node().Get<ColumnLayout>()->Wants(1).preferred;
  if (measures || isPhone)  // there, answers still grow after they were drawn
    height_ = std::max(height_, needs + (asks ? Verdict : 0));
  height_ = std::min(height_, most);
  size.SetMinHeight(height_ - around);
  if (foot_ == 0 && !isPhone) foot_ = height_ / 2;
  // In the middle, as other cards; on phones at the top, where the keyboard leaves it in sight.
  const float top = isPhone ? Margin : aboveFoot(height_);
  if (std::abs(std::exchange(*hangsAt, top) - top) > 0.5f) modal_->HangFromTop(top);
}

// ---- keys

void QuizPlayer::HearKeys() {
  if (!question_ || !Keyboard::Present() || DeviceManager::IsHeadset() || Editing::EditTypingFocus::Active() ||
      UI::QueltPopup::IsOpen() || QueltPictureViewer::IsOpen())
    return;
  const auto press = [](Node* node) {
    auto* button = node ? node->Get<::Button>() : nullptr;
    if (!button || !button->Usable()) return false;
    button->Press();
    return true;
  };
  constexpr std::string_view Letters = "abcdef";
  const bool lettersCount = LettersAnswer();
  if (IsUnseen()) return;
  for (int i = 0; i < 9; ++i) {
    const auto digit = static_cast<Key>(static_cast<int>(Key::Digit1) + i);
    const auto pad = static_cast<Key>(static_cast<int>(Key::Pad1) + i);
    const auto place = static_cast<size_t>(i);
    const bool letter = lettersCount && place < Letters.size() &&
                        Keyboard::WentDown(Letters.substr(place, 1), static_cast<Key>(static_cast<int>(Key::A) + i));
    if (!Keyboard::WentDown(digit) && !Keyboard::WentDown(pad) && !letter) continue;
    press(question_->Find("Answer_" + std::to_string(i)));
    return;
  }
  if (!Keyboard::WentDown(Key::Enter) && !Keyboard::WentDown(Key::PadEnter)) return;
  if (EventSystem::Selected()) return;  // a button has it
  for (const char* name : {"Next", "Confirm", "RedoWrong"}) {
    if (Node* button = question_->FindBelow(name)) return (void)press(button);
  }
}

}  // namespace Quelt::Creator
