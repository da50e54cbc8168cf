/*
 * Connects the voice recorder to the voices inside a quiz. A voice is named by its place, which
 * Place puts together and ReadPlace takes apart, and HostFor gives the host functions that find,
 * change and name what lies there. While the studio is open, changes go through its document; once
 * it is gone, they go to the quiz kept in the library. The studio that last asked for a host is
 * remembered, so that StudioOf can tell whether an editing context belongs to it.
 */
#include "app/activity/quizzes/studio/QuizVoices.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizPage.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/activity/voices/VoiceHost.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

PerRun<Ref<QuizStudio>> openStudio;

struct VoicePlace {
  std::string question, key, word;  // no key: the question itself
};
VoicePlace ReadPlace(const std::string& place) {
  std::vector<std::string> parts = Text::Split(place, "/");
  // A question's own place has one part, so "q3" becomes {"q3", "", ""}. Without the resize the
  // two other parts would be read past the end.
  parts.resize(3);
  return {parts[0], parts[1], parts[2]};
}

// The answers in a question's data are copies of what is stored there.
std::optional<QuizWord> WordAt(const QuizDef& quiz, const VoicePlace& place) {
  const QuizItem* item = quiz.Item(place.question);
  // A question that is gone gives an empty list, so the loop finds nothing and the caller gets no
  // word.
  for (const QuizWord& word : item ? QuestionTypes::Words(item->data, place.key) : QuizWords()) {
    if (word.Id() == place.word) return std::optional<QuizWord>(std::in_place, word);
  }
  return {};
}

bool HasPlace(const QuizDef& quiz, const VoicePlace& place) {
  return place.key.empty() ? quiz.Item(place.question) != nullptr : WordAt(quiz, place).has_value();
}

void ChangeIn(QuizDef& quiz, const VoicePlace& place, const VoiceHost::Change& change) {
  QuizItem* item = quiz.Item(place.question);
  if (!item) return;
  if (place.key.empty()) return change(*item);
  QuizWords words = QuestionTypes::Words(item->data, place.key);
  const auto word = std::ranges::find_if(words, [&](const QuizWord& one) { return one.Id() == place.word; });
  if (word == words.end()) return;
  change(*word);
  // The change was made to a word in a local list, so the whole list has to be written back or it
  // would be lost.
  QuestionTypes::SetWords(item->data, place.key, words);
}

// The studio has closed while the voice was on its way. The quiz may be open in another one by now.
Task<> PutInLibrary(std::string quiz, const std::string& place, VoiceHost::Change change) {
  // The task can go on after this call, so the place is parsed into the function and the change
  // moved into it, and neither depends on the caller's variables.
  return QuizStudio::Draft::ChangeKept(
      QuizLibrary::Library(), std::move(quiz),
      [place = ReadPlace(place), change = std::move(change)](QuizDef& kept) { ChangeIn(kept, place, change); });
}

}  // namespace

QuizStudio* QuizVoices::StudioOf(const QuizEditContext& context) {
  // Both must hold the very same quiz object. An equal copy, as another window might have, does
  // not count.
  return *openStudio && (*openStudio)->document().shared() == context.def ? openStudio->Get() : nullptr;
}

std::string QuizVoices::Place(const std::string& question, const std::string& key, const QuizWord& word) {
  return question + "/" + key + "/" + word.Id();
}

std::string QuizVoices::TextOf(const QuizStudio& studio, const std::string& place, const std::string& language) {
  const std::optional<QuizWord> word = WordAt(studio.quiz(), ReadPlace(place));
  return word ? QuestionTypes::Say(word->text, language) : std::string();
}

Own<VoiceHost> QuizVoices::HostFor(QuizStudio& studio) {
  const Ref<QuizStudio> open(studio);
  *openStudio = open;
  Own<VoiceHost> host = Make<VoiceHost>(VoiceHost::Setup{
      .find = [open, word = std::make_shared<std::optional<QuizWord>>()](const std::string& name) -> const IVoiced* {
        const auto place = ReadPlace(name);
        if (!open || place.key.empty()) return open ? open->quiz().Item(place.question) : nullptr;
        word->reset();
        if (const auto found = WordAt(open->quiz(), place)) word->emplace(*found);
        return *word ? &**word : nullptr;
      },
      .change =
          [open, last = studio.document().shared()](const std::string& name, const VoiceHost::Change& change) {
            if (!open) return PutInLibrary(last->id, name, change).Forget();
            // Asking first keeps an edit that would change nothing out of the document.
            if (!HasPlace(open->quiz(), ReadPlace(name))) return;  // it was deleted meanwhile
            open->document().Do([&](QuizDef& quiz) { ChangeIn(quiz, ReadPlace(name), change); });
            if (!ReadPlace(name).key.empty()) open->page().BuildSoon();  // the answer's button shows that it has one
          },
      .stem =
          [open] {
            // Without a studio there is no quiz to take a name from, so a plain word has to do.
            if (!open) return std::string("voice");
            const std::string name = open->quiz().scenarioName.value_or("");
            return name.empty() ? open->quiz().Name() : name;
          }});
  host->Redraw.Listen(&studio, [open] {
    if (open) open->page().ShowVoices();
  });
  return host;
}

}  // namespace Quelt::Creator
