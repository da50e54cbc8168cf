/*
 * Queues the links of recorded voices and plays them one at a time. ReadAloud, Speak and SpeakWord
 * only fill the queue; Turn, called in each frame, takes the next link once nothing is loading or
 * playing, and Play loads and starts it. Queue, sound source and round number are one state that
 * all of them share.
 */
#include "app/activity/quizzes/QuizReader.h"

#include <deque>

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/voices/QueltVoices.h"
#include "engine/scene/Scene.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

namespace {

struct Spoken {
  std::deque<std::string> links;
  Ref<SoundSource> voice;
  bool loading = false;
  int round = 0;  // what is loaded for an earlier one stays silent
};
PerRun<Spoken> reading;

Task<> Play(std::string link) {
  // The round is noted before the wait. If Stop raises it from 4 to 5 meanwhile, the clip that was
  // loaded for 4 is dropped.
  const int round = reading->round;
  reading->loading = true;
  Own<SoundClip> clip;
  try {
    clip = co_await QueltVoices::InTime(std::move(link));
  } catch (const std::exception&) {
    // The next one may be there.
  }
  // Cleared before the checks below, also after a failure: as long as it is set, Turn starts
  // nothing.
  reading->loading = false;
  if (!clip || round != reading->round) co_return;
  if (!reading->voice) reading->voice = Scenes::Kept().Add("QueltQuizVoice").Add<SoundSource>();
  reading->voice->clip = clip;
  reading->voice->Play();
}

void Say(const std::string& link) {
  if (!link.empty()) reading->links.push_back(link);
}

}  // namespace

std::string QuizReader::VoiceOf(const QuizAttempt& attempt, const IVoiced& said) {
  for (const std::string& language : {attempt.language, attempt.def->mainLanguage}) {
    if (std::string voice = QueltVoices::LinkOf(said, language); !voice.empty()) return voice;
  }
  return {};
}

void QuizReader::ReadAloud(const QuizAttempt& attempt, const QuizItem& item) {
  Stop();
  Say(VoiceOf(attempt, item));
  for (const auto& [key, list] : item.data.items()) {
    if (!list.is_array()) continue;
    for (const QuizWord& word : QuestionTypes::Words(item.data, key)) Say(VoiceOf(attempt, word));
  }
}

void QuizReader::Speak(const QuizAttempt& attempt, const QuizItem& item) {
  // Unlike Stop, this leaves the round alone, so a voice that plays or loads now is still heard to
  // its end.
  reading->links.clear();
  Say(VoiceOf(attempt, item));
}

void QuizReader::SpeakWord(const QuizAttempt& attempt, const IVoiced& word) {
  Stop();
  Say(VoiceOf(attempt, word));
}

void QuizReader::Turn(const QuizAttempt* attempt) {
  if (reading->loading || reading->links.empty() || (reading->voice && reading->voice->playing())) return;
  // This returns before a link is taken, so with sounds off the queue keeps its links.
  if (!attempt || (attempt->run && !attempt->run->sounds)) return;
  const std::string link = reading->links.front();
  reading->links.pop_front();
  Play(link).Forget();
}

void QuizReader::Stop() {
  reading->links.clear();
  ++reading->round;
  if (reading->voice) reading->voice->Stop();
}

}  // namespace Quelt::Creator
