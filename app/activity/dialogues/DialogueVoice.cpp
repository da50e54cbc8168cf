/*
 * Turns one line of a dialogue into sound, a speaking body and a bubble, and hands back an object
 * that can turn its pages or end it. Say first waits for the voice, then settles the length and
 * the pages, then starts the character or a source without a body, and shows the bubble last. The
 * times are fixed before anything starts, since speech, SpeakingUntil and bubble are all given
 * them. Voices without a body share one source, so a saying checks that its own clip is still on
 * it before it stops it.
 */
#include "app/activity/dialogues/DialogueVoice.h"

#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/dialogues/DialogueBubble.h"
#include "app/activity/lines/DialoguePages.h"
#include "app/activity/voices/QueltVoices.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

constexpr float AboveHead = 0.3f;  // metres

const std::string& In(const ByName<std::string>& voices, const std::string& language) {
  static const std::string none;
  const auto found = voices.find(language);
  return found == voices.end() ? none : found->second;
}

PerRun<Ref<SoundSource>> flatSource;

}  // namespace

float DialogueSaying::PageSeconds(int page) const {
  // With one page the list is empty, and the page lasts as long as the line. A page number out of
  // range gets the whole length too.
  return page >= 0 && page < static_cast<int>(pageSeconds.size()) ? pageSeconds[static_cast<size_t>(page)] : length;
}

void DialogueSaying::Page(int page) {
  if (bubble) bubble->ShowPage(page);
}

// One can talk to the speaker again at once, unless they say something else by now.
void DialogueSaying::Quiet() {
  // An equal value means that no later line has set its own end. The minimum keeps a line that is
  // already over from being stretched to now.
  if (speaker && speaker->SpeakingUntil == speaksUntil) speaker->SpeakingUntil = std::min(speaksUntil, Clock::Time());
  if (body) QueltSpeech::Hush(*body);
  // The source is shared: without comparing the clips, a late call would cut off the voice that
  // took its place.
  if (flat && clip && flat->clip == clip) flat->Stop();
}

void DialogueSaying::Stop() {
  Quiet();
  if (bubble) bubble->node().SetActive(false);
}

float DialogueVoice::Reading(std::string_view text) {
  // Fifteen letters a second and one second more: 60 letters take 5 s. An empty text gets 1.5 s,
  // and from 195 letters on it stays at 14.
  return std::clamp(static_cast<float>(Text::Length(text)) / 15 + 1, 1.5f, 14.0f);
}

float DialogueVoice::ReadingOf(std::string_view text, int pageLetters) {
  float seconds = 0;
  // The limits hold for each page by itself: two pages of 120 letters take 9 + 9 = 18 s, while 240
  // letters in one piece would stop at 14.
  for (const std::string& page : DialoguePages::Split(text, pageLetters)) seconds += Reading(page);
  return std::max(seconds, Reading(""));
}

SoundSource& DialogueVoice::Flat() {
  if (!*flatSource) flatSource = Scenes::Kept().Add("QueltDialogueVoice").Add<SoundSource>();
  return **flatSource;
}

Task<Own<DialogueSaying>> DialogueVoice::Say(Speech speech) {
  const Own<DialogueSaying> saying = Make<DialogueSaying>();
  const std::string words = speech.line.text.Get(speech.language);
  const std::string& link = In(speech.line.sound, speech.language);
  if (!link.empty()) {
    try {
      saying->clip = co_await QueltVoices::InTime(link);
    } catch (const Cancelled&) {
      // Passed on, so that a cancelled line ends here. A voice that can't be read costs only the
      // sound: the line goes on, timed by its words.
      throw;
    } catch (const std::exception& problem) {
      Log::Warning(std::string("[Dialogues] a voice could not be read: ") + problem.what());
    }
  }
  const bool voiced = bool(saying->clip);
  if (!voiced) speech.line.sound.clear();  // one that comes now would be cut short
  saying->length =
      voiced ? QueltVoices::Length(saying->clip.Get(), &speech.line, speech.language, Reading(words)) : Reading(words);

  Node* body = speech.character ? speech.character->Body() : nullptr;
  std::vector<std::string> pages;
  if (speech.bubble && body && !words.empty()) {
    pages = DialoguePages::Split(words, speech.pageLetters);
    // A single page leaves pageSeconds empty, which Pages and PageSeconds take to mean one page of
    // the full length.
    if (pages.size() > 1) {
      size_t letters = 0;
      float reading = 0;
      for (const std::string& page : pages) letters += Text::Length(page);
      for (const std::string& page : pages) {
        // A voice of 12 s over pages of 90 and 30 letters gives them 9 and 3 s. Without a voice
        // they get their reading times, 7 and 3 s, and the line's length becomes the sum, 10 s.
        // The maximum avoids dividing by zero where no page has letters.
        const float share = static_cast<float>(Text::Length(page)) / static_cast<float>(std::max<size_t>(letters, 1));
        saying->pageSeconds.push_back(voiced ? saying->length * share : Reading(page));
        reading += saying->pageSeconds.back();
      }
      if (!voiced) saying->length = reading;
    }
  }

  const QueltCharacter::Definition def = body ? speech.character->Def() : nullptr;
  if (body) {
    saying->body = body;
    const Ref<Node> speaker(body);
    co_await QueltSpeech::Say(speaker, {.text = speech.line.text,
                                        .voice = speech.line,
                                        .gesture = speech.line.gesture,
                                        .language = speech.language,
                                        .mouth = !def || def->body.mouth,
                                        .seconds = saying->length,
                                        .from = speech.from,
                                        .above = std::nullopt});
    // Body or character may be gone after the wait. Then there is nobody to mark as speaking and
    // nothing to hang a bubble on.
    if (!speaker || !speech.character) co_return saying;
    saying->speaker = speech.character;
    // A line of 8 s that is joined at 3 s ends 5 s from now. The saying keeps the same value as
    // the character, which is what Quiet compares.
    saying->speaksUntil = Clock::Time() + std::max(saying->length - speech.from, 0.0f);
    speech.character->SpeakingUntil = saying->speaksUntil;
  } else if (voiced) {
    SoundSource& flat = Flat();
    saying->flat = flat;
    // Ends whatever voice without a body was still playing, before the clip is exchanged.
    flat.Stop();
    flat.clip = saying->clip;
    flat.Play();
    if (speech.from > 0) flat.SetTime(speech.from);
  }
  // Pages are only made where there is a body, so a voice from nowhere gets no bubble.
  if (!pages.empty())
    saying->bubble =
        DialogueBubble::Show(*speech.character->Body(), {.who = speech.who,
                                                         .colour = speech.colour,
                                                         .pages = std::move(pages),
                                                         .pageSeconds = saying->pageSeconds,
                                                         .height = (def ? def->body.heightM : 1.78f) + AboveHead,
                                                         .seconds = saying->length - speech.from,
                                                         .voiced = voiced,
                                                         .turnsItself = speech.turnsPages});
  co_return saying;
}

}  // namespace Quelt::Creator
