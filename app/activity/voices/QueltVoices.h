#pragma once
#include "app/activity/voices/IVoiced.h"
#include "app/activity/voices/QueltVoiceTrack.h"
#include "app/activity/voices/QueltWav.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "engine/sound/SoundClip.h"

namespace Quelt::Creator {

// Records voices, stores them, and brings those behind links.
//
//   if (QueltVoices::StartRecording()) ...                     // a level meter shows Level() meanwhile
//   std::vector<float> samples = QueltVoices::StopRecording();  // empty: nobody spoke
class QueltVoices {
 public:
  static constexpr int Frequency = 22050;  // samples a second
  static constexpr int MaxSeconds = 30;

  // ---- one at a time
  static bool CanRecord();
  static bool StartRecording();  // false: there is no microphone, or one is recording already
  static bool Recording();
  static float RecordedSeconds();
  static float Level();                       // 0 to 1
  static std::vector<float> StopRecording();  // without the silence around it
  static std::vector<float> Trim(std::span<const float> samples);

  // ---- files
  static Own<SoundClip> Clip(std::vector<float> samples, int rate);
  static Task<QueltWav::Sound> Decode(std::string file);
  // Among the hidden files of whoever is signed in. The track stays with it.
  static Task<QueltLibraryFiles::Stored> Store(std::string name, std::string bytes, std::string mime, float seconds,
                                               QueltVoiceTrack track);
  static void Keep(const std::string& link, Own<SoundClip> clip, std::string_view bytes);  // one that was just stored

  static std::string LinkOf(const IVoiced& said, const std::string& language);  // empty: nobody has recorded it
  static void Prepare(const IVoiced& said, const std::string& language);        // so that it begins at once

  // None where it can't be had; the next call tries again. Whoever wants the same one shares it.
  static Task<Own<SoundClip>> Load(std::string link);
  // The same for what is said now. Nobody waits long for a voice, and for each one only once: then the words have to
  // do.
  static Task<Own<SoundClip>> InTime(std::string link);
  // The length of the clip, or the one written beside it.
  static float Length(const SoundClip* clip, const IVoiced* said, const std::string& language, float otherwise);
};

}  // namespace Quelt::Creator
