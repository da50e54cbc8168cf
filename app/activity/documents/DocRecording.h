#pragma once
#include "app/activity/documents/DocDef.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/sound/SoundSource.h"

class Slider;

namespace Quelt::Creator {

// The recording that belongs to a sheet: plays while one reads, and goes on where one has stopped it.
class DocRecording final : public Component {
 public:
  static DocRecording& Build(Node& row, SoundSource& speaker);
  void Set(const std::string& link);  // empty: there is none
  void Pause();

  void OnFrame() override;

 private:
  Task<> Play();
  void Seek(float share);
  void Draw();

  Ref<SoundSource> speaker_;
  Ref<QueltButton> play_, pause_;
  Ref<Slider> seek_;
  Ref<::Label> time_;
  std::string link_;
  bool wanted_ = false;  // it plays, or will once it has come
  double nextDraw_ = 0;
};

}  // namespace Quelt::Creator
