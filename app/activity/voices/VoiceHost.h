#pragma once
#include <functional>
#include <set>

#include "app/activity/voices/IVoiced.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Task.h"
#include "engine/sound/SoundClip.h"

namespace Quelt::Creator {

// Lets an editor record, upload, play and remove the voices of what is said in its document. The editor names each
// thing by a text of its own ("n3", "n3#1"), since things move while a voice is on its way.
//
//   voices_ = Make<VoiceHost>(VoiceHost::Setup{
//       .find = [this](const std::string& place) { return Said(place); },
//       .change = [this](const std::string& place, const VoiceHost::Change& change) { change(*Said(place)); Keep(); },
//       .stem = [this] { return document_.Name(); }});
//   voices_->Controls(page, "n3", "en");
class VoiceHost final : public Object {
 public:
  using Change = std::function<void(IVoiced&)>;
  struct Setup {
    std::function<const IVoiced*(const std::string& place)> find;  // none if it is gone
    // Also called when the editor has closed meanwhile: the voice belongs to its document all the same.
    std::function<void(const std::string& place, const Change& change)> change;
    std::function<std::string()> stem = [] { return std::string("voice"); };  // of the files' names
    // For editors whose places shift: a text that finds the thing again, and where it is by now (empty: it is gone).
    std::function<std::string(const std::string& place)> hold = [](const std::string& place) { return place; };
    std::function<std::string(const std::string& held)> now = [](const std::string& held) { return held; };
  };
  static constexpr float Longest = 29.75f;  // seconds
  static constexpr uint64_t LargestFile = 10 << 20;

  explicit VoiceHost(Setup setup) : setup_(std::move(setup)) {}
  ~VoiceHost() override;
  Event<> Redraw;  // something began, ended or failed

  // ---- how it stands
  const IVoiced* Said(const std::string& place) const { return setup_.find(place); }
  bool Busy() const { return !recording_.place.empty() || !sending_.place.empty(); }
  bool IsRecording() const { return !recording_.place.empty(); }
  bool IsRecording(const std::string& place, const std::string& language) const {
    return Is(recording_, place, language);
  }
  bool IsSending(const std::string& place, const std::string& language) const { return Is(sending_, place, language); }
  static bool Has(const IVoiced* said, const std::string& language);
  static std::string Clock(float seconds);  // "1:05"

  // ---- for the editor to show
  void Pills(Node& parent, const std::string& place, const std::vector<std::string>& languages) const;
  // A row that follows how the voice stands. `play` takes the place of the voice alone, and needs none.
  Box& Controls(Node& parent, const std::string& place, const std::string& language, const Action<>& play = {});
  static void NoMicrophoneHint(Node& parent);
  void ShowClock(Label& label);  // how long it records

  // ---- doing it
  void ToggleRecording(const std::string& place, const std::string& language);
  void StopRecording();  // and keeps it
  void Cancel();         // and drops it: what it is for goes as well
  void PickFile(const std::string& place, const std::string& language);
  void Remove(const std::string& place, const std::string& language);
  Task<> Listen(std::string link);  // or stop

  // Recordings that couldn't be uploaded wait for another try, also when their editor has closed.
  static void Boot();
  static Task<bool> SendAgain();  // whether none is left

 private:
  struct Voice {
    std::string place, language;  // the place as it is held
    bool operator==(const Voice&) const = default;
  };
  struct File {
    std::string name, bytes, mime;
    std::vector<float> samples;
    int rate = 0;
  };
  struct Unsent {
    Own<VoiceHost> host;
    Voice voice;
    File file;
  };
  static inline PerRun<std::vector<Unsent>> unsent_;
  static inline PerRun<std::set<const File*>> underWay_;
  static Task<bool> SaveAll();
  bool Is(const Voice& voice, const std::string& place, const std::string& language) const {
    return !voice.place.empty() && voice.language == language && setup_.now(voice.place) == place;
  }
  Task<> Watch();
  Task<> ReadFile(Voice voice, std::string path);
  Task<> Send(Voice voice, File file);
  void Refuse(std::string_view key, const QueltLoc::Arguments& arguments = {});

  Setup setup_;
  Voice recording_, sending_;
  Ref<Label> clock_;
};

}  // namespace Quelt::Creator
