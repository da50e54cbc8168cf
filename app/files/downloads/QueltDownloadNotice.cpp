#include "app/files/downloads/QueltDownloadNotice.h"

#include "app/interface/notices/QueltToasts.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

void QueltDownloadNotice::Failed(std::string_view reason) {
  constexpr double Quiet = 6;  // seconds in which the same is not said twice
  struct Last {
    std::string reason;
    double at = -1e9;
  };
  static PerRun<Last> last;
  std::string text = Text::Trim(reason);
  text = Text::Trim(std::string_view(text).substr(0, text.find('\n')));
  if (text.empty()) text = QueltLoc::Get("download.failedUnknown");
  if (text == last->reason && Clock::RealTime() - last->at < Quiet) return;
  last = Last{text, Clock::RealTime()};
  Log::Warning("[QueltDownloadNotice] " + text);
  QueltToasts::ShowKeyWith("download.failed", ToastKind::Error, {text});
}
