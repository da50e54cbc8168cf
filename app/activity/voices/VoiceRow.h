#pragma once
#include "app/activity/voices/VoiceHost.h"

namespace Quelt::Creator {

// The voice of something said, in one language: one hears it, sees its shape, and speaks it anew. It follows its host,
// which makes it: see VoiceHost::Controls.
class VoiceRow final : public Component {
 public:
  struct Setup {
    Ref<VoiceHost> voices;
    std::string place, language;
    Action<> play;  // in place of the voice alone, and also where there is none
  };
  static VoiceRow& Make(Node& parent, Setup setup);
  void OnCreate() override;

 private:
  using Deed = void (VoiceHost::*)(const std::string& place, const std::string& language);
  void Fill();
  void ShowRecording();
  void ShowVoice(const IVoiced& said);
  void OfferVoice();
  QueltButton& AddButton(const char* words, const char* icon, const char* tip, Deed deed);
  void AddTool(const char* name, const char* icon, const char* tip, Deed deed);
  Action<> Press(Deed deed) const;

  Setup setup_;
};

}  // namespace Quelt::Creator
