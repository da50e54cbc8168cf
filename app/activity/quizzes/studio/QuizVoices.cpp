#include "app/activity/quizzes/studio/QuizVoices.h"

#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizPage.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/activity/voices/VoiceHost.h"

namespace Quelt::Creator {

namespace {

// The studio has closed while the voice was on its way.
Task<> PutInLibrary(std::string quiz, std::string question, VoiceHost::Change change) {
  const QuizLibrary::Quiz kept = co_await QuizLibrary::Resolve(quiz);
  if (!kept) co_return;
  QuizDef changed = *kept;
  QuizItem* item = changed.Item(question);
  if (!item) co_return;
  change(*item);
  co_await QuizLibrary::Library().Save(std::move(changed));
}

}  // namespace

Own<VoiceHost> QuizVoices::HostFor(QuizStudio& studio) {
  const Ref<QuizStudio> open(studio);
  Own<VoiceHost> host = Make<VoiceHost>(
      VoiceHost::Setup{.find = [open](const std::string& question) -> const IVoiced* {
                         return open ? open->quiz().Item(question) : nullptr;
                       },
                       .change =
                           [open, id = studio.quiz().id](const std::string& question, const VoiceHost::Change& change) {
                             if (!open) return PutInLibrary(id, question, change).Forget();
                             if (!open->quiz().Item(question)) return;  // it was deleted meanwhile
                             open->document().Do([&](QuizDef& quiz) { change(*quiz.Item(question)); });
                           },
                       .stem =
                           [open] {
                             if (!open) return std::string("voice");
                             const std::string name = open->quiz().scenarioName.value_or("");
                             return name.empty() ? open->quiz().Name() : name;
                           }});
  host->Redraw.Listen(&studio, [open] {
    if (open) open->page().ShowVoice();
  });
  return host;
}

}  // namespace Quelt::Creator
