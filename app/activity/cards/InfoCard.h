#pragma once
#include "app/activity/cards/QueltInfo.h"
#include "app/interface/panels/CreatorModal.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

// The window in which the player reads the card of a thing.
class InfoCard final : public Object {
 public:
  static inline PerRun<Action<QueltInfo&>> Keep;  // puts it into the player's notebook, while they have one

  static void Show(QueltInfo& card);
  static bool IsOpen();
  static bool Shows(const QueltInfo& card);
  static void Close();
  static void Changed(const QueltInfo& card);  // what it says, or whether the player has its clue: shown at once

 private:
  static InfoCard& Window();
  void Draw();
  void AddPictures(Node& body, const std::vector<std::string>& pictures);
  void AddFooter();
  void Turn(int by);
  void Hide();
  Task<> ReadAloud(std::string link);
  void StopVoice();

  Own<CreatorModal> modal_;
  Ref<QueltInfo> card_;
  size_t at_ = 0;  // the picture shown
  Ref<SoundSource> voice_;
  int reading_ = 0;  // its number: what comes after the end of it isn't heard
};

}  // namespace Quelt::Creator
