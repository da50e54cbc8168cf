#pragma once
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/panels/CreatorModal.h"

class SDK_Poesie_AudioPlayerManager;

// A poem's stone in the garden: read it, and hear it again.
class PoemWindow final : public Component {
 public:
  int poem = 1;
  Ref<SDK_Poesie_AudioPlayerManager> players;
  void Open();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Build();
  void Close();
  void Show();
  Own<Quelt::Creator::CreatorModal> window_;
  Ref<Quelt::UI::QueltButton> play_, pause_, stop_, quit_;
  Ref<Label> left_;
  Ref<Quelt::UI::ProgressBar> heard_;
};
