/*
 * Puts a voice button in an answer's row and runs the small window that it opens. The window is
 * kept in openVoice, so there is one at a time, and it draws itself anew whenever the studio's
 * voice host asks for it. Closing ends a recording of this answer, lets go of the window and
 * refreshes the editing context.
 */
#include "app/activity/quizzes/studio/QuizWordVoice.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/activity/quizzes/studio/QuizVoices.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/panels/HintApart.h"

namespace Quelt::Creator {

namespace {
PerRun<Own<QuizWordVoice>> openVoice;
}  // namespace

void QuizWordVoice::AddButton(Node& row, QuizEditContext& context, const std::string& key, const QuizWord& word) {
  QuizStudio* studio = QuizVoices::StudioOf(context);
  // The recorder belongs to a studio, so a row that is edited outside of one gets no button.
  if (!studio) return;
  const bool has = VoiceHost::Has(&word, context.language);
  // The place is worked out now, so the word itself need not outlive this call. The studio is held
  // by a Ref and tested on the press, as it may be gone by then.
  const auto press = [studio = Ref<QuizStudio>(studio), &context, place = QuizVoices::Place(context.id, key, word)] {
    if (studio) Open(*studio, context, place);
  };
  CreatorUI::IconButton(row, "Voice", has ? "volume_up" : "mic",
                        has ? "quiz.word.voice.has.tip" : "quiz.word.voice.tip", {&context, press}, ControlSize::Small);
}

void QuizWordVoice::Open(QuizStudio& studio, QuizEditContext& context, const std::string& place) {
  constexpr int CanvasOrder = 29007;
  constexpr float Width = 520;
  const Own<QuizWordVoice> window = Make<QuizWordVoice>();
  // This keeps the window alive after Open returns, and takes the place of one that was open
  // before.
  openVoice = window;
  window->studio_ = studio;
  window->context_ = Own<QuizEditContext>(&context);
  window->place_ = place;
  window->modal_ = CreatorUI::MakeModal("QueltQuizWordVoice", "quiz.word.voice.title", Width, 0, true, CanvasOrder);
  window->modal_->Closing.Listen(window.Get(), &QuizWordVoice::Close);
  studio.voices().Redraw.Listen(window.Get(), &QuizWordVoice::Draw);
  window->Draw();
  window->modal_->Show(true);
}

void QuizWordVoice::Draw() {
  // A redraw can still arrive after closing, when modal_ is null, or after the studio has gone.
  if (!modal_ || !studio_) return;
  Node& body = modal_->body->node();
  CreatorUI::Clear(body);
  const std::string text = QuizVoices::TextOf(*studio_, place_, context_->language);
  CreatorUI::Words(body, text.empty() ? QueltLoc::Get("quiz.question.empty") : text, TextRole::BodyStrong)
      .SetTags(false)
      .SetWrap(true);
  Box& controls = CreatorUI::Row(body, "Controls", 8, 40);
  studio_->voices().Controls(controls, place_, context_->language);
  VoiceHost::NoMicrophoneHint(body);
  studio_->voices().Pills(body, place_, studio_->quiz().languages);
  HintApart(body, "quiz.word.voice.hint");
}

void QuizWordVoice::Close() {
  // Emptying openVoice below may give up the last other hold on this object, while context_ is
  // still needed after it.
  const Own<QuizWordVoice> keep(this);
  // A recording for another place or in another language is left running.
  if (studio_ && studio_->voices().IsRecording(place_, context_->language)) studio_->voices().StopRecording();
  modal_ = nullptr;
  openVoice = Own<QuizWordVoice>();
  context_->Refresh();
}

}  // namespace Quelt::Creator
