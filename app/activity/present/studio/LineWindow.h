#pragma once
#include "app/activity/stage/PresentBlock.h"
#include "app/activity/voices/VoiceHost.h"

namespace Quelt::Creator {

// The window in which a creator writes a line of narration: who says it, its words, and the voices for it.
class LineWindow final : public Object {
 public:
  static void Open(const std::string& line);
  static bool IsOpen();

 private:
  static inline PerRun<Own<LineWindow>> window_;
  static VoiceHost& Voices();
  void Close();
  void Build();
  void Fill();
  void AddSpeaker(Node& page, const NarrationLine& line);
  void AddWords(Node& text, Node& voice, const NarrationLine& line);
  void AddSubtitles(Node& page, const NarrationLine& line);
  void AddFooter();
  static const NarrationLine* Find(const std::string& id);
  static void Change(const std::string& id, const std::function<void(NarrationLine&)>& change);
  void Delete();

  Own<CreatorModal> modal_;
  std::string id_, language_;
};

}  // namespace Quelt::Creator
