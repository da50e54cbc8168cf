/*
 * Begins a spoken line on a body: it picks a language, waits for the voice, works out how long the
 * line takes, and then starts the sound, the gesture, the lips or hands, and the bubble. `Say`
 * fetches the component and `Begin` does the work. Both a new line and `Hush` go through `Quiet`,
 * which raises `said_`, so a line that was still waiting for its voice knows that it is out of
 * date. `OnFrame` ends the talking of the hands when its time is up.
 */
#include "app/activity/characters/QueltSpeech.h"

#include "app/activity/characters/QueltMouth.h"
#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/lines/DialoguePages.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "base/Text.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"
#include "engine/sound/StageVoice.h"

namespace Quelt::Creator {

namespace {

constexpr float Lingers = 0.6f;  // seconds that words stay after the voice

// A voice's time is shared out by letters: with 8 seconds, pages of 30 and 10 letters get 6 and 2.
// Without a voice each page takes its own reading time. The 1 keeps pages without letters from a
// division by zero.
std::vector<QueltSpeechBubble::Page> PagesOf(const std::string& words, std::optional<float> voice) {
  std::vector<QueltSpeechBubble::Page> pages;
  size_t letters = 0;
  for (std::string& text : DialoguePages::Split(words)) {
    letters += Text::Length(text);
    pages.push_back({std::move(text)});
  }
  for (QueltSpeechBubble::Page& page : pages) {
    const auto share = static_cast<float>(Text::Length(page.text)) / static_cast<float>(std::max<size_t>(letters, 1));
    page.seconds = voice ? *voice * share : QueltSpeech::Reading(page.text);
  }
  return pages;
}

}  // namespace

// One second, and another for every 14 letters: 28 letters take 3 seconds. Up to 7 letters give
// 1.5, from 98 on it stays at 8.
float QueltSpeech::Reading(std::string_view words) {
  return std::clamp(static_cast<float>(Text::Length(words)) / 14 + 1, 1.5f, 8.0f);
}

std::string QueltSpeech::LanguageFor(const LocText& text, const IVoiced& voice) {
  const std::string mine = UI::QueltLoc::Language();
  const auto spoken = [](const auto& entry) { return !entry.second.empty(); };
  // A voice or a text alone is enough to stay with the person's language. Otherwise the first
  // language with something in it is taken, from the sounds before the texts.
  if (!QueltVoices::LinkOf(voice, mine).empty() || !text.In(mine).empty()) return mine;
  for (const auto* all : {&voice.sound, &text.ByLanguage}) {
    if (const auto found = std::ranges::find_if(*all, spoken); found != all->end()) return found->first;
  }
  return mine;
}

float QueltSpeech::Length(const LocText& text, const IVoiced& voice) {
  const std::string language = LanguageFor(text, voice);
  float reading = 0;
  for (const QueltSpeechBubble::Page& page : PagesOf(text.In(language), std::nullopt)) reading += page.seconds;
  return QueltVoices::Length(nullptr, &voice, language, std::max(reading, Reading("")));
}

Task<float> QueltSpeech::Say(Ref<Node> body, Line line) {
  if (!body) co_return 0;
  co_return co_await body->Need<QueltSpeech>().Begin(std::move(line));
}

void QueltSpeech::Hush(const Node& body) {
  if (auto* speech = body.Get<QueltSpeech>()) speech->Quiet();
}

void QueltSpeech::Quiet() {
  // Counted first of all: a `Begin` that still waits compares this number and gives up.
  ++said_;
  talksUntil_ = 0;
  if (auto* motion = node().Get<CharacterMotion>()) motion->talking = false;
  if (auto* mouth = node().Get<QueltMouth>()) mouth->Hush();
  if (SoundSource* source = node().Below<SoundSource>()) source->Stop();
  QueltSpeechBubble::Hide(node());
}

Task<float> QueltSpeech::Begin(Line line) {
  const Ref<QueltSpeech> self(this);
  Quiet();
  // Read after `Quiet`, which has just raised it. While the voice is fetched the body may go or
  // another line may begin, hence `self` and the number are checked afterwards.
  const int number = said_;
  const std::string language = line.language.empty() ? LanguageFor(line.text, line.voice) : line.language;
  Own<SoundClip> clip;
  if (const std::string voice = QueltVoices::LinkOf(line.voice, language); !voice.empty())
    clip = co_await QueltVoices::InTime(voice);
  if (!self || number != said_) co_return 0;

  const std::string words = line.text.Get(language);
  const std::optional<float> voice =
      clip ? std::optional(QueltVoices::Length(clip.Get(), &line.voice, language, Reading(words))) : std::nullopt;
  std::vector<QueltSpeechBubble::Page> pages = PagesOf(words, voice);
  float seconds = voice.value_or(0);
  for (const QueltSpeechBubble::Page& page : pages) seconds += voice ? 0 : page.seconds;
  // Without a voice, the seconds asked for go before the reading time, and a line with neither
  // words nor seconds takes 1.5. What has passed elsewhere is then taken off: 6 seconds begun at 2
  // leave 4.
  if (!voice && (line.seconds || pages.empty())) seconds = line.seconds.value_or(Reading(""));
  seconds = std::max(seconds - line.from, 0.0f);

  Node* head = QueltHumanoid::Head(node().Below<Animator>());
  SoundSource* source = nullptr;
  if (clip) {
    source = &(head ? *head : node()).Need<SoundSource>();
    source->node().Need<StageVoice>();
    source->clip = clip;
    source->spatial = line.spatial ? 1 : 0;
    source->minDistance = 1.5f;
    source->maxDistance = 18;
    source->rollOff = SoundSource::RollOff::Linear;
    source->Play();
    if (line.from > 0) source->SetTime(line.from);
  }
  auto* motion = node().Get<CharacterMotion>();
  if (motion && !line.gesture.empty())
    motion->Play(line.gesture, {.upperBody = true, .start = CharacterMotion::Now() - line.from});
  const auto lips = line.voice.lipsync.find(language);
  QueltVoiceTrack track = lips == line.voice.lipsync.end() ? QueltVoiceTrack() : QueltVoiceTrack::Read(lips->second);
  QueltMouth& mouth = QueltMouth::Of(node());
  // The hands talk wherever the lips can't: no track for this language, a mouth that doesn't move,
  // or a line that wants none.
  if (line.mouth && mouth.CanMove() && track.Count() > 0) {
    mouth.Speak(std::move(track), source, line.from);
  } else if (motion) {
    motion->talking = true;
    talksUntil_ = Clock::Time() + seconds;
    Wake();
  }
  // The bubble outlasts the answered seconds by `Lingers`, so whoever waits for the line goes on
  // before the words vanish.
  if (line.above && !words.empty()) QueltSpeechBubble::Show(node(), std::move(pages), seconds + Lingers, *line.above);
  co_return seconds;
}

void QueltSpeech::OnFrame() {
  if (Clock::Time() < talksUntil_) return;
  if (auto* motion = node().Get<CharacterMotion>()) motion->talking = false;
  Rest();
}

}  // namespace Quelt::Creator
