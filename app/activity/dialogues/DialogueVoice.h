#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/lines/DialogueDef.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

class DialogueBubble;

// A line that somebody says at the moment. It goes on by itself; who began it turns its pages, and ends it.
class DialogueSaying final : public Object {
 public:
  float length = 0;  // seconds, of all of it
  int Pages() const { return std::max(static_cast<int>(pageSeconds.size()), 1); }
  float PageSeconds(int page) const;
  void Page(int page);
  void Quiet();  // the words stay in sight
  void Stop();

 private:
  friend class DialogueVoice;
  std::vector<float> pageSeconds;  // empty: it has one page
  Ref<Node> body;
  Ref<QueltCharacter> speaker;
  double speaksUntil = 0;
  Ref<SoundSource> flat;
  Own<SoundClip> clip;
  Ref<DialogueBubble> bubble;
};

// Lets characters, and voices without a body, say the lines of dialogues.
//
//   Own<DialogueSaying> saying = co_await DialogueVoice::Say({.character = ada, .line = line, .language = "en"});
//   co_await Seconds(saying->length);
class DialogueVoice {
 public:
  static float Reading(std::string_view text);  // seconds that one needs for it
  // The same in a bubble: a moment more for each of its pages.
  static float ReadingOf(std::string_view text, int pageLetters);
  struct Speech {
    Ref<QueltCharacter> character;  // none: a voice from nowhere
    DialogueLine line;
    std::string language;
    bool bubble = false;
    std::string who;  // the name in the bubble
    Color colour;
    int pageLetters = 120;
    bool turnsPages = false;  // the bubble does
    float from = 0;           // seconds of it that are over
  };
  // Done once the voice is here and speaks. What is said next takes its place.
  static Task<Own<DialogueSaying>> Say(Speech speech);

 private:
  static SoundSource& Flat();
};

}  // namespace Quelt::Creator
