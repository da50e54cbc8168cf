#pragma once
#include <map>
#include <string>
#include <vector>

#include "base/Only.h"
#include "engine/bundles/Contents.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Tutorial {

// Speaks the lines of the tours. A line without a recording is silent for as long as it takes to read it, so that tours
// go at the same pace. Music is lower meanwhile.
//
//   float seconds = QueltTutorialVoice::Say("tut_pc_02_walk");
class QueltTutorialVoice final : public Component {
 public:
  static constexpr std::string_view Label = "TutorialVoice", Folder = "Tutorial/Voice/";
  static constexpr size_t Keep = 4;   // recordings
  static constexpr double Idle = 60;  // seconds without a line, after which none is kept
  static QueltTutorialVoice& Instance();

  static float Say(const std::string& id);  // answers how long it takes; what was being said ends
  static void Prefetch(const std::string& id);
  static void Hush();
  static bool Speaking() { return Remaining() > 0; }
  static float Remaining();
  static bool Published() { return !Contents::Labelled(Label).empty(); }
  static bool HasRecording(const std::string& id) { return Contents::Has(Address(id)); }

  static std::string Address(const std::string& id);  // of its recording, in the language of the interface
  static float Estimate(std::string_view words);      // seconds

  void OnFrame() override;

 private:
  SoundClip* Ready(const std::string& key) const;
  bool Load(const std::string& key);
  Task<> Await(std::string key, Own<Content> content);
  float Play(const std::string& key, SoundClip& clip);
  void Touch(const std::string& key);
  void LetGo();
  void Forget(const std::string& key);
  void Duck(bool down);
  void Stop();

  static inline Only<QueltTutorialVoice> instance;
  Ref<SoundSource> source_;
  std::map<std::string, Own<Content>> loaded_;
  std::vector<std::string> recent_;  // the one used last is at the end
  std::string waitingFor_, playing_;
  double until_ = 0, lastSaid_ = 0;
  bool ducked_ = false;
};

}  // namespace Quelt::Tutorial
