/*
 * Has the espeak-ng program speak a fixed set of phrases in English and French, and writes an
 * index of the results. SaveVoices looks up each text, lets Speak make a WAV file of it, then
 * reads that file back to measure its length and work out the lip movement. Phrases are made one
 * after another, each waiting for its program to end.
 */
#include <spawn.h>
#include <sys/wait.h>

#include "base/data/Assets.h"
#include "base/data/Base64.h"
#include "base/data/Files.h"
#include "engine/sound/SoundData.h"
#include "engine/sound/SpokenFrames.h"
#include "samples/Samples.h"

namespace {

// Pitch and pace are kept as text because they are passed on as arguments.
struct Speaker {
  const char *words, *voice, *pitch, *pace;  // of the espeak-ng program
  std::vector<const char*> phrases;
};

bool Speak(const Speaker& speaker, const std::string& language, const std::string& text, const std::string& file) {
  // The voice's ending goes right after the language, as in "en+f3".
  const std::string voice = language + speaker.voice;
  // No shell is involved, so the text needs no quoting, and "--" keeps a text that begins with a
  // dash from being read as an option. The list must end with a null pointer.
  const char* arguments[]{"espeak-ng",  "-v", voice.c_str(), "-p", speaker.pitch, "-s",
                          speaker.pace, "-w", file.c_str(),  "--", text.c_str(),  nullptr};
  pid_t process;
  if (posix_spawnp(&process, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) != 0) return false;
  int status = 0;
  // Waiting also clears away the ended process. Status 0 means that it ended by itself and
  // reported success.
  return waitpid(process, &status, 0) == process && status == 0 && Files::Exists(file);
}

}  // namespace

bool Samples::SaveVoices(const std::string& folder) {
  const Speaker speakers[]{{"lessons/eight-planets.words.json", "+f3", "52", "150", {"p.ada.ring", "p.ada.stuck"}},
                           {"lessons/eight-planets.words.json", "+m3", "38", "140", {"p.hugo.lost", "p.hugo.after"}},
                           {"lessons/people.words.json", "+f2", "58", "150", {"noor.hello", "noor.ask"}},
                           {"lessons/people.words.json", "+m1", "45", "145", {"emil.nice"}},
                           {"lessons/people.words.json", "+f4", "36", "130", {"rosa.sit"}},
                           {"lessons/people.words.json", "+m4", "50", "150", {"lou.evening"}},
                           {"lessons/people.words.json", "+f1", "48", "140", {"aid.call.all"}}};
  Json voices = Json::object();
  for (const Speaker& speaker : speakers) {
    const Json words = ReadJson(Assets::Read(speaker.words).value_or("")).OrDefault();
    for (const char* phrase : speaker.phrases) {
      for (const char* language : {"en", "fr"}) {
        // The folder must end with its separator, as the name is joined straight on.
        const std::string name = "voice-" + std::string(phrase) + "-" + language + ".wav", file = folder + name;
        // A phrase that can't be spoken is left out of the index and the others go on, whereas a
        // file that can't be decoded ends everything before the index is written.
        if (!Speak(speaker, language, TextOf(PartOf(words, phrase), language), file)) continue;
        const std::string bytes = Files::Read(file).value_or("");
        SoundData sound;
        if (!SoundData::Decode({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, sound).empty())
          return false;
        voices[name] = {{"seconds", sound.Seconds()},
                        {"lipsync", Base64::Encode(SpokenFrames(sound.samples, sound.rate))}};
      }
    }
  }
  return Files::Write(folder + "voices.json", WriteJson(voices));
}
