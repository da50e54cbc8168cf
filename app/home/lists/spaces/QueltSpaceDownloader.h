#pragma once
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Label.h"

// The card that asks before a space's content is downloaded, and then says how far that is.
class QueltSpaceDownloader final : public Component {
 public:
  static constexpr std::string_view ProgressKey = "loading.progressSize", ConfirmKey = "worlds.download.needs";
  Ref<Slider> downloadSlider;
  Ref<Label> confrimDownloadMessage, downloadingMessage;
  Ref<Button> startDownloadBtn, declineDownloadBtn, cancelDownloadBtn;

  void SetConfrimDownloadMessage(const std::vector<std::string>& spaces, int64_t bytes);
  void SetPercentage(int64_t bytes, float percent);
  void OnDownloadComplete();
  Button* CancelButton(Node* dialog);
};
