/*
 * Writes the texts and the slider position of the download card. The setters skip a label or
 * slider that isn't set, so a card may have just some of these parts. The cancel button is looked
 * for below a dialog when it is first asked for, and then kept.
 */
#include "app/home/lists/spaces/QueltSpaceDownloader.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"

using namespace Quelt::UI;

void QueltSpaceDownloader::SetConfrimDownloadMessage(const std::vector<std::string>& spaces, int64_t bytes) {
  if (!confrimDownloadMessage) return;
  std::string name = spaces.empty() ? "" : spaces.front(), size = QueltNumbers::Bytes(static_cast<double>(bytes));
  confrimDownloadMessage->SetText(QueltLoc::Get(ConfirmKey, {name, size}));
}

// `percent` runs from 0 to 100, the slider from 0 to 1: at 25 percent of 2000 bytes it stands at
// 0.25, and the text gets 25, 500 bytes and 2000 bytes.
void QueltSpaceDownloader::SetPercentage(int64_t bytes, float percent) {
  auto whole = static_cast<double>(bytes);
  if (downloadSlider) downloadSlider->SetValue(percent / 100);
  if (!downloadingMessage) return;
  downloadingMessage->SetText(QueltLoc::Get(
      ProgressKey,
      {static_cast<int>(percent), QueltNumbers::Bytes(whole * percent / 100), QueltNumbers::Bytes(whole)}));
}

void QueltSpaceDownloader::OnDownloadComplete() {
  if (downloadSlider) downloadSlider->SetValue(1);
  if (downloadingMessage) downloadingMessage->SetText(QueltLoc::Get("loading.complete"));
}

Button* QueltSpaceDownloader::CancelButton(Node* dialog) {
  if (cancelDownloadBtn || !dialog) return cancelDownloadBtn.Get();
  Node* named = dialog->Child("Card/Buttons/Cancel");
  if (named) cancelDownloadBtn = Ref<Button>(named->Get<Button>());
  // The first button of that name is kept; without one, the next call searches again.
  for (Button* button : dialog->AllBelow<Button>()) {
    if (!cancelDownloadBtn && button->node().name == "Cancel") cancelDownloadBtn = Ref<Button>(button);
  }
  return cancelDownloadBtn.Get();
}
